#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <string>

// The C string functions for text in any char code, the first argument. Lengths and counts are in units of the code,
// sizes in bytes. Only ASCII letters have a case, only ASCII digits a value. With an unknown code nothing is done and
// the result is 0 or null.
namespace qz {

int CharCodeStrLen(int code, const void* text);

void CharCodeStrCpy(int code, void* destination, const void* source);
void CharCodeStrCpyS(int code, void* destination, size_t size, const void* source);  // cuts what is too long
void CharCodeStrNCpy(int code, void* destination, const void* source, int count);    // exactly `count` units
void CharCodeStrNCpyS(int code, void* destination, size_t size, const void* source, int count);
void CharCodeStrCat(int code, void* destination, const void* source);
void CharCodeStrCatS(int code, void* destination, size_t size, const void* source);  // does nothing when no unit fits

// The comparisons give -1, 0 or 1.
int CharCodeStrCmp(int code, const void* a, const void* b);
int CharCodeStrNCmp(int code, const void* a, const void* b, int count);
int CharCodeStrCmpAscii(int code, const void* text, const char* ascii);
int CharCodeStrCmpI(int code, const void* a, const void* b);  // ignores case

const void* CharCodeStrChr(int code, const void* text, uint32_t character);
const void* CharCodeStrStr(int code, const void* text, const void* pattern);  // by units: may begin at a trail byte
void* CharCodeStrLwr(int code, void* text);
void* CharCodeStrUpr(int code, void* text);

int CharCodeAtoI(int code, const void* text);        // clamped to the range of int
int64_t CharCodeAtoI64(int code, const void* text);  // modulo 2^64; -1 for 256 digits and more
void* CharCodeItoA(int code, int value, void* buffer, int radix);

// The library's own scanf. Gives the number of values stored; the codes are those of CharCodeVsnprintf. A literal that
// doesn't match is skipped.
int CharCodeVsscanf(int code, bool wideCall, int narrowArgumentCode, int wideArgumentCode, const void* text,
                    const void* format, va_list arguments);
int CharCodeSscanf(int code, bool wideCall, int narrowArgumentCode, int wideArgumentCode, const void* text,
                   const void* format, ...);

// The values of the characters, up to the terminator or to the first invalid byte.
std::u32string ReadCharCodeString(int code, const void* text);
int CharCodeStrCharCount(int code, const void* text);
const void* CharCodeStrPointerAt(int code, const void* text, int index);  // null beyond the terminator

// The bytes before the terminator, at most `limit`, for units of this size.
size_t CountTextBytes(const void* text, int unitSize, size_t limit = SIZE_MAX);

}  // namespace qz
