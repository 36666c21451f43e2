// Formatted output: the library's own printf, for every char code.
#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>

#include "QzChar.h"
#include "QzCharFormat.h"
#include "QzCharString.h"
#include "QzCodePage.h"

namespace qz {

namespace {

// Builds printf-style text in any char code the library can write. The functions at the end choose
// the codes and a byte limit and run one Formatter, which turns the format into UTF-32 and walks
// through it. Plain characters are written directly; a "%" is parsed into a Directive, and Perform
// picks the method that fetches the argument and writes it. Output gathers in one string, checked
// against the limit at each addition. Arguments come from a single va_list in the order of the
// format, so a directive that fetches the wrong type upsets those behind it.
struct Codes {
    int output;
    bool wideCall;
    int narrowArgument;
    int wideArgument;

    // "c" and "s" take the call's own kind of text, "C" and "S" the other one.
    int OfArgument(char32_t conversion) const {
        // For a narrow call, "s" compares true with false and takes the narrow code, while "S"
        // compares false with false and takes the wide one. A wide call swaps them.
        return (conversion == 'c' || conversion == 's') == wideCall ? wideArgument : narrowArgument;
    }
};

struct Directive {
    bool left = false, plus = false, space = false, alternate = false, zero = false;
    // -1 means not given. As a width it never leads to padding; as a precision it lifts the limit
    // of a string and gives floating-point numbers their default.
    int width = -1, precision = -1;
    // 16, 32 or 64; only integers look at it.
    int bits = 32;
    char32_t conversion = 0;  // 0 when the format breaks off before one

    // A minus comes first, and "+" wins over a space.
    std::string Sign(bool negative) const { return negative ? "-" : plus ? "+" : space ? " " : ""; }
};

bool IsOneOf(char32_t character, std::string_view characters) {
    // Without the range check the cast would cut 0x164 down to 0x64 and take it for a "d". The 0
    // at the end of a format is found in none of the lists.
    return character < 0x80 && characters.find(static_cast<char>(character)) != characters.npos;
}
bool IsDigit(char32_t character) { return character >= '0' && character <= '9'; }

class Formatter {
public:
    // `limit` is the most bytes to write, without a terminator.
    Formatter(const Codes& codes, size_t limit, va_list arguments) : codes_(codes), limit_(limit) {
        // Works on a copy of its own, which the destructor ends. Copying a Formatter is ruled out
        // because it would share that list.
        va_copy(arguments_, arguments);
    }
    ~Formatter() { va_end(arguments_); }
    Formatter(const Formatter&) = delete;
    Formatter& operator=(const Formatter&) = delete;

    // The text in bytes of the output code.
    std::string Format(const void* format) {
        // `next_` points into this string, so it has to live until the loop is done.
        const std::u32string characters = ReadCharCodeString(codes_.output, format);
        next_ = characters.c_str();
        // Once the text is full, the remaining directives are not performed and their arguments
        // not fetched.
        while (*next_ && text_.size() < limit_) {
            // Of "%%" the first sign is skipped here and the second written as a plain character.
            const bool isDirective = *next_ == '%' && next_[1] != '%';
            if (*next_ == '%') ++next_;
            if (isDirective) {
                Perform(ReadDirective());
            } else if (!Put(*next_++)) {
                break;
            }
        }
        return std::move(text_);
    }

private:
    // Stops behind the conversion character, or at the one that can't belong to the directive.
    Directive ReadDirective() {
        Directive read;
        // `flagsClosed` ends the flags, `precisionOpen` sends numbers to the precision instead of
        // the width, and `sizeSeen` rules out further numbers.
        bool flagsClosed = false, precisionOpen = false, sizeSeen = false;
        for (;; ++next_) {
            if (IsOneOf(*next_, " #+-")) {
                // Returns with conversion 0, so nothing is performed, and Format goes on with this
                // character as plain text.
                if (flagsClosed) return read;
                read.space |= *next_ == ' ';
                read.alternate |= *next_ == '#';
                read.plus |= *next_ == '+';
                read.left |= *next_ == '-';
            } else if (*next_ == '.') {
                if (precisionOpen) return read;
                flagsClosed = precisionOpen = true;
                // A point without digits means precision 0.
                read.precision = 0;
            } else if (*next_ == '0' && !flagsClosed) {
                // Only a zero in front of the width is a flag: in "%08d" the 0 lands here and the
                // 8 becomes the width.
                read.zero = true;
            } else if (IsDigit(*next_) || *next_ == '*') {
                if (sizeSeen) return read;
                // Digits close the flags but "*" doesn't, so "%*-d" is still left-aligned.
                flagsClosed |= *next_ != '*';
                (precisionOpen ? read.precision : read.width) = ReadNumber();
            } else if (IsOneOf(*next_, "hlwI")) {
                flagsClosed = precisionOpen = sizeSeen = true;
                read.bits = ReadSize();
            } else {
                // An unknown character is not consumed and comes out as plain text.
                if (IsOneOf(*next_, "cCdiouxXpeEfgGaAsSnZ")) read.conversion = *next_++;
                return read;
            }
        }
    }

