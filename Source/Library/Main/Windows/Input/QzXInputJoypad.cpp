/*
 * Registers a pad for each XInput user that answers and turns its state into two forms: the full
 * state, scaled and with the dead zone applied, and the XInput state with the raw values.
 * XInputJoypad::Read makes both from one reading, so they belong to the same moment. Vibration
 * goes the other way: SendVibration works out the power of both motors and sends them in a single
 * call. The functions of XInput come from inputDevices.xinput, and GetState must be there before a
 * pad is looked for.
 */
#include <utility>

#include "QzInputDevices.h"
#include "QzLog.h"
#include "QzWindow.h"

// Pads that XInput serves.
namespace qz {

namespace {

// In the order of the buttons of the full state.
constexpr win::WORD buttonMasks[] = {
    win::XINPUT_GAMEPAD_A,
    win::XINPUT_GAMEPAD_B,
    win::XINPUT_GAMEPAD_X,
    win::XINPUT_GAMEPAD_Y,
    win::XINPUT_GAMEPAD_LEFT_SHOULDER,
    win::XINPUT_GAMEPAD_RIGHT_SHOULDER,
    win::XINPUT_GAMEPAD_BACK,
    win::XINPUT_GAMEPAD_START,
    win::XINPUT_GAMEPAD_LEFT_THUMB,
    win::XINPUT_GAMEPAD_RIGHT_THUMB,
};

// The way from the end of the dead zone to `stop` gives 0 to 1000.
int ScaleAxis(int value, int stop, int deadZone) {
    // With `stop` 255 and half of the whole dead zone, the threshold is 127, and 191 gives (191 -
    // 127) * 1000 / (255 - 127) = 500. With the whole dead zone the threshold equals `stop`, and
    // the division by 0 isn't reached.
    const int threshold = deadZone * stop / JoypadRecord::wholeDeadZone;
    const int sign = value < 0 ? -1 : 1, distance = value * sign;
    // The lower end of a thumb stick, -32768, is one beyond `stop`.
    if (distance > stop) return sign * joypadAxisLimit;
    return distance > threshold ? sign * (distance - threshold) * joypadAxisLimit / (stop - threshold) : 0;
}

// The upper end needs its own case: with the whole dead zone ScaleAxis would give 0 for 32767,
// though it gives the full value for -32768.
int ThumbAxis(int value, int deadZone) {
    return value == INT16_MAX ? joypadAxisLimit : ScaleAxis(value, INT16_MAX, deadZone);
}

int HatAngle(win::WORD buttons) {
    // By the bits up 1, down 2, left 4 and right 8.
    constexpr int angles[] = {-1,   0,    18000, 0,    27000, 31500, 22500, 22500,
                              9000, 4500, 13500, 4500, 9000,  4500,  13500, 4500};
    // The remainder by 16 keeps the four bits of the directional pad. Up and right are 1 + 8 = 9,
    // which gives 4500, in hundredths of a degree clockwise from up. Nothing pressed gives -1.
    return angles[buttons % std::size(angles)];
}

JoypadFullState ToFullState(const win::XINPUT_STATE& pad, int deadZone) {
    // XInput counts up as positive, while Y and Ry of the full state grow downward. Both triggers
    // share Z, so pulling them equally far cancels out.
    JoypadFullState state{
        .X = ThumbAxis(pad.sThumbLX, deadZone),
        .Y = -ThumbAxis(pad.sThumbLY, deadZone),
        .Z = ScaleAxis(pad.bLeftTrigger, UINT8_MAX, deadZone) - ScaleAxis(pad.bRightTrigger, UINT8_MAX, deadZone),
        .Rx = ThumbAxis(pad.sThumbRX, deadZone),
        .Ry = -ThumbAxis(pad.sThumbRY, deadZone)};
    for (size_t i = 0; i < std::size(buttonMasks); ++i)
        state.Buttons[i] = pad.wButtons & buttonMasks[i] ? pressedBit : 0;
    state.POV[0] = HatAngle(pad.wButtons);
    return state;
}

JoypadXInputState ToXInputState(const win::XINPUT_STATE& pad) {
    // Takes each bit of wButtons at its own place, so the numbering differs from that of
    // buttonMasks.
    JoypadXInputState state{{},           pad.bLeftTrigger, pad.bRightTrigger, pad.sThumbLX,
                            pad.sThumbLY, pad.sThumbRX,     pad.sThumbRY};
    for (size_t bit = 0; bit < state.Buttons.size(); ++bit) state.Buttons[bit] = pad.wButtons >> bit & 1;
    return state;
}

class XInputJoypad : public JoypadRecord {
public:
    explicit XInputJoypad(win::DWORD user) : user_(user) {
        // Makes the XInput state exist even before the first read.
        buttonCount = static_cast<int>(xinputState.emplace().Buttons.size());
        instanceName = productName = u"Controller (XBOX 360 For Windows)";
    }

