#pragma once

#include "QzFontHandle.h"
#include "QzGlyphLevels.h"

// Every character is rendered once, into a cell of its font's cache, and drawn from there. Functions that return an int
// return 0, or -1 on failure.
namespace qz {

inline constexpr char32_t indexedCodes = 0x10000;
inline bool IsIndexed(TextCharacter character) { return character.code < indexedCodes && character.variant == 0; }

// In a texture a glyph stands inside an empty ring, so that filtering takes nothing from its neighbours.
inline constexpr int textureRing = 1;

// A pixel of a memory cache. Without smoothing it is 0 or one of these. With smoothing its low nibble is the level of
// the body and its high one that of the edge.
inline constexpr uint8_t bodyInk = 1, edgeInk = 2;

// Making a cache. The font has its description and measures.

int SetupFontGlyphCache(const FontCreateParams& params, FontHandle& font);
int CreateFontCacheGraph(FontHandle& font);  // only when it was lost; the cache is empty then
void DeleteFontCacheGraph(FontGlyphCache& cache);
void ResetFontGlyphCache(FontGlyphCache& cache);

inline bool Grows(const FontGlyphCache& cache) { return cache.params.largestGlyphCount > 0; }
// Where so many more glyphs would push others out of a cache that may still grow, makes it larger, and empty.
void MakeRoomForGlyphs(FontHandle& font, size_t count);

// Filling it. Cells are taken in turn, whatever they hold, so a glyph is good until the next one is added.

void CacheStringGlyphs(FontHandle& font, TextCharacters text);  // those that are missing, as far as there are cells
FontCacheGlyph* AddGlyphsToFontCache(FontHandle& font, TextCharacters characters);  // the last one's; null if it failed
// -1 when the bitmap has levels that the cache can't hold; the glyph has its measures then, but can't be found.
int ConvertGlyphToCacheCell(FontHandle& font, FontCacheGlyph& glyph, TextCharacter character,
                            const GlyphBitmap& bitmap);
// Its pixels alone, from the top left of the bitmap's squares. The glyph has its size.
int WriteGlyphCell(FontHandle& font, const FontCacheGlyph& glyph, const GlyphBitmap& bitmap, int rowsAbove);
void FlushGlyphCacheTexture(FontHandle& font);

// Finding glyphs.

struct FoundGlyph {
    FontCacheGlyph* glyph;  // null when no font has the character
    FontHandle* font;       // the one that was asked, or the substitute that has it
    POINT offset = {};      // of the substitute
};

FontCacheGlyph* SearchGlyphLists(FontHandle& font, TextCharacter character, bool useImageGlyphs);

// Null for what would have to be rendered.
inline FontCacheGlyph* FindCachedGlyph(FontHandle& font, TextCharacter character, bool useImageGlyphs = true) {
    if (!font.imageGlyphs.empty() || !IsIndexed(character)) [[unlikely]] {
        if (FontCacheGlyph* glyph = SearchGlyphLists(font, character, useImageGlyphs)) return glyph;
        if (!IsIndexed(character)) return nullptr;
    }
    const size_t number = font.cache.codeIndex[character.code];
    return number != 0 ? &font.cache.slots[number - 1] : nullptr;
}

// Renders it when it has to, and then asks the substitutes.
FoundGlyph FindGlyphEntry(FontHandle& font, TextCharacter character, bool useImageGlyphs = true,
                          bool logMissing = false);

// The same for who needs only the advance: a font that grows renders nothing for it.
FoundGlyph FindGlyphToMeasure(FontHandle& font, TextCharacter character);

}  // namespace qz
