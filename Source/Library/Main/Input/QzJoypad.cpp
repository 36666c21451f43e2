#include <algorithm>

#include "QzInputState.h"
#include "QzLog.h"
#include "QzSystem.h"

// Pads as the program asks about them, and how long their motors run.
namespace qz {

// Never destroyed: when the process ends without the library's end, the pads' devices may be gone before it.
JoypadList& joypads = *new JoypadList;

namespace {

constexpr int Button(int number) { return padBit::firstButton << number; }

// The keys that stand for the first pad. The other pads have none.
constexpr std::pair<int, int> keyToPadMap[] = {
    {key::numpad2, padBit::down},  {key::down, padBit::down},   {key::numpad4, padBit::left}, {key::left, padBit::left},
    {key::numpad6, padBit::right}, {key::right, padBit::right}, {key::numpad8, padBit::up},   {key::up, padBit::up},
    {key::z, Button(0)},           {key::x, Button(1)},         {key::c, Button(2)},          {key::a, Button(3)},
    {key::s, Button(4)},           {key::d, Button(5)},         {key::q, Button(6)},          {key::w, Button(7)},
    {key::escape, Button(8)},      {key::space, Button(9)},
};

int PadNumber(int inputType) { return inputType & ~inputWithKeyboard; }

std::shared_ptr<JoypadRecord> FindPad(int inputType) {
    const int number = PadNumber(inputType);
    return number >= 1 && number <= std::ssize(joypads) ? joypads[number - 1] : nullptr;
}

// The pad with its states up to date, or null.
std::shared_ptr<JoypadRecord> ReadJoypadState(int inputType) {
    const auto pad = FindPad(inputType);
    return pad && pad->Read(GetMillisecondCount()) == 0 ? pad : nullptr;
}

int HatBits(int angle) {
    using namespace padBit;
    constexpr int clockwise[] = {up, up | right, right, down | right, down, down | left, left, up | left};
    constexpr int eighth = 4500;
    return angle >= 0 && angle % eighth == 0 && angle / eighth < std::ssize(clockwise) ? clockwise[angle / eighth] : 0;
}

int PadBits(const JoypadFullState& state) {
    constexpr int buttonsInMask = 24;
    int bits = HatBits(state.POV[0]);
    if (state.X != 0) bits |= state.X < 0 ? padBit::left : padBit::right;
    if (state.Y != 0) bits |= state.Y < 0 ? padBit::up : padBit::down;
    for (int button = 0; button < buttonsInMask; ++button) {
        if (state.Buttons[button] & pressedBit) bits |= Button(button);
    }
    return bits;
}

int KeyBits() {
    const PressStates::Set down = ReadKeysForFrame();
    int bits = 0;
    for (const auto& [code, bit] : keyToPadMap) {
        if (down[code]) bits |= bit;
    }
    return bits;
}

void StopMotor(JoypadMotor& motor) {
    motor.playing = false;
    motor.power = JoypadMotor::fullPower;
}

void TickMotor(JoypadMotor& motor, int now) {
    if (!motor.playing || motor.playTime < 0 || now == motor.lastTick) return;
    motor.elapsed += std::clamp(now - motor.lastTick, 0, motor.playTime - std::min(motor.elapsed, motor.playTime));
    motor.lastTick = now;
    if (motor.elapsed >= motor.playTime) StopMotor(motor);
}

}  // namespace

bool JoypadMotor::IsDueAgain(int now) const { return MillisecondsBetween(lastSendTime, now) > 1000; }

int SetupJoypads() {
    if (!IsInputRunning() || SetupJoypadList() < 0) return -1;
    return AddLogTextUtf16(u"ジョイパッドの初期化は正常に終了しました\n");
}

void AddJoypad(std::shared_ptr<JoypadRecord> pad) { joypads.push_back(std::move(pad)); }

int ReleaseJoypads() {
    if (!IsInputRunning()) return -1;
    joypads.clear();
    return 0;
}

int GetJoypadButtonBits(int inputType) {
    if (const auto result = BeginInputQuery()) return *result;
    const auto pad = ReadJoypadState(inputType);
    const int number = PadNumber(inputType);
    const bool withKeys = inputType & inputWithKeyboard && (number == 0 || number == 1);
    return (pad ? PadBits(pad->state) : 0) | (withKeys ? KeyBits() : 0);
}

int GetJoypadFullState(int inputType, JoypadFullState* state) {
    if (state) *state = {};
    if (const auto result = BeginInputQuery()) return *result;
    const auto pad = ReadJoypadState(inputType);
    if (pad && state) *state = pad->state;
    return pad ? 0 : -1;
}

int GetJoypadXInputState(int inputType, JoypadXInputState* state) {
    if (state) *state = {};
    if (const auto result = BeginInputQuery()) return *result;
    const auto pad = ReadJoypadState(inputType);
    if (!pad || !pad->xinputState) return -1;
    if (state) *state = *pad->xinputState;
    return 0;
}

int IsJoypadXInput(int inputType) {
    if (const auto result = BeginInputQuery()) return *result;
    const auto pad = FindPad(inputType);
    return pad ? pad->xinputState.has_value() : -1;
}

int SetJoypadDeadZone(int inputType, double zone) {
    if (const auto result = BeginInputQuery()) return *result;
    const auto pad = FindPad(inputType);
    const int deadZone = zone > 0 ? static_cast<int>(std::min(zone, 1.0) * JoypadRecord::wholeDeadZone) : 0;
    if (!pad || pad->deadZone == deadZone) return 0;
    pad->deadZone = deadZone;
    pad->ApplyDeadZone();
    return 0;
}

int StopJoypadVibration(int inputType, int motor) {
    if (const auto result = BeginInputQuery()) return *result;
    const auto pad = FindPad(inputType);
    if (!pad) return 0;
    for (int each = 0; each < std::ssize(pad->motors); ++each) {
        if ((motor >= 0 && motor != each) || !pad->HasMotor(each) || !pad->motors[each].playing) continue;
        StopMotor(pad->motors[each]);
        RefreshJoypadVibration();
    }
    return 0;
}

int TickJoypadVibration() {
    for (const auto& pad : joypads) {
        for (int motor = 0; motor < std::ssize(pad->motors); ++motor) {
            if (pad->HasMotor(motor)) TickMotor(pad->motors[motor], GetMillisecondCount());
        }
    }
    return RefreshJoypadVibration();
}

int RefreshJoypadVibration() {
    for (const auto& pad : joypads) pad->SendVibration(GetMillisecondCount());
    return 0;
}

}  // namespace qz
