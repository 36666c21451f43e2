/*
 * Tests the cache that keeps the graphs of image files under their names, and LoadDividedGraphic,
 * which gives graphs to its caller and makes no entry. The images are painted so that a pixel's
 * colour tells its place and, by its blue part, which writing of the file it comes from. Drawing a
 * graph at the corner of the screen and reading one pixel thus shows which cell it is and whether
 * it was read anew.
 */
#include "GraphicCache.h"

#include <gmock/gmock.h>

#include "GameTest.h"
#include "QzGraphics.h"
#include "RunState.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class GraphicCacheTest : public GameTest {
protected:
    GraphicCacheTest() {
        OpenScreen(64, 64);
        WriteImage("a.png", 0);
    }

    // Red tells x, and green y.
    static void WriteImage(const std::string& name, int blue) {
        WritePicture("Data/" + name,
                     PaintPicture(100, 50, [=](int x, int y) { return 0xFF000000 | x << 16 | y << 8 | blue; }));
    }
    // The colour of the graph's own upper left pixel, without alpha. For a cell this is the place
    // where it was cut: red is its left edge and green its top.
    static uint32_t CornerOf(int graph) {
        qz::ClearDrawTarget();
        qz::DrawGraphAt(0, 0, graph, false);
        return TakePicture().At(0, 0) & 0xFFFFFF;
    }
    static const CachedGraphic& Cached(const std::string& name) { return CachedGraphicAt(FindCachedGraphic(name)); }
};

TEST_F(GraphicCacheTest, ImagesAreCutOnceByCountOrBySize) {
    const int graphsBefore = qz::GetGraphHandleCount();
    EXPECT_TRUE(LoadGraphic("a.png"));  // as a text does that shows the sheet of a character who comes later
    // The first grid cuts the sheet that was loaded whole; the later ones find it cut and change
    // nothing, so six cells remain.
    for (const CellGrid grid : {CellGrid{3, 2}, CellGrid{1, 1}, CellGrid{2, 2}}) {
        EXPECT_TRUE(LoadGraphic("a.png", grid));
    }
    EXPECT_EQ(Cached("a.png").CellCount(), 6);
    // Cells count from 1, and 0 is the whole image. Cell 6 of 3 by 2 is the last: its left edge is
    // at 2 * (100 / 3) = 66 and its top at 25.
    EXPECT_EQ(CornerOf(Cached("a.png").Graph(6)), 66u << 16 | 25 << 8);
    EXPECT_EQ(Cached("a.png").Graph(7), -1);

    // Finds the file a.png, but gets an entry of its own under the name as written, or the six
    // cells from above would remain. Incomplete cells are dropped: 100 / 16 is 6 and 50 / 16 is 3.
    EXPECT_TRUE(LoadGraphic("A.png", CellSize{16, 16}));
    EXPECT_EQ(Cached("A.png").CellCount(), 6 * 3);
    // An empty name counts as a success though nothing is loaded.
    EXPECT_TRUE(LoadGraphic(""));
    EXPECT_EQ(FindCachedGraphic(""), noGraphicEntry);

    DeleteAllCachedGraphics();
    EXPECT_EQ(qz::GetGraphHandleCount(), graphsBefore);
    EXPECT_EQ(FindCachedGraphic("a.png"), noGraphicEntry);
}

TEST_F(GraphicCacheTest, FailuresAreReportedOnceAnAttemptAndLeaveNoEntry) {
    Write("Data/bad.png", std::string("junk"));
    Write("Data/bad.Mp4", std::string("junk"));
    // A real image, so its refusal below comes from the path that leads out of Data and not from a
    // file that is absent.
    WritePicture("outside.png", PaintPicture(1, 1, [](int, int) { return 0; }));
    const std::pair<const char*, const char*> cases[] = {{"late.png", "Cannot find [Data/late.png]"},
                                                         {"bad.png", "is no image file"},
                                                         {"bad.Mp4", "Video files cannot be loaded"},
                                                         {"../outside.png", "outside.png"}};
    for (const auto& [name, text] : cases) {
        EXPECT_FALSE(LoadGraphic(name));
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(text)));
        EXPECT_EQ(FindCachedGraphic(name), noGraphicEntry);
    }
    // The name that failed above now has a file, so a failure must not be remembered.
    WriteImage("late.png", 0);
    EXPECT_TRUE(LoadGraphic("late.png"));
    // The ending counts with its dot, even when nothing stands before it.
    EXPECT_TRUE(IsMovieFileName(".avi"));
    EXPECT_FALSE(IsMovieFileName("avi") || IsMovieFileName("a.mpeg"));
}

