/*
 * Checks how strings are copied, joined, compared and formatted in the narrow, wide and other
 * codes. The narrow code is a setting that outlasts a test, so tests that depend on it set it
 * first. Text that doesn't fit is cut, and the limits show where.
 */
#include "QzString.h"

#include <gtest/gtest.h>

namespace {

using namespace qz;

TEST(String, WorksInTheCurrentNarrowCode) {
    SetCharCode(charCode::shiftJis);
    char text[8];
    CharStrCpy(text, "ab");
    // The limit includes the terminator: 5 bytes hold "ab", "cd" and the zero.
    CharStrCatS(text, 5, "cdef");
    EXPECT_STREQ(text, "abcd");
    CharStrCpyS(text, 3, "xyz");
    EXPECT_EQ(CharStrLen(text), 2);
    EXPECT_EQ(CharStrCmp(text, "xyz"), -1);
    // 表 takes two bytes in Shift-JIS, so 6 bytes leave room for three digits and the zero.
    EXPECT_EQ(CharSnprintf(text, 6, "%S%d", u"表", 12345), 5);
    EXPECT_STREQ(text,
                 "\x95\x5C"
                 "123");
}

TEST(String, WorksInTheWideCode) {
    SetCharCode(charCode::shiftJis);
    char16_t text[16];
    const auto now = [&] { return std::u16string(text); };
    WCharStrCpy(text, u"あb");
    WCharStrCat(text, u"c");
    // The limit counts bytes here: 10 bytes are 5 units, "あbcd" and the zero.
    WCharStrCatS(text, 10, u"def");
    // Two bytes hold one unit and no terminator, so "bcd" stays behind い.
    WCharStrNCpyS(text, 2, u"いう", 2);
    EXPECT_EQ(now(), u"いbcd");
    EXPECT_EQ(WCharStrChr(text, u'c'), text + 2);
    EXPECT_EQ(WCharStrStr(text, u"bc"), text + 1);
    EXPECT_FALSE(WCharStrChr(text, u'C') || WCharStrStr(text, u"bd"));
    EXPECT_EQ(WCharStrCmp(WCharStrUpr(text), u"いbcd"), -1);
    EXPECT_EQ(WCharStrCmpI(text, u"いbcd"), 0);
    WCharStrCpyS(text, 6, u"xyz");
    EXPECT_EQ(now(), u"xy");
    EXPECT_EQ(std::u16string(WCharItoA(255, text, 16)), u"ff");
    EXPECT_EQ(WCharSprintf(text, u"%s%S", u"あ", "\x95\x5C"), 2);
    EXPECT_EQ(now(), u"あ表");
    // Unlike the copies above, this limit counts units: two digits and the zero.
    EXPECT_EQ(WCharSnprintf(text, 3, u"%d", 12345), 2);
    EXPECT_EQ(now(), u"12");
}

TEST(String, FormatsInAnyCode) {
    char32_t text[8];
    EXPECT_EQ(CharCodeSprintf(charCode::utf32le, false, charCode::utf8, charCode::wide, text, U"%s%S", "あ", u"い"), 2);
    EXPECT_EQ(std::u32string(text), U"あい");
    // With the flag set, %s takes the wide string, which needs %S in the call above.
    EXPECT_EQ(CharCodeSnprintf(charCode::utf32le, true, charCode::utf8, charCode::wide, text, 3, U"%s", u"abc"), 2);
    EXPECT_EQ(std::u32string(text), U"ab");
}

TEST(String, TheCharSetIsSetApartFromTheCodes) {
    EXPECT_EQ(SetCharSetIndex(3), 0);
    EXPECT_EQ(GetCharCodeUnitSize(GetNarrowCharCode()), 1);
    EXPECT_EQ(GetCharSetIndex(), 3);
    SetCharCode(charCode::utf8);
    SetCharSetIndex(0);
    EXPECT_EQ(GetNarrowCharCode(), charCode::utf8);
    EXPECT_EQ(SetWideCharCode(charCode::utf16le), 0);
    EXPECT_EQ(SetWideCharCode(charCode::utf32le), -1);
}

}  // namespace
