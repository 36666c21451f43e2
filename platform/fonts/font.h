#pragma once

#include "face.h"
#include "gdi_objects.h"

// What CreateFontW makes: a face at a size. The caller holds `fontLock`.
namespace win {

class Font : public GdiObject {
public:
    Font(const LOGFONTW& asked, std::shared_ptr<Face> face);

    HGDIOBJ* PlaceIn(DeviceContext& context) override { return &context.font; }
    int Describe(int size, void* out) const override { return CopyDescription(asked_, size, out); }

    Face& OwnFace() const { return *face_; }
    const TEXTMETRICW& Metrics() const { return metrics_; }
    int Em() const { return em_; }  // in pixels
    int ToPixels(int faceUnits) const;

    static constexpr UINT emptyGlyph = 0x7FFFFFFF;  // shows nothing and takes no room

    // Glyphs borrowed from other faces get the indices after the face's own. 0 is the glyph for a missing character.
    UINT GlyphOf(char32_t character, char32_t variationSelector = 0);

    // Loads a glyph at the font's size and in its style, valid until the next is loaded; null for the empty glyph, and
    // when the file is damaged there. `forOneBit`: the face's own bitmap of that size, or else the outline hinted for
    // monochrome.
    FT_GlyphSlot Load(UINT glyph, bool forOneBit);

private:
    struct BorrowedGlyph {
        std::shared_ptr<Face> face;
        FT_UInt glyph;
        bool operator==(const BorrowedGlyph&) const = default;
    };

    FaceStyle Style() const { return {asked_.lfWeight, asked_.lfItalic != 0}; }
    bool SetSize(Face& face) const;
    bool Imitates(const FaceStyle& real) const;
    void ImitateStyle(FT_GlyphSlot slot, const FaceStyle& real) const;

    LOGFONTW asked_;
    std::shared_ptr<Face> face_;
    FaceMeasures measures_;
    TEXTMETRICW metrics_;
    int em_ = 1;
    std::vector<BorrowedGlyph> borrowed_;
};

// The font that is selected in the context, or null.
inline Font* FontOf(HDC context) { return context ? dynamic_cast<Font*>(context->font) : nullptr; }

// The glyphs of UTF-16 text, one for each character with its variation selector.
std::vector<UINT> GlyphsOf(Font& font, std::u16string_view text);

}  // namespace win
