/*
 * Brings pictures from files, memory, Windows bitmaps and the screen into graphs, cells and masks,
 * and checks single pixels of the result. Many pictures come from MakeTwoColors, are saved to a
 * temporary folder and loaded back; red on the left and green on the right show mirroring, cutting
 * and alpha. PixelOf reads one pixel of a graph or of the software screen, with alpha in the top
 * byte. Failing calls are also checked for what they leave behind, such as handles, files or a
 * line in the log. The last test swaps in a recording device and checks which images are uploaded
 * again, and in what order.
 */
#include "QzGraphLoad.h"

#include <gmock/gmock.h>

#include <cmath>

#include "QzGraphBitmap.h"
#include "QzGraphCells.h"
#include "QzStream.h"
#include "RecordingBackEnd.h"
#include "SoftwareScreen.h"
#include "TemporaryFolder.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;

class GraphLoadTest : public TemporaryFolder {
protected:
    // Red left of x = 8, green from there on.
    static int MakeTwoColors(int width = 16, int height = 8) {
        const int graph = MakeEmptyGraph(width, height);
        FillGraphColor(graph, 255, 0, 0, 255);
        FillGraphRect(graph, 8, 0, width - 8, height, 0, 255, 0, 255);
        return graph;
    }

    static uint32_t PixelOf(int graph, int x, int y) {
        BaseImage view;
        const RenderTarget target{.graph = graph};
        // The locked area is the one pixel, hence 0, 0 in the view. A pixel that can't be locked
        // gives 0xDEADDEAD, which fails a comparison instead of passing for black.
        if (LockDrawTargetPixels({x, y, x + 1, y + 1}, view, &target) < 0) return 0xDEADDEAD;
        const uint32_t color = GetBaseImagePixelARGB(view, 0, 0);
        UnlockDrawTargetPixels();
        return color;
    }

    const SoftwareScreen screen{40, 30};
};

// Without alpha, as pixels of a graph that has none read with 0 in the top byte.
constexpr uint32_t red = 0xFF0000, green = 0x00FF00;

