#pragma once

#include <cstdint>
#include <span>
#include <string>

// What the program asks of the system itself, past the library. Folders end in "/".

std::string ProgramFolder();

bool SystemSpeaksJapanese();
void SleepMilliseconds(int milliseconds);

// Makes a font file's faces known to this program alone. Gives what RemoveFontFile takes, or null when it has none.
void* AddFontFile(std::span<const uint8_t> file);
void RemoveFontFile(void* fonts);
