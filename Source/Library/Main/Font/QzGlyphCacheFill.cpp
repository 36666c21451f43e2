#include <algorithm>
#include <bit>
#include <utility>

#include "QzFontImage.h"
#include "QzFontPlatform.h"
#include "QzGlyphCache.h"
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzLog.h"
#include "QzRect.h"

// Which cell a glyph takes, and how it is found there.
namespace qz {

namespace {

constexpr size_t longestFarList = 1024, mostMeasuredGlyphs = 1 << 14;

void Unregister(FontGlyphCache& cache, FontCacheGlyph& glyph) {
    if (!std::exchange(glyph.inUse, false)) return;
    if (IsIndexed(glyph.character)) {
        cache.codeIndex[glyph.character.code] = 0;
    } else {
        std::erase(cache.farList, &glyph);
    }
}

void Register(FontGlyphCache& cache, FontCacheGlyph& glyph) {
    glyph.inUse = true;
    if (IsIndexed(glyph.character)) {
        cache.codeIndex[glyph.character.code] = static_cast<uint16_t>(&glyph - cache.slots.data() + 1);
        return;
    }
    if (cache.farList.size() == longestFarList) Unregister(cache, *cache.farList.front());
    cache.farList.push_back(&glyph);
}

// Gives the glyph its measures in pixels of the screen, cut to its cell. The result is how far below the top of its
// first row of squares the bitmap begins.
int MeasureGlyph(const FontHandle& font, const GlyphBitmap& bitmap, FontCacheGlyph& glyph) {
    const int side = SupersamplingOf(bitmap.type), shift = std::countr_zero(static_cast<unsigned>(side));
    const int edges = 2 * font.Edge();
    const int room = font.cache.cell - edges - (font.cache.inTexture ? 2 * textureRing : 0);
    glyph.advance = ((bitmap.advance + side / 4) >> shift) + edges;
    glyph.x = glyph.y = glyph.width = glyph.height = 0;
    if (!bitmap.pixels || bitmap.width < 1 || bitmap.height < 1 || room < 1) return 0;

    const int rowsAbove = bitmap.y & (side - 1);
    glyph.x = (bitmap.x + side / 4) >> shift;
    glyph.y = bitmap.y >> shift;
    glyph.width = std::min((bitmap.width + side - 1) >> shift, room) + edges;
    glyph.height = std::min((bitmap.height + rowsAbove + side - 1) >> shift, room) + edges;
    return rowsAbove;
}

FoundGlyph FindInSubstitutes(FontHandle& font, TextCharacter character, bool useImageGlyphs) {
    for (size_t i = 0; i < font.substitutes.size();) {
        const auto [handle, offset] = font.substitutes[i];
        FontHandle* substitute = GetFontHandleRecord(handle);
        if (!substitute) {
            RemoveSubstituteFont(font.handle, handle);
            continue;
        }
        const FoundGlyph found = FindGlyphEntry(*substitute, character, useImageGlyphs);
        if (found.glyph) return {found.glyph, found.font, {found.offset.x + offset.x, found.offset.y + offset.y}};
        ++i;
    }
    return {nullptr, &font};
}

}  // namespace

int ConvertGlyphToCacheCell(FontHandle& font, FontCacheGlyph& glyph, TextCharacter character,
                            const GlyphBitmap& bitmap) {
    FontGlyphCache& cache = font.cache;
    Unregister(cache, glyph);
    glyph.character = character;
    glyph.pictures = {};
    const int rowsAbove = MeasureGlyph(font, bitmap, glyph);
    if (glyph.width > 0) {
        if (WriteGlyphCell(font, glyph, bitmap, rowsAbove) < 0) return -1;
        if (cache.inTexture) {
            const auto [x, y] = glyph.cell;
            cache.changed = UniteRects(cache.changed, {x, y, x + cache.cell, y + cache.cell});
        } else {
            glyph.pictures.pixels = AllocLibBuffer<uint32_t>(GlyphPictures::count * glyph.width * glyph.height);
        }
    }
    Register(cache, glyph);
    return 0;
}

void FlushGlyphCacheTexture(FontHandle& font) {
    FontGlyphCache& cache = font.cache;
    const RECT changed = std::exchange(cache.changed, {});
    if (IsEmptyRect(changed)) return;
    backEnd->FlushDrawBatch();  // draws that still wait mean what the cells held before
    for (int half = 0; half < cache.image.width; half += cache.width) {
        const RECT area{changed.left + half, changed.top, changed.right + half, changed.bottom};
        TransferBaseImageToGraph(area, area.left, area.top, cache.graph, cache.image, nullptr,
                                 newGraphSettings.colorKeyTransparency);
    }
}

FontCacheGlyph* AddGlyphsToFontCache(FontHandle& font, TextCharacters characters) {
    FontGlyphCache& cache = font.cache;
    if (cache.inTexture && !backEnd->IsDeviceCreated()) return nullptr;
    MakeRoomForGlyphs(font, characters.size());
    if (cache.slots.empty() || (font.platform && BeginPlatformGlyphRender(font) < 0)) return nullptr;
    FontCacheGlyph* glyph = nullptr;
    for (const TextCharacter character : characters) {
        const auto bitmap = font.image ? ReadImageGlyph(*font.image, character) : RenderPlatformGlyph(font, character);
        glyph = bitmap ? &cache.slots[cache.nextSlot] : nullptr;
        if (!glyph) continue;
        ConvertGlyphToCacheCell(font, *glyph, character, *bitmap);
        cache.nextSlot = (cache.nextSlot + 1) % cache.slots.size();
    }
    FlushGlyphCacheTexture(font);
    if (font.platform) EndPlatformGlyphRender(font);
    return glyph;
}

void CacheStringGlyphs(FontHandle& font, TextCharacters text) {
    std::vector<TextCharacter> missing;
    for (const TextCharacter character : text) {
        if (missing.size() == font.cache.slots.size()) break;
        if (character.code == U'\n' || FindCachedGlyph(font, character)) continue;
        if (std::ranges::find(missing, character) == missing.end()) missing.push_back(character);
    }
    if (!missing.empty()) AddGlyphsToFontCache(font, missing);
}

FontCacheGlyph* SearchGlyphLists(FontHandle& font, TextCharacter character, bool useImageGlyphs) {
    const auto image = std::ranges::find(font.imageGlyphs, character, &FontCacheGlyph::character);
    if (useImageGlyphs && image != font.imageGlyphs.end()) return &*image;
    const auto far = std::ranges::find(font.cache.farList, character, &FontCacheGlyph::character);
    return far != font.cache.farList.end() ? *far : nullptr;
}

FoundGlyph FindGlyphEntry(FontHandle& font, TextCharacter character, bool useImageGlyphs, bool logMissing) {
    if (FontCacheGlyph* glyph = FindCachedGlyph(font, character, useImageGlyphs)) return {glyph, &font};
    if (FontCacheGlyph* glyph = AddGlyphsToFontCache(font, {&character, 1})) return {glyph, &font};
    const FoundGlyph found = FindInSubstitutes(font, character, useImageGlyphs);
    if (!found.glyph && logMissing) AddLogTextUtf16(u"テキストキャッシュの追加に失敗しました\n");
    return found;
}

FoundGlyph FindGlyphToMeasure(FontHandle& font, TextCharacter character) {
    if (!Grows(font.cache) || !font.platform) return FindGlyphEntry(font, character);
    auto& measured = font.cache.measured;
    const uint64_t key = uint64_t{character.variant} << 32 | character.code;
    if (const auto known = measured.find(key); known != measured.end()) return {&known->second, &font};

    if (BeginPlatformGlyphRender(font) < 0) return {nullptr, &font};
    const auto bitmap = RenderPlatformGlyph(font, character, GlyphNeed::Advance);
    EndPlatformGlyphRender(font);
    if (!bitmap) return FindGlyphEntry(font, character);
    if (measured.size() == mostMeasuredGlyphs) measured.clear();
    FontCacheGlyph& glyph = measured[key];
    MeasureGlyph(font, *bitmap, glyph);
    return {&glyph, &font};
}

}  // namespace qz
