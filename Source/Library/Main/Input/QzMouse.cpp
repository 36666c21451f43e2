#include "QzInputState.h"

// The mouse's buttons and wheel, and the logs of its clicks.
namespace qz {

static constexpr size_t mouseLogSize = 64;

int GetMouseButtons() {
    ReadMouseButtons();
    return static_cast<int>(inputSystem.mouseButtons.ForFrame().to_ulong());
}

int GetMouseWheelSteps(bool consume) { return ReadMouseWheel(consume); }

int LogMouseButtonDown(int button, int x, int y) {
    auto& presses = inputSystem.mouseLogs.presses;
    if (presses.size() < mouseLogSize) presses.push_back({MouseEventKind::Press, button, x, y});
    return 0;
}

int LogMouseButtonEvent(int button, int x, int y, MouseEventKind kind) {
    MouseLogs& logs = inputSystem.mouseLogs;
    auto& lastKind = logs.lastKinds[button == mouseButton::right ? 1 : button == mouseButton::middle ? 2 : 0];
    const auto append = [&](const MouseEvent& event) {
        if (logs.events.size() == mouseLogSize) return;
        logs.events.push_back(event);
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
