/*
 * Encodes pictures in memory, reads them back with LoadJpegImage and compares each channel within
 * a small tolerance, because JPEG does not keep exact values.
 */
#include <gmock/gmock.h>

#include "PictureFiles.h"
#include "QzImageReaders.h"

namespace {

using namespace qz;
using namespace pictures;

// 16 x 16 pixels of one colour, which no loss changes by more than a little.
uint32_t ColorOf(const Bytes& pixel, bool progressive = false) {
    Bytes rows;
    for (int i = 0; i < 256; ++i) rows.insert(rows.end(), pixel.begin(), pixel.end());
    const Bytes file = Jpeg(16, 16, static_cast<int>(pixel.size()), rows, progressive);
    auto image = LoadJpegImage(file);
    EXPECT_TRUE(image);
    // EXPECT goes on after a failure, and ASSERT cannot be used in a function that returns a
    // value, so a failed load has to leave here.
    if (!image) return 0;
    EXPECT_EQ(image->format.colorBits, pixel.size() == 1 ? 8 : 24);
    return Pixels(*image)[17];
}

testing::Matcher<uint32_t> Near(uint32_t color) {
    return testing::Truly([=](uint32_t actual) {
        for (int shift = 0; shift < 32; shift += 8) {
            // Compared as int, because a difference of unsigned values would wrap below zero.
            if (std::abs(static_cast<int>(actual >> shift & 255) - static_cast<int>(color >> shift & 255)) > 2)
                return false;
        }
        return true;
    });
}

TEST(JpegReader, ReadsEveryKind) {
    EXPECT_THAT(ColorOf({70}), Near(0x464646));
    EXPECT_THAT(ColorOf({200, 100, 50}), Near(0xC86432));
    EXPECT_THAT(ColorOf({200, 100, 50}, true), Near(0xC86432));
    // The fourth value scales the others: 200 * 128 / 255 gives 100, or 0x64.
    EXPECT_THAT(ColorOf({200, 100, 50, 128}), Near(0x643219));  // CMYK
}

TEST(JpegReader, FillsUpWhatIsCutOff) {
    Bytes rows(64 * 64 * 3);
    for (size_t i = 0; i < rows.size(); ++i) rows[i] = static_cast<uint8_t>(i * 7);
    Bytes file = Jpeg(64, 64, 3, rows);
    // Half of the file is gone, yet the image must keep its full height.
    file.resize(file.size() / 2);
    const auto image = LoadJpegImage(file);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->height, 64);
}

}  // namespace
