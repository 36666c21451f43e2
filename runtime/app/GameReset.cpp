#include "GameReset.h"

#include "BuiltinText.h"
#include "ChoiceWindow.h"
#include "GameData.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "GlyphCache.h"
#include "Icons.h"
#include "InputState.h"
#include "MapScene.h"
#include "MapTransfer.h"
#include "MaskScreens.h"
#include "MessageWindow.h"
#include "PictureImageCache.h"
#include "PictureList.h"
#include "QzGraphics.h"
#include "QzMask.h"
#include "QzWindow.h"
#include "SaveGame.h"
#include "ScreenCapture.h"
#include "ScreenFilter.h"
#include "ScreenMetrics.h"
#include "SoundManager.h"
#include "TextConvert.h"
#include "TextInput.h"
#include "Transition.h"

namespace {

// Sets what the library forgets when it makes its screen anew.
void ApplyDrawSettings() {
    qz::EnableColorKeyTransparency(false);
    qz::EnableAlphaImageFileLoad(false);
    if (!qz::IsHardwareDrawing()) qz::EnablePaletteGraphs(false);
    qz::SelectDrawTarget(qz::backScreen);
}

void SetupScreenObjects() {
    LoadMessageWindowImage();
    LoadChoiceCursor();
    qz::SetupMaskScreen();
    qz::EnableMaskScreen(false);
}

bool LoadFixedData() {
    return LoadDatabase(DatabaseKind::User) && LoadDatabase(DatabaseKind::System) && LoadCommonEvents() &&
           LoadTilesets();
}

void ReleaseGameGraphics() {
    ClearPictures(pictureList, true);
    DeleteAllCachedGraphics();
    CloseMaskScreens();
    DeleteCaptures();
    ReleaseFilterScreen();
    DeleteTransitionGraphics();
    ReleaseChoiceWindowImages();
    ReleaseMessageWindowImage();
}

}  // namespace

bool LoadGameSettings() {
    if (!LoadBasicGameData()) return false;
    uiLanguage = basicGameData.uiLanguage;
    localeIndex = basicGameData.locale;
    screenMetrics.tileSize = basicGameData.tileSize;
    screenMetrics.frameUnit = 60 / basicGameData.frameRate;
    return true;
}

void ReleaseGame() {
    CloseChoiceWindow();
    CloseMessageWindow();
    ReleaseGameGraphics();
    ReleaseSoundManager();
    mainInterpreter = {};
    gameMap.ResetGameMap();
    UpdateTextInput();  // which closes it, now that nobody waits for it
    gameVariables = {};
    gameSystem = {};
    screenState = {};
    inputState.allowed = {};
    runState.titleOverride.clear();
    runState.resetRequested = false;
    CancelLoadRequest();
}

bool StartNewGame() {
    ReleaseGame();
    if (!LoadGameSettings() || !LoadFixedData() || !LoadDatabase(DatabaseKind::Changeable)) return false;
    ResetSystemDefaults();
    gamePlayer = {};
    RestartSoundManager();

    ApplyDrawSettings();
    qz::SetCursorVisible(gameSystem.cursorVisible);
    SelectDefaultFont();
    LoadIcons();
    SetupScreenObjects();
    CreateTransitionScreens();
    ResetMapScene();
    SetupMainInterpreter(mainInterpreter, true);
    gameMap.RefreshAllEvents();
    screenState.sceneIndex = SceneIndex::Game;
    return true;
}

void ReloadGameData() {
    if (!LoadFixedData()) return;
    ResetInterpreter(mainInterpreter);
    gameMap.parallelCommonEvents.clear();
    ClearPictures(pictureList, true);
    DeleteAllCachedGraphics();
    ResetSoundManager();
    LoadIcons();
    if (gameMap.Loaded() && gameMap.SetupMapEvents(gameMap.mapId)) {
        TransferMap(gameMap.mapId, gamePlayer.x, gamePlayer.y);
        gameMap.PlayMapBgmBgs();
    }
    gameMap.RefreshAllEvents();
    ResetMapScene();
    // The event that would have ended these is gone.
    CancelPreparedTransition();
    ThawScreen();
    inputState.allowed = {};
    screenState.windowsNeedReset = true;
}

void ReloadGraphics(GraphicsReload reason) {
    ApplyDrawSettings();
    LoadChoiceCursor(reason);
    LoadMessageWindowImage(reason);
    ReLoadGraphic(reason);
    LoadIcons(reason);
    ReloadPictureImages(reason);
    ReleaseFilterScreen(reason);
    ReloadTransitionGraphics(reason);
}
