#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Text in any encoding. A char code is the number of an encoding. Every byte string at the library's interface is in
// the current narrow code, every wide one in UTF-16LE. Nothing here consults the system's locale.
namespace qz {

namespace charCode {
inline constexpr int shiftJis = 932;
inline constexpr int gb2312 = 936;
inline constexpr int uhc = 949;
inline constexpr int big5 = 950;
inline constexpr int windows1252 = 1252;
inline constexpr int iso8859_15 = 32764;
inline constexpr int ascii = 32765;  // the bytes from 0x80 stand for U+0080 to U+00FF
inline constexpr int utf16le = 1200;
inline constexpr int utf16be = 1201;
inline constexpr int utf32le = 32766;
inline constexpr int utf32be = 32767;
inline constexpr int utf8 = 65001;
inline constexpr int wide = utf16le;
}  // namespace charCode

// Sets the narrow code, which is the system's own until then.
int SetCharCode(int code);  // 0
int GetNarrowCharCode();

// The character set of new fonts: 1 Shift-JIS, 2 UHC, 3 Big5, 4 GB2312, 5 Windows-1252, 6 ISO-8859-15, 7 UTF-8. It
// follows the narrow code.
int GetCharSetIndex();

// Convert whole strings between the current narrow code and UTF-16. A character that the target lacks is left out; a
// byte that starts no character ends the text.
std::u16string NarrowToWide(std::string_view text);
std::string WideToNarrow(std::u16string_view text);

// Converts up to `sourceUnits` units (bytes, or 16 or 32 bits; negative: all), at most up to the terminator. Returns
// the bytes written with the terminator, or, with a null destination, those that a full conversion needs. 0 when not
// even the terminator fits and for an unknown destination code, -1 when both codes are the same unknown one. Text that
// doesn't fit is left out, and so is all text of an unknown source code.
int ConvertCharCodeString(const void* source, ptrdiff_t sourceUnits, int sourceCode, void* destination,
                          size_t destinationBytes, int destinationCode);

// Converts one character between two codes; 0 when the target lacks it. The value of a character is its number in its
// own code: the code point in Unicode, first byte x 256 + second byte in the double-byte codes.
uint32_t ConvertCharCodeChar(uint32_t value, int from, int to);

int GetCharCodeUnitSize(int code);  // 1, 2 or 4 bytes; -1 for an unknown code

// The length in bytes of the character at `text`; the terminator counts as one. -1 where no character starts, and for
// an unknown code. No function here reads beyond a terminator: a lead byte or surrogate just before it counts as a
// character, but a cut-off UTF-8 sequence doesn't.
int GetCharByteLength(int code, const void* text);

struct Character {
    uint32_t value = 0;
    int bytes = 0;  // 0 where no character starts
};
Character ReadCharCode(int code, const void* text, size_t bytesLeft = SIZE_MAX);

// Encodes a character and gives its length in bytes; 0 when that exceeds `limit` or the code lacks the character. A
// null buffer only measures.
int WriteCharCode(int code, uint32_t value, void* buffer, size_t limit = SIZE_MAX);

// The library's own printf for any char code. `size` counts units of `outputCode`; the result is the units written
// without the terminator, and a text that is too long is cut. In a narrow call "%s" takes text in the narrow argument
// code and "%S" in the wide one; in a wide call the two are swapped.
int CharCodeVsnprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                      size_t size, const void* format, va_list arguments);

// Formatted text of any length, in the current narrow code or in UTF-16.
std::string CharFormat(const char* format, ...);
std::string CharVformat(const char* format, va_list arguments, int code = GetNarrowCharCode());
std::u16string WCharFormat(const char16_t* format, ...);
std::u16string WCharVformat(const char16_t* format, va_list arguments);

}  // namespace qz
