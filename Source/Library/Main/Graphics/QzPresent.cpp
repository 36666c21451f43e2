#include <utility>

#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzSystemState.h"
#include "QzWindowSystem.h"

namespace qz {

int FlipScreen() {
    graphicsSystem.presenting = true;
    const int result = backEnd->ScreenFlip();
    graphicsSystem.presenting = false;

    graphicsSystem.previousPresentTime = graphicsSystem.presentTime;
    graphicsSystem.presentTime = GetPerfCounterValue();
    graphicsSystem.drawCallsInLastFrame = std::exchange(graphicsSystem.drawCalls, 0);
    return result;
}

int PresentBackScreenCore() {
    if (graphicsSystem.presenting) return 0;
    return IsLibraryStarted() && !IsEndRequested() ? FlipScreen() : -1;
}

int PresentBackScreenDirect() { return PresentBackScreenCore(); }

int PresentBackScreen() {
    if (IsFittedFullScreen()) backEnd->PrepareFrontScreenPresent();
    return PresentBackScreenCore();
}

}  // namespace qz
