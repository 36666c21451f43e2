/*
 * Checks formatted output by comparing it with literal texts, in narrow and wide form. Most tests
 * go through CharFormat() or WCharFormat(), which return a string; the last one calls
 * CharCodeVsnprintf() through Print() to see how a buffer of fixed size is filled. The fixture
 * sets the narrow code to UTF-8 before each test, as the Japanese literals need it. Many expected
 * texts follow the older Microsoft C runtime and not the C standard, such as exponents of three
 * digits and 1.#INF.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "QzChar.h"

namespace {

using namespace qz;

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

class Printf : public testing::Test {
protected:
    Printf() { SetCharCode(charCode::utf8); }
};

TEST_F(Printf, WritesIntegers) {
    EXPECT_EQ(CharFormat("%d|%5d|%-5d|%05d", -5, -5, -5, -5), "-5|   -5|-5   |-0005");
    // A precision switches off the padding with zeros, so %08.3d of 7 gives five spaces and 007. A
    // plus wins over a space, and unsigned numbers get neither.
    EXPECT_EQ(CharFormat("%.0d|%.3d|%08.3d|% d|%+d|%+ d|%+u", 0, 0, 7, 7, 7, 7, 7), "0|000|     007| 7|+7|+7|7");
    EXPECT_EQ(CharFormat("%x|%#x|%#X|%#o|%#o", 255, 0, 171, 8, 0), "ff|0x0|0XAB|010|00");
    // The length decides how many bits count: 65535 as 16 signed bits is -1, and 65536 leaves 0. A
    // long has 32 bits here.
    EXPECT_EQ(CharFormat("%hd|%hu|%ld|%u", 65535, 65536, -1, -1), "-1|0|-1|4294967295");
    EXPECT_EQ(CharFormat("%lld|%I64d|%llx|%I32d", INT64_MIN, int64_t{5'000'000'000}, UINT64_MAX, 3),
              "-9223372036854775808|5000000000|ffffffffffffffff|3");
    // A negative width counts as none, where standard C would align to the left in four places. A
    // negative precision counts as none too.
    EXPECT_EQ(CharFormat("%*d|%-*d|%.*d", 4, 1, -4, 1, -4, 1), "   1|1|1");
    EXPECT_EQ(CharFormat("%p|%#p", reinterpret_cast<void*>(255), reinterpret_cast<void*>(0x12345678ABCD)),
              "000000FF|0X12345678ABCD");
}

// A directive that can't go on is dropped, and the text goes on where it broke off.
TEST_F(Printf, GetsOverMalformedDirectives) {
    // The second percent sign breaks off "%5" and starts a directive of its own, so %d still gets
    // the 42.
    EXPECT_EQ(CharFormat("100%% %5%d", 42), "100% 42");
    // None of the broken directives may take an argument, or the 1 would be gone before %d is
    // reached.
    EXPECT_EQ(CharFormat("%y%Zd%Lf%n%d%5", 1), "ydLf1");
    EXPECT_EQ(CharFormat("%l5d%0-"), "5d");
    EXPECT_EQ(CharFormat("%"), "");
}

TEST_F(Printf, WritesTextOfBothKinds) {
    EXPECT_EQ(CharFormat("%s|%5.2s|%-4s|%04s|%S", "あ", "abc", "a", "b", u"いう"), "あ|   ab|a   |000b|いう");
    // A null pointer gives no text and isn't even padded to the width.
    EXPECT_EQ(CharFormat("<%5s>", nullptr), "<>");
    EXPECT_EQ(CharFormat("%c%3c%-3c|%C", 'a', 'b', 'c', u'あ'), "a  bc  |あ");
    EXPECT_EQ(WCharFormat(u"%s|%S|%c", u"あ", "い", u'う'), u"あ|い|う");
    // The precision must limit the reading as well: looking for a terminator first would run past
    // the array.
    const char unterminated[3] = {'a', 'b', 'c'};
    EXPECT_EQ(CharFormat("%.3s", unterminated), "abc");
}

TEST_F(Printf, WritesFloatingPointNumbers) {
    // An exact half is rounded down: 9.5 becomes 9, 0.5 becomes 0, while 9.6 carries over to
    // 1e+001. The texts for infinity and NaN are cut and rounded as if they were digits: "#INF"
    // cut to one place becomes "$", the character after "#", because "I" ranks above "5".
    const struct {
        const char* format;
        double value;
        const char* expected;
    } cases[] = {
        {"%f", 3.14159, "3.141591"},
        {"%.2f", 1.005, "1.00"},
        {"%.0f", 0.5, "0"},
        {"%.0f", 0.51, "1"},
        {"%-8.1f|", 2.25, "2.2     |"},
        {"%08.2f", -1234.5, "-1234.50"},
        {"%.20f", 0.1, "0.10000000000000000000"},
        {"%.1f", 99.96, "100.0"},
        {"%f", -0.0, "0.000000"},
        {"%e", 0, "0.000000e+000"},
        {"%E", 12345.678, "1.234568E+004"},
        {"%.0e", 9.5, "9e+000"},
        {"%.0e", 9.6, "1e+001"},
        {"%.0e", 1.6e308, "1e+308"},  // rounding these two up would give no number
        {"%a", std::numeric_limits<double>::max(), "0x1.ffffffp+1023"},
        {"%.1e", 1e-300, "1.0e-300"},
        {"%g", 100000, "100000"},
        {"%g", 1000000, "1e+006"},
        {"%g", 0.0001, "0.0001"},
        {"%g", 0.00001, "1e-005"},
        {"%g", 123456789, "1.23457e+008"},
        {"%#g", 1, "1.00000"},
        {"%g", 0, "0"},
        {"%G", 1e10, "1E+010"},
        {"%a", 1, "0x1.000000p+0"},
        {"%A", 10, "0x1.400000P+3"},
        {"%A", 15.6875, "0x1.F60000P+3"},
        {"%a", 0, "0x0.000000p+0"},
        {"%.0a", 1.5, "0x1p+0"},
        {"%f", -infinity, "-1.#INF00"},
        {"%010f", infinity, "001.#INF00"},
        {"%g", infinity, "1.#INF"},
        {"%.1f", infinity, "1.$"},
        {"%.3e", infinity, "1.#IOe+000"},
        {"%a", infinity, "0x1.#INF00p+0"},
        {"%+f", notANumber, "+1.#QNAN0"},
        {"%e", notANumber, "1.#QNAN0e+000"},
        {"%.2f", notANumber, "1.#R"},
        {"%#.0f", notANumber, "1."},
    };
    for (const auto& c : cases) EXPECT_EQ(CharFormat(c.format, c.value), c.expected) << c.format << " of " << c.value;
    EXPECT_EQ(CharFormat("%.0f", 1e308).size(), 309u);
}

// Passes its arguments on to the function under test. The format must be in units of `code`:
// char16_t for wide, bytes otherwise.
int Print(int code, void* buffer, size_t size, const void* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int units = CharCodeVsnprintf(code, code == charCode::wide, charCode::utf8, charCode::wide, buffer, size,
                                        format, arguments);
    va_end(arguments);
    return units;
}

TEST_F(Printf, CutsWhatIsTooLong) {
    char16_t wide[4];
    EXPECT_EQ(Print(charCode::wide, wide, 4, u"abcdef"), 3);
    EXPECT_EQ(wide, std::u16string(u"abc"));

    char narrow[5] = "####";
    // Four bytes fit before the terminator. After "abc" one is left, too few for the three of the
    // character, so it is left out whole.
    EXPECT_EQ(Print(charCode::utf8, narrow, 5, "abc%C", u'あ'), 3) << "no part of a character";
    EXPECT_STREQ(narrow, "abc");
    // "a" and the first character fill the four bytes exactly, and the text is cut there.
    EXPECT_EQ(Print(charCode::utf8, narrow, 5, "a%s", "あい"), 4) << "but every byte of a text";
    EXPECT_STREQ(narrow, "aあ");
    // With a size of 0 there is no room even for a terminator, so the buffer keeps what it had.
    EXPECT_EQ(Print(charCode::utf8, narrow, 0, "a"), 0);
    EXPECT_STREQ(narrow, "aあ");
    EXPECT_EQ(Print(4711, narrow, 5, "a"), 0);
}

}  // namespace
