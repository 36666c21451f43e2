/*
 * Draws on a software screen of 64 by 48 pixels and reads the pixels back to check refusals,
 * clipping, tiling, turning, masks and extreme numbers. Where the way to a device matters, a
 * RecordingBackEnd is made after the screen and receives the draws instead, and the test compares
 * what it recorded. Target, draw area, blending and mask are global state. Several tests therefore
 * also check that a draw which changes this state for its own use puts it back.
 */
#include "QzGraphicsDraw.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>
#include <numbers>
#include <random>

#include "RecordingBackEnd.h"
#include "SoftwareScreen.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;

TEST(GraphicsDraw, TellsWhatCannotBeDrawn) {
    const SoftwareScreen screen(64, 48);
    // One column narrower than the graph is enough for small to be refused as its blend image.
    const int graph = MakeEmptyGraph(16, 16), gone = MakeEmptyGraph(16, 16), small = MakeEmptyGraph(15, 16);
    DeleteGraphHandle(gone);
    // The draws run in the order written while this table is built, before the first result is
    // checked. -1 means that a request was refused; 0 also covers draws that are valid but leave
    // nothing to see.
    const struct {
        const char* what;
        int result, expected;
    } cases[] = {
        {"a graph", DrawGraphAt(0, 0, graph, true), 0},
        {"a deleted graph", DrawGraphAt(0, 0, gone, true), -1},
        {"a part of a deleted graph", DrawGraphPart(0, 0, 0, 0, 8, 8, gone, true), -1},
        {"tiles of a deleted graph", FillRectWithTiledGraph(0, 0, 64, 48, 0, 0, 1, 0, gone, true), -1},
        {"a part without a size", DrawGraphPart(0, 0, 0, 0, 0, 8, graph, true), -1},
        {"a part outside of the area", DrawGraphPart(64, 0, 0, 0, 8, 8, graph, true), 0},
        {"a blend image that is too small", DrawGraphWithBlendImage(0, 0, graph, true, small, 0, 0), -1},
        {"no blend image", DrawGraphWithBlendImage(0, 0, graph, true, gone, 0, 0), -1},
        {"tiles without a size", FillRectWithTiledGraph(0, 0, 64, 48, 0, 0, -1, 0, graph, true), 0},
        {"a circle without a size", DrawCircleShape(9, 9, -1, 1, true), 0},
        {"an oval without a size", DrawEllipse(9, 9, 0, 5, 1, true), 0},
        {"a ring without a hole", DrawEllipse(9, 9, 3, 3, 1, true, 8), -1},
        {"a ring without an edge", DrawCircleShape(9, 9, 5, 1, true, 0), -1},
    };
    for (const auto& c : cases) EXPECT_EQ(c.result, c.expected) << c.what;
    // Draws that fail or draw nothing must still put back the draw area and the blend graph they
    // may have set for themselves.
    EXPECT_EQ(drawState.area, (RECT{0, 0, 64, 48}));
    EXPECT_EQ(drawState.blendGraph.graph, -1);

    // An area without width ends a draw before the handle is looked at, so even the deleted graph
    // gives 0.
    SetDrawClipRect(5, 5, 5, 9);
    EXPECT_EQ(DrawGraphAt(0, 0, gone, true), 0);
    EXPECT_EQ(DrawRectangle(0, 0, 64, 48, 1, true), 0);
    SetDrawClipRect(0, 0, 64, 48);
    EXPECT_EQ(GetDrawTargetPixel(5, 6) & 0xFFFFFF, 0);
}

// The top byte is masked off because it is no part of the colour. A black pixel counts as not
// drawn, so tests that count need a colour of at least 1.
int CountDrawnPixels() {
    int drawn = 0;
    for (int y = 0; y < drawState.targetHeight; ++y) {
        for (int x = 0; x < drawState.targetWidth; ++x) drawn += (GetDrawTargetPixel(x, y) & 0xFFFFFF) != 0;
    }
    return drawn;
}

