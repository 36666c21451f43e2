// Formatted input: the library's own scanf, for every char code.
#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstring>

#include "QzChar.h"
#include "QzCharString.h"

namespace qz {

namespace {

// Reads values out of a text as a scanf-style format asks. A Scanner turns both texts into UTF-32
// and moves two pointers through them, `next_` in the format and `in_` in the input. Convert
// parses a directive into `suppressed_`, `width_` and `size_`, and the Read methods use up the
// field and store the result. Destination hands out the pointers from the va_list in the order of
// the conversions and counts them, so the arguments must match the format in order and type. The
// first conversion that fails ends the scan.
bool IsSpace(char32_t character) {
    return character == ' ' || character == '\t' || character == '\n' || character == '\r';
}

// Larger than any radix in use, so one comparison with the radix rejects everything that isn't a
// digit.
constexpr int noDigit = 99;

// The value of a digit, letters of either case included; noDigit for anything else.
int DigitValue(char32_t character) {
    if (character >= '0' && character <= '9') return static_cast<int>(character - '0');
    // Setting this bit turns upper case into lower case: 0x41 becomes 0x61.
    const char32_t letter = character | 0x20;
    return letter >= 'a' && letter <= 'f' ? static_cast<int>(letter - 'a') + 10 : noDigit;
}

class Scanner {
public:
    // "c" and "s" store text in ownCode_, "C" and "S" in otherCode_.
    Scanner(int code, bool wideCall, int narrowArgumentCode, int wideArgumentCode, const void* text, va_list arguments)
        : code_(code),
          ownCode_(wideCall ? wideArgumentCode : narrowArgumentCode),
          otherCode_(wideCall ? narrowArgumentCode : wideArgumentCode),
          text_(ReadCharCodeString(code, text)) {
        va_copy(arguments_, arguments);
    }
    ~Scanner() { va_end(arguments_); }
    Scanner(const Scanner&) = delete;
    Scanner& operator=(const Scanner&) = delete;

    // The number of values stored.
    int Scan(const void* format) {
        const std::u32string characters = ReadCharCodeString(code_, format);
        // `next_` points into this local string, so it must outlive the loop.
        next_ = characters.c_str();
        while (*next_) {
            if (IsSpace(*next_)) {
                while (IsSpace(*next_)) ++next_;
                // White space in the format matches any amount of it, none included. The scan ends
                // if nothing follows in the text.
                if (!SkipSpaces()) break;
            } else if (*next_ != '%') {
                MatchLiteral();
            } else if (*++next_ == '%') {
                // "%%" takes one character of the text, whichever it is, but doesn't step over the
                // end.
                in_ += *in_ != 0;
                ++next_;
            } else if (!Convert()) {
                break;
            }
        }
        // Values stored before a failure still count. The result is never negative, even for an
        // empty text.
        return stored_;
    }

private:
    // False at the end of the text.
    bool SkipSpaces() {
        while (IsSpace(*in_)) ++in_;
        return *in_ != 0;
    }

    // A character that differs is consumed too, and doesn't end the scan.
    void MatchLiteral() {
        // After the first difference the rest of the literal is passed over without taking more
        // text: "abc" against "axd" consumes "ax" and leaves the "d".
        for (bool matches = true; *next_ && *next_ != '%' && !IsSpace(*next_); ++next_) {
            if (matches && *in_) matches = *in_++ == *next_;
        }
    }

    // One directive; false ends the scan.
    bool Convert() {
        suppressed_ = *next_ == '*';
        if (suppressed_) ++next_;
        // INT_MAX stands for no width. An explicit width is built up from 0, which lets a written
        // 0 be told apart and end the scan below.
        width_ = DigitValue(*next_) < 10 ? 0 : INT_MAX;
        // The clamp comes before the multiplication, so the width can't overflow however many
        // digits the format has.
        for (; DigitValue(*next_) < 10; ++next_) width_ = std::min(width_, INT_MAX / 10 - 1) * 10 + DigitValue(*next_);
        size_ = 0;
        if (*next_ == 'I' && next_[1] == '6' && next_[2] == '4') {
            size_ = 'I';
            next_ += 3;
        } else if (const char32_t letter = *next_ | 0x20; letter == 'h' || letter == 'l') {
            size_ = letter;
            ++next_;
        }
        if (width_ == 0 || *next_ == 0) return false;

        const char32_t conversion = *next_;
        // All conversions but "c" skip leading white space, "[" included.
        if (conversion != 'c' && conversion != 'C' && !SkipSpaces()) return false;
        switch (conversion) {
            case 'c':
            case 'C':
                // Without a width, "c" takes a single character.
                if (width_ == INT_MAX) width_ = 1;
                ++next_;
                return *in_ && ReadText(conversion == 'c' ? ownCode_ : otherCode_, false);
            case 's':
            case 'S':
                ++next_;
                return ReadText(conversion == 's' ? ownCode_ : otherCode_, true);
            case '[':
                ++next_;
                // A size prefix before "[" ends the scan.
                return size_ == 0 && ReadSet();
        }
        switch (conversion | 0x20) {
            case 'd':
            case 'u':
                ++next_;
                return ReadInteger(10);
            case 'i':
                ++next_;
                // Radix 0 lets the prefix of the number decide.
                return ReadInteger(0);
            case 'o':
                ++next_;
                return ReadInteger(8);
            case 'x':
                ++next_;
                return ReadInteger(16);
            case 'e':
            case 'f':
            case 'g':
                ++next_;
                return ReadFloat();
            default:
                return true;  // no conversion: the character stands for itself
        }
    }

