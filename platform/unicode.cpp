#include "unicode.h"

#include <cstdint>

namespace win {

namespace {

constexpr char32_t replacement = 0xFFFD;

// The character at `text[at]`, which moves behind it. Broken bytes are replaced up to the first one that could begin a
// character of its own.
char32_t TakeUtf8(std::string_view text, size_t& at) {
    const auto lead = static_cast<uint8_t>(text[at++]);
    if (lead < 0x80) return lead;
    if (lead < 0xC2 || lead > 0xF4) return replacement;
    const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
    // The second byte must keep the character out of the overlong forms, the surrogates and what lies past U+10FFFF.
    uint8_t lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    uint8_t highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    char32_t code = lead & (0x3F >> following);
    for (int i = 0; i < following; ++i, ++at) {
        const uint8_t byte = at < text.size() ? static_cast<uint8_t>(text[at]) : 0;
        if (byte < lowest || byte > highest) return replacement;
        code = code << 6 | (byte & 0x3F);
        lowest = 0x80;
        highest = 0xBF;
    }
    return code;
}

char32_t TakeUtf16(std::u16string_view text, size_t& at) {
    const char16_t unit = text[at++];
    if (unit < 0xD800 || unit > 0xDFFF) return unit;
    if (unit > 0xDBFF || at == text.size() || text[at] < 0xDC00 || text[at] > 0xDFFF) return replacement;
    return 0x10000 + ((unit - 0xD800) << 10) + (text[at++] - 0xDC00);
}

}  // namespace

std::string Utf16ToUtf8(std::u16string_view text) {
    std::string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const char32_t code = TakeUtf16(text, at);
        const int following = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        constexpr uint8_t leads[] = {0, 0xC0, 0xE0, 0xF0};
        result += static_cast<char>(leads[following] | code >> 6 * following);
        for (int i = following - 1; i >= 0; --i) result += static_cast<char>(0x80 | (code >> 6 * i & 0x3F));
    }
    return result;
}

std::u16string Utf8ToUtf16(std::string_view text) {
    std::u16string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const char32_t code = TakeUtf8(text, at);
        if (code < 0x10000) {
            result += static_cast<char16_t>(code);
        } else {
            result += static_cast<char16_t>(0xD7C0 + (code >> 10));
            result += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
        }
    }
    return result;
}

}  // namespace win
