#include "QzGraphicsDraw.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "RecordingBackEnd.h"
#include "SoftwareScreen.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;

TEST(GraphicsDraw, TellsWhatCannotBeDrawn) {
    const SoftwareScreen screen(64, 48);
    const int graph = MakeEmptyGraph(16, 16), gone = MakeEmptyGraph(16, 16), small = MakeEmptyGraph(15, 16);
    DeleteGraphHandle(gone);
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
    EXPECT_EQ(drawState.area, (RECT{0, 0, 64, 48}));
    EXPECT_EQ(drawState.blendGraph.graph, -1);

    SetDrawClipRect(5, 5, 5, 9);
    EXPECT_EQ(DrawGraphAt(0, 0, gone, true), 0);
    EXPECT_EQ(DrawRectangle(0, 0, 64, 48, 1, true), 0);
    SetDrawClipRect(0, 0, 64, 48);
    EXPECT_EQ(GetDrawTargetPixel(5, 6) & 0xFFFFFF, 0);
}

// Positions and sizes come from games.
TEST(GraphicsDraw, SurvivesEveryNumber) {
    const SoftwareScreen screen(64, 48);
    SetupMaskScreen();
    const int graph = MakeEmptyGraph(16, 16);
    const int numbers[] = {INT_MIN, -70000, 0, 70000, INT_MAX};
    const float floats[] = {-INFINITY, -1e10f, 0.5f, 1e10f, NAN};
    for (const int a : numbers) {
        for (const int b : numbers) {
            DrawGraphAt(a, b, graph, true);
            DrawGraphMirrored(a, b, graph, true, true, true);
            DrawGraphStretched(a, b, 20, 20, graph, true);
            DrawGraphPart(a, 0, b, 0, 8, 8, graph, true, true);
            DrawLineSegment(a, 5, b, 40, 1);
            DrawLineSegment(a, 5, 9, b, 1, 4);
            DrawRectangle(a, a, b, b, 1, false);
            DrawTriangleShape(a, 0, 5, b, 9, 9, 1, true);
            FillRectWithTiledGraph(a, 0, b, 40, b, a, 1, 0.1, graph, true);
        }
    }
    for (const float a : floats) {
        for (const float b : floats) {
            DrawGraphAtF(a, b, graph, true);
            DrawGraphStretchedF(a, 5, b, 20, graph, true);
            DrawGraphRotatedF(a, 5, b, 1, graph, true);
            DrawGraphRotatedEx(5, 5, 3, 3, a, 1, b, graph, true);
            DrawGraphQuadF(a, 0, 9, b, 9, 9, 0, 9, graph, true);
            FillRectWithTiledGraph(0, 0, 64, 48, 0, 0, a, b, graph, true);
        }
    }
}

TEST(GraphicsDraw, AddsToTheOppositeWhereADeviceCannotSubtract) {
    const SoftwareScreen screen(64, 48);
    RecordingBackEnd device;
    graphicsSystem.device = {.subtracts = false, .maximumTextureSize = 1024};
    const int graph = MakeEmptyGraph(16, 16);
    SetBrightColor(1, 2, 3);
    ChangeDrawBlendMode(BlendMode::Subtract, 100);
    device.Calls();
    EXPECT_EQ(DrawGraphAt(0, 0, graph, true), 0);
    auto calls = device.Calls();
    std::erase(calls, "SetBlendMode");
    EXPECT_THAT(calls, ElementsAre("FillBox in mode 3 by 255", "DrawGraph in mode 5 by 100 with bright colour",
                                   "FillBox in mode 3 by 255"));
    EXPECT_EQ(drawState.blendMode, BlendMode::Subtract);
    EXPECT_EQ(drawState.blendParameter, 100);
    EXPECT_EQ(drawState.brightColor, 0x010203u);
    DeleteAllGraphHandles();
}

}  // namespace
