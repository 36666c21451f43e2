#include <list>

#include "InputTest.h"
#include "QzInputDevices.h"

namespace {

using namespace qz;
using player::Pad;
using ::testing::HasSubstr;

class JoypadTest : public InputTest {
protected:
    static JoypadFullState State(int pad = 1) {
        NextFrame();
        JoypadFullState state;
        EXPECT_EQ(GetJoypadFullState(pad, &state), 0);
        return state;
    }
    static int Bits(int pad = 1) {
        NextFrame();
        return GetJoypadButtonBits(pad);
    }
    static void RestartInput() {
        StopInputSystem();
        StartInputSystem();
    }
};

TEST_F(JoypadTest, AControllerArrivesAsTheRightBits) {
    Pad pad(Pad::controller);
    EXPECT_EQ(Bits(), 0);
    EXPECT_EQ(IsJoypadXInput(1), 1);
    EXPECT_EQ(IsJoypadXInput(2), -1) << "DirectInput lists it too";
    const struct {
        int button, bits, xinputButton;
    } cases[] = {
        {SDL_CONTROLLER_BUTTON_A, 0x10, 12},
        {SDL_CONTROLLER_BUTTON_Y, 0x80, 15},
        {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, 0x100, 8},
        {SDL_CONTROLLER_BUTTON_BACK, 0x400, 5},
        {SDL_CONTROLLER_BUTTON_START, 0x800, 4},
        {SDL_CONTROLLER_BUTTON_RIGHTSTICK, 0x2000, 7},
        {SDL_CONTROLLER_BUTTON_DPAD_UP, 8, 0},
        {SDL_CONTROLLER_BUTTON_DPAD_LEFT, 2, 2},
    };
    for (const auto& c : cases) {
        pad.SetButton(c.button, true);
        EXPECT_EQ(Bits(), c.bits);
        JoypadXInputState state, expected;
        expected.Buttons[c.xinputButton] = 1;
        EXPECT_EQ(GetJoypadXInputState(1, &state), 0);
        EXPECT_EQ(state, expected) << c.bits;
        pad.SetButton(c.button, false);
    }
    pad.SetButton(SDL_CONTROLLER_BUTTON_DPAD_DOWN, true);
    pad.SetButton(SDL_CONTROLLER_BUTTON_DPAD_RIGHT, true);
    EXPECT_EQ(State().POV[0], 13500);
    EXPECT_EQ(Bits(), 5);
}

TEST_F(JoypadTest, SticksAndTriggersHaveADeadZone) {
    Pad pad(Pad::controller);
    for (const auto& [raw, value] : {std::pair{11489, 0}, {11490, 1}, {-11490, -1}, {32767, 1000}, {-32768, -1000}}) {
        pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTX, raw);
        pad.SetAxis(SDL_CONTROLLER_AXIS_RIGHTY, raw);
        EXPECT_EQ(State().X, value);
        EXPECT_EQ(State().Ry, value);
        EXPECT_EQ(Bits(), value < 0 ? 2 : value > 0 ? 4 : 0);
    }
    pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTX, 16384);
    for (const auto& [zone, value] : {std::pair{0.15, 411}, {-2.0, 500}, {1.7, 0}}) {
        SetJoypadDeadZone(1, zone);
        EXPECT_EQ(State().X, value) << zone;
    }
    SetJoypadDeadZone(1, 0.15);
    pad.SetAxis(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 32767);
    EXPECT_EQ(State().Z, 1000);
    pad.SetAxis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    EXPECT_EQ(State().Z, 0);
}

TEST_F(JoypadTest, AJoystickArrivesWithAndWithoutDirectInput) {
    for (const bool directInput : {true, false}) {
        SetUseDirectInput(directInput);
        RestartInput();
        Pad pad(Pad::joystick);
        EXPECT_EQ(State(), JoypadFullState{});
        EXPECT_EQ(IsJoypadXInput(1), 0);
        EXPECT_EQ(GetJoypadXInputState(1, nullptr), -1);
        for (const int button : {0, 23, 24}) pad.SetButton(button, true);
        pad.SetHat(SDL_HAT_RIGHTUP);
        EXPECT_EQ(Bits(), 1 << 27 | 0x10 | 0xC);
        pad.SetAxis(0, 8192);
        pad.SetAxis(1, -32768);
        EXPECT_EQ(State().X, 0);
        EXPECT_EQ(State().Y, -1000);
        SetJoypadDeadZone(1, 0);
        EXPECT_EQ(State().X, 250);
    }
}

