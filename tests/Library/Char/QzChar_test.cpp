/*
 * Checks the conversion of text between character codes, the choice of the narrow code, and the
 * conversion of single characters. Texts of all codes are handled as plain bytes in std::string,
 * made by Wide() and converted by Convert(), which also checks the terminator and the bytes behind
 * it. SetCharCode() changes state that the whole process shares, so the tests of the system's code
 * count on none having been set before them.
 */
#include "QzChar.h"

#include <gtest/gtest.h>

#include "QzCodePage.h"
#include "testing.h"

namespace {

using namespace qz;
using namespace std::string_literals;

// The bytes of UTF-16 text, so that one table can hold every code.
std::string Wide(std::u16string_view text) {
    // The bytes are in the machine's own order, so they match code 1200 on a little-endian one.
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

// The converted bytes without the terminator that must end them.
std::string Convert(std::string source, int from, int to, size_t room = 256, ptrdiff_t units = -1) {
    // Four zeros end a text in any of the codes, as the widest unit has four bytes. They come
    // after the given source, so `units` must not count them.
    source += "\0\0\0\0"s;
    std::string result(room, '#');
    const int bytes = ConvertCharCodeString(source.data(), units, from, result.data(), room, to);
    // Failure comes back as text, so that the tables can expect it like any other result.
    if (bytes <= 0) return "nothing: " + std::to_string(bytes);
    // The returned size includes a terminator of one unit: "abc" to 1200 with room for 6 bytes
    // gives 6, so the text ends at 4.
    const int end = bytes - GetCharCodeUnitSize(to);
    // The marks must be intact from the end of the terminator on, which shows that nothing is
    // written beyond the reported size.
    EXPECT_EQ(result.substr(end), std::string(bytes - end, '\0') + std::string(room - bytes, '#'));
    return result.substr(0, end);
}

TEST(CharCode, ConvertsBetweenAllCodes) {
    // A character that the target lacks is left out, and the rest goes on. Bytes that form no
    // character end the text instead. An unknown source gives an empty text, an unknown target 0,
    // and the same unknown code on both sides -1.
    const struct {
        int from;
        std::string source;
        int to;
        std::string expected;
    } cases[] = {
        {932, "\x82\xA0\x82\xA2", 1200, Wide(u"あい")},
        {1200, Wide(u"あい"), 932, "\x82\xA0\x82\xA2"},
        {65001, "あé", 1200, Wide(u"あé")},
        {1200, Wide(u"A\U0001F600"), 65001, "A\U0001F600"},
        {65001, "A\U0001F600", 1200, Wide(u"A\U0001F600")},
        {65001, "A\U0001F600", 32767, "\0\0\0A\0\x01\xF6\0"s},
        {1201, "\0A\xD8\x3D\xDE\0"s, 32766, "A\0\0\0\0\xF6\x01\0"s},
        {1200, Wide(u"A\U0001F600"), 932, "A"},
        {1200, Wide(u"éあ"), 32765, "\xE9"},
        {32765, "\xE9", 1200, Wide(u"é")},
        {932, "\xB1", 32765, ""},  // half-width katakana lies far above U+00FF
        {936, "\xD6\xD0", 950, "\xA4\xA4"},
        {949, "\xB0\xA1", 65001, "가"},
        {1252, "\x80\xA4", 65001, "€¤"},
        {32764, "\x80\xA4", 65001, "€€"},
        {65001, "€Š¤", 32764, "\xA4\xA6\xA4"},
        {65001, "ab\x80z", 1200, Wide(u"ab")},  // a byte that starts no character
        {65001,
         "0123456789\xC0\x80"
         "abcdefghijklmnop",
         1200, Wide(u"0123456789")},               // a zero in disguise
        {65001, "ab\xE3\x81", 1200, Wide(u"ab")},  // characters that the terminator cuts
        {932, "ab\x82", 1200, Wide(u"ab")},
        {1200, Wide(u"a\xD83D"), 32766, "a\0\0\0\x3D\xD8\0\0"s},
        {4711, "abc", 65001, ""},
        {65001, "abc", 4711, "nothing: 0"},
        {4711, "abc", 4711, "nothing: -1"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Convert(c.source, c.from, c.to), c.expected) << c.from << " to " << c.to;
        // An unknown target has no unit size, so there is nothing to measure.
        if (GetCharCodeUnitSize(c.to) < 0) continue;
        // Without a buffer the function only measures. It must give the size that the real
        // conversion needs, terminator included.
        const int measured = ConvertCharCodeString((c.source + "\0\0\0\0"s).data(), -1, c.from, nullptr, 0, c.to);
        EXPECT_EQ(measured, static_cast<int>(c.expected.size()) + GetCharCodeUnitSize(c.to))
            << c.from << " to " << c.to;
    }
}

TEST(CharCode, KeepsToTheGivenRoomAndLength) {
    // `room` is in bytes, `units` in units of the source. With 3 units, the last case ends after
    // two of the three bytes of its second character. Between equal codes nothing is read as
    // characters, so a cut may fall inside one.
    const struct {
        const char* what;
        int from;
        std::string source;
        int to;
        size_t room;
        ptrdiff_t units;
        std::string expected;
    } cases[] = {
        {"too long", 65001, "abc", 1200, 6, -1, Wide(u"ab")},
        {"no room for a terminator", 65001, "abc", 1200, 1, -1, "nothing: 0"},
        {"a long character is left out for a shorter one", 1200, Wide(u"あa"), 932, 2, -1, "a"},
        {"with other codes it ends the text", 1200, Wide(u"中a"), 936, 2, -1, ""},
        {"the same code is copied in units", 65001, "あ", 65001, 3, -1, "\xE3\x81"},
        {"so much of the source", 65001, "abc", 1200, 9, 2, Wide(u"ab")},
        {"the terminator comes first", 65001, "ab\0c"s, 1200, 99, 4, Wide(u"ab")},
        {"a character cut by the length", 65001, "aあ", 1200, 99, 3, Wide(u"a")},
    };
    for (const auto& c : cases) EXPECT_EQ(Convert(c.source, c.from, c.to, c.room, c.units), c.expected) << c.what;
}

// Long texts take a quick way. It must give what one character after the other gives, wherever room or text end.
TEST(CharCode, ConvertsLongTextsAsItDoesShortOnes) {
    // WideToNarrow() below goes by the narrow code.
    SetCharCode(charCode::utf8);
    const std::u16string_view wide =
        u"0123456789abcdefghijklmnopqrstuvwxyzあいうえおかきくけこé1é2é3é4é5あa\U0001F600いb\U0001F601うc"
        u"0123456789abcdef\U0001F600ghijklmnopqrstuvwxyz0123456789";
    const std::string source[] = {Wide(wide), WideToNarrow(wide)};
    const int codes[] = {charCode::utf16le, charCode::utf8};
    for (const int from : {0, 1}) {
        const int to = 1 - from;
        // From 4 bytes up to more than the whole text needs, 230 bytes as UTF-16, so that the room
        // ends at every possible place.
        for (size_t room = 4; room < 300; ++room) {
            std::string expected;
            for (size_t i = 0; i < source[from].size();) {
                const Character c = ReadCharCode(codes[from], source[from].data() + i, source[from].size() - i);
                char bytes[6];
                const int length = WriteCharCode(codes[to], c.value, bytes);
                // The loop goes on after a character that doesn't fit, because a shorter one may
                // still do: with two bytes left, a character of three is left out and the "a"
                // behind it goes in.
                if (expected.size() + length + GetCharCodeUnitSize(codes[to]) <= room) expected.append(bytes, length);
                i += c.bytes;
            }
            ASSERT_EQ(Convert(source[from], codes[from], codes[to], room), expected) << room;
        }
    }
}

TEST(CharCode, TakesTheSystemsCodeUntilOneIsSet) {
    // German is not an East Asian language, so Shift-JIS is taken. Neither the UTF-8 in the
    // locale's name nor the language has a say.
    setenv("LC_ALL", "de_DE.UTF-8", 1);
    EXPECT_EQ(GetNarrowCharCode(), charCode::shiftJis);
    EXPECT_EQ(GetCharSetIndex(), 1);
    EXPECT_EQ(NarrowToWide("\x82\xA0"), u"あ");

    SetCharCode(charCode::utf8);
    EXPECT_EQ(GetCharSetIndex(), 7);
    EXPECT_EQ(NarrowToWide("あ"), u"あ");
    EXPECT_EQ(WideToNarrow(u"あ\U0001F600"), "あ\U0001F600");
}

TEST(CharCode, TakesOverAnEastAsianSystemCode) {
    setenv("LC_ALL", "ko_KR.UTF-8", 1);
    EXPECT_EQ(GetNarrowCharCode(), charCode::uhc);
    EXPECT_EQ(GetCharSetIndex(), 2);
}

TEST(CodePage, GoesBackToTheHighestOfSeveralCodes) {
    // Each value goes to Unicode and back, and `back` may differ where two codes share a
    // character: 0x8754 becomes 0x2160 and returns as 0xFA4A. 0 stands for no character.
    const struct {
        int code, value, unicode, back;
    } cases[] = {
        {932, 0x82A0, 0x3042, 0x82A0}, {932, 0x41, 0x41, 0x41},
        {932, 0x8754, 0x2160, 0xFA4A},  // the Roman numeral one stands twice
        {932, 0xA0, 0xF8F0, 0xA0},     {932, 0x8100, 0, 0},
        {936, 0x80, 0x20AC, 0x80},  // and not 0x8000, a euro sign with a zero behind it
        {1252, 0x81, 0x81, 0x81},      {32764, 0xA4, 0x20AC, 0xA4},
    };
    for (const auto& c : cases) {
        const auto unicode = ConvertCharCodeChar(c.value, c.code, charCode::utf16le);
        EXPECT_EQ(unicode, static_cast<uint32_t>(c.unicode)) << c.code << " " << c.value;
        EXPECT_EQ(ConvertCharCodeChar(unicode, charCode::utf16le, c.code), static_cast<uint32_t>(c.back));
    }
    EXPECT_EQ(ConvertCharCodeChar(0xB1, 1252, charCode::ascii), 0xB1u);
    EXPECT_EQ(ConvertCharCodeChar(0x20AC, 1200, charCode::ascii), 0u);
}

TEST(CodePage, LeavesOutWhatTheSystemCannotConvert) {
    // With the system's function hidden the character can't be converted and is left out, without
    // an error.
    win::testing::HideFunction("MultiByteToWideChar");
    EXPECT_EQ(Convert("\x82\xA0", 932, 1200), "");
    win::testing::Reset();
    // After the reset the text is still empty for the caller to see, as the message says, the code
    // being asked again.
    EXPECT_EQ(Convert("\x82\xA0", 932, 1200), "") << "asked again";
}

}  // namespace
