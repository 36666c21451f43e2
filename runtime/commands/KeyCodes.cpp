#include "KeyCodes.h"

#include "BuiltinText.h"
#include "QzInput.h"

namespace {

namespace key = qz::key;

// Keys that lie side by side and are called after the one character on them.
constexpr struct {
    int first;
    std::string_view characters;
} keyRows[] = {{key::digit1, "1234567890-="},
               {key::q, "QWERTYUIOP[]"},
               {key::a, "ASDFGHJKL;'`"},
               {key::backslash, "\\ZXCVBNM,./"}};

constexpr std::pair<int, const char*> plainNames[] = {
    {key::escape, "Esc"},
    {key::backspace, "BackSpace"},
    {key::tab, "Tab"},
    {key::enter, "Enter"},
    {key::space, "Space"},
    {key::capsLock, "CapsLock"},
    {key::numLock, "NumLock"},
    {key::pause, "Pause"},
    {key::f11, "F11"},
    {key::f12, "F12"},
    {key::numpadEnter, "Enter"},
    {key::home, "Home"},
    {key::end, "End"},
    {key::pageUp, "PageUp"},
    {key::pageDown, "PageDown"},
    {key::insert, "Insert"},
    {key::del, "Delete"},
    {key::scrollLock, "ScrollLock"},
    {key::printScreen, "PrintScreen"},
};

constexpr std::pair<int, const char16_t*> translatedNames[] = {
    {key::leftShift, text::leftShiftKey},
    {key::rightShift, text::rightShiftKey},
    {key::leftControl, text::leftControlKey},
    {key::rightControl, text::rightControlKey},
    {key::leftAlt, text::leftAltKey},
    {key::rightAlt, text::rightAltKey},
    {key::left, text::leftKey},
    {key::up, text::upKey},
    {key::right, text::rightKey},
    {key::down, text::downKey},
    {key::numpad0, text::numpad0Key},
    {key::numpad1, text::numpad1Key},
    {key::numpad2, text::numpad2Key},
    {key::numpad3, text::numpad3Key},
    {key::numpad4, text::numpad4Key},
    {key::numpad5, text::numpad5Key},
    {key::numpad6, text::numpad6Key},
    {key::numpad7, text::numpad7Key},
    {key::numpad8, text::numpad8Key},
    {key::numpad9, text::numpad9Key},
    {key::multiply, text::multiplyKey},
    {key::add, text::addKey},
    {key::subtract, text::subtractKey},
    {key::divide, text::divideKey},
    {key::decimal, text::decimalKey},
};

}  // namespace

std::string KeyboardKeyName(int scriptCode) {
    if (scriptCode < firstKeyboardCode) return {};
    const int code = scriptCode - firstKeyboardCode;
    for (const auto& [first, characters] : keyRows) {
        if (code >= first && code < first + std::ssize(characters)) return {characters[code - first]};
    }
    if (code >= key::f1 && code <= key::f10) return "F" + std::to_string(code - key::f1 + 1);
    for (const auto& [named, name] : plainNames) {
        if (named == code) return name;
    }
    for (const auto& [named, name] : translatedNames) {
        if (named == code) return GetBuiltinText(name);
    }
    return {};
}

std::string PadButtonName(int code) {
    if (code < firstPadCode || code >= firstPadCode + padCodes) return {};
    return PadButtonText(code - firstPadCode + 1);
}
