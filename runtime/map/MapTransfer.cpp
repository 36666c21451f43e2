#include "MapTransfer.h"

#include "Camera.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "GraphicCache.h"
#include "MapScene.h"

bool TransferMap(int mapId, int x, int y) {
    if (mapId != gameMap.mapId) {
        DeleteAllCachedGraphics();
        if (!gameMap.SetupMapEvents(mapId)) return false;
        ResetMapScene();  // before the map's parallel pages run, so that what they do to the fog stays
        gameMap.PlayMapBgmBgs();
    }
    gamePlayer.PlaceCharacter(x, y, PlaceUnit::HalfTiles);
    gamePlayer.stepStarted = false;
    gamePlayer.RefreshParty();
    CenterCameraOnPlayer();
    gameMap.UpdateGameMap();  // its parallel pages run already, and may place a follower or save the game
    return true;
}
