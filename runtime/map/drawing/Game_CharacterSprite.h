#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "GraphicCache.h"

struct Game_Character;

// An image in the graphic cache that is cut into the cells of a character.
struct SpriteSheet {
    std::string fileName;
    int entry = noGraphicEntry;
    int columns = 1;
    int cellWidth = 0, cellHeight = 0;
};

// The images of one character, and how they are put on the screen. It is always handed the same character.
class Game_CharacterSprite {
public:
    // Loads what has changed since the last time, and tells the character the size of its cells. A sheet or a
    // layer that can't be loaded is reported once, and hides the sprite until the character is given another.
    void LoadCharacterChips(Game_Character& character);

    // Loads what has changed, and draws the character. Expects the brightness of the screen's tone, and leaves it so.
    void DrawCharacterSprite(Game_Character& character);

    // The cell of its sheet that shows the character now, from 1.
    int Cell(const Game_Character& character) const;

private:
    void LoadBody(const Game_Character& character);
    void LoadShadow(Game_Character& character);
    void LoadLayers(Game_Character& character);
    bool FitsBody(const SpriteSheet& layer) const;
    CellGrid Grid() const;

    SpriteSheet body_, shadow_;
    std::vector<SpriteSheet> layers_;
    int tileGraphic_ = -1;  // from 0, the body is this chip of the tile set
    int chipKind_ = 0;
    bool layerIsMissing_ = false;
};

// What the character's flash and pulse add to its red, green and blue now, or take from them; nothing while neither
// runs.
std::optional<std::array<int, 3>> ColorEffectOf(const Game_Character& character);
