#include "QzKeyInputDraw.h"

#include <algorithm>
#include <vector>

#include "QzFont.h"
#include "QzGraphics.h"
#include "QzIme.h"
#include "QzInputString.h"
#include "QzMath.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// Sizes and places are held below these, far beyond any screen, so that their sums can't overflow.
constexpr int largestFont = 1 << 14, farthest = 1 << 24;

// A field's characters, each measured once.
class FieldLayout {
public:
    FieldLayout(const FieldPen& pen, std::u16string_view text, POINT start) : pen_(pen), text_(text), start_(start) {
        widths_.resize(text.size());
        for (size_t unit = 0; unit < text.size(); unit += CharacterAt(text, unit).size()) {
            if (text[unit] != u'\n') widths_[unit] = pen.Measure(CharacterAt(text, unit));
        }
    }

    // Calls `visit` with the first unit, the place and the width of each character. Gives the place behind the last.
    template <class Visit>
    POINT LayoutKeyInputRun(TextRange run, Visit visit) const {
        POINT place = start_;
        for (size_t unit = run.begin; unit < run.end; unit += CharacterAt(text_, unit).size()) {
            const bool lineFeed = text_[unit] == u'\n';
            if (lineFeed || place.x + widths_[unit] > pen_.area.right) place = pen_.NextLine(place, start_.x);
            if (!lineFeed) visit(unit, place, widths_[unit]);
            place.x += widths_[unit];
        }
        return place;
    }

    POINT EndOf(TextRange run) const {
        return LayoutKeyInputRun(run, [](size_t, POINT, int) {});
    }

    // Moves the field's text so that its cursor is in view.
    void Scroll(KeyInputRecord& field) const {
        const int lowestLine = pen_.area.bottom - pen_.lineHeight;
        const bool oneLine = pen_.area.bottom - start_.y < 2 * pen_.lineHeight;
        const int lowestCursor = oneLine ? start_.y : lowestLine;
        size_t& first = field.scrollStart;
        first = EndOf({0, text_.size()}).y < lowestLine ? 0 : std::min(first, field.cursor);
        while (first < field.cursor && EndOf({first, field.cursor}).y > lowestCursor) {
            first += CharacterAt(text_, first).size();
        }
    }

private:
    const FieldPen& pen_;
    const std::u16string_view text_;
    const POINT start_;
    std::vector<int> widths_;  // at the first unit of each character
};

// Gives the place of the cursor.
POINT DrawField(KeyInputRecord& field, const FieldPen& pen, POINT start) {
    const FieldLayout layout(pen, field.text, pen.IntoArea(start));
    layout.Scroll(field);
    const POINT cursor = layout.EndOf({field.scrollStart, field.cursor});
    if (cursorBlink.visible && &field == ActiveKeyInput()) pen.DrawCursor(cursor, keyInputPalette.cursor);
    layout.LayoutKeyInputRun({field.scrollStart, field.text.size()}, [&](size_t unit, POINT place, int width) {
        if (place.y >= pen.area.bottom) return;
        const std::u16string_view character = CharacterAt(field.text, unit);
        if (field.Selection().Contains(unit)) {
            pen.DrawOnBox(place, character, width, keyInputPalette.selection);
        } else {
            pen.Draw(place, character, keyInputPalette.text);
        }
    });
    return cursor;
}

void SetDrawArea(const RECT& area) { SetDrawClipRect(area.left, area.top, area.right, area.bottom); }

}  // namespace

FieldPen::FieldPen(bool scaled, double scaleX, double scaleY)
    : scaled_(scaled), scaleX_(scaled ? scaleX : 1), scaleY_(scaled ? scaleY : 1) {
    GetDrawClipRect(&area);
    const int size = std::max(GetFontHandleSize(defaultFont), 0);
    fontSize = {TruncateToInt(size * scaleX_), TruncateToInt(size * scaleY_)};
    if (CanDraw()) lineHeight = fontSize.cy + fontSize.cy / 10 * 3;
}

