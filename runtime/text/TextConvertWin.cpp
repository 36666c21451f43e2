/*
 * Converts text between UTF-8, UTF-16 and the code pages of game data, and measures and checks
 * UTF-8. Code page conversions go through UTF-16 in either direction, with CodePageOf turning the
 * locale's name into the number that they need.
 */
#include "TextConvert.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>

#include "Locales.h"
#include "unicode.h"

// 1 is a Japanese row in the table of FindLocale, so that locale holds until another number is
// set.
std::atomic<int> localeIndex = 1;

namespace {

unsigned CodePageOf(std::string_view locale) {
    // "jpn_jpn.932" gives 932. Without a dot, npos + 1 wraps to 0 and the whole name is parsed; a
    // name of letters then gives 0, which Windows takes as the system's code page.
    return static_cast<unsigned>(std::atoi(std::string(locale.substr(locale.find('.') + 1)).c_str()));
}

// The bytes that a character with this first byte has; 0 for a byte that doesn't start a visible one.
int CharacterBytes(uint8_t lead) {
    if (lead < 0x80) return lead >= 0x20 && lead != 0x7F;
    return lead >= 0xC2 && lead <= 0xF4 ? std::countl_one(lead) : 0;
}

// Half-width katakana and hangul, U+FF66 to U+FFDF.
bool IsHalfWidth(std::string_view character) {
    // UTF-8 bytes sort in the order of their code points, so comparing the three bytes compares
    // the characters.
    return character.size() >= 3 && character.substr(0, 3) >= "\xEF\xBD\xA6" &&
           character.substr(0, 3) <= "\xEF\xBF\x9F";
}

}  // namespace

std::u16string Utf8ToWide(std::string_view text) { return win::Utf8ToUtf16(text); }
std::string WideToUtf8(std::u16string_view text) { return win::Utf16ToUtf8(text); }

std::string LocaleTextToUtf8(std::string_view text, std::string_view locale) {
    return WideToUtf8(win::DecodeText(text, CodePageOf(locale)));
}

std::string Utf8ToLocaleText(std::string_view text, std::string_view locale) {
    return win::EncodeText(Utf8ToWide(text), CodePageOf(locale));
}

std::string WideToLocaleText(std::u16string_view text, std::string_view locale) {
    // A mark in either byte order is dropped, but the text behind it is not swapped. A text that
    // is only a mark keeps it.
    const bool marked = text.size() >= 2 && (text[0] == 0xFEFF || text[0] == 0xFFFE);
    return win::EncodeText(text.substr(marked ? 1 : 0), CodePageOf(locale));
}

std::string LocaleTextToUtf8KeepCodes(std::string_view text, std::string_view locale) {
    constexpr char codeMark = 1;
    constexpr size_t longestCode = 15;
    std::string result;
    for (std::string_view rest = text; !rest.empty();) {
        const size_t plain = std::min(rest.find(codeMark), rest.size());
        // Only the stretches between codes are converted; the argument bytes of a code can exceed
        // 127 and would turn into other characters.
        result += LocaleTextToUtf8(rest.substr(0, plain), locale);
        rest.remove_prefix(plain);
        if (rest.empty()) break;
        const size_t length = rest.size() > 1 ? static_cast<uint8_t>(rest[1]) : 0;
        // Too long for a code, so the byte 1 is taken as ordinary text and everything is converted
        // again from the start.
        if (length > longestCode) return LocaleTextToUtf8(text, locale);
        const std::string_view code = rest.substr(0, length + 1);
        result += code;
        rest.remove_prefix(code.size());
    }
    return result;
}

std::string_view GetGameLocale() { return FindLocale(localeIndex).name; }

bool IsValidUtf8(std::string_view text) {
    // Continuation bytes still owed by the current character. E3 81 82 sets it to 2, then 1, then
    // 0; a continuation byte at 0, or any other byte above 0, fails.
    int following = 0;
    for (const char character : text) {
        const int leadingOnes = std::countl_one(static_cast<uint8_t>(character));
        const bool continues = leadingOnes == 1;
        if (continues != (following > 0) || leadingOnes > 4) return false;
        following = continues ? following - 1 : std::max(leadingOnes, 1) - 1;
    }
    return following == 0;
}

int CountTextWidth(std::string_view text) {
    int width = 0;
    size_t start = 0;  // invisible bytes before a character count as part of it
    for (size_t i = 0; i < text.size(); ++i) {
        const int bytes = CharacterBytes(static_cast<uint8_t>(text[i]));
        if (bytes == 0) continue;
        // Runs from the end of the last character, so "A" behind a line break forms a run of two
        // bytes and counts 2 columns. Invisible bytes at the end of the text add nothing.
        const std::string_view run = text.substr(start, i + bytes - start);
        width += run.size() == 1 || IsHalfWidth(run) ? 1 : 2;
        start += run.size();
        i = start - 1;
    }
    return width;
}
