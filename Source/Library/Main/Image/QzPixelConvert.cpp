/*
 * Converts a rectangle of pixels from one format to another. ConvertPixelFormatRect checks the
 * rectangle and finds its first pixel on both sides; Convert then takes the first way that fits:
 * palette indices, a plain copy, moved bits, or GeneralConversion row by row for the rest.
 * PlanBitMoves writes a pair of formats down as masks and shifts, changed by the pair's entry in
 * pairRules. The order of the tests matters, since a pair may fit more than one way. Results below
 * 0 are failures; copied indices give the highest index instead of 0.
 */
#include <algorithm>
#include <cstring>
#include <optional>

#include "QzBaseImage.h"
#include "QzGeneralConversion.h"
#include "QzPixelAccess.h"
#include "QzPixelRows.h"

namespace qz {

namespace {

struct Layout {
    uint8_t bits;
    uint32_t alpha, red, green, blue;

    bool Matches(const ColorFormat& format) const {
        // Alpha is not compared for palettes, so palette8 stands for those with alpha in their
        // entries too.
        return format.channelCount == 0 && format.colorBits == bits && format.red.mask == red &&
               format.green.mask == green && format.blue.mask == blue && (bits == 8 || format.alpha.mask == alpha);
    }
};

// Alpha comes before the colours here, while SetupColorFormatFromMasks takes it after them.
constexpr Layout argb32{32, 0xFF000000, 0xFF0000, 0xFF00, 0xFF};
constexpr Layout abgr32{32, 0xFF000000, 0xFF, 0xFF00, 0xFF0000};
constexpr Layout xrgb32{32, 0, 0xFF0000, 0xFF00, 0xFF};
constexpr Layout xbgr32{32, 0, 0xFF, 0xFF00, 0xFF0000};
constexpr Layout rgb24{24, 0, 0xFF0000, 0xFF00, 0xFF};
constexpr Layout rgb565{16, 0, 0xF800, 0x7E0, 0x1F};
constexpr Layout argb1555{16, 0x8000, 0x7C00, 0x3E0, 0x1F};
constexpr Layout xrgb1555{16, 0, 0x7C00, 0x3E0, 0x1F};
constexpr Layout rgba5551{16, 1, 0xF800, 0x7C0, 0x3E};
constexpr Layout rgbx5551{16, 0, 0xF800, 0x7C0, 0x3E};
constexpr Layout palette8{8, 0, 0xFF0000, 0xFF00, 0xFF};

// Some pairs of formats have their own ways, which the colours of games rely on. Otherwise a channel that grows is
// scaled so that its highest value stays the highest, and unused bits are 1.
struct PairRule {
    enum Way : unsigned {
        // Five bits of 31 become 31 << 3 = 248 instead of 255.
        fillWithZeros = 1,     // a channel that grows gets zeros at its end
        repeatGreenBit = 2,    // green grows by a copy of its last bit
        clearUnused = 4,       // unused bits are 0
        alphaToUnused = 8,     // unused bits keep the source's alpha
        ignoreGreenBit = 16,   // the transparent colour matches whatever green's last bit
        wholePaletteKey = 32,  // only a palette entry that is the transparent colour matches, not the nearest one
    };
    enum When { Always, WithoutKey, WithKey };

