#include <gmock/gmock.h>

#include <cmath>

#include "GameTest.h"
#include "Game_Database.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "MaskScreens.h"
#include "QzGraphics.h"
#include "QzMask.h"
#include "ScreenCapture.h"
#include "ScreenFilter.h"
#include "ScreenMetrics.h"
#include "ScreenTone.h"
#include "Transition.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int width = 96, height = 72;
constexpr uint32_t opaque = 0xFF000000;

// A sun over a checked meadow, or the moon over the sea.
uint32_t Landscape(int x, int y, bool day) {
    if (std::hypot(x - (day ? 24 : 70), y - 20) < 11) return day ? 0xFFFFD020 : 0xFFE8E8FF;
    if (y < 42) return day ? 0xFF60A0F0 : 0xFF101840;
    if (day) return (x / 12 + y / 10) % 2 ? 0xFF30A040 : 0xFFB04030;
    return y / 3 % 2 ? 0xFF204080 : 0xFF4070B0;
}

class ScreenEffectsTest : public GameTest {
protected:
    ScreenEffectsTest() {
        OpenScreen(width, height);
        WritePicture("Data/day.png", PaintPicture(width, height, [](int x, int y) { return Landscape(x, y, true); }));
        WritePicture("Data/night.png",
                     PaintPicture(width, height, [](int x, int y) { return Landscape(x, y, false); }));
        WritePicture("Data/rule.png",
                     PaintPicture(width, height, [](int x, int) { return opaque | x * 255 / width * 0x010101; }));
        ResizeDbType(systemDatabase, systemType::transitions, 2);
        SetDbString(systemDatabase, systemType::transitions, 0, 0, "rule.png");
        SetDbString(systemDatabase, systemType::transitions, 1, 0, "missing.png");
        CreateTransitionScreens();
        Run(1);
    }

    // Frames with `scenery` for the map and a white box for a window.
    TestPicture Run(int frames) {
        for (int frame = 0; frame < frames; ++frame) {
            UpdateScreenTone();
            UpdateTransition();
            if (screenState.transition.prepared) continue;
            ApplyScreenFilter(FilterPass::Begin);
            qz::ClearDrawTarget();
            if (!screenState.transition.fadesToBlack) DrawGame();
            ApplyScreenFilter(FilterPass::Screen);
            DrawTransition();
        }
        return TakePicture();
    }

    void DrawGame() {
        ApplyScreenTone(TonePass::Brightness);
        qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
        LoadGraphic(scenery);
        qz::DrawGraphAt(0, 0, CachedGraphicAt(FindCachedGraphic(scenery)).Graph(), false);
        if (screenState.transition.frozen) DrawFrozenScreen();
        ApplyScreenTone(TonePass::Additive);
        qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
        ApplyScreenFilter(FilterPass::MapLayer);
        qz::DrawRectangle(30, 54, 66, 66, qz::PackScreenColor(255, 240, 200), true);
        DrawScreenFlash();
    }

    // The corners of what can be drawn through the mask.
    static std::vector<int> DrawableBox() {
        qz::ClearDrawTarget();
        SetMaskedDrawing(1);
        qz::DrawRectangle(0, 0, width, height, qz::PackScreenColor(255, 255, 255), true);
        SetMaskedDrawing(0);
        const auto pixels = TakePicture().pixels;
        const int first = std::ranges::find(pixels, 0xFFFFFFFF) - pixels.begin();
        const int last = pixels.rend() - std::find(pixels.rbegin(), pixels.rend(), 0xFFFFFFFF) - 1;
        return last < 0 ? std::vector<int>{} : std::vector{first % width, first / width, last % width, last / width};
    }

    std::string scenery = "day.png";
};

