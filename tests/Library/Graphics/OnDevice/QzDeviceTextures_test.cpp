/*
 * Sends small pictures into textures of many formats and layouts, then checks them in two ways:
 * drawn on the screen, and read straight from the graph with PixelOf. The two paths can fail apart
 * from each other, so many tests compare both with the same expected color. Most pictures come
 * from ColorAt, which gives each position its own color and so exposes swapped axes, wrong row
 * lengths and misplaced tiles. Each test calls Start itself, because some need another color depth
 * or a changed environment before the device exists.
 */
#include <cstring>

#include "DeviceTest.h"
#include "Pixels.h"
#include "QzGraphicsState.h"

// Pixels go up into textures of every kind, and come back.
namespace {

using namespace qz;

constexpr int width = 7, height = 5;  // so that no row ends on a whole word, and halving leaves a rest

// Within 7 by 5 no channel overflows: red ends at 30 + 32 * 6 = 222 and green at 20 + 48 * 4 =
// 212. Blue stays at 200.
uint32_t ColorAt(int x, int y) { return 0xFF000000 | (30 + 32 * x) << 16 | (20 + 48 * y) << 8 | 200; }

BaseImage MakeRamps() {
    BaseImage image = MakeImage(width, height, 0);
    for (int y = 0; y < height; ++y) {
        // The temporary array lives until the end of the full expression, so its data is still
        // there while memcpy reads it.
        for (int x = 0; x < width; ++x) std::memcpy(image.Pixel(x, y), std::array{ColorAt(x, y)}.data(), 4);
    }
    return image;
}

class DeviceTextures : public DeviceTest {
protected:
    // Creates the graph in the image's size and fills it completely. The caller gets -1 in place
    // of the handle if the transfer fails.
    static int Upload(const GraphCreateSettings& settings, const BaseImage& image) {
        const int graph = MakeGraphWithSettings(settings, image.width, image.height);
        return TransferBaseImageToGraph({0, 0, image.width, image.height}, 0, 0, graph, image) == 0 ? graph : -1;
    }

    // Four blocks: red, green, blue and white.
    static void ExpectBlocksShow() {
        // An 8 by 8 picture is two rows of two 4 by 4 blocks, in the order red and green, then
        // blue and white. The four points read below lie in one block each.
        for (const BlockFormat block : {BlockFormat::Dxt1, BlockFormat::Dxt3, BlockFormat::Dxt5}) {
            std::vector<uint8_t> bytes;
            for (const uint16_t color : {0xF800, 0x07E0, 0x001F, 0xFFFF}) {
                // DXT3 and DXT5 put 8 bytes of alpha before the color. In DXT3 they are the alpha
                // values themselves, all opaque. In DXT5 the first two bytes are end values and
                // the rest are indices; index 0 picks the first end value, 0xFF.
                if (block == BlockFormat::Dxt3) bytes.insert(bytes.end(), 8, 0xFF);
                if (block == BlockFormat::Dxt5) bytes.insert(bytes.end(), {0xFF, 0, 0, 0, 0, 0, 0, 0});
                // The first end color in 16 bits, low byte first, then a second one of 0 and
                // indices of 0, so each pixel of the block takes the first color.
                bytes.insert(bytes.end(),
                             {static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8), 0, 0, 0, 0, 0, 0});
            }
            // The image only borrows the bytes, so it is made after the last insert, which could
            // move them, and the vector is declared first to outlive it.
            BaseImage image{.width = 8, .height = 8, .pixels = BorrowPixels(bytes.data())};
            SetupColorFormatBlocks(image.format, block);
            ClearDrawTarget();
            const int graph = Upload({.alphaChannel = true, .block = block}, image);
            ASSERT_EQ(DrawGraphAt(0, 0, graph, true), 0);
            constexpr std::array colors{0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF};
            EXPECT_EQ((std::array{ScreenPixel(1, 1), ScreenPixel(6, 1), ScreenPixel(1, 6), ScreenPixel(6, 6)}), colors)
                << "DXT" << static_cast<int>(block);
            EXPECT_EQ((std::array{PixelOf({graph}, 1, 1), PixelOf({graph}, 6, 1), PixelOf({graph}, 1, 6),
                                  PixelOf({graph}, 6, 6)}),
                      colors)
                << "read from DXT" << static_cast<int>(block);
        }
    }
};

