#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The stored form of display codes. An escape is the byte 1, the number of bytes that follow that one, its code and its
// argument. Saves hold texts in this form, so it never changes.

inline constexpr char escapeLead = '\x01';
inline constexpr int escapeHeaderSize = 3;  // lead, length and code

enum class EscapeCode : uint8_t {
    None = 0,  // stands for every code that isn't listed here
    Backslash = 1,
    Color = 2,
    FontSize = 3,
    LineHeight = 4,
    EdgeOn = 5,
    EdgeOff = 6,
    Narrowing = 7,
    Ruby = 9,  // the base text, a comma, the ruby text and "]" follow as plain text
    InstantOff = 11,
    Speed = 12,
    Pause = 14,
    KeyWait = 15,
    AutoClose = 16,
    FontSlot = 17,
    LineSpacing = 18,
    AlignLeft = 19,
    AlignCenter = 20,
    AlignRight = 21,
    Icon = 22,
    Image = 23,  // a file name and "]" follow as plain text
    MoveX = 24,
    MoveY = 25,
    SmoothOn = 26,
    SmoothOff = 27,
    PenX = 29,
    PenY = 30,
    SharpIcon = 31,
    InstantOn = 32,
    EdgeColor = 33,
    SharpImage = 34,  // as Image
    EdgeWidth = 35,
    ShadowColor = 36,
    IconSize = 37,
    LineStart = 38,
    FontSizeChange = 39,
    ShadowOn = 40,
    ShadowOff = 41,
};
inline constexpr int escapeCodeCount = static_cast<int>(EscapeCode::ShadowOff) + 1;

// The argument of a Speed escape that asks for the game's own speed.
inline constexpr int defaultSpeedArgument = 65535;

struct Escape {
    EscapeCode code = EscapeCode::None;
    int value = 0;  // the argument as the author wrote it
    int size = 0;   // in bytes, the lead included
};

// The escape with which `text` begins; nothing when it is cut off or too short for its argument.
std::optional<Escape> ReadEscape(std::string_view text);

// The bytes of an escape. The value is limited to what its code takes; a speed below 1 is the game's own.
std::string MakeEscape(EscapeCode code, int value = 0);

// What an author writes for the code, up to and with its "[".
std::string_view SourceOfEscape(EscapeCode code);
bool TakesNumber(EscapeCode code);

// The bytes of the character or the escape with which a text begins: at least 1, at most the text, which isn't empty.
size_t SizeOfFirstElement(std::string_view text);

// As find, but the bytes of escapes are never taken for the character.
size_t FindOutsideEscapes(std::string_view text, char wanted);

// For the texts of saves below version 125, whose escapes had no length.
std::string UpgradeOldEscapes(std::string_view text);

// For an expanded text that names a file or a label: escapes without an argument read as they were written, and most
// of those that place, size or colour characters are dropped.
std::string RevertArglessEscapes(std::string_view text);

// The characters alone, without any escape but backslashes, and without ruby texts and the names of images.
std::string PlainTextOf(std::string_view text);

// For logs: escaped backslashes become plain ones.
std::string DecodeEscapedBackslashes(std::string_view text);
