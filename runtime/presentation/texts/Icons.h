#pragma once

#include <optional>

#include "GraphicCache.h"

// The numbered pictures that texts show among their characters: "BasicData/icon001.png" and so on.

struct Icon {
    int graph = -1;
    int width = 0, height = 0;
};

// Deletes the icons and the fonts, and looks which icons the game has. For the start, a load, and lost graphics.
void LoadIcons(GraphicsReload reason = GraphicsReload::DeviceLost);

// Read from its file when it is first asked for; nothing when the game has none of that number.
std::optional<Icon> FindIcon(int number);