TEST(GraphicsDraw, HugeThingsCostOnlyWhatIsSeenOfThem) {
    const SoftwareScreen screen(64, 48);
    // Static, because a lambda that is used as a plain function pointer cannot capture a local
    // variable.
    static const int stripe = MakeEmptyGraph(1, 64);
    FillGraphColor(stripe, 255, 255, 255, 255);
    constexpr int huge = 500'000'000;
    // A radius of half a billion makes the edge straight on this screen. With the centre at 20 -
    // huge the edge passes column 20, and a thickness of 3 fills three columns of 48 pixels; with
    // the centre below the screen it fills three rows of 64.
    const struct {
        const char* what;
        int (*draw)();
        int pixels;
    } cases[] = {
        {"tiles far from their origin",
         [] { return FillRectWithTiledGraph(0, 0, INT_MAX, 48, 0, 0, 0.25, 0, stripe, true); }, 64 * 48},
        {"the side of a ring", [] { return DrawCircleShape(20 - huge, 24, huge, 1, false, 3); }, 3 * 48},
        {"the top of a ring", [] { return DrawCircleShape(32, 20 + huge, huge, 1, false, 3); }, 3 * 64},
        {"the side of an oval ring", [] { return DrawEllipse(20 - huge, 24, huge, huge / 2, 1, false, 3); }, 3 * 48},
        {"the hole of a ring", [] { return DrawCircleShape(32, 24, huge, 1, false, 3); }, 0},
        {"a ring too thick for a hole", [] { return DrawCircleShape(32, 24, 9, 1, false, huge); }, 64 * 48},
    };
    for (const auto& c : cases) {
        ClearDrawTarget();
        // This measures processor time, so a busy machine hardly disturbs it. A loop over hundreds
        // of millions of tiles or rows would pass the limit of half a second.
        const std::clock_t start = std::clock();
        EXPECT_EQ(c.draw(), 0) << c.what;
        EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 2) << c.what;
        EXPECT_EQ(CountDrawnPixels(), c.pixels) << c.what;
    }
}

TEST(GraphicsDraw, AScreenWithoutASizeKeepsTheAreaOfTheTargetBefore) {
    const SoftwareScreen screen(64, 48);
    SetupMaskScreen();
    // One protected pixel shows below that the mask still works after the targets have changed.
    maskScreen.pixels[0] = 1;
    for (const int target : {-3, -16}) {
        // The larger target gives an area of 90 by 80 that the back screen could not have, so it
        // is plain which target the area was kept from.
        SelectDrawTarget(CreateRenderTargetGraph(100, 100, false));
        SetDrawClipRect(0, 0, 90, 80);
        EXPECT_EQ(SelectDrawTarget(target), 0);
        EXPECT_EQ(GetDrawTarget(), target);
        // A target without a size has nothing to cut an area to, so the call fails and leaves the
        // old area alone.
        EXPECT_EQ(SetDrawClipRect(0, 0, 9, 9), -1);
        EXPECT_EQ(drawState.area, (RECT{0, 0, 90, 80}));
        EXPECT_EQ(DrawRectangle(0, 0, 100, 100, 1, true), 0);
        SelectDrawTarget(backScreen);
        // The rectangle drawn while the target had no size shows on the back screen. The kept area
        // covers it completely, so the protected pixel alone is missing.
        EXPECT_EQ(CountDrawnPixels(), 64 * 48 - 1);
        ClearDrawTarget();
    }
}

