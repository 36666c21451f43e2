#pragma once

#include "QzMemImg.h"
#include "QzTextLayout.h"

// The two ways of glyphs to the draw target. The colours hold the brightness of the draw state already.
namespace qz {

inline constexpr uint32_t fullBrightness = 0xFFFFFF;

// Only glyphs that are drawn as graphs obey it.
enum class TextDrawPart { EdgeAndBody, Body, Edge };
extern TextDrawPart textDrawPart;  // a setting that the library only reads

// The glyphs that lie in a texture, and image glyphs.
void DrawGlyphGraphs(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors);

// The glyphs that lie in memory, by the software renderer.
void DrawGlyphsInSoftware(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors);

// Writes those of unscaled text into an image as they are, without any blending. Smooth types need one with alpha.
// Unless `transparent`, what has no ink within a glyph becomes 0.
void WriteTextToImage(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors,
                      const MemImg& target, RECT clip, bool transparent);

// A glyph in these colours, as pixels of a software image with alpha, row after row. Null when it keeps none in them.
inline const uint32_t* FindGlyphPicture(FontCacheGlyph& glyph, TextColors colors) {
    GlyphPictures& pictures = glyph.pictures;
    for (uint8_t i = 0; i < pictures.painted; ++i) {
        if (pictures.colors[i] != colors) continue;
        pictures.lastUsed = i;
        return &pictures.pixels[i * glyph.width * glyph.height];
    }
    return nullptr;
}

// Makes such a picture, in place of the one that was used the longest ago. Null without memory for it.
const uint32_t* PaintGlyphPicture(const FontHandle& font, FontCacheGlyph& glyph, TextColors colors,
                                  MemImgColorType colorType);

}  // namespace qz
