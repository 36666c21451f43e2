// The moves of Movement.h that go by pixels in place of steps.
#include <utility>

#include "Camera.h"
#include "CharacterAxis.h"
#include "Movement.h"
#include "Passability.h"

namespace {

// A character between two cells of the other axis needs both of them free.
bool CanEnterNextCell(const Game_Character& character, int direction, const CharacterAxis& other) {
    const Cell next = CellAhead(character, direction);
    return IsCharacterPassable(character, character.x, character.y, direction) &&
           (character.*other.pixelOffset == 0 || IsCharacterPassable(character, next.x, next.y, other.forward));
}

// Gives the pixels that it has moved.
int MoveAlong(Game_Character& character, const CharacterAxis& axis, const CharacterAxis& other, int pixels) {
    const int sign = SignOf(pixels), direction = sign > 0 ? axis.forward : Opposite(axis.forward);
    const int from = character.*axis.real, extent = axis.OfMap().Pixels();
    int& offset = character.*axis.pixelOffset;
    Limit(pixels, -extent, extent);
    // Whole cells first. What is left then may have either sign, and fits into the offset.
    while (pixels != 0) {
        if (!CanEnterNextCell(character, direction, other)) {
            // Something in the way to the right or below sends it back onto the grid.
            pixels = sign > 0 ? -offset : std::max(pixels, -offset);
            break;
        }
        if (offset + pixels >= 0 && offset + pixels < HalfTile()) break;
        axis.Shift(character, sign);
        character.crossedCell = true;
        pixels -= sign * HalfTile();
    }
    offset += pixels;
    character.*axis.real += pixels * quartersPerPixel;
    return (character.*axis.real - from) / quartersPerPixel;
}

void Add(int& sum, int pixels) { sum = LimitRealPosition(int64_t{sum} + pixels); }

}  // namespace

void MoveCharacterPixels(Game_Character& character, int pixelsX, int pixelsY) {
    if (pixelsX == 0 && pixelsY == 0) return;
    const int fromX = character.realX, fromY = character.realY;
    character.pixelMoved = true;
    Add(character.pixelMoveX, pixelsX);
    Add(character.pixelMoveY, pixelsY);

    const int stepSize = std::exchange(character.stepSize, 1);
    Add(character.frameDeltaX, MoveAlong(character, horizontalAxis, verticalAxis, pixelsX));
    Add(character.frameDeltaY, MoveAlong(character, verticalAxis, horizontalAxis, pixelsY));
    character.stepSize = stepSize;

    if (character.isPlayer) FollowPlayerWithCamera(fromX, fromY);
}

Cell CellAheadOfPixelMove(const Game_Character& character) {
    const auto ahead = [](int cell, int move, int offset) { return cell + SignOf(move) + (move < 0 && offset > 0); };
    return {ahead(character.x, character.pixelMoveX, character.pixelOffsetX),
            ahead(character.y, character.pixelMoveY, character.pixelOffsetY)};
}