bool FieldPen::CanDraw() const {
    return !IsEmptyRect(area) && fontSize.cx >= 0 && fontSize.cy > 0 &&
           std::max(fontSize.cx, fontSize.cy) <= largestFont;
}

int FieldPen::Measure(std::u16string_view text) const {
    if (text.empty()) return 0;
    const int length = static_cast<int>(text.size());
    const int width = scaled_ ? MeasureScaledTextByFontW(scaleX_, text.data(), length, length, defaultFont)
                              : MeasureTextByFontW(text.data(), length, length, defaultFont);
    return std::clamp(width, 0, 4 * largestFont);
}

void FieldPen::Draw(POINT place, std::u16string_view text, TextColors colors) const {
    const int length = static_cast<int>(text.size());
    if (scaled_) {
        DrawScaledTextByFontW(place.x, place.y, scaleX_, scaleY_, text.data(), length, colors.text, defaultFont,
                              colors.edge);
    } else {
        DrawTextByFontW(place.x, place.y, text.data(), length, colors.text, defaultFont, colors.edge);
    }
}

void FieldPen::DrawOnBox(POINT place, std::u16string_view text, int textWidth, const BoxedTextColors& colors) const {
    DrawRectangle(place.x, place.y, place.x + textWidth, place.y + fontSize.cy, colors.background, true);
    Draw(place, text, {colors.text, colors.edge.value_or(colors.background)});
}

POINT FieldPen::IntoArea(POINT place) const {
    const int64_t x = std::max(place.x, area.left), y = std::max(place.y, area.top);
    const int64_t lines = x > area.right ? (x - area.right + Width(area) - 1) / Width(area) : 0;
    return {static_cast<int>(x - lines * Width(area)),
            static_cast<int>(std::min<int64_t>(y + lines * lineHeight, farthest))};
}

POINT FieldPen::NextLine(POINT place, int left) const { return {left, std::min(place.y + lineHeight, farthest)}; }

void FieldPen::FillWrappedBox(POINT place, SIZE size, uint32_t color) const {
    place = IntoArea(place);
    for (int rest = size.cx; rest > 0; place = NextLine(place, area.left)) {
        const int part = std::min(rest, area.right - place.x);
        if (part > 0) DrawRectangle(place.x, place.y, place.x + part, place.y + size.cy, color, true);
        rest -= part;
    }
}

void FieldPen::DrawCursor(POINT place, uint32_t color) const { FillWrappedBox(place, {2, fontSize.cy}, color); }

int DrawKeyInputHandle(int x, int y, int handle, bool drawCandidates) {
    return DrawKeyInputHandleScaled(x, y, false, 1, 1, handle, drawCandidates);
}

int DrawKeyInputHandleScaled(int x, int y, bool scaled, double scaleX, double scaleY, int handle, bool drawCandidates) {
    constexpr int candidateRows = 5;
    WaitWhileInactive();  // or a draw would wait, and keys could change the text under it
    KeyInputRecord* field = FindKeyInput(handle);
    if (!field || field->status != keyInputStatus::editing) return -1;
    UpdateCursorBlink();

    const FieldPen outerPen(scaled, scaleX, scaleY);
    if (field->drawArea) SetDrawArea(*field->drawArea);
    const FieldPen pen(scaled, scaleX, scaleY);
    const auto cursor = pen.CanDraw() ? std::optional(DrawField(*field, pen, {x, y})) : std::nullopt;
    if (field->drawArea) SetDrawArea(outerPen.area);
    if (!cursor) return -1;

    if (field != ActiveKeyInput()) return 0;
    TellImeCursor(*cursor, pen.lineHeight);
    if (outerPen.CanDraw()) DrawImeComposition(*cursor, outerPen, candidateRows, drawCandidates);
    return 0;
}

}  // namespace qz
