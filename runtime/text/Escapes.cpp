/*
 * Converts display codes between their stored bytes and numbers, and rewrites texts that contain
 * them. The formats table drives it all: it gives each code its written form, its range and its
 * number of digits, and both ReadEscape and MakeEscape follow it. The functions that walk a text
 * step by SizeOfFirstElement or by the table's sizes, so that argument bytes are not mistaken for
 * characters or for the start of another escape.
 */
#include "Escapes.h"

#include <algorithm>
#include <array>

#include "QzChar.h"

namespace {

// A digit d is stored as the byte d + 14, so a digit of 0 or more never becomes a zero byte, a
// line break or the lead byte.
constexpr int digitRadix = 64, digitZero = 14;
constexpr int maxSpeed = 60000;

// An argument is stored as value + offset, in digits of which the first may exceed the radix.
struct Argument {
    int digits = 0;
    int lowest = 0, highest = 0;
    int offset = 0;
    // MakeEscape writes this byte but ReadEscape doesn't ask for it; it only checks that the
    // digits are there.
    bool endByte = false;  // one more lead byte follows the digits
};
constexpr Argument distance{.digits = 2, .lowest = -5000, .highest = 5000, .offset = 5000, .endByte = true};
constexpr Argument iconNumber{.digits = 3, .highest = 9999};
constexpr Argument colorOrDefault{.digits = 3, .lowest = -1, .highest = 9999, .offset = 1};

struct Format {
    EscapeCode code = EscapeCode::None;
    std::string_view source = {};
    Argument argument = {};
    bool droppedFromNames = false;

    // The whole escape in bytes: 3 + 3 + 1 = 7 for Color, whose length byte is therefore 6.
    constexpr int Size() const { return escapeHeaderSize + argument.digits + argument.endByte; }
};

constexpr auto formats = [] {
    using enum EscapeCode;
    constexpr bool dropped = true, endByte = true;
    constexpr Format rows[] = {
        {Backslash, "\\\\"},
        {Color, "\\c[", {3, 0, 9999, 0, endByte}},
        {FontSize, "\\f[", {2, 2, 999, 0, endByte}, dropped},
        {LineHeight, "\\m[", {2, 1, 10000, 0, endByte}},
        {EdgeOn, "\\E"},
        {EdgeOff, "\\N"},
        {Narrowing, "\\-[", {1, -100, 100, 120 - digitZero}},
        {Ruby, "\\r["},
        {InstantOff, "\\<"},
        {Speed, "\\sp[", {3, 1, maxSpeed, 0, endByte}},
        {Pause, "\\."},
        {KeyWait, "\\!"},
        {AutoClose, "\\^"},
        {FontSlot, "\\font[", {1, 1 - digitZero, 255 - digitZero, 0, endByte}},  // whatever makes a byte other than 0
        {LineSpacing, "\\space[", {2, -1000, 1000, 1000}},
        {AlignLeft, "<L>"},
        {AlignCenter, "<C>"},
        {AlignRight, "<R>"},
        {Icon, "\\i[", iconNumber, dropped},
        {Image, "\\img["},
        {MoveX, "\\mx[", distance, dropped},
        {MoveY, "\\my[", distance, dropped},
        {SmoothOn, "\\A+"},
        {SmoothOff, "\\A-"},
        {PenX, "\\ax[", distance, dropped},
        {PenY, "\\ay[", distance, dropped},
        {SharpIcon, "\\iS[", iconNumber, dropped},
        {InstantOn, "\\>"},
        {EdgeColor, "\\cE[", colorOrDefault, dropped},
        {SharpImage, "\\imgS["},
        {EdgeWidth, "\\wE[", {2, 1, 5, 0, endByte}, dropped},
        {ShadowColor, "\\cS[", colorOrDefault, dropped},
        {IconSize, "\\isize[", {3, 0, 999}},
        {LineStart, "\\bx[", distance},
        {FontSizeChange, "\\f+[", distance},
        {ShadowOn, "\\sh+"},
        {ShadowOff, "\\sh-"},
    };
    // Numbers without a row, such as 8 or 28, keep the default Format, whose code is None.
    // FormatOf gives the same for numbers beyond the table.
    std::array<Format, escapeCodeCount> byCode;
    for (const Format& row : rows) byCode[static_cast<size_t>(row.code)] = row;
    return byCode;
}();

const Format& FormatOf(uint8_t code) { return formats[code < formats.size() ? code : 0]; }
const Format& FormatOf(EscapeCode code) { return FormatOf(static_cast<uint8_t>(code)); }

std::string HeaderOf(const Format& format) {
    return {escapeLead, static_cast<char>(format.Size() - 1), static_cast<char>(format.code)};
}

// The codes kept their numbers, except that 31 was a second backslash.
const Format& FormatOfOldCode(uint8_t code) {
    // 31 now belongs to SharpIcon, so it has to be caught before the table is asked. Codes above
    // 32 count as unknown here even though the table has them.
    constexpr uint8_t secondBackslash = 31, lastOldCode = 32;
    if (code == secondBackslash) return FormatOf(EscapeCode::Backslash);
    return code <= lastOldCode ? FormatOf(code) : FormatOf(EscapeCode::None);
}

// The text with every escape for which `replacement` has a text replaced by it.
template <class Replacement>
std::string ReplaceEscapes(std::string_view text, Replacement replacement) {
    std::string result;
    for (size_t lead; (lead = text.find(escapeLead)) != text.npos;) {
        result += text.substr(0, lead);
        text.remove_prefix(lead);
        // A cut-off escape yields whatever bytes are left; ReadEscape then rejects them and they
        // are copied unchanged. At least one byte is taken, so the loop always ends.
        const std::string_view stored = text.substr(0, SizeOfFirstElement(text));
        const auto escape = ReadEscape(stored);
        result += escape ? replacement(FormatOf(escape->code)).value_or(stored) : stored;
        text.remove_prefix(stored.size());
    }
    return result += text;
}

}  // namespace

