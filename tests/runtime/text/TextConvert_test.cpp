#include "TextConvert.h"

#include <gtest/gtest.h>

#include "Locales.h"

namespace {

using namespace std::string_literals;

TEST(TextConvert, GoesOnBehindWhatItCannotConvert) {
    const struct {
        std::string text;
        std::u16string wide;
    } cases[] = {
        {"あé\U0001F600", u"あé\U0001F600"},
        {"a\x80"
         "b",
         u"a\uFFFDb"},
        {"a\xE3\x81", u"a\uFFFD"},
        {"\xE3\x81"
         "あ",
         u"\uFFFDあ"},
        {"\xC0\x80\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD"},
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},
        {"", u""},
    };
    for (const auto& c : cases) EXPECT_EQ(Utf8ToWide(c.text), c.wide) << c.text;
    EXPECT_EQ(WideToUtf8(u"あé\U0001F600"), "あé\U0001F600");
    EXPECT_EQ(WideToUtf8(std::u16string{u'a', 0xD83D, u'b', 0xDE00}), "a\uFFFDb\uFFFD");
}

TEST(TextConvert, KnowsTheCodePagesOfGameData) {
    const struct {
        const char* locale;
        std::string text, utf8;
    } cases[] = {
        {"jpn_jpn.932", "\x82\xA0\xB1", "あｱ"},
        {"KOR_KOR.949", "\xB0\xA1", "가"},
        {"cht_hkg.950", "\xA4\xA4", "中"},
        {"chs_chn.936", "\xD6\xD0", "中"},
        {"ENU_USA.1252", "\xE9\x80", "é€"},
        {"932", "\x82\xA0", "あ"},
        {"nowhere.4711", "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(LocaleTextToUtf8(c.text, c.locale), c.utf8) << c.locale;
        EXPECT_EQ(Utf8ToLocaleText(c.utf8, c.locale), c.text) << c.locale;
    }
    EXPECT_EQ(LocaleTextToUtf8("abc", "nowhere.4711"), "");
    EXPECT_EQ(Utf8ToLocaleText("가a", "jpn_jpn.932"), "?a");
    EXPECT_EQ(LocaleTextToUtf8("\x81\x01"
                               "a",
                               "jpn_jpn.932"),
              "・a");
    setenv("LC_ALL", "ja_JP.UTF-8", 1);
    EXPECT_EQ(LocaleTextToUtf8("\x82\xA0", ""), "あ");
}

TEST(TextConvert, LeavesOutAByteOrderMarkBeforeText) {
    EXPECT_EQ(WideToLocaleText(u"\uFEFFA", "jpn_jpn.932"), "A");
    EXPECT_EQ(WideToLocaleText(u"\uFEFF", "jpn_jpn.932"), "?");
}

TEST(TextConvert, KeepsControlCodes) {
    const struct {
        std::string text, expected;
    } cases[] = {
        {"\x01\x03XYab", "\x01\x03XYab"},
        {"\x82\xA0\x01\x03\x82\xA0\x82\xA2", "あ\x01\x03\x82\xA0い"},
        {"\x01\x10\x82\xA0", "\x01\x10あ"},  // too long to be one: plain text
        {"ab\x01", "ab\x01"},
        {"ab\x01\x0Fz", "ab\x01\x0Fz"},  // cut off
        {"", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(LocaleTextToUtf8KeepCodes(c.text, "jpn_jpn.932"), c.expected) << c.text;
}

TEST(TextConvert, TakesTheLocaleFromTheGamesNumber) {
    EXPECT_EQ(GetGameLocale(), "jpn_jpn.932");
    localeIndex = 4;
    EXPECT_EQ(GetGameLocale(), "chs_chn.936");
    EXPECT_EQ(FindLocale(localeIndex).characterSet, "GB2312");
    for (const int index : {9, 10, -1}) {
        localeIndex = index;
        EXPECT_EQ(GetGameLocale(), "");
    }
}

TEST(TextConvert, TellsUtf8ByItsForm) {
    for (const auto* text : {"", "aé", "あ\U0001F600", "\xC0\x80"}) EXPECT_TRUE(IsValidUtf8(text)) << text;
    for (const auto* text : {"\x80", "\xF8\x88\x80\x80\x80", "\xE3\x81",
                             "\xE3\x81"
                             "a",
                             "é\x80"}) {
        EXPECT_FALSE(IsValidUtf8(text)) << text;
    }
}

TEST(TextConvert, CountsHalfWidthColumns) {
    const struct {
        std::string text;
        int width;
    } cases[] = {
        {"abc", 3}, {"あ", 2}, {"ｱ", 1}, {"é", 2}, {"\U0001F600", 2}, {"a\n", 1}, {"\ta", 2}, {"", 0}, {"a\xE3", 2},
    };
    for (const auto& c : cases) EXPECT_EQ(CountTextWidth(c.text), c.width) << c.text;
}

}  // namespace
