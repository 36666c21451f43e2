#include "QzString.h"

#include <climits>

#include "QzCharString.h"

namespace qz {

namespace {

constexpr int wide = charCode::wide;
constexpr size_t anySize = INT_MAX;

}  // namespace

int CharStrLen(const char* text) { return CharCodeStrLen(GetNarrowCharCode(), text); }
int CharStrCmp(const char* a, const char* b) { return CharCodeStrCmp(GetNarrowCharCode(), a, b); }
void CharStrCpy(char* destination, const char* source) { CharCodeStrCpy(GetNarrowCharCode(), destination, source); }

void CharStrCpyS(char* destination, size_t bytes, const char* source) {
    CharCodeStrCpyS(GetNarrowCharCode(), destination, bytes, source);
}

void CharStrCatS(char* destination, size_t bytes, const char* source) {
    CharCodeStrCatS(GetNarrowCharCode(), destination, bytes, source);
}

int WCharStrCmp(const char16_t* a, const char16_t* b) { return CharCodeStrCmp(wide, a, b); }
int WCharStrCmpI(const char16_t* a, const char16_t* b) { return CharCodeStrCmpI(wide, a, b); }
void WCharStrCpy(char16_t* destination, const char16_t* source) { CharCodeStrCpy(wide, destination, source); }
void WCharStrCat(char16_t* destination, const char16_t* source) { CharCodeStrCat(wide, destination, source); }
char16_t* WCharStrUpr(char16_t* text) { return static_cast<char16_t*>(CharCodeStrUpr(wide, text)); }

void WCharStrCpyS(char16_t* destination, size_t bytes, const char16_t* source) {
    CharCodeStrCpyS(wide, destination, bytes, source);
}

void WCharStrNCpyS(char16_t* destination, size_t bytes, const char16_t* source, int count) {
    CharCodeStrNCpyS(wide, destination, bytes, source, count);
}

void WCharStrCatS(char16_t* destination, size_t bytes, const char16_t* source) {
    CharCodeStrCatS(wide, destination, bytes, source);
}

const char16_t* WCharStrChr(const char16_t* text, char16_t character) {
    return static_cast<const char16_t*>(CharCodeStrChr(wide, text, character));
}

const char16_t* WCharStrStr(const char16_t* text, const char16_t* pattern) {
    return static_cast<const char16_t*>(CharCodeStrStr(wide, text, pattern));
}

char16_t* WCharItoA(int value, char16_t* buffer, int radix) {
    return static_cast<char16_t*>(CharCodeItoA(wide, value, buffer, radix));
}

int CharSnprintf(char* buffer, size_t size, const char* format, ...) {
    const int narrow = GetNarrowCharCode();
    va_list arguments;
    va_start(arguments, format);
    const int units = CharCodeVsnprintf(narrow, false, narrow, wide, buffer, size, format, arguments);
    va_end(arguments);
    return units;
}

int WCharVsnprintf(char16_t* buffer, size_t size, const char16_t* format, va_list arguments) {
    return CharCodeVsnprintf(wide, true, GetNarrowCharCode(), wide, buffer, size, format, arguments);
}

int WCharSnprintf(char16_t* buffer, size_t size, const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int units = WCharVsnprintf(buffer, size, format, arguments);
    va_end(arguments);
    return units;
}

int WCharSprintf(char16_t* buffer, const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int units = WCharVsnprintf(buffer, anySize, format, arguments);
    va_end(arguments);
    return units;
}

int CharCodeVsprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                     const void* format, va_list arguments) {
    return CharCodeVsnprintf(outputCode, wideCall, narrowArgumentCode, wideArgumentCode, buffer, anySize, format,
                             arguments);
}

int CharCodeSnprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                     size_t size, const void* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int units =
        CharCodeVsnprintf(outputCode, wideCall, narrowArgumentCode, wideArgumentCode, buffer, size, format, arguments);
    va_end(arguments);
    return units;
}

int CharCodeSprintf(int outputCode, bool wideCall, int narrowArgumentCode, int wideArgumentCode, void* buffer,
                    const void* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int units =
        CharCodeVsprintf(outputCode, wideCall, narrowArgumentCode, wideArgumentCode, buffer, format, arguments);
    va_end(arguments);
    return units;
}

}  // namespace qz
