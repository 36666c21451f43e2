#pragma once

#include "types.h"

// Text between UTF-16 and the code pages 932, 936, 949, 950, 1252 and 65001 (UTF-8). Code page 0 is the system's own.
namespace win {

inline constexpr DWORD MB_ERR_INVALID_CHARS = 8;

// Both return the units written, or those needed when the room is 0; 0 when the room is too small or the code page
// unknown. A length of -1 includes the terminator. What can't be converted becomes a replacement character; with
// MB_ERR_INVALID_CHARS the call fails instead. The last two arguments of WideCharToMultiByte are not looked at.
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, char16_t* wide, int room);
int WideCharToMultiByte(UINT codePage, DWORD flags, const char16_t* wide, int length, char* text, int room,
                        const char* defaultCharacter, BOOL* usedDefaultCharacter);

// The code pages of windows and of consoles, from the language of the locale.
UINT GetACP();
UINT GetOEMCP();

// A null text counts as empty. Texts are ordered by their units: -1, 0 or 1.
int lstrlenW(const char16_t* text);
int lstrcmpW(const char16_t* one, const char16_t* other);
char16_t* lstrcpyW(char16_t* destination, const char16_t* source);
char16_t* lstrcpynW(char16_t* destination, const char16_t* source, int room);  // the terminator needs room too

// Turns `length` units into lower case, terminators or not, and returns the length.
DWORD CharLowerBuffW(char16_t* text, DWORD length);

}  // namespace win
