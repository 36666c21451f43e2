#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "QzFontPlatform.h"
#include "QzGlyphCache.h"

// The layout of a text's characters, shared by all drawing and measuring.
namespace qz {

// The characters of text in any char code, up to the terminator or to `length` units. They are valid until the next
// call.
TextCharacters DecodeText(const void* text, int length, int code);

struct TextPlacement {
    double x = 0, y = 0;
    bool wholePixels = true;  // the position was given in integers
    bool vertical = false;
    bool scaled = false;
    double scaleX = 1, scaleY = 1;
    bool rotated = false;
    double centerX = 0, centerY = 0;  // in the unscaled text
    double angle = 0;

    double ScaleAlong() const { return vertical ? scaleY : scaleX; }
    double ScaleAcross() const { return vertical ? scaleX : scaleY; }
};

// Truncates toward zero, and clamps so that a sum of a few results can't overflow.
inline int WholePixels(double value) {
    constexpr double farthest = 1 << 28;
    if (std::abs(value) <= farthest) [[likely]] {
        return static_cast<int>(value);
    }
    return static_cast<int>(value < 0 ? -farthest : farthest);
}

struct PointD {
    double x, y;
};

// A character as the layout has placed it. Distances are scaled.
struct PlacedCharacter : FoundGlyph {
    TextCharacter character;
    double pen;      // along the line
    double line;     // from the first line to its own
    double advance;  // without kerning

    bool HasInk() const { return glyph && glyph->width > 0 && character.code != U' ' && character.code != U'\u3000'; }

    // The position of the text, as the font that has the glyph sees it.
    PointD Base(const TextPlacement& place) const {
        const double across = offset.y * place.scaleY, along = offset.x * place.scaleX;
        const double shift = font->baseLineShift / 2 * place.scaleY;
        const auto step = [&](double distance) { return place.wholePixels ? WholePixels(distance) : distance; };
        return place.vertical ? PointD{place.x + step(across) - step(shift), place.y + step(along)}
                              : PointD{place.x + step(along), place.y + step(across) - step(shift)};
    }
};

struct TextExtent {
    double length = 0;   // of the longest line
    double breadth = 0;  // of all lines together
    int lines = 0;

    SIZE Size(bool vertical) const {
        return {WholePixels(vertical ? breadth : length), WholePixels(vertical ? length : breadth)};
    }
};

inline int LineHeightOf(const FontHandle& font) { return font.height - font.baseLineShift; }
inline int LinePitchOf(const FontHandle& font) { return font.lineSpace.value_or(LineHeightOf(font)); }

// Calls `visit` for every character, line feeds too. Each glyph is visited before the next one is looked up.
template <GlyphNeed need = GlyphNeed::Picture, class Visit>
TextExtent LayoutFontText(FontHandle& font, TextCharacters text, const TextPlacement& place, Visit visit) {
    if (text.empty()) return {};
    if (text.size() > 1 && (need == GlyphNeed::Picture || !Grows(font.cache))) CacheStringGlyphs(font, text);
    TextExtent extent{.lines = 1};
    double pen = 0, line = 0;
    const FontHandle* lastFont = &font;
    for (size_t i = 0; i < text.size(); ++i) {
        const TextCharacter character = text[i];
        const bool endsLine = character.code == U'\n';
        FoundGlyph found{endsLine ? nullptr : FindCachedGlyph(font, character), &font};
        if (!found.glyph && !endsLine) [[unlikely]] {
            found = need == GlyphNeed::Picture ? FindGlyphEntry(font, character) : FindGlyphToMeasure(font, character);
        }
        lastFont = found.font;
        const double width = (found.glyph ? found.glyph->advance : 0) + static_cast<double>(lastFont->space);
        const double advance = endsLine ? 0 : width * place.ScaleAlong();
        visit(PlacedCharacter{found, character, pen, line, advance});

        pen = endsLine ? 0 : pen + advance;
        if (endsLine) {
            line += LinePitchOf(font) * place.ScaleAcross();
            ++extent.lines;
        }
        if (i + 1 < text.size() && !lastFont->kerning.empty() && !(found.glyph && found.glyph->isImageGlyph)) {
            pen += FindKerning(*lastFont, character.code, text[i + 1].code) * place.ScaleAlong();
        }
        extent.length = std::max(extent.length, pen);
    }
    extent.breadth = line + LineHeightOf(*lastFont) * place.ScaleAcross();
    return extent;
}

inline TextExtent MeasureFontText(FontHandle& font, TextCharacters text, const TextPlacement& place) {
    return LayoutFontText<GlyphNeed::Advance>(font, text, place, [](const PlacedCharacter&) {});
}

// The pixels that a glyph covers in unscaled text.
inline RECT InkOf(const PlacedCharacter& placed, const TextPlacement& place) {
    const FontCacheGlyph& glyph = *placed.glyph;
    const int x = WholePixels(place.x), y = WholePixels(place.y);
    const int along = WholePixels(placed.pen) + glyph.x + placed.offset.x;
    const int across = WholePixels(placed.line) + glyph.y, shift = placed.offset.y - placed.font->baseLineShift / 2;
    if (!place.vertical) {
        const int top = y + shift + across;
        return {x + along, top, x + along + glyph.width, top + glyph.height};
    }
    const int right = x + shift + placed.font->height - across;
    return {right - glyph.height, y + along, right, y + along + glyph.width};
}

// The bounds of unscaled text, relative to its position.
struct TextBounds {
    RECT lines;  // as it is measured
    RECT all;    // with the ink that reaches beyond that
};
TextBounds FindTextBounds(FontHandle& font, TextCharacters text, bool vertical);

struct CharacterRecord {
    std::string text;  // with its variation selector, in the current narrow code
    float x = 0, y = 0, width = 0, height = 0;
};
std::vector<CharacterRecord> ListCharacterRecords(FontHandle& font, TextCharacters text, const TextPlacement& place);

}  // namespace qz
