#include "MapTransfer.h"

#include "Camera.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_Variables.h"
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
    ShowArrangedPlace();
    return true;
}

void ShowArrangedPlace() {
    const bool pagesMayChange = gameMap.refreshRequested || variablesChanged;
    for (Game_Event& event : gameMap.events) {
        if (pagesMayChange) event.RefreshLooks();
        if (event.eraseDuration == 0) event.opacity = 0;  // its next frame takes it away
    }
    gameMap.FinishMovesAtOnce();
    HastenScreenTone();
}
