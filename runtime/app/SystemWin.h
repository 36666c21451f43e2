#pragma once

#include <string>

// What the program asks of the system itself, past the library. Folders end in "/".

std::string ProgramFolder();
bool EnterFolder(const std::string& folder);  // makes it the current one

bool SystemSpeaksJapanese();
void SleepMilliseconds(int milliseconds);

// Makes a font file's faces known to this program alone, and takes that back.
bool AddFontFile(const std::string& path);
void RemoveFontFile(const std::string& path);
