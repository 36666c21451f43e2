/*
 * Carries the back screen to the window through the back end and keeps the frame's time and draw
 * count in presentState. PresentBackScreen and PresentBackScreenDirect both go through
 * PresentBackScreenCore, which refuses nested presents and checks the library's state before it
 * calls FlipScreen.
 */
#include <utility>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzSystemState.h"
#include "QzWindowSystem.h"

// Showing the back screen, and the counts of each frame.
namespace qz {

PresentState presentState;

// Over all of the screen, whatever the program has set for its own drawing.
static void DrawLogOverFrame() {
    const DrawStateSnapshot saved = SaveDrawState();
    SetDrawClipRect(0, 0, screenSettings.width, screenSettings.height);
    ChangeDrawBlendMode(BlendMode::None, 0);
    SetBrightColor(255, 255, 255);
    DrawScreenLog();
    RestoreDrawState(saved);
}

int ShowInLayeredWindow() {
    const RenderTarget back = {.graph = backScreen};
    BaseImage image;
    if (LockDrawTargetPixels({0, 0, screenSettings.width, screenSettings.height}, image, &back) != 0) return -1;
    // The pixels are handed over between lock and unlock, while the view of them is valid.
    UpdateLayeredWindowFromBackBuffer(image);
    return UnlockDrawTargetPixels();
}

int FlipScreen() {
    // An open masked draw has to reach the back screen before that is shown.
    EndPendingMaskedDraw();
    presentState.presenting = true;
    if (IsScreenLogShown()) DrawLogOverFrame();
    const int result = backEnd->ScreenFlip();
    presentState.presenting = false;

    presentState.previousPresentTime = presentState.presentTime;
    presentState.presentTime = GetPerfCounterValue();
    // Taken after the flip, so draws counted during it, the log's included, belong to the finished
    // frame.
    presentState.drawCallsInLastFrame = std::exchange(presentState.drawCalls, 0);
    return result;
}

int PresentBackScreenCore() {
    if (presentState.presenting) return 0;
    return IsLibraryStarted() && !IsEndRequested() ? FlipScreen() : -1;
}

int PresentBackScreenDirect() { return PresentBackScreenCore(); }

int PresentBackScreen() {
    if (IsFittedFullScreen()) backEnd->PrepareFrontScreenPresent();
    return PresentBackScreenCore();
}

}  // namespace qz
