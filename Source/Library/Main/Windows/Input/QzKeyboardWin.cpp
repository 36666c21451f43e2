#include "QzASyncLoad.h"
#include "QzInputDevices.h"
#include "QzSystemInfo.h"
#include "QzWindowSystem.h"

// Reading the keyboard and the mouse: from their DirectInput devices, or else from the system's key state.
namespace qz {

namespace {

constexpr int wheelNotch = 120;

int lastKeyboardRead = -1;
int deviceWheel = 0;  // how far the wheel of the DirectInput mouse has turned

struct KeyRow {
    uint8_t virtualKey, keyCode;
};
// Punctuation is that of the Japanese layout. Enter counts as both Enter keys.
constexpr KeyRow virtualKeyToKeyCodeTable[] = {
    {0x41, 0x1E}, {0x42, 0x30}, {0x43, 0x2E}, {0x44, 0x20}, {0x45, 0x12}, {0x46, 0x21}, {0x47, 0x22}, {0x48, 0x23},
    {0x49, 0x17}, {0x4A, 0x24}, {0x4B, 0x25}, {0x4C, 0x26}, {0x4D, 0x32}, {0x4E, 0x31}, {0x4F, 0x18}, {0x50, 0x19},
    {0x51, 0x10}, {0x52, 0x13}, {0x53, 0x1F}, {0x54, 0x14}, {0x55, 0x16}, {0x56, 0x2F}, {0x57, 0x11}, {0x58, 0x2D},
    {0x59, 0x15}, {0x5A, 0x2C}, {0x30, 0x0B}, {0x31, 0x02}, {0x32, 0x03}, {0x33, 0x04}, {0x34, 0x05}, {0x35, 0x06},
    {0x36, 0x07}, {0x37, 0x08}, {0x38, 0x09}, {0x39, 0x0A}, {0x25, 0xCB}, {0x26, 0xC8}, {0x27, 0xCD}, {0x28, 0xD0},
    {0xBB, 0x27}, {0xBA, 0x92}, {0xDB, 0x1A}, {0xDD, 0x1B}, {0xC0, 0x91}, {0xE2, 0x2B}, {0xBC, 0x33}, {0xDE, 0x90},
    {0xDF, 0x29}, {0xBD, 0x0C}, {0xDC, 0x7D}, {0xBE, 0x34}, {0xBF, 0x35}, {0x2E, 0xD3}, {0x1B, 0x01}, {0x20, 0x39},
    {0x08, 0x0E}, {0x09, 0x0F}, {0x0D, 0x1C}, {0x90, 0x45}, {0x60, 0x52}, {0x61, 0x4F}, {0x62, 0x50}, {0x63, 0x51},
    {0x64, 0x4B}, {0x65, 0x4C}, {0x66, 0x4D}, {0x67, 0x47}, {0x68, 0x48}, {0x69, 0x49}, {0x6A, 0x37}, {0x6B, 0x4E},
    {0x6D, 0x4A}, {0x6E, 0x53}, {0x6F, 0xB5}, {0x0D, 0x9C}, {0xA0, 0x2A}, {0xA1, 0x36}, {0xA2, 0x1D}, {0xA3, 0x9D},
    {0x21, 0xC9}, {0x22, 0xD1}, {0x23, 0xCF}, {0x24, 0xC7}, {0x2D, 0xD2}, {0xA4, 0x38}, {0xA5, 0xB8}, {0x91, 0x46},
    {0x5D, 0xDD}, {0x14, 0x3A}, {0x2C, 0xB7}, {0x13, 0xC5}, {0x5B, 0xDB}, {0x5C, 0xDC}, {0xF4, 0x94}, {0x1C, 0x79},
    {0x1D, 0x7B}, {0xF2, 0x70}, {0x70, 0x3B}, {0x71, 0x3C}, {0x72, 0x3D}, {0x73, 0x3E}, {0x74, 0x3F}, {0x75, 0x40},
    {0x76, 0x41}, {0x77, 0x42}, {0x78, 0x43}, {0x79, 0x44}, {0x7A, 0x57}, {0x7B, 0x58},
};

using KeyBytes = std::array<uint8_t, keyCodeCount>;

bool Serves(const InputDevice& device) {
    return device && (inputSettings.useDirectInput || GetOsVersionCode() < osVersion::vista);
}

PressStates::Set PressedAmong(std::span<const uint8_t> bytes) {
    PressStates::Set down;
    for (size_t i = 0; i < bytes.size(); ++i) down[i] = bytes[i] & pressedBit;
    return down;
}

KeyBytes ReadVirtualKeys() {
    KeyBytes keys{};
    WinApi().GetKeyboardState(keys.data());
    return keys;
}

void StoreButtonsAmong(const KeyBytes& keys) {
    const uint8_t buttons[] = {keys[win::VK_LBUTTON], keys[win::VK_RBUTTON], keys[win::VK_MBUTTON],
                               keys[win::VK_XBUTTON1], keys[win::VK_XBUTTON2]};
    StoreMouseButtonsDown(PressedAmong(std::span(buttons).first(GetOsVersionCode() >= osVersion::vista ? 5 : 3)));
}

int ReadKeyboardDevice(bool pump, int now) {
    InputDevice& keyboard = inputDevices.keyboard;
    if (now == lastKeyboardRead && !keyboard.HasChanged()) return 0;
    KeyBytes keys;
    if ((pump && PumpWindowMessagesUnlocked() != 0) || !keyboard || !keyboard.Read(keys)) return 0;
    lastKeyboardRead = now;
    keyboard.ForgetChange();
    // Some keyboards don't tell DirectInput of the right Shift key.
    keys[key::rightShift] = ReadVirtualKeys()[win::VK_RSHIFT];
    StoreKeysDown(PressedAmong(keys));
    return 1;
}

int ReadSystemKeyState(bool pump, int now) {
    if (!IsMainThread() || now == lastKeyboardRead) return 0;
    lastKeyboardRead = now;
    if (pump && PumpWindowMessagesUnlocked() != 0) return 0;
    const KeyBytes virtualKeys = ReadVirtualKeys();
    KeyBytes keys{};
    for (const KeyRow& row : virtualKeyToKeyCodeTable) keys[row.keyCode] = virtualKeys[row.virtualKey];
    StoreKeysDown(PressedAmong(keys));
    if (!Serves(inputDevices.mouse)) StoreButtonsAmong(virtualKeys);
    return 1;
}

void ReadMouseDevice() {
    win::DIMOUSESTATE2 mouse;
    if (!inputDevices.mouse.Read(mouse)) mouse = {};
    StoreMouseButtonsDown(PressedAmong(mouse.rgbButtons));
    deviceWheel = static_cast<int>(int64_t{deviceWheel} + mouse.lZ);
}

}  // namespace

void MakeKeyboardReadDue() { lastKeyboardRead = -1; }
void DropDeviceWheelTurns() { deviceWheel = 0; }

int ReadKeyboardState(bool pump) {
    const int now = GetMillisecondCount();
    return Serves(inputDevices.keyboard) ? ReadKeyboardDevice(pump, now) : ReadSystemKeyState(pump, now);
}

int ReadMouseButtons() {
    if (Serves(inputDevices.mouse) && (inputSettings.mouseInBackground || IsWindowActive())) {
        ReadMouseDevice();
    } else {
        RefreshKeyStatesOnce(true);
        const bool cameWithKeys = IsInputRunning() && !Serves(inputDevices.keyboard) && !Serves(inputDevices.mouse);
        if (!cameWithKeys) StoreButtonsAmong(ReadVirtualKeys());
    }
    return static_cast<int>(keysAndButtons.mouseButtons.Now().to_ulong());
}

int ReadMouseWheel(bool consume) {
    const bool fromDevice = Serves(inputDevices.mouse);
    if (fromDevice) ReadMouseButtons();
    const int steps = (fromDevice ? deviceWheel : GetWindowMouseWheel().vertical) / wheelNotch;
    if (consume && fromDevice) deviceWheel -= steps * wheelNotch;
    if (consume && !fromDevice) ConsumeWindowMouseWheel(steps * wheelNotch);
    return steps;
}

int GetMousePosition(int* x, int* y) {
    POINT position;
    WinApi().GetCursorPos(&position);
    position = ScreenToDrawCoordinates(position);
    if (x) *x = position.x;
    if (y) *y = position.y;
    return 0;
}

int SetMousePosition(int x, int y) {
    const POINT position = DrawToScreenCoordinates({x, y});
    WinApi().SetCursorPos(position.x, position.y);
    return 0;
}

}  // namespace qz