TEST(GraphicsDraw, TheFastRotationTurnsAndABlendImageHoldsForItsDrawOnly) {
    const SoftwareScreen screen(64, 48);
    const int graph = MakeEmptyGraph(16, 4), blendImage = MakeGraphWithSettings({.blendImage = true}, 16, 4);
    FillGraphColor(graph, 255, 255, 255, 255);
    // At double size the graph covers 32 by 8 pixels, and after a quarter turn 8 by 32, from (28,
    // 8) to (36, 40). Without the turn (42, 24) would be covered and (32, 10) would not.
    EXPECT_EQ(DrawGraphRotatedFastF(32, 24, 2, std::numbers::pi_v<float> / 2, graph, true), 0);
    EXPECT_NE(GetDrawTargetPixel(32, 10) & 0xFFFFFF, 0);
    EXPECT_EQ(GetDrawTargetPixel(42, 24) & 0xFFFFFF, 0);
    EXPECT_EQ(DrawGraphRotatedFastF(32, 24, 2, 0, -1, true), -1);

    ClearDrawTarget();
    SelectBlendGraph(blendImage, 255, 0);  // hides everything
    // The ratio is cut to 255, as the last check of this test shows.
    EXPECT_EQ(SetBlendGraphState({.graph = blendImage, .kind = BlendGraphKind::Ratio, .ratio = 300}), 0);
    DrawGraphAt(0, 0, graph, true);
    EXPECT_EQ(CountDrawnPixels(), 0);
    // The blend image given with the draw replaces the selected setting for this one call, so the
    // 64 pixels appear. Afterwards the selected setting must be back in full, including its kind
    // and ratio.
    DrawGraphWithBlendImage(0, 0, graph, true, blendImage, 0, 0);
    EXPECT_EQ(CountDrawnPixels(), 16 * 4);
    EXPECT_EQ(drawState.blendGraph,
              (BlendGraphSetting{.graph = blendImage, .kind = BlendGraphKind::Ratio, .ratio = 255}));
}

TEST(GraphicsDraw, HandsVerticesToADeviceWithTheirTypeAndTheBrightColor) {
    const SoftwareScreen screen(64, 48);
    // Brightness scales the vertex colour: 200 * 51 / 255 = 40, the red that the device reports.
    SetBrightColor(51, 255, 255);
    RecordingBackEnd device;
    const ScreenVertex vertices[] = {{.red = 200}, {}};
    // A count of -1 is accepted, while 5 exceeds the two vertices and is refused before the device
    // is reached, so one call is recorded.
    EXPECT_EQ(DrawVertexList2D(vertices, PrimitiveType::LineList, -1), 0);
    EXPECT_EQ(DrawVertexList2D(vertices, PrimitiveType::LineList, 5), -1);
    EXPECT_THAT(device.Calls(), ElementsAre("DrawVertexList of type 2, red 40"));
}

TEST(GraphicsDraw, TilesLeaveNoGaps) {
    const SoftwareScreen screen(64, 48);
    const int tile = MakeEmptyGraph(8, 4), stripe = MakeEmptyGraph(1, 30);
    for (const int graph : {tile, stripe}) FillGraphColor(graph, 255, 255, 255, 255);
    for (const int graph : {tile, stripe}) {
        // The start of the pattern moves along with the angle, and the scale of 0.9 puts tile
        // edges between pixels and makes the stripe narrower than one. Too few pixels would mean a
        // gap, too many a draw beyond the rectangle of 60 - 3 by 40 - 5.
        for (int degrees = 0; degrees < 360; degrees += 15) {
            ClearDrawTarget();
            FillRectWithTiledGraph(3, 5, 60, 40, degrees, -degrees, 0.9, degrees * std::numbers::pi / 180, graph, true);
            EXPECT_EQ(CountDrawnPixels(), 57 * 35) << degrees;
        }
    }
}

TEST(GraphicsDraw, ABlackPictureOfTheScreenHasNoHoles) {
    const SoftwareScreen screen(64, 48);
    const int own = CreateRenderTargetGraph(16, 16, false), copy = MakeEmptyGraph(16, 16);
    // The back screen has to come last: it stays selected for the capture and the draws below.
    for (const int target : {own, backScreen}) {
        SelectDrawTarget(target);
        DrawRectangle(0, 0, 16, 16, 0, true);
    }
    CaptureDrawTargetToGraph(0, 0, 16, 16, copy);
    // Black that was drawn or captured is a real colour and must cover the white although its
    // value is 0. If it were taken for transparent, fewer than 16 * 16 pixels would turn black.
    for (const int graph : {own, copy}) {
        DrawRectangle(0, 0, 64, 48, 0xFFFFFF, true);
        DrawGraphAt(8, 8, graph, true);
        EXPECT_EQ(CountDrawnPixels(), 64 * 48 - 16 * 16) << graph;
    }
}