TEST_F(GraphLoadTest, SavedGraphsLoadAgain) {
    const int graph = MakeTwoColors();
    const struct {
        const char* path;
        ImageFileOptions options;
        int tolerance;
    } cases[] = {
        {"a.bmp", {.type = ImageFileType::Bmp}, 0},
        {"a.png", {.type = ImageFileType::Png, .pngLevel = 9}, 0},
        {"a.jpg", {.type = ImageFileType::Jpeg, .jpegQuality = 95}, 8},
        {"a.dds", {.type = ImageFileType::Dds}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        ASSERT_EQ(SaveGraphToImageFileByName(graph, 0, 0, 16, 8, c.path, c.options), 0);
        const int loaded = LoadGraphFile(c.path);
        int width = 0, height = 0;
        ASSERT_EQ(QueryGraphSize(loaded, &width, &height), 0);
        EXPECT_EQ(std::pair(width, height), std::pair(16, 8));
        for (const auto& [x, color] : {std::pair(1, red), std::pair(14, green)}) {
            // Channels are compared one by one: in the whole number a single step of red is
            // already 65536, far beyond a tolerance of 8. Columns 1 and 14 keep away from the edge
            // at 8, where a lossy file may mix the colours.
            for (const int shift : {0, 8, 16}) {
                EXPECT_NEAR(PixelOf(loaded, x, 4) >> shift & 0xFF, color >> shift & 0xFF, c.tolerance);
            }
        }
    }
}

TEST_F(GraphLoadTest, LoadsWithSettingsOfItsOwnIntoANewGraphOrAnOldOne) {
    ASSERT_EQ(SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a.png"), 0);
    const auto file = *ReadWholeFile(u"a.png");
    const int graph = CreateGraphFromMemWithSettings({.isProtected = true}, file);
    // Only the protected graph outlives this, which is why one handle is left at the end.
    DeleteAllGraphHandles();
    EXPECT_EQ(PixelOf(graph, 14, 4) & 0xFFFFFF, green);

    BaseImage image;
    CreateBaseImageXRGB8(16, 8, image);
    FillBaseImage(image, 255, 0, 0, 255);
    EXPECT_EQ(MakeGraphFromBaseImageWithSettings({}, image, nullptr, graph), graph);
    EXPECT_EQ(PixelOf(graph, 14, 4) & 0xFFFFFF, red);

    image.width = 15;
    EXPECT_EQ(MakeGraphFromBaseImageWithSettings({}, image, nullptr, graph), -1);
    EXPECT_EQ(CreateGraphFromMemWithSettings({}, std::span(file).first(20)), -1);
    EXPECT_EQ(GetGraphHandleCount(), 1);
}

TEST_F(GraphLoadTest, TellsWhenNothingWasSaved) {
    const int graph = MakeTwoColors();
    EXPECT_EQ(SaveGraphAsPng(graph, 0, 0, 16, 8, "missing folder/a.png"), -1);
    const RECT refused[] = {{0, 0, 0, 8}, {0, 0, 17, 8}, {-1, 0, 8, 8}, {8, 0, 4, 8}};
    for (const RECT& r : refused) EXPECT_EQ(SaveGraphAsPng(graph, r.left, r.top, r.right, r.bottom, "a.png"), -1);
    EXPECT_EQ(SaveDrawTargetAsJpeg(0, 0, 41, 30, "a.jpg", 80), -1);
    EXPECT_EQ(SaveGraphAsPng(graph + 1, 0, 0, 16, 8, "a.png"), -1);
    // A refused save must not leave an empty or half-written file.
    EXPECT_TRUE(std::filesystem::is_empty(folder));
}

TEST_F(GraphLoadTest, RefusesWhatIsNoPicture) {
    Write("text.png", std::string("no picture"));
    EXPECT_EQ(LoadGraphFile("text.png"), -1);
    EXPECT_EQ(LoadGraphFile("missing.png"), -1);
    EXPECT_EQ(CreateGraphFromImageInMemory({}), -1);
    EXPECT_EQ(GetGraphHandleCount(), 0);
}

TEST_F(GraphLoadTest, ReloadsOnlyIntoTheSameSize) {
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a.png");
    const int same = MakeEmptyGraph(16, 8), larger = MakeEmptyGraph(17, 8);
    EXPECT_EQ(ReloadGraphFile("a.png", same), 0);
    EXPECT_EQ(PixelOf(same, 15, 7), green);
    EXPECT_EQ(ReloadGraphFile("a.png", larger), -1);
}

TEST_F(GraphLoadTest, AnotherFileGivesTheAlpha) {
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a.png");
    // This file is found by its name, a.png with _a added. Its red part becomes the alpha, 255 on
    // the left and 0 on the right; with the lookup off the same picture has no alpha.
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a_a.png");
    EXPECT_EQ(PixelOf(LoadGraphFile("a.png"), 15, 0), green);  // red 0 is alpha 0
    EXPECT_EQ(PixelOf(LoadGraphFile("a.png"), 0, 0), 0xFF000000 | red);
    EnableAlphaImageFileLoad(false);
    EXPECT_EQ(PixelOf(LoadGraphFile("a.png"), 0, 0), red);
}

TEST_F(GraphLoadTest, MasksTakeTheBluePartAndBlendImagesTheRedOne) {
    const int graph = MakeEmptyGraph(3, 2);
    FillGraphColor(graph, 10, 20, 30, 255);
    // Three different parts in each colour show which one was taken: pixel (2, 1) is the last of
    // the mask's six values, 60, and the last of the blend image's row 1, 40.
    FillGraphRect(graph, 2, 1, 1, 1, 40, 50, 60, 255);
    SaveGraphAsPng(graph, 0, 0, 3, 2, "a.png");

    const MaskRecord* mask = FindHandleRecord<MaskRecord>(LoadMaskImageFile("a.png"));
    ASSERT_TRUE(mask);
    EXPECT_THAT(std::span(mask->pixels.get(), 6), ElementsAre(30, 30, 30, 30, 30, 60));
    EXPECT_EQ(LoadMaskImageFile("missing.png"), -1);

    const GraphRecord* blendImage = LookupGraph(LoadBlendImageGraph("a.png"));
    ASSERT_TRUE(blendImage);
    EXPECT_THAT(std::span(blendImage->image.Row(1), 3), ElementsAre(10, 10, 40));
}

TEST_F(GraphLoadTest, CutsPicturesIntoCells) {
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a.png");
    const std::string file = Read("a.png");
    const std::span bytes(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    // The number of handles decides how many cells are made, and 3 of a 2 x 2 grid is allowed. The
    // third is the first of the lower row, red again.
    std::vector<int> cells(3);
    ASSERT_EQ(CreateDivGraphFromImageInMemory(bytes, 2, 2, 8, 4, cells), 0);
    EXPECT_EQ(PixelOf(cells[0], 7, 3), red);
    EXPECT_EQ(PixelOf(cells[1], 0, 0), green);
    EXPECT_EQ(PixelOf(cells[2], 0, 0), red);

    const int count = GetGraphHandleCount();
    EXPECT_EQ(CreateDivGraphFromImageInMemory(bytes, 2, 1, 8, 4, cells), -1);  // three cells of two
    EXPECT_EQ(CreateDivGraphFromImageInMemory(bytes, 2, 2, 9, 4, cells), -1);  // larger than the picture
    // The log tells a picture that was read but couldn't be cut from one that couldn't be read at
    // all.
    EXPECT_NE(Read("Log.txt").find("の分割読み込みに失敗しました"), std::string::npos);
    EXPECT_EQ(CreateDivGraphFromImageInMemory(bytes.first(20), 2, 2, 8, 4, cells), -1);
    EXPECT_NE(Read("Log.txt").find("のロードに失敗しました"), std::string::npos);
    EXPECT_EQ(GetGraphHandleCount(), count);
}

TEST_F(GraphLoadTest, MirrorsWhatItLoads) {
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a.png");
    const auto file = *ReadWholeFile(u"a.png");
    const int reloaded = MakeEmptyGraph(16, 8), recreated = MakeEmptyGraph(16, 8);
    EXPECT_EQ(ReloadGraphFile("a.png", reloaded, true), 0);
    EXPECT_EQ(RecreateGraphFromImageInMemory(file, recreated, {}, true), 0);
    for (const int graph : {LoadGraphFile("a.png", true), reloaded, recreated}) {
        EXPECT_EQ(std::pair(PixelOf(graph, 0, 0), PixelOf(graph, 15, 0)), std::pair(green, red));
    }
    EXPECT_EQ(PixelOf(CreateGraphFromImageInMemory(file, file, true), 15, 0), 0xFF000000 | red);  // its alpha too
}

TEST_F(GraphLoadTest, CellsFollowTheirSteps) {
    const int ramp = MakeEmptyGraph(16, 8);
    // Green holds the row and blue the column, so a pixel names its place: (9, 4) reads as 0x0409.
    for (int i = 0; i < 16 * 8; ++i) FillGraphRect(ramp, i % 16, i / 16, 1, 1, 0, i / 16, i % 16, 255);
    SaveGraphAsPng(ramp, 0, 0, 16, 8, "a.png");
    // Without a step, cells follow each other by their size: a width of 2.5 starts them at 0, 2.5
    // and 5, which read columns 0, 2 and 5. A mirrored cell turns round in itself, so cells 4 wide
    // begin with columns 3, 7 and 11 but keep their order. NAN is neither larger nor smaller than
    // anything, so a check for too large a width alone lets it through.
    const struct {
        const char* what;
        GraphCells cells;
        std::vector<uint32_t> corners;  // 0xYYXX in the file, of the top left of each; none when the load fails
    } cases[] = {
        {"with gaps", {.columns = 2, .rows = 2, .width = 3, .height = 2, .stepX = 9, .stepY = 4}, {0, 9, 0x400}},
        {"between pixels", {.columns = 3, .width = 2.5, .height = 8}, {0, 2, 5}},
        {"mirrored", {.columns = 4, .width = 4, .height = 8, .mirror = true}, {3, 7, 11}},
        {"whose last gap is missing", {.columns = 2, .rows = 2, .width = 3, .height = 2, .stepY = 5}, {}},
        {"of less than a pixel", {.columns = 3, .width = 0.25, .height = 8}, {}},
        {"of no number", {.columns = 3, .width = NAN, .height = 8}, {}},
        {"beyond every number",
         {.columns = INT_MAX, .rows = INT_MAX, .width = INFINITY, .height = 8, .mirror = true},
         {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const int count = GetGraphHandleCount();
        std::vector<int> graphs(3);
        EXPECT_EQ(LoadDivGraphFile("a.png", c.cells, graphs), c.corners.empty() ? -1 : 0);
        EXPECT_EQ(GetGraphHandleCount(), count + std::ssize(c.corners));
        for (size_t i = 0; i < c.corners.size(); ++i) EXPECT_EQ(PixelOf(graphs[i], 0, 0), c.corners[i]);
    }
}

TEST_F(GraphLoadTest, CellsAreFilledAgainAndGetTheHandlesThatAreWanted) {
    const int picture = MakeTwoColors();
    SaveGraphAsPng(picture, 0, 0, 16, 8, "a.png");
    SaveGraphAsPng(picture, 0, 0, 15, 8, "narrow.png");
    const auto file = *ReadWholeFile(u"a.png");
    const std::vector wanted{picture + 40, picture + 20};
    const GraphCells cells{.columns = 2, .width = 8, .height = 8, .wantedHandles = wanted};
    std::vector<int> shared(2), apart{MakeEmptyGraph(8, 8), MakeEmptyGraph(8, 8)};
    ASSERT_EQ(CreateDivGraphFromImageInMemory(file, cells, shared, file), 0);
    EXPECT_EQ(shared, wanted);
    EXPECT_EQ(std::pair(PixelOf(shared[0], 0, 0), PixelOf(shared[1], 0, 0)), std::pair(0xFF000000 | red, green));

    for (const auto& graphs : {shared, apart}) {
        // Spoils the second cell, so that the refill is seen to do something. Before that refill,
        // narrow.png is refused because two cells of 8 need 16 columns and it has 15.
        FillGraphColor(graphs[1], 0, 0, 9, 255);
        EXPECT_EQ(ReloadDivGraphFile("narrow.png", cells, graphs), -1);
        EXPECT_EQ(RecreateDivGraphFromImageInMemory(file, cells, graphs), 0);
        EXPECT_EQ(PixelOf(graphs[0], 7, 7) & 0xFFFFFF, red);
        EXPECT_EQ(PixelOf(graphs[1], 0, 0) & 0xFFFFFF, green);
    }
    DeleteGraphHandle(apart[1]);
    EXPECT_EQ(ReloadDivGraphFile("a.png", cells, apart), -1);
}

TEST_F(GraphLoadTest, APartOfAPictureInMemoryFillsAGraphOrAMask) {
    BaseImage picture, small;
    CreateBaseImageXRGB8(4, 4, picture);
    CreateBaseImageXRGB8(2, 2, small);
    FillBaseImage(picture, 0, 0, 1, 255);
    FillBaseImage(small, 0, 0, 2, 255);
    SetBaseImagePixel(picture, 2, 1, 0, 0, 9, 255);
    const int graph = BuildGraphFromBaseImage(small);
    EXPECT_EQ(PixelOf(graph, 1, 1), 2u);
    EXPECT_EQ(BuildGraphFromBaseImage(picture, &small), -1);
    EXPECT_EQ(BuildGraphFromBaseImage(picture, nullptr, graph), -1);
    // Graph pixel (0, 0) takes picture pixel (2, 1), the 9, and (1, 1) takes (3, 2). A transfer
    // may use a part of the picture, where the builds before it need equal sizes.
    EXPECT_EQ(TransferBitmapToGraph(picture, nullptr, 2, 1, graph), 0);
    EXPECT_EQ(std::pair(PixelOf(graph, 0, 0), PixelOf(graph, 1, 1)), std::pair(9u, 1u));
    EXPECT_EQ(TransferBitmapToGraph(picture, nullptr, INT_MIN, INT_MAX, graph), 0);
    EXPECT_EQ(BuildGraphFromBaseImage(small, nullptr, graph), 0);
    EXPECT_EQ(PixelOf(graph, 0, 0), 2u);

    SaveGraphAsPng(graph, 0, 0, 2, 2, "a.png");
    const int mask = LoadMaskImageFile("a.png");
    EXPECT_EQ(SetMaskImageFromBaseImage(picture, 1, 1, mask), 0);
    // A mask, unlike a graph, has to be covered in full: from column 3 just one of the two columns
    // is left.
    for (const POINT at : {POINT{3, 0}, {0, -1}}) EXPECT_EQ(SetMaskImageFromBaseImage(picture, at.x, at.y, mask), -1);
    EXPECT_THAT(std::span(FindHandleRecord<MaskRecord>(mask)->pixels.get(), 4), ElementsAre(1, 9, 1, 1));
}

TEST_F(GraphLoadTest, TakesTheBitmapsOfWindows) {
    // Rows of such a bitmap are padded to 4 bytes, so 6 bytes of pixels take 8, and the negative
    // height below puts the top row first. Blue comes first in a pixel, and the last pixel's red,
    // 0x80, serves as its alpha when the bitmap is given twice.
    uint8_t bits[] = {1, 0, 0, 2, 0, 0, 99, 99, 3, 0, 0, 4, 0, 0x80, 99, 99};  // 2 x 2 pixels of 3 bytes
    win::BITMAPINFO info;
    info.bmiHeader = {.biWidth = 2, .biHeight = -2, .biBitCount = 24};
    const DescribedBitmap described{info, bits};
    const int graph = BuildGraphFromBitmap(described, nullptr);
    EXPECT_EQ(PixelOf(graph, 0, 1), 3u);
    EXPECT_EQ(PixelOf(BuildGraphFromBitmap(described, &described), 1, 1), 0x80800004);
    EXPECT_EQ(BuildGraphFromBitmap({info, std::span(bits).first(8)}, nullptr), -1);

    ColorFormat format;
    SetupColorFormatRGB8(format);
    const win::BITMAP rows{.bmWidth = 2, .bmHeight = 2, .bmWidthBytes = 6, .bmBits = bits};
    EXPECT_EQ(TransferBitmapToGraph(format, rows, nullptr, 0, 1, graph), 0);
    EXPECT_EQ(TransferBitmapRectToGraph(format, rows, nullptr, {1, 0, 2, 1}, 0, 1, graph), 0);
    EXPECT_EQ(std::pair(PixelOf(graph, 0, 0), PixelOf(graph, 0, 1)), std::pair(3u, 2u));
    // Three pixels of 3 bytes don't fit a row of 6; a negative height and missing bits are refused
    // as well.
    for (const win::BITMAP refused : {win::BITMAP{3, 2, 6, 24, bits}, {2, -2, 6, 24, bits}, {2, 2, 6, 24, nullptr}}) {
        EXPECT_EQ(TransferBitmapToGraph(format, refused, nullptr, 0, 0, graph), -1);
    }
    const win::BITMAP smaller{.bmWidth = 1, .bmHeight = 1, .bmWidthBytes = 4, .bmBits = bits};
    EXPECT_EQ(TransferBitmapToGraph(format, rows, &smaller, 0, 0, graph), -1);
    EXPECT_EQ(TransferBitmapRectToGraph(format, rows, &smaller, {0, 0, 2, 2}, 0, 0, graph), -1);
}

TEST_F(GraphLoadTest, TellsWhenThereIsNoMemoryToKeepAFile) {
    const uint8_t byte = 0;
    // Claims 2^60 bytes where there is one, so getting the memory has to fail before a byte is
    // copied.
    EXPECT_FALSE(MakeLastingOrigin({.source = std::span(&byte, size_t{1} << 60)}));
    EXPECT_NE(Read("Log.txt").find("転送する画像データを保存するメモリ領域の確保に失敗しました"), std::string::npos);
}

TEST_F(GraphLoadTest, FillsOnlyWithinTheGraph) {
    const int graph = MakeTwoColors();
    // The last two numbers are used as width and height: 9 + 8 is past 16, and 1 + INT_MAX
    // overflows an int if it is just added.
    const RECT refused[] = {{9, 0, 8, 8}, {-1, 0, 2, 2}, {0, 0, 0, 8}, {0, 8, 1, 1}, {1, 0, INT_MAX, 8}};
    for (const RECT& r : refused) EXPECT_EQ(FillGraphRect(graph, r.left, r.top, r.right, r.bottom, 1, 2, 3, 4), -1);
    const int part = CreateDerivedGraph(8, 0, 8, 8, graph);
    // Parts are held within 0 to 255, so 300, -1, 128 becomes 0xFF0080, and the fill reaches the
    // graph from column 8 on.
    EXPECT_EQ(FillGraphColor(part, 300, -1, 128, 255), 0);
    EXPECT_EQ(PixelOf(graph, 8, 0), 0xFF0080u);
    EXPECT_EQ(PixelOf(graph, 7, 0), red);
}

TEST_F(GraphLoadTest, APartlyFilledPictureKeepsItsTransparentColor) {
    BaseImage picture;
    CreateBaseImageXRGB8(2, 1, picture);
    FillBaseImage(picture, 0, 0, 0, 0);
    const int graph = MakeGraphFromBaseImage(picture);
    // Pixel 0 is left untouched and must go on letting the background through; the fill may not
    // make its black solid.
    EXPECT_EQ(FillGraphRect(graph, 1, 0, 1, 1, 255, 0, 0, 255), 0);
    drawState.background = {0, 255, 0, 0};
    ClearDrawTarget();
    DrawGraphAt(0, 0, graph, true);
    EXPECT_EQ(PixelOf(backScreen, 0, 0) & 0xFFFFFF, green);
    EXPECT_EQ(PixelOf(backScreen, 1, 0) & 0xFFFFFF, red);
}

TEST_F(GraphLoadTest, AGraphWithAPaletteTakesTheNearestColors) {
    BaseImage picture;
    CreateBaseImagePal8(2, 1, picture, false);
    FillBaseImage(picture, 0, 0, 0, 0);
    picture.format.palette[5] = {.red = 255};
    picture.format.palette[6] = {.green = 255};
    const int graph = MakeGraphFromBaseImage(picture);
    ASSERT_TRUE(LookupGraph(graph)->source->format.hasPalette);
    const auto drawn = [&] {
        // Back to black first, or the green background set below would show even if nothing were
        // drawn.
        drawState.background = {};
        ClearDrawTarget();
        DrawGraphAt(0, 0, graph, true);
        return PixelOf(backScreen, 1, 0) & 0xFFFFFF;
    };
    FillGraphColor(graph, 250, 3, 2, 255);
    EXPECT_EQ(drawn(), red);
    drawState.background = {0, 255, 0, 0};
    ClearDrawTarget();
    CaptureDrawTargetToGraph(0, 0, 2, 1, graph);
    EXPECT_EQ(drawn(), green);
}

TEST_F(GraphLoadTest, CapturesOfTheScreenOutliveIt) {
    drawState.background = {1, 2, 3, 0};
    const RECT corner{30, 20, 40, 30};
    ClearDrawTarget(&corner);
    const int graph = MakeEmptyGraph(10, 10), wider = MakeEmptyGraph(11, 10);
    // The capture starts at (25, 15) and the coloured corner at (30, 20), so (5, 5) is its first
    // pixel in the graph and (4, 5) is still black.
    EXPECT_EQ(CaptureDrawTargetToGraph(25, 15, 35, 25, graph), 0);
    EXPECT_EQ(CaptureDrawTargetToGraph(25, 15, 35, 25, wider), -1);
    EXPECT_EQ(PixelOf(graph, 5, 5), 0x010203u);
    EXPECT_EQ(PixelOf(graph, 4, 5), 0u);

    const int capture = MakeSoftImageXRGB8(40, 30), narrower = MakeSoftImageXRGB8(39, 30);
    EXPECT_EQ(CaptureDrawTargetToSoftImage(0, 0, 40, 30, capture), 0);
    EXPECT_EQ(CaptureDrawTargetToSoftImage(0, 0, 40, 30, narrower), -1);
    // Gives the back screen new memory of another size; the capture must have pixels of its own.
    MemImgCreateSimple(softwareScreens.back, 64, 48);
    EXPECT_EQ(PixelOf(MakeGraphFromSoftImageHandle(capture), 39, 29), 0x010203u);
    DeleteSoftImageHandle(capture);
    EXPECT_EQ(MakeGraphFromSoftImageHandle(capture), -1);
}

TEST_F(GraphLoadTest, ALostDeviceGetsEachImageAgain) {
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 16, 8, "a.png");
    SaveGraphAsPng(MakeTwoColors(), 0, 0, 8, 8, "half.png");
    DeleteAllGraphHandles();
    RecordingBackEnd device;
    graphicsSystem.device.maximumTextureSize = 1024;
    const int graph = LoadGraphFile("a.png");
    const int half = CreateDerivedGraph(8, 0, 8, 8, graph);
    LoadGraphFile("a.png");
    MakeEmptyGraph(4, 4);
    BaseImage picture;
    CreateBaseImageARGB8(4, 4, picture);
    // From offset -6 the picture would cover columns 6 to 9 of the part, which is 8 wide, so two
    // columns remain. The reload then covers the whole part, and the restore no longer repeats
    // this transfer.
    EXPECT_EQ(TransferBitmapToGraph(picture, nullptr, -6, 0, half), 0);  // half of it is cut off
    EXPECT_EQ(ReloadGraphFile("half.png", half), 0);                     // hides it
    // Offset 1 skips the first of 4 columns, which gives the 3 x 4 upload below.
    EXPECT_EQ(TransferBitmapToGraph(picture, nullptr, 1, 0, half), 0);
    // Drops the calls recorded so far, so that the lists below hold just what a restore uploads.
    device.Calls();
    DumpHandlesOfType(HandleType::Graph);
    EXPECT_THAT(Read("Log.txt"), testing::ContainsRegex("Size:8x8 UsePos:8,0 File:[^ ]*half.png"));
    EXPECT_THAT(Read("Log.txt"), testing::HasSubstr("Size:4x4 UsePos:0,0 File:None"));

    RunGraphRestoreHandler();
    // Order counts: the file, its reloaded half, the transfer over that, then the second load. The
    // empty graph has no source and isn't uploaded.
    EXPECT_THAT(device.Calls(), ElementsAre("UploadImage 16 x 8 at 0, 0", "UploadImage 8 x 8 at 8, 0",
                                            "UploadImage 3 x 4 at 8, 0", "UploadImage 16 x 8 at 0, 0"));
    // Installing none still leaves a handler in place, and the next run uploads again.
    InstallGraphRestoreHandler(nullptr);
    EXPECT_TRUE(HasGraphRestoreHandler());
    std::filesystem::remove("a.png");
    std::filesystem::remove("half.png");
    RunGraphRestoreHandler();
    // The files are gone, but the picture that came from memory can still be uploaded.
    EXPECT_THAT(device.Calls(), ElementsAre("UploadImage 3 x 4 at 8, 0"));
    // The graphs go while the recording device, a local of this test, is still there.
    DeleteAllGraphHandles();
}

}  // namespace
