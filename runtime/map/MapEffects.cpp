// The part of Game_Map that moves the view: scrolling, shaking and zooming.
#include <cmath>
#include <limits>

#include "Game_Map.h"

namespace {

constexpr int strongestShake = 1'000;  // power and speed
constexpr int swingPerPower = 128, shakePositionsPerTile = 2'048;
constexpr int largestZoomPercent = 10'000;
constexpr int stepAtOnce = std::numeric_limits<int>::max();

Game_Map::Scroll ScrollAlong(int distance, double length, int speed) {
    const int remain = std::abs(distance);
    if (remain == 0) return {};
    if (speed == Game_Map::scrollAtOnce) return {SignOf(distance), remain, stepAtOnce};
    // Each speed is twice the one before, and 9 follows on 7.
    const double base = std::ldexp(1, speed < Game_Map::scrollAtOnce ? speed + 1 : speed);
    return {SignOf(distance), remain, std::max(TruncateToInt(base * remain / length), 1)};
}

void StepScroll(Game_Map::Scroll& scroll, const MapAxis& axis, int& display) {
    if (scroll.remain <= 0) return;
    const int distance = std::min(scroll.step, scroll.remain);
    display = axis.Scrolled(display, scroll.sign * distance);
    scroll.remain -= distance;
}

// Gives the offset in pixels. When its time is over the shake goes on to the middle.
int StepShake(Game_Map::Shake& shake) {
    if (shake.duration <= 0 && shake.position == 0) return 0;
    // At 30 frames a second the steps are half as long too, and the map swings four times as slowly.
    const int step = shake.speed * shake.power * shake.sign * 64 / FrameUnit() / 10;
    // The last frame counts as over, so a shake of one frame never leaves the middle.
    const bool ends = shake.duration < 2 && SignOf(shake.position + step) * SignOf(shake.position) < 1;
    shake.position = ends || step == 0 ? 0 : shake.position + step;
    if (std::abs(shake.position) > shake.power * swingPerPower) shake.sign = -SignOf(shake.position);
    if (shake.duration > 0 && shake.duration < endlessShake) --shake.duration;
    return static_cast<int>(int64_t{TileSize()} * shake.position / shakePositionsPerTile);
}

}  // namespace

void Game_Map::StartMapScroll(int distanceX, int distanceY, int speed) {
    // A scroll at once that has had no frame yet isn't lost: the next one begins where it leads.
    if (scrollX.step == stepAtOnce) StepScroll(scrollX, AxisX(), displayX);
    if (scrollY.step == stepAtOnce) StepScroll(scrollY, AxisY(), displayY);
    distanceX = LimitRealPosition(distanceX);
    distanceY = LimitRealPosition(distanceY);
    const double length = LengthOf(distanceX, distanceY);
    scrollX = ScrollAlong(distanceX, length, speed);
    scrollY = ScrollAlong(distanceY, length, speed);
}

int Game_Map::ScrollFramesLeft() const {
    const auto frames = [](const Scroll& scroll) {
        return scroll.remain > 0 ? (scroll.remain - 1) / scroll.step + 1 : 0;
    };
    return std::max(frames(scrollX), frames(scrollY));
}

void Game_Map::UpdateScroll() {
    StepScroll(scrollX, AxisX(), displayX);
    StepScroll(scrollY, AxisY(), displayY);
}

void Game_Map::StartShake(bool horizontal, bool vertical, int power, int speed, int frames) {
    const auto start = [&](Shake& shake) { shake = {power, speed, frames, shake.position, shake.sign < 0 ? -1 : 1}; };
    if (horizontal) start(shakeX);
    if (vertical) start(shakeY);
    LimitEffects();
}

void Game_Map::UpdateScreenShake() {
    shakeOffsetX = StepShake(shakeX);
    shakeOffsetY = StepShake(shakeY);
}

void Game_Map::StartZoom(int centerX, int centerY, int percent, int frames) {
    // While nothing is zoomed, the old centre is nowhere to be seen and needn't slide.
    if (zoom.Current()[2] == 100) zoom.MoveTo({centerX, centerY, 100}, 0);
    zoom.MoveTo({centerX, centerY, percent}, frames);
    LimitEffects();
}

void Game_Map::UpdateZoom() {
    zoom.frames.Advance();
    const auto [centerX, centerY, percent] = zoom.Current();
    zoomCenterX = centerX;
    zoomCenterY = centerY;
    zoomPercent = percent;
}

void Game_Map::FinishMovesAtOnce() {
    if (scrollX.step == stepAtOnce || scrollY.step == stepAtOnce) UpdateScroll();
    if (zoom.frames.left == 0) UpdateZoom();
}

void Game_Map::LimitEffects() {
    for (Scroll* scroll : {&scrollX, &scrollY}) {
        *scroll = {SignOf(scroll->sign), LimitRealPosition(scroll->remain), std::max(scroll->step, 1)};
    }
    for (Shake* shake : {&shakeX, &shakeY}) {
        Limit(shake->power, 0, strongestShake);
        Limit(shake->speed, 0, strongestShake);
        shake->position = LimitRealPosition(shake->position);
        shake->sign = SignOf(shake->sign);
    }
    for (int* pixels : {&zoom.target[0], &zoom.start[0], &zoomCenterX, &zoom.target[1], &zoom.start[1], &zoomCenterY,
                        &shakeOffsetX, &shakeOffsetY}) {
        Limit(*pixels, -largestSpriteOffset, largestSpriteOffset);
    }
    for (int* percent : {&zoom.target[2], &zoom.start[2], &zoomPercent}) Limit(*percent, 0, largestZoomPercent);
    Limit(zoom.frames.left, 0, std::max(zoom.frames.total, 0));
}
