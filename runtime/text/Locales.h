#pragma once

#include <string_view>

// The locales that a game's data can be written in.
struct Locale {
    std::string_view name;  // with the code page behind its dot
    std::string_view japaneseLanguageName, englishLanguageName, characterSet;
};

// By its number in Game.dat; all empty for a number without one.
Locale FindLocale(int index);
