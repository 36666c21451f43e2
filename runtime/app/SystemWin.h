#pragma once

#include <cstdint>
#include <span>
#include <string>

// What the program asks of the system itself, past the library. Folders end in "/".

std::string ProgramFolder();        // where the program, or a link to it, lies by the name that it was started by
std::string LinkedProgramFolder();  // where its file lies

// Keeps libraries and programs that lie in the game from being run in place of the system's. It may start the program
// anew, with the same words, and forgets where PATH has led to the program: to be called right after ProgramFolder.
void RunNothingOfTheGame(char** words);

bool SystemSpeaksJapanese();
void SleepMilliseconds(int milliseconds);

// Makes a font file's faces known to this program alone. Gives what RemoveFontFile takes, or null when it has none.
void* AddFontFile(std::span<const uint8_t> file);
void RemoveFontFile(void* fonts);
