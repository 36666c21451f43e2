#include <algorithm>

#include "QzInputState.h"

// The fingers on the screen.
namespace qz {

TouchStore touchStore;

namespace {

constexpr size_t mostPoints = 16;

template <class Entry>
void Remember(std::deque<Entry>& history, const Entry& entry) {
    constexpr size_t longestHistory = 120;
    if (history.size() == longestHistory) history.pop_front();
    history.push_back(entry);
}

void RememberMissing(std::deque<TouchPoint>& history, std::span<const TouchPoint> points,
                     std::span<const TouchPoint> others) {
    for (const TouchPoint& point : points) {
        if (std::ranges::count(others, point.id, &TouchPoint::id) == 0) Remember(history, point);
    }
}

std::span<const TouchPoint> LatestPoints() {
    const auto& frames = touchStore.frames;
    return frames.empty() ? std::span<const TouchPoint>() : frames.back().points;
}

std::optional<TouchPoint> ChoosePrimary(std::span<const TouchPoint> points, const std::optional<TouchPoint>& before) {
    if (points.empty()) return std::nullopt;
    for (const TouchPoint& point : points) {
        if (before && point.device == before->device && point.id == before->id) return point;
    }
    return points.front();
}

}  // namespace

int StoreTouchFrame(int64_t microseconds, std::vector<TouchPoint> points) {
    if (points.size() > mostPoints) points.resize(mostPoints);
    RememberMissing(touchStore.newPoints, points, LatestPoints());
    RememberMissing(touchStore.liftedPoints, LatestPoints(), points);
    touchStore.primary = ChoosePrimary(points, touchStore.primary);
    Remember(touchStore.frames, {microseconds, std::move(points)});
    return 0;
}

void ForgetTouches() { touchStore = {}; }

int GetTouchPointCount() { return static_cast<int>(LatestPoints().size()); }

int GetTouchPoint(int index, int* x, int* y, int* id, int* device, int* reserved) {
    if (index < 0 || index >= GetTouchPointCount()) return -1;
    const TouchPoint& point = LatestPoints()[index];
    if (x) *x = point.x;
    if (y) *y = point.y;
    if (id) *id = point.id;
    if (device) *device = point.device;
    if (reserved) *reserved = 0;
    return 0;
}

}  // namespace qz
