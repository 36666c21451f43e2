#include "PictureList.h"

#include <climits>

#include "DebugWindow.h"
#include "EventPosition.h"
#include "PictureTest.h"
#include "PictureWatch.h"
#include "RunState.h"
#include "ScreenMetrics.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class PictureList : public PictureTest {
protected:
    // Each picture with the colour that it alone shows.
    static std::string Describe() {
        std::string text;
        for (const int number : Numbers()) {
            Game_PictureList others = pictureList;
            std::erase_if(pictureList.pictureRecords, [&](const auto& one) { return one->pictureNumber != number; });
            const uint32_t color = Drawn(5, 5);
            pictureList = std::move(others);
            text += (text.empty() ? "" : " ") + std::to_string(number);
            text += color == red ? 'r' : color == blue ? 'b' : color == cyan ? 'c' : '?';
        }
        return text;
    }

    static void Blue(int first, int last) { ShowPictures(first, last, {.source = "blue.png"}); }
    static void Copy(int first, int last) { ApplyPictureEffect(first, last, {Fx::Copy, 5}); }
    static void Move(int first, int last) { ApplyPictureEffect(first, last, {Fx::Move, 5}); }
};

// Picture 5 is red, inverted to cyan by a filter. 10, 11 and 12 are blue.
TEST_F(PictureList, RangesLeaveNoDuplicateNoBlankAndNoLeak) {
    const std::tuple<const char*, void (*)(), std::string> cases[] = {
        {"show around", [] { ShowPictures(9, 13, {.source = "red.png"}); }, "5c 9r 10r 11r 12r 13r"},
        {"show over a filter", [] { Blue(4, 6); }, "4b 5b 6b 10b 11b 12b"},
        {"show backwards", [] { Blue(7, 4); }, "5c 10b 11b 12b"},
        {"show at the end of the numbers", [] { Blue(INT_MAX - 1, INT_MAX); },
         "5c 10b 11b 12b 2147483646b 2147483647b"},
        {"show over the erased", [] { Erase(10), Erase(11, 30), Blue(10, 11); }, "5c 10b 11b 12b"},
        {"erase a range", [] { ChangePictures(INT_MIN, 10, {Op::Erase}); }, "11b 12b"},
        {"erase backwards", [] { ChangePictures(12, 5, {Op::Erase}); }, "5c 10b 11b 12b"},
        {"filter a range", [] { ApplyPictureEffect(0, 9, {Fx::Invert}); }, "5r 10b 11b 12b"},
        {"filters off", [] { ApplyPictureEffect(0, 99, {Fx::ResetFilters}); }, "5r 10b 11b 12b"},
        {"copy", [] { Copy(8, 10); }, "5c 8c 9c 10c 11b 12b"},
        {"copy twice in a frame", [] { Copy(10, 12), Copy(10, 12); }, "5c 10c 11c 12c"},
        {"copy, then show", [] { Copy(10, 12), Blue(9, 11); }, "5c 9b 10b 11b 12c"},
        {"copy backwards", [] { Copy(12, 10); }, "5c 10b 11b 12c 13c 14c"},
        {"copy backwards at the end", [] { Copy(INT_MAX, INT_MAX - 3); }, "5c 10b 11b 12b 2147483647c"},
        {"copy onto itself", [] { Copy(5, 5), Move(5, 5); }, "5c 10b 11b 12b"},
        {"copy over itself", [] { Copy(4, 6); }, "4c 5c 6c 10b 11b 12b"},
        {"copy over a filter",
         [] {
             Effect(10, {Fx::Blur, 3}), Copy(10, 10);
         },
         "5c 10c 11b 12b"},
        {"copy over a fading erase", [] { Erase(11, 30), Copy(10, 12); }, "5c 10c 11c 12c"},
        {"copy over a delayed show", [] { ShowPictures(11, 11, {.source = "blue.png", .delay = 1}), Copy(11, 11); },
         "5c 10b 11c 12b"},
        {"copy, and erase the source", [] { Copy(6, 6), Erase(5, 1); }, "6c 10b 11b 12b"},
        {"copy of none",
         [] {
             ApplyPictureEffect(10, 12, {Fx::Copy, 7});
         },
         "5c 10b 11b 12b"},
        {"move", [] { Move(11, 11); }, "10b 11c 12b"},
        {"move over itself", [] { Move(5, 6); }, "5c 6c 10b 11b 12b"},
        {"move what waits for a show", [] { ShowPictures(5, 5, {.source = "blue.png", .delay = 1}), Move(6, 6); },
         "5b 6b 10b 11b 12b"},
        {"move what fades", [] { Erase(5, 100), Move(6, 6); }, "6? 10b 11b 12b"},
    };
    for (const auto& [what, act, pictures] : cases) {
        Show(5);
        Effect(5, {Fx::Invert});
        Blue(10, 12);
        act();
        Update(3);
        EXPECT_EQ(Describe(), pictures) << what;

        ChangePictures(INT_MIN, INT_MAX, {Op::Erase});
        Update(100);
        DropUnusedPictureImages();
        EXPECT_EQ(Graphs(), 0) << what;
        EXPECT_THAT(Numbers(), ElementsAre()) << what;
    }
}

TEST_F(PictureList, TheNumberChoosesTheLayer) {
    const std::pair<int, int> layers[] = {{INT_MIN, -2}, {-100'000, -2}, {-99'999, -1}, {-1, -1},
                                          {0, 0},        {99'999, 0},    {100'000, 1},  {INT_MAX, 1}};
    for (const auto& [number, layer] : layers) {
        Clear();
        Show(number);
        for (const int drawn : {-2, -1, 0, 1, 2}) {
            qz::ClearDrawTarget();
            DrawPictureRange(static_cast<PictureLayer>(drawn));
            EXPECT_EQ(Pixel(5, 5), drawn == layer ? red : black) << number << " in " << drawn;
        }
    }
}

