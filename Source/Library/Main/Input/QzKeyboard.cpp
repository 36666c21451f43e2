#include <algorithm>
#include <utility>

#include "QzInputState.h"
#include "QzSystem.h"

// Which keys are down.
namespace qz {

// A read may pump messages, and what handles them may ask for a key.
static bool refreshing = false;

void PressStates::Store(const Set& down) {
    unseen_ |= down & ~down_;
    down_ = down;
}

PressStates::Set PressStates::ForFrame() {
    // A program that only asks and never pumps has no frames. Time ends them then.
    constexpr int longestFrame = 100;
    const int now = GetMillisecondCount();
    if (std::exchange(frameEnded_, false) || MillisecondsBetween(frameStart_, now) > longestFrame) {
        seen_ = std::exchange(unseen_, {});
        frameStart_ = now;
    }
    return down_ | seen_;
}

int RefreshKeyStatesOnce(bool pump) {
    if (refreshing || !inputSystem.started) return 0;
    if (!pump) {
        inputSystem.keys.EndFrame();
        inputSystem.mouseButtons.EndFrame();
    }
    refreshing = true;
    const int result = ReadKeyboardState(pump);
    refreshing = false;
    return result;
}

int IsKeyDown(int keyCode) {
    if (const auto result = BeginInputQuery()) return *result;
    RefreshKeyStatesOnce(true);
    return keyCode >= 0 && keyCode < keyCodeCount && inputSystem.keys.ForFrame()[keyCode];
}

int GetAllKeyStates(std::span<uint8_t, keyCodeCount> states) {
    std::ranges::fill(states, 0);
    if (const auto result = BeginInputQuery()) return *result;
    RefreshKeyStatesOnce(true);
    const PressStates::Set down = inputSystem.keys.ForFrame();
    for (int code = 0; code < keyCodeCount; ++code) states[code] = down[code];
    return 0;
}

}  // namespace qz