TEST_P(DeviceTextures, EveryFormatKeepsWhatItCan) {
    constexpr uint32_t all = 0xFFFFFF, red = 0xFF0000, redAndGreen = 0xFFFF00;
    // The mask names the channels a format stores; the others are cut from both sides of the
    // comparison, and alpha is never compared. The tolerance is in steps of 255: none for 8 bits
    // per channel, 1 for wider ones, and 8 or 16 where a whole color has only 16 bits.
    const struct {
        GraphCreateSettings settings;
        uint32_t channels;
        int tolerance;
    } cases[] = {
        {{.colorBits = 16}, all, 8},
        {{.colorBits = 16, .alphaChannel = true}, all, 16},
        {{.colorBits = 16, .alphaTest = true}, all, 8},
        {{.colorBits = 32}, all, 0},
        {{.colorBits = 32, .alphaChannel = true}, all, 0},
        {{.colorBits = 32, .alphaTest = true}, all, 0},
        {{.channelCount = 4, .channelBits = 16}, all, 1},
        {{.floatChannels = true, .channelCount = 4, .channelBits = 16}, all, 1},
        {{.floatChannels = true, .channelCount = 4, .channelBits = 32}, all, 1},
        {{.channelCount = 1, .channelBits = 8}, red, 0},
        {{.channelCount = 1, .channelBits = 16}, red, 1},
        {{.floatChannels = true, .channelCount = 1, .channelBits = 16}, red, 1},
        {{.floatChannels = true, .channelCount = 1, .channelBits = 32}, red, 1},
        {{.channelCount = 2, .channelBits = 8}, redAndGreen, 0},
        {{.channelCount = 2, .channelBits = 16}, redAndGreen, 1},
        {{.floatChannels = true, .channelCount = 2, .channelBits = 16}, redAndGreen, 1},
        {{.floatChannels = true, .channelCount = 2, .channelBits = 32}, redAndGreen, 1},
    };
    ASSERT_TRUE(Start());
    for (const auto& c : cases) {
        // A plain texture, one with all its smaller levels (-1), and a render target.
        for (const auto& [isTarget, levels] : {std::pair{false, 1}, {false, -1}, {true, 1}}) {
            SCOPED_TRACE(testing::Message()
                         << "case " << &c - cases << ", target " << isTarget << ", levels " << levels);
            GraphCreateSettings settings = c.settings;
            settings.renderTarget = isTarget;
            settings.mipLevels = levels;
            const int graph = Upload(settings, MakeRamps());
            ClearDrawTarget();
            ASSERT_EQ(DrawGraphAt(0, 0, graph, false), 0);
            // Three corners and a point inside. The far corners fail first when a row's length in
            // memory is taken for its width.
            for (const auto& [x, y] : {POINT{0, 0}, {width - 1, 0}, {3, 2}, {width - 1, height - 1}}) {
                const uint32_t expected = ColorAt(x, y) & c.channels;
                EXPECT_TRUE(IsNear(ScreenPixel(x, y) & c.channels, expected, c.tolerance)) << "drawn";
                EXPECT_TRUE(IsNear(PixelOf({graph}, x, y) & c.channels, expected, c.tolerance)) << "locked";
            }
            if (levels != 1) {
                // Pixel (2, 1) of level 1 stands for columns 4 and 5 of rows 2 and 3. Red is the
                // mean of 158 and 190, 174 or 0xAE; green that of 116 and 164, 140 or 0x8C; blue
                // stays 0xC8. Averaging rounds once more, hence the extra tolerance of 2.
                const uint32_t meanOfFour = 0xAE8CC8 & c.channels;  // from (4, 2) on
                EXPECT_TRUE(IsNear(PixelOf({graph, 0, 1}, 2, 1) & c.channels, meanOfFour, c.tolerance + 2));
            }
            DeleteGraphHandle(graph);
        }
    }
}