    Layout source, target;
    unsigned ways;
    When when = Always;
};

// The first entry that matches is taken. A pair may have a rule for one case alone: rgb565 to
// argb32 is filled with zeros when there is a transparent colour, and scaled when there is none.
constexpr PairRule pairRules[] = {
    {rgb24, xrgb1555, PairRule::clearUnused},
    {xrgb32, xrgb1555, PairRule::clearUnused},
    {xbgr32, xrgb1555, PairRule::clearUnused},
    {palette8, xrgb1555, PairRule::clearUnused},
    {rgb565, xrgb1555, PairRule::clearUnused},
    {rgb565, xrgb32, PairRule::fillWithZeros | PairRule::clearUnused},
    {rgb565, rgb24, PairRule::fillWithZeros},
    {rgb565, abgr32, PairRule::fillWithZeros},
    {rgb565, argb32, PairRule::fillWithZeros, PairRule::WithKey},
    {argb1555, abgr32, PairRule::fillWithZeros},
    {xrgb1555, argb32, PairRule::fillWithZeros},
    {xrgb1555, abgr32, PairRule::fillWithZeros},
    {xrgb1555, rgb565, PairRule::fillWithZeros | PairRule::repeatGreenBit},
    {rgbx5551, argb32, PairRule::fillWithZeros, PairRule::WithoutKey},
    {rgbx5551, abgr32, PairRule::fillWithZeros, PairRule::WithoutKey},
    {rgbx5551, rgb565, PairRule::fillWithZeros},
    {argb32, xrgb32, PairRule::alphaToUnused},
    {rgb565, argb1555, PairRule::ignoreGreenBit, PairRule::WithKey},
    {rgb565, rgba5551, PairRule::ignoreGreenBit, PairRule::WithKey},
    {palette8, argb1555, PairRule::wholePaletteKey, PairRule::WithKey},
    {palette8, argb32, PairRule::wholePaletteKey, PairRule::WithKey},
    {palette8, abgr32, PairRule::wholePaletteKey, PairRule::WithKey},
};

unsigned WaysOf(const ColorFormat& target, const ColorFormat& source, bool withKey) {
    const auto rule = std::ranges::find_if(pairRules, [&](const PairRule& rule) {
        return (rule.when == PairRule::Always || (rule.when == PairRule::WithKey) == withKey) &&
               rule.source.Matches(source) && rule.target.Matches(target);
    });
    return rule == std::end(pairRules) ? 0 : rule->ways;
}

// Moves the top bits of one channel to the top of another.
BitMoves::Move MoveChannel(const ColorChannel& source, const ColorChannel& target) {
    // The tops of both channels are lined up, so it is low bits that get lost. Red from argb32 to
    // rgb565 keeps 5 bits, mask 0xF80000, and its top goes from 24 to 16, so it moves 8 to the
    // right. A channel that the source lacks gets mask 0 and moves nothing.
    const int kept = std::min(source.width, target.width);
    const int up = (target.shift + target.width) - (source.shift + source.width);
    return {.mask = static_cast<uint32_t>(((uint64_t{1} << kept) - 1) << (source.shift + source.width - kept)),
            .left = static_cast<uint8_t>(std::max(up, 0)),
            .right = static_cast<uint8_t>(std::max(-up, 0))};
}

// How to convert pixels, or palette entries, by moving their bits; nothing when a channel has to be scaled.
std::optional<BitMoves> PlanBitMoves(const ColorFormat& target, const ColorFormat& source,
                                     const PixelConversion& options) {
    const bool withKey = options.transparentColorToAlpha;
    const unsigned ways = WaysOf(target, source, withKey);
    const auto grows = [&](const ColorChannel ColorFormat::*channel) {
        // A channel that the source lacks does not count as growing.
        return (source.*channel).width != 0 && (source.*channel).width < (target.*channel).width;
    };
    // Shifts can't stretch 31 to 255, so a colour channel that grows needs a rule that allows
    // zeros; otherwise the general conversion has to do it.
    if (!(ways & PairRule::fillWithZeros) &&
        (grows(&ColorFormat::red) || grows(&ColorFormat::green) || grows(&ColorFormat::blue))) {
        return std::nullopt;
    }

    BitMoves moves{.moves = {MoveChannel(source.red, target.red), MoveChannel(source.green, target.green),
                             MoveChannel(source.blue, target.blue)},
                   .set = ways & (PairRule::clearUnused | PairRule::alphaToUnused) ? 0 : target.unused.mask};
    // The fourth move is free, as rgb565 has no alpha. Green of xrgb1555 moves from 0x3E0 to
    // 0x7C0, and its last bit, 0x20, is copied in place to fill the gap that this leaves.
    if (ways & PairRule::repeatGreenBit) moves.moves[3] = {.mask = 1u << source.green.shift};
    if (ways & PairRule::alphaToUnused) moves.moves[3] = {.mask = source.alpha.mask};

    if (withKey) {
        moves.keyMask = source.red.mask | source.green.mask | source.blue.mask;
        // For rgb565 this takes 0x20 out of the comparison. The key loses the same bit below, or a
        // key that has it set could match no pixel.
        if (ways & PairRule::ignoreGreenBit) moves.keyMask &= ~(1u << source.green.shift);
        if (ways & PairRule::wholePaletteKey) {
            moves.keyMask = ~uint32_t{0};
            moves.key = options.transparentColor;
        } else {
            moves.key = TransparentCode(source, options.transparentColor) & moves.keyMask;
        }
        moves.alpha = target.alpha.mask;
    } else if (target.HasAlpha() && source.alpha.width == 1) {
        moves.keyMask = source.alpha.mask;
        moves.key = 0;
        moves.alpha = target.alpha.mask;
    } else if (target.HasAlpha() && source.HasAlpha()) {
        if (grows(&ColorFormat::alpha)) return std::nullopt;
        moves.moves[3] = MoveChannel(source.alpha, target.alpha);
    } else {
        // Pixels of a source without alpha become opaque. For a target without alpha the mask is 0
        // and adds nothing.
        moves.alpha = target.alpha.mask;
    }
    return moves;
}

// The rectangle to convert: rows of both sides from its top left corner on.
struct Area {
    const PixelTarget& destination;
    const PixelSource& source;
    uint8_t* out;
    const uint8_t* in;
    int x, y;  // in the source
    int width, height;

