/*
 * Picks a display mode from the target display's list and computes the centred rectangle that
 * keeps the screen's proportions on it. ChooseFullScreenDisplayMode starts from the requested fit,
 * may fall back to another, and leaves the mode and the fit in use in fullScreenSettings.
 * ComputeFullScreenViewRect reads both from there, so the choice has to come first.
 */
#include <optional>

#include "QzGraphicsScreen.h"
#include "QzWindowSystem.h"

// How the screen is fitted onto a display: the display mode that serves it, and where the picture lies.
namespace qz {

FullScreenSettings fullScreenSettings;

namespace {

DisplayMode CurrentMode(const DisplayInfo& display) {
    return {display.width, display.height, display.colorBits, display.refreshRate};
}

// How often the screen goes into a mode, in both directions alike; 0 when it doesn't.
int MultipleOfScreen(const DisplayMode& mode) {
    const SIZE screen = GetScreenSizeSetting();
    const int multiple = mode.width / screen.cx;
    // The height must give the same multiple: for a 640 x 480 screen, 1280 x 960 gives 2, but 1920
    // x 1080 gives 0, since 3 * 480 is 1440. A mode narrower than the screen gives 0 too.
    return mode.width == multiple * screen.cx && mode.height == multiple * screen.cy ? multiple : 0;
}

// The smallest whole multiple of the screen: best with its depth and refresh rate, else with its depth, else any.
std::optional<DisplayMode> FindMultiple(const DisplayInfo& display, bool& isExact) {
    const int rate = screenSettings.refreshRate;
    const auto rank = [&](const DisplayMode& mode) {
        if (mode.colorBits != GetScreenColorBits()) return 2;
        return rate == 0 || mode.refreshRate == rate ? 0 : 1;
    };
    std::optional<DisplayMode> best;
    for (const DisplayMode& mode : display.modes) {
        const int multiple = MultipleOfScreen(mode);
        if (multiple == 0) continue;
        // Pairs compare the rank first, so the multiple decides only between equal ranks: 1280 x
        // 960 with the wanted depth and rate beats 640 x 480 with another depth.
        if (!best || std::pair(rank(mode), multiple) < std::pair(rank(*best), MultipleOfScreen(*best))) best = mode;
    }
    isExact = best && rank(*best) == 0 && MultipleOfScreen(*best) == 1;
    return best;
}

// The largest area; with the screen's depth, unless another depth offers more.
DisplayMode FindLargest(const DisplayInfo& display) {
    const auto area = [](const DisplayMode& mode) { return int64_t{mode.width} * mode.height; };
    DisplayMode any, sameDepth;
    int64_t anyArea = 0, sameDepthArea = 0;
    for (const DisplayMode& mode : display.modes) {
        // The strict comparison keeps the first of several modes with equal area.
        if (area(mode) > anyArea) anyArea = area(any = mode);
        if (mode.colorBits == GetScreenColorBits() && area(mode) > sameDepthArea)
            sameDepthArea = area(sameDepth = mode);
    }
    return sameDepthArea == anyArea ? sameDepth : any;
}

}  // namespace

FullScreenFit GetFullScreenFitModeInUse() { return fullScreenSettings.fit; }
bool IsFittedFullScreen() { return fullScreenSettings.fit != FullScreenFit::None && !IsWindowedMode(); }
void UseRequestedFullScreenFit() { fullScreenSettings.fit = fullScreenSettings.requestedFit; }

int ChooseFullScreenDisplayMode() {
    const DisplayInfo& display = GetTargetDisplay();
    const SIZE screen = GetScreenSizeSetting();
    FullScreenSettings& settings = fullScreenSettings;
    settings.mode = CurrentMode(display);
    FullScreenFit fit = settings.requestedFit;
    if (fit == FullScreenFit::Exact) {
        bool isExact = false;
        if (const auto mode = FindMultiple(display, isExact)) {
            settings.mode = *mode;
            // A multiple above 1, or another depth or rate, counts as Largest, so that the view
            // rectangle is computed from the chosen mode and not from the screen size.
            settings.fit = isExact ? FullScreenFit::Exact : FullScreenFit::Largest;
            return 0;
        }
        fit = FullScreenFit::Desktop;
    }
    if (fit == FullScreenFit::Desktop && (display.width < screen.cx || display.height < screen.cy)) {
        fit = FullScreenFit::Largest;
    }
    if (fit == FullScreenFit::Largest) settings.mode = FindLargest(display);
    settings.fit = fit;
    return 0;
}

RECT ComputeFullScreenViewRect() {
    const FullScreenSettings& settings = fullScreenSettings;
    const SIZE screen = GetScreenSizeSetting();
    if (settings.fit == FullScreenFit::Exact) return {0, 0, screen.cx, screen.cy};
    const bool ownMode = settings.fit == FullScreenFit::Largest;
    const DisplayMode shown = ownMode ? settings.mode : CurrentMode(GetTargetDisplay());
    if (shown.width < 1 || shown.height < 1) return {};
    // The full height is tried first, in 64 bits so that the product can't overflow. A 640 x 480
    // screen on 1920 x 1080 becomes 1440 wide and lies at {240, 0, 1680, 1080}.
    int width = static_cast<int>(int64_t{shown.height} * screen.cx / screen.cy);
    int height = shown.height;
    // Too wide, so the width limits instead: on 1280 x 1024 the first try gives 1365, and the
    // picture becomes 1280 x 960 with 32 rows free above and below.
    if (width >= shown.width) {
        width = shown.width;
        height = static_cast<int>(int64_t{shown.width} * screen.cy / screen.cx);
    }
    const int left = (shown.width - width) / 2, top = (shown.height - height) / 2;
    return {left, top, left + width, top + height};
}

int SetFullScreenFitMode(FullScreenFit fit) {
    FullScreenSettings& settings = fullScreenSettings;
    if (fit == settings.requestedFit) return 0;
    settings.requestedFit = settings.fit = fit;
    if (!IsWindowedMode()) {
        ApplyWindowStyle();
        // The size, depth and rate stay the same, so without `force` the change would return early
        // and the new fit wouldn't be applied.
        ChangeScreenMode({.force = true});
    }
    return 0;
}

int SetFullScreenScalingFilter(SamplingFilter filter) {
    fullScreenSettings.scalingFilter = filter;
    return 0;
}

}  // namespace qz
