#include <array>
#include <utility>

#include "QzColorFormat.h"
#include "QzRect.h"
#include "QzTextDraw.h"

// From the bytes of a memory cache to coloured pixels.
namespace qz {

namespace {

// For each byte of a cache the pixel of an image with alpha; 0 for no ink.
using InkPalette = std::array<uint32_t, 256>;

// `weight`, in 256ths, is that of the body.
uint32_t Mix(const ColorFormat& format, TextColors colors, int weight) {
    uint32_t mixed = 0;
    for (const ColorChannel& channel : {format.red, format.green, format.blue}) {
        const int body = channel.Of(colors.body), edge = channel.Of(colors.edge);
        mixed |= (edge + (body - edge) * weight / 256) << channel.shift;
    }
    return mixed;
}

InkPalette MakeInkPalette(int fontType, TextColors colors, MemImgColorType colorType) {
    const ColorFormat& format = MemImgGetColorFormat(colorType, true, false);
    const uint32_t colorBits = format.red.mask | format.green.mask | format.blue.mask;
    const auto ink = [&](uint32_t color, uint32_t alpha) { return (color & colorBits) | alpha << format.alpha.shift; };
    InkPalette palette{};
    if (!IsSmooth(fontType)) {
        palette[bodyInk] = ink(colors.body, 255);
        palette[edgeInk] = ink(colors.edge, 255);
    } else if (!HasEdge(fontType)) {
        for (int body = 1; body < 16; ++body) palette[body] = ink(colors.body, 16 * body);
    } else {
        for (int value = 1; value < 256; ++value) {
            const int body = value & 15, edge = value >> 4;
            const int alpha = 16 * body + edge * (15 - body);
            palette[value] = body == 15  ? ink(colors.body, 255)
                             : body == 0 ? ink(colors.edge, 16 * edge)
                                         : ink(Mix(format, colors, 4096 * body / alpha), alpha);
        }
    }
    return palette;
}

const uint8_t* CellOf(const FontHandle& font, const FontCacheGlyph& glyph) {
    return font.cache.memory.get() + static_cast<ptrdiff_t>(glyph.cell.y) * font.cache.cell;
}

// The bytes of a glyph as the screen shows them, upright or turned by a quarter.
struct GlyphBytes {
    const uint8_t* topLeft;
    ptrdiff_t across, down;
};

GlyphBytes BytesOf(const FontHandle& font, const FontCacheGlyph& glyph, bool vertical) {
    const ptrdiff_t pitch = font.cache.cell;
    if (!vertical) return {CellOf(font, glyph), 1, pitch};
    return {CellOf(font, glyph) + (glyph.height - 1) * pitch, -pitch, 1};
}

template <class Pixel>
void WriteGlyph(const GlyphBytes& bytes, const RECT& ink, const RECT& visible, const InkPalette& palette,
                uint32_t keptBits, const MemImg& target, bool transparent) {
    for (int y = visible.top; y < visible.bottom; ++y) {
        const uint8_t* from = bytes.topLeft + (y - ink.top) * bytes.down;
        Pixel* row = reinterpret_cast<Pixel*>(target.Row(y));
        for (int x = visible.left; x < visible.right; ++x) {
            const uint8_t value = from[(x - ink.left) * bytes.across];
            if (value != 0 || !transparent) row[x] = static_cast<Pixel>(palette[value] & keptBits);
        }
    }
}

}  // namespace

void WriteTextToImage(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors,
                      const MemImg& target, RECT clip, bool transparent) {
    const MemImgBase& image = *target.base;
    const uint32_t keptBits =
        image.hasAlpha ? UINT32_MAX : ~MemImgGetColorFormat(image.colorType, true, false).alpha.mask;
    const auto write = image.pixelBytes == 2 ? WriteGlyph<uint16_t> : WriteGlyph<uint32_t>;
    ClipRectToBounds(clip, {0, 0, target.width, target.height});
    InkPalette palette;
    int paletteType = -1;
    LayoutFontText(font, text, place, [&](const PlacedCharacter& placed) {
        if (!placed.HasInk() || placed.glyph->isImageGlyph || placed.font->cache.inTexture) return;
        const RECT ink = InkOf(placed, place);
        RECT visible = ink;
        ClipRectToBounds(visible, clip);
        if (IsEmptyRect(visible)) return;
        if (std::exchange(paletteType, placed.font->Type()) != placed.font->Type()) {
            palette = MakeInkPalette(paletteType, colors, image.colorType);
        }
        write(BytesOf(*placed.font, *placed.glyph, place.vertical), ink, visible, palette, keptBits, target,
              transparent);
    });
}

const uint32_t* PaintGlyphPicture(const FontHandle& font, FontCacheGlyph& glyph, TextColors colors,
                                  MemImgColorType colorType) {
    GlyphPictures& pictures = glyph.pictures;
    if (!pictures.pixels) return nullptr;
    pictures.lastUsed =
        pictures.painted < pictures.count ? pictures.painted++ : (pictures.lastUsed + 1) % pictures.count;
    pictures.colors[pictures.lastUsed] = colors;
    uint32_t* picture = &pictures.pixels[pictures.lastUsed * glyph.width * glyph.height];
    const InkPalette palette = MakeInkPalette(font.Type(), colors, colorType);
    for (int y = 0; y < glyph.height; ++y) {
        const uint8_t* row = CellOf(font, glyph) + y * font.cache.cell;
        std::transform(row, row + glyph.width, picture + y * glyph.width,
                       [&](uint8_t value) { return palette[value]; });
    }
    return picture;
}

}  // namespace qz