    // Reads digits, or the argument of a "*", and stops at the last character. -1 stands for any number below 0.
    int ReadNumber() {
        if (*next_ == '*') return std::max(va_arg(arguments_, int), -1);
        // Unsigned, so that too many digits wrap around instead of overflowing. A result with the
        // top bit set counts as negative and becomes -1.
        uint32_t number = *next_ - '0';
        // Looks one character ahead, because the caller's loop steps over the last digit itself.
        for (; IsDigit(next_[1]); ++next_) number = number * 10 + (next_[1] - '0');
        return std::max(static_cast<int>(number), -1);
    }
    // The bits of an integer with that size prefix. Stops at the last character of the prefix.
    int ReadSize() {
        if (*next_ == 'h') return 16;
        const bool isI32 = *next_ == 'I' && next_[1] == '3' && next_[2] == '2';
        const bool isI64 = *next_ == 'I' && next_[1] == '6' && next_[2] == '4';
        const bool isLongLong = *next_ == 'l' && next_[1] == 'l';
        // Moves to the "4" of "I64", the "2" of "I32" or the second "l"; the caller steps past it.
        // A single "l" means 32 bits, as on Windows.
        next_ += isI32 || isI64 ? 2 : isLongLong ? 1 : 0;
        return isI64 || isLongLong ? 64 : 32;
    }

    void Perform(const Directive& directive) {
        const char32_t conversion = directive.conversion;
        if (IsOneOf(conversion, "diouxXp")) {
            PutInteger(directive);
        } else if (IsOneOf(conversion, "eEfgGaA")) {
            PutFloat(directive);
        } else if (IsOneOf(conversion, "cC")) {
            PutCharacter(directive);
        } else if (IsOneOf(conversion, "sS")) {
            PutString(directive);
        }
    }

    // Takes a copy, as the precision and the zero flag are changed on the way.
    void PutInteger(Directive directive) {
        const char32_t conversion = directive.conversion;
        const bool isSigned = IsOneOf(conversion, "di");
        uint64_t value;
        if (conversion == 'p') {
            value = reinterpret_cast<uintptr_t>(va_arg(arguments_, void*));
            // Pointers get at least eight digits, whatever precision the format names.
            directive.precision = 8;
        } else if (directive.bits == 64) {
            value = va_arg(arguments_, uint64_t);
        } else {
            // Short arguments arrive promoted to int and are narrowed here: -1 gives 65535 for
            // "hu" and 4294967295 for "u".
            const int slot = va_arg(arguments_, int);
            const bool isShort = directive.bits == 16;
            if (isSigned) {
                value = static_cast<int64_t>(isShort ? static_cast<int16_t>(slot) : slot);
            } else {
                value = isShort ? static_cast<uint16_t>(slot) : static_cast<uint32_t>(slot);
            }
        }
        const bool negative = isSigned && static_cast<int64_t>(value) < 0;
        // Unsigned negation also holds for the smallest 64-bit number, whose magnitude has no
        // signed form.
        if (negative) value = 0 - value;

        // The longest case is 64 bits in octal, which takes 22 digits. No terminator is written.
        char digits[24];
        const int radix = conversion == 'o' ? 8 : IsOneOf(conversion, "xXp") ? 16 : 10;
        std::string text(digits, std::to_chars(digits, std::end(digits), value, radix).ptr);
        const bool upper = IsOneOf(conversion, "Xp");
        if (upper) std::ranges::transform(text, text.begin(), [](char c) { return c >= 'a' ? c - 'a' + 'A' : c; });

        std::string lead = isSigned ? directive.Sign(negative) : "";
        if (directive.alternate && radix == 8) lead = "0";
        if (directive.alternate && radix == 16) lead = upper ? "0X" : "0x";
        // A precision cancels the zero flag: 5 with "%08.3d" becomes "005" behind five spaces.
        if (directive.precision >= 0) directive.zero = false;
        PutNumber(directive, lead, directive.precision - static_cast<int64_t>(text.size()), text);
    }

    void PutFloat(const Directive& directive) {
        const double value = va_arg(arguments_, double);
        // FormatFloatText wants a value without sign, so the sign is written separately.
        const std::string text = FormatFloatText(std::fabs(value), static_cast<char>(directive.conversion),
                                                 directive.precision, directive.alternate);
        PutNumber(directive, directive.Sign(value < 0), 0, text);
    }

    void PutNumber(const Directive& directive, std::string_view lead, int64_t zeros, std::string_view digits) {
        // A number longer than its precision gives a negative count, which must not enter the sum
        // below.
        zeros = std::max<int64_t>(zeros, 0);
        const int64_t fill = directive.width - static_cast<int64_t>(lead.size() + zeros + digits.size());
        if (!directive.left && !directive.zero) Fill(' ', fill);
        for (const char character : lead) Put(character);
        // Zeros for the width go behind the sign: -5 with "%05d" is written as "-", "000", "5".
        // Left alignment wins over them.
        if (!directive.left && directive.zero) Fill('0', fill);
        Fill('0', zeros);
        for (const char character : digits) Put(character);
        if (directive.left) Fill(' ', fill);
    }

