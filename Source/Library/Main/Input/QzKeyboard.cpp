#include <algorithm>
#include <utility>

#include "QzInputState.h"
#include "QzSystem.h"

// Which keys and mouse buttons are down.
namespace qz {

KeysAndButtons keysAndButtons;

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
        again_ = unseen_ & told_;
        seen_ = std::exchange(unseen_, again_);
        told_ = (down_ | seen_) & ~again_;
        frameStart_ = now;
    }
    return (down_ | seen_) & ~again_;
}

void StoreKeysDown(const PressStates::Set& down) { keysAndButtons.keys.Store(down); }
void StoreMouseButtonsDown(const PressStates::Set& down) { keysAndButtons.mouseButtons.Store(down); }
void ForgetPresses() { keysAndButtons = {}; }

int RefreshKeyStatesOnce(bool pump) {
    if (refreshing || !IsInputRunning()) return 0;
    if (!pump) {
        keysAndButtons.keys.EndFrame();
        keysAndButtons.mouseButtons.EndFrame();
    }
    refreshing = true;
    const int result = ReadKeyboardState(pump);
    refreshing = false;
    return result;
}

PressStates::Set ReadKeysForFrame() {
    RefreshKeyStatesOnce(true);
    return keysAndButtons.keys.ForFrame();
}

int IsKeyDown(int keyCode) {
    if (const auto result = BeginInputQuery()) return *result;
    RefreshKeyStatesOnce(true);
    return keyCode >= 0 && keyCode < keyCodeCount && keysAndButtons.keys.ForFrame()[keyCode];
}

int GetAllKeyStates(std::span<uint8_t, keyCodeCount> states) {
    std::ranges::fill(states, 0);
    if (const auto result = BeginInputQuery()) return *result;
    const PressStates::Set down = ReadKeysForFrame();
    for (int code = 0; code < keyCodeCount; ++code) states[code] = down[code];
    return 0;
}

int GetMouseButtons() {
    ReadMouseButtons();
    return static_cast<int>(keysAndButtons.mouseButtons.ForFrame().to_ulong());
}

}  // namespace qz
