#pragma once

#include <vector>

struct Game_Character;

// The order in which characters and the rows of upright tiles cover each other: first the characters that can be walked
// through, then the others among the tile rows, last those that are always on top; each from the top of the screen
// down.
struct RowItem {
    Game_Character* character;  // null for a row of tiles
    int mapRow;
    int place;  // items are drawn by rising places
};

// Fills `items` with the characters that may be on the screen, and the map's rows from the one above it on. `scrollY`
// is the top of the screen on the map, and no event's sprite is wider than `widestSprite`; both in game pixels.
void BuildCharacterRowLists(std::vector<RowItem>& items, int scrollY, int widestSprite);
