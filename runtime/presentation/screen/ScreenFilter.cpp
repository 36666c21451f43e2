/*
 * Draws the frame on a screen apart while the filters are on, and brings it to the back screen in
 * the last pass. Begin chooses the draw target, MapLayer filters what has been drawn by then in
 * place, and Screen filters a copy, so that the unfiltered frame can still be frozen. Each filter
 * set moves from an origin to a target by a counter that UpdateScreenFilters takes down. The map's
 * filters of the last frame are remembered, so that a frozen screen gets only the difference.
 */
#include "ScreenFilter.h"

#include <algorithm>

#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

constexpr int turn = 360, strengthOfABlur = 100, strongestNarrowBlur = 800, strongestChangingBlur = 1600;
constexpr int narrowBlurPixels = 8, wideBlurPixels = 16;

// The frame as it is before the filters of the whole screen, and a copy that goes through them.
int filterScreen = -1, filteredScreen = -1;
// Where the last frame was drawn: the former, or the back screen.
int frameScreen = qz::backScreen;

struct Filters {
    std::optional<qz::HsbFilter> hsb;
    std::optional<qz::GaussFilter> blur;

    bool Any() const { return hsb || blur; }
};

// The map's filters in the last frame, and those that the frozen screen was captured with.
Filters drawnOnMap, frozenOnMap;

bool FiltersAreOn() { return gameSystem.filterOn == 1; }

// As CountedDown, but a save may hold any counter.
int Between(int target, int origin, int counter, int length) {
    // The counter is what is left of the way: from 100 to 0 with 15 of 60 steps left, this gives 0
    // + 100 * 15 / 60 = 25. The 64 bits keep the product from overflowing, and a length of 0
    // counts as 1.
    return ClampToInt(target + (int64_t{origin} - target) * counter / std::max(length, 1));
}

// By whole turns into 0 to 360 or into -180 to 180, whichever the mode takes.
int WrappedHue(int hue, bool sameHue) {
    // Both ends of the range stay as they are. When turning, 200 becomes 180 - 340 = -160, and
    // -190 becomes -180 + 350 = 170.
    const int least = sameHue ? 0 : -turn / 2, most = least + turn;
    if (hue < least) return least + FloorRemainder(int64_t{hue} - least, turn);
    if (hue > most) return most - FloorRemainder(int64_t{most} - hue, turn);
    return hue;
}

std::array<int, 3> HsbOnItsWay(const ScreenFilterSet& set) {
    std::array<int, 3> hsb;
    for (size_t part = 0; part < hsb.size(); ++part) {
        hsb[part] = Between(set.hsbTarget[part], set.hsbOrigin[part], set.hsbCounter, set.hsbLength);
    }
    return hsb;
}

// The filters count frames as they come, whatever the frame rate.
int StepsFor(int frames) { return std::max(frames, 0) / FrameUnit(); }

// What is left to do on a screen that has been through `done`.
Filters Beyond(Filters wanted, const Filters& done) {
    if (auto& hsb = wanted.hsb; hsb && done.hsb) {
        // Turns add up, so only the rest is turned: 50 wanted after 30 done leaves 20.
        if (hsb->hueChange == qz::HueChange::Turn && done.hsb->hueChange == qz::HueChange::Turn) {
            hsb->hue = WrappedHue(hsb->hue - done.hsb->hue, false);
        } else if (hsb->hueChange == done.hsb->hueChange && hsb->hue == done.hsb->hue) {
            // The hue has been replaced by the same one already. A turn by 0 leaves it alone, and
            // only the differences of saturation and brightness remain.
            hsb->hueChange = qz::HueChange::Turn;
            hsb->hue = 0;
        }
        hsb->saturation = ClampToInt(int64_t{hsb->saturation} - done.hsb->saturation);
        hsb->brightness = ClampToInt(int64_t{hsb->brightness} - done.hsb->brightness);
        if (hsb->hueChange == qz::HueChange::Turn && (hsb->hue | hsb->saturation | hsb->brightness) == 0) hsb.reset();
    }
    if (auto& blur = wanted.blur; blur && done.blur) {
        // 500 wanted after 300 done leaves 200, with the pixel width of the wanted blur.
        blur->strength -= done.blur->strength;
        if (blur->strength <= 0) blur.reset();
    }
    return wanted;
}

Filters CurrentFilters(const ScreenFilterSet& set) { return {CurrentHsbFilter(set), CurrentBlurFilter(set)}; }

void RunFilters(int screen, const Filters& filters) {
    if (filters.hsb) qz::ApplyGraphFilter(screen, *filters.hsb);
    if (filters.blur) qz::ApplyGraphFilter(screen, *filters.blur);
}

void DrawOn(int target, int screen) {
    // The target stays selected afterwards. Blend mode and brightness are reset, or those of the
    // last drawing would alter the copy.
    qz::SelectDrawTarget(target);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawGraphAt(0, 0, screen, false);
}

int MakeScreen() { return qz::CreateRenderTargetGraph(ScreenWidth(), ScreenHeight(), false); }

}  // namespace

