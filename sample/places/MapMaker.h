#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "MapData.h"
#include "Prop.h"
#include "TilesetData.h"

// A map without its events, and where on it lamps and windows shine at night, in the game's pixels.
struct Scenery {
    MapData map;
    std::vector<Spot> lights;
};

// Turns plans that are written as text into maps, and collects the tile set that they need. In a plan these are ground:
//
//     .  grass     ,  flowers     "  reeds     :  path     #  cobbles     ~  sea     =  pier
//     _  floor     %  rug         ^  the way out of a room
//
// A blank is nothing. Any other character is the bottom left tile of a prop, which stands on the ground beside it.
class MapMaker {
public:
    using Legend = std::map<char, Prop>;

    // The plan begins with an empty line. One that is smaller than the screen is filled up with nothing.
    Scenery Make(std::string name, std::string_view plan, const Legend& legend);

    // Writes the images for all maps that have been made.
    TilesetData WriteTileset() const;

private:
    int ChipFor(const Canvas& painting, int flags);
    void LayGround(MapData& map, const Canvas& ground);

    struct Chip {
        Canvas painting;
        int flags;
        auto operator<=>(const Chip&) const = default;
    };
    std::map<Chip, int> chips_;  // with their numbers
};