TEST_P(DeviceTextures, KeepTheColorsOfAPaletteUnderAScreenOf16Bits) {
    ASSERT_TRUE(Start(64, 48, 16));
    BaseImage picture;
    CreateBaseImagePal8(1, 1, picture, false);
    FillBaseImage(picture, 0, 0, 0, 0);
    // The fill chooses a palette index, and the entry behind that index is then changed. 0x123456
    // does not fit into 16 bits: 0x12 in five bits comes back as 0x10. An exact match therefore
    // means the texture did not take the screen's depth.
    picture.format.palette[picture.pixels.get()[0]] = {.blue = 0x56, .green = 0x34, .red = 0x12};
    EXPECT_EQ(PixelOf({MakeGraphFromBaseImage(picture)}, 0, 0) & 0xFFFFFF, 0x123456u);
}

TEST_P(DeviceTextures, AreSavedWithAllTheirLevels) {
    ASSERT_TRUE(Start());
    const int graph = Upload({.alphaChannel = true, .mipLevels = -1}, MakeRamps());
    ASSERT_EQ(SaveGraphToImageFileByName(graph, 0, 0, width, height, "a.dds", {.type = ImageFileType::Dds}), 0);
    BaseImage saved;
    ASSERT_EQ(LoadImageToBaseImage(u"a.dds", saved), 0);
    // 7 by 5 halves to 3 by 2 and then to 1 by 1, which makes three levels.
    EXPECT_EQ(saved.mipLevels, 3);
    EXPECT_EQ(GetBaseImagePixelARGB(saved, 6, 4), ColorAt(6, 4));

    // Loaded again, the levels go up as they are.
    std::memset(saved.pixels.get() + GetBaseImageDataSize(saved) - 4, 0x77, 4);
    EXPECT_EQ(PixelOf({Upload({.alphaChannel = true, .mipLevels = 3}, saved), 0, 2}, 0, 0), 0x77777777);
}

TEST_P(DeviceTextures, BlocksStayBlocks) {
    ASSERT_TRUE(Start());
    ExpectBlocksShow();
}

TEST_P(DeviceTextures, BlocksAreExpandedForADriverWithoutThem) {
    // Has to come before Start, since Mesa looks at the variable when it sets up a context. A
    // leading minus takes an extension away. The picture must look the same as with block
    // textures.
    setenv("MESA_EXTENSION_OVERRIDE", "-GL_EXT_texture_compression_s3tc -GL_ARB_texture_compression_bptc", true);
    ASSERT_TRUE(Start());
    ExpectBlocksShow();
}

TEST_P(DeviceTextures, AGraphInSeveralTexturesIsOnePicture) {
    ASSERT_TRUE(Start());
    const int graph = Upload({.colorBits = 32, .maximumTextureSize = 4}, MakeRamps());
    // No tile may be wider or higher than 4. Six fits a split into powers of two: 7 as 4 + 2 + 1
    // and 5 as 4 + 1.
    ASSERT_EQ(LookupGraph(graph)->tiles.size(), 6u);
    const int copy = CreateRenderTargetGraph(width, height, false), part = CreateDerivedGraph(2, 1, 5, 4, graph);
    DrawGraphAt(0, 0, graph, false);
    ASSERT_EQ(CopyGraphArea({graph}, {0, 0, width, height}, 0, 0, copy), 0);
    // The points lie on both sides of the borders at x = 4 and y = 4, where a gap or overlap
    // between tiles would show. The part starts at (2, 1), so its own coordinates are smaller by
    // that much.
    for (const auto& [x, y] : {POINT{3, 3}, {4, 3}, {3, 4}, {6, 4}}) {
        EXPECT_EQ(ScreenPixel(x, y), ColorAt(x, y));
        EXPECT_EQ(PixelOf({copy}, x, y), ColorAt(x, y));
        EXPECT_EQ(PixelOf({part}, x - 2, y - 1), ColorAt(x, y));
    }
}

