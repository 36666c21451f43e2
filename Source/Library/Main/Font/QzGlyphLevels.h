#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "QzTypes.h"

// From the picture of a glyph, as its source draws it, to levels of coverage, and from them to an edge.
namespace qz {

enum class GlyphBitmapType {
    Bits,     // the highest bit of a byte first
    Bits4x4,  // the same, 4, 8 or 16 times as large as the glyph
    Bits8x8,
    Bits16x16,
    Nibbles,   // levels up to 15, the high nibble first
    InkBytes,  // 0, or any other value for ink
    Levels16,  // a byte a pixel, with levels up to 16, 64 or 255
    Levels64,
    Levels255,
};

// All measures are pixels of the bitmap.
struct GlyphBitmap {
    GlyphBitmapType type = GlyphBitmapType::Bits;
    const uint8_t* pixels = nullptr;  // null for a character that only moves the pen
    int width = 0, height = 0;
    size_t pitch = 0;
    int x = 0, y = 0;  // of its top left, from the pen and the top of the line
    int advance = 0;
};
int SupersamplingOf(GlyphBitmapType type);
size_t RowBytesOf(const GlyphBitmap& bitmap);

// A rectangle of levels from 0 to `full`, which is 1, 16, 64 or 255.
struct GlyphLevels {
    uint8_t* pixels;
    int width, height;
    ptrdiff_t pitch;
    int full;

    uint8_t* Row(int y) const { return pixels + y * pitch; }
};

// Fills `levels` from the top left of the bitmap, which is read as if it began `rowsAbove` rows higher. What doesn't
// fit is left out.
void ReadGlyphLevels(const GlyphBitmap& bitmap, int rowsAbove, const GlyphLevels& levels);

// Where the edges of several pixels meet, the largest level wins, or they add up as layers of paint do.
enum class EdgeMeeting { Largest, Union };

// Stamps the brush for every pixel of the body. `edge` is larger than the body by the brush's side less one.
void GrowGlyphEdge(const GlyphLevels& body, std::span<const uint8_t> brush, EdgeMeeting meeting,
                   const GlyphLevels& edge);

}  // namespace qz
