#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Text in any encoding. A char code names one; the library keeps a current narrow code, that of every byte string at
// its interface, and a wide code. Nothing here consults the system's locale.
namespace qz {

namespace charCode {
inline constexpr int shiftJis = 932;
inline constexpr int gb2312 = 936;
inline constexpr int uhc = 949;
inline constexpr int big5 = 950;
inline constexpr int windows1252 = 1252;
inline constexpr int iso8859_15 = 32764;
inline constexpr int ascii = 32765;
inline constexpr int utf16le = 1200;
inline constexpr int utf16be = 1201;
inline constexpr int utf32le = 32766;
inline constexpr int utf32be = 32767;
inline constexpr int utf8 = 65001;
}  // namespace charCode

int SetCharCode(int code);  // the narrow code; 0
int GetNarrowCharCode();    // sets the defaults when none are set yet
int GetWideCharCode();

// Converts up to `sourceUnits` units (negative: up to the terminator). Returns the bytes written with the terminator;
// with a null destination, the bytes that a full conversion needs.
int ConvertCharCodeString(const void* source, ptrdiff_t sourceUnits, int sourceCode, void* destination,
                          size_t destinationBytes, int destinationCode);

// Between the current narrow code and UTF-16, whole strings at once.
std::u16string NarrowToWide(std::string_view text);
std::string WideToNarrow(std::u16string_view text);

// The library's own printf for any char code. `size` counts units of `outputCode`; the result is the units written.
// In a narrow call "%s" takes text in the narrow argument code and "%S" in the wide one; a wide call turns them over.
int CharCodeVsnprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                      size_t size, const void* format, va_list arguments);

// Formatted text in the current codes.
std::string CharFormat(const char* format, ...);
std::u16string WCharFormat(const char16_t* format, ...);

}  // namespace qz