TEST_F(JoypadTest, ATapThatWasOverBeforeTheFrameCountsInItAlone) {
    const struct {
        Pad::Kind kind;
        bool directInput, xinput;
    } ways[] = {{Pad::controller, true, true},
                {Pad::joystick, true, true},
                {Pad::joystick, false, true},
                {Pad::controller, true, false}};
    for (const auto& [kind, directInput, xinput] : ways) {
        SCOPED_TRACE(kind == Pad::controller ? "controller" : "joystick");
        if (!xinput) win::testing::HideModule("xinput1_4.dll");
        SetUseDirectInput(directInput);
        RestartInput();
        Pad pad(kind);
        NextFrame();
        const auto tap = [&](bool down) {
            pad.SetButton(1, down);
            pad.SetAxis(0, down ? INT16_MIN : 0);
            if (kind == Pad::joystick) pad.SetHat(down ? SDL_HAT_DOWN : SDL_HAT_CENTERED);
            SDL_JoystickUpdate();
        };
        const int tapped = padBit::firstButton << 1 | padBit::left | (kind == Pad::joystick ? padBit::down : 0);
        tap(true);
        tap(false);
        EXPECT_EQ(Bits(), tapped);
        WinApi().Sleep(1);
        EXPECT_EQ(GetJoypadButtonBits(1), tapped) << "later in the frame";
        EXPECT_EQ(Bits(), 0);

        tap(true);
        EXPECT_EQ(Bits(), tapped);
        tap(false);
        EXPECT_EQ(Bits(), 0) << "it was seen already";

        tap(true);
        EXPECT_EQ(Bits(), tapped);
        tap(false);
        tap(true);
        EXPECT_EQ(Bits(), padBit::left) << "let go and pressed anew, where a stick only wavers";
        EXPECT_EQ(Bits(), tapped);
        tap(false);
        EXPECT_EQ(Bits(), 0);

        player::SetFocus(false);
        NextFrame();
        tap(true);
        tap(false);
        player::SetFocus(true);
        EXPECT_EQ(Bits(), 0) << "it was meant for another program";
    }
}

TEST_F(JoypadTest, APadThatIsPulledOutLeavesNothingPressed) {
    for (const Pad::Kind kind : {Pad::controller, Pad::joystick}) {
        std::optional<Pad> pad(kind);
        pad->SetButton(0, true);
        pad->SetAxis(0, 32767);
        EXPECT_EQ(Bits(), 0x14);
        pad.reset();
        EXPECT_EQ(Bits(), 0);
        JoypadFullState state{.X = 5};
        EXPECT_EQ(GetJoypadFullState(1, &state), -1);
        EXPECT_EQ(state, JoypadFullState{});
    }
    // Also before the system has told of it.
    Pad pad(Pad::controller);
    pad.SetAxis(0, 32767);
    EXPECT_EQ(Bits(), 4);
    win::testing::FailCall("XInputGetState");
    EXPECT_EQ(Bits(), 0);
}

TEST_F(JoypadTest, XInputPadsComeFirstAndSixteenAreTheMost) {
    Pad wheel(Pad::joystick);
    wheel.SetButton(1, true);
    std::list<Pad> others;
    for (int i = 0; i < 17; ++i) others.emplace_back(Pad::controller);
    EXPECT_EQ(Bits(5), 0x20);
    for (const auto& [number, kind] : {std::pair{0, -1}, {1, 1}, {4, 1}, {5, 0}, {16, 0}, {17, -1}}) {
        EXPECT_EQ(IsJoypadXInput(number), kind) << number;
    }
    win::testing::HideModule("xinput1_4.dll");
    RestartInput();
    EXPECT_EQ(Bits(1), 0x20);
    EXPECT_EQ(IsJoypadXInput(2), 0);
}

