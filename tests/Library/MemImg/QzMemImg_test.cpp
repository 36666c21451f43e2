/*
 * Creates images of each colour type, fills them, takes views of them and copies pictures into
 * them, then reads back pixels and the fields of the shared base. An image is a handle on a
 * reference-counted base, so views and the image they came from work on the same memory. Failures
 * are expected as -1 or as an image that is not valid, with whatever was there before left
 * untouched. The ramp table for blend graphs and memory supplied by the caller are covered as
 * well.
 */
#include <gtest/gtest.h>

#include "MemImgTestImages.h"
#include "QzBaseImage.h"

namespace qz {
namespace {

TEST(MemImg, HoldsEachKindOfPixel) {
    // Alpha widens a 16-bit pixel to 4 bytes. A palette shrinks a pixel to 1 byte and wins over
    // alpha, and a single channel takes neither of them.
    const struct {
        MemImgOptions options;
        int bytes;
        bool palette, alpha;
    } cases[] = {
        {{.colorType = MemImgColorType::RGB16}, 2, false, false},
        {{.colorType = MemImgColorType::RGB16, .alpha = true}, 4, false, true},
        {{.colorType = MemImgColorType::RGB32, .alpha = true}, 4, false, true},
        {{.colorType = MemImgColorType::RGB32, .palette = true, .alpha = true}, 1, true, false},
        {{.colorType = MemImgColorType::Channel8, .palette = true, .alpha = true}, 1, false, false},
        {{.colorType = MemImgColorType::Channel16}, 2, false, false},
    };
    for (const auto& c : cases) {
        const MemImg image = MakeImage(5, 3, c.options);
        ASSERT_TRUE(MemImgIsValid(image));
        EXPECT_EQ(image.base->pixelBytes, c.bytes);
        EXPECT_EQ(image.base->hasPalette, c.palette);
        EXPECT_EQ(image.base->hasAlpha, c.alpha);
        // An odd width of 5 would rarely give such a pitch by itself, so this shows that rows are
        // padded.
        EXPECT_EQ(image.base->pitch % 16, 0);
    }
}

TEST(MemImg, RefusesWhatItCannotHold) {
    // The last two sizes are positive but overflow: 65536 * 65536 pixels are 2^32, and INT32_MAX
    // pixels of 4 bytes exceed an int in a single row.
    const struct { int width, height; } sizes[] = {{0, 5}, {5, 0}, {-1, 5}, {65536, 65536}, {INT32_MAX, 1}};
    for (const auto& size : sizes) {
        MemImg image;
        EXPECT_EQ(MemImgCreateSimple(image, size.width, size.height, MemImgColorType::RGB32), -1);
        EXPECT_FALSE(MemImgIsValid(image));
    }
    MemImg image = MakeImage(2, 2, {}, 7);
    // An image that already holds pixels is refused instead of being replaced, so it keeps its
    // width of 2.
    EXPECT_EQ(MemImgCreate(image, 3, 3, {}), -1);
    EXPECT_EQ(image.width, 2);
}

TEST(MemImg, ViewsShareTheirPixels) {
    MemImg image = FromRows({"1234", "5678", "9123"});
    MemImg view;
    MemImgMakeView(view, image, 1, 1, 4, 1);  // one column too wide
    EXPECT_FALSE(MemImgIsValid(view));
    MemImgMakeView(view, image, 1, 1, 2, 2);
    // The view has to keep the pixels alive after the image they came from lets go.
    MemImgRelease(image);
    MemImgFill(view, nullptr, 4);
    EXPECT_EQ(Rows(view), (std::vector<std::string>{"44", "44"}));
    // The first rectangle is cut down to the view, which leaves pixel (1, 0). The second has its
    // corners swapped and fills nothing, unlike a box drawn with MemImgFillBox.
    const RECT beyond{1, -5, 9, 1}, inverted{1, 1, 0, 0};
    MemImgFill(view, &beyond, 5);
    MemImgFill(view, &inverted, 6);
    EXPECT_EQ(Rows(view), (std::vector<std::string>{"45", "44"}));
}

TEST(MemImg, TakesPicturesWithTheirPalette) {
    BaseImage picture;
    ASSERT_EQ(CreateBaseImagePal8(2, 1, picture, false), 0);
    picture.format.palette[9] = {.blue = 0xFF, .green = 0x80, .red = 0x08};
    *picture.Pixel(0, 0) = 9;
    *picture.Pixel(1, 0) = 4;

    const MemImg indices = MakeImage(2, 1, {.colorType = MemImgColorType::RGB16, .palette = true});
    EXPECT_EQ(MemImgCopyFromBaseImage(picture, nullptr, indices, 0, 0, 2, 1, 0, 0, false), 0);
    EXPECT_EQ(GetPixel(indices, 0, 0), 9u);
    // Red 0x08 becomes 1 << 11, green 0x80 becomes 32 << 5 and blue 0xFF becomes 31, together
    // 0x0C1F.
    EXPECT_EQ(indices.base->palette[9], 0x0C1Fu);
    // The highest index in the picture is 9, so ten entries count as used.
    EXPECT_EQ(indices.base->paletteEntriesUsed, 10);
    EXPECT_FALSE(indices.base->usesTransparentColor);

    // A picture without a palette gets the nearest indices of the one that is there.
    BaseImage blue;
    ASSERT_EQ(CreateBaseImageXRGB8(2, 1, blue), 0);
    // Each channel is at most 8 away from entry 9, which holds 8, 128, 255.
    FillBaseImage(blue, 10, 120, 250, 255);
    EXPECT_EQ(MemImgCopyFromBaseImage(blue, nullptr, indices, 0, 0, 1, 1, 1, 0, true), 0);
    EXPECT_EQ(GetPixel(indices, 1, 0), 9u);
    EXPECT_TRUE(indices.base->usesTransparentColor);

    // Without a palette of its own, the image gets the colour behind index 9 and not the index.
    const MemImg colors = MakeImage(2, 1, {.colorType = MemImgColorType::RGB32});
    EXPECT_EQ(MemImgCopyFromBaseImage(picture, nullptr, colors, 0, 0, 1, 1, 1, 0, true), 0);
    EXPECT_EQ(GetPixel(colors, 1, 0) & 0xFFFFFF, 0x0880FFu);
    EXPECT_TRUE(colors.base->usesTransparentColor);
    // Two columns from column 1 on do not fit into a width of 2. The copy is refused, not cut.
    EXPECT_EQ(MemImgCopyFromBaseImage(picture, nullptr, colors, 0, 0, 2, 1, 1, 0, true), -1) << "one column too far";
}

// Whatever a picture holds in the bits beside its colours.
TEST(MemImg, FindsTheTransparentColorInPicturesOfEveryFormat) {
    constexpr uint32_t black = 0xFF000000;
    for (const auto setup : {SetupColorFormatXRGB8, SetupColorFormatARGB8, SetupColorFormatRGB8, SetupColorFormatR5G6B5,
                             SetupColorFormatX1R5G5B5}) {
        BaseImage picture;
        ColorFormat format;
        setup(format);
        ASSERT_EQ(CreateBaseImageWithFormat(2, 1, format, picture), 0);
        // Zeroes the spare or alpha bits too, so the picture holds black with nothing set beside
        // it.
        std::memset(picture.Row(0), 0, picture.pitch);
        const MemImg image = MakeImage(2, 1, {.colorType = MemImgColorType::RGB32, .transparentColor = black}, 5);
        EXPECT_EQ(MemImgCopyFromBaseImage(picture, nullptr, image, 0, 0, 1, 1, 1, 0, true), 0);
        EXPECT_EQ(GetPixel(image, 0, 0), 5u);
        // Black has to arrive with its top byte set, or it would not equal the transparent colour.
        // Pixel 0 lies outside the copy and keeps its 5.
        EXPECT_EQ(GetPixel(image, 1, 0), black) << int{format.colorBits};
    }
}

// A blend image is the red channel of a picture.
TEST(MemImg, TakesOneChannel) {
    BaseImage picture;
    ASSERT_EQ(CreateBaseImageXRGB8(1, 1, picture), 0);
    SetBaseImagePixel(picture, 0, 0, 200, 100, 50, 255);
    const MemImg channel = MakeImage(1, 1, {.colorType = MemImgColorType::Channel8});
    EXPECT_EQ(MemImgCopyFromBaseImage(picture, nullptr, channel, 0, 0, 1, 1, 0, 0, false), 0);
    EXPECT_EQ(GetPixel(channel, 0, 0), 200u);
}

TEST(MemImg, BlendGraphTableIsARamp) {
    // The position shifts the ramp and the range sets its width. Position 128 with range 255 gives
    // back the index itself at the entries tested, position 0 gives 255, and range 0 makes a jump
    // with 128 halfway.
    const struct {
        int position, range;
        int at0, at16, at128, at255;
    } cases[] = {{0, 77, 255, 255, 255, 255},
                 {128, 255, 0, 16, 128, 255},
                 {128, 0, 0, 0, 128, 255},
                 {64, 63, 0, 0, 255, 255},
                 {255, 255, 0, 0, 0, 1}};
    for (const auto& c : cases) {
        MemImgBuildBlendGraphTable(c.position, c.range);
        const auto& table = MemImgGetBlendGraphTable();
        EXPECT_EQ(table[0], c.at0);
        EXPECT_EQ(table[16], c.at16);
        EXPECT_EQ(table[128], c.at128);
        EXPECT_EQ(table[255], c.at255);
    }
}

}  // namespace
TEST(MemImg, TakesAPitchAndTheMemoryOfItsCaller) {
    std::vector<uint32_t> memory(2 * 4, 7);
    auto* bytes = reinterpret_cast<uint8_t*>(memory.data());
    const auto make = [](int pitch, uint8_t* pixels) {
        return MakeImage(3, 2, {.colorType = MemImgColorType::RGB32, .pitch = pitch, .pixels = pixels}, 1);
    };
    // A row needs 3 * 4 = 12 bytes, so 8 is too short. 14 is no multiple of the pixel size, -16 is
    // negative, and two rows of INT_MAX - 3 bytes overflow.
    for (const int pitch : {8, 14, -16, INT_MAX - 3}) EXPECT_FALSE(MemImgIsValid(make(pitch, nullptr))) << pitch;
    // The pitch is just enough here, but the address is not aligned for 4-byte pixels.
    EXPECT_FALSE(MemImgIsValid(make(12, bytes + 1)));
    EXPECT_EQ(make(20, nullptr).base->pitch, 20);
    // The image is gone at the end of this statement while the vector still owns its memory. The
    // fourth pixel of each row is padding and must keep its 7.
    make(16, bytes);
    EXPECT_EQ(memory, (std::vector<uint32_t>{1, 1, 1, 7, 1, 1, 1, 7}));
}

}  // namespace qz