// A graph that begins to turn must not jump.
TEST(GraphicsDraw, TurnedGraphsStayInPlace) {
    const SoftwareScreen screen(64, 48);
    const int graph = MakeEmptyGraph(8, 6);
    FillGraphColor(graph, 255, 255, 255, 255);
    for (const double scale : {1.0, 2.0}) {
        // The tiny angle moves an edge by less than a thousandth of a pixel, so the turned way of
        // drawing must cover the same pixels as the straight one.
        for (const double angle : {0.0, 1e-4}) {
            ClearDrawTarget();
            DrawGraphRotatedEx(30, 20, 4, 3, scale, scale, angle, graph, true);
            // The point (4, 3) of the graph lies on (30, 20). Its left edge is thus at 26, or 22
            // at double size, and its top at 17 or 14. The checks look at the first pixel inside
            // and the last one outside.
            const int left = 30 - static_cast<int>(4 * scale), top = 20 - static_cast<int>(3 * scale);
            EXPECT_EQ(GetDrawTargetPixel(left, 20) & 0xFF, 255) << scale << " " << angle;
            EXPECT_EQ(GetDrawTargetPixel(left - 1, 20) & 0xFF, 0) << scale << " " << angle;
            EXPECT_EQ(GetDrawTargetPixel(30, top) & 0xFF, 255) << scale << " " << angle;
            EXPECT_EQ(GetDrawTargetPixel(30, top - 1) & 0xFF, 0) << scale << " " << angle;
        }
    }
}

