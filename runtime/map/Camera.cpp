#include "Camera.h"

#include "CharacterAxis.h"
#include "Game_Player.h"
#include "Game_System.h"

namespace {

bool CameraIsLocked() { return gameSystem.cameraLock != 0; }

// How far from the display origin the player's exact position is meant to lie.
int64_t RestingDistance(const MapAxis& map, int cameraOffset) {
    return (map.screen + int64_t{2} * cameraOffset - TileSize()) * quartersPerPixel / 2;
}

void Follow(const CharacterAxis& axis, int from, int cameraOffset) {
    const MapAxis map = axis.OfMap();
    int& display = gameMap.*axis.display;
    const int moved = gamePlayer.*axis.real - from;
    int64_t beyond = gamePlayer.*axis.real - display - RestingDistance(map, cameraOffset);
    if (map.loops) beyond = OnRing(beyond + map.Quarters() / 2, map.Quarters()) - map.Quarters() / 2;  // the short way
    if (moved != 0 && SignOf(moved) == SignOf(beyond)) {
        display = map.Scrolled(display, moved);
    }
}

void Center(const CharacterAxis& axis, int cameraOffset) {
    const MapAxis map = axis.OfMap();
    gameMap.*axis.display = map.Scrolled(0, gamePlayer.*axis.real - RestingDistance(map, cameraOffset));
}

}  // namespace

void FollowPlayerWithCamera(int fromRealX, int fromRealY) {
    if (CameraIsLocked()) return;
    Follow(horizontalAxis, fromRealX, gameSystem.cameraOffsetX);
    Follow(verticalAxis, fromRealY, gameSystem.cameraOffsetY);
}

void CenterCameraOnPlayer() {
    gameMap.StartMapScroll(0, 0, 0);  // ends a running scroll, which would lead the view away again
    Center(horizontalAxis, gameSystem.cameraOffsetX);
    Center(verticalAxis, gameSystem.cameraOffsetY);
}

void WrapPlayerAroundMap() {
    for (const CharacterAxis& axis : bothAxes) {
        if (!axis.Arrived(gamePlayer)) continue;
        const int distance = axis.WrapAround(gamePlayer);
        if (!CameraIsLocked()) gameMap.*axis.display = LimitRealPosition(gameMap.*axis.display + distance);
    }
}
