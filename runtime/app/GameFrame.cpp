#include "GameFrame.h"

#include <algorithm>
#include <span>
#include <utility>

#include "BasicGameData.h"
#include "ChoiceWindow.h"
#include "CursorLock.h"
#include "DebugOverlay.h"
#include "EventStart.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "InputPolling.h"
#include "MapScene.h"
#include "MapTransfer.h"
#include "MessageWindow.h"
#include "Numbers.h"
#include "PictureImageCache.h"
#include "PictureList.h"
#include "QzGraphics.h"
#include "QzWindow.h"
#include "RunState.h"
#include "SaveGame.h"
#include "ScreenFilter.h"
#include "ScreenMetrics.h"
#include "ScreenTone.h"
#include "SoundManager.h"
#include "TextInput.h"
#include "Transition.h"

namespace {

constexpr int frameCountLimit = 10'000'000;

// Closes the old windows after a load or a reload of the game's data, before events run.
void SettleAfterReset() {
    if (!std::exchange(screenState.windowsNeedReset, false)) return;
    CloseChoiceWindow();
    LoadChoiceCursor();
    CloseMessageWindow();
    LoadMessageWindowImage();
}

// For the events that run before the windows open anew in a loaded game. Those that show a backdrop must see no gap.
void TellThatWindowsAreOpen() {
    WindowState& windows = screenState.windows;
    windows.message.open = !windows.message.text.empty();
    if (!windows.message.open && !windows.choice.text.empty()) {
        windows.choice.currentIndex = gameSystem.choices.nextStart;
    }
}

// True when it has brought the map up to date too, in a game that was saved amid that.
bool RunEvents() {
    StartPendingEvent(mainInterpreter);
    const bool mainEventRan = !mainInterpreter.IsIdle();
    // The script of a game that was loaded in the last frame may have asked for another load already, and must not run
    // on past that command.
    if (!IsLoadRequested()) RunInterpreter(mainInterpreter);
    size_t firstCommonEvent = 0;
    if (GameGoesOn() && ServeLoadRequest()) {
        SwallowPresses();  // the one that led to the load isn't for the loaded game
        SettleAfterReset();
        // The loaded main event finishes the frame in which it saved the game. One that waits had its turn before a
        // parallel event saved, and mustn't go on before a transfer that it has asked for. One at its first line had
        // only just been started, for the next frame.
        const bool hasSaved = mainInterpreter.Waits() == WaitKind::None && mainInterpreter.position.line > 0;
        const bool hadWindow = mainInterpreter.HadWindow();
        if (hasSaved || hadWindow) RunInterpreter(mainInterpreter);
        if (hadWindow) TellThatWindowsAreOpen();
        // Whatever comes before a parallel event that saved it has had its turn as well.
        if (GameGoesOn() && gameMap.ResumeUpdate()) return true;
        const auto& commonEvents = gameMap.parallelCommonEvents;
        const auto saver = std::ranges::find_if(commonEvents, [](const ParallelCommonEvent& event) {
            return std::ranges::any_of(event.interpreters, &Game_Interpreter::HasSavedTheGame);
        });
        if (saver != commonEvents.end()) firstCommonEvent = saver - commonEvents.begin();
    }
    if (mainEventRan && mainInterpreter.IsIdle() && GameGoesOn()) StartEventsArrivedOn();
    for (ParallelCommonEvent& event : std::span(gameMap.parallelCommonEvents).subspan(firstCommonEvent)) {
        if (GameGoesOn()) RunParallelCommonEvent(event);
    }
    // The next main event follows at once, or the player would walk and talk between the two.
    if (mainEventRan && mainInterpreter.IsIdle() && GameGoesOn() && !screenState.pendingTransfer.requested) {
        StartPendingEvent(mainInterpreter);
    }
    return false;
}

void ServeTransfer(bool pagesHaveRun) {
    const PendingTransfer transfer = std::exchange(screenState.pendingTransfer, {});
    if (!transfer.requested) return;
    runningEventPosition = transfer.asker;  // for the error boxes; others have run since
    if (transfer.direction != 0) gamePlayer.direction = transfer.direction;
    screenState.playerArrives = true;
    if (!TransferMap(transfer.mapId, transfer.x, transfer.y, pagesHaveRun)) RequestStop(1);
    screenState.playerArrives = false;
}

// Play time is the game's own: it doesn't pass while the program stands still.
void CountFrame() {
    const auto milliseconds = [](int64_t frames) { return frames * FrameUnit() * 1000 / 60; };
    const int64_t frames = FloorRemainder(gameSystem.frameCount, frameCountLimit);
    const int64_t played = gameSystem.playMilliseconds + milliseconds(frames + 1) - milliseconds(frames);
    gameSystem.playSeconds = ClampToInt(gameSystem.playSeconds + played / 1000);
    gameSystem.playMilliseconds = static_cast<int>(played % 1000);
    gameSystem.frameCount = FloorRemainder(frames + 1, frameCountLimit);
}

void DrawMapLayer() {
    ApplyScreenTone(TonePass::Brightness);
    if (screenState.transition.frozen) {
        DrawFrozenScreen();
    } else {
        DrawMapScene();
    }
    ApplyScreenTone(TonePass::Additive);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 0);
    ApplyScreenFilter(FilterPass::MapLayer);
    RefreshMapScreenshot();
}

