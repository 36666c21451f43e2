#include "LibraryTest.h"
#include "QzGraph.h"
#include "QzStream.h"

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

    static constexpr int color = 0x204060;
};

TEST_F(GraphAsyncLoadTest, IsDrawnWholeWhenItIsDrawnAtOnce) {
    const int fromFile = LoadGraphFile("a.png");
    EXPECT_EQ(IsHandleAsyncLoading(fromFile), 1);
    const int fromBytesThatAreGone = CreateGraphFromImageInMemory(*ReadWholeFile(u"a.png"));
    for (const int graph : {fromBytesThatAreGone, fromFile}) {
        ClearDrawTarget();
        EXPECT_EQ(DrawGraphAt(0, 0, graph, false), 0);
        EXPECT_EQ(GetDrawTargetPixel(0, 0) & 0xFFFFFF, color);
        EXPECT_EQ(GetDrawTargetPixel(639, 479) & 0xFFFFFF, color);
    }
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
