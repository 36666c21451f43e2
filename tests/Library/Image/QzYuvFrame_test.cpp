/*
 * Checks the conversion of YUV frames to ARGB images and to separate luma and chroma planes.
 * Frames are built in memory with sample values that tell their position, so a sample taken from
 * the wrong place shows up as a wrong value. One test pins single colours, one compares wide
 * pictures pixel by pixel with YuvColor, and one goes through the packed and planar layouts,
 * including frames that are too short.
 */
#include "QzYuvFrame.h"

#include <gmock/gmock.h>

#include "PictureFiles.h"

namespace {

using namespace qz;
using testing::ElementsAre;
using testing::ElementsAreArray;

TEST(YuvFrame, ConvertsColours) {
    const struct {
        uint8_t y, u, v;
        uint32_t color;
        // Rows of the table that name no range are converted as full range. In video range luma 16
        // gives black, and 235 gives 0xFE rather than 0xFF.
        YuvRange range = YuvRange::Full;
    } cases[] = {{128, 128, 128, 0xFF808080},
                 {255, 128, 255, 0xFFFFA4FF},
                 {0, 0, 0, 0xFF008700},
                 {16, 128, 128, 0xFF000000, YuvRange::Video},
                 {235, 128, 128, 0xFFFEFEFE, YuvRange::Video},
                 {81, 90, 240, 0xFFFE0000, YuvRange::Video}};
    for (const auto& c : cases) {
        BaseImage image;
        CreateBaseImageARGB8(2, 1, image);
        // The smallest YUY2 frame: two pixels with a luma each and one U and V between them, so
        // both must get the same colour.
        const uint8_t frame[] = {c.y, c.u, c.y, c.v};
        ASSERT_EQ(YuvFrameToImage(YuvLayout::Yuy2, frame, 2, 1, image, c.range), 0);
        EXPECT_THAT(pictures::Pixels(image), ElementsAre(c.color, c.color));
    }
}

TEST(YuvFrame, AWidePictureOfOddSidesTakesTheNearestChroma) {
    for (const int width : {2049, 4099}) {
        for (const int shift : {0, 1, 2}) {
            // Rounds down, so with odd widths the last pixels have no chroma sample of their own:
            // 2049 >> 1 is 1024 samples, numbered 0 to 1023.
            const int chromaWidth = width >> shift;
            std::vector<uint8_t> luma(3 * width), u(chromaWidth), v(chromaWidth);
            for (auto* samples : {&luma, &u, &v}) std::ranges::generate(*samples, [] { return std::rand(); });
            BaseImage image;
            CreateBaseImageARGB8(width, 3, image);
            // The single row of chroma serves all three rows of luma.
            YuvPictureToImage({{luma.data(), width}, {u.data()}, {v.data()}, width, 3, chromaWidth, 1}, YuvRange::Video,
                              image);
            for (int at = 0; at < 3 * width; ++at) {
                // The column is shifted, then held inside the chroma row: column 2048 at shift 1
                // would be sample 1024, and takes 1023 instead.
                const int sample = std::min(at % width >> shift, chromaWidth - 1);
                const uint32_t color = YuvColor(LumaTermOf(luma[at], YuvRange::Video),
                                                ChromaTermsOf(u[sample], v[sample], YuvRange::Video));
                // Stops at the first wrong pixel, as one fault could otherwise report thousands.
                ASSERT_EQ(GetBaseImagePixelARGB(image, at % width, at / width), 0xFF000000 | color) << at;
            }
        }
    }
}

// 5 x 3 pixels in each layout: luma 10 to 24 in order, U 40, 41... and V 80, 81... in order.
TEST(YuvFrame, FindsTheSamplesOfEveryLayout) {
    constexpr int width = 5, height = 3;
    // The arguments are byte offsets: firstLuma within a pixel's two bytes, u and v within the
    // four bytes of a pair. A row has 10 bytes and only two whole pairs, so the byte beside the
    // fifth luma stays 0. For YUY2, U of pair 1 in row 1 is at 10 + 4 + 1 = 15 and has the value
    // 43.
    const auto packed = [](int firstLuma, int u, int v) {
        std::vector<uint8_t> frame(2 * width * height);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) frame[10 * y + 2 * x + firstLuma] = static_cast<uint8_t>(10 + 5 * y + x);
            for (int pair = 0; pair < 2; ++pair) {
                frame[10 * y + 4 * pair + u] = static_cast<uint8_t>(40 + 2 * y + pair);
                frame[10 * y + 4 * pair + v] = static_cast<uint8_t>(80 + 2 * y + pair);
            }
        }
        return frame;
    };
    const auto planar = [](const std::vector<uint8_t>& chroma) {
        std::vector<uint8_t> frame;
        for (int i = 0; i < width * height; ++i) frame.push_back(static_cast<uint8_t>(10 + i));
        frame.insert(frame.end(), chroma.begin(), chroma.end());
        return frame;
    };
    // Chroma planes come out with U and V interleaved in rows of 5 bytes, the last of which is 0.
    // YV12 stores V first, yet gives the same order.
    const std::vector<uint8_t> everyRow = {40, 80, 41, 81, 0, 42, 82, 43, 83, 0, 44, 84, 45, 85, 0};
    const struct {
        const char* what;
        YuvLayout layout;
        std::vector<uint8_t> frame, chroma;
        // Pixels without a complete chroma block are left alone: of 5 columns 4 are drawn, and
        // where two rows share their chroma, 2 of the 3 rows.
        int columns, rows;  // of the image that are written
    } cases[] = {
        {"YUY2", YuvLayout::Yuy2, packed(0, 1, 3), everyRow, 4, 3},
        {"UYVY", YuvLayout::Uyvy, packed(1, 0, 2), everyRow, 4, 3},
        {"YVYU", YuvLayout::Yvyu, packed(0, 3, 1), everyRow, 4, 3},
        {"NV12", YuvLayout::Nv12, planar({40, 80, 41, 81, 0}), {40, 80, 41, 81, 0}, 4, 2},
        {"NV11", YuvLayout::Nv11, planar({40, 80, 41, 81, 42, 82}), {40, 80, 41, 81, 42, 82}, 4, 3},
        {"YV12", YuvLayout::Yv12, planar({80, 81, 40, 41}), {40, 80, 41, 81, 0}, 4, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<uint8_t> luma(width * height), chroma(c.chroma.size());
        ASSERT_EQ(YuvFrameToPlanes(c.layout, c.frame, width, height, luma.data(), chroma.data()), 0);
        EXPECT_EQ(luma.front(), 10);
        EXPECT_EQ(luma.back(), 24);
        EXPECT_THAT(chroma, ElementsAreArray(c.chroma));

        BaseImage image;
        CreateBaseImageARGB8(width, height, image);
        // Written pixels are opaque and therefore not 0, so a cleared image shows exactly which
        // ones the conversion touched.
        FillBaseImage(image, 0, 0, 0, 0);
        ASSERT_EQ(YuvFrameToImage(c.layout, c.frame, width, height, image), 0);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                EXPECT_EQ(GetBaseImagePixelARGB(image, x, y) != 0, x < c.columns && y < c.rows) << x << ", " << y;
            }
        }
        // The frames have just the size they need, 30 bytes for YUY2 and 19 for YV12, so one byte
        // less must be refused by both functions.
        const std::span shortFrame(c.frame.data(), c.frame.size() - 1);
        EXPECT_EQ(YuvFrameToImage(c.layout, shortFrame, width, height, image), -1);
        EXPECT_EQ(YuvFrameToPlanes(c.layout, shortFrame, width, height, luma.data(), chroma.data()), -1);
    }
}

}  // namespace