TEST_F(ScreenEffectsTest, TonesFlashesAndFiltersLookRightHalfWay) {
    const std::function<void()> effects[] = {
        [] {},
        [] {
            StartScreenTone({-255, -160, 160}, 19);
        },
        [] {
            StartScreenFlash({255, 255, 255}, 19);
        },
        [] {
            StartHsbFilter(gameSystem.mapFilter, {240, 0, 0}, false, 20);
        },
        [] {
            StartHsbFilter(gameSystem.mapFilter, {60, -120, 0}, true, 20);
        },
        [] {
            StartHsbFilter(gameSystem.screenFilter, {0, -255, -160}, false, 20);
        },
        [] { StartBlurFilter(gameSystem.mapFilter, 4, 20); },
        [] { StartBlurFilter(gameSystem.screenFilter, 4, 20); },
    };
    std::vector<TestPicture> pictures;
    for (const auto& start : effects) {
        gameSystem = {};
        start();
        pictures.push_back(Run(10));
    }
    EXPECT_TRUE(LooksLike(Sheet(pictures, 4), TEST_DATA "/effects.png"));
    RemoveScreenFilters();
    EXPECT_EQ(Run(1), pictures[0]);
}

TEST_F(ScreenEffectsTest, TransitionsLookRightAtAQuarterHalfAndThreeQuarters) {
    std::vector<TestPicture> pictures;
    const std::pair<int, TransferTransition> kinds[] = {{crossFadeTransition, TransferTransition::Direct},
                                                        {0, TransferTransition::Direct},
                                                        {0, TransferTransition::ThroughBlack}};
    for (const auto& [image, kind] : kinds) {
        scenery = "day.png";
        Run(1);
        LoadTransitionImage(image, kind == TransferTransition::Direct ? 20 : 10, false);
        StartTransferTransition(kind);
        scenery = "night.png";
        for (int frames : {4, 5, 5, 6}) pictures.push_back(Run(frames));
        EXPECT_FALSE(screenState.transition.active);
    }
    EXPECT_TRUE(LooksLike(Sheet(pictures, 4), TEST_DATA "/transitions.png"));
}

