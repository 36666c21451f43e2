#pragma once

#include "Game_Map.h"

// The fields of a character and of the map that belong to x or to y, so that a rule is written once for both.
struct CharacterAxis {
    int forward;  // the direction in which it grows
    int Game_Character::*grid;
    int Game_Character::*real;
    int Game_Character::*pixelOffset;
    int Game_Map::*display;

    MapAxis OfMap() const { return forward == Direction::Right ? gameMap.AxisX() : gameMap.AxisY(); }
    int TargetReal(const Game_Character& character) const {
        return forward == Direction::Right ? character.TargetRealX() : character.TargetRealY();
    }
    bool Arrived(const Game_Character& character) const { return character.*real == TargetReal(character); }

    // Moves the grid position and the exact one alike. Gives the distance in quarter pixels.
    int Shift(Game_Character& character, int cells) const {
        const int distance = cells * HalfTile() * quartersPerPixel;
        character.SetGridPosition(character.x + DeltaX(forward) * cells, character.y + DeltaY(forward) * cells);
        character.*real = LimitRealPosition(character.*real + distance);
        character.NoteSpot();
        return distance;
    }

    // Brings a character that has left a looping map back by whole laps. Gives the distance in quarter pixels.
    int WrapAround(Game_Character& character) const {
        const int cells = OfMap().Wrap(character.*grid) - character.*grid;
        return cells == 0 ? 0 : Shift(character, cells);
    }
};

inline constexpr CharacterAxis horizontalAxis{Direction::Right, &Game_Character::x, &Game_Character::realX,
                                              &Game_Character::pixelOffsetX, &Game_Map::displayX};
inline constexpr CharacterAxis verticalAxis{Direction::Down, &Game_Character::y, &Game_Character::realY,
                                            &Game_Character::pixelOffsetY, &Game_Map::displayY};
inline constexpr CharacterAxis bothAxes[] = {horizontalAxis, verticalAxis};
