#pragma once

#include "QzChar.h"

// Text in the caller's own buffers. These are the C string functions, but they know the current char codes: "Char" ones
// the narrow code, "WChar" ones the wide. Only ASCII letters have a case. `bytes` is the buffer's size, terminator
// included, and what doesn't fit is cut.
namespace qz {

int SetCharSetIndex(int index);  // overrides the one that follows from the narrow code; gives 0
int SetWideCharCode(int code);   // 0 for UTF-16LE, the only wide code that the library has; else -1

int CharStrLen(const char* text);
int CharStrCmp(const char* a, const char* b);  // -1, 0 or 1, as the other comparisons
void CharStrCpy(char* destination, const char* source);
void CharStrCpyS(char* destination, size_t bytes, const char* source);
void CharStrCatS(char* destination, size_t bytes, const char* source);

int WCharStrCmp(const char16_t* a, const char16_t* b);
int WCharStrCmpI(const char16_t* a, const char16_t* b);  // ignores case
void WCharStrCpy(char16_t* destination, const char16_t* source);
void WCharStrCpyS(char16_t* destination, size_t bytes, const char16_t* source);
void WCharStrNCpyS(char16_t* destination, size_t bytes, const char16_t* source, int count);  // adds no terminator
void WCharStrCat(char16_t* destination, const char16_t* source);
void WCharStrCatS(char16_t* destination, size_t bytes, const char16_t* source);
const char16_t* WCharStrChr(const char16_t* text, char16_t character);       // null when it isn't there
const char16_t* WCharStrStr(const char16_t* text, const char16_t* pattern);  // null when it isn't there
char16_t* WCharStrUpr(char16_t* text);
char16_t* WCharItoA(int value, char16_t* buffer, int radix);

// Forms of CharCodeVsnprintf: `size` and the result count units. Those without a size trust the buffer to be enough.
int CharSnprintf(char* buffer, size_t size, const char* format, ...);
int WCharSnprintf(char16_t* buffer, size_t size, const char16_t* format, ...);
int WCharVsnprintf(char16_t* buffer, size_t size, const char16_t* format, va_list arguments);
int WCharSprintf(char16_t* buffer, const char16_t* format, ...);
int CharCodeSnprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                     size_t size, const void* format, ...);
int CharCodeSprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                    const void* format, ...);
int CharCodeVsprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                     const void* format, va_list arguments);

}  // namespace qz
