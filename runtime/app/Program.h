#pragma once

#include <string>

#include "CommandLine.h"

// The program from its start to its end.

// Opens the window and begins the game in that folder, which ends in "/". False after the player was told why not.
bool StartProgram(const std::string& gameFolder, const CommandLine& commandLine);

// Waits for the next frame and runs it. False when the program is to end.
bool RunFrame();

// Shuts the program down after StartProgram, also when that failed. Gives the exit code.
int EndProgram();