    // A pad that doesn't answer is at rest.
    int Read(int now) override {
        // A second read in the same millisecond keeps the states that the first one made.
        if (std::exchange(lastReadTime, now) == now) return 0;
        win::XINPUT_STATE pad;
        if (inputDevices.xinput.GetState(user_, &pad) != 0) pad = {};
        state = ToFullState(pad, deadZone);
        xinputState = ToXInputState(pad);
        return 0;
    }

    void ApplyDeadZone() override {}  // every read looks at it
    void Reacquire() override {}
    bool HasMotor(int) const override { return true; }

    // The first motor's time of sending serves both.
    void SendVibration(int now) override {
        // While the window is inactive the motors get power 0, unless the program is set to run in
        // the background.
        const bool inBackground = GetRunInBackgroundFlag(), mayRun = inBackground || IsWindowActive();
        bool changed = motors[0].IsDueAgain(now);
        for (JoypadMotor& motor : motors) {
            const int power = mayRun ? motor.CurrentPower() : 0;
            // The exchange must happen for both motors, so `changed` may not cut it short.
            changed |= std::exchange(motor.sentPower, power) != power;
            motor.sentPlaying = mayRun && motor.playing;
        }
        // Unchanged speeds aren't sent again until the first motor is due, but when running in the
        // background they are sent at each call.
        if (!inputDevices.xinput.SetState || !(changed || inBackground)) return;
        win::XINPUT_VIBRATION speeds{SpeedOf(motors[0]), SpeedOf(motors[1])};
        inputDevices.xinput.SetState(user_, &speeds);
        motors[0].lastSendTime = now;
    }

private:
    // A power from 0 to fullPower becomes 0 to 65535.
    static win::WORD SpeedOf(const JoypadMotor& motor) { return motor.sentPower * UINT16_MAX / JoypadMotor::fullPower; }

    const win::DWORD user_;
};

void LookForPad(win::DWORD user) {
    AddLogFormatUtf16(u"XInput 対応コントローラー No.%d をチェック", user);
    win::XINPUT_STATE state;
    if (inputDevices.xinput.GetState(user, &state) != 0) {
        AddLogFormatUtf16(u"XInput 対応コントローラー No.%d の接続は確認できませんでした", user);
        return;
    }
    AddLogFormatUtf16(u"XInput 対応コントローラー No.%d の接続を確認しました", user);
    // The number is the size of the list before the pad is added, so this must be logged first.
    AddLogFormatUtf16(u"XInput 対応コントローラー No.%d を入力ナンバー %d で登録します", user,
                      static_cast<int>(joypads.size()));
    AddJoypad(std::make_shared<XInputJoypad>(user));
}

}  // namespace

void SetupXInputJoypads() {
    AddLogFormatUtf16(u"XInput 対応コントローラーのチェックを開始します");
    if (inputDevices.xinput.GetState) {
        // Lives to the end of this block, so the closing message isn't indented.
        const LogIndent indent;
        for (win::DWORD user = 0; user < win::XUSER_MAX_COUNT; ++user) LookForPad(user);
    }
    AddLogFormatUtf16(u"XInput 対応コントローラーのチェック完了");
}

}  // namespace qz