    uint8_t* Out(int row) const { return out + static_cast<ptrdiff_t>(row) * destination.pitch; }
    const uint8_t* In(int row) const { return in + static_cast<ptrdiff_t>(row) * source.pitch; }
};

// Pixels of one format, as they stand.
void CopyPixels(const Area& area, const PixelConversion& options) {
    const int bytes = area.source.format->bytesPerPixel;
    for (int row = 0; row < area.height; ++row) {
        const uint8_t* in = area.In(row);
        uint8_t* out = area.Out(row);
        // Rows go one by one, since the two pitches may differ; memmove allows for a row that
        // overlaps its own target.
        if (!options.mirror && !options.skipTransparentColor) {
            std::memmove(out, in, static_cast<size_t>(area.width) * bytes);
            continue;
        }
        for (int x = 0; x < area.width; ++x, in += bytes) {
            if (options.skipTransparentColor &&
                (LoadPixel(in, bytes) ^ options.transparentColor) << (32 - 8 * bytes) == 0) {
                continue;
            }
            std::memcpy(out + (options.mirror ? area.width - 1 - x : x) * bytes, in, bytes);
        }
    }
}

// Returns the highest index in the rectangle, from 0 to 255.
int CopyIndices(const Area& area) {
    CopyPixels(area, {});
    uint8_t highest = 0;
    for (int row = 0; row < area.height; ++row) highest = std::max(highest, HighestIndex(area.In(row), area.width));
    return highest;
}

// Two pixels a byte, the left one in its low half.
void PackIndexPairs(const Area& area) {
    for (int row = 0; row < area.height; ++row) {
        const uint8_t* in = area.In(row);
        uint8_t* out = area.Out(row);
        int x = 0;
        // Indices 3 and 10 give 0xA3. They must be below 16, since a higher left one would spill
        // into its neighbour's half.
        for (; x + 1 < area.width; x += 2) *out++ = static_cast<uint8_t>(in[x + 1] * 16 + in[x]);
        if (x < area.width) *out = in[x];
    }
}

void RemapIndices(const Area& area) {
    uint8_t nearest[256];
    for (int i = 0; i < 256; ++i) {
        const PaletteEntry& entry = area.source.format->palette[i];
        nearest[i] =
            static_cast<uint8_t>(PackColorForFormat(*area.destination.format, entry.red, entry.green, entry.blue, 0));
    }
    for (int row = 0; row < area.height; ++row) {
        std::transform(area.In(row), area.In(row) + area.width, area.Out(row), [&](uint8_t i) { return nearest[i]; });
    }
}

// The nearest index for each colour. Neighbours are often alike, so the last answer is kept.
void FindIndices(const Area& area) {
    const ColorFormat& source = *area.source.format;
    uint32_t lastCode = 0;
    std::optional<uint8_t> lastIndex;
    for (int row = 0; row < area.height; ++row) {
        for (int x = 0; x < area.width; ++x) {
            const uint32_t code = LoadPixel(area.In(row) + x * source.bytesPerPixel, source.bytesPerPixel);
            // lastIndex is empty at first; without that, a first pixel of code 0 would match the
            // initial lastCode and get an index that was never looked up.
            if (!lastIndex || code != lastCode) {
                const ColorRGBA color = UnpackColorForFormat(source, code);
                lastCode = code;
                lastIndex = static_cast<uint8_t>(
                    PackColorForFormat(*area.destination.format, color.red, color.green, color.blue, 0));
            }
            area.Out(row)[x] = *lastIndex;
        }
    }
}

void MoveRows(const Area& area, const BitMoves& moves) {
    const ColorFormat& source = *area.source.format;
    const int outBytes = area.destination.format->bytesPerPixel;
    if (!source.HasPalette()) {
        for (int row = 0; row < area.height; ++row) {
            MoveBitsRow(moves, area.Out(row), outBytes, area.In(row), source.bytesPerPixel, area.width);
        }
        return;
    }
    // The palette is converted as if it were a row of 256 pixels of 4 bytes; each index then picks
    // its finished code.
    uint32_t entries[256], codes[256];
    std::ranges::transform(source.palette, entries, &PaletteEntry::Code);
    MoveBitsRow(moves, reinterpret_cast<uint8_t*>(codes), 4, reinterpret_cast<const uint8_t*>(entries), 4, 256);
    for (int row = 0; row < area.height; ++row) MapIndexRow(codes, area.Out(row), outBytes, area.In(row), area.width);
}

// Palettes are not compared: two that differ only in their colours count as the same, and their
// indices may be copied unchanged.
bool SamePixels(const ColorFormat& a, const ColorFormat& b) {
    return a.channelCount == b.channelCount && a.channelBits == b.channelBits && a.floatChannels == b.floatChannels &&
           a.colorBits == b.colorBits && a.red.mask == b.red.mask && a.green.mask == b.green.mask &&
           a.blue.mask == b.blue.mask && a.alpha.mask == b.alpha.mask;
}

// Drops the options that mean nothing for this pair of formats.
PixelConversion UsefulOptions(const ColorFormat& target, const ColorFormat& source, PixelConversion options) {
    const bool lacksAlpha = target.HasAlpha() && !source.HasAlpha() && source.channelCount == 0;
    // An alpha image or alpha from red takes the place of the transparent colour.
    if (!lacksAlpha || options.alphaImage.pixels || options.alphaFromRed) options.transparentColorToAlpha = false;
    if (!lacksAlpha) options.alphaImage = {};
    if (options.mirror || target.channelCount != 0 || source.channelCount != 0) options.skipTransparentColor = false;
    return options;
}

int Convert(const Area& area, const PixelConversion& options) {
    const ColorFormat &target = *area.destination.format, &source = *area.source.format;
    const bool newColors = options.alphaOnly || options.alphaFromRed;
    const bool newAlpha = options.transparentColorToAlpha || options.alphaImage.pixels;
    const bool inOrder = !options.mirror && !options.skipTransparentColor;

    if (target.HasPalette() && !options.mirror && !options.alphaFromRed) {
        if (options.remapPalette && source.HasPalette() && target.palette != source.palette) {
            RemapIndices(area);
            return 0;
        }
        if (!source.HasPalette() && source.channelCount == 0) {
            FindIndices(area);
            return 0;
        }
        // Mirrored indices, and those with pixels to skip, go on to the ways below, which return 0
        // instead.
        if (source.HasPalette() && inOrder && !newColors) return CopyIndices(area);
    }
    if (SamePixels(target, source) && !newColors && !newAlpha) {
        CopyPixels(area, options);
        return 0;
    }
    // Moved bits leave no room for mirroring, skipped pixels, dithering or alpha from elsewhere,
    // so these go to the general conversion, as do pairs with a channel to scale.
    if (inOrder && !newColors && !options.alphaImage.pixels && options.dither == DitherMode::None &&
        target.channelCount == 0 && source.channelCount == 0 && !target.HasPalette()) {
        if (const auto moves = PlanBitMoves(target, source, options)) {
            MoveRows(area, *moves);
            return 0;
        }
    }

    GeneralConversion conversion(target, source, options);
    const PixelSource& alpha = options.alphaImage;
    for (int row = 0; row < area.height; ++row) {
        // The alpha image is read at the source's coordinates, so it must cover the same
        // rectangle; the place in the destination does not matter.
        const uint8_t* alphaRow = alpha.pixels ? alpha.pixels + static_cast<ptrdiff_t>(area.y + row) * alpha.pitch +
                                                     static_cast<ptrdiff_t>(area.x) * alpha.format->bytesPerPixel
                                               : nullptr;
        conversion.ConvertRow(area.Out(row), area.In(row), alphaRow, area.width, row);
    }
    return 0;
}

}  // namespace

int ConvertPixelFormatRect(const PixelTarget& destination, int x, int y, const PixelSource& source, const RECT& rect,
                           const PixelConversion& options) {
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    if (width <= 0 || height <= 0) return -1;
    const bool packsPairs = destination.format->colorBits == 4;
    // Two pixels share a byte, so the rectangle has to start on a whole one.
    if (packsPairs && (source.format->colorBits != 8 || x % 2 != 0)) return -1;

    // Formats of 4 bits have 0 bytes per pixel, as 4 / 8 is cut off; x / 2 finds the byte instead.
    const int outOffset = packsPairs ? x / 2 : x * destination.format->bytesPerPixel;
    // The rectangle has to lie within both images: only its own size is checked above.
    const Area area{.destination = destination,
                    .source = source,
                    .out = destination.pixels + static_cast<ptrdiff_t>(y) * destination.pitch + outOffset,
                    .in = source.pixels + static_cast<ptrdiff_t>(rect.top) * source.pitch +
                          static_cast<ptrdiff_t>(rect.left) * source.format->bytesPerPixel,
                    .x = rect.left,
                    .y = rect.top,
                    .width = width,
                    .height = height};
    // The options have no effect on packed pairs.
    if (packsPairs) {
        PackIndexPairs(area);
        return 0;
    }
    return Convert(area, UsefulOptions(*destination.format, *source.format, options));
}

}  // namespace qz
