#pragma once

#include <atomic>

// The language of the program's own texts. Data files and system variable 118 hold these numbers.
enum class UiLanguage { Japanese = 0, English = 1 };

// A number from a script or a save: every positive one means English.
constexpr UiLanguage UiLanguageOf(int number) { return number > 0 ? UiLanguage::English : UiLanguage::Japanese; }

// The language of the moment. With a value that is neither of the two, no built-in text is found.
inline std::atomic<UiLanguage> uiLanguage = UiLanguage::English;