    // Takes a character of the field; false when the field or the text ends with it.
    bool Step() {
        // Must be called only while a character is left, since it moves on before it looks. The
        // callers have each just recognized that character.
        ++in_;
        return --width_ > 0 && *in_;
    }

    std::string ReadDigits(int radix) {
        std::string digits;
        // The end of the text is no digit either, so it stops the loop too.
        while (width_ > 0 && DigitValue(*in_) < radix && digits.size() < longestRun) {
            // Digits are kept as values from 0 to 15, not as characters, so callers can calculate
            // with them directly.
            digits += static_cast<char>(DigitValue(*in_));
            Step();
        }
        return digits;
    }

    bool ReadInteger(int radix) {
        const bool negative = *in_ == '-';
        // A minus with nothing behind it in the field is no number.
        if (negative && !Step()) return false;
        if (radix == 0) {
            radix = 10;
            if (*in_ == '0') {
                if (!Step()) return false;
                // "0x1F" is read in radix 16 and "017" in radix 8; without a leading zero it stays
                // 10.
                radix = *in_ == 'x' ? 16 : 8;
                if (radix == 16 && !Step()) return false;
            }
        }
        const std::string digits = ReadDigits(radix);
        if (digits.empty()) return false;
        uint64_t value = 0;
        // Too many digits wrap around modulo 2 to the 64th, and Store then keeps the low bits.
        // "-1" is thus stored as 0xFFFFFFFF in 32 bits, which an int reads as -1.
        for (const char digit : digits) value = value * radix + digit;
        if (negative) value = 0 - value;
        // The prefix decides how many bytes are written: 8 for "I64", 2 for "h", otherwise 4, also
        // for "l".
        if (size_ == 'I') return Store<uint64_t>(value);
        return size_ == 'h' ? Store<uint16_t>(value) : Store<uint32_t>(value);
    }

    bool ReadFloat() {
        const bool negative = *in_ == '-';
        if (negative && !Step()) return false;
        const std::string whole = ReadDigits(10);
        std::string fraction;
        if (width_ > 0 && *in_ == '.') {
            Step();
            fraction = ReadDigits(10);
        }
        // ".5" and "5." are numbers, a point alone isn't.
        if (whole.empty() && fraction.empty()) return false;
        int exponent = 0;
        if (width_ > 0 && (*in_ | 0x20) == 'e') {
            Step();
            const bool negativeExponent = *in_ == '-';
            if (width_ > 0 && (*in_ == '+' || *in_ == '-')) Step();
            constexpr int largestExponent = 9999;  // beyond a few hundred nothing changes any more
            // An "e" without digits behind it is consumed and leaves the exponent at 0.
            for (const char digit : ReadDigits(10)) exponent = std::min(exponent * 10 + digit, largestExponent);
            if (negativeExponent) exponent = -exponent;
        }

        double wholePart = 0, fractionPart = 0, scale = 1, factor = 1;
        // Runs from the last digit to the first, with the factor growing: "123" adds 3, 20 and
        // 100.
        for (auto digit = whole.rbegin(); digit != whole.rend(); ++digit, factor *= 10) wholePart += *digit * factor;
        factor = 1;
        // The factor shrinks before its use, so "25" adds 2 tenths and 5 hundredths.
        for (const char digit : fraction) fractionPart += digit * (factor /= 10);
        for (; exponent > 0; --exponent) scale *= 10;
        for (; exponent < 0; ++exponent) scale /= 10;
        double value = (fractionPart + wholePart) * scale;
        if (negative) value = -value;
        // Only "l" stores a double; without it the argument must point to a float.
        return size_ == 'l' ? Store<double>(value) : Store<float>(value);
    }