TEST_F(ScreenEffectsTest, AToneEndsExactlyAtItsTargetAtEveryFrameRate) {
    screenMetrics.frameUnit = 2;
    StartScreenTone({-300, 0, 100}, 4);
    std::vector<int> blues;
    for (; gameSystem.tone.counter >= 0; blues.push_back(gameSystem.tone.current[2])) UpdateScreenTone();
    EXPECT_THAT(blues, ElementsAre(0, 40, 80, 100));
    EXPECT_EQ(Run(1).At(0, 0) & 0xFF00FF, 0xFFu);

    StartScreenTone({0, 0, 0}, 40'000);
    EXPECT_EQ(gameSystem.tone.counter, 32'767);
    gameSystem.tone.length = gameSystem.flash.length = 0;  // as a damaged save may have them
    gameSystem.flash.counter = 100;
    EXPECT_EQ(Run(1).At(0, 0), opaque);
}

TEST_F(ScreenEffectsTest, TheShortestFlashIsSeenForAFrameAtEveryFrameRate) {
    for (const int unit : {1, 2, 3}) {
        screenMetrics.frameUnit = unit;
        const TestPicture before = Run(1);
        StartScreenFlash({255, 0, 0}, 1);
        EXPECT_FALSE(Run(1) == before) << unit;
        EXPECT_TRUE(Run(1) == before) << unit;
    }
}

TEST_F(ScreenEffectsTest, AToneComesAboutWhateverCommandFollows) {
    using Tone = std::array<int, 3>;
    const auto set = [](int red, int frames) { return [=] { StartScreenTone(Tone{red, 0, 0}, frames); }; };
    const auto black = set(-200, 0), dusk = set(-100, 0), fadeIn = set(0, 4), fadeOut = set(-200, 4);
    const auto nothing = [] {};
    const struct {
        const char* name;
        std::vector<std::function<void()>> commands;  // the last one in every further frame too
        std::vector<int> reds;
    } cases[] = {
        {"at once", {black, nothing}, {0, -200, -200}},
        {"slowly", {fadeOut, nothing}, {0, -40, -80, -120, -160, -200}},
        {"twice at once", {[&] { dusk(), black(); }, nothing}, {0, -200, -200}},
        {"at once, and in the next frame", {dusk, black, nothing}, {0, 0, -200, -200}},
        {"from the middle", {fadeOut, nothing, nothing, set(0, 1), nothing}, {0, -40, -80, -80, -40, 0}},
        {"at once, then slowly", {[&] { black(), fadeIn(); }, nothing}, {-200, -160, -120, -80, -40, 0}},
        {"at once, and slowly from the next frame", {black, fadeIn, nothing}, {0, -200, -160, -120, -80, -40, 0}},
        {"at once, then slowly twice", {[&] { black(), fadeIn(), fadeIn(); }, nothing}, {-200, -160}},
        {"at once in every frame", {black}, {0, 0, -200, -200}},
        {"slowly in every frame", {fadeOut}, {0, 0, -40, -72, -98}},
    };
    for (const auto& [name, commands, reds] : cases) {
        gameSystem = {};
        std::vector<int> seen;
        while (seen.size() < reds.size()) {
            commands[std::min(seen.size(), commands.size() - 1)]();
            UpdateScreenTone();
            seen.push_back(gameSystem.tone.current[0]);
        }
        EXPECT_EQ(seen, reds) << name;
    }
    for (int frame = 0; frame < 200; ++frame) StartScreenTone({-255, 100, frame}, 30), UpdateScreenTone();
    EXPECT_THAT(gameSystem.tone.current, ElementsAre(-255, 100, testing::Ge(150)));
}

TEST(ScreenFilter, HuesAreWrappedAndBlursLimitedOnlyWhileTheyChange) {
    for (const auto [mode, hue, wrapped] :
         {std::array{0, 540, 180}, {0, -181, 179}, {1, -1, 359}, {1, 720, 360}, {1, 0, 0}}) {
        EXPECT_EQ(CurrentHsbFilter({.hueMode = mode, .hsbTarget = {hue, 0, 0}}).value().hue, wrapped);
    }
    EXPECT_FALSE(CurrentHsbFilter({.hsbTarget = {9, 9, 9}, .hsbCounter = 5, .hsbLength = 5}));
    const std::pair<ScreenFilterSet, std::pair<int, int>> blurs[] = {
        {{.blurTarget = 34, .blurCounter = 1, .blurLength = 2}, {16, 1600}},
        {{.blurTarget = 20}, {16, 2000}},
        {{.blurTarget = 8}, {8, 800}},
        {{.blurOrigin = 1, .blurCounter = 1, .blurLength = 3}, {8, 33}}};
    for (const auto& [set, expected] : blurs) {
        const auto blur = CurrentBlurFilter(set).value();
        EXPECT_EQ(std::pair(blur.pixelWidth, blur.strength), expected);
    }
}

TEST_F(ScreenEffectsTest, ATransitionCountsDownHoldsAndKeepsItsImageToItsEnd) {
    const int graphs = qz::GetGraphHandleCount();
    LoadTransitionImage(0, 6, true);
    StartTransition();
    LoadTransitionImage(1, 30, true);
    EXPECT_TRUE(screenState.transition.loadedPlainFade);
    EXPECT_TRUE(qz::IsGraphHandleValid(screenState.transition.activeRuleImage));
    std::vector<int> counters;
    for (; screenState.IsHeldByTransition(); counters.push_back(screenState.transition.counter)) {
        StartTransition();
        Run(1);
    }
    EXPECT_THAT(counters, ElementsAre(4, 3, 2, 1, 0, -1));
    EXPECT_EQ(qz::GetGraphHandleCount(), graphs);
}

TEST_F(ScreenEffectsTest, TheSameRuleImageIsNotLoadedAgain) {
    LoadTransitionImage(0, 6, true);
    const int image = screenState.transition.loadedRuleImage;
    LoadTransitionImage(0, 30, false);
    EXPECT_EQ(screenState.transition.loadedRuleImage, image);
    EXPECT_EQ(screenState.transition.loadedLength, 30);
    EXPECT_FALSE(screenState.transition.holds);
}

TEST_F(ScreenEffectsTest, PreparingDuringATransitionDoesNotStopTheScreenForEver) {
    const TestPicture day = Run(1);
    StartTransition();
    PrepareTransition();
    scenery = "night.png";
    EXPECT_EQ(Run(30), day);
    StartTransition();
    EXPECT_EQ(Run(30).At(0, 0), Landscape(0, 0, false));
}

TEST_F(ScreenEffectsTest, AFrozenScreenStaysUntilItIsThawed) {
    const TestPicture day = Run(1);
    FreezeScreen();
    scenery = "night.png";
    EXPECT_EQ(Run(1), day);
    ThawScreen();
    EXPECT_NE(Run(1), day);
}

TEST_F(ScreenEffectsTest, CapturesAreTakenOnRequestAndOnceAFrame) {
    EXPECT_TRUE(CaptureScreen(CaptureKind::Screen));
    RequestCapture(CaptureKind::Screen);
    EXPECT_FALSE(CaptureScreen(CaptureKind::Screen));
    EXPECT_TRUE(CaptureScreen(CaptureKind::Map));
    Run(1);
    const int graphs = qz::GetGraphHandleCount();
    EXPECT_TRUE(CaptureScreen(CaptureKind::Screen));
    EXPECT_FALSE(CaptureScreen(CaptureKind::Map));
    DeleteCaptures();
    EXPECT_EQ(qz::GetGraphHandleCount(), graphs - 2);
}

TEST_F(ScreenEffectsTest, MasksAreFilledPutAndCleared) {
    WritePicture("Data/hole.png", PaintPicture(16, 8, [](int, int) { return opaque; }));
    FillMaskScreen(true);
    EXPECT_FALSE(qz::GetUseMaskScreenFlag());
    PutMaskImage(0, 0, 2, false, "hole.png");
    PutMaskImage(INT_MIN, INT_MAX, 0, true, "hole.png");
    for (int put = 0; put < 2; ++put) PutMaskImage(0, 0, 0, false, "missing.png");
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("missing.png")));
    EXPECT_THAT(DrawableBox(), ElementsAre());

    PutMaskImage(40, 30, 0, true, "hole.png");
    EXPECT_THAT(DrawableBox(), ElementsAre(32, 26, 47, 33));
    for (int frame = 0; frame < 9; ++frame) {
        PutMaskImage(40, 30, 0, true, "hole.png");
        PutMaskImage(40, 0, 1, false, "day.png");
    }
    EXPECT_LE(GetMaskLog().puts.size(), 4u);
    EXPECT_THAT(DrawableBox(), ElementsAre(32, 26, 39, 33));
    RecreateMaskScreens();
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("missing.png")));
    EXPECT_THAT(DrawableBox(), ElementsAre(32, 26, 39, 33));
    ClearMaskScreens();
    RecreateMaskScreens();
    EXPECT_THAT(DrawableBox(), ElementsAre(0, 0, width - 1, height - 1));
    CloseMaskScreens();
    EXPECT_FALSE(IsMaskScreenOn());
}

