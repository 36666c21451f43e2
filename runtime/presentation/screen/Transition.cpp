#include "Transition.h"

#include <algorithm>
#include <utility>

#include "GameFolder.h"
#include "Game_Database.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

constexpr int full = 255;
constexpr int ruleBorderRange = 64;  // so many greys of a rule image are half faded at a time
constexpr int lowestCounter = -10;

// The screen's size, rounded down to whole game pixels.
int CapturedWidth() { return GameWidth() * ScreenScale(); }
int CapturedHeight() { return GameHeight() * ScreenScale(); }

void CaptureInto(int graph) { qz::CaptureDrawTargetToGraph(0, 0, CapturedWidth(), CapturedHeight(), graph); }

// A message or a choice on the screen is kept out of a transition.
void CaptureOldScreen() {
    if (!screenState.windows.windowBusy) CaptureInto(screenState.transitionScreen);
}

// Sets `graph` to 0, and deletes what it was unless `other` is the same.
void Release(int& graph, int other = 0) {
    if (graph > 0 && graph != other) qz::DeleteGraphHandle(graph);
    graph = 0;
}

void LoadRuleImage() {
    Game_ScreenState& state = screenState;
    Release(state.loadedRuleImage, state.activeRuleImage);
    if (!state.ruleImageFileName.empty()) {
        state.loadedRuleImage = std::max(qz::LoadBlendImageGraph(state.ruleImageFileName.c_str()), 0);
    }
    state.loadedPlainFade = state.loadedRuleImage == 0;
}

void BeginPhase() {
    screenState.transitionPrepared = false;
    screenState.transitionActive = true;
    screenState.transitionFramesLeft = screenState.transitionCounter = screenState.activeTransitionLength;
}

void DrawOldScreen(int share) {
    const Game_ScreenState& state = screenState;
    qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, state.activePlainFade ? share : full);
    if (state.activePlainFade) {
        qz::DrawGraphAt(0, 0, state.transitionScreen, false);
    } else {
        qz::DrawGraphWithBlendImage(0, 0, state.transitionScreen, false, state.activeRuleImage, full - share,
                                    ruleBorderRange);
    }
}

}  // namespace

void CreateTransitionScreens() {
    for (int* graph : {&screenState.transitionScreen, &screenState.frozenScreen}) {
        Release(*graph);
        *graph = qz::MakeEmptyGraph(CapturedWidth(), CapturedHeight());
        qz::FillGraphColor(*graph, 0, 0, 0, full);
    }
}

void LoadTransitionImage(int imageId, int length, bool holdFlag) {
    Game_ScreenState& state = screenState;
    if (imageId != reloadTransitionImage) {
        state.ruleImageFileName.clear();
        if (imageId >= 0) {
            const std::string name = GetDbString(systemDatabase, systemType::transitions, imageId, 0);
            state.ruleImageFileName = ResolveDataFile(name).value_or("");
        }
        state.loadedTransitionLength = std::max(length, 0);
        state.transitionHoldFlag = holdFlag;
    }
    LoadRuleImage();
}

void ReloadTransitionGraphics(GraphicsReload reason) {
    Game_ScreenState& state = screenState;
    if (reason == GraphicsReload::ModeChanged) {
        state.loadedRuleImage = state.activeRuleImage = state.transitionScreen = state.frozenScreen = 0;
    }
    DeleteTransitionGraphics();
    CreateTransitionScreens();
    LoadRuleImage();
}

void DeleteTransitionGraphics() {
    Game_ScreenState& state = screenState;
    Release(state.activeRuleImage, state.loadedRuleImage);
    state.activePlainFade = true;
    Release(state.loadedRuleImage);
    Release(state.transitionScreen);
    Release(state.frozenScreen);
}

void PrepareTransition() {
    // A transition ends by being drawn. Left to run, it would refuse the start that lets frames be drawn again.
    EndTransition();
    CaptureOldScreen();
    screenState.transitionPrepared = true;
}

void StartTransition() {
    Game_ScreenState& state = screenState;
    if (state.transitionActive) return;
    if (!state.transitionPrepared) CaptureOldScreen();
    state.activePlainFade = state.loadedPlainFade;
    state.activeRuleImage = state.loadedRuleImage;
    state.activeTransitionLength = state.loadedTransitionLength;
    BeginPhase();
}

void StartTransferTransition(TransferTransition kind) {
    if (kind == TransferTransition::None || screenState.transitionActive) return;
    StartTransition();
    screenState.twoPhasePending = kind == TransferTransition::ThroughBlack;
}

void UpdateTransition() {
    Game_ScreenState& state = screenState;
    state.transitionFramesLeft = std::max(state.transitionFramesLeft - FrameUnit(), lowestCounter);
    state.transitionCounter = std::max(state.transitionFramesLeft - FrameUnit(), lowestCounter);
}

void DrawTransition() {
    Game_ScreenState& state = screenState;
    if (!state.transitionActive) return;
    qz::SetBrightColor(full, full, full);
    if (state.transitionCounter >= 0 && state.activeTransitionLength > 0) {
        DrawOldScreen(static_cast<int>(int64_t{state.transitionCounter} * full / state.activeTransitionLength));
    } else if (std::exchange(state.twoPhasePending, false)) {
        CaptureInto(state.transitionScreen);
        BeginPhase();
    } else {
        EndTransition();
    }
}

void EndTransition() {
    screenState.transitionActive = screenState.twoPhasePending = false;
    Release(screenState.activeRuleImage, screenState.loadedRuleImage);
}

void FreezeScreen() {
    CaptureInto(screenState.frozenScreen);
    gameSystem.drawFlag = false;
}

void ThawScreen() { gameSystem.drawFlag = true; }

void DrawFrozenScreen() {
    qz::ChangeDrawBlendMode(qz::BlendMode::None, full);
    qz::DrawGraphAt(0, 0, screenState.frozenScreen, false);
}
