/*
 * Converts text between UTF-16 and either UTF-8 or one of a few Windows code pages, and picks the
 * default code page from the locale. UTF-8 is converted by arithmetic, while the code pages use
 * tables that iconv fills on first use. The decoders and encoders send their units to an Output,
 * which both writes and counts, so measuring and converting run the same code. The tables don't
 * change once built, so threads can share them without a lock.
 */
#include "text.h"

#include <iconv.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "modules.h"

namespace win {

namespace {

constexpr UINT utf8 = 65001;
constexpr char16_t replacementCharacter = 0xFFFD;

// Takes a converted text unit by unit. Without a buffer the text is only measured.
template <class Unit>
class Output {
public:
    Output(Unit* buffer, int room) : buffer_(buffer), room_(room) {}

    // Counting goes on past the end of the buffer, so that Result can tell that the text didn't
    // fit.
    void Put(int unit) {
        if (count_ < room_) buffer_[count_] = static_cast<Unit>(unit);
        ++count_;
    }
    // With room 0 this is the length needed. With room 4, a text of 4 units gives 4 and one of 5
    // gives 0, though the first 4 are already written.
    int Result() const { return room_ > 0 && count_ > room_ ? 0 : count_; }

private:
    Unit* buffer_;
    int room_;
    int count_ = 0;
};

// Both tables have 65536 entries once built, so that a 16-bit value can index them without a
// check. Zero marks a gap, so the character zero itself is handled by the code that reads them.
struct CodePage {
    UINT number;
    const char* iconvName;
    char16_t replacement;
    std::vector<char16_t> toWide{};    // by byte, or first byte x 256 + second byte; 0 for what is no character
    std::vector<uint16_t> fromWide{};  // 0 for what the code page lacks
    std::once_flag built{};
};
CodePage codePages[] = {
    {.number = 932, .iconvName = "CP932", .replacement = u'・'},
    {.number = 936, .iconvName = "CP936", .replacement = u'?'},
    {.number = 949, .iconvName = "CP949", .replacement = u'?'},
    {.number = 950, .iconvName = "CP950", .replacement = u'?'},
    {.number = 1252, .iconvName = "CP1252", .replacement = u'?'},
};

// Characters of the Windows code pages that iconv doesn't know.
constexpr struct {
    UINT codePage;
    uint8_t byte;
    char16_t wide;
} additions[] = {
    {932, 0x80, 0x80},  {932, 0xA0, 0xF8F0}, {932, 0xFD, 0xF8F1}, {932, 0xFE, 0xF8F2}, {932, 0xFF, 0xF8F3},
    {1252, 0x81, 0x81}, {1252, 0x8D, 0x8D},  {1252, 0x8F, 0x8F},  {1252, 0x90, 0x90},  {1252, 0x9D, 0x9D},
};

// The bytes of `source` as one whole character of the other encoding; its length, or 0 when they aren't one.
size_t ConvertCharacter(iconv_t converter, std::string_view source, char (&result)[8]) {
    // iconv's signature wants a pointer to non-const, but it doesn't change the input.
    char* in = const_cast<char*>(source.data());
    char* out = result;
    size_t inLeft = source.size(), outLeft = sizeof result;
    const bool converted = iconv(converter, &in, &inLeft, &out, &outLeft) != static_cast<size_t>(-1);
    // Resets the converter, so that a failed or incomplete character leaves no state for the next
    // one.
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    return converted ? sizeof result - outLeft : 0;
}

// The tables stay empty when the system has no converter for the code page.
void BuildTables(CodePage& page) {
    // With the byte order named, iconv writes no byte order mark, and a result of two bytes is
    // exactly one unit.
    const iconv_t toWide = iconv_open("UTF-16LE", page.iconvName);
    if (toWide == reinterpret_cast<iconv_t>(-1)) return;
    const iconv_t fromWide = iconv_open(page.iconvName, "UTF-16LE");
    // Sized only after the converter has opened: FindCodePage takes an empty table for a missing
    // code page.
    page.toWide.resize(0x10000);
    page.fromWide.resize(0x10000);
    char result[8];
    // One loop fills both tables: `code` is read first as bytes of the code page, then as a UTF-16
    // unit. It starts at 1 because 0 is the mark for a gap.
    for (int code = 1; code < 0x10000; ++code) {
        const char bytes[2] = {static_cast<char>(code >> 8), static_cast<char>(code)};
        // 0x41 is tried as the single byte 41, and 0x8140 as the bytes 81 40.
        const std::string_view character = code < 0x100 ? std::string_view(bytes + 1, 1) : std::string_view(bytes, 2);
        // Characters that need a surrogate pair give four bytes and are left as gaps.
        if (ConvertCharacter(toWide, character, result) == 2) std::memcpy(&page.toWide[code], result, 2);

        const char16_t wide = static_cast<char16_t>(code);
        const size_t length = ConvertCharacter(fromWide, {reinterpret_cast<const char*>(&wide), 2}, result);
        const auto first = static_cast<uint8_t>(result[0]), second = static_cast<uint8_t>(result[1]);
        // The bytes 81 40 are stored as 0x8140, and a single byte as itself; EncodeCodePage tells
        // them apart by size.
        if (length > 0) page.fromWide[code] = static_cast<uint16_t>(length == 1 ? first : first << 8 | second);
    }
    // Comes after the loop so that these entries win over what iconv gave.
    for (const auto& addition : additions) {
        if (addition.codePage != page.number) continue;
        page.toWide[addition.byte] = addition.wide;
        page.fromWide[addition.wide] = addition.byte;
    }
    iconv_close(toWide);
    iconv_close(fromWide);
}

// Number 0 stands for the default code page. Null means an unlisted one or one without a
// converter.
const CodePage* FindCodePage(UINT number) {
    if (number == 0) number = GetACP();
    const auto page = std::ranges::find(codePages, number, &CodePage::number);
    if (page == std::end(codePages)) return nullptr;
    // Threads that arrive while the tables are being built wait here until they are complete.
    std::call_once(page->built, BuildTables, *page);
    return page->toWide.empty() ? nullptr : page;
}

// Both decoders write a replacement for what is no character, and then give false.
bool DecodeUtf8(std::string_view text, Output<char16_t>& out) {
    bool wellFormed = true;
    const auto* byte = reinterpret_cast<const uint8_t*>(text.data());
    const auto* const end = byte + text.size();
    while (byte < end) {
        const int lead = *byte++;
        if (lead < 0x80) {
            out.Put(lead);
            continue;
        }
        // 0 marks a byte that can't begin a character: a continuation byte, C0 or C1, or one above
        // F4.
        const int following = lead < 0xC2 || lead > 0xF4 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        // No overlong forms, surrogates or values above U+10FFFF: they show in the second byte.
        int lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
        // ED A0 80 would be the surrogate U+D800: A0 is above 9F, so it is refused at the second
        // byte.
        int highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
        // Keeps the lead's own bits: the mask is 0x1F, 0x0F or 0x07 for one, two or three
        // following bytes.
        int value = lead & (0x3F >> following);
        int left = following;
        // A byte that doesn't fit is not consumed, but read again as a lead: E3 81 41 gives one
        // replacement and then "A". After the second byte the ordinary range applies.
        for (; left > 0 && byte < end && *byte >= lowest && *byte <= highest; --left) {
            value = value << 6 | (*byte++ & 0x3F);
            lowest = 0x80;
            highest = 0xBF;
        }
        if (following == 0 || left > 0) {
            out.Put(replacementCharacter);
            wellFormed = false;
        } else if (value < 0x10000) {
            out.Put(value);
        } else {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10, which takes the offset off in one step. U+1F600
            // gives 0xD7C0 + 0x7D = 0xD83D, then 0xDC00 + 0x200 = 0xDE00.
            out.Put(0xD7C0 + (value >> 10));
            out.Put(0xDC00 + (value & 0x3FF));
        }
    }
    return wellFormed;
}

bool DecodeCodePage(const CodePage& page, std::string_view text, Output<char16_t>& out) {
    bool wellFormed = true;
    for (size_t i = 0; i < text.size(); ++i) {
        int code = static_cast<uint8_t>(text[i]);
        // A byte that is no character by itself begins one of two bytes.
        const bool isLead = code != 0 && page.toWide[code] == 0;
        // A zero is not taken as a second byte, so a broken character can't swallow the end of the
        // string. A lead without a partner stays a single code and is replaced.
        if (isLead && i + 1 < text.size() && text[i + 1] != 0) code = code << 8 | static_cast<uint8_t>(text[++i]);
        const bool isCharacter = code == 0 || page.toWide[code] != 0;
        out.Put(isCharacter ? page.toWide[code] : page.replacement);
        wellFormed = wellFormed && isCharacter;
    }
    return wellFormed;
}

void EncodeUtf8(std::u16string_view text, Output<char>& out) {
    for (size_t i = 0; i < text.size(); ++i) {
        int value = text[i];
        const bool pair = value >= 0xD800 && value < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00;
        if (pair) {
            // Undoes the split in DecodeUtf8: D83D DE00 gives 0xF400 | 0x200 = 0xF600, and with
            // 0x10000 added U+1F600.
            value = ((value & 0x3FF) << 10 | (text[++i] & 0x3FF)) + 0x10000;
        } else if (value >= 0xD800 && value < 0xE000) {
            // Half a pair has no UTF-8 form, so it is written as U+FFFD, the bytes EF BF BD.
            value = replacementCharacter;
        }
        if (value < 0x80) {
            out.Put(value);
            continue;
        }
        // The branches write what differs by length, and the last byte is shared. U+20AC goes
        // through the middle one: E2, then 82, then AC.
        if (value < 0x800) {
            out.Put(0xC0 | value >> 6);
        } else {
            if (value < 0x10000) {
                out.Put(0xE0 | value >> 12);
            } else {
                out.Put(0xF0 | value >> 18);
                out.Put(0x80 | (value >> 12 & 0x3F));
            }
            out.Put(0x80 | (value >> 6 & 0x3F));
        }
        out.Put(0x80 | (value & 0x3F));
    }
}

void EncodeCodePage(const CodePage& page, std::u16string_view text, Output<char>& out) {
    for (const char16_t wide : text) {
        // The zero character passes as zero, where the table alone couldn't tell it from a gap.
        const int code = wide == 0 || page.fromWide[wide] != 0 ? page.fromWide[wide] : '?';
        // Two-byte codes go out with the first byte in front, the order in which DecodeCodePage
        // reads them.
        if (code > 0xFF) out.Put(code >> 8);
        out.Put(code);
    }
}

std::string_view Locale() {
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* value = std::getenv(name);
        // A variable set to nothing counts as unset, and the next one is asked.
        if (value && *value) return value;
    }
    return "";
}

}  // namespace

