#pragma once

// A map's cell holds a chip of the tileset's base image, or from `autotileUnit` on an autotile. Flags and tags are
// listed by tile id, which counts both kinds: the empty tile, the 31 autotiles, the chips.
inline constexpr int autotileUnit = 100'000;
inline constexpr int emptyTileId = 0, firstChipId = 32;

constexpr int TileIdOf(int cell) { return cell >= autotileUnit ? cell / autotileUnit - 1 : cell + firstChipId; }

struct TileFlag {
    enum : int {
        BlocksDown = 0x1,
        BlocksLeft = 0x2,
        BlocksRight = 0x4,
        BlocksUp = 0x8,
        Impassable = 0xF,
        AboveCharacters = 0x10,
        Quarters = 0x20,  // the first four bits block the bottom right, bottom left, top right and top left quarter
        Bush = 0x40,
        Counter = 0x80,  // events can be spoken to across it
        AmongCharacters = 0x100,
        FollowsBelow = 0x200,  // the layer below has its say too
    };
};
