/*
 * Moves a rectangle of pixels from one image to another, changing their format on the way.
 * ConvertPixelFormatRect checks the arguments and gathers both sides in an Area. UsefulOptions
 * then strips options without effect, and Convert tries the ways from special to general, ending
 * with GeneralConversion. The order of its tests matters, because later ones rely on what earlier
 * ones have ruled out. A result of -1 means refused; 0 or more means done.
 */
#include <algorithm>
#include <cstring>
#include <optional>

#include "QzBaseImage.h"
#include "QzBitMoves.h"
#include "QzGeneralConversion.h"
#include "QzPixelAccess.h"
#include "QzPixelRows.h"

// Converts rectangles of pixels, by the fastest way that their formats allow.
namespace qz {

namespace {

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
        // Without options a row moves in one piece, and memmove permits its two sides to overlap.
        if (!options.mirror && !options.skipTransparentColor) {
            std::memmove(out, in, static_cast<size_t>(area.width) * bytes);
            continue;
        }
        for (int x = 0; x < area.width; ++x, in += bytes) {
            // The shift discards what lies above the pixel's own bits: a 2-byte pixel 0xF81F
            // matches a transparentColor of 0xFFFFF81F, as the difference 0xFFFF0000 moved left by
            // 16 is 0.
            if (options.skipTransparentColor &&
                (LoadPixel(in, bytes) ^ options.transparentColor) << (32 - 8 * bytes) == 0) {
                continue;
            }
            std::memcpy(out + (options.mirror ? area.width - 1 - x : x) * bytes, in, bytes);
        }
    }
}

// The highest index found becomes the result of the conversion, where the other ways give 0.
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
        // Indices 3 and 10 become 0xA3. The left one must be below 16, or it would add to the
        // right one.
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
    // Empty until the first search, since 0 is a valid code and can't mark a missing answer.
    std::optional<uint8_t> lastIndex;
    for (int row = 0; row < area.height; ++row) {
        for (int x = 0; x < area.width; ++x) {
            const uint32_t code = LoadPixel(area.In(row) + x * source.bytesPerPixel, source.bytesPerPixel);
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
    // The palette is converted as if it were a row of 256 pixels, after which each index only
    // needs a lookup. The codes take 4 bytes here whatever the target, and MapIndexRow stores the
    // low ones.
    uint32_t entries[256], codes[256];
    std::ranges::transform(source.palette, entries, &PaletteEntry::Code);
    MoveBitsRow(moves, reinterpret_cast<uint8_t*>(codes), 4, reinterpret_cast<const uint8_t*>(entries), 4, 256);
    for (int row = 0; row < area.height; ++row) MapIndexRow(codes, area.Out(row), outBytes, area.In(row), area.width);
}

// Palettes aren't compared: indices count as the same pixels even where their colours differ.
bool SamePixels(const ColorFormat& a, const ColorFormat& b) {
    return a.channelCount == b.channelCount && a.channelBits == b.channelBits && a.floatChannels == b.floatChannels &&
           a.colorBits == b.colorBits && a.red.mask == b.red.mask && a.green.mask == b.green.mask &&
           a.blue.mask == b.blue.mask && a.alpha.mask == b.alpha.mask;
}

// Drops the options that mean nothing for this pair of formats.
PixelConversion UsefulOptions(const ColorFormat& target, const ColorFormat& source, PixelConversion options) {
    // Alpha has to come from elsewhere only if the target has it and the source has neither an
    // alpha mask nor separate channels.
    const bool lacksAlpha = target.HasAlpha() && !source.HasAlpha() && source.channelCount == 0;
    // An alpha image or the red channel takes precedence over the transparent colour.
    if (!lacksAlpha || options.alphaImage.pixels || options.alphaFromRed) options.transparentColorToAlpha = false;
    if (!lacksAlpha) options.alphaImage = {};
    // After this, mirror and skipTransparentColor are never both set.
    if (options.mirror || target.channelCount != 0 || source.channelCount != 0) options.skipTransparentColor = false;
    return options;
}

int Convert(const Area& area, const PixelConversion& options) {
    const ColorFormat &target = *area.destination.format, &source = *area.source.format;
    const bool newColors = options.alphaOnly || options.alphaFromRed;
    const bool newAlpha = options.transparentColorToAlpha || options.alphaImage.pixels;
    const bool inOrder = !options.mirror && !options.skipTransparentColor;

    // Mirrored rows are left to the ways below, as the loops for indices run only from left to
    // right.
    if (target.HasPalette() && !options.mirror && !options.alphaFromRed) {
        if (options.remapPalette && source.HasPalette() && target.palette != source.palette) {
            RemapIndices(area);
            return 0;
        }
        if (!source.HasPalette() && source.channelCount == 0) {
            FindIndices(area);
            return 0;
        }
        // Without remapPalette the indices stay as they are, although they may now show other
        // colours.
        if (source.HasPalette() && inOrder && !newColors) return CopyIndices(area);
    }
    if (SamePixels(target, source) && !newColors && !newAlpha) {
        CopyPixels(area, options);
        return 0;
    }
    // Bit moves treat each pixel by its code alone, so whatever depends on its place, such as
    // mirroring, dithering or an alpha image, can't go this way.
    if (inOrder && !newColors && !options.alphaImage.pixels && options.dither == DitherMode::None &&
        target.channelCount == 0 && source.channelCount == 0 && !target.HasPalette()) {
        if (const auto moves = PlanBitMoves(target, source, options)) {
            MoveRows(area, *moves);
            return 0;
        }
        if (Widens565(target, source)) {
            for (int row = 0; row < area.height; ++row) Widen565Row(area.Out(row), area.In(row), area.width);
            return 0;
        }
    }

    // One object serves all rows, because it holds what dithering has dropped so far.
    GeneralConversion conversion(target, source, options);
    const PixelSource& alpha = options.alphaImage;
    for (int row = 0; row < area.height; ++row) {
        // The alpha image is addressed by the source's coordinates: for a rectangle at left 10 and
        // top 4, row 2 takes its alpha from row 6, starting at pixel 10.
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
    if (destination.format->block != BlockFormat::None || source.format->block != BlockFormat::None) return -1;
    const bool packsPairs = destination.format->colorBits == 4;
    // Two pixels share a byte, so the left edge must be even to start on a whole one: x = 6 is
    // byte 3.
    if (packsPairs && (source.format->colorBits != 8 || x % 2 != 0)) return -1;

    const int outOffset = packsPairs ? x / 2 : x * destination.format->bytesPerPixel;
    const Area area{.destination = destination,
                    .source = source,
                    .out = destination.pixels + static_cast<ptrdiff_t>(y) * destination.pitch + outOffset,
                    .in = source.pixels + static_cast<ptrdiff_t>(rect.top) * source.pitch +
                          static_cast<ptrdiff_t>(rect.left) * source.format->bytesPerPixel,
                    .x = rect.left,
                    .y = rect.top,
                    .width = width,
                    .height = height};
    // Packing returns before the options are looked at, so they have no effect on 4-bit targets.
    if (packsPairs) {
        PackIndexPairs(area);
        return 0;
    }
    return Convert(area, UsefulOptions(*destination.format, *source.format, options));
}

}  // namespace qz