int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, char16_t* wide, int room) {
    // A negative length takes in the closing zero, which is then converted and counted: "ab" gives
    // 3. With an explicit length no zero is added.
    const std::string_view source(text, length < 0 ? std::strlen(text) + 1 : length);
    Output<char16_t> out(wide, room);
    bool wellFormed;
    if (codePage == utf8) {
        wellFormed = DecodeUtf8(source, out);
    } else if (const CodePage* page = FindCodePage(codePage)) {
        wellFormed = DecodeCodePage(*page, source, out);
    } else {
        return 0;
    }
    // With MB_ERR_INVALID_CHARS malformed text gives 0, but the buffer has been written by then.
    return wellFormed || !(flags & MB_ERR_INVALID_CHARS) ? out.Result() : 0;
}

// The flags and the last two parameters are ignored: what a code page lacks becomes "?", and the
// caller isn't told.
int WideCharToMultiByte(UINT codePage, DWORD, const char16_t* wide, int length, char* text, int room, const char*,
                        BOOL*) {
    const std::u16string_view source(wide, length < 0 ? std::char_traits<char16_t>::length(wide) + 1 : length);
    Output<char> out(text, room);
    if (codePage == utf8) {
        EncodeUtf8(source, out);
    } else if (const CodePage* page = FindCodePage(codePage)) {
        EncodeCodePage(*page, source, out);
    } else {
        return 0;
    }
    return out.Result();
}

UINT GetACP() {
    const std::string_view locale = Locale();
    if (locale.starts_with("ja")) return 932;
    if (locale.starts_with("ko")) return 949;
    // Has to come before the plain "zh" test, which would match these too. Only the start of the
    // locale counts, so ja_JP.UTF-8 still gives 932.
    if (locale.starts_with("zh_TW") || locale.starts_with("zh_HK")) return 950;
    if (locale.starts_with("zh")) return 936;
    return 1252;
}

UINT GetOEMCP() {
    constexpr UINT western = 1252, westernConsole = 437;
    const UINT page = GetACP();
    return page == western ? westernConsole : page;
}

static const Export exports[] = {
    {"GetOEMCP", GetOEMCP},
    {"MultiByteToWideChar", MultiByteToWideChar},
};
extern const ExportTable textExports{"kernel32.dll", exports};

}  // namespace win
