/*
 * Checks ConvertPixelFormatRect over pairs of pixel formats and over its options. The formats are
 * built once, at file scope, and the tables refer to them. ConvertPixel fills a row with one
 * pixel, converts it and returns the result, which the tables compare bit for bit, unused bits
 * included. The other tests call the conversion themselves, where neighbours, positions or the
 * return value matter: floats, palettes, packed indices, alpha from a second image, mirroring and
 * dithering.
 */
#include <gmock/gmock.h>

#include <vector>

#include "QzBaseImage.h"
#include "QzPixelAccess.h"

namespace {

using namespace qz;
using testing::ElementsAre;

// Takes alpha first, as in the names of the formats, while the function called here takes it after
// the colours.
ColorFormat Masks(int bits, uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
    ColorFormat format;
    SetupColorFormatFromMasks(format, bits, red, green, blue, alpha);
    return format;
}
// Such a format has no bits and no masks; the number of channels, their size and their kind
// describe it alone.
ColorFormat Channels(int count, int bits, bool floats) {
    ColorFormat format;
    SetupColorFormatFromMasks(format, 0, 0, 0, 0, 0, count, bits, floats);
    return format;
}
// Entry 1 has the colour 123456, entry 2 black.
ColorFormat Palette(bool withAlpha) {
    ColorFormat format;
    SetupColorFormatPal8(format, withAlpha);
    // Without alpha the fourth byte is 0, and that must not be read as transparent: the tables
    // expect such entries to come out with alpha 255.
    format.palette[1] = {.blue = 0x56, .green = 0x34, .red = 0x12, .alpha = static_cast<uint8_t>(withAlpha ? 0x78 : 0)};
    format.palette[2] = {};
    return format;
}

// The names run from the highest bit down, so argb32 has blue in its first byte in memory.
const ColorFormat argb32 = Masks(32, 0xFF000000, 0xFF0000, 0xFF00, 0xFF);
const ColorFormat abgr32 = Masks(32, 0xFF000000, 0xFF, 0xFF00, 0xFF0000);
const ColorFormat xrgb32 = Masks(32, 0, 0xFF0000, 0xFF00, 0xFF);
const ColorFormat xbgr32 = Masks(32, 0, 0xFF, 0xFF00, 0xFF0000);
const ColorFormat rgb24 = Masks(24, 0, 0xFF0000, 0xFF00, 0xFF);
const ColorFormat bgr24 = Masks(24, 0, 0xFF, 0xFF00, 0xFF0000);
const ColorFormat rgb565 = Masks(16, 0, 0xF800, 0x7E0, 0x1F);
const ColorFormat xrgb1555 = Masks(16, 0, 0x7C00, 0x3E0, 0x1F);
const ColorFormat argb1555 = Masks(16, 0x8000, 0x7C00, 0x3E0, 0x1F);
const ColorFormat argb4444 = Masks(16, 0xF000, 0xF00, 0xF0, 0xF);
const ColorFormat rgba5551 = Masks(16, 1, 0xF800, 0x7C0, 0x3E);
const ColorFormat rgbx5551 = Masks(16, 0, 0xF800, 0x7C0, 0x3E);
const ColorFormat palette = Palette(false), alphaPalette = Palette(true);
const ColorFormat gray8 = Channels(1, 8, false), pair8 = Channels(2, 8, false);

// Converts one pixel in the middle of a row of three, so that a loop over many is met too.
uint32_t ConvertPixel(const ColorFormat& target, const ColorFormat& source, uint32_t pixel,
                      const PixelConversion& options = {}) {
    // 37 is 32 + 5, so a loop that takes 4, 8, 16 or 32 pixels at once leaves a rest to be done
    // another way. Four bytes per pixel are the most that the formats used here need.
    constexpr int width = 37;
    uint8_t in[width * 4], out[width * 4] = {};
    for (int x = 0; x < width; ++x) StorePixel(in + x * source.bytesPerPixel, source.bytesPerPixel, pixel);
    // A pitch of 0 will do, since a single row needs no step to the next.
    EXPECT_EQ(ConvertPixelFormatRect({out, 0, target}, 0, 0, {in, 0, source}, {0, 0, width, 1}, options), 0);
    // The pixels went in alike, so they must come out alike, wherever in the row they were
    // handled.
    for (int x = 1; x < width; ++x) {
        EXPECT_EQ(LoadPixel(out + x * target.bytesPerPixel, target.bytesPerPixel),
                  LoadPixel(out, target.bytesPerPixel));
    }
    return LoadPixel(out, target.bytesPerPixel);
}

// Dropping bits cuts them off: 0x123456 becomes 2, 13 and 10 in 5-6-5, which is 0x11AA. Adding
// bits depends on the pair: white in rgb565 is stretched to 0xFFFFFFFF for argb32 but only shifted
// to 0x00F8FCF8 for xrgb32. From xrgb1555 to rgb565 a green of 1 becomes 3, while 16 becomes 32.
// Unused bits differ by pair as well, with 0x88CA from bgr24 but 0x08CA from rgb24 for the same
// colour in xrgb1555. A change that treats all pairs alike would break some of these lines.
TEST(ConvertPixelFormat, KnowsEachPairOfFormats) {
    const struct {
        // Printed on failure, as the cases have no other label.
        int line;
        const ColorFormat &source, &target;
        uint32_t pixel, result;
    } cases[] = {
        {__LINE__, gray8, gray8, 0x7A, 0x7A},
        {__LINE__, gray8, pair8, 0x7A, 0x7A7A},
        {__LINE__, gray8, xrgb32, 0x7A, 0x7A7A7A7A},
        {__LINE__, gray8, abgr32, 0x7A, 0x7A7A7A7A},
        {__LINE__, pair8, pair8, 0x127A, 0x127A},
        {__LINE__, pair8, argb32, 0x127A, 0x127A127A},
        {__LINE__, palette, rgb565, 1, 0x11AA},
        {__LINE__, palette, xrgb1555, 1, 0x08CA},
        {__LINE__, palette, argb32, 1, 0xFF123456},
        {__LINE__, palette, abgr32, 1, 0xFF563412},
        {__LINE__, palette, xrgb32, 1, 0xFF123456},
        {__LINE__, palette, rgb24, 1, 0x123456},
        {__LINE__, alphaPalette, xrgb1555, 1, 0x08CA},
        {__LINE__, alphaPalette, argb32, 1, 0x78123456},
        {__LINE__, alphaPalette, abgr32, 1, 0x78563412},
        {__LINE__, alphaPalette, xrgb32, 1, 0xFF123456},
        {__LINE__, bgr24, xrgb1555, 0x563412, 0x88CA},
        {__LINE__, bgr24, argb1555, 0x563412, 0x88CA},
        {__LINE__, bgr24, rgb565, 0x563412, 0x11AA},
        {__LINE__, bgr24, argb32, 0x563412, 0xFF123456},
        {__LINE__, bgr24, xbgr32, 0x563412, 0xFF563412},
        {__LINE__, rgb24, rgb565, 0x123456, 0x11AA},
        {__LINE__, rgb24, xrgb1555, 0x123456, 0x08CA},
        {__LINE__, rgb24, argb1555, 0x123456, 0x88CA},
        {__LINE__, rgb24, xrgb32, 0x123456, 0xFF123456},
        {__LINE__, rgb24, argb32, 0x123456, 0xFF123456},
        {__LINE__, rgb24, abgr32, 0x123456, 0xFF563412},
        {__LINE__, argb32, argb32, 0x78123456, 0x78123456},
        {__LINE__, argb32, abgr32, 0x78123456, 0x78563412},
        {__LINE__, argb32, xrgb32, 0x78123456, 0x78123456},
        {__LINE__, argb32, rgb24, 0x78123456, 0x123456},
        {__LINE__, abgr32, argb32, 0x78563412, 0x78123456},
        {__LINE__, argb1555, argb32, 0xFC1F, 0xFFFF00FF},
        {__LINE__, argb1555, abgr32, 0xFC1F, 0xFFF800F8},
        {__LINE__, argb1555, abgr32, 0x7FFF, 0x00F8F8F8},
        {__LINE__, xrgb1555, argb1555, 0x08CA, 0x88CA},
        {__LINE__, xrgb1555, argb4444, 0x08CA, 0xF135},
        {__LINE__, xrgb1555, rgb565, 0x0020, 0x0060},
        {__LINE__, xrgb1555, rgb565, 0x7E1F, 0xFC1F},
        {__LINE__, xrgb1555, argb32, 0x7C01, 0xFFF80008},
        {__LINE__, xrgb1555, abgr32, 0x7C01, 0xFF0800F8},
        {__LINE__, rgb565, rgb24, 0xFFFF, 0xF8FCF8},
        {__LINE__, rgb565, abgr32, 0xF81E, 0xFFF000F8},
        {__LINE__, rgb565, xrgb32, 0xFFFF, 0x00F8FCF8},
        {__LINE__, rgb565, argb1555, 0x11AA, 0x88CA},
        {__LINE__, rgb565, xrgb1555, 0x11AA, 0x08CA},
        {__LINE__, rgb565, argb32, 0xFFFF, 0xFFFFFFFF},
        {__LINE__, rgb565, argb32, 0x8000, 0xFF830000},
        {__LINE__, rgbx5551, rgb565, 0xF841, 0xF840},
        {__LINE__, rgbx5551, argb1555, 0x1194, 0x88CA},
        {__LINE__, rgbx5551, xrgb1555, 0x1194, 0x88CA},
        {__LINE__, rgbx5551, argb4444, 0x1194, 0xF135},
        {__LINE__, rgbx5551, argb32, 0xF802, 0xFFF80008},
        {__LINE__, rgbx5551, abgr32, 0xF802, 0xFF0800F8},
        {__LINE__, xbgr32, xrgb32, 0x00563412, 0xFF123456},
        {__LINE__, xbgr32, argb32, 0x00563412, 0xFF123456},
        {__LINE__, xbgr32, rgb565, 0x00563412, 0x11AA},
        {__LINE__, xbgr32, xrgb1555, 0x00563412, 0x08CA},
        {__LINE__, xrgb32, xrgb32, 0x07123456, 0x07123456},
        {__LINE__, xrgb32, rgb565, 0x00123456, 0x11AA},
        {__LINE__, xrgb32, xrgb1555, 0x00123456, 0x08CA},
        {__LINE__, xrgb32, abgr32, 0x00123456, 0xFF563412},
        {__LINE__, xrgb32, argb32, 0x00123456, 0xFF123456},
    };
    for (const auto& c : cases) EXPECT_EQ(ConvertPixel(c.target, c.source, c.pixel), c.result) << "line " << c.line;
}

// Green goes through its 64 values, red follows at half of that and so meets each of its 32 values
// twice, and blue runs the other way, so that mixed-up channels show.
TEST(ConvertPixelFormat, ScalesEveryValueOfASixteenBitScreen) {
    for (uint32_t green = 0; green < 64; ++green) {
        const uint32_t red = green / 2, blue = 31 - red;
        // Each channel is stretched to 0 to 255 and cut, not rounded. For green 32 the others are
        // 16 and 15, and the result is 0xFF83817B.
        EXPECT_EQ(ConvertPixel(argb32, rgb565, red << 11 | green << 5 | blue),
                  0xFF000000 | red * 255 / 31 << 16 | green * 255 / 63 << 8 | blue * 255 / 31);
    }
}

// The key is written as red, green, blue whatever the source, so the bgr24 pixel 0x563412 matches
// 0x123456. A match sets alpha to 0 but keeps the colour; all else becomes opaque. For targets
// with five bits of green, the lowest green bit of rgb565 does not count: 0xF83F matches there but
// is opaque in argb32. The unused top byte of xrgb32, here 0x99, is left out of the comparison. A
// key that the palette lacks goes to the entry nearest to it.
TEST(ConvertPixelFormat, TurnsTheTransparentColourIntoAlpha) {
    const struct {
        int line;
        const ColorFormat &source, &target;
        uint32_t key, transparent, opaque;     // the colour and two pixels
        uint32_t whenTransparent, whenOpaque;  // what becomes of them
    } cases[] = {
        {__LINE__, palette, argb1555, 0x123456, 1, 2, 0x08CA, 0x8000},
        {__LINE__, palette, argb32, 0x123456, 1, 2, 0x00123456, 0xFF000000},
        {__LINE__, palette, abgr32, 0x123456, 1, 2, 0x00563412, 0xFF000000},
        {__LINE__, palette, argb4444, 0x133456, 1, 2, 0x0135, 0xF000},  // the nearest entry
        {__LINE__, rgb24, argb1555, 0x123456, 0x123456, 0x123457, 0x08CA, 0x88CA},
        {__LINE__, bgr24, argb32, 0x123456, 0x563412, 0x573412, 0x00123456, 0xFF123457},
        {__LINE__, rgb24, abgr32, 0x123456, 0x123456, 0x123457, 0x00563412, 0xFF573412},
        {__LINE__, rgb565, rgba5551, 0xFF00FF, 0xF83F, 0xF85F, 0xF83E, 0xF87F},
        {__LINE__, rgb565, argb1555, 0xFF00FF, 0xF83F, 0xF85F, 0x7C1F, 0xFC3F},
        {__LINE__, rgb565, argb32, 0xFF00FF, 0xF81F, 0xF83F, 0x00F800F8, 0xFFF804F8},
        {__LINE__, rgb565, abgr32, 0xFF00FF, 0xF81F, 0xF81E, 0x00F800F8, 0xFFF000F8},
        {__LINE__, xrgb1555, rgba5551, 0xFF00FF, 0x7C1F, 0x7C1E, 0xF83E, 0xF83D},
        {__LINE__, xrgb1555, argb1555, 0xFF00FF, 0x7C1F, 0x7C1E, 0x7C1F, 0xFC1E},
        {__LINE__, xrgb1555, argb32, 0xFF00FF, 0x7C1F, 0x7C1E, 0x00F800F8, 0xFFF800F0},
        {__LINE__, xrgb32, abgr32, 0x123456, 0x99123456, 0x99123457, 0x00563412, 0xFF573412},
        {__LINE__, xrgb32, argb32, 0x123456, 0x99123456, 0x99123457, 0x00123456, 0xFF123457},
    };
    for (const auto& c : cases) {
        const PixelConversion options{.transparentColorToAlpha = true, .transparentColor = c.key};
        EXPECT_EQ(ConvertPixel(c.target, c.source, c.transparent, options), c.whenTransparent) << "line " << c.line;
        EXPECT_EQ(ConvertPixel(c.target, c.source, c.opaque, options), c.whenOpaque) << "line " << c.line;
    }
    // A format with alpha of its own keeps it.
    EXPECT_EQ(ConvertPixel(abgr32, argb32, 0x78123456, {.transparentColorToAlpha = true, .transparentColor = 0x123456}),
              0x78563412u);
}

// Values outside 0 to 1 are clamped for integer targets only. The four floats become 255, 0, 127
// and 255 in argb32, as 0.5 * 255 is cut, while the halves keep 1.5 and -0.2.
TEST(ConvertPixelFormat, ClampsFloatChannels) {
    const float in[4] = {1.5f, -0.2f, 0.5f, 1};
    const ColorFormat floats = Channels(4, 32, true), halves = Channels(3, 16, true), shorts = Channels(4, 16, false);
    const auto convert = [](const ColorFormat& target, void* out, const ColorFormat& source, const void* in) {
        EXPECT_EQ(ConvertPixelFormatRect({out, 0, target}, 0, 0, {in, 0, source}, {0, 0, 1, 1}), 0);
    };
    uint32_t pixel;
    convert(argb32, &pixel, floats, in);
    EXPECT_EQ(pixel, 0xFFFF007F);
    uint16_t channels[4];
    convert(shorts, channels, floats, in);
    EXPECT_THAT(channels, ElementsAre(65535, 0, 32767, 65535));
    convert(halves, channels, floats, in);
    // The target has three channels, so the fourth value is left over from the conversion before
    // and is not compared.
    EXPECT_THAT(std::vector(channels, channels + 3), ElementsAre(0x3E00, 0xB266, 0x3800));
    // The halves go back in with 1.5 and -0.2 still in them, so the clamping happens at this step;
    // alpha, which they lack, becomes 255.
    convert(argb32, &pixel, halves, channels);
    EXPECT_EQ(pixel, 0xFFFF007F);
    float out[4];
    // The assignment in brackets yields pixel itself, so its address can be taken at once. The top
    // byte of xrgb32 is 0 but unused, so alpha comes out as 1; 0x33 is 51, and 51 / 255 is 0.2.
    convert(floats, out, xrgb32, &(pixel = 0x00FF0033));
    EXPECT_THAT(out, ElementsAre(1, 0, 0.2f, 1));
    // Eight bits fill sixteen by repeating the byte, that is times 257: 1 becomes 257 and 0x80
    // becomes 0x8080.
    convert(shorts, channels, argb32, &(pixel = 0x80FF0001));
    EXPECT_THAT(channels, ElementsAre(65535, 0, 257, 0x8080));
}

// The result 2 says that indices were copied unchanged, 0 that pixels were converted. Remapping
// happens only if it is asked for and the palettes differ.
TEST(ConvertPixelFormat, TakesIndicesOrColoursBetweenPalettes) {
    ColorFormat other = palette;
    std::swap(other.palette[1], other.palette[9]);
    const uint8_t in[3] = {1, 2, 1};
    uint8_t out[3];
    const auto convert = [&](const ColorFormat& target, bool remap) {
        return ConvertPixelFormatRect({out, 3, target}, 0, 0, {in, 3, palette}, {0, 0, 3, 1}, {.remapPalette = remap});
    };
    EXPECT_EQ(convert(other, false), 2);
    EXPECT_THAT(out, ElementsAre(1, 2, 1));
    EXPECT_EQ(convert(palette, true), 2);
    // The colour of entry 1 now stands at 9, so index 1 becomes 9. Black is still at 2, but the
    // search settles on entry 0.
    EXPECT_EQ(convert(other, true), 0);
    EXPECT_THAT(out, ElementsAre(9, 0, 9));

    // The colour is not in the palette, and entry 1 is nearest to it.
    EXPECT_EQ(ConvertPixel(palette, argb32, 0x00133456), 1u);
    EXPECT_EQ(ConvertPixel(palette, rgb565, 0xFFFF), 0x7Fu);
}

// Two indices share a byte, the first in the low half: 1 and 2 give 0x21, and the 3 left over
// fills only the low half of the next byte.
TEST(ConvertPixelFormat, PacksIndexPairs) {
    ColorFormat halfBytes;
    halfBytes.colorBits = 4;
    const uint8_t in[3] = {1, 2, 3};
    uint8_t out[3] = {};
    const auto convert = [&](int x, int width, const ColorFormat& source) {
        return ConvertPixelFormatRect({out, 3, halfBytes}, x, 0, {in, 3, source}, {0, 0, width, 1});
    };
    EXPECT_EQ(convert(2, 3, palette), 0);
    EXPECT_THAT(out, ElementsAre(0, 0x21, 3));
    // Starting at an odd column would split a byte, so it is refused. So are a source that is not
    // indexed and an empty width.
    EXPECT_EQ(convert(1, 3, palette), -1);
    EXPECT_EQ(convert(0, 1, rgb24), -1);
    EXPECT_EQ(convert(0, 0, palette), -1);
}

TEST(ConvertPixelFormat, CopesWithFormatsOfOddFiles) {
    // A channel without a mask reads as 0, and target bits outside the colour masks are filled
    // with ones: red 0x12 gives 0x120000FF in rgbx32.
    const ColorFormat red = Masks(32, 0, 0xFF, 0, 0), rgbx32 = Masks(32, 0, 0xFF000000, 0xFF0000, 0xFF00);
    EXPECT_EQ(ConvertPixel(rgbx32, red, 0x12), 0x120000FFu);
    EXPECT_EQ(ConvertPixel(red, rgbx32, 0x12345678), 0xFFFFFF12);
    // Channels wider than eight bits are brought down to eight, so 1023 becomes 255.
    EXPECT_EQ(ConvertPixel(argb32, Masks(32, 0, 0x3FF00000, 0xFFC00, 0x3FF), 0x3FF003FF), 0xFFFF00FF);

    ColorFormat blocks;
    SetupColorFormatBlocks(blocks, BlockFormat::Bc7);
    uint32_t pixels[4] = {};
    // Compressed blocks have no single pixels to convert, so they are refused.
    EXPECT_EQ(ConvertPixelFormatRect({pixels, 4, argb32}, 0, 0, {pixels, 0, blocks}, {0, 0, 1, 1}), -1);
}

// The alpha image is read at the same place as the source. The rectangle from 1, 1 to 2, 2 is the
// last of the 2 x 2 pixels, and the red found there, 0x80, becomes the alpha.
TEST(ConvertPixelFormat, TakesAlphaFromElsewhere) {
    const uint32_t alphaPixels[4] = {0, 0, 0, 0x00800000};
    const uint32_t in[4] = {0, 0, 0, 0x123456};
    uint32_t out = 0;
    ConvertPixelFormatRect({&out, 4, argb32}, 0, 0, {in, 8, xrgb32}, {1, 1, 2, 2},
                           {.alphaImage = {alphaPixels, 8, xrgb32}});
    EXPECT_EQ(out, 0x80123456);

    const ColorFormat oneChannel = Masks(8, 0xFF, 0xFF, 0xFF, 0xFF);
    // With both options set, the red of the source, 0x12, is written and its own alpha of 0x78 is
    // not.
    EXPECT_EQ(ConvertPixel(oneChannel, argb32, 0x78123456, {.alphaOnly = true, .alphaFromRed = true}), 0x12u);
}

TEST(ConvertPixelFormat, MirrorsAndSkips) {
    const auto convert = [](const ColorFormat& target, const PixelConversion& options) {
        // The 1 in the unused byte of the first pixel shows whether that byte is carried along or
        // looked at: a copy in the same format keeps it, argb32 sets it to 255.
        const uint32_t in[3] = {0x01000001, 0x02, 0x03};
        // A skipped pixel keeps its 9, which shows that it was not written at all.
        std::vector<uint32_t> out(3, 9);
        EXPECT_EQ(ConvertPixelFormatRect({out.data(), 0, target}, 0, 0, {in, 0, xrgb32}, {0, 0, 3, 1}, options), 0);
        return out;
    };
    EXPECT_THAT(convert(xrgb32, {.mirror = true}), ElementsAre(3, 2, 0x01000001));
    EXPECT_THAT(convert(argb32, {.mirror = true}), ElementsAre(0xFF000003, 0xFF000002, 0xFF000001));
    EXPECT_THAT(convert(xrgb32, {.skipTransparentColor = true, .transparentColor = 2}), ElementsAre(0x01000001, 9, 3));
    // The first pixel is 0x01000001 and still matches the colour 1, because the unused byte does
    // not count.
    EXPECT_THAT(convert(argb32, {.skipTransparentColor = true, .transparentColor = 1}),
                ElementsAre(9, 0xFF000002, 0xFF000003));
}

TEST(ConvertPixelFormat, DithersWhatItDrops) {
    // Fills 4 x 4 pixels with one red and gives the five-bit red at a place, so the place alone
    // decides whether a value is rounded up.
    const auto redAt = [](int x, int y, uint32_t red, DitherMode dither) {
        const std::vector<uint32_t> in(16, red << 16);
        std::vector<uint16_t> out(16);
        ConvertPixelFormatRect({out.data(), 8, rgb565}, 0, 0, {in.data(), 16, argb32}, {0, 0, 4, 4},
                               {.dither = dither});
        return out[y * 4 + x] >> 11;
    };
    EXPECT_EQ(redAt(0, 0, 0x0F, DitherMode::Ordered), 2);
    EXPECT_EQ(redAt(3, 2, 0x0F, DitherMode::Ordered), 2);
    // 0x0F is 1 in five bits with 7 of 8 left over. The threshold here is 8 * 15 / 16 = 7 in whole
    // numbers, which 7 does not exceed, so red stays at 1.
    EXPECT_EQ(redAt(0, 3, 0x0F, DitherMode::Ordered), 1 + (7 > 8 * 15 / 16));
    // The highest value must not grow, or it would run over into the bits beyond red.
    EXPECT_EQ(redAt(0, 0, 0xFF, DitherMode::Ordered), 31);
    // 4 of 8 is dropped each time: every second pixel grows.
    EXPECT_EQ(redAt(0, 0, 0x0C, DitherMode::CarriedError), 1);
    // The 4 left over from the first pixel is added to this one: 12 + 4 = 16, which is exactly 2
    // in five bits and leaves nothing for the third.
    EXPECT_EQ(redAt(1, 0, 0x0C, DitherMode::CarriedError), 2);
    EXPECT_EQ(redAt(2, 0, 0x0C, DitherMode::CarriedError), 1);
}

}  // namespace
