// The digits of floating-point numbers, for the formatted output.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "QzCharFormat.h"

namespace qz {

namespace {

// Takes `count` digits off the fraction and puts them behind the text. True when what remains is above half a unit of
// the last one; exactly half is not rounded up.
bool AppendDigits(std::string& text, double fraction, int count, int radix, const char* digits) {
    for (; count > 0; --count) {
        // Each round moves the next digit in front of the point and cuts it off there.
        fraction *= radix;
        const int digit = static_cast<int>(fraction);
        text += digits[digit];
        fraction -= digit;
    }
    // Compares one digit further on, with 5 or 8. 0.375 with two digits leaves 0.5, which gives 5
    // > 5, so the text stays at 0.37.
    return fraction * radix > radix / 2;
}

constexpr int smallestFixedExponent = -4;  // of a number that "%g" writes without its exponent
constexpr size_t exponentDigits = 3;
constexpr char lowerDigits[] = "0123456789abcdef";
constexpr char upperDigits[] = "0123456789ABCDEF";

std::string FormatFixed(double value, int precision, bool alternate) {
    // The first pass writes the digits and learns whether to round. If so, one unit of the last
    // place is added to the value and a second pass writes the result, so carries need no code:
    // 9.96 with one decimal gives 9.9, then 10.06 gives "10.0".
    for (bool rounded = false;; rounded = true) {
        const double fraction = std::fmod(value, 1.0);
        double whole = value - fraction;
        std::string text;
        // Digits come out lowest first and are reversed below. The body runs at least once, so a
        // value below 1 still gets its "0".
        do {
            const int digit = static_cast<int>(std::fmod(whole, 10.0));
            text += lowerDigits[digit];
            whole = (whole - digit) / 10;
        } while (whole >= 1);
        std::ranges::reverse(text);
        if (precision > 0 || alternate) text += '.';
        const bool roundUp = AppendDigits(text, fraction, precision, 10, lowerDigits);
        if (!roundUp || rounded) return text;
        double unit = 1;
        for (int i = 0; i < precision; ++i) unit /= 10;
        value += unit;
    }
}

// A number as one digit, further digits and an exponent.
struct Scaled {
    double value;  // as rounded
    std::string digits;
    int exponent = 0;
};

Scaled Scale(double value, int precision, int base, int radix, const char* digits) {
    for (bool rounded = false;; rounded = true) {
        Scaled scaled{value, ""};
        double mantissa = value, unit = 1;
        // Zero must skip this loop, as multiplying would never bring it to 1. Infinity would never
        // leave the next one, so the value has to be finite. `unit` follows along as the worth of
        // the first digit's place.
        for (; mantissa != 0 && mantissa < 1; --scaled.exponent, unit /= base) mantissa *= base;
        for (; mantissa >= base; ++scaled.exponent, unit *= base) mantissa /= base;
        scaled.digits = lowerDigits[static_cast<int>(mantissa)];
        const bool roundUp = AppendDigits(scaled.digits, std::fmod(mantissa, 1.0), precision, radix, digits);
        if (!roundUp || rounded) return scaled;
        // From the first digit's place down to the last one's. The second pass scales anew, so
        // 9.96 turns from "99" into "10" with exponent 1.
        for (int i = 0; i < precision; ++i) unit /= radix;
        if (!std::isfinite(value + unit)) return scaled;  // no number is that large
        value += unit;
    }
}

// `digits` must not be empty, since substr(1) would throw.
std::string JoinDigits(const std::string& digits, bool alternate) {
    std::string text = digits.substr(0, 1);
    if (digits.size() > 1 || alternate) text += '.';
    return text + digits.substr(1);
}

std::string Exponent(char letter, int exponent, size_t digits) {
    std::string text = std::to_string(std::abs(exponent));
    // `digits` is a minimum: 5 becomes "e+005" with three, while a hexadecimal 3 stays "p+3" with
    // one.
    if (text.size() < digits) text.insert(0, digits - text.size(), '0');
    return std::string{letter, exponent < 0 ? '-' : '+'} + text;
}

// "1.#INF" and "1.#QNAN", cut and rounded up as if they were digits.
std::string FormatSpecial(double value, int precision, bool alternate) {
    std::string digits = std::isnan(value) ? "1#QNAN" : "1#INF";
    // Infinity with precision 2 is cut to "1#I", and the round-up makes it "1.#J". With precision
    // 0 only the "1" is left, unchanged.
    if (precision + 1 < static_cast<int>(digits.size())) {
        digits.resize(precision + 1);
        if (precision > 0) ++digits.back();
    }
    return JoinDigits(digits, alternate);
}

// The shorter of the fixed and the exponent form, `precision` digits in all.
std::string FormatGeneral(double value, char exponentLetter, int precision, bool alternate) {
    Scaled scaled = Scale(value, precision - 1, 10, 10, lowerDigits);
    // Drops trailing zeros, but keeps one digit for a value of 0.
    if (!alternate) scaled.digits.resize(std::max<size_t>(scaled.digits.find_last_not_of('0') + 1, 1));
    // With precision 6, 123456 has exponent 5 and stays fixed, while 1000000 has exponent 6 and
    // becomes "1e+006".
    if (scaled.exponent < smallestFixedExponent || scaled.exponent >= precision) {
        return JoinDigits(scaled.digits, alternate) + Exponent(exponentLetter, scaled.exponent, exponentDigits);
    }
    // 1234.5 has five digits and exponent 3, which leaves one decimal. 100 comes to -2, taken as
    // 0. The already rounded value is passed on, so the fixed form shows the digits that Scale
    // settled on.
    const int decimals = static_cast<int>(scaled.digits.size()) - 1 - scaled.exponent;
    return FormatFixed(scaled.value, std::max(decimals, 0), alternate);
}

}  // namespace

std::string FormatFloatText(double value, char conversion, int precision, bool alternate) {
    const bool isGeneral = conversion == 'g' || conversion == 'G';
    constexpr int defaultPrecision = 6;
    if (precision < 0) precision = defaultPrecision;
    // The general form counts all digits, the one before the point included, so it needs at least
    // one.
    if (isGeneral) precision = std::max(precision, 1);

    std::string special;
    if (!std::isfinite(value)) {
        special = FormatSpecial(value, isGeneral ? precision - 1 : precision, alternate);
        if (isGeneral) return special;
        // Pads to digit, point and `precision` places: "1.#INF" becomes "1.#INF00" for 6.
        if (precision > 0) special.resize(precision + 2, '0');
        value = 0;  // for the exponent
    }
    if (isGeneral) return FormatGeneral(value, conversion == 'g' ? 'e' : 'E', precision, alternate);
    if (conversion == 'f') return special.empty() ? FormatFixed(value, precision, alternate) : special;

    const bool isHex = conversion == 'a' || conversion == 'A';
    const Scaled scaled = isHex ? Scale(value, precision, 2, 16, conversion == 'a' ? lowerDigits : upperDigits)
                                : Scale(value, precision, 10, 10, lowerDigits);
    const std::string digits = special.empty() ? JoinDigits(scaled.digits, alternate) : special;
    if (isHex) return "0x" + digits + Exponent(conversion == 'a' ? 'p' : 'P', scaled.exponent, 1);
    return digits + Exponent(conversion, scaled.exponent, exponentDigits);
}

}  // namespace qz
