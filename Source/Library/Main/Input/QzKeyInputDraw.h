#pragma once

#include <string_view>

#include "QzKeyInputPalette.h"
#include "QzTypes.h"

// What the drawing of a text field shares with that of the input method.
namespace qz {

// Measures and draws with the font of the text fields, at one scale, in lines that wrap inside an area.
class FieldPen {
public:
    FieldPen(bool scaled, double scaleX, double scaleY);  // for the current draw area

    bool CanDraw() const;  // not in an empty area, nor at a size that makes no sense
    int Measure(std::u16string_view text) const;
    void Draw(POINT place, std::u16string_view text, TextColors colors) const;
    void DrawOnBox(POINT place, std::u16string_view text, int textWidth, const BoxedTextColors& colors) const;

    POINT IntoArea(POINT place) const;  // wraps a place right of the area onto the lines below
    POINT NextLine(POINT place, int left) const;
    void FillWrappedBox(POINT place, SIZE size, uint32_t color) const;
    void DrawCursor(POINT place, uint32_t color) const;

    RECT area;
    SIZE fontSize;  // scaled
    int lineHeight = 0;

private:
    bool scaled_;
    double scaleX_, scaleY_;
};

// 0, or -1 when the input method is not open.
int DrawImeComposition(POINT place, const FieldPen& pen, int candidateRows, bool drawCandidates);

}  // namespace qz
