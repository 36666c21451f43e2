#include "Escapes.h"

#include <gtest/gtest.h>

namespace {

using enum EscapeCode;
using namespace std::string_literals;

TEST(Escapes, OfOldSavesGetTheirLength) {
    // An old escape is today's without its length, and only codes up to 32 existed.
    for (int number = 1; number < escapeCodeCount; ++number) {
        const auto code = static_cast<EscapeCode>(number);
        if (code == SharpIcon) continue;
        const bool existed = number <= 32 && !SourceOfEscape(code).empty();
        const std::string today = MakeEscape(code, 2);
        const std::string old = existed ? std::string(today).erase(1, 1) : "\1"s + static_cast<char>(number);
        EXPECT_EQ(UpgradeOldEscapes("あ" + old + old + "z"), "あ" + (existed ? today + today : old + old) + "z")
            << number;
    }
    EXPECT_EQ(UpgradeOldEscapes("a\1\x1F"
                                "b"),
              "a\1\2\1b");                                   // the second backslash
    EXPECT_EQ(UpgradeOldEscapes("\1\2\x0E"), "\1\6\2\x0E");  // cut off
    EXPECT_EQ(UpgradeOldEscapes("a\1"), "a\1");
}

TEST(Escapes, GoBackToPlainText) {
    const std::string kept = MakeEscape(IconSize, 50) + MakeEscape(LineStart, 3) + MakeEscape(Color, 1);
    const std::string backslash = MakeEscape(Backslash);
    const struct {
        std::string stored, reverted, decoded, plain;
    } cases[] = {
        {"a" + backslash + "b\\", "a\\b\\", "a\\b\\", "a\\b\\"},
        {MakeEscape(FontSize, 20) + "abc", "abc", MakeEscape(FontSize, 20) + "abc", "abc"},
        {kept + backslash, kept + "\\", kept + "\\", "\\"},
        {"\1\2\x17x.png]!", "\\img[x.png]!", "\1\2\x17x.png]!", "!"},
        {"\1\2\x09字,じ], \1\2\x14", "\\r[字,じ], <C>", "\1\2\x09字,じ], \1\2\x14", "字, "},
        // The end byte of an escape begins no other.
        {MakeEscape(Color, 1) + "\2\1", MakeEscape(Color, 1) + "\2\1", MakeEscape(Color, 1) + "\2\1", "\2"},
        {"\1\2\x7F"
         "a\1\5\3",
         "\1\2\x7F"
         "a\1\5\3",
         "\1\2\x7F"
         "a\1\5\3",
         "a"},  // unknown, cut off
    };
    for (const auto& [stored, reverted, decoded, plain] : cases) {
        EXPECT_EQ(RevertArglessEscapes(stored), reverted);
        EXPECT_EQ(DecodeEscapedBackslashes(stored), decoded);
        EXPECT_EQ(PlainTextOf(stored), plain);
    }
}

}  // namespace
