#include <cstdio>

#include "QzLog.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "Scene.h"
#include "Stage.h"

namespace {

// By the clock, so that the scene is as fast on every display. A frame begins half of its time early: then one that is
// shown a little sooner or later than the others still counts once.
int FrameSince(uint64_t start) {
    return static_cast<int>(((qz::GetMicrosecondCount() - start) * framesPerSecond + 500'000) / 1'000'000 % loopFrames);
}

}  // namespace

int main() {
    qz::SetLogOutputEnabled(false);
    qz::SetMainWindowCaption("Tekto");
    qz::ChangeWindowMode(true);
    qz::SetWindowResizable(true, true);
    qz::RequestScreenMode(2 * stageWidth, 2 * stageHeight, 32, framesPerSecond);
    if (qz::InitializeLibrary() != 0) {
        std::fputs("Tekto can't open its window. It needs a screen, and runs once at a time.\n", stderr);
        return 1;
    }

    const Scene scene;
    qz::PresentBackScreenDirect();
    const uint64_t start = qz::GetMicrosecondCount();
    while (qz::PumpWindowMessages() == 0) {
        scene.Draw(FrameSince(start));
        qz::PresentBackScreenDirect();
    }
    return qz::TerminateLibrary();
}