void DrawFrontLayers() {
    qz::SetSamplingFilter(static_cast<qz::SamplingFilter>(basicGameData.pictureSampling));
    DrawPictureRange(PictureLayer::BehindWindows);
    DrawMessageWindow();
    DrawChoiceWindow();
    DrawPictureRange(PictureLayer::InFront);
    DrawScreenFlash();
}

}  // namespace

bool GameGoesOn() { return screenState.sceneIndex == SceneIndex::Game && !IsGameOver(); }

void UpdateEventsAndMap() {
    const bool mapIsUpToDate = RunEvents();
    if (!GameGoesOn()) return;
    // A page has saved the loaded game in the frame in which the player arrived, and nothing else was left of that.
    if (std::exchange(screenState.playerArrives, false)) return ShowArrangedPlace();
    // Parallel pages have one turn in a frame. Before a transfer within the map they wait for it, so that what follows
    // the player is drawn in its place.
    const PendingTransfer& transfer = screenState.pendingTransfer;
    const bool pagesRun = mapIsUpToDate || !transfer.requested || transfer.mapId != gameMap.mapId;
    if (!mapIsUpToDate) {
        UpdateAllCharacters(!IsTextInputOpen());
        gameMap.UpdateGameMap(pagesRun);
    }
    ServeTransfer(pagesRun);
}

void UpdateGameFrame() {
    SettleAfterReset();
    UpdateEventsAndMap();
    if (GameGoesOn()) {
        UpdateChoiceWindow();
        UpdateMessageWindow();
        UpdateTextInput();
        UpdatePictures();
        UpdateSounds();
        if (qz::IsWindowActive()) ClipCursorToWindow();
        UpdateScreenTone();
        UpdateTransition();
        UpdateMapScene();
        CountFrame();
    }
    WritePendingSaves();
}

void SkipGameFrame() {
    if (screenState.transition.prepared || screenState.transition.fadesToBlack) return;
    if (!screenState.transition.frozen) {
        SkipPictureRange(PictureLayer::BehindMap);
        SkipPictureRange(PictureLayer::BehindCharacters);
    }
    SkipPictureRange(PictureLayer::BehindWindows);
    SkipPictureRange(PictureLayer::InFront);
}

bool DrawGameFrame() {
    if (screenState.transition.prepared) return false;
    if (screenState.transition.fadesToBlack) {
        qz::ClearDrawTarget();
        DrawTransition();
        return true;
    }
    ApplyScreenFilter(FilterPass::Begin);
    qz::ClearDrawTarget();
    DrawMapLayer();
    DrawFrontLayers();
    DrawTextInput();
    ApplyScreenFilter(FilterPass::Screen);
    DrawTransition();  // the old screen has been through the filters already
    DrawDebugOverlay();
    return true;
}
