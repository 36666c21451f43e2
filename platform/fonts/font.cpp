#include "font.h"

#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>

#include "catalog.h"
#include "failures.h"
#include "modules.h"

namespace win {

namespace {

constexpr int largestHeight = 16384, usualHeight = 16;
constexpr int largestHintedEm = 64;  // above it pixels are too fine to matter

int Scale(int value, int to, int from) { return static_cast<int>(std::lround(static_cast<double>(value) * to / from)); }

bool IsVariationSelector(char32_t code) {
    return (code >= 0xFE00 && code <= 0xFE0F) || (code >= 0xE0100 && code <= 0xE01EF);
}

char32_t TakeCharacter(std::u16string_view& text) {
    const bool pair = text.size() > 1 && (text[0] & 0xFC00) == 0xD800 && (text[1] & 0xFC00) == 0xDC00;
    const char32_t code = pair ? 0x10000 + ((text[0] & 0x3FF) << 10 | (text[1] & 0x3FF)) : text[0];
    text.remove_prefix(pair ? 2 : 1);
    return code;
}

}  // namespace

Font::Font(const LOGFONTW& asked, std::shared_ptr<Face> face) : asked_(asked), face_(std::move(face)) {
    const int wanted = asked.lfHeight == 0 ? usualHeight : asked.lfHeight;
    em_ = std::abs(wanted);
    if (!face_->hasOutlines) SetSize(*face_);
    measures_ = face_->Measures();
    const int line = measures_.ascent + measures_.descent;
    if (!face_->hasOutlines) {
        em_ = measures_.em;
    } else if (wanted > 0) {
        em_ = std::max(Scale(wanted, measures_.em, line), 1);
    }
    metrics_.tmHeight = face_->hasOutlines && wanted > 0 ? wanted : ToPixels(line);
    metrics_.tmAscent = Scale(metrics_.tmHeight, measures_.ascent, line);
    metrics_.tmDescent = metrics_.tmHeight - metrics_.tmAscent;
    metrics_.tmInternalLeading = std::max(metrics_.tmHeight - em_, 0);
    metrics_.tmExternalLeading = ToPixels(measures_.lineGap);
    // A borrowed glyph may be as wide as the em square.
    metrics_.tmMaxCharWidth = ToPixels(std::max(measures_.widest, measures_.em));
}

int Font::ToPixels(int faceUnits) const { return Scale(faceUnits, em_, measures_.em); }

// A face without outlines takes the nearest size that it has.
bool Font::SetSize(Face& face) const {
    const FT_Face open = face.Open();
    if (face.hasOutlines) return open->size->metrics.y_ppem == em_ || FT_Set_Pixel_Sizes(open, 0, em_) == 0;
    const std::span sizes(open->available_sizes, open->num_fixed_sizes);
    const auto nearest = std::ranges::min_element(
        sizes, {}, [&](const FT_Bitmap_Size& size) { return std::abs((size.y_ppem >> 6) - em_); });
    return FT_Select_Size(open, static_cast<int>(nearest - sizes.begin())) == 0;
}

UINT Font::GlyphOf(char32_t character, char32_t variationSelector) {
    const auto glyphIn = [&](Face& face) {
        const FT_UInt variant =
            variationSelector ? FT_Face_GetCharVariantIndex(face.Open(), character, variationSelector) : 0;
        return variant != 0 ? variant : face.GlyphOf(character);
    };
    if (IsVariationSelector(character)) return emptyGlyph;
    if (const FT_UInt own = glyphIn(*face_)) return own;
    if (character < U' ') return GlyphOf(U' ');  // a tab is no missing letter
    const auto other = FindFaceWith(character, Style());
    if (!other) return 0;
    const BorrowedGlyph glyph{other, glyphIn(*other)};
    const size_t place = std::ranges::find(borrowed_, glyph) - borrowed_.begin();
    const size_t index = face_->Open()->num_glyphs + place;
    if (index >= emptyGlyph) return 0;
    if (place == borrowed_.size()) borrowed_.push_back(glyph);
    return static_cast<UINT>(index);
}

FT_GlyphSlot Font::Load(UINT glyph, bool forOneBit) {
    if (glyph == emptyGlyph) return nullptr;
    Face* face = face_.get();
    if (const size_t place = glyph - static_cast<size_t>(face->Open()->num_glyphs); place < borrowed_.size()) {
        face = borrowed_[place].face.get();
        glyph = borrowed_[place].glyph;
    }
    if (!SetSize(*face)) return nullptr;
    const FT_Face open = face->Open();
    if (!face->hasOutlines) return FT_Load_Glyph(open, glyph, FT_LOAD_DEFAULT) == 0 ? open->glyph : nullptr;

    // Games that draw without smoothing choose faces for their bitmaps. Those can't be made bold or slanted here.
    const bool takesBitmap = forOneBit && FT_HAS_FIXED_SIZES(open) && !Imitates(face->style);
    if (takesBitmap && FT_Load_Glyph(open, glyph, FT_LOAD_SBITS_ONLY) == 0 &&
        open->glyph->format == FT_GLYPH_FORMAT_BITMAP && open->glyph->bitmap.pixel_mode == FT_PIXEL_MODE_MONO) {
        return open->glyph;
    }

    // Faces that imitate pixels have no hints and must not be given any.
    const FT_Int32 hinted =
        FT_LOAD_NO_BITMAP | (forOneBit ? FT_LOAD_TARGET_MONO | FT_LOAD_NO_AUTOHINT : FT_LOAD_TARGET_LIGHT);
    const bool loaded = (em_ <= largestHintedEm && FT_Load_Glyph(open, glyph, hinted) == 0) ||
                        FT_Load_Glyph(open, glyph, FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING) == 0;
    if (!loaded || open->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return nullptr;
    ImitateStyle(open->glyph, face->style);
    return open->glyph;
}

bool Font::Imitates(const FaceStyle& real) const {
    return (Style().IsBold() && !real.IsBold()) || (Style().italic && !real.italic);
}

// For families without a bold or an italic face.
void Font::ImitateStyle(FT_GlyphSlot slot, const FaceStyle& real) const {
    constexpr int pixel = 64, emsPerThickening = 24;
    constexpr FT_Matrix slant{0x10000, 0x10000 / 4, 0, 0x10000};
    if (Style().IsBold() && !real.IsBold()) {
        const FT_Pos thickening = std::max(em_ / emsPerThickening, 1) * pixel;
        FT_Outline_EmboldenXY(&slot->outline, thickening, 0);
        if (slot->advance.x > 0) slot->advance.x += thickening;
    }
    if (Style().italic && !real.italic) FT_Outline_Transform(&slot->outline, &slant);
}

std::vector<UINT> GlyphsOf(Font& font, std::u16string_view text) {
    std::vector<UINT> glyphs;
    while (!text.empty()) {
        const char32_t character = TakeCharacter(text);
        std::u16string_view rest = text;
        const char32_t next = rest.empty() ? 0 : TakeCharacter(rest);
        if (IsVariationSelector(next)) text = rest;
        glyphs.push_back(font.GlyphOf(character, IsVariationSelector(next) ? next : 0));
    }
    return glyphs;
}

HFONT CreateFontW(int height, int, int, int, int weight, DWORD italic, DWORD, DWORD, DWORD charSet, DWORD, DWORD,
                  DWORD quality, DWORD pitchAndFamily, const char16_t* name) {
    if (MustFail("CreateFontW") || height > largestHeight || height < -largestHeight) return nullptr;
    LOGFONTW asked{.lfHeight = height,
                   .lfWeight = weight,
                   .lfItalic = italic != 0,
                   .lfCharSet = static_cast<BYTE>(charSet),
                   .lfQuality = static_cast<BYTE>(quality),
                   .lfPitchAndFamily = static_cast<BYTE>(pitchAndFamily)};
    if (name) std::u16string_view(name).copy(asked.lfFaceName, LF_FACESIZE - 1);
    const std::lock_guard guard(fontLock);
    auto face = ChooseFace(asked.lfFaceName, asked.lfCharSet, {weight, italic != 0});
    return face ? new Font(asked, std::move(face)) : nullptr;
}

BOOL GetTextMetricsW(HDC context, TEXTMETRICW* metrics) {
    const Font* font = FontOf(context);
    if (font) *metrics = font->Metrics();
    return font != nullptr;
}

DWORD GetFontUnicodeRanges(HDC context, GLYPHSET* set) {
    const std::lock_guard guard(fontLock);
    const Font* font = FontOf(context);
    if (!font) return 0;
    const std::vector<WCRANGE>& ranges = font->OwnFace().Ranges();
    const auto size = static_cast<DWORD>(sizeof(GLYPHSET) + ranges.size() * sizeof(WCRANGE));
    if (!set) return size;
    *set = {.cbThis = size, .cRanges = static_cast<DWORD>(ranges.size())};
    for (const WCRANGE& range : ranges) set->cGlyphsSupported += range.cGlyphs;
    std::ranges::copy(ranges, reinterpret_cast<WCRANGE*>(set + 1));
    return size;
}

DWORD GetKerningPairsW(HDC context, DWORD count, KERNINGPAIR* pairs) {
    const std::lock_guard guard(fontLock);
    const Font* font = FontOf(context);
    if (!font || !font->OwnFace().hasOutlines) return 0;
    const std::vector<KERNINGPAIR>& all = font->OwnFace().KerningPairs();
    if (!pairs) return static_cast<DWORD>(all.size());
    count = std::min(count, static_cast<DWORD>(all.size()));
    for (DWORD i = 0; i < count; ++i) pairs[i] = {all[i].wFirst, all[i].wSecond, font->ToPixels(all[i].iKernAmount)};
    return count;
}

static const Export gdi32[] = {
    {"CreateFontW", CreateFontW},
    {"GetFontUnicodeRanges", GetFontUnicodeRanges},
    {"GetKerningPairsW", GetKerningPairsW},
    {"GetTextMetricsW", GetTextMetricsW},
};
extern const ExportTable fontExports{"gdi32.dll", gdi32};

}  // namespace win
