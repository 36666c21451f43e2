#pragma once

#include <string>
#include <string_view>

// The debug window, where an author follows the game's traces and errors. The terminal stands in for it.

void OpenDebugWindow();
void CloseDebugWindow();
bool IsDebugWindowOpen();

void AddDebugText(std::string_view line);  // nothing while it is closed
const std::string& GetDebugText();         // the latest lines, a megabyte at most
