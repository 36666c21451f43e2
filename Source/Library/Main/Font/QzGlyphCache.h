#pragma once

#include "QzFontHandle.h"
#include "QzGlyphLevels.h"

// Every character is rendered once, into a cell of its font's cache, and drawn from there. Functions that return an int
// return 0, or -1 on failure.
namespace qz {

inline constexpr char32_t indexedCodes = 0x10000;
inline bool IsIndexed(TextCharacter character) { return character.code < indexedCodes && character.variant == 0; }

// In a texture a glyph has an empty border, so that filtering takes nothing from its neighbours.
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
// Enlarges and empties a cache that may still grow, if `count` more glyphs would evict others.
void MakeRoomForGlyphs(FontHandle& font, size_t count);

// Filling a cache. Cells are reused in turn, whatever they hold, so a glyph is valid only until the next one is added.

void CacheStringGlyphs(FontHandle& font, TextCharacters text);  // those that are missing, as far as there are cells
FontCacheGlyph* AddGlyphsToFontCache(FontHandle& font, TextCharacters characters);  // gives the last glyph, or null
// -1 when the bitmap has levels that the cache can't hold; the glyph then has its metrics, but no look-up finds it.
int ConvertGlyphToCacheCell(FontHandle& font, FontCacheGlyph& glyph, TextCharacter character,
                            const GlyphBitmap& bitmap);
// Writes only the glyph's pixels into its cell. The glyph's size must be set.
int WriteGlyphCell(FontHandle& font, const FontCacheGlyph& glyph, const GlyphBitmap& bitmap, int rowsAbove);
void FlushGlyphCacheTexture(FontHandle& font);

// Finding glyphs.

struct FoundGlyph {
    FontCacheGlyph* glyph;  // null when no font has the character
    FontHandle* font;       // the one that was asked, or the substitute that has it
    POINT offset = {};      // of the substitute
};

FontCacheGlyph* SearchGlyphLists(FontHandle& font, TextCharacter character, bool useImageGlyphs);

// The cached glyph; null when it would have to be rendered first.
inline FontCacheGlyph* FindCachedGlyph(FontHandle& font, TextCharacter character, bool useImageGlyphs = true) {
    if (!font.imageGlyphs.empty() || !IsIndexed(character)) [[unlikely]] {
        if (FontCacheGlyph* glyph = SearchGlyphLists(font, character, useImageGlyphs)) return glyph;
        if (!IsIndexed(character)) return nullptr;
    }
    const size_t number = font.cache.codeIndex[character.code];
    return number != 0 ? &font.cache.slots[number - 1] : nullptr;
}

// Finds a glyph, rendering it if needed. For a character that the font lacks it asks the substitutes.
FoundGlyph FindGlyphEntry(FontHandle& font, TextCharacter character, bool useImageGlyphs = true,
                          bool logMissing = false);

// The same for a caller that needs only the advance: a font that grows renders nothing for it.
FoundGlyph FindGlyphToMeasure(FontHandle& font, TextCharacter character);

}  // namespace qz