void StartHsbFilter(ScreenFilterSet& set, const std::array<int, 3>& hsb, bool sameHue, int frames) {
    gameSystem.filterOn = 1;
    // Taken before the target, counter and length are overwritten, since it is worked out from
    // them. A change that is replaced halfway goes on from where it is.
    set.hsbOrigin = HsbOnItsWay(set);
    set.hueMode = sameHue;
    // The hue isn't limited, so a change may go through several turns; CurrentHsbFilter wraps it
    // for each frame.
    set.hsbTarget = {hsb[0], std::clamp(hsb[1], -255, 255), std::clamp(hsb[2], -255, 255)};
    set.hsbCounter = set.hsbLength = StepsFor(frames);
}

void StartBlurFilter(ScreenFilterSet& set, int blur, int frames) {
    gameSystem.filterOn = 1;
    // The origin is in whole units of blur, so a replaced change starts from a rounded value.
    set.blurOrigin = Between(set.blurTarget, set.blurOrigin, set.blurCounter, set.blurLength);
    set.blurTarget = std::clamp(blur, 0, strongestChangingBlur / strengthOfABlur);
    set.blurCounter = set.blurLength = StepsFor(frames);
}

void RemoveScreenFilters() {
    gameSystem.filterOn = 0;
    gameSystem.mapFilter = gameSystem.screenFilter = {};
}

std::optional<qz::HsbFilter> CurrentHsbFilter(const ScreenFilterSet& set) {
    const bool sameHue = set.hueMode == 1, changes = set.hsbCounter != set.hsbLength;
    // Counter and length are equal before the first step, as 30 and 30, and also for a change
    // without frames, as 0 and 0. Only the former waits. At the end of a longer change they
    // differ, as 0 and 30, and the way then yields the target.
    const bool waitsForFirstStep = !changes && set.hsbCounter > 0;
    const auto hsb = changes ? HsbOnItsWay(set) : set.hsbTarget;
    // Turning by nothing with no other change can be left out, but replacing the hue by 0 still
    // alters the picture.
    if (!sameHue && (waitsForFirstStep || hsb == std::array<int, 3>{})) return {};
    const qz::HueChange change = sameHue ? qz::HueChange::Replace : qz::HueChange::Turn;
    return qz::HsbFilter{change, WrappedHue(hsb[0], sameHue), hsb[1], hsb[2]};
}

std::optional<qz::GaussFilter> CurrentBlurFilter(const ScreenFilterSet& set) {
    const auto strengthOf = [](int blur) { return ClampToInt(int64_t{blur} * strengthOfABlur); };
    int strength = 0;
    if (set.blurCounter != set.blurLength) {
        // Scaled by 100 before going between them, so that steps are finer than whole units: from
        // 0 to 3 with 2 of 4 steps left gives 150.
        strength =
            std::min(Between(strengthOf(set.blurTarget), strengthOf(set.blurOrigin), set.blurCounter, set.blurLength),
                     strongestChangingBlur);
    } else if (set.blurCounter <= 0) {
        strength = strengthOf(set.blurTarget);
    }
    if (strength <= 0) return {};
    return qz::GaussFilter{strength <= strongestNarrowBlur ? narrowBlurPixels : wideBlurPixels, strength};
}

void ApplyScreenFilter(FilterPass pass) {
    if (pass == FilterPass::Begin) {
        // A frame without a map pass must not pass on the filters of the one before.
        drawnOnMap = {};
        if (FiltersAreOn()) CreateFilterScreen();
        // If the screen couldn't be made, the frame is drawn on the back screen.
        frameScreen = FiltersAreOn() && filterScreen >= 0 ? filterScreen : qz::backScreen;
        qz::SelectDrawTarget(frameScreen);
        return;
    }
    if (!FiltersAreOn()) return;
    if (pass == FilterPass::MapLayer) {
        drawnOnMap = CurrentFilters(gameSystem.mapFilter);
        // The frozen screen already has the map's filters of its capture in it.
        RunFilters(filterScreen, screenState.transition.frozen ? Beyond(drawnOnMap, frozenOnMap) : drawnOnMap);
        return;
    }
    const Filters filters = CurrentFilters(gameSystem.screenFilter);
    if (filters.Any()) {
        if (filteredScreen < 0) filteredScreen = MakeScreen();
        // The filters run on this copy, as SelectFrameToFreeze may still need the frame without
        // them.
        DrawOn(filteredScreen, filterScreen);
        RunFilters(filteredScreen, filters);
    }
    DrawOn(qz::backScreen, filters.Any() ? filteredScreen : filterScreen);
}

void SelectFrameToFreeze() {
    // Kept with the capture, since later frames overwrite `drawnOnMap` while the frozen screen is
    // shown.
    frozenOnMap = drawnOnMap;
    qz::SelectDrawTarget(frameScreen);
}

void UpdateScreenFilters() {
    if (!FiltersAreOn()) return;
    for (ScreenFilterSet* set : {&gameSystem.mapFilter, &gameSystem.screenFilter}) {
        // Stops at 0, and brings a negative counter from a save there too.
        for (int* counter : {&set->hsbCounter, &set->blurCounter}) *counter = std::max(*counter, 1) - 1;
    }
}

void CreateFilterScreen() {
    if (filterScreen < 0) filterScreen = MakeScreen();
}

void ReleaseFilterScreen(GraphicsReload reason) {
    for (int* screen : {&filterScreen, &filteredScreen}) {
        // After a change of mode the handles are only forgotten, not deleted.
        if (*screen >= 0 && reason != GraphicsReload::ModeChanged) qz::DeleteGraphHandle(*screen);
        *screen = -1;
    }
    // It may have been the filters' screen, whose handle no longer holds.
    frameScreen = qz::backScreen;
}
