#pragma once

#include <string>
#include <string_view>

// The debug window, where an author follows the game's traces and errors. The terminal stands in for it.

void OpenDebugWindow();
void CloseDebugWindow();
bool IsDebugWindowOpen();

void AddDebugText(std::string_view line);  // nothing while it is closed
// In test play: a line about a mistake that is worth no error box. Each is shown once, though a loop repeats it.
void AddTestPlayHint(const std::string& line);
const std::string& GetDebugText();  // the latest lines, a megabyte at most
