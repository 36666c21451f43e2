#include "Game_System.h"

#include <gmock/gmock.h>

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "Escapes.h"
#include "GameTest.h"
#include "Game_Database.h"
#include "IniSettings.h"
#include "QzWindow.h"
#include "SaveDataStream.h"
#include "ScreenMetrics.h"

namespace {

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;
using SystemTest = GameTest;

// The record as a save of that version holds it, written without the code under test. Its numbers count up from 1, and
// its texts are "a", "b" and so on; its switches are 1, but for the mouse cursor.
Bytes StoredRecord(int version) {
    // A digit is a number of so many bytes, 't' and 'T' texts with short and long lengths, '+' and '-' switches, '5' a
    // count, and 'r' the draw rate with the frame skip.
    const std::pair<int, std::string> groups[] = {
        {0, "114444r444444444" + std::string(16, '2') + "444444444+24422224441" + (version <= 96 ? "....4" : "4")},
        {98, "44"},
        {100, "44+5TTTTT54444444444"},
        {101, "444444"},
        {102, "2"},
        {103, "tt"},
        {104, "4"},
        {106, "444"},
        {108, "t444t444"},
        {109, "tt-"},
        {110, "+"},
        {119, "ttt"},
        {121, "4"},
        {122, "4"},
        {124, "4"},
        {126, "4"},
        {128, "4"},
        {129, "44"},
        {130, "4"},
        {131, "4"},
        {132, "4444"},
        {134, "+"},
        {136, "+"},
        {137, std::string(28, '4')},
        {138, "4444T5TTTTT"},
        {142, "+-"}};
    Bytes bytes;
    const auto put = [&](uint64_t value, int size) {
        for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
    };
    int number = 0, letter = 'a';
    for (const auto& [firstVersion, fields] : groups) {
        for (const char field : version >= firstVersion ? fields : "") {
            if (field == '5') put(5, 4);
            if (field == 'r') put(0x3F800000, 8);
            if (field == '+' || field == '-' || field == '.') put(field == '+', 1);
            if (field == '1' || field == '2' || field == '4') put(++number, field - '0');
            if (field == 't' || field == 'T') put(2, field == 't' ? 2 : 4), put(letter++, 2);
        }
    }
    return bytes;
}

bool ReadRecord(const Bytes& bytes, int version, Game_System& system) {
    auto stream = SaveDataStream::Reader(bytes);
    stream.version = version;
    return ReadSystemSave(stream, system) && stream.Remaining() == 0;
}

Bytes Written(const Game_System& system) {
    auto stream = SaveDataStream::Writer();
    EXPECT_TRUE(WriteSystemSave(stream, system));
    return stream.TakeBytes();
}

TEST_F(SystemTest, TheSavedRecordKeepsItsLayout) {
    for (int type : {systemType::bgm, systemType::bgs}) ResizeDbType(systemDatabase, type, 100);
    uiLanguage = UiLanguage::Japanese;
    Game_System system;
    ASSERT_TRUE(ReadRecord(StoredRecord(saveVersion::current), saveVersion::current, system));
    EXPECT_EQ(Written(system), StoredRecord(saveVersion::current)) << "StoredRecord lists each field that was added";

    EXPECT_EQ(system.choices.y, 11);
    EXPECT_THAT(system.tone.origin, ElementsAre(22, 23, 24));
    EXPECT_EQ(system.fogOpacity, 40);
    EXPECT_EQ(system.messages.openingDelay, 50);
    EXPECT_THAT(system.party.followerShadows, ElementsAre(57, 58, 59, 60, 61));
    EXPECT_THAT(system.keyConfig.padMasks, ElementsAre(68, 70, 72));
    EXPECT_EQ(system.fog.text, "k");
    EXPECT_THAT(system.reservedImageNames, ElementsAre("l", "n", "m"));
    EXPECT_EQ(system.smoothMapZoom, 91);
    EXPECT_THAT(system.screenFilter.hsbTarget, ElementsAre(107, 108, 109));
    EXPECT_EQ(system.mapFilter.blurLength, 118);
    EXPECT_EQ(system.fontNames[4], "t");
    EXPECT_EQ(uiLanguage, UiLanguage::English);
    EXPECT_FALSE(qz::GetCursorVisibleFlag());

    system.messages.prefix.assign(65'534, 'x');  // its length has no sign
    ASSERT_TRUE(ReadRecord(Written(system), saveVersion::current, system));
    EXPECT_EQ(system.messages.prefix.size(), 65'534u);
}

TEST_F(SystemTest, OlderSavesLeaveLaterFieldsAlone) {
    for (int version = 95; version <= 140; ++version) {
        Game_System system{.drawRate = 0.5, .frameSkip = 1};
        qz::SetCursorVisible(false);  // as the running game has it
        ASSERT_TRUE(ReadRecord(StoredRecord(version), version, system)) << version;
        EXPECT_EQ(system.cameraLock, 52);
        EXPECT_EQ(system.rubySize, version >= 126 ? 87 : 10);
        EXPECT_EQ(qz::GetCursorVisibleFlag(), version < 109);
        EXPECT_EQ(system.drawRate, 0.5);
        EXPECT_EQ(system.frameSkip, 1);
    }
}

TEST_F(SystemTest, OnlyTheImageNamesOfOldSavesHaveTheirEscapesUpgraded) {
    const std::string old =
        "a\x01\x0f"
        "b";
    ASSERT_NE(UpgradeOldEscapes(old), old);
    for (int version : {124, 125}) {
        Game_System system;
        system.fog.text = system.messages.prefix = old;
        auto stream = SaveDataStream::Writer();
        stream.version = version;
        WriteSystemSave(stream, system);
        ASSERT_TRUE(ReadRecord(stream.TakeBytes(), version, system));
        EXPECT_EQ(system.fog.text, version == 124 ? UpgradeOldEscapes(old) : old);
        EXPECT_EQ(system.messages.prefix, old);
    }
}

TEST_F(SystemTest, ARecordThatIsCutAnywhereIsRefusedAndChangesNoLanguage) {
    const Bytes whole = StoredRecord(140);
    uiLanguage = UiLanguage::Japanese;
    for (size_t size = 0; size < whole.size(); ++size) {
        Game_System system;
        EXPECT_FALSE(ReadRecord({whole.begin(), whole.begin() + size}, 140, system)) << size;
    }
    EXPECT_EQ(uiLanguage, UiLanguage::Japanese);
}

TEST_F(SystemTest, SoundsOfSpareRowsAreSavedAsPlayedByFile) {
    for (int type : {systemType::bgm, systemType::bgs}) ResizeDbType(systemDatabase, type, 2 + spareSoundRows);
    Game_System system{.currentBgmId = 1, .currentBgsId = 2};
    ASSERT_TRUE(ReadRecord(Written(system), saveVersion::current, system));
    EXPECT_EQ(system.currentBgmId, 1);
    EXPECT_EQ(system.currentBgsId, Game_System::soundPlayedByFile);
}

TEST_F(SystemTest, DefaultsFollowTheScreenTheDataAndThePlayersSettings) {
    const struct {
        int width, scale, tileSize, version, frameSkip;
        std::vector<double> expected;
    } cases[] = {{639, 1, 32, 229, 7, {12, 5, 137, 150, -999, 2, 0.25}},
                 {640, 1, 40, 230, -1, {22, 10, 172, 188, 14, 0, 1}},
                 {640, 2, 16, 230, 1, {12, 5, 68, 75, 7, 1, 0.5}},
                 {800, 1, 48, 230, 0, {28, 10, 206, 225, 14, 0, 1}}};
    for (const auto& c : cases) {
        screenMetrics = {c.width, 480, c.scale, c.tileSize};
        basicGameData.version = c.version;
        iniSettings.frameSkip = c.frameSkip;
        ResetSystemDefaults();
        const Game_System& s = gameSystem;
        EXPECT_EQ(c.expected, (std::vector<double>{1. * s.fontSize, 1. * s.rubySize, 1. * s.messages.keyWaitCursorY,
                                                   1. * s.textInputX, 1. * s.choices.marginY,
                                                   1. * iniSettings.frameSkip, s.drawRate}));
    }
}

}  // namespace
