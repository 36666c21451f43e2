#include <algorithm>

#include "QzChar.h"
#include "QzGraphics.h"
#include "QzIme.h"
#include "QzInputString.h"
#include "QzKeyInputDraw.h"
#include "QzRect.h"

// Draws what the input method composes, and its candidates.
namespace qz {

namespace {

struct PlacedCharacter {
    size_t unit;
    POINT place;
    int width;
};

// The last entry stands for the end of the text.
std::vector<PlacedCharacter> LayoutImeComposition(std::u16string_view text, POINT place, const FieldPen& pen) {
    std::vector<PlacedCharacter> characters;
    for (size_t unit = 0; unit < text.size(); unit += CharacterAt(text, unit).size()) {
        const bool lineFeed = text[unit] == u'\n';
        const int width = lineFeed ? 0 : pen.Measure(CharacterAt(text, unit));
        if (lineFeed || place.x + width > pen.area.right) place = pen.NextLine(place, pen.area.left);
        characters.push_back({unit, place, width});
        place.x += width;
    }
    characters.push_back({text.size(), place, 0});
    return characters;
}

void UnderlineClause(TextRange clause, const std::vector<PlacedCharacter>& characters, const FieldPen& pen) {
    const int narrowest = 4 * std::max(1, pen.fontSize.cx / 20);
    int clauseWidth = 0;
    for (const PlacedCharacter& character : characters)
        clauseWidth += clause.Contains(character.unit) ? character.width : 0;
    if (clauseWidth <= narrowest) return;

    const int tenth = pen.fontSize.cy / 10;
    const int thickness = imeState.composition.IsConverting(clause.begin) ? 2 * tenth : tenth;
    for (const auto& [unit, place, width] : characters) {
        if (!clause.Contains(unit) || width == 0) continue;
        const int top = place.y + pen.fontSize.cy + tenth;
        DrawRectangle(place.x, top, place.x + width, top + thickness, keyInputPalette.underline, true);
    }
}

struct CandidatePage {
    int start = 0;
    std::vector<std::u16string> rows;
    int selectedRow = 0;
    std::u16string footer;
    bool hasText = false;
};

CandidatePage MakePage(const CandidateList& list, int rows) {
    const int count = static_cast<int>(list.texts.size());
    const int selection = static_cast<int>(std::min<size_t>(list.selection, count - 1));
    CandidatePage page{.start = selection - selection % rows,
                       .selectedRow = selection % rows,
                       .footer = WCharFormat(u"%d/%d", selection + 1, count)};
    for (int row = 0; row < rows && page.start + row < count; ++row) {
        const std::u16string& text = list.texts[page.start + row];
        page.rows.push_back(WCharFormat(u"%d:", row + 1) + text);
        page.hasText |= !text.empty();
    }
    return page;
}

// Below the cursor, or else above the line that begins at `lineTop`, or else at the bottom.
RECT PlaceCandidateWindow(SIZE size, POINT cursor, int lineTop, const FieldPen& pen) {
    const int rowHeight = pen.fontSize.cy;
    int top = cursor.y + rowHeight + rowHeight / 2;
    if (top + size.cy > pen.area.bottom) {
        const int above = lineTop - rowHeight / 2 - size.cy;
        top = above >= pen.area.top ? above : pen.area.bottom - size.cy;
    }
    const int left = std::min(cursor.x, pen.area.right - size.cx);
    return {left, top, left + size.cx, top + size.cy};
}

void DrawCandidates(const CandidateList& list, int rows, POINT cursor, int lineTop, const FieldPen& pen) {
    const KeyInputPalette& palette = keyInputPalette;
    const int rowHeight = pen.fontSize.cy, margin = rowHeight / 3;
    rows = std::max(1, std::min(rows, (Height(pen.area) - 2 * margin) / rowHeight - 1));
    const CandidatePage page = MakePage(list, rows);
    if (!page.hasText) return;

    int width = pen.Measure(page.footer);
    for (const std::u16string& row : page.rows) width = std::max(width, pen.Measure(row));
    const int rowCount = static_cast<int>(page.rows.size());
    const SIZE size = {width + 2 * margin, (rowCount + 1) * rowHeight + 2 * margin};
    const RECT window = PlaceCandidateWindow(size, cursor, lineTop, pen);
    DrawRectangle(window.left, window.top, window.right, window.bottom, palette.candidateBackground, true);
    DrawRectangle(window.left, window.top, window.right, window.bottom, palette.candidateFrame, false);

    POINT place = {window.left + margin, window.top + margin};
    for (int row = 0; row < rowCount; ++row, place.y += rowHeight) {
        const bool selected = row == page.selectedRow;
        if (const auto& color = palette.selectedCandidateBackground; selected && color) {
            DrawRectangle(window.left + 1, place.y, window.right - 1, place.y + rowHeight, *color, true);
        }
        pen.Draw(place, page.rows[row], selected ? palette.selectedCandidate : palette.candidate);
    }
    pen.Draw({place.x + width - pen.Measure(page.footer), place.y}, page.footer, palette.candidate);
    TellImeCandidatePage(page.start, rows);
}

}  // namespace

int DrawImeComposition(POINT place, const FieldPen& pen, int candidateRows, bool drawCandidates) {
    if (!IsImeOpen()) return -1;
    const ImeComposition& composition = imeState.composition;
    if (composition.text.empty()) return 0;

    const std::vector<PlacedCharacter> characters = LayoutImeComposition(composition.text, pen.IntoArea(place), pen);
    for (const auto& [unit, where, width] : characters) {
        if (width == 0) continue;
        pen.DrawOnBox(where, CharacterAt(composition.text, unit), width,
                      composition.IsConverting(unit) ? keyInputPalette.converting : keyInputPalette.composition);
    }
    const POINT cursor = characters[std::min<size_t>(composition.cursor, characters.size() - 1)].place;
    const std::optional<CandidateList>& candidates = imeState.candidates;
    if (candidates && cursorBlink.visible) pen.DrawCursor(cursor, keyInputPalette.compositionCursor);
    for (size_t i = 1; i < composition.clauseStarts.size(); ++i) {
        UnderlineClause({composition.clauseStarts[i - 1], composition.clauseStarts[i]}, characters, pen);
    }
    if (drawCandidates && candidates && !candidates->texts.empty()) {
        DrawCandidates(*candidates, candidateRows, cursor, place.y, pen);
    }
    return 0;
}

}  // namespace qz
