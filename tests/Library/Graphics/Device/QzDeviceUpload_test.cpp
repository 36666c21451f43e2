/*
 * Checks the texels that reach a device's textures when an image is transferred to a graph.
 * MakeRamp gives pixels whose blue tells their place, Upload makes a graph with the given settings
 * and transfers the image, and the PaperDevice keeps each write in order. The limits given to the
 * device decide how a graph is split, padded or expanded.
 */
#include <gmock/gmock.h>

#include "PaperDevice.h"
#include "QzLightTerms.h"
#include "QzLog.h"
#include "QzRect.h"

// What reaches the textures of a device.
namespace {

using namespace qz;
using ::testing::AllOf;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

// The blue of each pixel is 16 y + 4 x.
BaseImage MakeRamp(int width, int height) {
    BaseImage image;
    CreateBaseImageARGB8(width, height, image);
    for (int i = 0; i < width * height; ++i)
        SetBaseImagePixel(image, i % width, i / width, 0, 0, i / width * 16 + i % width * 4, 0);
    return image;
}

void Upload(const BaseImage& image, GraphCreateSettings settings) {
    settings.alphaChannel = true;
    const int graph = MakeGraphWithSettings(settings, image.width, image.height);
    EXPECT_EQ(TransferBaseImageToGraph({0, 0, image.width, image.height}, 0, 0, graph, image), 0);
}

TEST(DeviceUpload, DoublesTheEdgeWhereTheTextureGoesOn) {
    PaperDevice device(GraphicsApi::Direct3D9, {.maximumTextureSize = 256, .anyTextureSize = false});
    Upload(MakeRamp(3, 3), {});
    EXPECT_THAT(device.writes.at(0).texels, ElementsAre(0, 4, 8, 8, 16, 20, 24, 24, 32, 36, 40, 40, 32, 36, 40, 40));
}

TEST(DeviceUpload, CutsAStripIntoSquaresForADeviceThatNeedsThem) {
    PaperDevice device(GraphicsApi::Direct3D9,
                       {.maximumTextureSize = 256, .anyTextureSize = false, .squareTextures = true});
    Upload(MakeRamp(5, 2), {});
    ASSERT_EQ(device.writes.size(), 3);
    // Columns 2 and 3 fill the second square. The fifth column, 16 above 32, is doubled to fill
    // the third.
    EXPECT_THAT(device.writes[1].texels, ElementsAre(8, 12, 24, 28));
    EXPECT_THAT(device.writes[2].texels, ElementsAre(16, 16, 32, 32));

    int width, height;
    QueryGraphTextureSize(CreateRenderTargetGraph(30, 5, false), &width, &height);
    EXPECT_EQ((SIZE{width, height}), (SIZE{32, 32}));
}

TEST(DeviceUpload, HalvesOddSidesDownToOneTexel) {
    PaperDevice device(GraphicsApi::Direct3D11);
    Upload(MakeRamp(5, 3), {.mipLevels = -1});
    ASSERT_EQ(device.writes.size(), 3);
    // (0 + 4 + 16 + 20) / 4 is 10 and (8 + 12 + 24 + 28) / 4 is 18, with the odd column and row
    // left out. The last level is (10 + 18) / 2.
    EXPECT_THAT(device.writes[1].texels, ElementsAre(10, 18));
    EXPECT_THAT(device.writes[2].texels, ElementsAre(14));
    EXPECT_EQ(device.writes[2].mipLevel, 2);
}

TEST(DeviceUpload, BlocksGoOnlyIntoWholeTextures) {
    PaperDevice device(GraphicsApi::Direct3D11, {.maximumTextureSize = 4});
    SetLogOutputEnabled(false);
    uint32_t blocks[] = {1, 2, 3, 4};
    // The pixels are borrowed, so the array has to outlive the image. A Dxt1 block has 8 bytes,
    // two of these numbers, and fills one texture of 4 by 4.
    BaseImage image{.width = 8, .height = 4, .pixels = BorrowPixels(reinterpret_cast<uint8_t*>(blocks))};
    SetupColorFormatBlocks(image.format, BlockFormat::Dxt1);
    Upload(image, {.block = BlockFormat::Dxt1});
    EXPECT_THAT(device.writes.at(1).texels, ElementsAre(3, 4));

    device.writes.clear();
    // Plain pixels don't go into a graph of blocks: the transfer still returns 0 but writes
    // nothing.
    Upload(MakeRamp(4, 4), {.block = BlockFormat::Dxt1});
    EXPECT_THAT(device.writes, IsEmpty());
    EXPECT_EQ(BuildGraphFromBaseImage(MakeRamp(8, 4), nullptr, BuildGraphFromBaseImage(image)), -1);
}

TEST(DeviceUpload, ExpandsBlocksThatDoNotFillTheirTexture) {
    PaperDevice device(GraphicsApi::Direct3D9, {.maximumTextureSize = 256, .anyTextureSize = false});
    uint32_t white[] = {~0u, 0, ~0u, 0, ~0u, 0};
    BaseImage image{.width = 12, .height = 4, .pixels = BorrowPixels(reinterpret_cast<uint8_t*>(white))};
    SetupColorFormatBlocks(image.format, BlockFormat::Dxt1);
    EXPECT_GE(BuildGraphFromBaseImage(image), 0);
    EXPECT_THAT(device.writes.at(0).texels, AllOf(SizeIs(13 * 4), Each(0xFFFFFFFF)));  // with the edge doubled
}

TEST(MaxBrightness, KeepsHueAndSaturation) {
    EXPECT_EQ(RGBToMaxBrightness(0, 0, 0), (ColorRGBA{255, 255, 255, 255}));
    // Scaled by 255 / 30, which takes the greatest channel to 255.
    EXPECT_EQ(RGBToMaxBrightness(10, 20, 30), (ColorRGBA{85, 170, 255, 255}));
    EXPECT_EQ(RGBToMaxBrightness(300, 0, 0), (ColorRGBA{255, 0, 0, 255}));
}

}  // namespace
