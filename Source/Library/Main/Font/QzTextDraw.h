#pragma once

#include "QzMemImg.h"
#include "QzTextLayout.h"

// The two ways of glyphs to the draw target. The colours hold the brightness of the draw state already.
namespace qz {

inline constexpr uint32_t fullBrightness = 0xFFFFFF;

// Only glyphs that are drawn as graphs obey it.
enum class TextDrawPart { EdgeAndBody, Body, Edge };
extern TextDrawPart textDrawPart;

// The glyphs that lie in a texture, and image glyphs.
void DrawGlyphGraphs(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors);

// The glyphs that lie in memory, by the software renderer.
void DrawGlyphsInSoftware(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors);

// Writes those of unscaled text into an image as they are, without any blending. Smooth types need one with alpha.
// Unless `transparent`, what has no ink within a glyph becomes 0.
void WriteTextToImage(FontHandle& font, TextCharacters text, const TextPlacement& place, TextColors colors,
                      const MemImg& target, RECT clip, bool transparent);

// A glyph in these colours, as pixels of a software image with alpha, row after row. Null without memory for it.
const uint32_t* PaintGlyphPicture(const FontHandle& font, FontCacheGlyph& glyph, TextColors colors,
                                  MemImgColorType colorType);

}  // namespace qz