    bool ReadText(int code, bool isWord) {
        auto* out = static_cast<char*>(Destination());
        const int unit = GetCharCodeUnitSize(code);
        const auto put = [&](uint32_t character) {
            const int bytes = WriteCharCode(code, character, out);
            if (out) out += bytes;
            // The width counts units of the stored code, not characters: a two-byte Shift-JIS
            // character uses up two. The lower bound of 1 avoids a division by 0.
            width_ -= bytes / std::max(unit, 1);
        };
        for (; *in_ && width_ > 0 && !(isWord && IsSpace(*in_)); ++in_) {
            const uint32_t character = ConvertCharCodeChar(*in_, code_, code);
            // Characters that the target code lacks are left out and use up no width.
            if (character != 0) put(character);
        }
        // The terminator comes on top of the width, so the argument of "%5s" needs six units. "c"
        // stores none.
        if (isWord) put(0);
        return true;
    }

    bool ReadSet() {
        const bool inverted = *next_ == '^';
        if (inverted) ++next_;
        std::u32string set;
        for (bool mayBeginRange = false; *next_ != ']'; ++next_) {
            // A set without its closing bracket ends the scan before an argument is fetched.
            if (*next_ == 0) return false;
            // "-" makes a range only between two characters. In front of "]", next to "[" or right
            // after another range it stands for itself, so "a-c-e" holds a, b, c, "-" and e.
            if (*next_ == '-' && mayBeginRange && next_[1] != 0 && next_[1] != '[' && next_[1] != ']') {
                // Sorting the ends lets "c-a" mean the same as "a-c". The masks keep the range
                // within 256 values.
                const auto [first, last] = std::minmax({next_[-1] & 0xFF, next_[1] & 0xFF});
                for (char32_t character = first; character <= last; ++character) set += character;
                ++next_;
                mayBeginRange = false;
            } else {
                set += *next_;
                mayBeginRange = *next_ != '[';
            }
        }
        ++next_;

        auto* out = static_cast<char*>(Destination());
        const auto put = [&](char32_t character) {
            const int bytes = WriteCharCode(code_, character, out);
            if (out) out += bytes;
        };
        // Goes on while a plain set contains the character or an inverted one doesn't. The width
        // counts characters here, and no match at all still stores an empty text.
        for (; *in_ && width_ > 0 && (set.find(*in_) == set.npos) == inverted; ++in_, --width_) put(*in_);
        put(0);
        return true;
    }

    // The next argument; null for a value that isn't wanted.
    void* Destination() {
        // A suppressed value takes no argument and isn't counted.
        if (suppressed_) return nullptr;
        ++stored_;
        return va_arg(arguments_, void*);
    }
    template <class Value, class Read>
    bool Store(Read read) {
        const auto value = static_cast<Value>(read);
        // Copying bytes asks no alignment of the caller's pointer. A null argument is skipped,
        // though it has been counted.
        if (void* destination = Destination()) std::memcpy(destination, &value, sizeof value);
        return true;
    }

    // The most digits that one call of ReadDigits takes; further ones stay in the text.
    static constexpr size_t longestRun = 255;

    const int code_, ownCode_, otherCode_;
    const std::u32string text_;
    // Has to be declared behind text_, because members are initialized in this order. Copying is
    // ruled out since the pointer would still lead into the old object.
    const char32_t* in_ = text_.c_str();
    const char32_t* next_ = nullptr;  // in the format
    va_list arguments_;
    int stored_ = 0;

    // What the directive at hand asks for.
    bool suppressed_ = false;
    // What is left of the field; it counts down while reading.
    int width_ = 0;
    // 'h', 'l' or 'I' (for "I64"), or 0 without a prefix.
    char32_t size_ = 0;
};

}  // namespace

int CharCodeVsscanf(int code, bool wideCall, int narrowArgumentCode, int wideArgumentCode, const void* text,
                    const void* format, va_list arguments) {
    return Scanner(code, wideCall, narrowArgumentCode, wideArgumentCode, text, arguments).Scan(format);
}

int CharCodeSscanf(int code, bool wideCall, int narrowArgumentCode, int wideArgumentCode, const void* text,
                   const void* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // The Scanner works on a copy of the list, so this one is still ended here.
    const int stored = CharCodeVsscanf(code, wideCall, narrowArgumentCode, wideArgumentCode, text, format, arguments);
    va_end(arguments);
    return stored;
}

}  // namespace qz
