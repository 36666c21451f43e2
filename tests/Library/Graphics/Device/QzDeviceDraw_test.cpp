/*
 * Checks which vertices and draw calls the 2D drawing functions hand to a device, using a
 * PaperDevice that records them. A test builds the device for one API, draws through the library's
 * ordinary functions and collects the result with TakeDraws, which leaves nothing behind for the
 * next case. Settings such as blend mode and clip area, and the global drawState, carry over
 * between cases on one device, so their order counts. The later tests count how draws merge into
 * batches and ask MakeDrawSetup which settings follow from mode, flags and target.
 */
#include <gmock/gmock.h>

#include <climits>
#include <cmath>
#include <functional>
#include <numbers>

#include "PaperDevice.h"
#include "QzColor.h"
#include "QzGraphRotation.h"
#include "QzGraphicsDraw.h"

// The vertices that each API gets, and how they are batched.
namespace {

using namespace qz;
using enum GraphicsApi;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

constexpr double quarterTurn = std::numbers::pi / 2;
constexpr uint32_t white = 0xFFFFFFFF;

// The first vertex of a draw, and the fourth or else the last: the far corner of a quad.
RectF EndsOf(const PaperDevice::Draw& draw) {
    // The draw needs at least one vertex, as size() - 1 would wrap for none. A line of two
    // vertices has no fourth, so min(3, 1) takes its end.
    const auto &first = draw.vertices.front(), &last = draw.vertices[std::min<size_t>(3, draw.vertices.size() - 1)];
    return {first.x, first.y, last.x, last.y};
}

::testing::AssertionResult Near(const RectF& a, const RectF& b) {
    const float miss = std::max({std::abs(a.left - b.left), std::abs(a.top - b.top), std::abs(a.right - b.right),
                                 std::abs(a.bottom - b.bottom)});
    return ::testing::AssertionResult(miss < 0.002f)
           << a.left << ", " << a.top << " to " << a.right << ", " << a.bottom;
}

int Square(int side) { return MakeEmptyGraph(side, side); }

// Direct3D 9 has its pixel centres on whole coordinates and Direct3D 11 on halves, so a graph at
// 10, 20 starts at 9.5, 19.5 on the older one. Cuts fall on the screen's edges, 640 and 480: a
// graph of 32 at -16, 470 keeps 0 to 16 across and 470 to 480 down. Turned graphs with an odd
// side, such as 33, differ by more than that half pixel.
TEST(DeviceVertices, MeetThePixelsOfEachApi) {
    const struct {
        const char* what;
        std::function<void()> draw;
        // Left and top are the first vertex, right and bottom the fourth, so left is the greater
        // one where a graph is mirrored.
        RectF direct3D11, direct3D9;
    } cases[] = {
        {"graph", [] { DrawGraphAt(10, 20, Square(32), true); }, {10, 20, 42, 52}, {9.5, 19.5, 41.5, 51.5}},
        {"cut", [] { DrawGraphAt(-16, 470, Square(32), true); }, {0, 470, 16, 480}, {-0.5, 469.5, 15.5, 479.5}},
        {"mirrored",
         [] { DrawGraphStretched(700, 0, 600, 8, Square(32), true); },
         {640, 0, 600, 8},
         {639.5, -0.5, 599.5, 7.5}},
        {"part", [] { DrawGraphPart(5, 6, 8, 8, 4, 2, Square(32), true); }, {5, 6, 9, 8}, {4.5, 5.5, 8.5, 7.5}},
        {"derived part",
         [] {
             // Four pixels wide at 5 and turned over, the part begins at 9 and ends at 5. No later
             // case sets the switch back.
             drawState.drawPartsThroughDerivedGraphs = true, DrawGraphPart(5, 6, 8, 8, 4, 2, Square(32), true, true);
         },
         {9, 6, 5, 8},
         {8.5, 5.5, 4.5, 7.5}},
        {"part between pixels",
         [] { DrawGraphPartF(5.25f, 6, 8, 8, 4, 2, Square(32), true); },
         {5.25, 6, 9.25, 8},
         {4.75, 5.5, 8.75, 7.5}},
        {"turned, even",
         [] { DrawGraphRotatedF(100, 100, 1, 0, Square(32), true); },
         {84, 84, 116, 116},
         {83.5, 83.5, 115.5, 115.5}},
        {"turned, odd",
         [] { DrawGraphRotatedF(100, 100, 1, 0, Square(33), true); },
         {83, 83, 116, 116},
         {83.5, 83.5, 116.5, 116.5}},
        {"turned, lopsided",
         [] { DrawGraphRotatedF(100, 100, 1, 0, MakeEmptyGraph(33, 32), true); },
         {84, 84, 117, 116},
         {83.5, 84.5, 116.5, 116.5}},
        {"turned fast",
         [] { DrawGraphRotatedFastF(100, 100, 1, 0, Square(33), true); },
         {83.5, 83.5, 116.5, 116.5},
         {83, 83, 116, 116}},
        {"snapped",
         [] { DrawGraphRotatedF(100.25f, 50, 1, quarterTurn, MakeEmptyGraph(32, 31), true); },
         {115.5, 34.5, 84.5, 66.5},
         {115.5, 33.5, 84.5, 65.5}},
        {"four corners",
         [] { DrawGraphQuadF(1, 2, 11, 3, 12.5f, 13, 2, 12, Square(8), true); },
         {1, 2, 12.5, 13},
         {1, 2, 12.5, 13}},
        {"box", [] { DrawRectangle(700, 30, 10, -5, white, true); }, {10, 0, 640, 30}, {10, 0, 640, 30}},
        {"uncut box",
         [] { drawState.noClip = true, DrawRectangle(700, 30, 10, -5, white, true); },
         {10, -5, 700, 30},
         {10, -5, 700, 30}},
        {"outline",
         [] {
             backEnd->DrawQuadrangle({{1, 2}, {9, 3}, {0, 7}, {8, 8}}, white, false);
         },
         {1, 2, 8, 8},
         {1, 2, 8, 8}},
        {"line down", [] { DrawLineSegment(10, 10, 10, 20, white); }, {10.5, 10.4, 10.5, 20.4}, {10, 9.9, 10, 19.9}},
        {"line left", [] { DrawLineSegment(20, 5, 10, 5, white); }, {20.6, 5.5, 10.6, 5.5}, {20.1, 5, 10.1, 5}},
        {"endless line",
         [] { DrawLineSegment(0, 0, 1 << 29, 1 << 28, white); },
         {0.5, 0.5, 4736.5, 2368.5},
         {0, 0, 4736, 2368}},
        {"dot", [] { DrawCircleShape(7, 8, 0, white, true); }, {7.1, 8.2, 8.1, 8.2}, {6.5, 8, 7.5, 8}},
    };
    // The box has to be cut again on the second pass, although the uncut box set noClip on the
    // first, so a new device must bring the state back.
    for (const GraphicsApi api : {Direct3D11, Direct3D9}) {
        PaperDevice device(api);
        for (const auto& c : cases) {
            c.draw();
            const auto draws = device.TakeDraws();
            ASSERT_THAT(draws, SizeIs(1)) << c.what;
            // The far end of the endless line comes out near 4736, 2368 instead of 2^29, 2^28:
            // shortened, with its slope of 2 to 1 kept.
            EXPECT_TRUE(Near(EndsOf(draws[0]), api == Direct3D11 ? c.direct3D11 : c.direct3D9))
                << c.what << (api == Direct3D11 ? ", 11" : ", 9");
        }
    }
}

TEST(DeviceVertices, WholePositionsSnapOddSidesOnDirect3D9) {
    PaperDevice device(Direct3D9);
    const GraphRecord& graph = *LookupGraph(Square(33));
    const auto leftOf = [&](double angle, bool wholePosition) {
        const GraphTurn turn{
            .center = {100, 100}, .scale = 2, .angle = angle, .alignToPixels = true, .wholePosition = wholePosition};
        return GraphRotation(Direct3D9, graph, turn).Place(graph.tiles[0], true).topLeft.x;
    };
    // At scale 2 the side of 33 becomes 66, so the corner lies 33 from the centre at 100. A
    // quarter turn brings the top left corner to 133, and the half pixel of Direct3D 9 makes that
    // 132.5. A whole position moves it by another half.
    EXPECT_NEAR(leftOf(quarterTurn, false), 132.5, 0.001);
    EXPECT_NEAR(leftOf(quarterTurn, true), 132, 0.001);
    // At an angle of 1 radian the flag has no effect at all.
    EXPECT_EQ(leftOf(1, true), leftOf(1, false));
}

TEST(DeviceVertices, CuttingAStretchedGraphMovesNeitherItNorItsBlendGraph) {
    PaperDevice device(Direct3D11);
    SelectBlendGraph(Square(64), 100, 64);
    // The graph is drawn at four times its size, so the 32 pixels left of the screen are 8 texels.
    // Both u and blendU start 8 texels in, over widths of 32 and 64.
    DrawGraphStretched(-32, 0, 96, 128, Square(32), true);
    const BlendedGraphVertex corner = device.TakeDraws().at(0).vertices[0];
    EXPECT_EQ(corner.x, 0);
    EXPECT_EQ(corner.u, 8 / 32.0f);
    EXPECT_EQ(corner.blendU, 8 / 64.0f);

    // With onScreen the blend graph is measured in screen pixels: x = 0 lies 16 to the right of
    // its corner at -16.
    SetBlendGraphState({.graph = Square(64), .x = -16, .onScreen = true});
    DrawGraphStretched(-32, 0, 96, 128, Square(32), true);
    EXPECT_EQ(device.TakeDraws().at(0).vertices[0].blendU, 16 / 64.0f);
}

TEST(DeviceVertices, ABentGraphIsAGridOfStrips) {
    PaperDevice device(Direct3D11);
    // The top edge is one pixel longer than the bottom one, so this is no parallelogram, and two
    // triangles would show a kink along their diagonal.
    DrawGraphQuadF(0, 0, 71, 0, 70, 70, 0, 70, Square(8), true);
    const auto grid = device.TakeDraws().at(0);
    EXPECT_THAT(grid.vertices, SizeIs(64));
    EXPECT_NEAR(grid.vertices[63].x, 70, 0.001);
    EXPECT_EQ(grid.vertices[63].v, 1);

    const std::vector<GraphVertex> vertices(1200);
    device.DrawVertexGrid(vertices, 3, 3);
    // One strip covers both rows. The repeated 2 and 6 in the middle make triangles without area,
    // which carry the strip from the first row to the second.
    EXPECT_THAT(device.TakeDraws().at(0).indices, ElementsAre(3, 0, 4, 1, 5, 2, 2, 6, 6, 3, 7, 4, 8, 5));
    device.DrawVertexGrid(vertices, 40, 30);
    EXPECT_THAT(device.TakeDraws(), SizeIs(3));
    // A row of 499 still fits and one of 500 doesn't. The list has vertices enough for both, so
    // the refusal is due to the shape.
    EXPECT_EQ(device.DrawVertexGrid(vertices, 499, 2), 0);
    EXPECT_EQ(device.DrawVertexGrid(vertices, 500, 2), -1);
    EXPECT_EQ(device.DrawVertexGrid(vertices, 1, 5), -1);
}

TEST(DeviceVertices, EachTileOfABentGraphFindsItsPlace) {
    PaperDevice device(Direct3D11, {.maximumTextureSize = 8});
    const int graph = MakeEmptyGraph(16, 8);
    // The texture limit of 8 splits the graph into two tiles. The corners form a parallelogram, so
    // the second tile starts halfway along the top edge, at 16, 4.
    DrawGraphQuadF(0, 0, 32, 8, 36, 24, 4, 16, graph, true);
    EXPECT_TRUE(Near(EndsOf(device.TakeDraws().at(1)), {16, 4, 36, 24}));

    // With a blend graph the corners are whole, and each half of the picture stays flat.
    SelectBlendGraph(Square(8), 100, 64);
    // Halfway along the top is 16 and along the bottom 20, so the first half ends at 20, 16 and
    // the second begins at 16, 0.
    DrawGraphQuadF(0.5f, 0, 32, 0, 40, 16, 0, 16, graph, true);
    const auto halves = device.TakeDraws();
    EXPECT_TRUE(Near(EndsOf(halves.at(0)), {0, 0, 20, 16}));
    EXPECT_TRUE(Near(EndsOf(halves.at(1)), {16, 0, 40, 16}));
    const GraphQuad quad{};
    EXPECT_EQ(DrawGraphQuadBatch({&quad, 1}, graph, true), -1);
}

TEST(DeviceVertices, NumbersFromGamesStayWithinReach) {
    PaperDevice device(Direct3D11);
    const int graph = Square(8);
    for (const float number : {NAN, INFINITY, -INFINITY, 3e38f}) {
        DrawGraphAtF(number, 0, graph, true);
        DrawGraphStretchedF(1, 1, number, number, graph, true);
        DrawGraphRotatedF(number, 5, 1, 1, graph, true);
        DrawGraphRotatedF(5, 5, number, 1, graph, true);
        DrawGraphRotatedFastF(5, 5, 1, number, graph, true);
        DrawGraphQuadF(0, 0, number, 0, 9, number, 0, 9, graph, true);
        DrawGraphPartF(number, 0, 0, 0, 4, 4, graph, true);
    }
    // INT_MAX plus the 4 at which the derived graph begins doesn't fit an int.
    DrawGraphPartF(0, 0, INT_MAX, 0, 4, 4, CreateDerivedGraph(4, 0, 4, 8, graph), true);
    // The circle touches row 0 with a radius of 67108864, so rows off the screen would add
    // millions of vertices.
    DrawCircleShape(320, 1 << 26, 1 << 26, white, true);
    size_t count = 0;
    for (const auto& draw : device.TakeDraws()) {
        count += draw.vertices.size();
        for (const auto& vertex : draw.vertices) {
            // A NaN fails here too, because it compares false with any bound.
            ASSERT_LE(std::abs(vertex.x) + std::abs(vertex.y), 2e9f);
            ASSERT_TRUE(std::isfinite(vertex.u + vertex.v));
        }
    }
    EXPECT_LT(count, 2000) << "only the rows that can be seen";
}

TEST(DeviceVertices, CarryBrightColorAndStrengthInTheDevicesOrder) {
    PaperDevice device(Direct3D11);
    device.traits.redFirst = true;
    SetBrightColor(255, 128, 0);
    ChangeDrawBlendMode(BlendMode::Alpha, 0x40);
    DrawGraphAt(0, 0, Square(8), true);
    DrawRectangle(0, 0, 8, 8, PackScreenColor(0x30, 0x21, 0x10), true);
    const ScreenVertex vertex{.blue = 0x10, .green = 0x21, .red = 0x30, .alpha = 255};
    DrawVertexList2D({&vertex, 1}, PrimitiveType::PointList, -1);
    const auto draws = device.TakeDraws();
    // Green is masked out, as 0x21 * 128 / 255 is 16.56 and not whole. Red stays in the lowest
    // byte, and the strength 0x40 is the alpha.
    EXPECT_EQ(draws.at(2).vertices[0].color & 0xFFFF00FF, 0x40000030);
    EXPECT_EQ(draws.at(0).vertices[5].color, 0x400080FF);
    EXPECT_EQ(draws.at(1).vertices[5].color, 0x40001030);
}

TEST(DeviceBatch, EndsOnlyWhenTheDeviceMustChange) {
    for (const GraphicsApi api : {Direct3D11, Direct3D9}) {
        PaperDevice device(api);
        const int graph = Square(8), other = Square(8);
        const struct {
            const char* what;
            std::function<void()> between;
            // Counts the graph before and the graph after as well, so 1 means that both went into
            // one batch.
            size_t draws;
        } cases[] = {
            {"bright colour", [] { SetBrightColor(1, 2, 3); }, 1},
            {"strength", [] { ChangeDrawBlendMode(BlendMode::Alpha, 7); }, 1},
            {"a filter that is taken back",
             [] { SetSamplingFilter(SamplingFilter::Bilinear), SetSamplingFilter(SamplingFilter::Nearest); }, 1},
            {"a part", [&] { DrawGraphPart(0, 0, 2, 2, 2, 2, graph, true); }, 1},
            {"blend mode", [] { ChangeDrawBlendMode(BlendMode::Add, 7); }, 2},
            {"area", [] { SetDrawClipRect(0, 0, 99, 99); }, 2},
            {"another graph", [&] { DrawGraphAt(0, 0, other, true); }, 3},
            {"a full batch",
             [&] {
                 // With the graphs before and after these make 390, more than one batch holds.
                 for (int i = 0; i < 388; ++i) DrawGraphAt(0, 0, graph, true);
             },
             2},
        };
        SetDrawingText(true);
        for (const auto& c : cases) {
            ChangeDrawBlendMode(BlendMode::Alpha, 255);
            DrawGraphAt(0, 0, graph, true);
            c.between();
            DrawGraphAt(0, 0, graph, true);
            EXPECT_THAT(device.TakeDraws(), SizeIs(c.draws)) << c.what;
        }
    }
}

// A draw returns 0 where it merely shows nothing and -1 where it can't be done. Neither may leave
// anything in the batch.
TEST(DeviceBatch, DropsWhatShowsNothingAndRefusesWhatCantBeDrawn) {
    PaperDevice device(Direct3D11);
    const int graph = Square(8), target = CreateRenderTargetGraph(8, 8, false);
    EXPECT_EQ(DrawGraphWithBlendImage(0, 0, graph, true, Square(8), 255, 64), 0);
    ChangeDrawBlendMode(static_cast<BlendMode>(33), 255);
    EXPECT_EQ(DrawGraphAt(0, 0, graph, true), 0);
    drawState.customBlend.source = 11;
    ChangeDrawBlendMode(static_cast<BlendMode>(customBlendRow), 255);
    EXPECT_EQ(DrawRectangle(0, 0, 8, 8, white, true), -1);
    // A valid mode again, so that the next refusal comes from drawing the target onto itself.
    ChangeDrawBlendMode(BlendMode::None, 0);
    SelectDrawTarget(target);
    EXPECT_EQ(DrawGraphAt(0, 0, target, true), -1);
    device.hasBatchMemory = false;
    EXPECT_EQ(DrawGraphAt(0, 0, graph, true), -1);
    EXPECT_EQ(DrawCircleShape(4, 4, 3, white, false), -1);
    EXPECT_THAT(device.TakeDraws(), IsEmpty());
}

TEST(DrawSettings, FollowModeTransparencyAndTarget) {
    using namespace drawFlag;
    constexpr PrepareDrawFlags keyed = graph | transparent | graphHasAlphaTest,
                               soft = graph | transparent | graphHasAlpha;
    // The colour key passes alpha from 16 on in row 0. Under the bilinear filter it changes to row
    // 1 with reference 0, unless pixelExact is set.
    const struct {
        const char* what;
        BlendMode mode;
        PrepareDrawFlags flags;
        SamplingFilter filter;
        bool targetHasAlpha;
        int row, reference;  // -1: no alpha test
    } cases[] = {
        {"opaque", BlendMode::None, graph | graphHasAlpha, {}, false, 0, -1},
        {"onto alpha", BlendMode::None, graph, {}, true, 14, -1},
        {"with alpha", BlendMode::None, soft, {}, true, 1, 0},
        {"colour key", BlendMode::None, keyed, {}, false, 0, 16},
        {"colour key, smoothed", BlendMode::None, keyed, SamplingFilter::Bilinear, false, 1, 0},
        {"colour key, exact", BlendMode::None, keyed | pixelExact, SamplingFilter::Bilinear, false, 0, 16},
        {"subtracted", BlendMode::Subtract, keyed, {}, false, 16, 0},
        {"multiplied", BlendMode::Multiply, soft, {}, false, 4, -1},
    };
    PaperDevice device(Direct3D11);
    const DeviceTexture texture;
    for (const auto& c : cases) {
        ChangeDrawBlendMode(c.mode, 255);
        SetSamplingFilter(c.filter);
        const DrawSettings settings = MakeDrawSetup(c.flags, {&texture, nullptr, c.targetHasAlpha})->settings;
        EXPECT_EQ(settings.row, c.row) << c.what;
        // A negative mode means no test, whatever the reference holds.
        EXPECT_EQ(settings.alphaTest.mode < 0 ? -1 : settings.alphaTest.reference, c.reference) << c.what;
    }

    SelectBlendGraph(Square(8), 0, 1);
    EXPECT_EQ(MakeDrawSetup(soft, {&texture, &texture})->settings.alphaTest,
              (AlphaTest{comparison::greaterOrEqual, 1}));
    // The first number agrees with 256 over the range in whole numbers: 256 / 64 is 4, 256 / 128
    // is 2, 256 / 255 is 1.
    EXPECT_EQ(ComputeWipeFactor(0, 64), (WipeFactor{4, 64}));
    EXPECT_EQ(ComputeWipeFactor(128, 128), (WipeFactor{2, -65}));
    EXPECT_EQ(ComputeWipeFactor(255, 255), (WipeFactor{1, -255}));
}

}  // namespace
