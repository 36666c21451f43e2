#pragma once

#include <string>
#include <string_view>

// The text as it may be printed: no character in it commands the player's terminal, as file names of a game might.
std::string TerminalText(std::string_view text);
