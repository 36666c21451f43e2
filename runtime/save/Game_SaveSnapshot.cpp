#include "Game_SaveSnapshot.h"

#include "GameData.h"
#include "GlyphCache.h"
#include "GraphicCache.h"
#include "Icons.h"
#include "MapSave.h"
#include "MapScene.h"
#include "PictureSave.h"
#include "SaveDataStream.h"
#include "SoundManager.h"
#include "Transition.h"

namespace {

// What stands behind the pictures: the state of the scripts.
void ScriptFields(SaveDataStream& stream, Game_SaveSnapshot& snapshot) {
    Fields(stream, snapshot.database);
    Fields(stream, snapshot.interpreter);
    auto& [up, down, left, right, confirm] = snapshot.permissions;
    for (bool* allowed : {&up, &down, &left, &right, &confirm}) stream.Byte(*allowed);
    PendingTransfer& transfer = snapshot.transfer;
    int state = transfer.requested | snapshot.playerArrives << 1;  // older saves have only the first bit
    stream.Byte(state);
    transfer.requested = state & 1;
    snapshot.playerArrives = state & 2;
    stream.Int32s(transfer.mapId, transfer.x, transfer.y, transfer.direction);
    stream.Require(transfer.direction == Direction::None || IsDirection(transfer.direction));
}

// What the save is too old to hold is as in a new game, not as the running game has left it.
void BeginAnew(Game_SaveSnapshot& snapshot) {
    ResetSavedSettings(snapshot.system);
    snapshot.player = {};
    snapshot.mask = {};
}

// The same for a type of the database that the game has got since the save. The copy of the stream looks ahead, so that
// other saves are read without the database's file.
void RenewNewTypes(SaveDataStream stream, Game_Database& database) {
    if (stream.Count(0) >= database.types.size()) return;
    if (auto fresh = ReadDatabase(database.kind)) database = std::move(*fresh);
}

void MaskFields(SaveDataStream& stream, MaskLog& mask) {
    if (stream.version >= saveVersion::mask) Fields(stream, mask);
}

// The map may be gone since the save. The party then stays, as behind a command that names no map.
void DropTransferToNowhere() {
    PendingTransfer& transfer = screenState.pendingTransfer;
    if (!transfer.requested || transfer.mapId == gameMap.mapId) return;
    MapData map;
    if (!LoadMapFile(map, GetDbString(systemDatabase, systemType::maps, transfer.mapId, 0))) transfer = {};
}

// Drops what was loaded for the old game, and takes up the settings of the new one.
void ResetGameState() {
    DeleteAllCachedGraphics();
    SelectDefaultFont();
    FlushGlyphCache();
    LoadIcons();
    for (int slot = 0; slot < std::ssize(gameSystem.fontNames); ++slot) SetFontName(slot, gameSystem.fontNames[slot]);
    ChooseTransition(gameSystem.transition);
    CancelPreparedTransition();
    ThawScreen();
    screenState.windowsNeedReset = true;
    // Events run before the windows are next updated, and would show a backdrop for the old game's.
    screenState.windows.message.open = false;
    screenState.windows.choice.currentIndex = -1;
}

}  // namespace

void WriteSnapshot(SaveDataStream& stream, Game_SaveSnapshot& snapshot) {
    stream.Text32(snapshot.title);
    WriteMapSave(stream, snapshot.map, snapshot.system.tilesNotSaved == 0);
    WriteSystemSave(stream, snapshot.system);
    Fields(stream, snapshot.variables);
    WritePartySave(stream, snapshot.player);
    WritePictureListSave(stream, snapshot.pictures);
    ScriptFields(stream, snapshot);
    MaskFields(stream, snapshot.mask);
    Fields(stream, *snapshot.measures);
}

void ReadSnapshot(SaveDataStream& stream, Game_SaveSnapshot& snapshot) {
    stream.Text32(snapshot.title);
    if (!stream.Require(snapshot.title == basicGameData.title)) return;
    BeginAnew(snapshot);
    if (!stream.Require(ReadMapSave(stream, true) && ReadSystemSave(stream, snapshot.system))) return;
    Fields(stream, snapshot.variables);
    if (!stream.Require(ReadPartySave(stream, snapshot.player) && ReadPictureListSave(stream, snapshot.pictures)))
        return;
    RenewNewTypes(stream, snapshot.database);
    ScriptFields(stream, snapshot);
    MaskFields(stream, snapshot.mask);
    if (stream.version >= saveVersion::measures) {
        Fields(stream, *snapshot.measures);
    } else {
        snapshot.measures.reset();
    }
}

void ResumeSnapshot(Game_SaveSnapshot snapshot) {
    StopSoundTracks();
    gameSystem = std::move(snapshot.system);
    gameVariables = std::move(snapshot.variables);
    gamePlayer = std::move(snapshot.player);
    changeableDatabase = std::move(snapshot.database);
    mainInterpreter = std::move(snapshot.interpreter);
    inputState.allowed = snapshot.permissions;
    screenState.pendingTransfer = snapshot.transfer;
    screenState.playerArrives = snapshot.playerArrives;

    FitToUpdatedGame(snapshot.measures);
    DropTransferToNowhere();
    ResetGameState();
    RestorePictures(std::move(snapshot.pictures));
    RestoreMaskScreens(std::move(snapshot.mask));
    RestartSavedSoundTracks();
    RestoreMapScene();
}