std::optional<Escape> ReadEscape(std::string_view text) {
    if (text.size() < escapeHeaderSize || text[0] != escapeLead) return std::nullopt;
    const Format& format = FormatOf(static_cast<uint8_t>(text[2]));
    // The stored length decides the size, not the table. An escape longer than its format is
    // accepted and its extra bytes are skipped, and an unknown code still gives a size, with None
    // and the value 0.
    const int size = static_cast<uint8_t>(text[1]) + 1;
    if (size < escapeHeaderSize + format.argument.digits || static_cast<size_t>(size) > text.size())
        return std::nullopt;
    int stored = 0;
    for (const char digit : text.substr(escapeHeaderSize, format.argument.digits)) {
        // The cast matters because the first digit can pass 127. For MoveX the bytes 170 and 30
        // give 156 * 64 + 16 = 10000, and less the offset that is 5000.
        stored = stored * digitRadix + static_cast<uint8_t>(digit) - digitZero;
    }
    return Escape{format.code, stored - format.argument.offset, size};
}

std::string MakeEscape(EscapeCode code, int value) {
    const Format& format = FormatOf(code);
    const Argument& argument = format.argument;
    const bool asksForDefault = code == EscapeCode::Speed && value <= 0;
    // The default speed bypasses the clamp, which would cut 65535 down to 60000. It still fits
    // three digits: 15, 63 and 63.
    int rest = asksForDefault ? defaultSpeedArgument : std::clamp(value, argument.lowest, argument.highest);
    rest += argument.offset;

    std::string escape = HeaderOf(format);
    // Filling with the lead byte also writes the end byte, which the loop below leaves alone.
    escape.resize(format.Size(), escapeLead);
    for (int i = argument.digits - 1; i >= 0; --i, rest /= digitRadix) {
        // Digits are written from the last to the first, and the first takes all that remains.
        // MoveX with 0 stores 5000 = 78 * 64 + 8, so the escape is the bytes 1, 5, 24, 92, 22, 1.
        escape[escapeHeaderSize + i] = static_cast<char>((i == 0 ? rest : rest % digitRadix) + digitZero);
    }
    return escape;
}

std::string_view SourceOfEscape(EscapeCode code) { return FormatOf(code).source; }