    void PutCharacter(const Directive& directive) {
        const int code = codes_.OfArgument(directive.conversion);
        const int unit = GetCharCodeUnitSize(code);
        uint32_t character = 0;
        // The argument arrives as an int, so a char above 0x7F may carry sign bits. The mask keeps
        // one unit: 0xFFFFFF82 becomes 0x82 for one byte.
        if (unit > 0) character = va_arg(arguments_, uint32_t) & (UINT32_MAX >> (32 - 8 * unit));
        character = ConvertCharCodeChar(character, code, codes_.output);
        if (!directive.left) Fill(directive.zero ? '0' : ' ', directive.width - 1);
        Put(character);
        if (directive.left) Fill(' ', directive.width - 1);
    }

    void PutString(const Directive& directive) {
        const void* text = va_arg(arguments_, const void*);
        // A null text writes nothing, not even the padding, but its argument has been used up.
        if (!text) return;
        const int code = codes_.OfArgument(directive.conversion);
        const int unit = GetCharCodeUnitSize(codes_.output);
        std::string converted;
        if (code != codes_.output) {
            // The first call measures and the second converts. If the conversion isn't possible,
            // one unit of zero bytes remains and serves as an empty text.
            converted.resize(std::max(ConvertCharCodeString(text, -1, code, nullptr, 0, codes_.output), unit));
            ConvertCharCodeString(text, -1, code, converted.data(), converted.size(), codes_.output);
            text = converted.data();
        }
        // Precision counts units of the output code, not characters: 3 allows 6 bytes of UTF-16.
        // The factor of type size_t keeps the product from being computed as int.
        const size_t longest = directive.precision < 0 ? SIZE_MAX : size_t{1} * directive.precision * unit;
        const size_t bytes = CountTextBytes(text, unit, longest);
        const int64_t fill = directive.width - static_cast<int64_t>(bytes / unit);
        if (!directive.left) Fill(directive.zero ? '0' : ' ', fill);
        text_.append(static_cast<const char*>(text), std::min(bytes, limit_ - text_.size()));
        if (directive.left) Fill(' ', fill);
    }

    // False when the character doesn't fit. Nothing of it is written then.
    bool Put(uint32_t character) {
        char bytes[longestCharacter];
        // Writing to a local buffer with the remaining room given means that text_ grows by a
        // complete character or by nothing.
        const int length = WriteCharCode(codes_.output, character, bytes, limit_ - text_.size());
        text_.append(bytes, length);
        return length > 0;
    }
    void Fill(char character, int64_t count) {
        // Stops at the first character without room, so a huge width costs no more than the limit.
        while (count-- > 0 && Put(character)) {
        }
    }

    const Codes codes_;
    // In bytes, not units.
    const size_t limit_;
    va_list arguments_;
    const char32_t* next_ = nullptr;
    std::string text_;
};

}  // namespace

int CharCodeVsnprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                      size_t size, const void* format, va_list arguments) {
    const int unit = GetCharCodeUnitSize(outputCode);
    if (unit < 0 || size == 0) return 0;
    const Codes codes{outputCode, wideCall, narrowArgumentCode, wideArgumentCode};
    // `size` counts units including the terminator: 10 units of 2 bytes leave 18 bytes for text.
    const size_t limit = (std::min<size_t>(size, INT_MAX) - 1) * unit;
    std::string text = Formatter(codes, limit, arguments).Format(format);
    const int units = static_cast<int>(text.size()) / unit;
    text.append(unit, '\0');
    // The buffer is written only after formatting has ended, so it may itself be among the
    // arguments. The return value is the number of units written, not the length an unlimited text
    // would have had.
    text.copy(static_cast<char*>(buffer), text.size());
    return units;
}

std::string CharVformat(const char* format, va_list arguments, int code) {
    // The format, "s" and the result share one code; "S" takes wide text.
    return Formatter({code, false, code, charCode::wide}, INT_MAX, arguments).Format(format);
}

std::u16string WCharVformat(const char16_t* format, va_list arguments) {
    const Codes codes{charCode::wide, true, GetNarrowCharCode(), charCode::wide};
    const std::string bytes = Formatter(codes, INT_MAX, arguments).Format(format);
    // The formatter counts in bytes, so the length is halved for the wide string.
    std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
    bytes.copy(reinterpret_cast<char*>(text.data()), bytes.size());
    return text;
}

std::string CharFormat(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = CharVformat(format, arguments);
    va_end(arguments);
    return text;
}

std::u16string WCharFormat(const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::u16string text = WCharVformat(format, arguments);
    va_end(arguments);
    return text;
}

}  // namespace qz
