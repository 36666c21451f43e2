/*
 * Checks three small helpers without a running game: the settings file, the random numbers and the
 * string functions.
 */
#include <gtest/gtest.h>

#include <array>
#include <climits>
#include <utility>

#include "BuiltinText.h"
#include "IniSettings.h"
#include "RandomSource.h"
#include "Strings.h"

namespace {

TEST(IniSettings, ComeBackAsTheyWereWrittenInBothLanguages) {
    const Game_IniSettings settings{true,  true,  true, 3,    2,    1,    "example.com", "80",
                                    false, false, 1,    true, true, true, true};
    for (const int language : {0, 1}) {
        // The language is global and is switched before formatting, so the parser has to
        // understand both kinds of text.
        uiLanguage = UiLanguageOf(language);
        EXPECT_EQ(ParseIniSettings(FormatIniSettings(settings)), settings);
        EXPECT_EQ(ParseIniSettings(FormatIniSettings({.windowed = false})), Game_IniSettings{.windowed = false});
    }
}

TEST(IniSettings, ForgiveWhatAPlayerTypes) {
    // Case, spaces and a comment are accepted and the huge number ends at 2, while the other lines
    // leave the defaults.
    EXPECT_EQ(ParseIniSettings(" frameskip = 99999999999 # fast\r\nSEandBGM=loud\nDisplay_Number=-4\nF12_Reset\n=\n"),
              Game_IniSettings{.frameSkip = 2});
}

TEST(RandomSource, RepeatsFromItsSeedAndIsEvenInItsLowBits) {
    std::array<int, 6> faces{};
    int sameParity = 0;
    for (int throws = 0, last = 0; throws < 60'000; ++throws) {
        const int number = RandomSource();
        ASSERT_TRUE(number >= 1 && number <= largestRandomNumber);
        ++faces[number % 6];
        // The lowest bit of the XOR is 0 when two neighbours are both odd or both even. Half of
        // 60,000 pairs should be, and 600 is nearly five standard deviations.
        sameParity += (number ^ std::exchange(last, number)) % 2 == 0;
    }
    for (const int count : faces) EXPECT_NEAR(count, 10'000, 400);
    EXPECT_NEAR(sameParity, 30'000, 600);

    const int32_t seed = GetRandomSeed();
    const int next = RandomSource();
    SetRandomSeed(seed);
    EXPECT_EQ(RandomSource(), next);
}

TEST(Strings, HoldAtTheirEdges) {
    EXPECT_EQ(LeadingNumber(" -12px"), -12);
    EXPECT_EQ(LeadingNumber("99999999999999999999999"), INT_MAX);
    EXPECT_EQ(LeadingNumber("-"), 0);
    // The letters take 1, 3 and 3 bytes. Six bytes would split the last one, so it goes entirely.
    EXPECT_EQ(CutToBytes("aあい", 6), "aあ");
    EXPECT_EQ(ReplaceAll("aaa", "aa", "a"), "aa");
    EXPECT_EQ(ReplaceAll("a", "", "b"), "a");
    EXPECT_EQ(SplitLines("a\r\n\nb\n"), (std::vector<std::string_view>{"a", "", "b"}));
}

}  // namespace
