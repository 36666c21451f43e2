/*
 * Checks filters and blends by working out expected pixels apart from the library and comparing
 * whole pictures. MakeGraph builds pictures whose pixels differ, so a pixel taken from the wrong
 * place shows; PixelsOf reads a graph or the back screen into one plain list, row by row.
 * InvertFilter serves several tests because its result is just the old colour with its 24 bits
 * flipped. The tests cover the cutting of areas at edges, work within one picture, the return
 * values and what a filter leaves alone.
 */
#include "QzGraphFilter.h"

#include <gtest/gtest.h>

#include <climits>
#include <vector>

#include "QzGraph.h"
#include "QzGraphBlend.h"
#include "QzGraphicsState.h"
#include "QzPixelChange.h"
#include "SoftwareScreen.h"

namespace {

using namespace qz;
using Pixels = std::vector<uint32_t>;

constexpr uint32_t white = 0xFFFFFF;

class GraphFilterTest : public testing::Test {
protected:
    // Every pixel has a colour of its own.
    static int MakeGraph(int width, int height, uint32_t first) {
        BaseImage image;
        CreateBaseImageXRGB8(width, height, image);
        for (int y = 0; y < height; ++y) {
            // Each step adds 1 to red, 3 to green and 7 to blue: from 0x102030 the second pixel is
            // 0x112337.
            for (int x = 0; x < width; ++x) PixelRow(image, y)[x] = first + (y * width + x) * 0x010307;
        }
        return MakeGraphFromBaseImage(image);
    }

    // The copy comes before the unlock because the view reads the locked pixels. The top byte is
    // masked off, so alpha can't be compared with this. A target that can't be locked gives an
    // empty list; one without a size must not be passed, as the size is used unchecked.
    static Pixels PixelsOf(int graph) {
        const RenderTarget target{.graph = graph};
        const SIZE size = *FindTargetSize(target);
        BaseImage view, image;
        if (LockDrawTargetPixels({0, 0, size.cx, size.cy}, view, &target) < 0) return {};
        CreateBaseImageXRGB8(size.cx, size.cy, image);
        CopyBaseImageTo(0, 0, view, image);
        UnlockDrawTargetPixels();
        Pixels pixels;
        for (int i = 0; i < size.cx * size.cy; ++i) {
            pixels.push_back(PixelRow(image, i / size.cx)[i % size.cx] & white);
        }
        return pixels;
    }