bool TakesNumber(EscapeCode code) { return FormatOf(code).argument.digits > 0; }

// A lead byte counts itself and the length behind it, whether or not the code is known. The size
// is at least 1 even for a malformed character, which the loops that advance by it depend on.
size_t SizeOfFirstElement(std::string_view text) {
    int size = 1;
    if (text[0] == escapeLead && text.size() > 1) {
        size += static_cast<uint8_t>(text[1]);
    } else if (static_cast<uint8_t>(text[0]) >= 0x80) {
        size = std::max(qz::GetCharByteLength(qz::charCode::utf8, text.data()), 1);
    }
    return std::min<size_t>(size, text.size());
}

// A plain find could stop inside an argument: MoveX with 56 stores 5056 = 79 * 64, and the digit
// 79 becomes the byte 93, which is "]".
size_t FindOutsideEscapes(std::string_view text, char wanted) {
    for (size_t at = 0; at < text.size(); at += text[at] == escapeLead ? SizeOfFirstElement(text.substr(at)) : 1) {
        if (text[at] == wanted) return at;
    }
    return text.npos;
}

// Inserts the length byte: an old Color escape of 1, 2, three digits and 1 becomes 1, 6, 2, the
// digits and 1. A lead byte with an unknown code is copied as it is.
std::string UpgradeOldEscapes(std::string_view text) {
    constexpr size_t oldHeaderSize = 2;
    std::string result;
    while (!text.empty()) {
        const bool hasHeader = text[0] == escapeLead && text.size() >= oldHeaderSize;
        const Format& format = hasHeader ? FormatOfOldCode(text[1]) : FormatOf(EscapeCode::None);
        size_t unchanged = 1;
        if (format.code != EscapeCode::None) {
            result += HeaderOf(format);
            text.remove_prefix(oldHeaderSize);
            // The argument is copied in one go, since its end byte equals the lead byte and would
            // otherwise be read as the next escape.
            unchanged = std::min<size_t>(format.Size() - escapeHeaderSize, text.size());
        }
        result += text.substr(0, unchanged);
        text.remove_prefix(unchanged);
    }
    return result;
}

std::string RevertArglessEscapes(std::string_view text) {
    return ReplaceEscapes(text, [](const Format& format) -> std::optional<std::string_view> {
        // Tested first because the source of Backslash is two backslashes, while the name needs
        // one.
        if (format.code == EscapeCode::Backslash) return "\\";
        if (format.droppedFromNames) return "";
        if (format.code != EscapeCode::None && format.argument.digits == 0) return format.source;
        // What is left takes a number, such as Color or Speed, or is unknown; its stored bytes
        // stay in the result.
        return std::nullopt;
    });
}

// Two flags follow the plain text behind Ruby and Image. A Ruby escape followed by "AB,cd]E" gives
// "ABE": the base is kept, the comma starts an argument, and everything up to and with "]" is
// skipped.
std::string PlainTextOf(std::string_view text) {
    std::string plain;
    bool inRubyBase = false, inArgument = false;
    for (size_t size; !text.empty(); text.remove_prefix(size)) {
        size = SizeOfFirstElement(text);
        const EscapeCode code = ReadEscape(text).value_or(Escape{}).code;
        if (inArgument) {
            // Elements are tested whole, so a "]" byte inside an escape doesn't end the argument.
            inArgument = text[0] != ']';
        } else if (code == EscapeCode::Image || code == EscapeCode::SharpImage || (inRubyBase && text[0] == ',')) {
            inRubyBase = false;
            inArgument = true;
        } else if (code == EscapeCode::Ruby) {
            inRubyBase = true;
        } else if (code == EscapeCode::Backslash || text[0] == '\0') {
            // A zero byte also comes out as a backslash.
            plain += '\\';
        } else if (text[0] != escapeLead) {
            plain += text.substr(0, size);
        }
    }
    return plain;
}

std::string DecodeEscapedBackslashes(std::string_view text) {
    return ReplaceEscapes(text, [](const Format& format) -> std::optional<std::string_view> {
        if (format.code == EscapeCode::Backslash) return "\\";
        return std::nullopt;
    });
}