TEST_P(DeviceTextures, EachFaceAndLevelOfACubeIsATarget) {
    ASSERT_TRUE(Start());
    const int cube =
        MakeGraphWithSettings({.colorBits = 32, .cubeMap = true, .renderTarget = true, .mipLevels = 2}, 8, 8);
    // Twelve different blues from 10 to 230, one for each of six faces with two levels. Level 1 is
    // 4 by 4, so the rectangle fills it and covers a quarter of level 0.
    const auto blueOf = [](int picture) { return 20 * picture + 10; };
    for (int picture = 0; picture < 12; ++picture) {
        ASSERT_EQ(SetRenderTargetSlot(0, {cube, picture / 2, picture % 2}), 0);
        DrawRectangle(0, 0, 4, 4, PackScreenColor(0, 0, blueOf(picture)), true);
    }
    // Read only after all twelve are drawn, so that a draw landing on the wrong face or level
    // spoils a picture that is checked here.
    for (int picture = 0; picture < 12; ++picture) {
        EXPECT_EQ(PixelOf({cube, picture / 2, picture % 2}, 3, 3), 0xFF000000 | blueOf(picture)) << picture;
    }
}

TEST_P(DeviceTextures, ATargetThatHasLostItsTextureLeavesTheScreenAlone) {
    ASSERT_TRUE(Start());
    const int target = CreateRenderTargetGraph(64, 48, false), picture = MakeGraph(8, 8, 0xFF00FF00);
    DrawRectangle(0, 0, 64, 48, PackScreenColor(255, 0, 0), true);
    LookupGraph(target)->source->parts.front().texture.reset();  // as when it can't be made again for a new device
    SelectDrawTarget(target);
    // Each call must fail instead of falling through to the screen. The colors tell which one did:
    // a clear would leave black, the rectangle blue and the picture green.
    EXPECT_EQ(ClearDrawTarget(), -1);
    EXPECT_EQ(DrawRectangle(0, 0, 8, 8, PackScreenColor(0, 0, 255), true), -1);
    EXPECT_EQ(DrawGraphAt(0, 0, picture, false), -1);
    SelectDrawTarget(backScreen);
    EXPECT_EQ(ScreenPixel(4, 4), 0xFFFF0000);
    // The same draw that was refused works once the screen is the target, so the failure does not
    // stick.
    DrawGraphAt(0, 0, picture, false);
    EXPECT_EQ(ScreenPixel(4, 4), 0xFF00FF00);
}

TEST_P(DeviceTextures, ATargetOfSeveralSamplesIsResolvedForWhoeverReadsIt) {
    ASSERT_TRUE(Start());
    const int graph = MakeGraphWithSettings({.colorBits = 32, .renderTarget = true, .multisampleCount = 4}, 8, 8);
    // Uploaded before the triangle is drawn, and outside it: pixel (7, 7) must still be green
    // after the drawing and the resolve.
    TransferBaseImageToGraph({0, 0, 2, 2}, 6, 6, graph, MakeImage(2, 2, 0xFF00FF00));
    SelectDrawTarget(graph);
    DrawTriangleShape(0, 0, 8, 0, 0, 8, PackScreenColor(255, 0, 0), true);
    // Read while the graph is still the draw target, so the resolve can't wait for a change of
    // target. The draw to the screen below is the second kind of reader.
    EXPECT_EQ(PixelOf({graph}, 1, 1), 0xFFFF0000);
    SelectDrawTarget(backScreen);
    DrawGraphAt(0, 0, graph, false);
    EXPECT_EQ(ScreenPixel(1, 1), 0xFFFF0000);
    EXPECT_EQ(ScreenPixel(7, 7), 0xFF00FF00);
    if (api == GraphicsApi::Direct3D11 && GetParam().driver == std::string("llvmpipe")) {  // the other has one sample
        // The triangle's long edge is x + y = 8 and passes through the middle of this pixel, at
        // (3.5, 4.5). Half of the samples are red and half black, which gives 0x80.
        EXPECT_TRUE(IsNear(ScreenPixel(3, 4), 0xFF800000));
    }
}

INSTANTIATE_TEST_SUITE_P(On, DeviceTextures, allDevices, testing::PrintToStringParamName());

}  // namespace
