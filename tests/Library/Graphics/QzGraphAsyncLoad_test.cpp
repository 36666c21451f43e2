/*
 * Checks that loads queued in asynchronous mode hand out a handle at once and show the right
 * picture, or the failure, as soon as something needs the result. The fixture saves one plain
 * picture as a.png with the flag not yet set and then turns it on, so the tests start with loads
 * being queued. Drawing a graph, restoring the device or waiting brings queued work to its end,
 * and the tests then compare pixels, handles and handle counts. Some tests stop while loads still
 * wait, so the library has to end with them.
 */
#include "LibraryTest.h"
#include "QzASyncLoad.h"
#include "QzGraph.h"
#include "QzGraphAhead.h"
#include "QzGraphCells.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzStream.h"
#include "RecordingBackEnd.h"

namespace {

using namespace qz;

class GraphAsyncLoadTest : public LibraryTest {
protected:
    GraphAsyncLoadTest() {
        EXPECT_EQ(InitializeLibrary(), 0);
        SelectDrawTarget(backScreen);
        DrawRectangle(0, 0, 640, 480, color, true);
        EXPECT_EQ(SaveDrawTargetToImageFileByName(0, 0, 640, 480, "a.png", {.type = ImageFileType::Png}), 0);
        SetUseAsyncLoadFlag(true);
    }

    // Returns -1 when the graph can't be drawn, which no 24-bit colour equals. Clearing first
    // keeps the pixel of an earlier graph from passing for this one's.
    static int ColorOf(int graph) {
        ClearDrawTarget();
        return DrawGraphAt(0, 0, graph, false) < 0 ? -1 : GetDrawTargetPixel(0, 0) & 0xFFFFFF;
    }

