#include <algorithm>
#include <utility>

#include "failures.h"
#include "font.h"
#include "modules.h"

#include FT_OUTLINE_H

// From characters to glyphs, and from glyphs to pixels.
namespace win {

namespace {

constexpr HRESULT shapingFailed = -1;
constexpr int64_t mostPictureBytes = 1 << 28;

// A glyph is cut off this many em squares from the pen, whatever its file claims.
constexpr int emsAhead = 4, emsElsewhere = 2;

int AdvanceOf(const Font& font, UINT glyph, FT_GlyphSlot slot) {
    if (glyph == Font::emptyGlyph) return 0;
    const FT_Pos pixels = slot ? (slot->advance.x + 32) >> 6 : font.Em() / 2;
    return static_cast<int>(std::clamp<FT_Pos>(pixels, 0, std::min(emsAhead * font.Em(), INT16_MAX)));
}

// The pixels that a glyph touches, with y upward; empty for none.
FT_BBox PixelBoxOf(const Font& font, FT_GlyphSlot slot) {
    if (!slot) return {};
    FT_BBox box;
    if (slot->format == FT_GLYPH_FORMAT_BITMAP) {
        const FT_Pos left = slot->bitmap_left, top = slot->bitmap_top;
        box = {left * 64, (top - slot->bitmap.rows) * 64, (left + slot->bitmap.width) * 64, top * 64};
    } else {
        FT_Outline_Get_CBox(&slot->outline, &box);
    }
    const FT_Pos near = emsElsewhere * font.Em(), far = emsAhead * font.Em();
    return {.xMin = std::clamp(box.xMin >> 6, -near, far),
            .yMin = std::clamp(box.yMin >> 6, -near, near),
            .xMax = std::clamp((box.xMax + 63) >> 6, -near, far),
            .yMax = std::clamp((box.yMax + 63) >> 6, -near, near)};
}

bool HasInk(const FT_Bitmap& bitmap, int x, int y) {
    const uint8_t* row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
    if (bitmap.pixel_mode == FT_PIXEL_MODE_MONO) return row[x / 8] & 0x80 >> x % 8;
    return bitmap.pixel_mode == FT_PIXEL_MODE_GRAY && row[x] >= bitmap.num_grays / 2;
}

void CopyBitmap(FT_GlyphSlot slot, const FT_BBox& box, int pitch, std::span<uint8_t> picture) {
    for (FT_Pos y = 0; y < box.yMax - box.yMin; ++y) {
        for (FT_Pos x = 0; x < box.xMax - box.xMin; ++x) {
            const auto column = static_cast<int>(box.xMin - slot->bitmap_left + x);
            const auto row = static_cast<int>(slot->bitmap_top - box.yMax + y);
            if (HasInk(slot->bitmap, column, row)) picture[y * pitch + x / 8] |= 0x80 >> x % 8;
        }
    }
}

// `highestLevel` is 1 for a picture of bits.
void Rasterize(FT_GlyphSlot slot, const FT_BBox& box, int highestLevel, int pitch, std::span<uint8_t> picture) {
    FT_Bitmap bitmap{.rows = static_cast<unsigned>(box.yMax - box.yMin),
                     .width = static_cast<unsigned>(box.xMax - box.xMin),
                     .pitch = pitch,
                     .buffer = picture.data(),
                     .num_grays = 256,
                     .pixel_mode = static_cast<uint8_t>(highestLevel == 1 ? FT_PIXEL_MODE_MONO : FT_PIXEL_MODE_GRAY)};
    std::ranges::fill(picture, 0);
    if (slot->format == FT_GLYPH_FORMAT_BITMAP) return CopyBitmap(slot, box, pitch, picture);
    FT_Outline_Translate(&slot->outline, -box.xMin * 64, -box.yMin * 64);
    FT_Outline_Get_Bitmap(slot->library, &slot->outline, &bitmap);
    if (highestLevel == 1) return;
    for (uint8_t& level : picture) level = static_cast<uint8_t>((level * highestLevel + 127) / 255);
}

// Sets the pixels of a rectangle for which `chosen`, asked with their place in the rectangle, is true.
template <class Choice>
void Paint(DibSection& target, int64_t left, int64_t top, int width, int height, COLORREF color, Choice chosen) {
    for (int64_t y = std::max<int64_t>(top, 0); y < std::min<int64_t>(top + height, target.height); ++y) {
        for (int64_t x = std::max<int64_t>(left, 0); x < std::min<int64_t>(left + width, target.width); ++x) {
            if (chosen(x - left, y - top)) target.pixels[y * target.pitch + x] = static_cast<uint8_t>(color);
        }
    }
}

// Gives the number of glyphs, or 0 when they don't fit.
int WriteGlyphIndices(HDC context, std::u16string_view text, UINT* indices, size_t room) {
    const std::lock_guard guard(fontLock);
    Font* font = FontOf(context);
    const std::vector<UINT> glyphs = font ? GlyphsOf(*font, text) : std::vector<UINT>();
    if (glyphs.size() > room) return 0;
    std::ranges::copy(glyphs, indices);
    return static_cast<int>(glyphs.size());
}

}  // namespace

DWORD GetGlyphOutlineW(HDC context, UINT character, UINT format, GLYPHMETRICS* metrics, DWORD size, void* buffer,
                       const MAT2*) {
    const UINT kind = format & ~GGO_GLYPH_INDEX;
    const int highestLevel = kind == GGO_BITMAP ? 1 : kind == GGO_GRAY4_BITMAP ? 16 : kind == GGO_GRAY8_BITMAP ? 64 : 0;
    const std::lock_guard guard(fontLock);
    Font* font = FontOf(context);
    if (!font || !font->OwnFace().hasOutlines || highestLevel == 0 || MustFail("GetGlyphOutlineW")) return GDI_ERROR;

    const UINT glyph = format & GGO_GLYPH_INDEX ? character : font->GlyphOf(character);
    const FT_GlyphSlot slot = font->Load(glyph, highestLevel == 1);
    const FT_BBox box = PixelBoxOf(*font, slot);
    const auto width = static_cast<int>(box.xMax - box.xMin), height = static_cast<int>(box.yMax - box.yMin);
    *metrics = {.gmBlackBoxX = static_cast<UINT>(std::max(width, 1)),
                .gmBlackBoxY = static_cast<UINT>(std::max(height, 1)),
                .gmptGlyphOrigin = {static_cast<LONG>(box.xMin), static_cast<LONG>(box.yMax)},
                .gmCellIncX = static_cast<int16_t>(AdvanceOf(*font, glyph, slot))};
    const int pitch = ((highestLevel == 1 ? (width + 7) / 8 : width) + 3) & ~3;
    const int64_t bytes = int64_t{pitch} * height;
    if (bytes > mostPictureBytes || (buffer && bytes > size)) return GDI_ERROR;
    if (buffer && bytes > 0) {
        Rasterize(slot, box, highestLevel, pitch, {static_cast<uint8_t*>(buffer), static_cast<size_t>(bytes)});
    }
    return static_cast<DWORD>(bytes);
}

DWORD GetCharacterPlacementW(HDC context, const char16_t* text, int length, int, GCP_RESULTSW* results, DWORD) {
    if (MustFail("GetCharacterPlacementW")) return 0;
    results->nGlyphs =
        WriteGlyphIndices(context, {text, static_cast<size_t>(length)}, results->lpGlyphs, results->nGlyphs);
    SIZE extent;
    if (results->nGlyphs == 0 || !GetTextExtentPoint32W(context, text, length, &extent)) return 0;
    return static_cast<DWORD>(extent.cy) << 16 | (extent.cx & 0xFFFF);
}

// No script needs a treatment of its own here, so all text is one item.
HRESULT ScriptItemize(const char16_t*, int length, int maximumItems, const void*, const void*, SCRIPT_ITEM* items,
                      int* itemCount) {
    if (maximumItems < 2) return shapingFailed;
    items[0] = {};
    items[1] = {.iCharPos = length};
    *itemCount = 1;
    return 0;
}

HRESULT ScriptShape(HDC context, void**, const char16_t* text, int length, int maximumGlyphs, SCRIPT_ANALYSIS*,
                    UINT* glyphs, WORD*, void*, int* glyphCount) {
    if (MustFail("ScriptShape")) return shapingFailed;
    *glyphCount = WriteGlyphIndices(context, {text, static_cast<size_t>(length)}, glyphs, maximumGlyphs);
    return *glyphCount > 0 ? 0 : shapingFailed;
}

COLORREF SetTextColor(HDC context, COLORREF color) { return std::exchange(context->textColor, color); }
COLORREF SetBkColor(HDC context, COLORREF color) { return std::exchange(context->backgroundColor, color); }
int SetBkMode(HDC context, int mode) {
    return std::exchange(context->fillsBackground, mode == OPAQUE) ? OPAQUE : TRANSPARENT;
}

BOOL GetTextExtentPoint32W(HDC context, const char16_t* text, int length, SIZE* extent) {
    const std::lock_guard guard(fontLock);
    Font* font = FontOf(context);
    if (!font) return false;
    int64_t width = 0;
    for (const UINT glyph : GlyphsOf(*font, {text, static_cast<size_t>(length)})) {
        width += AdvanceOf(*font, glyph, font->Load(glyph, true));
    }
    *extent = {static_cast<LONG>(std::min<int64_t>(width, INT32_MAX)), font->Metrics().tmHeight};
    return true;
}

BOOL TextOutW(HDC context, int x, int y, const char16_t* text, int length) {
    SIZE extent;
    auto* target = context ? dynamic_cast<DibSection*>(context->bitmap) : nullptr;
    if (!target || !GetTextExtentPoint32W(context, text, length, &extent)) return false;
    if (context->fillsBackground) {
        Paint(*target, x, y, extent.cx, extent.cy, context->backgroundColor, [](int, int) { return true; });
    }
    const std::lock_guard guard(fontLock);
    Font& font = *FontOf(context);
    int64_t pen = x;
    for (const UINT glyph : GlyphsOf(font, {text, static_cast<size_t>(length)})) {
        const FT_GlyphSlot slot = font.Load(glyph, true);
        if (slot && FT_Render_Glyph(slot, FT_RENDER_MODE_MONO) == 0) {
            const FT_Bitmap& bitmap = slot->bitmap;
            Paint(*target, pen + slot->bitmap_left, int64_t{y} + font.Metrics().tmAscent - slot->bitmap_top,
                  bitmap.width, bitmap.rows, context->textColor,
                  [&](int column, int row) { return HasInk(bitmap, column, row); });
        }
        pen += AdvanceOf(font, glyph, slot);
    }
    return true;
}

static const Export gdi32[] = {
    {"GetCharacterPlacementW", GetCharacterPlacementW},
    {"GetGlyphOutlineW", GetGlyphOutlineW},
    {"GetTextExtentPoint32W", GetTextExtentPoint32W},
    {"SetBkColor", SetBkColor},
    {"SetBkMode", SetBkMode},
    {"SetTextColor", SetTextColor},
    {"TextOutW", TextOutW},
};
extern const ExportTable glyphExports{"gdi32.dll", gdi32};

static const Export usp10[] = {
    {"ScriptItemize", ScriptItemize},
    {"ScriptShape", ScriptShape},
};
extern const ExportTable scriptExports{"usp10.dll", usp10};

}  // namespace win
