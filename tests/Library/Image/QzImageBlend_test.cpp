/*
 * Pins down the exact result of blending one pixel onto another for each blend type, including its
 * rounding. A helper puts both pixels into images of 1 x 1, blends them and reads back the first
 * image, which receives the result. The table then varies type, ratio, alpha and premultiplied
 * colours.
 */
#include "QzImageBlend.h"

#include <gtest/gtest.h>

#include "QzPixelChange.h"

namespace {

using namespace qz;
using enum GraphBlendType;

// The blend overwrites its first image, so the result is read from there.
uint32_t Blended(uint32_t pixel, uint32_t blendPixel, const GraphBlend& blend) {
    BaseImage image, blendImage;
    CreateBaseImageARGB8(1, 1, image);
    CreateBaseImageARGB8(1, 1, blendImage);
    *PixelRow(image, 0) = pixel;
    *PixelRow(blendImage, 0) = blendPixel;
    BlendBaseImagesSoftware(image, blendImage, blend);
    return *PixelRow(image, 0);
}

TEST(ImageBlend, EachTypeHasItsFormula) {
    // The last two share their colour and differ in alpha, so their rows show what the alpha of
    // the upper pixel does.
    constexpr uint32_t below = 0xC00A80F0, above = 0xFFC84090, faint = 0x60C84090;
    // For Normal at ratio 200, faint's alpha of 96 becomes 96 * 200 / 255 = 75, and red goes from
    // 10 towards 200 by 75 / 255, to 65 or 0x41. The alpha of the lower pixel stays, except in the
    // AlphaCh, AOnly and RgbaMix types: NormalAlphaCh gives 192 + 75 - 192 * 75 / 255 = 210, or
    // 0xD2. Ratios of -9 and 999 act like the ends of the range.
    const struct {
        // Names the failing row of the table, as the check itself is in the loop below.
        int line;
        uint32_t pixel, blendPixel;
        GraphBlend blend;
        // In the RgbaMix rows the mix lists the sources of red, green, blue and alpha in this
        // order. A source outside the known channels, such as 8 or -1, gives 0, and neither ratio
        // nor premultiplied changes the outcome.
        uint32_t result;
    } cases[] = {
        {__LINE__, below, above, {Normal}, 0xC0C74090},
        {__LINE__, below, above, {Multiple}, 0xC0072087},
        {__LINE__, below, above, {Difference}, 0xC0004060},
        {__LINE__, below, above, {Add}, 0xC0D1BFFE},
        {__LINE__, below, above, {Screen}, 0xC0CAA0F8},
        {__LINE__, below, above, {Overlay}, 0xC00E41F2},
        {__LINE__, below, above, {Dodge}, 0xC02DAAFE},
        {__LINE__, below, above, {Burn}, 0xC00000E5},
        {__LINE__, below, above, {Darken}, 0xC00A4090},
        {__LINE__, below, above, {Lighten}, 0xC0C780F0},
        {__LINE__, below, above, {SoftLight}, 0xC01F5AF0},
        {__LINE__, below, above, {HardLight}, 0xC09440F2},
        {__LINE__, below, above, {Exclusion}, 0xC0C18072},
        {__LINE__, below, faint, {Normal, 200}, 0xC0416DD3},
        {__LINE__, below, faint, {NormalAlphaCh, 200}, 0xD24D69CD},
        {__LINE__, below, faint, {AddAlphaCh, 200}, 0xD2508BFF},
        {__LINE__, below, faint, {MultipleAOnly, 200}, 0x620A80F0},
        {__LINE__, below, above, {Normal, -9}, 0xC00A80F0},
        {__LINE__, 0xFF00FF00, 0xFFFF0000, {Normal, 999}, 0xFFFE0000},
        {__LINE__, 0xFF0080FF, 0xFFFFFFFF, {Dodge}, 0xFFFEFEFF},
        {__LINE__, 0xFF00FEFF, 0xFF000000, {Burn}, 0xFF0000FF},
        {__LINE__, 0x00102030, above, {NormalAlphaCh}, 0xFFC84090},
        {__LINE__, 0x00102030, 0x00405060, {NormalAlphaCh}, 0x00000000},
        {__LINE__, 0x00102030, 0x00405060, {AddAlphaCh}, 0x00000000},
        {__LINE__, 0xFFF0F0F0, above, {AddAlphaCh}, 0xFFFFFFFF},
        {__LINE__, 0x80104070, 0x60502010, {Screen, 200, true}, 0x802A4570},
        {__LINE__, 0x80104070, 0x60502010, {NormalAlphaCh, 200, true}, 0xA549455A},
        {__LINE__, 0x80104070, 0x60502010, {AddAlphaCh, 200, true}, 0xA54D587C},
        {__LINE__, 0x80104070, 0x60502010, {MultipleAOnly, 200, true}, 0x41072038},
        {__LINE__,
         0x11223344,
         0x55667788,
         {.type = RgbaMix,
          .ratio = 0,
          .mix = {MixChannel::Blue, MixChannel::BlendGreen, MixChannel::Red, MixChannel::BlendAlpha}},
         0x55447722},
        {__LINE__,
         0x11223344,
         0,
         {.type = RgbaMix,
          .premultiplied = true,
          .mix = {MixChannel::Red, MixChannel{8}, MixChannel{-1}, MixChannel::Alpha}},
         0x11220000},
    };
    for (const auto& c : cases) EXPECT_EQ(Blended(c.pixel, c.blendPixel, c.blend), c.result) << "line " << c.line;
}

}  // namespace