    static constexpr int color = 0x204060;
};

TEST_F(GraphAsyncLoadTest, IsDrawnWholeWhenItIsDrawnAtOnce) {
    const int fromFile = LoadGraphFile("a.png");
    EXPECT_EQ(IsHandleAsyncLoading(fromFile), 1);
    // The vector dies with this statement while the load may still wait, so the load must not lean
    // on the caller's bytes.
    const int fromBytesThatAreGone = CreateGraphFromImageInMemory(*ReadWholeFile(u"a.png"));
    for (const int graph : {fromBytesThatAreGone, fromFile}) {
        ClearDrawTarget();
        EXPECT_EQ(DrawGraphAt(0, 0, graph, false), 0);
        EXPECT_EQ(GetDrawTargetPixel(0, 0) & 0xFFFFFF, color);
        EXPECT_EQ(GetDrawTargetPixel(639, 479) & 0xFFFFFF, color);
    }
}

TEST_F(GraphAsyncLoadTest, QueuesEveryKindOfGraph) {
    std::vector<int> cells(4);
    const struct {
        const char* what;
        std::function<int()> load;
        int color;  // -1: the load fails
    } cases[] = {
        {"an empty one", [] { return MakeEmptyGraph(8, 8); }, 0},
        {"a render target", [] { return CreateRenderTargetGraph(8, 8, false); }, 0},
        {"one without a size", [] { return MakeEmptyGraph(0, 8); }, -1},
        {"a picture that is gone",
         [] {
             BaseImage picture;
             CreateBaseImageXRGB8(2, 2, picture);
             FillBaseImage(picture, 0, 0, 7, 255);
             return BuildGraphFromBaseImage(picture);
         },
         7},
        {"a cell",
         [&] {
             return LoadDivGraphFile("a.png", {2, 2, 320, 240}, cells), cells[3];
         },
         color},
        {"a cell too large",
         [&] {
             // Two cells of 321 need 642 pixels and the file has 640. The load is queued all the
             // same, so a handle comes back first and fails later.
             return LoadDivGraphFile("a.png", {2, 2, 321, 240}, cells), cells[0];
         },
         -1},
    };
    for (const auto& c : cases) {
        const int graph = c.load();
        EXPECT_EQ(IsHandleAsyncLoading(graph), 1) << c.what;
        EXPECT_EQ(ColorOf(graph), c.color) << c.what;
    }
    // The last case wrote new handles into cells and drew just the first; all four have to be
    // gone.
    for (const int cell : cells) EXPECT_FALSE(IsGraphHandleValid(cell));
}

TEST_F(GraphAsyncLoadTest, ReloadsOneAtATimeAndKeepsTheGraphWhenThatFails) {
    const int graph = MakeEmptyGraph(640, 480);
    // The empty graph is still queued itself, so this reload is refused; the same call is taken
    // after the validity check.
    EXPECT_EQ(ReloadGraphFile("a.png", graph), -1);
    ASSERT_TRUE(IsGraphHandleValid(graph));
    EXPECT_EQ(ReloadGraphFile("a.png", graph), 0);
    EXPECT_EQ(IsHandleAsyncLoading(graph), 1);
    EXPECT_EQ(ColorOf(graph), color);
    // 0 means no more than queued: the failure shows later in loadResult, and the old pixels stay.
    EXPECT_EQ(ReloadGraphFile("missing.png", graph), 0);
    EXPECT_EQ(ColorOf(graph), color);
    EXPECT_EQ(LookupGraph(graph)->loadResult, -1);
}

TEST_F(GraphAsyncLoadTest, CellsOutliveThoseThatAreGivenUp) {
    std::vector<int> cells(64);
    ASSERT_EQ(LoadDivGraphFile("a.png", {8, 8, 80, 60}, cells), 0);
    // The 64 cells come from one load, so giving up 32 of them while it is queued must not stop it
    // for the others.
    for (size_t i = 0; i < cells.size(); i += 2) EXPECT_EQ(DeleteGraphHandle(cells[i]), 0);
    for (size_t i = 0; i < cells.size(); ++i) EXPECT_EQ(ColorOf(cells[i]), i % 2 ? color : -1);
    LoadDivGraphFile("a.png", {8, 8, 80, 60}, cells);  // and the library ends
}

TEST_F(GraphAsyncLoadTest, QueuesMasksAndShadersAndRunsThemBeforeADeviceIsRestored) {
    RecordingBackEnd device;
    graphicsSystem.device.shaders = true;
    const int mask = LoadMaskImageFile("a.png"), noMask = LoadMaskImageFile("missing.png");
    const int shader = CreatePixelShaderFromBytes(std::vector<uint8_t>{1}), refused = CreatePixelShaderFromBytes({});
    for (const int handle : {mask, noMask, shader, refused}) EXPECT_GE(handle, 0);
    EXPECT_EQ(IsHandleAsyncLoading(shader), 1);

    EXPECT_EQ(RestoreGraphicsDevice(), 0);
    for (const int handle : {mask, shader}) EXPECT_EQ(IsHandleAsyncLoading(handle), 0);
    // Handles were given for the missing file and the empty shader too; running the queue takes
    // these back.
    for (const int handle : {noMask, refused}) EXPECT_FALSE(FindHandleRecord(handle));
    EXPECT_EQ(FindHandleRecord<MaskRecord>(mask)->pixels[640 * 480 - 1], color & 0xFF);
    EXPECT_EQ(UsePixelShader(shader), 0);
}

TEST_F(GraphAsyncLoadTest, TakesOverWhatWasLoadedAhead) {
    SetUseAsyncLoadFlag(false);
    const int before = GetGraphHandleCount();
    for (int i = 0; i < 120; ++i) {  // more pixels than may wait
        const std::string name = std::to_string(i) + ".png";
        std::filesystem::create_hard_link("a.png", name);
        EXPECT_EQ(LoadGraphAhead(name.c_str()), 0);
    }
    for (int i = 0; i < 120; ++i) {
        const int graph = TakeGraphAhead((std::to_string(i) + ".png").c_str());
        // A load ahead may have been dropped for want of room, so -1 is as good as the right
        // colour.
        EXPECT_TRUE(graph < 0 || ColorOf(graph) == color);
        DeleteGraphHandle(graph);
    }
    std::vector<uint8_t> huge = *ReadWholeFile(u"a.png");
    std::fill_n(&huge[16], 8, 0xFF);  // the width and height
    Write("huge.png", huge);
    for (const char* name : {"huge.png", "missing.png"}) EXPECT_EQ(LoadGraphAhead(name), 0);
    WaitForAllAsyncLoads();
    for (const char* name : {"0.png", "a.png", "huge.png", "missing.png"}) EXPECT_EQ(TakeGraphAhead(name), -1) << name;

    LoadGraphAhead("a.png");
    WaitForAllAsyncLoads();
    EXPECT_EQ(ColorOf(TakeGraphAhead("a.png")), color);
    LoadGraphAhead("a.png");
    GiveUpGraphAhead("a.png");
    EXPECT_EQ(TakeGraphAhead("a.png"), -1);
    // The one graph more is the a.png that was taken; what failed or was given up leaves no
    // handle.
    EXPECT_EQ(GetGraphHandleCount(), before + 1);
    for (int i = 0; i < 8; ++i) LoadGraphAhead("a.png");  // and the library ends
}

TEST_F(GraphAsyncLoadTest, WhatALoadMakesIsThereAtOnce) {
    const int outer = NewHandle(HandleType::Mask);
    int innerIsLoading = -1;
    AddAsyncLoadJob(outer, [&] {
        // The flag is on, yet inside a running job the graph has to be finished at once.
        innerIsLoading = IsHandleAsyncLoading(MakeGraphWithSettings({}, 8, 8, true));
        return 0;
    });
    ASSERT_TRUE(FinishHandleLoads(outer));
    EXPECT_EQ(innerIsLoading, 0);
}

TEST_F(GraphAsyncLoadTest, LeavesNoHandleWhenItFailsOrIsGivenUp) {
    const int before = GetGraphHandleCount();
    const int missing = LoadGraphFile("missing.png");
    EXPECT_GE(missing, 0);
    EXPECT_EQ(DrawGraphAt(0, 0, missing, false), -1);
    EXPECT_EQ(DeleteGraphHandle(LoadGraphFile("a.png")), 0);
    EXPECT_EQ(GetGraphHandleCount(), before);
    for (int i = 0; i < 8; ++i) LoadGraphFile(i % 2 ? "a.png" : "missing.png");  // and the library ends
}

}  // namespace
