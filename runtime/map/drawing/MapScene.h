#pragma once

// The map as it is seen: the sprites of gamePlayer and of the events of gameMap, its tiles, its panorama and its fog.
// The scene notices by itself when the graphic cache was emptied or the map has other events, and loads what it lacks.

struct Game_Character;
struct Game_System;

// Starts anew, but for a fog that is shown. For a new game, and whenever a map has been set up.
void ResetMapScene();

// Starts anew for a game that was loaded: the panorama and the fog keep the speeds and divisors that were saved.
void RestoreMapScene();

// Once an updated frame, after everything has moved: scrolls the panorama and the fog and applies their changes, and
// loads the images of the characters whose graphic has changed.
void UpdateMapScene();

// Draws the panorama, the pictures with numbers below 0, the tiles, the characters and the fog; without a map only the
// first two and the last. False when it met a tile with a negative value: that has been reported, and the program is
// asked to stop with exit code 1.
bool DrawMapScene();

// Loads the images of the tile set that the map has been given, and makes its list of flags reach every chip.
void ChangeTileset();

// Apply the number that gameSystem has for the layer at once, with the speeds of its row.
void ChangePanorama();
void ChangeFog();

// Puts into a copy of the settings what the end of the frame will still make of a changed panorama and fog.
void ForeseeBackdrops(Game_System& system);

// Brings the character's images up to date, and with them its cellWidth and cellHeight.
void LoadCharacterChips(Game_Character& character);

// What events can ask about the autotile at a place.
enum class AutotileQuestion : int {
    Pattern = 0,  // the four digits, or that of the quarter, each plus 1
    Frame = 1,    // from 1
    FrameCount = 2,
    Cell = 3,  // of the quarter in the image, from 1; -1 when no quarter is meant
    CycleFrames = 4,
    Number = 5,  // `autotileNumber` as it is given
};

// (x2, y2) is in half tiles. An unknown question is its own answer; -1 for a place outside the map.
int DecodeAutotileId(AutotileQuestion question, int autotileNumber, int x2, int y2, int layer, bool quarterMode);
