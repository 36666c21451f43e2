#include <tuple>
#include <utility>

#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzWindowSystem.h"

// Another size, depth or refresh rate of the screen.
namespace qz {

namespace {

DisplayMode ReadScreenMode() {
    return {screenSettings.width, screenSettings.height, screenSettings.colorBits, screenSettings.refreshRate};
}

void StoreScreenMode(const DisplayMode& mode) {
    StoreScreenSize(mode.width, mode.height);
    screenSettings.colorBits = mode.colorBits;
    screenSettings.refreshRate = mode.refreshRate;
}

// What was asked for, or else what comes nearest to it.
bool RestartGraphics(const DisplayMode& wanted, const DisplayMode& old) {
    const DisplayMode tries[] = {
        wanted,
        old,
        {old.width, old.height, 16, 0},
        {old.width, old.height, 32, 0},
    };
    for (const DisplayMode& mode : tries) {
        StoreScreenMode(mode);
        if (InitGraphicsSystem() == 0) return true;
    }
    return false;
}

int RebuildScreen(const DisplayMode& wanted, const DisplayMode& old) {
    AddLogTextUtf16(u"画面モード変更処理を開始します\n");
    {
        const LogIndent indent;
        if (!IsLibraryStarted() && !IsLibraryStarting()) return 0;
        EndGraphicsSystem();
        screenSettings.fit = screenSettings.requestedFit;
        if (!RestartGraphics(wanted, old)) {
            return AddErrorLogTextUtf16(u"予期せぬ画面モード変更不能現象が起きました2\n");
        }
        if (!IsFittedFullScreen()) ApplyWindowStyle();
    }
    AddLogTextUtf16(u"画面モード変更処理は正常に終了しました\n");
    PumpWindowMessagesUnlocked();
    SelectDrawTarget(GetDrawTarget());
    return 0;
}

}  // namespace

int ChangeScreenMode(const ScreenChange& change) {
    const DisplayMode old = ReadScreenMode();
    DisplayMode wanted = old;
    if (change.size) std::tie(wanted.width, wanted.height) = std::pair(change.size->cx, change.size->cy);
    wanted.colorBits = change.colorBits.value_or(old.colorBits);
    wanted.refreshRate = change.refreshRate.value_or(old.refreshRate);
    if (wanted == old && !change.force) return 0;

    backEnd->FlushDrawBatch();
    const bool wasChanging = std::exchange(screenSettings.changingMode, true);
    const int result = RebuildScreen(wanted, old);
    screenSettings.changingMode = wasChanging;
    return result;
}

int RequestScreenMode(int width, int height, int colorBits, int refreshRate) {
    if (colorBits == 0) colorBits = 16;
    if (width < 1 || height < 1 || (colorBits != 8 && colorBits != 16 && colorBits != 32)) return -1;
    const DisplayMode wanted = {width, height, colorBits, refreshRate};
    if (!IsLibraryStarted()) {
        StoreScreenMode(wanted);
        return 0;
    }
    const DisplayMode old = ReadScreenMode();
    ChangeScreenMode({SIZE{width, height}, colorBits, refreshRate});
    const DisplayMode now = ReadScreenMode();
    const bool fitted = IsFittedFullScreen();
    if (now == wanted || (fitted && now.width == width && now.height == height)) return 0;
    if (now == old || now.width != 640 || now.height != 480) return -1;
    return fitted || (now.colorBits == 16 && now.refreshRate == 0) ? -2 : -1;
}

int SetVSyncWait(bool wait) {
    if (IsLibraryStarted()) return -1;
    screenSettings.waitsForVSync = wait;
    return 0;
}

bool GetVSyncWait() { return screenSettings.waitsForVSync; }

}  // namespace qz
