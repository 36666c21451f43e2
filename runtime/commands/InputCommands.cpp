// Asking for keys, and saying which of them work on the map.

#include "Commands.h"
#include "Game_System.h"
#include "InputState.h"
#include "KeyCodes.h"

namespace {

enum class Device { Keyboard, Pad, Mouse, Wheel };
constexpr int confirmCode = 10, cancelCode = 11, subCode = 12;

// A wait begins with the next frame, so that one press never answers two questions. Gives the answer.
template <class Ask>
int Answer(Game_Interpreter& interpreter, int32_t target, bool wait, const Ask& ask) {
    const int answer = !wait || interpreter.IsRetry() ? ask() : 0;
    if (wait && answer == 0) {
        interpreter.RetryNextFrame();
    } else {
        WriteVariable(target, answer);
    }
    return answer;
}

int DirectionKey(const KeyInputArguments& keys) {
    constexpr int withDiagonals = 8;
    if (keys.directions == 0 || (keys.wait && inputState.repeatedDirection == 0)) return 0;
    return keys.directions == withDiagonals ? inputState.direction8 : inputState.direction4;
}

int GameKey(const KeyInputArguments& keys) {
    const auto counts = [&keys](const Button& button, bool repeats) {
        if (!keys.wait) return button.held;
        return repeats ? button.repeated : button.pressed;
    };
    if (keys.confirm && counts(inputState.confirm, gameSystem.confirmRepeats)) return confirmCode;
    if (keys.cancel && counts(inputState.cancel, gameSystem.cancelRepeats)) return cancelCode;
    if (keys.sub && counts(inputState.sub, false)) return subCode;
    return DirectionKey(keys);
}

// The lowest of `count` codes whose key is down; `only`, unless it is 0, is the one that counts.
int FirstDown(int firstCode, int count, int only, const auto& isDown) {
    for (int index = 0; index < count; ++index) {
        if ((only == 0 || only == firstCode + index) && isDown(index)) return firstCode + index;
    }
    return 0;
}

int DeviceKey(const DeviceInputArguments& input) {
    const auto bitOf = [](uint32_t bits) { return [bits](int index) { return (bits >> index & 1) != 0; }; };
    switch (static_cast<Device>(input.device)) {
        case Device::Keyboard: {
            const auto& keys = input.wait ? inputState.keysPressed : inputState.keysHeld;
            return FirstDown(firstKeyboardCode, keyboardCodes, input.only, [&keys](int index) { return keys[index]; });
        }
        case Device::Pad: {
            const uint32_t buttons = input.wait ? inputState.padPressed : inputState.padHeld;
            return FirstDown(firstPadCode, padCodes, input.only, bitOf(buttons));
        }
        case Device::Mouse: {
            const uint32_t clicks = inputState.leftClick | inputState.rightClick << 1;
            return FirstDown(firstMouseCode, mouseCodes, input.only,
                             bitOf(input.wait ? clicks : inputState.mouseButtons));
        }
        case Device::Wheel:
            return inputState.wheel;
    }
    return 0;
}

}  // namespace

void ExecKeyInputCommand(Game_Interpreter& interpreter, const KeyInputArguments& keys) {
    const int answer = Answer(interpreter, keys.target, keys.wait, [&keys] { return GameKey(keys); });
    inputState.confirmAnswered |= interpreter.isMain && answer == confirmCode;
}

void ExecDeviceInputCommand(Game_Interpreter& interpreter, const DeviceInputArguments& input) {
    const int answer = Answer(interpreter, input.target, input.wait, [&input] { return DeviceKey(input); });
    inputState.confirmAnswered |= interpreter.isMain && answer != 0;
}

void ExecAllowKeysCommand(Game_Interpreter&, const AllowKeysArguments& keys) {
    const auto set = [](bool& allowed, int32_t value) {
        if (value >= 0) allowed = value != 0;
    };
    set(inputState.allowed.up, keys.up);
    set(inputState.allowed.down, keys.down);
    set(inputState.allowed.left, keys.left);
    set(inputState.allowed.right, keys.right);
    set(inputState.allowed.confirm, keys.confirm);
}
