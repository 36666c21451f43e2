#include "QzInputState.h"

// The mouse's wheel, and the logs of its clicks.
namespace qz {

static constexpr size_t mouseLogSize = 64;

MouseLogs mouseLogs;

void ClearMouseLogs() { mouseLogs = {}; }

int GetMouseWheelSteps(bool consume) { return ReadMouseWheel(consume); }

int LogMouseButtonDown(int button, int x, int y) {
    auto& log = mouseLogs.presses;
    if (log.size() < mouseLogSize) log.push_back({MouseEventKind::Press, button, x, y});
    return 0;
}

int LogMouseButtonEvent(int button, int x, int y, MouseEventKind kind) {
    auto& lastKind = mouseLogs.lastKinds[button == mouseButton::right ? 1 : button == mouseButton::middle ? 2 : 0];
    const auto append = [&](const MouseEvent& event) {
        if (mouseLogs.events.size() == mouseLogSize) return;
        mouseLogs.events.push_back(event);
        lastKind = event.kind;
    };
    if (lastKind == kind) {
        constexpr int offScreen = -100;
        const auto missed = kind == MouseEventKind::Press ? MouseEventKind::Release : MouseEventKind::Press;
        append({missed, button, offScreen, offScreen, true});
    }
    append({kind, button, x, y});
    return 0;
}

}  // namespace qz
