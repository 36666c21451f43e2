#pragma once

#include <string>
#include <vector>

#include "Game_Map.h"
#include "GraphicCache.h"
#include "Numbers.h"
#include "TileValue.h"

// The pass in which a tile is drawn.
enum class DrawClass { BelowCharacters, AmongCharacters, AboveCharacters };

// The pass of a tile, by the flags that the current map has for it.
inline DrawClass DrawClassOf(int tileId) {
    const int flags = HasIndex(gameMap.tileFlags, tileId) ? gameMap.tileFlags[tileId] : 0;
    if (flags & TileFlag::AboveCharacters) return DrawClass::AboveCharacters;
    return flags & TileFlag::Upright ? DrawClass::AmongCharacters : DrawClass::BelowCharacters;
}

// The images of the current map's tile set.
struct Game_Tileset {
    static constexpr int framesPerAutotilePicture = 20;

    // Loads the images, and makes the map's list of flags long enough for every chip.
    void LoadTileset();
    // Loads the images that the map names. One of a wrong size is reported and used all the same.
    void LoadTilesetImages();

    // For autotile 1 to 31; any other has no image and no frames.
    const CachedGraphic& Autotile(int number) const;
    int AutotileFrames(int number) const;
    int CurrentAutotileFrame(int number) const;

    std::string baseFileName;
    int baseEntry = noGraphicEntry;
    std::vector<int> autotileEntries;  // of autotile 1 first
};

// The cell, from 1, that holds a quarter of a tile in an autotile image of so many columns of quarters.
constexpr int AutotileCell(int32_t value, int quarter, int frame, int columns) {
    const int row = 2 * QuarterPattern(value, quarter) + quarter / 2, column = 2 * frame + quarter % 2;
    return 1 + row * columns + column;
}