TEST_F(PictureList, GreatRangesWarnAndOneFaultIsNotReportedForEachPicture) {
    Blue(0, 9'998);
    EXPECT_THAT(TakeErrors(), ElementsAre());
    Blue(0, 9'999);
    Blue(29'999, 20'000);
    Blue(INT_MIN, INT_MAX);
    Copy(20'000, 200'000);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("0 - 9999"), HasSubstr("29999 - 20000"), HasSubstr("10,000"),
                                          HasSubstr("20000 - 200000")));
    EXPECT_EQ(Numbers().size(), 10'000u);

    ShowPictures(0, 99, {.source = "none.png"});
    EXPECT_EQ(TakeErrors().size(), 5u);
    Update();
    EXPECT_EQ(Numbers().front(), 100);
}

TEST_F(PictureList, AnErasedPictureWaitsForItsDelayedCommandsWhichAreTracedWhenTheyRun) {
    runState.testPlay = true;
    OpenDebugWindow();
    watchedPictures = {12};
    runningEventPosition = {.eventId = 3, .commonEventId = 8, .line = 5};
    ShowPictures(11, 12, {.operation = Op::ShowString, .source = "late", .delay = 3});
    runningEventPosition = {.eventId = 4, .line = 6};
    Erase(12);
    EXPECT_EQ(GetDebugText(), "# PictureWatch=> 12 <Delete/D>\r\n     -->[MapEv4/line 6]\n");

    Update(3);
    EXPECT_EQ(Ask(12, Info::InUse), 0);
    Update();
    EXPECT_EQ(Ask(12, Info::InUse), 1);
    EXPECT_THAT(GetDebugText(),
                testing::EndsWith("]\n# PictureWatch=> 12 <New/D>\r\n     -->[MapEv3/Common8/line 5]\n"));
    EXPECT_EQ(GetPictureSourceText(12), "late");
    EXPECT_EQ(GetPictureSourceText(13), "<<NotFound>>");
}

TEST_F(PictureList, WaitingCommandsOutliveAnEraseUnlessItWaitsLonger) {
    Show(1);
    Change(1, {.operation = Op::Move, .x = 50, .delay = 3});
    Erase(1);
    Show(1, {.source = "blue.png"});
    Show(2, {.source = "red.png", .delay = 3});
    Change(2, {.operation = Op::Erase, .delay = 4});
    Update(4);
    EXPECT_EQ(Ask(1, Info::X), 50);
    EXPECT_THAT(Numbers(), testing::ElementsAre(1, 2));
    Update();
    EXPECT_THAT(Numbers(), testing::ElementsAre(1));
}

// Picture 1 has a tint and free corners. "?" stands for a look that isn't plain red at its place.
TEST_F(PictureList, APictureThatIsShownLaterHasNothingOfTheOneThatIsErasedBefore) {
    const PictureSettings later{.source = "red.png", .delay = 5};
    const auto tint = [] { Effect(1, {Fx::Tint, -200, 0, 0}); };
    const std::tuple<const char*, std::function<void()>, bool> cases[] = {
        {"erase, show", [&] { Erase(1), Show(1, later); }, true},
        {"show, erase", [&] { Show(1, later), Erase(1); }, true},
        {"fade out, show", [&] { Erase(1, 4), Show(1, later); }, true},
        {"erase later, show later still", [&] { Change(1, {.operation = Op::Erase, .delay = 2}), Show(1, later); },
         true},
        {"what is tinted meanwhile", [&] { Erase(1), Show(1, later), tint(); }, false},
        {"what isn't erased", [&] { Show(1, later); }, false},
    };
    for (const auto& [name, act, isPlain] : cases) {
        Clear();
        ShowImagePictures(1, 1, {{{50, 50}, {90, 50}, {50, 90}, {90, 90}}}, {.source = "red.png"});
        tint();
        Update();
        act();
        Update(8);
        EXPECT_EQ(Drawn(5, 5) == red, isPlain) << name;
    }
}

TEST_F(PictureList, AMoveDoesNotDisturbAFadingOut) {
    Show(1);
    Erase(1, 10);
    Update(8);
    Change(1, {.operation = Op::Move, .x = 50, .frames = 30});
    EXPECT_NEAR(Drawn(0, 0) >> 16, 255 * 2 / 10, 1);
    Update(2);
    EXPECT_EQ(Ask(1, Info::InUse), 0);
}

TEST_F(PictureList, MovingTheCornersByNothingLeavesAPictureWhereItIs) {
    for (const Anchor anchor : {Anchor::Center, Anchor::TopCenter, Anchor::BottomCenter}) {
        for (const int zoom : {100, 200, -100}) {
            Clear();
            Show(1, {.source = "red.png", .anchor = anchor, .x = 150, .y = 100, .zoomX = zoom});
            Draw();
            const PictureCorners before = CornersOf(FindPicture(1)->drawn);
            Change(1, {.operation = Op::MoveCorners, .relative = true, .zoomX = keep, .zoomY = keep});
            Draw();
            EXPECT_EQ(FindPicture(1)->drawnCorners, before);
        }
    }
}

TEST_F(PictureList, TheLevelFilterIsTheSameAtEveryFrameRate) {
    screenMetrics.frameUnit = 2;
    Show(1);
    Effect(1, {Fx::Level, 0, 255, 0, 255});
    EXPECT_EQ(Drawn(0, 0), red);
}

}  // namespace