    const SoftwareScreen screen_{64, 48};
};

TEST_F(GraphFilterTest, GivesTheSameInPlaceAsIntoAnotherGraph) {
    const RECT area{3, 2, 22, 9};
    for (const GraphFilter& filter :
         {GraphFilter(HsbFilter{.hue = 70, .saturation = -40}), GraphFilter(GaussFilter{8, 300})}) {
        const int graph = MakeGraph(24, 12, 0x102030), other = MakeGraph(24, 12, 0x102030);
        const Pixels before = PixelsOf(graph);
        // The other graph goes first, while the source still has its old pixels. It starts out
        // equal to the source, so the margins around the area must match as well.
        ASSERT_EQ(ApplyGraphFilterRect(graph, other, area, area.left, area.top, filter), 0);
        ASSERT_EQ(ApplyGraphFilterRect(graph, graph, area, area.left, area.top, filter), 0);
        EXPECT_NE(PixelsOf(graph), before);
        EXPECT_EQ(PixelsOf(graph), PixelsOf(other));
    }
}

TEST_F(GraphFilterTest, ChangesWhatLiesInBothGraphs) {
    constexpr int width = 8, height = 6, room = 5;
    const struct {
        int line;
        RECT area;
        int x, y;
        int result;
    } cases[] = {
        {__LINE__, {0, 0, width, height}, 0, 0, 0},
        {__LINE__, {2, 1, 4, 3}, 1, 2, 0},
        {__LINE__, {-3, -2, 6, 4}, 0, 1, 0},
        {__LINE__, {1, 1, 7, 6}, -2, -3, 0},
        {__LINE__, {-4, 2, 5, 9}, -5, 0, 0},
        {__LINE__, {3, 3, 90, 90}, 4, 4, 0},
        {__LINE__, {width, 0, width + 1, 1}, 0, 0, 0},
        {__LINE__, {0, 0, 2, 2}, room, 0, 0},
        {__LINE__, {0, 0, 2, 2}, -2, 0, 0},
        {__LINE__, {-9, -9, 0, 0}, 0, 0, 0},
        {__LINE__, {INT_MIN, INT_MIN, INT_MAX, INT_MAX}, INT_MIN, INT_MIN, 0},
        {__LINE__, {INT_MIN, INT_MIN, INT_MAX, INT_MAX}, INT_MAX, INT_MAX, 0},
        {__LINE__, {0, 0, INT_MAX, INT_MAX}, INT_MIN, 0, 0},
        {__LINE__, {2, 2, 2, 4}, 0, 0, -1},
        {__LINE__, {2, 4, 4, 2}, 0, 0, -1},
    };
    const int source = MakeGraph(width, height, 0x102030);
    const Pixels pixels = PixelsOf(source);
    for (const auto& c : cases) {
        const int destination = MakeGraph(room, room, 0x804020);
        Pixels expected = PixelsOf(destination);
        // When the call is refused, the loop doesn't run and the destination must stay as it was.
        // That goes for areas without width or height; an area that misses either picture gives 0
        // and changes nothing.
        for (int i = 0; i < room * room && c.result == 0; ++i) {
            // Goes back from a destination pixel to its source pixel. For {2, 1, 4, 3} at 1, 2 the
            // destination's (1, 2) comes from (2 + 1 - 1, 1 + 2 - 2) = (2, 1). 64 bits are needed
            // since INT_MIN - INT_MAX doesn't fit an int.
            const int64_t x = int64_t{c.area.left} + i % room - c.x, y = int64_t{c.area.top} + i / room - c.y;
            if (x < 0 || y < 0 || x >= std::min(c.area.right, width) || y >= std::min(c.area.bottom, height)) continue;
            if (x >= c.area.left && y >= c.area.top) expected[i] = pixels[y * width + x] ^ white;
        }
        EXPECT_EQ(ApplyGraphFilterRect(source, destination, c.area, c.x, c.y, InvertFilter{}), c.result) << c.line;
        EXPECT_EQ(PixelsOf(destination), expected) << c.line;
        DeleteGraphHandle(destination);
    }
    EXPECT_EQ(PixelsOf(source), pixels);
}

// Where source and destination overlap, no pixel is filtered twice.
TEST_F(GraphFilterTest, ReadsAPictureBeforeItWritesToIt) {
    const int graph = MakeGraph(6, 4, 0x102030), part = CreateDerivedGraph(1, 1, 5, 3, graph);
    Pixels expected = PixelsOf(graph);
    const Pixels old = expected;
    for (int y = 0; y < 3; ++y) {
        // The part shares the graph's pixels, so the call writes over its own source. Pixel 14
        // wants the old pixel 7, which the same call replaces with pixel 0 inverted; old keeps
        // what was there.
        for (int x = 0; x < 5; ++x) expected[(y + 1) * 6 + x + 1] = old[y * 6 + x] ^ white;
    }
    ApplyGraphFilterTo(graph, part, InvertFilter{});
    EXPECT_EQ(PixelsOf(graph), expected);

    ApplyGraphFilter(part, InvertFilter{});
    for (int i = 0; i < 15; ++i) expected[(i / 5 + 1) * 6 + i % 5 + 1] ^= white;
    EXPECT_EQ(PixelsOf(graph), expected);
}

TEST_F(GraphFilterTest, LeavesNothingBesideASmallerPicture) {
    const int graph = CreateRenderTargetGraph(8, 6, false);
    FillGraphColor(graph, 10, 20, 30, 255);
    EXPECT_EQ(ApplyGraphFilterRect(graph, graph, {2, 0, 8, 6}, 1, 1, DownScaleFilter{2}), 0);
    const Pixels pixels = PixelsOf(graph);
    for (int y = 0; y < 6; ++y) {
        for (int x = 0; x < 8; ++x) {
            // The 6 x 6 area shrinks to 3 x 3 at (1, 1). Columns 0 and 1 lie outside the area and
            // keep their colour, and what the small picture doesn't cover of the area turns black.
            const bool reduced = x >= 1 && x < 4 && y >= 1 && y < 4;
            EXPECT_EQ(pixels[y * 8 + x], reduced || x < 2 ? 0x0A141Eu : 0) << x << ", " << y;
        }
    }

    const Pixels before = PixelsOf(graph);
    // A width of 3 divided by 4 leaves no pixel, which is no failure and must not clear the area
    // either.
    EXPECT_EQ(ApplyGraphFilterRect(graph, graph, {0, 0, 3, 6}, 0, 0, DownScaleFilter{4}), 0);
    EXPECT_EQ(PixelsOf(graph), before);

    // As much of the source is used as there is room for.
    const int small = MakeGraph(2, 2, 0);
    FillGraphColor(graph, 10, 20, 30, 255);
    // The 8 x 6 pixels shrink to 2 x 1, so the lower row of the small graph keeps its own colours,
    // 2 and 3 times 0x010307.
    EXPECT_EQ(ApplyGraphFilterTo(graph, small, DownScaleFilter{4}), 0);
    EXPECT_EQ(PixelsOf(small), (Pixels{0x0A141E, 0x0A141E, 0x00000E + 0x020600, 0x030915}));
}

TEST_F(GraphFilterTest, WritesToTheBackScreen) {
    const int graph = MakeGraph(4, 4, 0x102030);
    SelectDrawTarget(CreateRenderTargetGraph(8, 8, false));
    // None of these drawing settings may touch a filter: neither the other target, nor the blend
    // mode, nor a clip of one pixel.
    ChangeDrawBlendMode(BlendMode::Add, 100);
    SetDrawClipRect(0, 0, 1, 1);
    EXPECT_EQ(ApplyGraphFilterRect(graph, backScreen, {0, 0, 4, 4}, 62, 1, InvertFilter{}), 0);
    const Pixels screen = PixelsOf(backScreen), pixels = PixelsOf(graph);
    EXPECT_EQ(screen[1 * 64 + 62], pixels[0] ^ white);
    EXPECT_EQ(screen[4 * 64 + 63], pixels[13] ^ white);
    // A row that ran on past column 63 would show up here, at the start of the next one.
    EXPECT_EQ(screen[2 * 64 + 0], 0u);
    EXPECT_EQ(drawState.blendMode, BlendMode::Add);
}

TEST_F(GraphFilterTest, FiltersEveryKindOfPicture) {
    BaseImage palette, alpha;
    CreateBaseImagePal8(2, 1, palette, false);
    SetupColorFormatPalette(palette.format);
    // Entries 3 and 9 are each other's inverse, so the filtered colours exist in the palette and
    // come out exactly.
    palette.format.palette[3] = {.blue = 0x10, .green = 0x20, .red = 0xF0};
    palette.format.palette[9] = {.blue = 0xEF, .green = 0xDF, .red = 0x0F};
    palette.pixels[0] = 3;
    palette.pixels[1] = 9;
    const int withPalette = MakeGraphFromBaseImage(palette);
    ASSERT_TRUE(LookupGraph(withPalette)->source->format.hasPalette);
    EXPECT_EQ(PixelsOf(withPalette), (Pixels{0xF02010, 0x0FDFEF}));
    ApplyGraphFilter(withPalette, InvertFilter{});
    EXPECT_EQ(PixelsOf(withPalette), (Pixels{0x0FDFEF, 0xF02010}));

    CreateBaseImageARGB8(1, 1, alpha);
    PixelRow(alpha, 0)[0] = 0x40102030;
    const int withAlpha = MakeGraphFromBaseImage(alpha);
    ApplyGraphFilter(withAlpha, InvertFilter{});
    const RenderTarget target{.graph = withAlpha};
    BaseImage view;
    ASSERT_EQ(LockDrawTargetPixels({0, 0, 1, 1}, view, &target), 0);
    EXPECT_EQ(GetBaseImagePixelARGB(view, 0, 0), 0x40EFDFCFu);
    UnlockDrawTargetPixels();
}

TEST_F(GraphFilterTest, RefusesWhatIsNoGraph) {
    const int graph = MakeGraph(8, 8, 0x102030), chroma = MakeGraph(4, 2, 0x808080), odd = MakeGraph(5, 8, 0x808080);
    const Pixels pixels = PixelsOf(graph);
    // A screen is no source, and the front screen no destination either, though the back screen is
    // one in WritesToTheBackScreen.
    EXPECT_EQ(ApplyGraphFilter(-1, InvertFilter{}), -1);
    EXPECT_EQ(ApplyGraphFilter(backScreen, InvertFilter{}), -1);
    EXPECT_EQ(ApplyGraphFilterTo(graph, 12345, InvertFilter{}), -1);
    EXPECT_EQ(ApplyGraphFilterTo(graph, frontScreen, InvertFilter{}), -1);
    EXPECT_EQ(ApplyGraphFilter(graph, YuvToRgbFilter{odd}), -1);
    EXPECT_EQ(ApplyGraphFilter(graph, YuvToRgbFilter{12345}), -1);

    // These can't do their work, which is not for the caller to know.
    EXPECT_EQ(ApplyGraphFilter(graph, YuvToRgbFilter{}), 0);
    EXPECT_EQ(ApplyGraphFilter(graph, YuvToRgbFilter{chroma, true}), 0);
    EXPECT_EQ(ApplyGraphFilter(graph, GradientMapFilter{}), 0);
    EXPECT_EQ(ApplyGraphFilter(graph, BicubicFilter{4, 4}), 0);
    EXPECT_EQ(PixelsOf(graph), pixels);

    EXPECT_EQ(ApplyGraphFilter(graph, YuvToRgbFilter{chroma}), 0);
    EXPECT_NE(PixelsOf(graph), pixels);
}

TEST_F(GraphFilterTest, BlendsTheGraphsWhereTheyMeet) {
    const int source = MakeGraph(4, 2, 0x100000), layer = MakeGraph(6, 3, 0x200000);
    const Pixels own = PixelsOf(source), other = PixelsOf(layer);
    using enum MixChannel;
    // Takes the colours from the layer alone, so a result names the layer pixel it came from: at
    // index y * 6 + x, place (3, 1) is 9.
    const GraphBlend takeLayer{.type = GraphBlendType::RgbaMix, .mix = {BlendRed, BlendGreen, BlendBlue, Alpha}};
    const struct {
        const char* what;
        RECT area;
        // blendPosition belongs to the area's corner, even if that is cut off: with left = -1 and
        // (3, 1), source column 0 meets layer column 4, thus other[10].
        POINT blendPosition, to;
        int result;
        Pixels pixels;  // of a destination of 2 x 1 that was black
    } cases[] = {
        {"from a place of the layer", {0, 0, 4, 2}, {3, 1}, {0, 0}, 0, {other[9], other[10]}},
        {"cut at the source's edge", {-1, 0, 4, 2}, {3, 1}, {0, 0}, 0, {0, other[10]}},
        {"cut at the destination's edge", {0, 0, 4, 2}, {0, 0}, {-2, -1}, 0, {other[8], other[9]}},
        {"beyond the layer", {0, 0, 4, 2}, {5, 0}, {0, 0}, 0, {0, 0}},
        {"beyond every number", {INT_MIN, 0, 4, 2}, {INT_MAX, INT_MIN}, {INT_MIN, 0}, 0, {0, 0}},
        {"beyond the source", {4, 0, 9, 2}, {0, 0}, {0, 0}, 0, {0, 0}},
        {"without a size", {1, 0, 1, 2}, {0, 0}, {0, 0}, -1, {0, 0}},
    };
    for (const auto& c : cases) {
        const int destination = MakeEmptyGraph(2, 1);
        EXPECT_EQ(ApplyGraphBlendRect(source, layer, destination, c.area, c.blendPosition, c.to.x, c.to.y, takeLayer),
                  c.result)
            << c.what;
        EXPECT_EQ(PixelsOf(destination), c.pixels) << c.what;
    }
    EXPECT_EQ(ApplyGraphBlend(source, backScreen, {}), -1);
    EXPECT_EQ(ApplyGraphBlend(-1, layer, {}), -1);
    EXPECT_EQ(ApplyGraphBlend(source, layer, {.type = GraphBlendType{17}}), -1);
    EXPECT_EQ(PixelsOf(source), own);
    EXPECT_EQ(ApplyGraphBlend(source, layer, {.type = GraphBlendType::Add}), 0);
    EXPECT_EQ(PixelsOf(source)[0], 0x2F0000u);
}

}  // namespace
