#pragma once

#include <atomic>
#include <string>
#include <string_view>

// The program's text is UTF-8. These take it to the wide text of Windows calls and to the code page of older game data,
// and back. Bytes and characters that the other side lacks become replacement characters.

std::u16string Utf8ToWide(std::string_view text);
std::string WideToUtf8(std::u16string_view text);

// The code page is named by the number behind the first "." of a locale name; without one it is the system's own. An
// unknown code page gives an empty text.
std::string LocaleTextToUtf8(std::string_view text, std::string_view locale);
std::string Utf8ToLocaleText(std::string_view text, std::string_view locale);
std::string WideToLocaleText(std::u16string_view text, std::string_view locale);  // leaves out a byte order mark

// Keeps the control codes of message texts as they are: the byte 1, a length, and the bytes that this counts.
std::string LocaleTextToUtf8KeepCodes(std::string_view text, std::string_view locale);

// The game data's locale by its number in Game.dat; empty for a number without one.
extern std::atomic<int> localeIndex;
std::string_view GetGameLocale();

// Whether the bytes have the form of UTF-8, whatever characters they stand for.
bool IsValidUtf8(std::string_view text);

// In half-width columns.
int CountTextWidth(std::string_view text);
