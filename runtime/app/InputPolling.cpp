#include "InputPolling.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <utility>

#include "Game_System.h"
#include "InputState.h"
#include "KeyCodes.h"
#include "QzInput.h"
#include "ScreenMetrics.h"

namespace {

namespace key = qz::key;

constexpr int firstPad = 1;
constexpr int stickDeadZone = 150;  // of 1000, in any direction

// How long something has been held.
class HoldTimer {
public:
    Button Update(bool held, bool repeatsWait = false) {
        const int delay = std::max(gameSystem.keyRepeatDelay, 1), interval = std::max(gameSystem.keyRepeatInterval, 1);
        const bool pressed = held && ticks_ == 0;
        ticks_ = held ? ticks_ + FrameUnit() : 0;
        if (pressed || repeatsWait) nextRepeat_ = ticks_ + delay;
        const bool repeats = held && ticks_ >= nextRepeat_;
        if (repeats) nextRepeat_ = ticks_ + interval;
        return {held, pressed, pressed || repeats};
    }

private:
    int64_t ticks_ = 0, nextRepeat_ = 0;
};

struct Timers {
    HoldTimer confirm, cancel, sub, up, down, left, right, direction;
} timers;

// Right and down are positive.
struct Axes {
    int x = 0, y = 0;
} lastAxes;

bool AnyHeld(std::initializer_list<int> keys) {
    return std::ranges::any_of(keys, [](int code) { return inputState.keysHeld[code]; });
}

// The configured key and pad button stand for it, and some keys always.
Button ReadButton(HoldTimer& timer, int configIndex, std::initializer_list<int> fixedKeys) {
    const auto code = static_cast<unsigned>(gameSystem.keyConfig.keyboardCodes[configIndex]) - firstKeyboardCode;
    const auto padMask = static_cast<unsigned>(gameSystem.keyConfig.padMasks[configIndex]) >> firstPadBit;
    const auto isAmong = [&](const auto& keys, uint32_t padButtons) {
        return (code < qz::keyCodeCount && keys[code]) || (padButtons & padMask) ||
               std::ranges::any_of(fixedKeys, [&](int fixed) { return keys[fixed]; });
    };
    Button button = timer.Update(isAmong(inputState.keysHeld, inputState.padHeld));
    // A key that gets its meaning while it is held, as on a page that configures it, wasn't pressed for that.
    if (!isAmong(inputState.keysPressed, inputState.padPressed) && std::exchange(button.pressed, false))
        button.repeated = false;
    return button;
}

// Angles are hundredths of a degree, clockwise from up, as a hat gives them. One below 0 points nowhere.
constexpr int fullTurn = 36'000;

// The nearest of 4 or 8 directions.
Axes AxesOfAngle(int angle, int directions) {
    constexpr Axes clockwise[] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}};
    const int sector = fullTurn / directions;
    if (angle < 0) return {};
    return clockwise[(angle + sector / 2) / sector % directions * std::size(clockwise) / directions];
}

int StickAngle(const qz::JoypadFullState& pad) {
    if (std::hypot(pad.X, pad.Y) <= stickDeadZone) return qz::JoypadFullState::centered;
    return static_cast<int>(std::lround(std::atan2(pad.X, -pad.Y) / (2 * std::numbers::pi) * fullTurn)) + fullTurn;
}

// What the keys, the hat and the stick say together, when the stick is read in so many directions.
Axes ReadAxes(const qz::JoypadFullState& pad, int stickDirections) {
    const Axes stick = gameSystem.leftStickGivesDirections ? AxesOfAngle(StickAngle(pad), stickDirections) : Axes();
    const Axes hat = gameSystem.hatGivesDirections ? AxesOfAngle(pad.POV[0], 8) : Axes();
    const bool left = stick.x < 0 || hat.x < 0 || AnyHeld({key::left, key::numpad4});
    const bool right = stick.x > 0 || hat.x > 0 || AnyHeld({key::right, key::numpad6});
    const bool up = stick.y < 0 || hat.y < 0 || AnyHeld({key::up, key::numpad8});
    const bool down = stick.y > 0 || hat.y > 0 || AnyHeld({key::down, key::numpad2});
    return {right - left, down - up};
}