TEST_F(GraphicCacheTest, ReloadsReadTheFilesAgainAndStopAtOneThatIsGone) {
    for (const char* name : {"c.png", "b.png"}) WriteImage(name, 0);
    for (const char* name : {"c.png", "b.png", "a.png"}) LoadGraphic(name, CellGrid{2, 1});
    // The numbers are kept to compare them after the reload, since others may hold them.
    const std::vector<int> graphs = Cached("c.png").graphs;

    WriteImage("c.png", 1);
    // After a lost device the images are read into the same handles, so the old numbers show the
    // new file.
    EXPECT_TRUE(ReLoadGraphic(GraphicsReload::DeviceLost));
    EXPECT_EQ(Cached("c.png").graphs, graphs);
    EXPECT_EQ(CornerOf(graphs[2]), 50u << 16 | 1);

    WriteImage("c.png", 2);
    // Here the handles themselves are gone, so the cells have to be looked up again after the
    // reload.
    qz::DeleteAllGraphHandles();
    EXPECT_TRUE(ReLoadGraphic(GraphicsReload::ModeChanged));
    EXPECT_EQ(CornerOf(Cached("c.png").Graph(2)), 50u << 16 | 2);

    for (const char* name : {"a.png", "c.png"}) WriteImage(name, 3);
    // a.png is read before b.png and c.png after it, so when the reload stops at b.png, a.png has
    // its new blue of 3 and c.png still its old 2.
    std::filesystem::remove("Data/b.png");
    EXPECT_FALSE(ReLoadGraphic(GraphicsReload::DeviceLost));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Cannot locate file Data/b.png")));
    EXPECT_EQ(CornerOf(Cached("a.png").Graph()), 3u);
    EXPECT_EQ(CornerOf(Cached("c.png").Graph()), 2u);
}

TEST_F(GraphicCacheTest, DividedGraphicsBelongToTheCaller) {
    Write("Data/bad.png", std::string("junk"));
    for (const bool testPlay : {false, true}) {
        runState.testPlay = testPlay;
        // The 7 is a mark: neither a failure nor a grid of one cell may touch the caller's list.
        std::vector<int> cells{7};
        EXPECT_GE(LoadDividedGraphic("a.png", {1, 1}, &cells), 0);
        EXPECT_EQ(LoadDividedGraphic("", {2, 2}, &cells), -1);
        // The last argument keeps the error quiet, so the list below has two errors for three
        // failed calls with a name or grid that matter: none.png cut by 2,3 and bad.png.
        EXPECT_EQ(LoadDividedGraphic("none.png", {2, 2}, &cells, true), -1);
        EXPECT_EQ(LoadDividedGraphic("none.png", {2, 3}, &cells), -1);
        EXPECT_EQ(LoadDividedGraphic("bad.png", {2, 2}, &cells), -1);
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("(divided 2,3)"), HasSubstr("[ bad.png ] could not be read")));
        EXPECT_THAT(cells, ElementsAre(7));

        const int whole = LoadDividedGraphic("a.png", {2, 2}, &cells);
        // The whole image comes first and its four quarters after it, so cells[3] is the lower
        // left one, cut at 0, 25.
        ASSERT_THAT(cells, ElementsAre(whole, testing::_, testing::_, testing::_, testing::_));
        EXPECT_EQ(CornerOf(cells[3]), 25u << 8);
        // The product, 6,000,000,000, doesn't fit in an int of 32 bits. The five old entries give
        // way to a single one.
        LoadDividedGraphic("a.png", {3, 2'000'000'000}, &cells);
        EXPECT_EQ(cells.size(), 1u);
    }
    EXPECT_EQ(FindCachedGraphic("a.png"), noGraphicEntry);
}

}  // namespace
