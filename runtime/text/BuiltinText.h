#pragma once

#include <atomic>
#include <string>
#include <string_view>

// Every text that the program itself shows or writes, in Japanese and in English. Its Japanese text is its key.

// 0 Japanese, 1 English; with any other value no text is found.
extern std::atomic<int> uiLanguage;

// The text in the language of the moment, which stays valid for ever; "<ERROR STRING>" for an unknown key.
const char* GetBuiltinText(std::u16string_view key);  // in UTF-8
const char16_t* GetBuiltinTextW(std::u16string_view key);

// The text with its placeholders filled in, in UTF-8. They are those of printf; "%d" takes an int, "%I64d" an int64_t,
// "%s" a const char*.
std::string FormatBuiltinText(std::u16string_view key, ...);
