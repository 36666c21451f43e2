#include <utility>

#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzSystemState.h"
#include "QzWindowSystem.h"

// Showing the back screen, and the counts of each frame.
namespace qz {

PresentState presentState;

int FlipScreen() {
    presentState.presenting = true;
    const int result = backEnd->ScreenFlip();
    presentState.presenting = false;

    presentState.previousPresentTime = presentState.presentTime;
    presentState.presentTime = GetPerfCounterValue();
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
