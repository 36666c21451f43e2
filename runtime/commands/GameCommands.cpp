// Saving, loading and leaving the game.

#include "BuiltinText.h"
#include "Commands.h"
#include "CommandsClients.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "RunState.h"
#include "SaveGame.h"

namespace {

std::string SaveName(int32_t slot, const std::string& file) {
    return file.empty() ? SaveSlotName(slot) : SaveFileName(ExpandName(file));
}

}  // namespace

void ExecSaveCommand(Game_Interpreter&, const SaveArguments& save) {
    gameSystem.loadResult = 0;  // so that the next line can tell the game that saved from the one that was loaded
    if (SaveGame(SaveName(save.slot, save.file)) && save.file.empty()) gameSystem.saveNumber = save.slot;
}

void ExecLoadCommand(Game_Interpreter& interpreter, const LoadArguments& load) {
    gameSystem.loadResult = 0;
    if (!interpreter.isMain) {
        return ReportEventError(GetBuiltinText(text::loadInParallelEvent));
    }
    RequestLoad(SaveName(load.slot, load.file), load.file.empty() ? std::optional(load.slot) : std::nullopt);
    interpreter.WaitFrames(1);
}

void ExecCheckSaveCommand(Game_Interpreter&, const CheckSaveArguments& check) {
    WriteVariable(check.target, SaveExists(SaveName(check.slot, check.file)));
}

void ExecReturnToTitleCommand(Game_Interpreter&, const ReturnToTitleArguments&) {
    WritePendingSaves();  // as long as the game can show that one fails
    screenState.sceneIndex = SceneIndex::Title;
    RequestReset(ResetReason::Command);
}

void ExecEndGameCommand(Game_Interpreter&, const EndGameArguments&) {
    WritePendingSaves();
    screenState.sceneIndex = SceneIndex::Quit;
    RequestStop(0);
}

void ExecScreenshotCommand(Game_Interpreter&, const ScreenshotArguments&) { SaveScreenshot(); }
