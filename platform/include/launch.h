#pragma once

#include <string>
#include <string_view>

// What the program was started from: its search paths and its terminal. Windows has no such functions.
namespace win {

// The program's own file, whatever name or link it was started by.
std::u16string RunningProgram();

// Takes the folders that aren't absolute out of PATH and LD_LIBRARY_PATH: an empty element stands for the current
// folder, whose programs and libraries would be run in place of the system's. `words` are those of main. The loader has
// read its list already, so a change of it starts the program anew, and the call doesn't return.
void SearchAbsoluteFoldersOnly(char** words);

// The text in UTF-8, with "?" for whatever could command a terminal: the control characters but line feeds and tabs.
std::string TerminalText(std::u16string_view text);

}  // namespace win
