/*
 * Checks graph handles on a software screen and, further down, the arithmetic that splits an image
 * into textures and cuts quads and copies to them. The handle tests use the fixture, whose screen
 * lives as long as the test; the texture tests make no screen and describe the device through
 * graphicsSystem.device. That description and graphicsSystem.ending are globals which the tests
 * change without putting them back, so a new test has to set the values it depends on.
 */
#include "QzGraph.h"

#include <gmock/gmock.h>

#include "QzGraphTexture.h"
#include "SoftwareScreen.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;

class GraphTest : public ::testing::Test {
protected:
    // Neither the handle nor the position is checked, so the graph must be alive and x and y must
    // lie inside it.
    static uint32_t* Pixel(int graph, int x, int y) {
        return reinterpret_cast<uint32_t*>(LookupGraph(graph)->image.Row(y)) + x;
    }
    // Both sizes start at -1, so a query that writes nothing also gives (-1, -1).
    static std::pair<int, int> SizeOf(int graph) {
        int width = -1, height = -1;
        QueryGraphSize(graph, &width, &height);
        return {width, height};
    }

    const SoftwareScreen screen{640, 480};
};

TEST_F(GraphTest, DerivedGraphsShowAPartOfTheSamePixels) {
    const int graph = MakeEmptyGraph(100, 50);
    EXPECT_EQ(*Pixel(graph, 99, 49), 0u);
    *Pixel(graph, 30, 40) = 0x123456;

    // The size asked for is cut to what is left of the parent: 100 - 20 = 80 by 50 - 30 = 20.
    const int part = CreateDerivedGraph(20, 30, 1000, 1000, graph);
    EXPECT_EQ(SizeOf(part), std::pair(80, 20));
    // Offsets add up through the chain: (20 + 10, 30 + 10) is the pixel (30, 40) written above. It
    // must stay readable after both parents are deleted.
    const int partOfPart = CreateDerivedGraph(10, 10, 5, 5, part);
    EXPECT_EQ(SizeOf(partOfPart), std::pair(5, 5));
    DeleteGraphHandle(graph);
    DeleteGraphHandle(part);
    EXPECT_EQ(SizeOf(part), std::pair(-1, -1));
    EXPECT_EQ(*Pixel(partOfPart, 0, 0), 0x123456u);

    const int other = MakeEmptyGraph(100, 50);
    // These hold x, y, width and height rather than edges. The first two start just past the last
    // column and the last row.
    const RECT refused[] = {{100, 0, 10, 10}, {0, 50, 10, 10}, {-1, 0, 10, 10}, {0, 0, 0, 10}, {0, 0, 10, -1}};
    for (const RECT& r : refused) EXPECT_EQ(CreateDerivedGraph(r.left, r.top, r.right, r.bottom, other), -1);
    EXPECT_EQ(MakeEmptyGraph(0, 10), -1);
    // The 2^40 pixels of this size do not fit in 32 bits, so a wrapped product must not pass for a
    // small image.
    EXPECT_EQ(MakeEmptyGraph(1 << 20, 1 << 20), -1);
}

TEST_F(GraphTest, DeletingTheDrawTargetReturnsToTheFrontScreen) {
    const int target = CreateRenderTargetGraph(32, 32, false);
    int lost = 5;
    SetGraphDeletedFlag(target, &lost);
    EXPECT_EQ(lost, 0);
    ASSERT_EQ(SelectDrawTarget(target), 0);
    DeleteGraphHandle(target);
    EXPECT_EQ(lost, 1);
    EXPECT_EQ(GetDrawTarget(), frontScreen);
    EXPECT_EQ(CreateRenderTargetGraph(32, 32, true), -1);
}

