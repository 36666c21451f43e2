/*
 * Checks how CharCodeSscanf() reads numbers and text, mostly through Scan(), which fixes the codes
 * to UTF-8 for narrow and UTF-16 for wide text. Each test looks at the returned count of stored
 * values and at the destinations. These are filled beforehand with a marker such as -1 or
 * "######", so that one which should have been left alone shows it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "QzChar.h"
#include "QzCharString.h"

namespace {

using namespace qz;

template <class... Destinations>
int Scan(const char* text, const char* format, Destinations*... destinations) {
    constexpr int utf8 = charCode::utf8;
    return CharCodeSscanf(utf8, false, utf8, charCode::wide, text, format, destinations...);
}

TEST(Scanf, ReadsTheNumbersOfADeviceName) {
    int vendor = 0, product = 0;
    // The width of 4 keeps each number to its four hexadecimal digits, and the text between them
    // is stepped over. X and x read alike.
    EXPECT_EQ(CharCodeSscanf(charCode::wide, true, charCode::utf8, charCode::wide, u"VID_045E&PID_028E",
                             u"VID_%4X&PID_%4x", &vendor, &product),
              2);
    EXPECT_EQ(vendor, 0x045E);
    EXPECT_EQ(product, 0x028E);
}

TEST(Scanf, ReadsIntegers) {
    // `stored` counts what was stored, not what was read: "%*d %d" reads two numbers of "1 2" but
    // counts one, and the 2 lands in `first`. %i goes by the prefix, so 0x1A is 26 and 010 is 8.
    // With "%3d%d", 12345 falls into 123 and 45.
    const struct {
        const char* text;
        const char* format;
        int stored, first, second;
    } cases[] = {
        {"  -12abc", "%d", 1, -12, -1},  {"+5", "%d", 0, -1, -1},        {"0x1A", "%i", 1, 26, -1},
        {"010 7", "%i%i", 2, 8, 7},      {"0", "%i", 0, -1, -1},         {"17", "%o", 1, 15, -1},
        {"12345", "%3d%d", 2, 123, 45},  {"1 2", "%*d %d", 1, 2, -1},    {"%5", "%%%d", 1, 5, -1},
        {"b5", "a%d", 1, 5, -1},         {"5", "%0d", 0, -1, -1},        {"1,x", "%d,%d", 1, 1, -1},
        {"-", "%d", 0, -1, -1},          {"7 \n\t 8", "%d %d", 2, 7, 8}, {"", "%d", 0, -1, -1},
        {"4294967295", "%u", 1, -1, -1},
    };
    for (const auto& c : cases) {
        // Both destinations are passed even to formats with one directive, so the second must keep
        // its -1.
        int first = -1, second = -1;
        EXPECT_EQ(Scan(c.text, c.format, &first, &second), c.stored) << c.format << " of " << c.text;
        EXPECT_EQ(first, c.first) << c.format << " of " << c.text;
        EXPECT_EQ(second, c.second) << c.format << " of " << c.text;
    }
    // 70000 - 65536 = 4464 is what 16 bits keep. The 9 behind it shows that no more than these
    // were written.
    int16_t small[2] = {0, 9};
    EXPECT_EQ(Scan("70000", "%hd", small), 1);
    EXPECT_EQ(small[0], 4464);
    EXPECT_EQ(small[1], 9);
    int64_t large = 0;
    EXPECT_EQ(Scan("9223372036854775807", "%I64d", &large), 1);
    EXPECT_EQ(large, INT64_MAX);
}

TEST(Scanf, ReadsFloatingPointNumbers) {
    // Reading stops at the first character that can't belong to the number, so "1.5e2x" is 150. A
    // huge exponent still counts as stored and gives infinity or 0.
    const struct {
        const char* text;
        int stored;
        double value;
    } cases[] = {{"1.5e2x", 1, 150},      {" -.5", 1, -0.5}, {".", 0, -1},
                 {"2E-1", 1, 0.2},        {"x", 0, -1},      {"1e99999999999", 1, HUGE_VAL},
                 {"1e-99999999999", 1, 0}};
    for (const auto& c : cases) {
        double value = -1;
        EXPECT_EQ(Scan(c.text, "%lf", &value), c.stored) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
    float value = 0;
    // Four characters are "12.2"; the 5 stays unread. Without an l the destination is a float.
    EXPECT_EQ(Scan("12.25", "%4f", &value), 1);
    EXPECT_EQ(value, 12.2f);
}

TEST(Scanf, ReadsText) {
    // %s and a set skip leading spaces, %c doesn't. A set that matches nothing still stores an
    // empty text, a hyphen at its start stands for itself, and a set that isn't closed stores
    // nothing.
    const struct {
        const char* text;
        const char* format;
        int stored;
        std::string value;
    } cases[] = {
        {"  hello world", "%s", 1, "hello"}, {"hello", "%2s", 1, "he"},   {" x", "%c", 1, " "},
        {"  abcd", "%[a-c]", 1, "abc"},      {"a,b", "%[^,]", 1, "a"},    {"abc", "%[x]", 1, ""},
        {"a-b]", "%[-a]", 1, "a-"},          {"abc", "%[a", 0, "######"}, {"abc", "%l[a]", 0, "######"},
    };
    for (const auto& c : cases) {
        char value[8] = "######";
        EXPECT_EQ(Scan(c.text, c.format, value), c.stored) << c.format << " of " << c.text;
        // Compares just the expected length, since %c in C writes no terminator.
        EXPECT_EQ(std::string(value, c.value.size()), c.value) << c.format << " of " << c.text;
    }
    char16_t wide[4] = {};
    EXPECT_EQ(Scan("あい う", "%S", wide), 1);
    EXPECT_EQ(wide, std::u16string(u"あい"));
}

}  // namespace
