#pragma once

#include "QzMemImg.h"
#include "QzTextLayout.h"

// Drawing glyphs on the draw target, from a texture or from memory. The colours already include the brightness of the
// draw state.
namespace qz {

inline constexpr uint32_t fullBrightness = 0xFFFFFF;

// Only glyphs that are drawn as graphs obey it.
enum class TextDrawPart { EdgeAndBody, Body, Edge };
extern TextDrawPart textDrawPart;  // a setting that the library only reads

// Draws the glyphs that are cached in a texture, and image glyphs.
void DrawGlyphGraphs(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors);

// Draws the glyphs that are cached in memory, with the software renderer.
void DrawGlyphsInSoftware(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors);

// Writes the glyphs of unscaled text into an image, without any blending. Smooth types need an image with alpha. Unless
// `transparent`, what has no ink within a glyph becomes 0.
void WriteTextToImage(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors,
                      const MemImg& target, RECT clip, bool transparent);

// A glyph in these colours, as pixels of a software image with alpha, row after row. Null when the glyph has no copy in
// these colours.
inline const uint32_t* FindGlyphPicture(FontCacheGlyph& glyph, TextColors colors) {
    GlyphPictures& pictures = glyph.pictures;
    for (uint8_t i = 0; i < pictures.painted; ++i) {
        if (pictures.colors[i] != colors) continue;
        pictures.lastUsed = i;
        return &pictures.pixels[i * glyph.width * glyph.height];
    }
    return nullptr;
}

// Makes such a picture, in place of the least recently used one. Null without memory for it.
const uint32_t* PaintGlyphPicture(const FontHandle& font, FontCacheGlyph& glyph, TextColors colors,
                                  MemImgColorType colorType);

}  // namespace qz