// Under a mask a draw takes a detour by an image of its own, of which only a part is looked at.
TEST(GraphicsDraw, MasksCutNothingOff) {
    constexpr int width = 64, height = 48;
    const SoftwareScreen screen(width, height);
    SetupMaskScreen();
    // The step of 31 shares no factor with the width of 64, so the protected pixels spread over
    // the columns instead of forming stripes.
    for (int i = 0; i < width * height; i += 31) maskScreen.pixels[i] = 1;
    const int graph = MakeEmptyGraph(16, 11);
    FillGraphColor(graph, 255, 255, 255, 255);

    using Numbers = std::array<int, 6>;
    // Each entry takes what it needs from the same six numbers. Thickness, scale and flags are
    // derived from them too, so one list of numbers serves for draws of different kinds.
    void (*const draws[])(int graph, const Numbers& n) = {
        [](int graph, const Numbers& n) { DrawGraphAtF(n[0] + 0.5f, n[1], graph, true); },
        [](int graph, const Numbers& n) { DrawGraphMirrored(n[0], n[1], graph, true, true, false); },
        [](int graph, const Numbers& n) { DrawGraphStretched(n[0], n[1], n[2], n[3], graph, true); },
        [](int graph, const Numbers& n) { DrawGraphPart(n[0], n[1], 3, 2, 9, 7, graph, true, true, true); },
        [](int graph, const Numbers& n) { DrawGraphRotatedF(n[0], n[1], n[2] / 20.0, n[3], graph, true, true); },
        [](int graph, const Numbers& n) { DrawGraphRotatedEx(n[0], n[1], 3, 9, 2, 0.7, n[2], graph, true); },
        [](int graph, const Numbers& n) { DrawGraphQuadF(n[0], n[1], n[2], n[3], n[4], n[5], 0, 0, graph, true); },
        [](int graph, const Numbers& n) { FillRectWithTiledGraph(n[0], n[1], n[2], n[3], 1, 2, 1, n[4], graph, true); },
        [](int, const Numbers& n) { DrawLineSegment(n[0], n[1], n[2], n[3], 0xFFFFFF, std::abs(n[4]) / 8); },
        [](int, const Numbers& n) { DrawRectangle(n[0], n[1], n[2], n[3], 0xFFFFFF, n[4] % 2 != 0); },
        [](int, const Numbers& n) { DrawTriangleShape(n[0], n[1], n[2], n[3], n[4], n[5], 0xFFFFFF, n[0] % 2 != 0); },
        [](int, const Numbers& n) { DrawCircleShape(n[0], n[1], 12, 0xFFFFFF, true, 1 + std::abs(n[2]) / 8); },
        [](int, const Numbers& n) { DrawEllipse(n[0], n[1], 14, 9, 0xFFFFFF, false, 1 + std::abs(n[2]) / 8); },
    };
    // The default seed and the standard's fixed formula give the same numbers in each run, so a
    // failure can be repeated.
    std::minstd_rand random;
    // The draws take turns, 200 rounds in all. The first round uses the fixed numbers below, the
    // others random ones from -20 to 79, which reach past each side of the screen.
    for (size_t i = 0; i < 200 * std::size(draws); ++i) {
        Numbers numbers{60, -2, 10, -10, 24, 0};  // triangles above the screen reach down onto it
        if (i >= std::size(draws)) {
            for (int& number : numbers) number = static_cast<int>(random() % 100) - 20;
        }
        std::vector<uint8_t> drawn[2];
        // The flag also serves as the index: drawn[0] is the picture without the mask and drawn[1]
        // the one with it.
        for (const bool masked : {false, true}) {
            ClearDrawTarget();
            EnableMaskScreen(masked);
            draws[i % std::size(draws)](graph, numbers);
            for (int pixel = 0; pixel < width * height; ++pixel) {
                // Protected pixels are entered as 0 in both pictures, since they differ by design.
                // What remains must be equal, or the detour has lost or added something. The
                // lowest byte is enough because what is drawn is white.
                const bool isProtected = maskScreen.pixels[pixel] != 0;
                drawn[masked].push_back(isProtected ? 0 : GetDrawTargetPixel(pixel % width, pixel / width) & 0xFF);
            }
        }
        ASSERT_EQ(drawn[0], drawn[1]) << "draw " << i % std::size(draws) << " at " << numbers[0] << ", " << numbers[1];
    }
}

// Positions and sizes come from games.
TEST(GraphicsDraw, SurvivesEveryNumber) {
    // Results are ignored on purpose: the test passes if the calls return without a crash or an
    // endless loop.
    const SoftwareScreen screen(64, 48);
    SetupMaskScreen();
    const int graph = MakeEmptyGraph(16, 16);
    // 70000 does not fit in 16 bits. At the two ends of int, sums, differences and even a change
    // of sign overflow unless they are computed in a wider type.
    const int numbers[] = {INT_MIN, -70000, 0, 70000, INT_MAX};
    // Converting 1e10, an infinity or NAN to int is undefined in C++, so these values must be
    // sorted out before that. NAN also fails each ordered comparison, so a check that merely looks
    // for values that are too large lets it through.
    const float floats[] = {-INFINITY, -1e10f, 0.5f, 1e10f, NAN};
    for (const int a : numbers) {
        for (const int b : numbers) {
            DrawGraphAt(a, b, graph, true);
            DrawGraphMirrored(a, b, graph, true, true, true);
            DrawGraphStretched(a, b, 20, 20, graph, true);
            DrawGraphPart(a, 0, b, 0, 8, 8, graph, true, true);
            DrawGraphRotatedEx(a, a, b, b, 1, 1, 0, graph, true);
            DrawGraphRotatedEx(a, a, b, b, 2, 1, 1, graph, true);
            DrawGraphRotatedFastEx(5, 5, a, b, 2, 1, 1, graph, true);
            DrawCircleShape(a, 5, b, 1, false, 3);
            DrawEllipse(5, a, b, 9, 1, false, 3);
            DrawCircleShape(5, 5, a, 1, false, b);
            DrawLineSegment(a, 5, b, 40, 1);
            DrawLineSegment(a, 5, 9, b, 1, 4);
            DrawRectangle(a, a, b, b, 1, false);
            // The hundred columns start at a, so at INT_MAX their right edge lies beyond the range
            // of int.
            DrawColumns(a, a, b, std::vector<uint32_t>(100, 1));
            DrawTriangleShape(a, 0, 5, b, 9, 9, 1, true);
            FillRectWithTiledGraph(a, 0, b, 40, b, a, 1, 0.1, graph, true);
        }
    }
    for (const float a : floats) {
        for (const float b : floats) {
            DrawGraphAtF(a, b, graph, true);
            DrawGraphStretchedF(a, 5, b, 20, graph, true);
            DrawGraphRotatedF(a, 5, b, 1, graph, true);
            DrawGraphRotatedFastF(a, 5, b, a, graph, true);
            DrawGraphRotatedEx(5, 5, 3, 3, a, 1, b, graph, true);
            DrawGraphQuadF(a, 0, 9, b, 9, 9, 0, 9, graph, true);
            FillRectWithTiledGraph(0, 0, 64, 48, 0, 0, a, b, graph, true);
        }
    }
}

