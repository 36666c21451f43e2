/*
 * Writes small images as BMP, DDS, JPEG and PNG and reads them back with the library's own loader,
 * so writers and readers have to agree. Four short functions give the writers one signature, by
 * which the tests run through them in a table or a loop. All steps share one file name, so what
 * one step leaves is met by the next. The last two tests turn to failure: system calls that are
 * made to fail, and images that a format cannot hold.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "PictureFiles.h"
#include "QzStream.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace {

using namespace qz;
using pictures::Bytes;
using pictures::Pixels;
using testing::ElementsAreArray;

class ImageWriters : public TemporaryFolder {};

// Has no extension, so reading back must tell the kind of file by its content.
const std::u16string path = u"picture";

int WriteBmp(const BaseImage& image) { return WriteBaseImageBmp(path, image); }
int WriteDds(const BaseImage& image) { return WriteBaseImageDds(path, {&image, 1}); }
int WriteJpeg(const BaseImage& image) { return WriteBaseImageJpeg(path, image, 100); }
int WritePng(const BaseImage& image) { return WriteBaseImagePng(path, image, 6); }

// Makes an image of one row from bytes in the order of memory. The width follows from their
// number, so eight bytes in a 32-bit format are two pixels, and the number must be a multiple of
// the pixel size.
BaseImage OneRow(void (*setup)(ColorFormat&), const Bytes& pixels) {
    ColorFormat format;
    setup(format);
    BaseImage image;
    CreateBaseImageWithFormat(static_cast<int>(pixels.size() / format.bytesPerPixel), 1, format, image);
    std::ranges::copy(pixels, image.pixels.get());
    return image;
}

// The table fixes how pixels may change on the way. White in 5-6-5 becomes 0xF8FCF8 in a BMP,
// where the bits are only shifted up, but 0xFFFFFF in a PNG, where they are stretched to the full
// range. A PNG gets 32 bits if the source has alpha, even if only in its palette.
TEST_F(ImageWriters, WriteWhatReadsBack) {
    const auto alphaPalette = [](ColorFormat& format) { SetupColorFormatPal8(format, true); };
    const auto argb1555 = [](ColorFormat& format) {
        SetupColorFormatFromMasks(format, 16, 0x7C00, 0x3E0, 0x1F, 0x8000);
    };
    const struct {
        const char* what;
        int (*write)(const BaseImage&);
        BaseImage image;
        int colorBits;
        std::vector<uint32_t> pixels;
    } cases[] = {
        {"BMP of 32 bits", WriteBmp, OneRow(SetupColorFormatXRGB8, {3, 2, 1, 0}), 24, {0x010203}},
        {"BMP of red first", WriteBmp, OneRow(SetupColorFormatABGR8, {1, 2, 3, 0}), 24, {0x010203}},
        {"BMP of 5-6-5", WriteBmp, OneRow(SetupColorFormatR5G6B5, {0xFF, 0xFF}), 24, {0xF8FCF8}},
        {"BMP of 5-5-5", WriteBmp, OneRow(SetupColorFormatX1R5G5B5, {0xFF, 0xFF}), 24, {0xF8F8F8}},
        {"BMP of indices", WriteBmp, OneRow(SetupColorFormatGray, {1, 2, 255}), 8, {0x010101, 0x020202, 0xFFFFFF}},
        {"PNG with alpha", WritePng, OneRow(SetupColorFormatARGB8, {3, 2, 1, 4, 0, 0, 0, 0}), 32, {0x04010203, 0}},
        {"PNG without", WritePng, OneRow(SetupColorFormatXRGB8, {3, 2, 1, 4}), 24, {0x010203}},
        {"PNG of 5-6-5", WritePng, OneRow(SetupColorFormatR5G6B5, {0xFF, 0xFF}), 24, {0xFFFFFF}},
        {"PNG of 1-5-5-5", WritePng, OneRow(argb1555, {0xFF, 0x7F}), 32, {0x00FFFFFF}},
        {"PNG of indices with alpha", WritePng, OneRow(alphaPalette, {7}), 32, {0xFFFF0000}},
        {"DDS with alpha", WriteDds, OneRow(SetupColorFormatARGB8, {3, 2, 1, 4}), 32, {0x04010203}},
        {"DDS of 24 bits", WriteDds, OneRow(SetupColorFormatRGB8, {3, 2, 1}), 24, {0x010203}},
        {"DDS of indices", WriteDds, OneRow(SetupColorFormatGray, {1}), 32, {0x010101}},
        {"JPEG", WriteJpeg, OneRow(SetupColorFormatGray, {128}), 24, {0x808080}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_EQ(c.write(c.image), 0);
        BaseImage image;
        ASSERT_EQ(LoadImageToBaseImage(path, image), 0);
        EXPECT_EQ(image.format.colorBits, c.colorBits);
        EXPECT_THAT(Pixels(image), ElementsAreArray(c.pixels));
    }
}

// The images go in face by face, each face from its large level to its small one: even places are
// 4 x 2, odd ones 2 x 1.
TEST_F(ImageWriters, WriteLevelsAndFacesOfDds) {
    std::vector<BaseImage> images(12);
    for (int i = 0; i < 12; ++i) {
        CreateBaseImageARGB8(i % 2 ? 2 : 4, i % 2 ? 1 : 2, images[i]);
        // Each image has its own number as red, so levels or faces in the wrong order would show.
        FillBaseImage(images[i], i, 0, 0, 0);
    }
    ASSERT_EQ(WriteBaseImageDds(path, images, true, 2), 0);
    BaseImage image;
    ASSERT_EQ(LoadImageToBaseImage(path, image), 0);
    EXPECT_EQ(image.mipLevels, 2);
    EXPECT_EQ(image.cubeFaces, 6);
    // A face takes 32 bytes for its first level and 8 for the second, and red is the third byte of
    // a pixel. Image 5, the second level of face 2, starts at 2 * 40 + 32 = 112.
    for (int i = 0; i < 12; ++i) EXPECT_EQ(image.pixels[i / 2 * 40 + i % 2 * 32 + 2], i);
    EXPECT_EQ(WriteBaseImageDds(path, std::span(images).first(11), true, 2), -1);
}

// Every write in turn fails; nothing is left of the file.
TEST_F(ImageWriters, ReportFailedWrites) {
    const BaseImage image = OneRow(SetupColorFormatXRGB8, Bytes(400));
    for (const auto write : {WriteBmp, WriteDds, WriteJpeg, WritePng}) {
        int failures = 0;
        // Fails the first write, then the second and so on, until the image is done before the
        // failing call is reached. The limit ends the loop for a writer that never succeeds.
        for (; failures < 100; ++failures) {
            win::testing::FailCall("WriteFile", failures + 1);
            const int result = write(image);
            // Has to come before the look at the file, so that the check runs with nothing set to
            // fail.
            win::testing::Reset();
            if (result == 0) break;
            EXPECT_FALSE(ReadWholeFile(path)) << failures;
        }
        EXPECT_GT(failures, 0);
        EXPECT_LT(failures, 100);

        win::testing::FailCall("CreateFileW");
        EXPECT_EQ(write(image), -1);
        win::testing::Reset();
    }
}

TEST_F(ImageWriters, RefuseWhatTheyCannotHold) {
    BaseImage floats, empty;
    CreateBaseImageARGBF32(1, 1, floats);
    DeleteFileByPath(path);
    EXPECT_EQ(WriteBmp(floats), -1);
    EXPECT_EQ(WriteDds(floats), 0);
    // The DDS was just written; if it stayed, the last check could not show that refused images
    // leave no file.
    DeleteFileByPath(path);
    SetupColorFormatFromMasks(floats.format, 0, 0, 0, 0, 0, 3, 32, true);
    EXPECT_EQ(WriteDds(floats), -1);
    for (const auto write : {WriteBmp, WriteDds, WriteJpeg, WritePng}) EXPECT_EQ(write(empty), -1);
    EXPECT_FALSE(ReadWholeFile(path));
}

}  // namespace
