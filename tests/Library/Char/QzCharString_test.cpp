/*
 * Checks the string functions that take the character code as their first argument, with one-byte,
 * two-byte and wide units. Copying, comparing, searching, changing case and converting numbers
 * each have a test, and the last one passes a code that doesn't exist. Shift-JIS appears wherever
 * the second byte of a character looks like an ASCII letter, because there working by bytes and
 * working by characters give different results.
 */
#include "QzCharString.h"

#include <gtest/gtest.h>

#include "QzChar.h"

namespace {

using namespace qz;
using namespace std::string_literals;

constexpr int sjis = charCode::shiftJis, utf8 = charCode::utf8, wide = charCode::wide;

TEST(CharString, BoundedCopiesKeepToTheirSize) {
    // The steps build on each other's result, and the marks show which bytes were left alone. The
    // size includes the terminator: 3 leaves room for "ab".
    char text[8] = "#######";
    CharCodeStrCpyS(utf8, text, 0, "abc");
    EXPECT_EQ(text, "#######"s);
    CharCodeStrCpyS(utf8, text, 3, "abc");
    EXPECT_EQ(std::string(text, 4), "ab\0#"s);
    CharCodeStrCatS(utf8, text, 3, "c");
    EXPECT_EQ(text, "ab"s);
    CharCodeStrCatS(utf8, text, 5, "cde");
    EXPECT_EQ(std::string(text, 6), "abcd\0#"s);
    // Without a size no terminator is added, so "cd" remains behind "xy".
    CharCodeStrNCpy(utf8, text, "xyz", 2);
    EXPECT_EQ(text, "xycd"s);
    // The size of 3 limits the count of 99, and what "x" doesn't fill up to there becomes zero.
    CharCodeStrNCpyS(utf8, text, 3, "x", 99);
    EXPECT_EQ(std::string(text, 4), "x\0\0d"s);

    char16_t units[4] = u"###";
    // The size is in bytes even for wide text: 5 bytes hold two whole units, one letter and the
    // terminator.
    CharCodeStrCpyS(wide, units, 5, u"abc");
    EXPECT_EQ(units, std::u16string(u"a"));
    CharCodeStrCat(wide, units, u"b");
    EXPECT_EQ(units, std::u16string(u"ab"));
}

TEST(CharString, ComparesByUnitOrCharacter) {
    EXPECT_EQ(CharCodeStrCmp(wide, u"ab", u"aあ"), -1);
    // Bytes compare as unsigned, or \x80 would be negative and come before "a".
    EXPECT_EQ(CharCodeStrCmp(utf8, "\x80", "a"), 1);
    EXPECT_EQ(CharCodeStrNCmp(utf8, "abc", "abd", 2), 0);
    EXPECT_EQ(CharCodeStrCmpAscii(wide, u"AB", "AB"), 0);
    EXPECT_EQ(CharCodeStrCmpAscii(wide, u"AB", "ABC"), -1);
    EXPECT_EQ(CharCodeStrCmpI(wide, u"abC", u"ABc"), 0);
    // Only ASCII letters are equal in both cases; full-width ones are not.
    EXPECT_EQ(CharCodeStrCmpI(wide, u"ａ", u"Ａ"), 1);
    EXPECT_EQ(CharCodeStrCmpI(sjis, "\x83\x41", "A"), 1);
    EXPECT_EQ(CharCodeStrCmpI(sjis, "\x83\x61", "\x83\x41"), 1) << "a trail byte has no case";
}

TEST(CharString, FindsCharactersAndTexts) {
    // Three characters in four bytes: 83 41, b, A. The literal is split because the b would
    // otherwise count as another hexadecimal digit.
    const char text[] =
        "\x83\x41"
        "bA";
    // StrChr goes by characters and skips the 41 inside the first one, while StrStr below compares
    // bytes and finds it at offset 1.
    EXPECT_EQ(CharCodeStrChr(sjis, text, 'A'), text + 3);
    EXPECT_EQ(CharCodeStrChr(sjis, text, 0x8341), text);
    EXPECT_EQ(CharCodeStrChr(sjis, text, 0), nullptr);
    EXPECT_EQ(CharCodeStrStr(sjis, text, "A"), text + 1);
    EXPECT_EQ(CharCodeStrStr(utf8, "ab", "abc"), nullptr);
    EXPECT_EQ(CharCodeStrStr(utf8, "", ""), nullptr);
    EXPECT_EQ(CharCodeStrStr(sjis, text, ""), text);
    EXPECT_EQ(CharCodeStrPointerAt(sjis, text, 1), text + 2);
    // The place behind the last character is still valid and gives the terminator. One further
    // gives null.
    EXPECT_EQ(CharCodeStrPointerAt(sjis, text, 3), text + 4);
    EXPECT_EQ(CharCodeStrPointerAt(sjis, text, 4), nullptr);
    EXPECT_EQ(CharCodeStrCharCount(sjis, text), 3);
}

// Also with a character that the terminator cuts: the bytes behind belong to somebody else.
TEST(CharString, ChangesTheCaseOfAsciiLettersOnly) {
    char text[] = "aZ\x83\x61\x83\0zz";
    CharCodeStrUpr(sjis, text);
    EXPECT_EQ(std::string(text, 8), "AZ\x83\x61\x83\0zz"s);
    CharCodeStrLwr(sjis, text);
    EXPECT_EQ(std::string(text, 8), "az\x83\x61\x83\0zz"s);
    char16_t units[] = u"aé";
    EXPECT_EQ(CharCodeStrUpr(wide, units), units);
    EXPECT_EQ(units, std::u16string(u"Aé"));
}

TEST(CharString, ReadsAndWritesNumbers) {
    // The 32-bit reading stops at its limits, the 64-bit one wraps round: 2 to the power of 64,
    // plus 1, gives 1. Leading zeros do no harm until the text reaches 256 digits, where the
    // 64-bit one gives -1.
    const struct {
        std::string text;
        int number;
        int64_t number64;
    } cases[] = {
        {" \t-12abc", -12, -12},
        {"+", 0, 0},
        {"0x1A", 0, 0},
        {"  -2147483649", INT32_MIN, -2147483649},
        {"99999999999", INT32_MAX, 99999999999},
        {"00000000000000000012", 12, 12},
        {"18446744073709551617", INT32_MAX, 1},
        {std::string(256, '0'), 0, -1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CharCodeAtoI(utf8, c.text.c_str()), c.number) << c.text;
        EXPECT_EQ(CharCodeAtoI64(utf8, c.text.c_str()), c.number64) << c.text;
    }
    EXPECT_EQ(CharCodeAtoI(wide, u"-7"), -7);

    // The longest result is a sign, 32 binary digits and a terminator, 34 bytes. Negative numbers
    // get a sign in every base, not their two's complement.
    char text[40];
    EXPECT_STREQ(static_cast<char*>(CharCodeItoA(utf8, -255, text, 16)), "-ff");
    EXPECT_STREQ(static_cast<char*>(CharCodeItoA(utf8, INT32_MIN, text, 2)), "-10000000000000000000000000000000");
}

TEST(CharString, DoesNothingWithAnUnknownCode) {
    char text[] = "abc";
    EXPECT_EQ(CharCodeStrLen(4711, text), 0);
    // 0 also means equal, so the result alone doesn't tell an unknown code from a match.
    EXPECT_EQ(CharCodeStrCmp(4711, text, "x"), 0);
    EXPECT_EQ(CharCodeStrStr(4711, text, "a"), nullptr);
    CharCodeStrCpy(4711, text, "x");
    EXPECT_STREQ(static_cast<char*>(CharCodeStrUpr(4711, text)), "abc");
}

}  // namespace
