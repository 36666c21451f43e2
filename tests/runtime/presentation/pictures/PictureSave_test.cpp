#include "PictureSave.h"

#include <cstring>
#include <random>

#include "Escapes.h"
#include "Game_System.h"
#include "GlyphCache.h"
#include "PictureTest.h"
#include "SaveDataStream.h"

namespace {

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

class PictureSave : public PictureTest {
protected:
    static Bytes Save(int version = saveVersion::current) {
        auto stream = SaveDataStream::Writer();
        stream.version = version;
        WritePictureListSave(stream, pictureList);
        return stream.TakeBytes();
    }

    static bool Load(std::span<const uint8_t> bytes, int version = saveVersion::current) {
        auto stream = SaveDataStream::Reader(bytes);
        stream.version = version;
        Game_PictureList list;
        if (!ReadPictureListSave(stream, list)) return false;
        RestorePictures(std::move(list));
        return true;
    }

    static void ShowEveryKind() {
        SelectDefaultFont();
        Show(-3,
             {.source = "four.png", .divX = 2, .anchor = Anchor::Center, .x = 30, .y = 30, .pattern = 2, .angle = 300});
        Show(1, {.source = "<CUT/X5-15/Y5-15>four.png", .x = 60, .opacity = 128, .blend = 1, .zoomX = 300});
        Show(2, Shape("four.png", 70, 40, {.tileFrame = true, .x = 100, .color = PictureColor{150, 50, 100}}));
        Show(3, Shape("<TRI-LEFT>FRAME", 40, 40, {.y = 100}));
        Show(4, {.operation = Op::ShowCorners,
                 .source = "four.png",
                 .corners = {{{100, 100}, {160, 90}, {110, 150}, {150, 170}}}});
        Show(5, {.operation = Op::ShowString, .source = "Saved", .x = 200, .y = 100});
        Effect(-3, {Fx::AnimateBackAndForth, 1, 2, 0, 3});
        Effect(1, {Fx::TurnHue, 90});
        Effect(1, {Fx::Level, 0, 255, 40, 200});
        for (const Fx kind : {Fx::Tint, Fx::Shift, Fx::PivotScale, Fx::Blink, Fx::Breathing, Fx::Orbit, Fx::Zoom,
                              Fx::AngleOffset, Fx::OpacityOffset}) {
            Effect(4, {kind, 60, 40, 110, 20 + static_cast<int>(kind)});
        }
        SetEverythingInMotion();
    }

