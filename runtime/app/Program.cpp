#include "Program.h"

#include <new>
#include <utility>

#include "BuiltinText.h"
#include "Caption.h"
#include "DebugWindow.h"
#include "ErrorBox.h"
#include "FramePacer.h"
#include "FunctionKeys.h"
#include "GameData.h"
#include "GameFolder.h"
#include "GameFrame.h"
#include "GameReset.h"
#include "GameResources.h"
#include "GameWindow.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "IniSettings.h"
#include "InputPolling.h"
#include "QzChar.h"
#include "QzGraphics.h"
#include "QzInput.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "RandomSource.h"
#include "SaveGame.h"
#include "ScreenMetrics.h"
#include "SoundManager.h"
#include "SystemWin.h"
#include "Watchdog.h"

namespace {

constexpr std::string_view iniFile = "Game.ini";

struct Program {
    bool libraryRuns = false;
    bool iniIsWritable = true;
    bool frameIsDrawn = false;  // and not shown yet
    bool lacksMemory = false;
    FramePacer pacer;
} program;

// Always false, so that a caller can return it.
bool ReportStartFailure(const std::string& text) {
    ShowSystemMessage(GetBuiltinText(text::errorTitle), text);
    return false;
}

void ReadIniFile() {
    const FileBytes file = ReadGameFile(iniFile).value_or(FileBytes());
    iniSettings = ParseIniSettings(std::string(file.begin(), file.end()));
}

// A game in a folder that can't be written still plays, and says so once.
void WriteIniFile(bool starting) {
    iniSettings.starting = starting;
    if (!program.iniIsWritable) return;
    const WriteResult result = WriteGameFile(iniFile, FormatIniSettings(iniSettings));
    if (result == WriteResult::Done) return;
    program.iniIsWritable = false;
    ShowSystemMessage(GetBuiltinText(text::writeErrorTitle),
                      result == WriteResult::NoSpace ? FormatBuiltinText(text::noSpaceForFile, std::string(iniFile))
                                                     : GetBuiltinText(text::cannotWriteIniFile));
}

bool FindGame() {
    // A link to the program plays the game that it leads to, unless it lies in a game itself.
    const std::string named = gameFolders.game;
    if (!FindGameData()) gameFolders.game = LinkedProgramFolder();
    if (!FindGameData()) gameFolders.game = named;
    if (!EnterGameFolder() || !FindGameData()) {
        constexpr std::string_view drive = "Z:";  // the player knows the path without it
        const std::string path = DataPath();
        return ReportStartFailure(
            FormatBuiltinText(text::dataFolderIsMissing, path.substr(path.starts_with(drive) ? drive.size() : 0)));
    }
    if (!ClaimGameFolder()) return ReportStartFailure(GetBuiltinText(text::alreadyRunning));
    return CheckArchives() && LoadGameSettings();
}

void WarnOfRisks() {
    const auto versionText = [](int version) { return FormatText("%d.%02d", version / 100, version % 100); };
    if (basicGameData.version > programVersion) {
        ShowSystemMessage(GetBuiltinText(text::confirmTitle),
                          FormatBuiltinText(text::programIsOlderThanGame, versionText(basicGameData.version),
                                            versionText(programVersion)));
    }
    if (iniSettings.starting) {
        ShowSystemMessage(GetBuiltinText(text::confirmTitle), GetBuiltinText(text::lastStartFailed));
    }
}

// While the library starts, Game.ini says so, and a driver that crashes the program leaves that for the next start to
// see.
bool StartLibrary() {
    qz::SetUseDirectInput(true);
    PrepareGameWindow();
    UpdateCaption();
    WriteIniFile(true);
    program.libraryRuns = qz::InitializeLibrary() == 0;
    WriteIniFile(false);
    if (program.libraryRuns) return true;
    const bool runsTwice = qz::GetLastErrorCode() == qz::otherCopyError;
    return ReportStartFailure(GetBuiltinText(runsTwice ? text::alreadyRunning : text::cannotOpenWindow));
}

void StartServices(const CommandLine& commandLine) {
    InstallErrorBox();
    StartWatchdog(UsualMemoryBudget() + OpenGameResources());
    if (commandLine.debugWindow && iniSettings.windowed) OpenDebugWindow();
    if (basicGameData.usesMidi && !LoadMidiPlayer(gameFolders.game)) {
        ShowSystemMessage(GetBuiltinText(text::initializationFailedTitle), GetBuiltinText(text::midiPlayerIsMissing));
    }
    InstallRestoreHandler();
    SetRandomSeed(static_cast<int32_t>(qz::GetMicrosecondCount()));
}

bool Start(const CommandLine& commandLine) {
    StartWatchdog(UsualMemoryBudget());  // anew once archives are preloaded, which don't count
    if (!FindGame()) return false;
    ReadIniFile();
    WarnOfRisks();
    if (!StartLibrary()) return false;
    StartServices(commandLine);
    return StartNewGame();
}

// A game can use up the memory anywhere. What the failed step had allocated is free again by now, so that the program
// can end in order. Always false.
bool EndForLackOfMemory() {
    program.lacksMemory = true;
    RequestStop(1);
    return false;
}

void EndLibrary() {
    StopWatchdog();
    try {
        WritePendingSaves();
    } catch (const std::bad_alloc&) {
        EndForLackOfMemory();
    }
    ReleaseGame();
    UnloadMidiPlayer();
    CloseDebugWindow();
    SetErrorHandler(nullptr);
    WriteIniFile(false);
    CloseGameResources();
    qz::TerminateLibrary();
}

}  // namespace

bool StartProgram(const std::string& gameFolder, const CommandLine& commandLine) try {
    program = {};
    runState = {.testPlay = commandLine.testPlay};
    gameFolders = {gameFolder, commandLine.dataFolder};
    uiLanguage = SystemSpeaksJapanese() ? UiLanguage::Japanese : UiLanguage::English;
    qz::SetCharCode(qz::charCode::utf8);
    qz::SetLogOutputEnabled(TestPlayMode());
    if (!Start(commandLine)) RequestStop(1);
    return !runState.stopRequested;
} catch (const std::bad_alloc&) {
    return EndForLackOfMemory();
}

bool RunFrame() try {
    if (qz::PumpWindowMessages() != 0) return false;
    const bool draws = program.pacer.WaitForFrame(FrameUnit(), gameSystem.drawRate);
    if (program.frameIsDrawn) qz::PresentBackScreenDirect();

    BeginWatchedFrame();
    PollInput();
    UpdateGameFrame();
    program.frameIsDrawn = draws && GameGoesOn() && DrawGameFrame();
    if (!draws && GameGoesOn()) SkipGameFrame();
    HandleFunctionKeys();
    runState.updatesPerSecond = program.pacer.UpdatesPerSecond();
    runState.drawsPerSecond = program.pacer.DrawsPerSecond();
    UpdateCaption();

    if (screenState.sceneIndex == SceneIndex::Title && !runState.stopRequested && !StartNewGame()) RequestStop(1);
    return GameGoesOn();
} catch (const std::bad_alloc&) {
    return EndForLackOfMemory();
}

int EndProgram() {
    if (std::exchange(program.libraryRuns, false)) EndLibrary();
    if (std::exchange(program.lacksMemory, false)) {
        ShowSystemMessage(GetBuiltinText(text::errorTitle), GetBuiltinText(text::tooMuchMemory));
    }
    LeaveGameFolder();
    return runState.exitCode;
}
