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
    {key::leftShift, u"左Shift"},
    {key::rightShift, u"右Shift"},
    {key::leftControl, u"左Ctrl"},
    {key::rightControl, u"右Ctrl"},
    {key::leftAlt, u"左Alt"},
    {key::rightAlt, u"右Alt"},
    {key::left, u"←"},
    {key::up, u"↑"},
    {key::right, u"→"},
    {key::down, u"↓"},
    {key::numpad0, u"テンキー0"},
    {key::numpad1, u"テンキー1"},
    {key::numpad2, u"テンキー2"},
    {key::numpad3, u"テンキー3"},
    {key::numpad4, u"テンキー4"},
    {key::numpad5, u"テンキー5"},
    {key::numpad6, u"テンキー6"},
    {key::numpad7, u"テンキー7"},
    {key::numpad8, u"テンキー8"},
    {key::numpad9, u"テンキー9"},
    {key::multiply, u"テンキー *"},
    {key::add, u"テンキー +"},
    {key::subtract, u"テンキー -"},
    {key::divide, u"テンキー /"},
    {key::decimal, u"テンキー ."},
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
    const std::string number = std::to_string(code - firstPadCode + 1);
    return GetBuiltinText(u"ボタン" + std::u16string(number.begin(), number.end()));
}
