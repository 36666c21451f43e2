#include "MapTransfer.h"

#include "Camera.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "GraphicCache.h"
#include "MapScene.h"
#include "ScreenTone.h"

bool TransferMap(int mapId, int x, int y, bool pagesHaveRun) {
    const bool entersMap = mapId != gameMap.mapId;
    if (entersMap) {
        DeleteAllCachedGraphics();
        if (!gameMap.SetupMapEvents(mapId)) return false;
        ResetMapScene();  // before the map's parallel pages run, so that what they do to the fog stays
        gameMap.PlayMapBgmBgs();
    }
    gamePlayer.PlaceCharacter(x, y, PlaceUnit::HalfTiles);
    gamePlayer.stepStarted = false;
    gamePlayer.RefreshParty();
    CenterCameraOnPlayer();
    gameMap.UpdateGameMap(entersMap || !pagesHaveRun);  // the pages may place a follower or save the game
    HastenScreenTone();
    return true;
}
