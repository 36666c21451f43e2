#include "SaveGame.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "BuiltinText.h"
#include "ChoiceWindow.h"
#include "DataFile.h"
#include "ErrorReport.h"
#include "EventPosition.h"
#include "Game_SaveSnapshot.h"
#include "Game_ScreenState.h"
#include "LongWork.h"
#include "MapScene.h"
#include "PictureSave.h"
#include "QzWindow.h"
#include "Strings.h"

namespace {

// A script that saves under ever new names in one frame doesn't pile up copies of the game.
constexpr size_t mostPendingSaves = 8;

// Oldest first, so that a file that two of them name in different ways keeps the newest.
struct PendingSave {
    std::string name;
    Game_SaveSnapshot snapshot;
};
std::vector<PendingSave> pendingSaves;

struct LoadRequest {
    std::string name;
    std::optional<int> slot;
};
std::optional<LoadRequest> requestedLoad;

struct LastSave {
    std::string name;
    bool written = false;
} lastSave;

std::string SaveErrorTitle() { return GetBuiltinText(text::saveErrorTitle); }

// Whether the save's name and this one differ in letter case and slashes at most, as those of one file may.
auto IsNamed(std::string_view name) {
    const auto folded = [](std::string_view text) { return ReplaceAll(AsciiLowerCase(text), "\\", "/"); };
    return [folded, wanted = folded(name)](const PendingSave& save) { return folded(save.name) == wanted; };
}

// What a setting still waits for, or has given away to an open window, a loaded game finds in the setting itself.
Game_SaveSnapshot TakeSnapshot() {
    Game_SaveSnapshot snapshot;
    ForeseeBackdrops(snapshot.system);
    if (choiceWindow.open) snapshot.system.choices.nextStart = choiceWindow.start;
    return snapshot;
}

bool AcceptName(std::string_view name) {
    if (StaysInGameFolder(name)) return true;
    ReportEventError(GetBuiltinText(text::saveNameLeavesGame), GetBuiltinText(text::cannotWriteOutsideGame));
    return false;
}

// Once the game is over it has no error box any more, and the system's stands in.
void ReportFailedSave(const std::string& what, const std::string& why, const std::string& name) {
    const bool hasNoBox = IsGameOver();
    ShowErrorBox(what, why, name);
    if (hasNoBox) ShowSystemMessage(what, why + "\n" + name);
}

void WriteSave(const std::string& name, Game_SaveSnapshot& snapshot) {
    const auto file = PackDataFile(DataFileKind::Save, [&](auto& stream) { WriteSnapshot(stream, snapshot); });
    const WriteResult result = file ? WriteGameFile(name, *file) : WriteResult::Failed;
    if (name == lastSave.name) lastSave.written = result == WriteResult::Done;
    if (result == WriteResult::OutsideGame) {
        ReportFailedSave(GetBuiltinText(text::cannotWriteOutsideGame), GetBuiltinText(text::linkLeavesGame), name);
    } else if (result == WriteResult::NoSpace) {
        ReportFailedSave(GetBuiltinText(text::noSpaceForSave), GetBuiltinText(text::freeSomeSpace), name);
    } else if (result != WriteResult::Done) {
        ReportFailedSave(SaveErrorTitle(), GetBuiltinText(text::cannotWriteSave), name);
    }
}

void SetAside(const std::string& name, const char* ending, const std::string& reason) {
    const bool renamed = SetGameFileAside(name, ending);
    ShowErrorBox(SaveErrorTitle(), reason, renamed ? name : FormatBuiltinText(text::pleaseDeleteFile, name));
}

// A script may have named any file, so only a save that is damaged or of another game is renamed.
void ReportRefusedSave(const std::string& name, DataFileState state, const std::string& title) {
    if (state == DataFileState::Foreign || state == DataFileState::OtherVersion) {
        ShowErrorBox(SaveErrorTitle(), FormatBuiltinText(text::fileIsUnreadable, name));
    } else if (title != basicGameData.title) {
        SetAside(name, ".anotherGame", FormatBuiltinText(text::saveIsOfAnotherGame, title));
    } else {
        SetAside(name, ".broken", GetBuiltinText(text::saveIsDamaged));
    }
}

// What reading a save touches before it is known to be whole.
class RunningGame {
public:
    void PutBack() {
        gameMap = std::move(map_);
        gameSystem = std::move(system_);
        gameVariables = std::move(variables_);
        screenState = std::move(screen_);
        runState = std::move(run_);
        uiLanguage = language_;
        qz::SetCursorVisible(gameSystem.cursorVisible);
    }

private:
    Game_Map map_ = gameMap;
    Game_System system_ = gameSystem;
    Game_Variables variables_ = gameVariables;
    Game_ScreenState screen_ = screenState;
    RunState run_ = runState;
    UiLanguage language_ = uiLanguage;
};

}  // namespace

std::string SaveSlotName(int slot) { return FormatText("%s%.2i.sav", "Save/SaveData", slot); }

std::string SaveFileName(std::string name) { return AsciiLowerCase(name).ends_with(".sav") ? name : name + ".sav"; }

bool SaveGame(std::string_view name) {
    lastSave = {};
    if (!AcceptName(name)) return false;
    ReportUnsavedPictures();
    if (pendingSaves.size() >= mostPendingSaves) WritePendingSaves();
    std::erase_if(pendingSaves, IsNamed(name));
    pendingSaves.push_back({std::string(name), TakeSnapshot()});
    lastSave.name = name;
    lookUp();  // watches the memory, since a copy of the game may be large
    return true;
}

void WritePendingSaves() {
    // Taken out first, because the error box of a failure writes pending saves too.
    for (auto& [name, snapshot] : std::exchange(pendingSaves, {})) WriteSave(name, snapshot);
}

bool WasLastSaveWritten() {
    WritePendingSaves();
    return lastSave.written;
}

bool SaveExists(std::string_view name) {
    return std::ranges::any_of(pendingSaves, IsNamed(name)) || GameFileExists(name);
}

bool LoadGame(std::string_view name) {
    WritePendingSaves();
    const std::optional<FileBytes> file = ReadGameFile(name);
    if (!file) return false;

    RunningGame running;
    Game_SaveSnapshot loaded;
    const DataFileState state =
        UnpackDataFile(*file, DataFileKind::Save, [&](auto& stream) { ReadSnapshot(stream, loaded); }).state;
    if (state == DataFileState::Good) {
        ResumeSnapshot(std::move(loaded));
        return true;
    }
    // A map that couldn't be loaded was reported already, and isn't the save's fault.
    const bool lacksItsMap = screenState.sceneIndex == SceneIndex::Quit;
    running.PutBack();
    if (!lacksItsMap) ReportRefusedSave(std::string(name), state, loaded.title);
    return false;
}

void RequestLoad(std::string_view name, std::optional<int> slot) { requestedLoad = {std::string(name), slot}; }
void CancelLoadRequest() { requestedLoad.reset(); }
bool IsLoadRequested() { return requestedLoad.has_value(); }

bool ServeLoadRequest() {
    if (!requestedLoad) return false;
    const LoadRequest request = *std::exchange(requestedLoad, std::nullopt);
    const bool loaded = LoadGame(request.name);
    if (loaded && request.slot) gameSystem.saveNumber = *request.slot;
    gameSystem.loadResult = loaded;
    return loaded;
}