TEST_F(JoypadTest, AJoystickIsLeftOutOnlyWhenItCantBeRead) {
    Pad pad(Pad::joystick);
    pad.SetButton(0, true);
    NextFrame();
    const struct {
        const char* function;
        int times;
        bool works;
    } cases[] = {
        {"IDirectInput8W::CreateDevice", 1, false},
        {"IDirectInputDevice8W::GetDeviceInfo", 1, false},
        {"IDirectInputDevice8W::SetDataFormat", 1, false},
        {"IDirectInputDevice8W::SetCooperativeLevel", 2, true},
        {"IDirectInputDevice8W::GetCapabilities", 1, false},
        {"CreateEventA", 1, false},
        {"IDirectInputDevice8W::SetEventNotification", 1, false},
        {"IDirectInputDevice8W::Acquire", 1, true},
        {"IDirectInputDevice8W::Acquire", 2, false},
        {"IDirectInputDevice8W::GetDeviceState", 1, true},
    };
    for (const auto& c : cases) {
        win::testing::FailCall(c.function, 1, c.times);
        EXPECT_EQ(SetupJoypads(), 0);
        WinApi().Sleep(1);
        EXPECT_EQ(GetJoypadButtonBits(1), c.works ? 0x10 : 0) << c.function;
    }
    EXPECT_THAT(Log(), HasSubstr("Device Product GUID  : 34c112ab,0000,0000,00,"));
    EXPECT_THAT(Log(), HasSubstr("DirectInputDevice8 の作成... 失敗 Error Code :0x80070002"));

    // It is shared while the window is inactive.
    player::SetFocus(false);
    pad.SetButton(1, true);
    EXPECT_EQ(Bits(), 0x30);
}

TEST_F(JoypadTest, MotorsRunForTheirTimeAndOnlyInFront) {
    for (const Pad::Kind kind : {Pad::controller, Pad::joystick}) {
        Pad pad(kind);
        NextFrame();
        joypads.at(0)->motors = {
            {{.playing = true, .power = 2000}, {.playing = true, .playTime = 100, .lastTick = GetMillisecondCount()}}};
        NextFrame(90);
        EXPECT_EQ(pad.motors, std::pair(13107, 65535));
        NextFrame(30);
        EXPECT_EQ(pad.motors, std::pair(13107, 0));

        SetRunInBackgroundFlag(false);
        Send(win::WM_ACTIVATE, win::WA_INACTIVE);
        EXPECT_EQ(pad.motors, std::pair(0, 0));
        Send(win::WM_ACTIVATE, win::WA_ACTIVE);
        StopJoypadVibration(1, 1);
        EXPECT_EQ(pad.motors, std::pair(13107, 0));
        StopJoypadVibration(1);
        EXPECT_EQ(pad.motors, std::pair(0, 0));
    }
}

struct PnpDevice : TestObject<win::IWbemClassObject> {
    win::HRESULT Get(const char16_t*, win::VARIANT* value) override {
        if (id) *value = {win::VT_BSTR, win::SysAllocString(id)};
        return win::S_OK;
    }
    const char16_t* id = nullptr;
};

struct PnpDevices : TestObject<win::IEnumWbemClassObject> {
    win::HRESULT Next(win::LONG, win::DWORD most, win::IWbemClassObject** out, win::DWORD* count) override {
        for (*count = 0; *count < most && next < all.size(); ++*count) all[next++].HandOut(out++);
        return win::S_OK;
    }
    std::array<PnpDevice, 25> all;
    size_t next = 0;
};

struct WmiServices : TestObject<win::IWbemServices> {
    win::HRESULT CreateInstanceEnum(const char16_t*, win::IEnumWbemClassObject** out) override {
        devices.next = 0;
        return devices.HandOut(out);
    }
    PnpDevices devices;
};

struct WmiLocator : TestObject<win::IWbemLocator> {
    win::HRESULT ConnectServer(const char16_t*, win::IWbemServices** out) override { return services.HandOut(out); }
    WmiServices services;
};

TEST_F(JoypadTest, WmiTellsWhichJoysticksAreXInputPads) {
    static WmiLocator locator;
    SupplyObject(win::CLSID_WbemLocator, locator);
    PnpDevices& devices = locator.services.devices;
    const Pad controller(Pad::controller), joystick(Pad::joystick);
    NextFrame();
    const std::pair<const char16_t*, size_t> cases[] = {
        {u"USB\\VID_12AB&PID_34C1&IG_00\\7", 1},
        {u"USB\\VID_12AB&PID_34C1\\7", 2},
        {u"USB\\VID_12AB&PID_34C2&IG_00", 2},
        {u"IG_00&VID_", 2},
    };
    for (const auto& [id, padCount] : cases) {
        devices.all[22].id = id;
        SetupJoypads();
        EXPECT_EQ(joypads.size(), padCount);
    }
    EXPECT_EQ(locator.holders | locator.services.holders | devices.holders, 0);
    for (const PnpDevice& device : devices.all) EXPECT_EQ(device.holders, 0);
}

}  // namespace