    static void SetEverythingInMotion() {
        gameSystem.pictureTextSpeed = 20;
        Show(6, {.operation = Op::ShowString, .source = "Slowly revealed", .x = 150, .y = 200});
        Show(7, {.operation = Op::ShowString, .source = "Ha" + MakeEscape(EscapeCode::Pause) + "lting", .y = 200});
        Show(8, {.source = "red.png", .x = 200, .y = 20, .opacity = 90, .zoomX = 30, .angle = 200});
        Change(8, {.operation = Op::Move, .x = 220, .zoomX = 77, .frames = 13});
        Update(2);
        Change(8, {.operation = Op::Move, .x = 150, .y = 60, .zoomY = 40, .frames = 20});
        Change(4, {.operation = Op::Move, .x = 60, .y = 150, .frames = 20});
        Effect(2, {Fx::Flash, 100, 0, 0, 30});
        Effect(3, {Fx::Pulse, 0, -200, 0, 30});
        Effect(1, {Fx::Shake, 9, 5, 3, 6});

        // Delayed commands of a picture that is to come, of one that is erased, and of one that stands there.
        Show(9, {.source = "blue.png", .x = 250, .y = 150, .color = PictureColor{100, 100, 40}, .delay = 6});
        Show(10);
        Erase(10);
        Show(10, Shape("<CIRCLE>", 20, 20, {.x = 280, .y = 80, .delay = 5}));
        Change(3, {.operation = Op::Move, .x = 9, .relative = true, .color = {}, .frames = 9, .delay = 4});
        // A shape is shown anew, and differently where an image stood before.
        Show(11, {.source = "red.png"});
        for (const int number : {11, 12}) {
            Show(number, Shape("<SQUARE>", 20, 20, {.x = 20 * number}));
            Show(number, Shape("<SQUARE>", 20, 20, {.x = 20 * number, .y = 60, .frames = 9, .delay = 5}));
        }
        for (int frame = 0; frame < 4; ++frame) Update(), Draw();

        // A text keeps the speed with which it was shown, also when it is saved before its first letter.
        Show(11, {.operation = Op::ShowString, .source = "Not begun", .y = 230});
        gameSystem.pictureTextSpeed = 1'000'000;
    }
};

TEST_F(PictureSave, LoadedPicturesGoOnAsTheSavedOnesDo) {
    ShowEveryKind();
    const Bytes saved = Save();
    const Game_PictureList snapshot = pictureList;
    const auto later = [] {
        std::vector<TestPicture> frames;
        for (int frame = 0; frame < 18; ++frame, Update()) frames.push_back((Draw(), TakePicture()));
        return frames;
    };
    const std::vector<TestPicture> expected = later();
    const int graphs = Graphs();

    ASSERT_TRUE(Load(saved));
    EXPECT_EQ(Save(), saved);
    EXPECT_TRUE(later() == expected);
    RestorePictures(snapshot);
    EXPECT_TRUE(later() == expected);
    EXPECT_EQ(Graphs(), graphs);
}

TEST_F(PictureSave, TheRecordHasItsLayout) {
    Show(7,
         {.source = "red.png", .anchor = Anchor::TopRight, .x = -12, .y = 34, .opacity = 200, .blend = 2, .zoomY = 50});
    Effect(7, {Fx::Tint, 200, 0, -200, 9});
    Effect(7, {Fx::Shift, 1, 2, 0, 8});
    Effect(7, {Fx::Blur, 3, 4, 5, 6});
    const Bytes bytes = Save(140);
    const auto numbers = [&](size_t position, size_t count) {
        std::vector<int> values(count);
        std::memcpy(values.data(), bytes.data() + position, 4 * count);
        return values;
    };
    ASSERT_EQ(bytes.size(), 2 + 10 + 10 + 4 * (18 + 18) + 3 + 4 * (8 + 50 + 7 + 7u));
    EXPECT_EQ(std::string(bytes.begin(), bytes.begin() + 22),
              std::string("\1\0\7\0\0\0\0\0\3\0\0\0\10\0red.png\0", 22));
    EXPECT_THAT(numbers(22, 12), ElementsAre(-12, 34, 1, 1, 1, 200, 2, 0, 0, 100, 50, 0));
    EXPECT_THAT(numbers(22 + 4 * 18, 10), ElementsAre(0xC86400, 0x646464, 9, 9, 1, 2, 0, 0, 8, 8));
    EXPECT_THAT(numbers(bytes.size() - 4 * 14, 14), ElementsAre(1, 5, 2, 3, 4, 5, 6, 0, -1, 0, 0, 0, 0, 0));

    // The oldest version ends behind the colours.
    ASSERT_TRUE(Load(std::span(bytes).first(22 + 4 * 18), 104));
    EXPECT_EQ(Ask(7, Info::Opacity), 200);
    EXPECT_FALSE(FindPicture(7)->effects);
}

TEST_F(PictureSave, AnOlderSaveHoldsNoStartsOfMovesAndMayHoldOldEscapes) {
    const std::string today = MakeEscape(EscapeCode::Color, 2), old = std::string(today).erase(1, 1);
    for (const int version : {124, 125}) {
        Clear();
        Show(1, {.operation = Op::ShowString, .source = old + "red", .x = 100, .frames = 10});
        Show(2, {.source = "red.png", .delay = 9});
        Show(3, {.source = "red.png", .x = 80});
        Erase(3, 10);
        Update(5);
        ASSERT_TRUE(Load(Save(version), version));
        EXPECT_EQ(GetPictureSourceText(1), (version < 125 ? today : old) + "red");
        EXPECT_EQ(FindPicture(1)->textObject->speed, gameSystem.pictureTextSpeed);
        EXPECT_EQ(Ask(1, Info::X), 50);
        EXPECT_EQ(Ask(3, Info::X), 80);  // it stands still as it fades
        EXPECT_THAT(Numbers(), ElementsAre(1, 3));
    }
}

TEST_F(PictureSave, WhatHasNoSourceAnyMoreIsLeftOut) {
    ShowPictures(1, 2, {.source = "red.png"});
    Show(3, {.source = "<SCREENSHOT>"});
    Show(5, {.source = "blue.png"});
    Erase(2);
    std::filesystem::remove("Data/blue.png");
    ASSERT_TRUE(Load(Save()));
    EXPECT_THAT(TakeErrors(), ElementsAre(testing::HasSubstr("blue.png")));
    EXPECT_THAT(Numbers(), ElementsAre(1, 5));
    EXPECT_EQ(Drawn(5, 5), red);
}

TEST_F(PictureSave, MorePicturesThanTheCountHoldsAreReportedAndTheSaveStillLoads) {
    ShowPictures(1, 33'000, {Op::ShowShape, "<LINE>"});
    ReportUnsavedPictures();
    EXPECT_THAT(TakeErrors(), ElementsAre(testing::_, testing::HasSubstr("33000")));
    ASSERT_TRUE(Load(Save(104), 104));
    EXPECT_EQ(Numbers().back(), 32'767);
}

TEST_F(PictureSave, DamagedSavesAreRefusedOrHarmless) {
    ShowEveryKind();
    const Bytes saved = Save();
    for (size_t size = 0; size < saved.size(); size += 7) EXPECT_FALSE(Load(std::span(saved).first(size))) << size;
    EXPECT_FALSE(Load(Bytes{0xFF, 0xFF}));
    EXPECT_EQ(Save(), saved);

    std::mt19937 random(1);
    int loaded = 0;
    for (int round = 0; round < 300; ++round) {
        Bytes bytes = saved;
        for (int damage = 0; damage < 8; ++damage) {
            const uint32_t value = std::array{0u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu}[random() % 4];
            std::memcpy(&bytes[random() % (bytes.size() - 4)], &value, sizeof value);
        }
        loaded += Load(bytes);
        Update(2);
        Draw();
        EXPECT_TRUE(std::ranges::is_sorted(Numbers(), std::less_equal{}));
    }
    TakeErrors();
    EXPECT_GT(loaded, 100);
}

TEST_F(PictureSave, KeepsALongTextWhole) {
    SelectDefaultFont();
    const std::string text = std::string(40'000, '\n') + "End";
    Show(1, {.operation = Op::ShowString, .source = text});
    ASSERT_TRUE(Load(Save()));
    EXPECT_TRUE(GetPictureSourceText(1) == text);
}

}  // namespace
