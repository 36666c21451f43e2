#pragma once

#include <cstdint>

struct MapData;

// What the numbers in a map's layers mean: a chip of the tile set's base image, nothing, or an autotile with the
// patterns of its four quarters. docs/graphics.md describes them.

inline constexpr int chipsPerRow = 8;
inline constexpr int autotileCount = 31;
inline constexpr int firstChipId = autotileCount + 1;
inline constexpr int32_t emptyTile = 100'000;
inline constexpr int32_t patternDigitsEnd = 10'000;

constexpr bool IsChip(int32_t value) { return value < emptyTile; }

// What flags and tags are listed by: 0 nothing, 1 to 31 the autotiles, from 32 the chips.
constexpr int TileId(int32_t value) { return IsChip(value) ? value + firstChipId : value / emptyTile - 1; }

// Autotile 1 to 31, as it looks in the middle of its kind unless other patterns are given.
constexpr int32_t AutotileValue(int number, int patterns = 4444) { return (number + 1) * emptyTile + patterns; }

// Quarters count 0 top left, 1 top right, 2 bottom left, 3 bottom right.
constexpr int QuarterPattern(int32_t value, int quarter) {
    constexpr int places[] = {1000, 100, 10, 1};
    return value / places[quarter] % 10;
}

// The bits of a tile id's flags.
struct TileFlag {
    enum : int {
        BlocksDown = 0x1,
        BlocksLeft = 0x2,
        BlocksRight = 0x4,
        BlocksUp = 0x8,
        Impassable = 0xF,
        AboveCharacters = 0x10,
        Quarters = 0x20,  // the first four bits block quarters of the tile in place of sides
        Bush = 0x40,
        Counter = 0x80,
        Upright = 0x100,       // drawn among the characters of its row
        FollowsBelow = 0x200,  // the layer below must let a character through too
    };
};

// From (x, y) on, so many tiles.
struct TileArea {
    int x = 0, y = 0, width = 0, height = 0;
};

// Gives the autotiles of the area the patterns that join them to their neighbours of the same kind. Along an axis that
// loops, the area and the neighbours go around the edge; else they end there, and what lies beyond counts as joined.
void JoinAutotiles(MapData& map, int layer, TileArea area, bool loopX = false, bool loopY = false);
