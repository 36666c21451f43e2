#include "Transition.h"

#include <algorithm>
#include <utility>

#include "GameFolder.h"
#include "Game_Database.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "QzGraphics.h"
#include "ScreenCapture.h"
#include "ScreenFilter.h"
#include "ScreenMetrics.h"

namespace {

constexpr int full = 255;
constexpr int ruleBorderRange = 64;  // so many greys of a rule image are half faded at a time
constexpr int lowestCounter = -10;

TransitionState& transition = screenState.transition;

KeptScreen oldScreen, frozenScreen;
// The frozen screen before the filters of the whole screen, while these go on working on all that is drawn.
KeptScreen unfilteredFrozenScreen;

// Sets `graph` to 0, and deletes what it was unless `other` is the same.
void Release(int& graph, int other = 0) {
    if (graph > 0 && graph != other) qz::DeleteGraphHandle(graph);
    graph = 0;
}

void LoadRuleImage() {
    Release(transition.loadedRuleImage, transition.activeRuleImage);
    if (!transition.ruleImageFileName.empty()) {
        transition.loadedRuleImage = std::max(qz::LoadBlendImageGraph(transition.ruleImageFileName.c_str()), 0);
    }
    transition.loadedPlainFade = transition.loadedRuleImage == 0;
}

void ReleaseRuleImages() {
    Release(transition.activeRuleImage, transition.loadedRuleImage);
    Release(transition.loadedRuleImage);
    transition.activePlainFade = true;
}

void BeginPhase() {
    CancelPreparedTransition();
    transition.active = true;
    transition.framesLeft = transition.counter = transition.activeLength;
}

void DrawOldScreen(int share) {
    qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, transition.activePlainFade ? share : full);
    if (transition.activePlainFade) {
        qz::DrawGraphAt(0, 0, oldScreen.Graph(), false);
    } else {
        qz::DrawGraphWithBlendImage(0, 0, oldScreen.Graph(), false, transition.activeRuleImage, full - share,
                                    ruleBorderRange);
    }
}

}  // namespace

void CreateTransitionScreens() {
    // The screen's size, rounded down to whole game pixels.
    const int width = GameWidth() * ScreenScale(), height = GameHeight() * ScreenScale();
    oldScreen.Create(width, height);
    frozenScreen.Create(width, height);
}

void LoadTransitionImage(int imageId, int length, bool holds) {
    if (imageId != reloadTransitionImage) {
        transition.loadedLength = std::max(length, 0);
        transition.holds = holds;
        std::string fileName;
        if (imageId >= 0) {
            const std::string name = GetDbString(systemDatabase, systemType::transitions, imageId, 0);
            fileName = ResolveDataFile(name).value_or("");
        }
        // Games set the same image again before each transition.
        if (transition.loadedRuleImage > 0 && fileName == transition.ruleImageFileName) return;
        transition.ruleImageFileName = fileName;
    }
    LoadRuleImage();
}

void ChooseTransition(const TransitionSettings& settings) {
    gameSystem.transition = settings;
    LoadTransitionImage(settings.imageId, settings.length, settings.holds);
}

void ReloadTransitionGraphics(GraphicsReload reason) {
    oldScreen.Reload(reason);
    frozenScreen.Reload(reason);
    if (unfilteredFrozenScreen.Graph() >= 0) unfilteredFrozenScreen.Reload(reason);

    const bool runsWithLoadedImage = transition.active && transition.activeRuleImage == transition.loadedRuleImage;
    if (reason == GraphicsReload::ModeChanged) transition.loadedRuleImage = transition.activeRuleImage = 0;
    ReleaseRuleImages();
    LoadRuleImage();
    if (!runsWithLoadedImage) return;
    transition.activePlainFade = transition.loadedPlainFade;
    transition.activeRuleImage = transition.loadedRuleImage;
}

void DeleteTransitionGraphics() {
    ReleaseRuleImages();
    oldScreen.Delete();
    frozenScreen.Delete();
    unfilteredFrozenScreen.Delete();
}

void PrepareTransition(const ScriptWatch& preparedBy) {
    // No frame is drawn before StartTransition, which does nothing while a transition is active. Since only drawing
    // ends one, it would stay active for ever.
    EndTransition();
    oldScreen.Capture();
    transition.prepared = true;
    transition.preparedBy = preparedBy;
}

void CancelPreparedTransition() {
    transition.prepared = false;
    transition.preparedBy = {};
}

void StartTransition() {
    if (transition.active) return;
    if (!transition.prepared) oldScreen.Capture();
    transition.activePlainFade = transition.loadedPlainFade;
    transition.activeRuleImage = transition.loadedRuleImage;
    transition.activeLength = transition.loadedLength;
    BeginPhase();
}

void StartTransferTransition(TransferTransition kind) {
    if (kind == TransferTransition::None || transition.active) return;
    StartTransition();
    transition.fadesToBlack = kind == TransferTransition::ThroughBlack;
}

void UpdateTransition() {
    transition.framesLeft = std::max(transition.framesLeft - FrameUnit(), lowestCounter);
    transition.counter = std::max(transition.framesLeft - FrameUnit(), lowestCounter);
}

void DrawTransition() {
    if (!transition.active) return;
    qz::SetBrightColor(full, full, full);
    if (transition.counter >= 0 && transition.activeLength > 0) {
        DrawOldScreen(static_cast<int>(int64_t{transition.counter} * full / transition.activeLength));
    } else if (std::exchange(transition.fadesToBlack, false)) {
        oldScreen.Capture();
        BeginPhase();
    } else {
        EndTransition();
    }
}

void EndTransition() {
    transition.active = transition.fadesToBlack = false;
    Release(transition.activeRuleImage, transition.loadedRuleImage);
}

void FreezeScreen() {
    frozenScreen.Capture();
    unfilteredFrozenScreen.Create(GameWidth() * ScreenScale(), GameHeight() * ScreenScale());
    SelectFrameToFreeze();
    unfilteredFrozenScreen.Capture();
    qz::SelectDrawTarget(qz::backScreen);
    transition.frozenTone = gameSystem.tone.current;
    transition.frozen = true;
}

void ThawScreen() {
    transition.frozen = false;
    unfilteredFrozenScreen.Delete();
}

void DrawFrozenScreen() {
    // Once the filters are switched off, the frozen screen keeps those that it was captured with.
    if (gameSystem.filterOn != 1) unfilteredFrozenScreen.Delete();
    const bool isFilteredLater = unfilteredFrozenScreen.Graph() >= 0;
    qz::ChangeDrawBlendMode(qz::BlendMode::None, full);
    qz::DrawGraphAt(0, 0, (isFilteredLater ? unfilteredFrozenScreen : frozenScreen).Graph(), false);
}