TEST_F(ScreenEffectsTest, EverythingComesBackAfterALostDeviceAndANewMode) {
    WritePicture("Data/hole.png", PaintPicture(16, 8, [](int, int) { return opaque; }));
    screenMetrics.scale = 2;
    FillMaskScreen(true);
    PutMaskImage(10, 20, 0, false, "hole.png");
    LoadTransitionImage(0, 20, false);
    StartBlurFilter(gameSystem.screenFilter, 2, 0);
    const TestPicture blurred = Run(1);
    CaptureScreen(CaptureKind::Screen);
    const int graphs = qz::GetGraphHandleCount();

    for (const GraphicsReload reason : {GraphicsReload::DeviceLost, GraphicsReload::ModeChanged}) {
        StartTransition();
        if (reason == GraphicsReload::ModeChanged) {
            for (int bits : {16, 32}) qz::RequestScreenMode(width, height, bits, 60);
        }
        qz::SelectDrawTarget(qz::backScreen);
        qz::ClearMaskScreen(false);
        ReLoadGraphic(reason);
        RecreateCaptureGraphs(reason);
        RecreateMaskScreens();
        ReloadTransitionGraphics(reason);
        ReleaseFilterScreen(reason);

        qz::DrawGraphAt(0, 0, CaptureGraph(CaptureKind::Screen), false);
        EXPECT_EQ(TakePicture(), blurred);
        EXPECT_THAT(DrawableBox(), ElementsAre(20, 40, 35, 47));
        EXPECT_TRUE(qz::IsGraphHandleValid(screenState.transition.loadedRuleImage));
        EXPECT_EQ(Run(20), blurred);
        EXPECT_EQ(qz::GetGraphHandleCount(), graphs);
    }
}

}  // namespace
