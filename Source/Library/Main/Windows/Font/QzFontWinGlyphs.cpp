#include <algorithm>

#include "QzChar.h"
#include "QzFontWin.h"
#include "QzLog.h"

// The system's pictures of single glyphs.
namespace qz {

namespace {

// A character and its variation selector in UTF-16.
struct GlyphText {
    explicit GlyphText(TextCharacter character) {
        for (const char32_t code : {character.code, character.variant}) {
            if (code != 0) length += WriteCharCode(charCode::wide, code, units + length) / sizeof(char16_t);
        }
    }

    char16_t units[4] = {};
    int length = 0;
};

struct OutlineFormat {
    win::UINT request;
    GlyphBitmapType type;
};

OutlineFormat ChooseFormat(const FontHandle& font) {
    switch (SupersamplingOf(font.Type())) {
        case 4:
            return {win::GGO_BITMAP, GlyphBitmapType::Bits4x4};
        case 8:
            return {win::GGO_BITMAP, GlyphBitmapType::Bits8x8};
        case 16:
            return {win::GGO_BITMAP, GlyphBitmapType::Bits16x16};
    }
    if (!IsSmooth(font.Type())) return {win::GGO_BITMAP, GlyphBitmapType::Bits};
    if (font.cache.colorBits == 32) return {win::GGO_GRAY8_BITMAP, GlyphBitmapType::Levels64};
    return {win::GGO_GRAY4_BITMAP, GlyphBitmapType::Levels16};
}

bool IsBlank(TextCharacter character) { return character.code == U' ' || character.code == U'\u3000'; }

bool Lacks(const FontWinState& state, char32_t code) {
    return !state.ranges.empty() && std::ranges::none_of(state.ranges, [&](const win::WCRANGE& range) {
        return code >= range.wcLow && code - range.wcLow < range.cGlyphs;
    });
}

// The index of the glyph for a character with a variation selector, or -1.
int ShapeVariant(win::HDC context, const GlyphText& text) {
    if (!WinApi().ScriptItemize || !WinApi().ScriptShape) {
        return AddErrorLogTextUtf16(u"Win32API ScriptShape 又は Win32 ScriptItemize が使用できませんでした\n");
    }
    constexpr int mostItems = 2, mostGlyphs = 22;
    win::SCRIPT_ITEM items[mostItems + 1];
    win::UINT glyphs[mostGlyphs];
    win::WORD attributes[mostGlyphs], clusters[std::size(text.units)];
    void* cache = nullptr;
    int count = 0;
    WinApi().ScriptItemize(text.units, text.length, mostItems, nullptr, nullptr, items, &count);
    if (WinApi().ScriptShape(context, &cache, text.units, text.length, mostGlyphs, &items[0].a, glyphs, clusters,
                             attributes, &count) < 0) {
        return AddErrorLogTextUtf16(u"Win32API ScriptShape による異体字のグリフインデックスの取得に失敗しました\n");
    }
    return static_cast<int>(glyphs[0]);
}

// The index of the glyph for a character beyond U+FFFF, or -1.
int PlaceCharacter(win::HDC context, const GlyphText& text) {
    win::UINT glyphs[2];
    win::GCP_RESULTSW results{.lpGlyphs = glyphs, .nGlyphs = std::size(glyphs)};
    if (WinGetCharacterPlacement(context, text.units, text.length, 0, &results, win::GCP_GLYPHSHAPE) == 0) {
        return AddErrorLogTextUtf16(u"Win32API GetCharacterPlacement が失敗しました\n");
    }
    return static_cast<int>(glyphs[0]);
}

GlyphBitmap DrawOnBitmap(const FontHandle& font, TextCharacter character) {
    const FontWinState& state = *font.platform;
    const GlyphText text(character);
    win::SIZE extent;
    WinGetTextExtentPoint32(state.batch->Get(), text.units, text.length, &extent);
    WinTextOut(state.batch->Get(), 0, 0, text.units, text.length);
    return {.type = GlyphBitmapType::InkBytes,
            .pixels = static_cast<const uint8_t*>(state.bitmapPixels),
            .width = std::min(extent.cx, font.cache.cell),
            .height = std::min(extent.cy, font.cache.cell),
            .pitch = static_cast<size_t>(state.bitmapPitch),
            .advance = extent.cx};
}

// `glyph` is a character, or an index when the format says so.
std::optional<GlyphBitmap> ReadOutline(FontWinState& state, win::UINT glyph, OutlineFormat format, bool blank) {
    const win::MAT2 identity;
    win::GLYPHMETRICS metrics;
    const auto fetch = [&](win::DWORD size, void* buffer) {
        const win::DWORD bytes =
            WinGetGlyphOutline(state.batch->Get(), glyph, format.request, &metrics, size, buffer, &identity);
        if (bytes == win::GDI_ERROR) AddLogTextUtf16(u"Win32API GetGlyphOutline が失敗しました\n");
        return bytes;
    };
    const win::DWORD size = fetch(0, nullptr);
    if (size == win::GDI_ERROR) return std::nullopt;
    GlyphBitmap bitmap{.type = format.type, .advance = metrics.gmCellIncX};
    if (blank || size == 0) return bitmap;

    state.glyphBuffer.resize(size);
    if (fetch(size, state.glyphBuffer.data()) == win::GDI_ERROR) return std::nullopt;
    bitmap.pixels = state.glyphBuffer.data();
    bitmap.width = static_cast<int>(metrics.gmBlackBoxX);
    bitmap.pitch = (RowBytesOf(bitmap) + 3) & ~size_t{3};
    bitmap.height = static_cast<int>(size / bitmap.pitch);
    bitmap.x = metrics.gmptGlyphOrigin.x;
    bitmap.y = state.batch->Metrics().tmAscent - metrics.gmptGlyphOrigin.y;
    return bitmap;
}

}  // namespace

int BeginPlatformGlyphRender(FontHandle& font) {
    FontWinState& state = *font.platform;
    if (!state.batch.emplace(state.font)) {
        state.batch.reset();
        return AddErrorLogTextUtf16(u"テキストキャッシュサーフェスのデバイスコンテキストの取得に失敗しました");
    }
    if (state.isBitmapFont) state.batch->DrawOn(state.bitmap);
    return 0;
}

std::optional<GlyphBitmap> RenderPlatformGlyph(FontHandle& font, TextCharacter character, GlyphNeed need) {
    FontWinState& state = *font.platform;
    if (!IsBlank(character) && !font.substitutes.empty() && Lacks(state, character.code)) return std::nullopt;
    if (state.isBitmapFont) return DrawOnBitmap(font, character);

    OutlineFormat format = ChooseFormat(font);
    const GlyphText text(character);
    const bool blank = need == GlyphNeed::Advance || IsBlank(character);
    if (text.length == 1) return ReadOutline(state, character.code, format, blank);
    const int index = (character.variant ? ShapeVariant : PlaceCharacter)(state.batch->Get(), text);
    if (index < 0) return std::nullopt;
    format.request |= win::GGO_GLYPH_INDEX;
    return ReadOutline(state, index, format, blank);
}

void EndPlatformGlyphRender(FontHandle& font) { font.platform->batch.reset(); }

}  // namespace qz
