#pragma once

#include <optional>
#include <string>

#include "QzKeyInput.h"
#include "QzTypes.h"

// The text of a field, and the rules by which it is edited. Positions count UTF-16 units and never split a surrogate
// pair.
namespace qz {

// The control characters by which keys reach a field.
namespace editCode {
enum : char16_t {
    selectAll = 0x01,  // like tab and the page keys, it does nothing
    copy = 0x03,
    backspace = 0x08,
    tab = 0x09,
    enter = 0x0D,
    del = 0x10,
    pageDown = 0x15,
    paste = 0x16,
    pageUp = 0x17,
    cut = 0x18,
    end = 0x19,
    home = 0x1A,
    escape = 0x1B,
    right = 0x1C,
    left = 0x1D,
    up = 0x1E,
    down = 0x1F,
};
}  // namespace editCode
constexpr bool IsEditKeyCode(char16_t unit) { return unit < u' '; }

constexpr bool IsFirstHalf(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool IsSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }
std::u16string_view CharacterAt(std::u16string_view text, size_t position);  // one unit or a pair; empty at the end
int CountCharsInUnits(std::u16string_view text, size_t units);

struct TextRange {
    size_t begin = 0, end = 0;

    size_t Size() const { return end - begin; }
    bool Contains(size_t position) const { return position >= begin && position < end; }
};

struct KeyInputRecord {
    int handle = -1;
    size_t maximumLength = 0;  // in bytes of the narrow char code
    KeyInputOptions options;
    int status = keyInputStatus::editing;

    std::u16string text;
    size_t cursor = 0;
    std::optional<size_t> selectionStart;  // the selection reaches from here to the cursor
    size_t scrollStart = 0;                // the first unit that is drawn
    std::optional<RECT> drawArea;          // else the current one

    TextRange Selection() const;  // empty without one
};

struct EditModifiers {
    bool shift = false, control = false;
};

// Does what a character or an edit code asks for. Enter and Escape may change the status.
void EditKeyInput(KeyInputRecord& field, std::u16string_view character, EditModifiers modifiers);
void SetKeyInputText(KeyInputRecord& field, std::u16string_view text);
void SelectKeyInputRange(KeyInputRecord& field, TextRange range);  // as much of it as the text has
void DeleteKeyInputSelection(KeyInputRecord& field);

}  // namespace qz