int DirectionOf(Axes axes) { return axes.x == 0 && axes.y == 0 ? 0 : 5 + axes.x - 3 * axes.y; }

// Of two directions that are held together, the later one counts.
int StraightDirection(Axes axes) {
    if (axes.x == 0 || axes.y == 0) return DirectionOf(axes);
    if (axes.y != lastAxes.y) return DirectionOf({0, axes.y});
    return axes.x != lastAxes.x ? DirectionOf({axes.x, 0}) : inputState.direction4;
}

void ReadDirections() {
    qz::JoypadFullState pad;
    qz::GetJoypadFullState(firstPad, &pad);
    const Axes axes = ReadAxes(pad, 4), slanting = ReadAxes(pad, 8);
    const int straight = StraightDirection(axes);
    if (straight != inputState.direction4) timers.direction = {};
    inputState.direction8 = DirectionOf(slanting);
    inputState.direction4 = straight;
    inputState.repeatedDirection = timers.direction.Update(straight != 0).repeated ? straight : 0;

    // A stick that is pushed along a diagonal wavers between two directions. Each lasts until it is left for good.
    const bool repeatsWait = std::exchange(inputState.repeatsWait, false);
    const auto read = [&](Button& button, HoldTimer& timer, bool points, bool slants) {
        button = timer.Update(points || (button.held && slants), repeatsWait);
    };
    read(inputState.up, timers.up, axes.y < 0, slanting.y < 0);
    read(inputState.down, timers.down, axes.y > 0, slanting.y > 0);
    read(inputState.left, timers.left, axes.x < 0, slanting.x < 0);
    read(inputState.right, timers.right, axes.x > 0, slanting.x > 0);
    lastAxes = axes;
}

void ReadKeys() {
    std::array<uint8_t, qz::keyCodeCount> states{};
    qz::GetAllKeyStates(states);
    const auto before = inputState.keysHeld;
    for (size_t code = 0; code < states.size(); ++code) inputState.keysHeld[code] = states[code];
    inputState.keysPressed = inputState.keysHeld & ~before;
}

void ReadMouse() {
    qz::GetMousePosition(&inputState.mouseX, &inputState.mouseY);
    const int held = std::max(qz::GetMouseButtons(), 0), pressed = held & ~inputState.mouseButtons;
    const bool inside = inputState.mouseX >= 0 && inputState.mouseX < ScreenWidth() && inputState.mouseY >= 0 &&
                        inputState.mouseY < ScreenHeight();
    inputState.mouseButtons = held;
    inputState.leftClick = inside && (pressed & qz::mouseButton::left);
    inputState.rightClick = inside && (pressed & qz::mouseButton::right);
    inputState.wheel = qz::GetMouseWheelSteps(true);
}

}  // namespace

void PollInput() {
    ReadKeys();
    ReadMouse();
    // The library's dead zone is one for each axis, which bends the stick's angle. The pad may be new in any frame.
    qz::SetJoypadDeadZone(firstPad, 0);
    const int padBits = std::max(qz::GetJoypadButtonBits(firstPad), 0);
    const uint32_t buttons = padBits >> firstPadBit;
    inputState.padPressed = buttons & ~inputState.padHeld;
    inputState.padHeld = buttons;

    ReadDirections();
    inputState.confirm = ReadButton(timers.confirm, 0, {key::enter, key::numpadEnter, key::space});
    inputState.cancel = ReadButton(timers.cancel, 1, {key::escape, key::backspace, key::numpad0});
    inputState.sub = ReadButton(timers.sub, 2, {key::leftShift, key::rightShift});
}

void SwallowPresses() {
    for (Button* button : {&inputState.confirm, &inputState.cancel, &inputState.sub, &inputState.up, &inputState.down,
                           &inputState.left, &inputState.right}) {
        button->pressed = button->repeated = false;
    }
    inputState.repeatedDirection = 0;
    inputState.leftClick = inputState.rightClick = false;
    inputState.keysPressed.reset();
    inputState.padPressed = 0;
}
