/*
 * Holds the screen's settings and restarts the graphics when they change. RequestScreenMode checks
 * a request and, before the library has started, just stores it; later it goes through
 * ChangeScreenMode, which ends the graphics and tries a list of modes until one starts. Since a
 * fallback may win, RequestScreenMode then compares the stored mode with the wanted one to find
 * its result.
 */
#include <tuple>
#include <utility>
#include <vector>

#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzMath.h"
#include "QzWindowSystem.h"

// The size, depth and refresh rate of the screen, and how they are changed.
namespace qz {

ScreenSettings screenSettings;

namespace {

constexpr SIZE usualSize{640, 480}, lowResolutionSize{320, 240};
constexpr int usualColorBits = 16;

SIZE SizeOf(const DisplayMode& mode) { return {mode.width, mode.height}; }

// What was asked for, or else what comes nearest to it.
bool RestartGraphics(const DisplayMode& wanted, const DisplayMode& old) {
    std::vector<DisplayMode> tries{wanted};
    if (SizeOf(wanted) == lowResolutionSize) {
        tries.push_back({usualSize.cx, usualSize.cy, wanted.colorBits, wanted.refreshRate});
    }
    // The old mode comes next, then its size with 16 and 32 bits and no set refresh rate. From 800
    // x 600 x 16 at 60 Hz, a request for 320 x 240 x 32 tries that, 640 x 480 x 32, 800 x 600 x 16
    // at 60 Hz, and 800 x 600 with 16 and 32 bits.
    tries.insert(tries.end(), {old, {old.width, old.height, 16, 0}, {old.width, old.height, 32, 0}});
    for (const DisplayMode& mode : tries) {
        // Stored before each start, because InitGraphicsSystem takes no mode itself. The one that
        // succeeds stays in screenSettings.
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
        // Drops an earlier fallback, so that the restart begins from the fit that was asked for.
        UseRequestedFullScreenFit();
        if (!RestartGraphics(wanted, old)) {
            return AddErrorLogTextUtf16(u"予期せぬ画面モード変更不能現象が起きました2\n");
        }
        ApplyWindowStyle();
    }
    AddLogTextUtf16(u"画面モード変更処理は正常に終了しました\n");
    PumpWindowMessagesUnlocked();
    // Selects the current target again, since the graphics behind it have been made anew.
    SelectDrawTarget(GetDrawTarget());
    return 0;
}

}  // namespace

DisplayMode ReadScreenMode() {
    return {screenSettings.width, screenSettings.height, screenSettings.colorBits, screenSettings.refreshRate};
}

void StoreScreenMode(const DisplayMode& mode) {
    screenSettings.width = mode.width;
    screenSettings.height = mode.height;
    screenSettings.colorBits = mode.colorBits;
    screenSettings.refreshRate = mode.refreshRate;
    // The maths get the size with its defaults filled in, so they never see a zero or negative
    // one.
    const SIZE size = GetScreenSizeSetting();
    SetMathScreenSize(size.cx, size.cy);
}

SIZE GetScreenSizeSetting() {
    return {screenSettings.width > 0 ? screenSettings.width : usualSize.cx,
            screenSettings.height > 0 ? screenSettings.height : usualSize.cy};
}

int GetScreenColorBits() { return screenSettings.colorBits > 0 ? screenSettings.colorBits : usualColorBits; }

int GetScreenMode(int* width, int* height, int* colorBits) {
    // Gives the raw settings, without the defaults; a null pointer skips its value.
    if (width) *width = screenSettings.width;
    if (height) *height = screenSettings.height;
    if (colorBits) *colorBits = screenSettings.colorBits;
    return 0;
}

void CompleteScreenSettings() {
    const SIZE size = GetScreenSizeSetting();
    StoreScreenMode({size.cx, size.cy, GetScreenColorBits(), screenSettings.refreshRate});
}

int ChangeScreenMode(const ScreenChange& change) {
    const DisplayMode old = ReadScreenMode();
    DisplayMode wanted = old;
    if (change.size) std::tie(wanted.width, wanted.height) = std::pair(change.size->cx, change.size->cy);
    wanted.colorBits = change.colorBits.value_or(old.colorBits);
    wanted.refreshRate = change.refreshRate.value_or(old.refreshRate);
    if (wanted == old && !change.force) return 0;

    // Draws still waiting in the batch belong to the screen that is about to end.
    backEnd->FlushDrawBatch();
    // The previous value is put back afterwards, so a nested change doesn't clear the flag for the
    // outer one.
    const bool wasChanging = std::exchange(screenSettings.changingMode, true);
    const int result = RebuildScreen(wanted, old);
    screenSettings.changingMode = wasChanging;
    return result;
}

int RequestScreenMode(int width, int height, int colorBits, int refreshRate) {
    // Replaces the size before the check below, so under emulation the given width and height
    // don't matter.
    if (screenSettings.emulatesLowResolution)
        std::tie(width, height) = std::pair(lowResolutionSize.cx, lowResolutionSize.cy);
    if (colorBits == 0) colorBits = usualColorBits;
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
    // In fitted full screen the size alone has to match; depth and rate may differ.
    if (now == wanted || (fitted && SizeOf(now) == SizeOf(wanted))) return 0;
    if (now == old || SizeOf(now) != usualSize) return -1;
    // -2 tells that 640 x 480 came instead: a request for 320 x 240 x 16 at rate 0, made from 800
    // x 600, may end there. Had 640 x 480 x 16 at rate 0 been the old mode, the check above would
    // give -1.
    return fitted || (now.colorBits == usualColorBits && now.refreshRate == 0) ? -2 : -1;
}

int EnableLowResolutionEmulation(bool enable) {
    if (IsLibraryStarted()) return -1;
    // Set before the request below, which reads it. Switching it off leaves the stored size as it
    // is.
    screenSettings.emulatesLowResolution = enable;
    if (!enable) return 0;
    SetFullScreenScalingFilter(SamplingFilter::Nearest);
    return RequestScreenMode(lowResolutionSize.cx, lowResolutionSize.cy, screenSettings.colorBits,
                             screenSettings.refreshRate);
}

void ForgetRefreshRate() { screenSettings.refreshRate = 0; }

int SetVSyncWait(bool wait) {
    if (IsLibraryStarted()) return -1;
    screenSettings.waitsForVSync = wait;
    return 0;
}

bool GetVSyncWait() { return screenSettings.waitsForVSync; }

// Pauses can nest: an inner one finds false and puts false back, and the outermost restores the
// program's setting.
VSyncPause::VSyncPause() : waited_(std::exchange(screenSettings.waitsForVSync, false)) {}
VSyncPause::~VSyncPause() { screenSettings.waitsForVSync = waited_; }

}  // namespace qz
