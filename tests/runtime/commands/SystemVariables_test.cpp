/*
 * Compares the system variables and strings with the tables in the documentation, then checks
 * corrected values, key settings and the clipboard. The tables decide what the first two tests
 * expect, so a variable that is added or made writable has to be changed in the documentation too.
 * Those tests write every number before reading any, which reveals two numbers that share one
 * field.
 */
#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "BasicGameData.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "QzSystem.h"
#include "ScriptTest.h"
#include "SoundManager.h"
#include "testing.h"
#include "user.h"

using namespace script;

namespace {

using SystemVariables = ScriptTest;

// The numbers that a table of the documentation lists, and whether each can be written.
std::map<int, bool> Documented(const std::string& heading) {
    std::ifstream page(TEST_DOCS "/variables.md");
    std::map<int, bool> writable;
    bool inside = false;
    for (std::string text; std::getline(page, text);) {
        if (text.starts_with("## ")) inside = text == heading;
        // The prefix guarantees two characters, and text[2] of a string of just that length is the
        // terminating null, which is no digit. Header and ruler rows drop out here as well.
        if (!inside || !text.starts_with("| ") || !std::isdigit(text[2])) continue;
        std::istringstream numbers(text.substr(2));
        // Starting with a comma lets the first number in. For "| 12, 13 | R |" the loop reads 12
        // with a comma, then 13 with a bar, stores both and ends.
        char separator = ',';
        for (int number; separator == ',' && numbers >> number >> separator;) {
            writable[number] = text.find("| R |") == text.npos;
        }
    }
    return writable;
}

TEST_F(SystemVariables, ThoseThatAreDocumentedAsWritableEachKeepAValueOfTheirOwn) {
    std::map<int, bool> writable = Documented("## System variables");
    // These numbers accept only certain values, so each gets one that is valid; the usual number +
    // 20 would be corrected or refused.
    const std::map<int, int> narrow = {{33, 2},   {52, 100}, {53, 355}, {54, 101}, {55, 315},
                                       {56, 301}, {57, 302}, {61, -1},  {66, -1},  {74, 0},
                                       {118, 0},  {122, 1},  {125, 10}, {134, 0},  {135, 1}};
    const auto valueFor = [&](int number) { return narrow.contains(number) ? narrow.at(number) : number + 20; };
    const auto needsAWindow = [](int number) { return number == 115 || number == 116; };
    for (int number = 0; number < 200; ++number) {
        if (!needsAWindow(number)) WriteVariable(Sys(number), valueFor(number));
    }
    auto save = SaveDataStream::Writer();
    ASSERT_TRUE(WriteSystemSave(save, gameSystem));
    for (int number = 0; number < 200; ++number) {
        if (needsAWindow(number)) continue;
        const int value = ReadVariable(Sys(number));
        const bool outside = (number >= 75 && number <= 80) || number == 114;  // the calendar and the memory
        if (!writable.contains(number)) {
            EXPECT_EQ(value, 0) << number;
        } else if (!outside) {
            // A read-only variable passes only if it differs from what was written to it.
            EXPECT_EQ(value == valueFor(number), writable[number]) << number << " is " << value;
        }
    }

    const std::set<int> notSaved = {25, 33};
    const std::vector<uint8_t> bytes = save.TakeBytes();
    auto saved = SaveDataStream::Reader(bytes);
    // Clearing the state first makes sure that the values compared below come from the save and
    // are not left over from the writes.
    gameSystem = {};
    ASSERT_TRUE(ReadSystemSave(saved, gameSystem));
    for (const auto& [number, isWritable] : writable) {
        if (!isWritable || needsAWindow(number)) continue;
        EXPECT_EQ(ReadVariable(Sys(number)) == valueFor(number), !notSaved.contains(number))
            << number << " is " << ReadVariable(Sys(number)) << " after a load: does SystemSave.cpp list its field?";
    }
}

TEST_F(SystemVariables, StringsThatAreDocumentedAsWritableEachKeepATextOfTheirOwn) {
    OpenScreen();
    std::map<int, bool> writable = Documented("## System strings");
    for (int number = 0; number < 100; ++number) WriteStringVariable(SysS(number), std::to_string(number));
    for (int number = 0; number < 100; ++number) {
        if (number == 53) continue;  // asks the player
        const std::string text = ReadStringVariable(SysS(number));
        EXPECT_TRUE(writable.contains(number) || text.empty()) << number;
        // For an undocumented number, writable[number] inserts false, so its text must not have
        // been kept either.
        EXPECT_EQ(text == std::to_string(number), writable[number]) << number << " is " << text;
    }
    EXPECT_TRUE(screenState.panoramaTextChanged && screenState.fogTextChanged);
}

TEST_F(SystemVariables, ReplaceAValueThatMakesNoSenseByTheNearestOrTheDefault) {
    // Each row holds the variable, the value written and the value read back. 125, for example,
    // accepts 1 to 10, so 0 becomes 1 and 11 becomes 10.
    const int cases[][3] = {{1, -1, 16}, {2, -1, 304},  {3, -1, 320}, {4, -1, 170}, {5, 99'999, 32'767},
                            {14, -3, 0}, {15, 0, 1},    {16, -9, 1},  {33, 7, 2},   {122, 5, 1},
                            {125, 0, 1}, {125, 11, 10}, {134, 7, 1},  {29, 3, 3}};
    for (const auto [number, written, read] : cases) {
        WriteVariable(Sys(number), written);
        EXPECT_EQ(ReadVariable(Sys(number)), read) << number;
    }
    // The last row above has set 29 to 3, and 30 gives the same in thousandths.
    EXPECT_EQ(ReadVariable(Sys(30)), 3000);

    basicGameData.version = 229;
    WriteVariable(Sys(26), 1);
    EXPECT_EQ(ReadVariable(Sys(26)), 14);

    Play({Set(Sys(95), 80), Set(Sys(100), 50)});
    // The two volumes multiply as percentages: 80 * 50 / 100 = 40.
    EXPECT_EQ(soundManager.bgm.volume, 40);

    // Setting 106 to the same seed twice repeats the random number, so subtracting the second draw
    // from the first leaves 0.
    Play({Set(Sys(106), 5), Note("\\sys[13] "), Set(V(0), RandomUpTo(999'999)), Set(Sys(106), 5),
          Subtract(V(0), RandomUpTo(999'999)), Note("\\v[0] \\sys[105] \\sys[81]")});
    EXPECT_EQ(Notes(), "1 0 6 1");
}

TEST_F(SystemVariables, ConfigureAndNameTheKeys) {
    Play({Set(Sys(53), 142), Set(Sys(54), 168), Set(Sys(57), 315),
          Note("\\sysS[0],\\sysS[1],\\sysS[2],\\sysS[3],\\sysS[5]")});
    EXPECT_EQ(Notes(), "Z,Left Shift,F10,Button 1,Button 15");
    EXPECT_EQ(gameSystem.keyConfig.padMasks[2], 0x40000);
    // These codes lie just outside of the accepted ranges, 100 to 355 for a key and 301 to 315 for
    // a button. A refused code is reported and the old setting stays.
    for (const auto& [number, code] : {std::pair{52, 99}, {52, 356}, {55, 300}, {55, 316}}) {
        const int before = ReadVariable(Sys(number));
        WriteVariable(Sys(number), code);
        EXPECT_TRUE(Reported(ReadStringVariable(SysS(51))));
        EXPECT_EQ(ReadVariable(Sys(number)), before);
    }
}

TEST_F(SystemVariables, TheClipboardStaysClosedOnceThePlayerHasRefused) {
    OpenScreen();
    qz::SetClipboardText(u"secret");
    win::testing::AnswerMessageBoxes(win::IDNO);
    EXPECT_EQ(ReadStringVariable(SysS(53)), "");
    // The player would now agree, so a text that is still empty shows that the first refusal is
    // remembered and not asked about again.
    win::testing::AnswerMessageBoxes(win::IDYES);
    EXPECT_EQ(ReadStringVariable(SysS(53)), "");
    EXPECT_TRUE(Reported("clipboard"));
}

TEST_F(SystemVariables, TheClipboardIsReadWithThePlayersLeave) {
    OpenScreen();
    qz::SetClipboardText(u"a\r\nb");
    win::testing::AnswerMessageBoxes(win::IDYES);
    EXPECT_EQ(ReadStringVariable(SysS(53)), "a\nb");
    EXPECT_TRUE(Reported("clipboard"));
}

}  // namespace
