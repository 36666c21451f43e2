/*
 * Pins down to the last bit what drawing makes of a pixel under the blend modes, alpha, palettes,
 * blend images and brightness. A table of worked cases goes through four ways of drawing, and the
 * unscaled copy is then compared on random pixels with Model, a slow formula for one pixel. The
 * remaining tests call the span functions directly: the sets for different processors must agree
 * with the plain one, and their rounding must match exact arithmetic. Copies depend on settings
 * that stay in force, so ResetDrawState precedes them, whereas span functions get their settings
 * as an argument.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <random>

#include "MemImgTestImages.h"
#include "QzMemImgSpanFunctions.h"

namespace qz {
namespace {

// How the source holds its colour. Alpha pixels carry their opacity in the byte above the colour,
// which is bits 24 to 31 of wide pixels and 16 to 23 of narrow ones; Palette pixels are indices.
// Plain has to stay first, since {} stands for it in the table of cases.
enum class Kind { Plain, Alpha, Palette };

struct PixelCase {
    const char* what;
    MemImgColorType type;
    BlendMode mode;
    int parameter;
    // Raw pixel values, except that for a palette the source is the colour of the entry and not
    // the index.
    uint32_t source, below, expected;
    Kind kind = Kind::Plain;
    bool transparent = false;
    // Negative means that no blend image is passed. That differs from a weight of 255, which
    // already turns 0xFF into 0xFE.
    int weight = -1;  // of a blend image
    uint32_t bright = 0xFFFFFF;
};

constexpr auto rgb16 = MemImgColorType::RGB16, rgb32 = MemImgColorType::RGB32;
constexpr auto none = BlendMode::None, alpha = BlendMode::Alpha, add = BlendMode::Add, subtract = BlendMode::Subtract,
               multiply = BlendMode::Multiply, inverted = BlendMode::InvertedAlpha,
               partly = BlendMode::MultiplyByParameter;

// Many expected values miss the obvious one slightly, because wide channels are multiplied by
// 8-bit factors and shifted, not divided by 255. White onto black at strength 254 gives 255 * 254
// >> 8 = 253. With alpha 255 weighed in it gives 252, and with a weight of 255 as well 251.
// Results round down: at alpha 128, blue 255 fading to 0 ends at 127, as does red rising from 0 to
// 255.
const PixelCase pixelCases[] = {
    {"a copy takes the fourth byte along", rgb32, none, 0, 0x12345678, 0xAB000000, 0x12345678},
    {"brightness keeps the fourth byte", rgb32, none, 0, 0xFFFFFFFF, 0xAB000000, 0xAB808080, {}, {}, -1, 0x808080},
    {"brightness works on narrow channels", rgb16, none, 0, 0xFFFF, 0, 15 << 11 | 31 << 5 | 15, {}, {}, -1, 0x808080},
    {"an opaque pixel is copied", rgb32, none, 0, 0xFFFFFFFF, 0, 0xFFFFFFFF, Kind::Alpha, true},
    {"half alpha", rgb32, none, 0, 0x80FF0000, 0xAB0000FF, 0xAB7F007F, Kind::Alpha, true},
    {"narrow channels, half alpha", rgb16, none, 0, 0x80F800, 0x001F, 15 << 11 | 15, Kind::Alpha, true},
    {"full weight misses the colour by one", rgb32, none, 0, 0xFFFFFF, 0, 0xFEFEFE, Kind::Plain, false, 255},
    {"weight and alpha", rgb32, none, 0, 0x80FFFFFF, 0, 0x3F3F3F, Kind::Alpha, true, 128},
    {"a palette's entry", rgb32, none, 0, 0x123456, 0xAB000000, 0x123456, Kind::Palette},

    {"full strength is a copy", rgb32, alpha, 255, 0x12345678, 0xAB000000, 0x12345678},
    {"no strength", rgb32, alpha, 0, 0x12345678, 0xAB000000, 0xAB000000},
    {"254 of 256 up", rgb32, alpha, 254, 0xFFFFFF, 0xAB000000, 0xABFDFDFD},
    {"254 of 256 down", rgb32, alpha, 254, 0, 0xFFFFFFFF, 0xFF010101},
    {"254 of 255 up", rgb16, alpha, 254, 0xFFFF, 0, 30 << 11 | 62 << 5 | 30},
    {"128 of 255 down", rgb16, alpha, 128, 0, 0xFFFF, 16 << 11 | 32 << 5 | 16},
    {"opaque by alpha, strength 254", rgb32, alpha, 254, 0xFFFFFFFF, 0, 0xFDFDFD, Kind::Alpha, true},
    {"alpha 255 weighed", rgb32, alpha, 254, 0xFFFFFFFF, 0, 0xFCFCFC, Kind::Alpha, false},
    {"alpha 128, strength 128", rgb32, alpha, 128, 0x80000000, 0xFFFFFF, 0xBFBFBF, Kind::Alpha, true},
    {"narrow, alpha 128, strength 128", rgb16, alpha, 128, 0x800000, 0xFFFF, 23 << 11 | 47 << 5 | 23, Kind::Alpha,
     true},
    {"alpha, weight and strength", rgb32, alpha, 254, 0xFFFFFFFF, 0, 0xFBFBFB, Kind::Alpha, false, 255},
    {"... and down", rgb32, alpha, 254, 0xFF000000, 0xFFFFFF, 0x030303, Kind::Alpha, false, 255},

    {"red overflows into the fourth byte", rgb32, add, 255, 0x202020, 0xF0F0F0, 0x01FFFFFF},
    {"blue carries into green's lowest bit", rgb32, add, 255, 0xFF, 0xAB000001, 0x0001FF},
    {"adding nothing clears the fourth byte", rgb32, add, 255, 0, 0xFF123456, 0x123456},
    {"weighed alpha adds less", rgb32, add, 255, 0xFFFFFFFF, 0, 0xFDFDFD, Kind::Alpha, false},
    {"opaque alpha adds all", rgb32, add, 255, 0xFFFFFFFF, 0, 0xFFFFFF, Kind::Alpha, true},
    {"narrow blue carries", rgb16, add, 255, 0x001F, 0x0001, 0x003F},
    {"narrow green stops at 62", rgb16, add, 255, 0x07C0, 0x07C0, 0x0FC0},
    {"narrow red 15 and 15", rgb16, add, 255, 15 << 11, 15 << 11, 29 << 11},
    {"narrow, alpha before brightness", rgb16, add, 255, 0xFFF800, 0, 15 << 11, Kind::Alpha, false, -1, 0x80FFFF},
    {"narrow, brightness before weight", rgb16, add, 255, 0xFFF800, 0, 14 << 11, Kind::Alpha, false, 255, 0x80FFFF},

    {"subtracting nothing sets lowest bits", rgb32, subtract, 255, 0, 0xAB808080, 0x818180},
    {"blue below 0", rgb32, subtract, 255, 0x20, 0x10, 0x010000},
    {"no strength, no change", rgb32, subtract, 0, 0xFFFFFF, 0xAB808080, 0xAB808080},
    {"... but for palettes", rgb32, subtract, 0, 0xFFFFFF, 0xAB402010, 0x412110, Kind::Palette},
    {"narrow, a colour less itself", rgb16, subtract, 255, 0x1234, 0x1234, 0x0800},
    {"narrow, no strength, a palette", rgb16, subtract, 0, 0xFFFF, 0x1234, 0x1A14, Kind::Palette},

    {"white darkens by one", rgb32, multiply, 0, 0xFFFFFF, 0xABFF8001, 0xABFE7F00},
    {"the product of four full factors", rgb32, multiply, 0, 0xFFFFFFFF, 0xFFFFFF, 0xFCFCFC, Kind::Alpha, false, 255},
    {"narrow white on white", rgb16, multiply, 0, 0xFFFF, 0xFFFF, 0xF7DE},

    {"the opposite colour", rgb32, inverted, 255, 0, 0xAB000000, 0xABFEFEFE},
    {"... is exact in narrow channels", rgb16, inverted, 255, 0, 0, 0xFFFF},
    {"inversion comes before brightness", rgb32, inverted, 128, 0, 0, 0x400000, {}, {}, -1, 0x800000},

    {"toward the product", rgb32, partly, 128, 0x646464, 0xC8C8C8, 0x8B8B8B},
    {"narrow, toward the product", rgb16, partly, 128, 10 << 11, 20 << 11, 13 << 11},
    {"narrow green in finer steps", rgb16, partly, 127, 0xFE0000 | 24 << 5, 45 << 5, 31 << 5, Kind::Alpha, true},
    {"... not under brightness", rgb16, partly, 127, 0xFE0000 | 24 << 5, 45 << 5, 30 << 5, Kind::Alpha, true, -1,
     0xFFFFFE},
    {"all factors full", rgb32, partly, 255, 0xFF000000, 0xFFFFFFFF, 0xFF020202, Kind::Alpha, false, 255},

    {"a mode that the renderer lacks", rgb32, BlendMode::Replace, 255, 0xFFFFFF, 0xAB123456, 0xAB123456},
};

using Walker = void (*)(const MemImg& to, const MemImg& from, bool transparent, const MemImg* blendImage);
const struct {
    const char* name;
    Walker draw;
} walkers[] = {
    {"rows", [](auto& to, auto& from, bool t, auto* blend) { MemImgBlit(to, from, 0, 0, t, blend); }},
    {"scaled",
     [](auto& to, auto& from, bool t, auto* blend) {
         // Two pixels wide, because a copy at the source's own size counts as unscaled and would
         // not reach the scaling code.
         MemImgBlitScaled(to, from, {0, 0, 2, 1}, t, blend);
     }},
    {"rotated", [](auto& to, auto& from, bool t,
                   auto* blend) { MemImgBlitRotated(to, from, 0, 0, 0, 1, 1, t, false, false, blend); }},
    {"triangle",
     [](auto& to, auto& from, bool t, auto* blend) {
         // The row of the lower corner is not drawn, so this small triangle still reaches the
         // tested pixel (0, 0) but no second row.
         MemImgDrawTriangle(to, &from, {{{0, 0, 0, 0}, {1, 0, 1, 0}, {0, 1, 0, 1}}}, t, blend);
     }},
};

// Makes the one-pixel source of a case. The transparent colour is a value that no case uses as its
// source, and it is no palette index either, so no pixel is skipped for matching it.
MemImg SourceOf(const PixelCase& c) {
    MemImg source = MakeImage(1, 1,
                              {.colorType = c.type,
                               .palette = c.kind == Kind::Palette,
                               .alpha = c.kind == Kind::Alpha,
                               .transparentColor = 0xFEDC});
    if (c.kind == Kind::Palette) source.base->palette[7] = c.source;
    // The pixel holds index 7, whose entry has just been set to the colour of the case.
    SetPixel(source, 0, 0, c.kind == Kind::Palette ? 7 : c.source);
    return source;
}

TEST(MemImgPixels, EveryWalkerCombinesAlike) {
    for (const PixelCase& c : pixelCases) {
        for (const auto& walker : walkers) {
            ResetDrawState(c.mode, c.parameter, c.bright);
            const MemImg to = MakeImage(4, 4, {.colorType = c.type}, c.below);
            const MemImg blend = MakeImage(1, 1, {.colorType = MemImgColorType::Channel8}, c.weight);
            walker.draw(to, SourceOf(c), c.transparent, c.weight < 0 ? nullptr : &blend);
            EXPECT_EQ(GetPixel(to, 0, 0), c.expected) << std::hex << c.what << ", " << walker.name;
            // The far corner lies outside what any of the four draws, so it must keep its old
            // value.
            EXPECT_EQ(GetPixel(to, 3, 3), c.below) << c.what << ", " << walker.name;
        }
    }
}

// What a copy does to one pixel, written as plainly as it can be said. `a` and `g` are the source's alpha and the blend
// image's weight, where they count.
struct Model {
    // Selects 5, 6 and 5 bits for blue, green and red instead of 8 each, and with them some
    // different orders of rounding.
    bool is16Bit;
    BlendMode mode;
    int p;
    uint32_t bright;

    // Computes the three channels one after another and returns the whole pixel. An empty `a` or
    // `g` is not the same as 255: a factor that is present costs a shift by 8 bits and so a little
    // strength.
    uint32_t Combine(uint32_t source, uint32_t below, std::optional<int64_t> a, std::optional<int64_t> g) const {
        const bool brightened = bright != 0xFFFFFF;
        // A plain copy takes the source whole, fourth byte included. The other blends of wide
        // pixels keep the fourth byte of the pixel below, apart from adding and subtracting, which
        // clear it or let red's carry into it.
        if (mode == none && !a && !g && !brightened) return is16Bit ? source & 0xFFFF : source;
        static const struct {
            int shift, width;
        } wide[3] = {{0, 8}, {8, 8}, {16, 8}}, narrow[3] = {{0, 5}, {5, 6}, {11, 5}};
        uint32_t result = is16Bit ? 0 : below & 0xFF000000, amounts = 0;
        for (int i = 0; i < 3; ++i) {
            const auto [shift, width] = is16Bit ? narrow[i] : wide[i];
            const int64_t most = (1 << width) - 1, d = below >> shift & most, b = bright >> (8 * i) & 255;
            int64_t s = source >> shift & most;
            // The brightness has 8 bits for every channel, also for narrow ones: 31 * 128 / 255 =
            // 15.
            const auto brighten = [&](int64_t value) { return brightened ? value * b / 255 : value; };
            if (mode == add || mode == subtract) {
                const int64_t weight = a.value_or(1) * g.value_or(1);
                const int factors = a.has_value() + g.has_value();
                // The order of rounding shows in narrow channels. Red 31 with alpha 255 and
                // brightness 128 is weighed first, to 30, and then dimmed to 15. With a blend
                // weight of 255 as well it is dimmed first, to 15, and then weighed down to 14.
                // Wide channels without factors divide by 255, so that full strength adds the full
                // colour.
                if (is16Bit && a && !g)
                    s = brighten(s * *a >> 8) * p / 255;
                else if (is16Bit)
                    s = (brighten(s) * weight >> 8 * factors) * p / 255;
                else
                    s = factors == 0 ? brighten(s) * p / 255 : brighten(s) * weight * p >> (8 * factors + 8);
                // Amounts are only collected here, since carries cross from one channel into the
                // next and the sum has to be formed on the whole pixel.
                amounts |= static_cast<uint32_t>(s) << shift;
                continue;
            }
            // Inversion comes first: red 0 becomes 255, brightness 128 makes it 128, and strength
            // 128 leaves 64.
            s = brighten(mode == inverted ? most - s : s);
            // The parameter has no say in a plain or multiplying copy. The shift below grows by 8
            // bits for each factor that does take part.
            const int64_t factor = a.value_or(1) * g.value_or(1) * (mode == none || mode == multiply ? 1 : p);
            const int bits = 8 * (a.has_value() + g.has_value() + !(mode == none || mode == multiply));
            int64_t r;
            if (mode == multiply)
                r = s * d * factor >> (width + bits);
            else {
                // The product is a target to move toward: 100 on 200 gives 100 * 200 >> 8 = 78,
                // and strength 128 goes from 200 to 139.
                const int64_t target = mode == partly ? s * d >> width : s;
                // With the parameter as their only factor, narrow channels divide by 255 and round
                // toward zero: from 31 down to 0 at 128 is 31 - 15 = 16.
                if (is16Bit && bits == 8 && mode != none)
                    r = d + (target - d) * p / 255;
                else if (is16Bit && i == 1 && mode == partly && a && !g && !brightened)
                    r = ((d << 21) + ((s * d >> 1) - (d << 5)) * factor) >> 21;
                else
                    r = ((d << bits) + (target - d) * factor) >> bits;
            }
            result |= static_cast<uint32_t>(r) << shift;
        }
        if (mode == add) return is16Bit ? Add16(below, amounts) : Add32(below, amounts);
        if (mode == subtract) return is16Bit ? Subtract16(below, amounts) : Subtract32(below, amounts);
        return result;
    }

    // Adds three channels at once. Leaving out the lowest bits of green and red makes room for the
    // carries of blue and green, and each carry then fills its channel with ones. The carry itself
    // stays in the sum: blue 0xFF plus 1 gives 0x0001FF. The lowest bits are put back with an
    // "or", so 1 and 1 there make 1.
    static uint32_t Add32(uint32_t d, uint32_t q) {
        const uint32_t sum = (d & 0x00FEFEFF) + (q & 0x00FEFEFF), carries = sum & 0x01010100;
        return (carries - (carries >> 8)) | ((d | q) & 0x00010100) | sum;
    }
    // Sets a guard bit above each channel before subtracting. A channel that borrows uses up its
    // guard and is masked to 0, while the guards that remain show up as lowest bits of green and
    // red: 0x808080 less nothing is 0x818180.
    static uint32_t Subtract32(uint32_t d, uint32_t q) {
        const uint32_t rest = (d | 0x01010100) - (q & 0xFEFEFEFF), kept = rest & 0x01010100;
        return (kept - (kept >> 8)) & rest;
    }
    // As Add32, with carries at bits 5, 11 and 16. Because the shift is 5 and green has 6 bits,
    // its carry fills just the upper five: green 62 plus 62 stops at 62 and leaves a 1 in red,
    // 0x0FC0.
    static uint32_t Add16(uint32_t d, uint32_t q) {
        const uint32_t sum = (d & 0xF7DF) + (q & 0xF7DF), carries = sum & 0x08210820;
        return ((carries - (carries >> 5)) | ((d | q) & 0x0820) | sum) & 0xFFFF;
    }
    // As Subtract32. The mask never includes bit 5, so green always loses its lowest bit, and
    // 0x1234 less itself leaves red's guard, 0x0800.
    static uint32_t Subtract16(uint32_t d, uint32_t q) {
        const uint32_t rest = (d | 0x08210820) - (q & 0xF7DF), kept = rest & 0x08210820;
        return (kept - (kept >> 5)) & rest & 0xFFFF;
    }
};

// All kinds of sources under all settings, on random pixels with many corner values among them.
TEST(MemImgPixels, EveryVariantFollowsItsFormula) {
    // An odd width leaves a remainder at the end of each row for code that handles several pixels
    // at a time.
    constexpr int width = 77, height = 3;
    std::mt19937 random(1);
    // About a third of the bytes are 0 or 255, where the special cases for empty and opaque pixels
    // lie. The fixed seed repeats the same pixels in every run.
    const auto byte = [&] { return static_cast<uint32_t>(random() % 3 == 0 ? random() % 2 * 255 : random() & 255); };
    const auto pixel = [&] { return byte() << 24 | byte() << 16 | byte() << 8 | byte(); };
    const MemImg blend = MakeImage(width, height, {.colorType = MemImgColorType::Channel8});
    for (int i = 0; i < width * height; ++i) SetPixel(blend, i % width, i / width, byte());

    for (const auto type : {rgb16, rgb32}) {
        for (const auto kind : {Kind::Plain, Kind::Alpha, Kind::Palette}) {
            const bool hasPalette = kind == Kind::Palette, hasAlpha = kind == Kind::Alpha;
            // For a palette the key is an index, not a colour.
            const uint32_t key = hasPalette ? 3 : 0;
            const MemImg source = MakeImage(
                width, height, {.colorType = type, .palette = hasPalette, .alpha = hasAlpha, .transparentColor = key});
            for (uint32_t& entry : source.base->palette) entry = pixel() & (type == rgb16 ? 0xFFFF : 0xFFFFFF);
            for (int i = 0; i < width * height; ++i) {
                // Every seventh pixel is the key, so that skipped and drawn pixels alternate
                // within a row.
                SetPixel(source, i % width, i / width, i % 7 == 0 ? key : hasPalette ? i & 255 : pixel());
            }
            const MemImg below = MakeImage(width, height, {.colorType = type});
            for (int i = 0; i < width * height; ++i) SetPixel(below, i % width, i / width, pixel());

            for (const auto mode : {none, alpha, add, subtract, multiply, inverted, partly}) {
                for (const int p : {0, 1, 127, 128, 254, 255}) {
                    for (const int options : {0, 1, 2, 3, 4, 5, 6, 7}) {
                        const bool transparent = options & 1, weighted = options & 2;
                        const uint32_t bright = options & 4 ? 0xFF80C1 : 0xFFFFFF;
                        ResetDrawState(mode, p, bright);
                        const MemImg to = MakeImage(width, height, {.colorType = type});
                        MemImgCopy(to, below, nullptr, 0, 0);
                        MemImgBlit(to, source, 0, 0, transparent, weighted ? &blend : nullptr);

                        // At parameter 0 these modes leave the target untouched. Subtracting from
                        // a palette is the exception: it still runs and sets the lowest bits.
                        const bool draws =
                            p != 0 || !(mode == alpha || mode == add || (mode == subtract && !hasPalette));
                        // Mode Alpha at full strength is a plain copy, so 255 must not reach the
                        // formula as a factor.
                        const Model model{type == rgb16, mode == alpha && p == 255 ? none : mode, p, bright};
                        // Such a copy takes alpha along as data instead of weighing by it.
                        const bool copiesAlpha = !transparent && model.mode == none && !weighted;
                        for (int i = 0; i < width * height; ++i) {
                            const int x = i % width, y = i / width;
                            uint32_t s = GetPixel(source, x, y);
                            const uint32_t d = GetPixel(below, x, y), value = GetPixel(blend, x, y);
                            std::optional<int64_t> a, g;
                            if (weighted) g = value;
                            bool drawn = draws && (hasAlpha || !transparent || s != key);
                            if (hasAlpha) {
                                const int64_t opacity = type == rgb16 ? s >> 16 & 255 : s >> 24;
                                // Empty pixels are skipped, but multiplying by alpha 0 turns the
                                // target black in an unscaled copy.
                                if (transparent && opacity == 0 && mode != multiply) drawn = false;
                                // An opaque pixel of a transparent copy counts as having no alpha
                                // and gets its exact colour. Otherwise 255 is a factor like any
                                // other.
                                if (!copiesAlpha && !(transparent && opacity == 255)) a = opacity;
                            }
                            // Looked up only now, because the key was compared with the index.
                            if (hasPalette) s = source.base->palette[s];
                            ASSERT_EQ(GetPixel(to, x, y), drawn ? model.Combine(s, d, a, g) : d)
                                << std::hex << "mode " << static_cast<int>(mode) << ", parameter " << p << ", options "
                                << options << ", kind " << static_cast<int>(kind) << ", type " << static_cast<int>(type)
                                << ", source " << s << ", below " << d << ", weight " << value;
                        }
                    }
                }
            }
        }
    }
}

// Those that this processor can run.
std::vector<const SpanFunctionSet*> FunctionSets() {
    // The plain set needs no processor extension, so it is always there; calling one of the others
    // on a processor without its instructions would crash the test.
    std::vector<const SpanFunctionSet*> sets = {&plainSpanFunctions};
    if (__builtin_cpu_supports("avx2")) sets.push_back(&avx2SpanFunctions);
    if (__builtin_cpu_supports("avx512bw")) sets.push_back(&avx512SpanFunctions);
    return sets;
}

// What the program draws must not depend on the processor.
TEST(MemImgPixels, AllSetsOfFunctionsAgree) {
    std::mt19937 random(1);
    std::vector<uint8_t> source(512), below(512), weights(512);
    for (int round = 0; round < 100; ++round) {
        for (auto* bytes : {&source, &below, &weights}) {
            std::ranges::generate(*bytes,
                                  [&] { return static_cast<uint8_t>(random() % 3 ? random() : -(random() & 1)); });
        }
        // The different divisors vary the combinations of settings over the rounds. drawsEmpty is
        // set only in rounds that are transparent too, as multiples of 6 are multiples of 3.
        const SpanSettings settings{.inverted = round % 5 == 0 ? 0xFFFFFFu : 0,
                                    .brightened = round % 2 == 0,
                                    .bright = {weights[0], weights[1], weights[2]},
                                    .parameter = weights[3],
                                    .transparent = round % 3 == 0,
                                    .key = 0,
                                    .drawsEmpty = round % 6 == 0,
                                    .solid = round % 7 == 0,
                                    .color = weights[4] * 0x01010101u};
        // Each call starts from a fresh copy of the same pixels and returns all 512 bytes, so
        // writing past the 101 pixels, at most 404 bytes, shows up as well.
        const auto draw = [&](SpanFunction function) {
            std::vector<uint8_t> pixels = below;
            function(settings, {.destination = pixels.data(),
                                .source = source.data(),
                                .weights = round % 4 == 0 ? weights.data() : nullptr,
                                .width = 101});
            return pixels;
        };
        for (size_t i = 0; i < spanOperationCount * 4; ++i) {
            // Unpacks i into the indices of the function tables: 13 is operation 3, without alpha,
            // modified.
            const size_t operation = i / 4, alpha = i / 2 % 2, modified = i % 2;
            if (settings.solid && alpha) continue;
            for (const SpanFunctionSet* set : FunctionSets()) {
                ASSERT_EQ(draw(set->rgb32[operation][alpha][modified]),
                          draw(plainSpanFunctions.rgb32[operation][alpha][modified]))
                    << i;
                ASSERT_EQ(draw(set->rgb16[operation][alpha][modified]),
                          draw(plainSpanFunctions.rgb16[operation][alpha][modified]))
                    << i;
            }
        }
    }
}

// A channel times the parameter, divided by 255.
TEST(MemImgPixels, ScalingByTheParameterIsExact) {
    std::vector<uint32_t> source(256), result;
    for (uint32_t i = 0; i < source.size(); ++i) source[i] = i * 0x010101;
    for (const SpanFunctionSet* set : FunctionSets()) {
        for (int parameter = 0; parameter < 256; ++parameter) {
            // Starting from zeros, the sum is the scaled amount itself, without carries: 200 at
            // parameter 128 gives 25600 / 255 = 100. The zeros have to be restored for every
            // parameter, as the function adds to what is there.
            result.assign(source.size(), 0);
            set->rgb32[static_cast<int>(SpanOperation::Add)][false][false](
                {.parameter = static_cast<uint8_t>(parameter)},
                {.destination = reinterpret_cast<uint8_t*>(result.data()),
                 .source = reinterpret_cast<const uint8_t*>(source.data()),
                 .width = static_cast<int>(source.size())});
            for (uint32_t i = 0; i < source.size(); ++i) ASSERT_EQ(result[i], i * parameter / 255 * 0x010101);
        }
    }
}

// Every pair of channel values under a spread of weights.
TEST(MemImgPixels, WeighingIsExact) {
    std::vector<uint32_t> source(1 << 16), below(1 << 16), expected(1 << 16), result;
    std::vector<uint8_t> weights(1 << 16);
    const int spread[] = {0, 1, 2, 3, 64, 127, 128, 129, 191, 253, 254, 255};
    for (const auto operation : {SpanOperation::Copy, SpanOperation::Move, SpanOperation::Multiply}) {
        for (const int a : spread) {
            for (const int other : spread) {  // the blend image's weight or, for Move, the parameter
                // The product of two 8-bit factors, hence the shift by 16 below. Multiplying
                // channels brings two more, and 255 to the fourth power exceeds a signed 32-bit
                // number, so the sums use 64 bits.
                const int64_t weight = int64_t{a} * other;
                for (int64_t i = 0; i < 1 << 16; ++i) {
                    // The index holds the pair, with the source in the low byte and the pixel
                    // below in the high one.
                    const int64_t s = i & 255, d = i >> 8;
                    source[i] = static_cast<uint32_t>(a << 24 | s * 0x010101);
                    below[i] = static_cast<uint32_t>(d * 0x010101);
                    const int64_t exact = operation == SpanOperation::Multiply ? s * d * weight >> 24
                                                                               : ((d << 16) + (s - d) * weight) >> 16;
                    expected[i] = static_cast<uint32_t>(exact * 0x010101);
                }
                std::ranges::fill(weights, static_cast<uint8_t>(other));
                const bool moves = operation == SpanOperation::Move;
                for (const SpanFunctionSet* set : FunctionSets()) {
                    result = below;
                    // Move takes its second factor from the parameter and uses the unmodified
                    // function; Copy and Multiply take it from the weights, which needs the
                    // modified one.
                    set->rgb32[static_cast<int>(operation)][true][!moves](
                        {.parameter = static_cast<uint8_t>(other)},
                        {.destination = reinterpret_cast<uint8_t*>(result.data()),
                         .source = reinterpret_cast<const uint8_t*>(source.data()),
                         .weights = moves ? nullptr : weights.data(),
                         .width = static_cast<int>(source.size())});
                    if (result == expected) continue;
                    // The position of the first difference gives back the pair of channel values
                    // for the message.
                    const auto wrong = std::ranges::mismatch(result, expected).in1 - result.begin();
                    FAIL() << (wrong & 255) << " on " << (wrong >> 8) << " by " << a << " and " << other;
                }
            }
        }
    }
}

}  // namespace
}  // namespace qz