TEST(GraphicsDraw, DrawsNeighbouringColumnsOfOneColorAsOneOnDevices) {
    const SoftwareScreen screen(64, 48);
    // The override keeps area and colour as numbers, which the recorded text does not show in
    // full.
    struct : RecordingBackEnd {
        int FillBox(const RECT& area, uint32_t color) override {
            boxes.push_back({area.left, area.top, area.right, area.bottom, static_cast<int>(color)});
            return 0;
        }
        std::vector<std::array<int, 5>> boxes;
    } device;
    // The six colours form runs of three, one and two columns: 10 to 13, 13 to 14 and 14 to 16,
    // with the right edge excluded. The second run of colour 1 stays separate because another
    // colour lies between.
    DrawColumns(10, 3, 9, std::vector<uint32_t>{1, 1, 1, 2, 1, 1});
    EXPECT_THAT(device.boxes,
                ElementsAre(std::array{10, 3, 13, 9, 1}, std::array{13, 3, 14, 9, 2}, std::array{14, 3, 16, 9, 1}));
}

TEST(GraphicsDraw, AddsToTheOppositeWhereADeviceCannotSubtract) {
    const SoftwareScreen screen(64, 48);
    RecordingBackEnd device;
    // Assigned as a whole, so the fields that are not named take their default values.
    graphicsSystem.device = {.subtracts = false, .maximumTextureSize = 1024};
    const int graph = MakeEmptyGraph(16, 16);
    SetBrightColor(1, 2, 3);
    ChangeDrawBlendMode(BlendMode::Subtract, 100);
    // Empties the record, so that calls made while setting up do not appear in the comparison.
    device.Calls();
    EXPECT_EQ(DrawGraphAt(0, 0, graph, true), 0);
    auto calls = device.Calls();
    // How often the blend mode is set on the way does not matter here; the modes in effect appear
    // in the text of the other calls.
    std::erase(calls, "SetBlendMode");
    // The boxes turn the target into its opposite before and after the draw, so that adding has
    // the effect of subtracting. For 200 minus 100: 255 - 200 = 55, plus 100 is 155, and 255 - 155
    // = 100. A sum cut at 255 turns back into 0, just as a subtraction stops there.
    EXPECT_THAT(calls, ElementsAre("FillBox in mode 3 by 255", "DrawGraph in mode 5 by 100 with bright colour",
                                   "FillBox in mode 3 by 255"));
    // The detour changes mode, parameter and brightness, and the caller's values must be back
    // afterwards.
    EXPECT_EQ(drawState.blendMode, BlendMode::Subtract);
    EXPECT_EQ(drawState.blendParameter, 100);
    EXPECT_EQ(drawState.brightColor, 0x010203u);
    // This runs while the device is still alive; at the end of the scope it is destroyed before
    // the screen.
    DeleteAllGraphHandles();
}

}  // namespace
