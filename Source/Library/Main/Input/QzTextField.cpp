#include "QzTextField.h"

#include <algorithm>

#include "QzChar.h"
#include "QzSystem.h"

namespace qz {

namespace {

using Text = std::u16string_view;

bool IsHalfOfPair(Text character) {
    return character.size() == 1 && (IsFirstHalf(character[0]) || IsSecondHalf(character[0]));
}

// The start of the character that `position` lies in.
size_t CharacterStart(Text text, size_t position) {
    if (position >= text.size()) return text.size();
    return position > 0 && CharacterAt(text, position - 1).size() == 2 ? position - 1 : position;
}

size_t Before(Text text, size_t position) { return position == 0 ? 0 : CharacterStart(text, position - 1); }
size_t After(Text text, size_t position) { return position + CharacterAt(text, position).size(); }

size_t LineStart(Text text, size_t position) {
    const size_t lineFeed = text.substr(0, position).rfind(u'\n');
    return lineFeed == text.npos ? 0 : lineFeed + 1;
}

size_t LineEnd(Text text, size_t position) { return std::min(text.find(u'\n', position), text.size()); }

// Where the column of `position` lies in the line that holds `other`.
size_t SameColumn(Text text, size_t position, size_t other) {
    const size_t start = LineStart(text, position), end = LineEnd(text, other);
    size_t result = LineStart(text, other);
    for (int column = CountCharsInUnits(text.substr(start), position - start); column > 0 && result < end; --column) {
        result = After(text, result);
    }
    return result;
}

size_t LineAbove(Text text, size_t position) {
    const size_t start = LineStart(text, position);
    return start == 0 ? position : SameColumn(text, position, start - 1);
}

size_t LineBelow(Text text, size_t position) {
    const size_t end = LineEnd(text, position);
    return end == text.size() ? position : SameColumn(text, position, end + 1);
}

void MoveCursor(KeyInputRecord& field, size_t position, bool select) {
    field.selectionStart = select ? field.selectionStart.value_or(field.cursor) : std::optional<size_t>();
    field.cursor = position;
}

void Erase(KeyInputRecord& field, TextRange range) {
    field.text.erase(range.begin, range.Size());
    field.cursor = range.begin;
    field.selectionStart.reset();
    field.scrollStart = std::min(field.scrollStart, range.begin);
}

// Going back over a line feed brings the whole line above into view.
void StepBack(KeyInputRecord& field, bool erase, bool select) {
    if (field.cursor == 0) return;
    const size_t position = Before(field.text, field.cursor);
    if (field.text[position] == u'\n' && position <= field.scrollStart) {
        field.scrollStart = LineStart(field.text, position);
    }
    erase ? Erase(field, {position, field.cursor}) : MoveCursor(field, position, select);
}

size_t NarrowBytes(Text text) { return WideToNarrow(text).size(); }

bool Accepts(const KeyInputRecord& field, Text character, size_t bytes) {
    const KeyInputOptions& options = field.options;
    const char16_t unit = character[0];
    const bool belongsInNumber = (unit >= u'0' && unit <= u'9') || (unit == u'-' && field.cursor == 0) ||
                                 (unit == u'.' && field.text.find(u'.') == field.text.npos);
    if (options.numbersOnly && !belongsInNumber) return false;
    if ((options.singleByteOnly && bytes != 1) || (options.doubleByteOnly && bytes == 1)) return false;
    return bytes > 0 && bytes <= field.maximumLength;
}

// A full field loses characters from its end to make room.
void Insert(KeyInputRecord& field, Text characters) {
    DeleteKeyInputSelection(field);
    size_t used = NarrowBytes(field.text);
    for (size_t next = 0; next < characters.size(); next = After(characters, next)) {
        const Text character = CharacterAt(characters, next);
        const size_t bytes = IsHalfOfPair(character) ? 0 : NarrowBytes(character);
        if (!Accepts(field, character, bytes)) continue;
        while (used + bytes > field.maximumLength && !field.text.empty()) {
            const size_t last = Before(field.text, field.text.size());
            used -= NarrowBytes(Text(field.text).substr(last));
            field.text.resize(last);
            field.cursor = std::min(field.cursor, last);
        }
        field.scrollStart = std::min(field.scrollStart, field.cursor);
        field.text.insert(field.cursor, character);
        field.cursor += character.size();
        used += bytes;
    }
}

// What the clipboard holds is text, never keys: its control characters are left out, but for the ends of lines.
void Paste(KeyInputRecord& field) {
    std::u16string text;
    char16_t previous = 0;
    for (const char16_t unit : GetClipboardText().value_or(u"")) {
        const bool endsLine = unit == u'\r' || (unit == u'\n' && previous != u'\r');
        if (endsLine && field.options.multiLine) text += u'\n';
        if (!IsEditKeyCode(unit)) text += unit;
        previous = unit;
    }
    if (!text.empty()) Insert(field, text);
}

// Whether the selection is on the clipboard now.
bool Copy(const KeyInputRecord& field) {
    const TextRange range = field.Selection();
    return range.Size() > 0 && SetClipboardText(Text(field.text).substr(range.begin, range.Size())) == 0;
}

void Cut(KeyInputRecord& field) {
    if (Copy(field)) DeleteKeyInputSelection(field);
}

void Navigate(KeyInputRecord& field, char16_t code, EditModifiers modifiers) {
    const Text text = field.text;
    const size_t cursor = field.cursor;
    const auto moveTo = [&](size_t position) { MoveCursor(field, position, modifiers.shift); };
    switch (code) {
        case editCode::left:
            return StepBack(field, false, modifiers.shift);
        case editCode::right:
            if (cursor < text.size()) moveTo(After(text, cursor));
            return;
        case editCode::home:
            if (modifiers.control || cursor > 0) moveTo(modifiers.control ? 0 : LineStart(text, cursor));
            return;
        case editCode::end:
            return moveTo(modifiers.control ? text.size() : LineEnd(text, cursor));
        case editCode::up:
            moveTo(LineAbove(text, cursor));
            field.scrollStart = std::min(field.scrollStart, field.cursor);
            return;
        case editCode::down:
            if (cursor < text.size()) moveTo(LineBelow(text, cursor));
            return;
    }
}

}  // namespace

std::u16string_view CharacterAt(Text text, size_t position) {
    const bool isPair = position + 1 < text.size() && IsFirstHalf(text[position]) && IsSecondHalf(text[position + 1]);
    return text.substr(position, isPair ? 2 : 1);
}

int CountCharsInUnits(Text text, size_t units) {
    int count = 0;
    for (size_t position = 0; position < std::min(units, text.size()); position = After(text, position)) ++count;
    return count;
}

TextRange KeyInputRecord::Selection() const {
    const size_t start = selectionStart.value_or(cursor);
    return {std::min(start, cursor), std::max(start, cursor)};
}

void EditKeyInput(KeyInputRecord& field, Text character, EditModifiers modifiers) {
    if (!IsEditKeyCode(character[0])) return Insert(field, character);
    const bool selected = field.Selection().Size() > 0;
    switch (character[0]) {
        case editCode::copy:
            Copy(field);
            return;
        case editCode::cut:
            return Cut(field);
        case editCode::paste:
            return Paste(field);
        case editCode::backspace:
            return selected ? DeleteKeyInputSelection(field) : StepBack(field, true, false);
        case editCode::del:
            if (!selected) return Erase(field, {field.cursor, After(field.text, field.cursor)});
            return modifiers.shift ? Cut(field) : DeleteKeyInputSelection(field);
        case editCode::enter:
            if (field.options.multiLine) return Insert(field, u"\n");
            field.status = keyInputStatus::finished;
            return;
        case editCode::escape:
            if (field.options.cancelAllowed) field.status = keyInputStatus::cancelled;
            return;
        default:
            return Navigate(field, character[0], modifiers);
    }
}

void SetKeyInputText(KeyInputRecord& field, Text text) {
    text = text.substr(0, text.find(u'\0'));
    field.text.clear();
    for (size_t next = 0; next < text.size(); next = After(text, next)) {
        const Text character = CharacterAt(text, next);
        if (field.text.size() + character.size() > field.maximumLength) break;
        if (!IsHalfOfPair(character)) field.text += character;
    }
    MoveCursor(field, field.text.size(), false);
    field.scrollStart = CharacterStart(field.text, field.scrollStart);
}

void SelectKeyInputRange(KeyInputRecord& field, TextRange range) {
    field.cursor = CharacterStart(field.text, range.begin);
    field.selectionStart = CharacterStart(field.text, range.end);
}

void DeleteKeyInputSelection(KeyInputRecord& field) {
    if (field.selectionStart) Erase(field, field.Selection());
}

}  // namespace qz
