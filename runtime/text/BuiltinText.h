#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "UiLanguage.h"

// Every text that the program itself shows or writes, in Japanese and in English. Its Japanese text is its key.

// The keys by name, as in GetBuiltinText(text::saveIsDamaged).
namespace text {
#define NAMED(name, japanese, english) inline constexpr const char16_t* name = u##japanese;
#define TEXT(japanese, english)
#include "BuiltinTexts.inc"
}  // namespace text

// The text in the language of the moment, which stays valid for ever; "<ERROR STRING>" for an unknown key.
const char* GetBuiltinText(std::u16string_view key);  // in UTF-8
const char16_t* GetBuiltinTextW(std::u16string_view key);

// The name of a pad's button 1 to 15.
const char* PadButtonText(int number);
// The error for a control code, such as "\c", whose "]" is missing.
const char* MissingBracketText(std::string_view code);

// printf in UTF-8. A text of the game may be an argument, never the format.
std::string FormatText(const char* format, ...);

// A key whose placeholders are those of the arguments: "%d" for an int, "%I64d" for an int64_t, "%f" for a double, "%s"
// for text. Any other does not compile.
template <class... Arguments>
class BuiltinFormat {
public:
    consteval BuiltinFormat(const char16_t* key) : key_(key) {
        const char16_t* rest = key;
        const bool fits = ((NextPlaceholder(rest) == PlaceholderOf<Arguments>()) && ...);
        if (!fits || NextPlaceholder(rest) != 0) throw "the placeholders are not those of the arguments";
    }
    std::u16string_view Key() const { return key_; }

private:
    template <class Argument>
    static consteval char16_t PlaceholderOf() {
        if (std::is_convertible_v<Argument, std::string>) return u's';
        if (std::is_floating_point_v<Argument>) return u'f';
        return sizeof(Argument) > sizeof(int) ? u'I' : u'd';
    }

    // Its conversion character, "I" for "%I64d", or 0 at the end of the key.
    static consteval char16_t NextPlaceholder(const char16_t*& rest) {
        constexpr std::u16string_view flagsAndDigits = u" -+#.0123456789", conversions = u"dfsI";
        while (*rest) {
            if (*rest++ != u'%') continue;
            while (flagsAndDigits.find(*rest) != flagsAndDigits.npos) ++rest;
            if (*rest == u'i') return u'd';
            if (conversions.find(*rest) != conversions.npos) return *rest;
        }
        return 0;
    }

    std::u16string_view key_;
};

// The text with its placeholders filled in.
template <class... Arguments>
std::string FormatBuiltinText(BuiltinFormat<std::type_identity_t<Arguments>...> key, const Arguments&... arguments) {
    const auto pass = [](const auto& argument) {
        if constexpr (std::is_same_v<std::decay_t<decltype(argument)>, std::string>) {
            return argument.c_str();
        } else {
            return argument;
        }
    };
    return FormatText(GetBuiltinText(key.Key()), pass(arguments)...);
}
