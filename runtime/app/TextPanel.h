#pragma once

#include <cstdint>
#include <string_view>

// The program's own words over the game: white text, broken into lines that fit, on a band of colour at the top of the
// draw target. It needs nothing of the game, whose fonts and images may be what has failed.
void DrawTextPanel(std::string_view text, uint32_t color, int opacity);