TEST_F(GraphTest, DeletingAllKeepsWhatIsProtected) {
    const int plain = MakeEmptyGraph(8, 8);
    // The setting counts when a graph is made: kept stays protected after it is switched back.
    SetNewGraphsDeletable(false);
    const int kept = MakeEmptyGraph(8, 8);
    SetNewGraphsDeletable(true);
    const int internal = MakeGraphWithSettings({.isInternal = true}, 8, 8);
    DeleteAllGraphHandles();
    EXPECT_FALSE(IsGraphHandleValid(plain));
    EXPECT_TRUE(IsGraphHandleValid(kept));
    // Ending lifts the protection of kept, but not that of internal graphs.
    graphicsSystem.ending = true;
    DeleteAllGraphHandles();
    EXPECT_FALSE(IsGraphHandleValid(kept));
    EXPECT_TRUE(IsGraphHandleValid(internal));
}

TEST(GraphTexture, SidesAreSplitIntoFewTextures) {
    // Without free sizes the parts are powers of two, as in 600 = 512 + 64 + 16 + 8, but 300 takes
    // one texture of 512 rather than several small ones. Blocks round the size up to a multiple of
    // four, so 301 becomes 304.
    const struct {
        int size, maximum;
        bool anySize, blocks;
        std::vector<int> parts;
    } cases[] = {
        {300, 512, true, false, {300}},
        {301, 512, true, true, {304}},
        {300, 512, false, false, {512}},
        {1000, 512, false, false, {512, 512}},
        {600, 512, false, false, {512, 64, 16, 8}},
        {512, 512, false, false, {512}},
        {3, 512, false, true, {4}},
        {1025, 1024, true, false, {1024, 1}},
    };
    for (const auto& c : cases) {
        graphicsSystem.device.anyTextureSize = c.anySize;
        EXPECT_EQ(SplitTextureSizes(c.size, c.maximum, c.blocks), c.parts) << c.size;
    }
}

TEST(GraphTexture, TilesCoverThePartOfTheImage) {
    graphicsSystem.device = {.maximumTextureSize = 64};
    GraphSource source;
    source.width = 128;
    source.height = 50;
    ASSERT_TRUE(SplitIntoTextures(source, {}));
    ASSERT_EQ(source.parts.size(), 2u);

    // Columns 60 to 80 cross the seam at 64: four come from the first texture and sixteen from the
    // second. Positions count from the corner of the part, so the second tile runs from 4 to 20.
    const auto tiles = MakeGraphTiles(source, {60, 10, 80, 30});
    ASSERT_EQ(tiles.size(), 2u);
    EXPECT_EQ(tiles[0].bottomRight.x, 4);
    EXPECT_EQ(tiles[0].topLeft.u, 60.0f / 64);
    EXPECT_EQ(tiles[0].bottomRight.u, 1);
    EXPECT_EQ(tiles[1].topLeft.x, 4);
    EXPECT_EQ(tiles[1].bottomRight.x, 20);
    EXPECT_EQ(tiles[1].bottomRight.y, 20);
    EXPECT_EQ(tiles[1].topLeft.u, 0);
    EXPECT_TRUE(tiles[1].topLeft.upperLeft);
    EXPECT_FALSE(tiles[1].bottomRight.upperLeft);

    // A render target cannot be split, and 128 columns do not fit in one texture of 64.
    source.format.isRenderTarget = true;
    source.parts.clear();
    EXPECT_FALSE(SplitIntoTextures(source, {}));
}

TEST(GraphTexture, CopiesAreCutToTheTexture) {
    // The copy starts at image column 50 and this texture at 64, so the first 14 source columns
    // are dropped: 10 + 14 = 24. Six are left, for texture columns 0 to 6.
    const TexturePart part{.x = 64, .y = 0, .width = 36, .height = 50, .textureWidth = 64, .textureHeight = 64};
    const auto blit = ComputeBlitRects(part, {10, 20, 30, 40}, 50, 5, false);
    ASSERT_TRUE(blit);
    EXPECT_EQ(blit->source, (RECT{24, 20, 30, 40}));
    EXPECT_EQ(blit->destination, (RECT{0, 5, 6, 25}));
    // A source that ends at column 24 stops just where the texture begins, which leaves nothing to
    // copy.
    EXPECT_FALSE(ComputeBlitRects(part, {10, 20, 24, 40}, 50, 5, false));
    EXPECT_EQ(ComputeBlitRects(part, {10, 20, 30, 40}, 50, 5, true)->destination, (RECT{0, 5, 8, 25}));
}

}  // namespace
