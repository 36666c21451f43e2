/*
 * Turns what DirectInput devices or the system report into the stored sets of pressed keys and
 * buttons. ReadKeyboardState chooses between ReadKeyboardDevice and ReadSystemKeyState, which
 * share lastKeyboardRead so that one millisecond isn't read twice without cause. ReadMouseButtons
 * makes a like choice for the mouse, and ReadMouseWheel calls it first when the device serves,
 * because reading the buttons is also what adds to deviceWheel. Both choices rest on Serves, so
 * the keyboard and the mouse may come from different sources.
 */
#include "QzASyncLoad.h"
#include "QzInputDevices.h"
#include "QzSystemInfo.h"
#include "QzWindowSystem.h"

// Reading the keyboard and the mouse: from their DirectInput devices, or else from the system's key state.
namespace qz {

namespace {

constexpr int wheelNotch = 120;

int lastKeyboardRead = -1;
// In the device's own units, not in notches. What ReadMouseWheel doesn't consume stays here for
// its next call.
int deviceWheel = 0;  // how far the wheel of the DirectInput mouse has turned

struct KeyRow {
    uint8_t virtualKey, keyCode;
};
// Punctuation is that of the Japanese layout. Enter counts as both Enter keys.
// clang-format off
constexpr KeyRow virtualKeyToKeyCodeTable[] = {
    {'A', key::a}, {'B', key::b}, {'C', key::c}, {'D', key::d}, {'E', key::e}, {'F', key::f}, {'G', key::g},
    {'H', key::h}, {'I', key::i}, {'J', key::j}, {'K', key::k}, {'L', key::l}, {'M', key::m}, {'N', key::n},
    {'O', key::o}, {'P', key::p}, {'Q', key::q}, {'R', key::r}, {'S', key::s}, {'T', key::t}, {'U', key::u},
    {'V', key::v}, {'W', key::w}, {'X', key::x}, {'Y', key::y}, {'Z', key::z},

    {'0', key::digit0}, {'1', key::digit1}, {'2', key::digit2}, {'3', key::digit3}, {'4', key::digit4},
    {'5', key::digit5}, {'6', key::digit6}, {'7', key::digit7}, {'8', key::digit8}, {'9', key::digit9},

    {win::VK_LEFT, key::left},            {win::VK_UP, key::up},                 {win::VK_RIGHT, key::right},
    {win::VK_DOWN, key::down},            {win::VK_OEM_PLUS, key::semicolon},    {win::VK_OEM_1, key::colon},
    {win::VK_OEM_4, key::leftBracket},    {win::VK_OEM_6, key::rightBracket},    {win::VK_OEM_3, key::at},
    {win::VK_OEM_102, key::backslash},    {win::VK_OEM_COMMA, key::comma},       {win::VK_OEM_7, key::circumflex},
    {win::VK_OEM_8, key::grave},          {win::VK_OEM_MINUS, key::minus},       {win::VK_OEM_5, key::yen},
    {win::VK_OEM_PERIOD, key::period},    {win::VK_OEM_2, key::slash},           {win::VK_DELETE, key::del},
    {win::VK_ESCAPE, key::escape},        {win::VK_SPACE, key::space},           {win::VK_BACK, key::backspace},
    {win::VK_TAB, key::tab},              {win::VK_RETURN, key::enter},          {win::VK_NUMLOCK, key::numLock},
    {win::VK_NUMPAD0, key::numpad0},      {win::VK_NUMPAD1, key::numpad1},       {win::VK_NUMPAD2, key::numpad2},
    {win::VK_NUMPAD3, key::numpad3},      {win::VK_NUMPAD4, key::numpad4},       {win::VK_NUMPAD5, key::numpad5},
    {win::VK_NUMPAD6, key::numpad6},      {win::VK_NUMPAD7, key::numpad7},       {win::VK_NUMPAD8, key::numpad8},
    {win::VK_NUMPAD9, key::numpad9},      {win::VK_MULTIPLY, key::multiply},     {win::VK_ADD, key::add},
    {win::VK_SUBTRACT, key::subtract},    {win::VK_DECIMAL, key::decimal},       {win::VK_DIVIDE, key::divide},
    {win::VK_RETURN, key::numpadEnter},   {win::VK_LSHIFT, key::leftShift},      {win::VK_RSHIFT, key::rightShift},
    {win::VK_LCONTROL, key::leftControl}, {win::VK_RCONTROL, key::rightControl}, {win::VK_PRIOR, key::pageUp},
    {win::VK_NEXT, key::pageDown},        {win::VK_END, key::end},               {win::VK_HOME, key::home},
    {win::VK_INSERT, key::insert},        {win::VK_LMENU, key::leftAlt},         {win::VK_RMENU, key::rightAlt},
    {win::VK_SCROLL, key::scrollLock},    {win::VK_APPS, key::menu},             {win::VK_CAPITAL, key::capsLock},
    {win::VK_SNAPSHOT, key::printScreen}, {win::VK_PAUSE, key::pause},           {win::VK_LWIN, key::leftWindows},
    {win::VK_RWIN, key::rightWindows},    {win::VK_OEM_ENLW, key::kanji},        {win::VK_CONVERT, key::convert},
    {win::VK_NONCONVERT, key::noConvert}, {win::VK_OEM_COPY, key::kana},         {win::VK_F1, key::f1},
    {win::VK_F2, key::f2},                {win::VK_F3, key::f3},                 {win::VK_F4, key::f4},
    {win::VK_F5, key::f5},                {win::VK_F6, key::f6},                 {win::VK_F7, key::f7},
    {win::VK_F8, key::f8},                {win::VK_F9, key::f9},                 {win::VK_F10, key::f10},
    {win::VK_F11, key::f11},              {win::VK_F12, key::f12},
};
// clang-format on

using KeyBytes = std::array<uint8_t, keyCodeCount>;

// From Vista on, an open device serves only if the setting asks for DirectInput; before Vista it
// serves whatever the setting says.
bool Serves(const InputDevice& device) {
    return device && (inputSettings.useDirectInput || GetOsVersionCode() < osVersion::vista);
}

// Masks each byte, because GetKeyboardState also tells in the low bit whether a key such as Caps
// Lock is toggled on. The set needs a place for each byte.
PressStates::Set PressedAmong(std::span<const uint8_t> bytes) {
    PressStates::Set down;
    for (size_t i = 0; i < bytes.size(); ++i) down[i] = bytes[i] & pressedBit;
    return down;
}

// GetKeyboardState writes 256 bytes, so KeyBytes can't be smaller than that.
KeyBytes ReadVirtualKeys() {
    KeyBytes keys{};
    WinApi().GetKeyboardState(keys.data());
    return keys;
}

// The order decides the bits that ReadMouseButtons returns: left 1, right 2, middle 4, then 8 and
// 16. Left and middle together give 1 + 4 = 5. The device's rgbButtons have the same order.
void StoreButtonsAmong(const KeyBytes& keys) {
    const uint8_t buttons[] = {keys[win::VK_LBUTTON], keys[win::VK_RBUTTON], keys[win::VK_MBUTTON],
                               keys[win::VK_XBUTTON1], keys[win::VK_XBUTTON2]};
    StoreMouseButtonsDown(PressedAmong(std::span(buttons).first(GetOsVersionCode() >= osVersion::vista ? 5 : 3)));
}

int ReadKeyboardDevice(bool pump, int now) {
    InputDevice& keyboard = inputDevices.keyboard;
    if (now == lastKeyboardRead && !keyboard.HasChanged()) return 0;
    KeyBytes keys;
    // A return here leaves lastKeyboardRead alone, so another call in the same millisecond tries
    // again.
    if ((pump && PumpWindowMessagesUnlocked() != 0) || !keyboard || !keyboard.Read(keys)) return 0;
    lastKeyboardRead = now;
    keyboard.ForgetChange();
    // Some keyboards don't tell DirectInput of the right Shift key.
    keys[key::rightShift] = ReadVirtualKeys()[win::VK_RSHIFT];
    StoreKeysDown(PressedAmong(keys));
    return 1;
}

int ReadSystemKeyState(bool pump, int now) {
    // GetKeyboardState tells the key state of the calling thread, which follows the messages that
    // this thread has taken. Another thread wouldn't see the window's keys.
    if (!IsMainThread() || now == lastKeyboardRead) return 0;
    // Noted before pumping, unlike in ReadKeyboardDevice: if the pump stops the read, this
    // millisecond still counts as read.
    lastKeyboardRead = now;
    if (pump && PumpWindowMessagesUnlocked() != 0) return 0;
    const KeyBytes virtualKeys = ReadVirtualKeys();
    KeyBytes keys{};
    // Key codes without a row stay 0 and so count as released.
    for (const KeyRow& row : virtualKeyToKeyCodeTable) keys[row.keyCode] = virtualKeys[row.virtualKey];
    StoreKeysDown(PressedAmong(keys));
    // The buttons come from the same snapshot as the keys. ReadMouseButtons counts on this and
    // doesn't fetch them again.
    if (!Serves(inputDevices.mouse)) StoreButtonsAmong(virtualKeys);
    return 1;
}

void ReadMouseDevice() {
    win::DIMOUSESTATE2 mouse;
    // A failed read counts as all buttons up and no turn, so a lost device can't leave a button
    // held.
    if (!inputDevices.mouse.Read(mouse)) mouse = {};
    StoreMouseButtonsDown(PressedAmong(mouse.rgbButtons));
    // lZ is taken as the turn since the last read, so it is added up. The sum is made in 64 bits
    // because an int sum could overflow, which is undefined.
    deviceWheel = static_cast<int>(int64_t{deviceWheel} + mouse.lZ);
}

}  // namespace

void MakeKeyboardReadDue() { lastKeyboardRead = -1; }
// Also drops the part of a notch that ReadMouseWheel had left over.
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
        // ReadSystemKeyState stores the buttons only when the mouse device doesn't serve, and it
        // runs only when the keyboard device doesn't either. Otherwise, as with a mouse device
        // that isn't read because the window is inactive, they must be fetched here.
        const bool cameWithKeys = IsInputRunning() && !Serves(inputDevices.keyboard) && !Serves(inputDevices.mouse);
        if (!cameWithKeys) StoreButtonsAmong(ReadVirtualKeys());
    }
    return static_cast<int>(keysAndButtons.mouseButtons.Now().to_ulong());
}

// The division cuts toward zero and only whole notches are consumed: a total of 300 gives 2 steps
// and leaves 60, -300 gives -2 and leaves -60. Without `consume` the total stays, and the next
// call counts the same turns again.
int ReadMouseWheel(bool consume) {
    const bool fromDevice = Serves(inputDevices.mouse);
    if (fromDevice) ReadMouseButtons();
    const int steps = (fromDevice ? deviceWheel : GetWindowMouseWheel().vertical) / wheelNotch;
    if (consume && fromDevice) deviceWheel -= steps * wheelNotch;
    if (consume && !fromDevice) ConsumeWindowMouseWheel(steps * wheelNotch);
    return steps;
}

// The result is in drawing coordinates, not those of the screen. Either pointer may be null when
// that value isn't wanted.
int GetMousePosition(int* x, int* y) {
    POINT position;
    WinApi().GetCursorPos(&position);
    position = ScreenToDrawCoordinates(position);
    if (x) *x = position.x;
    if (y) *y = position.y;
    return 0;
}

// Takes the coordinates that GetMousePosition gives.
int SetMousePosition(int x, int y) {
    const POINT position = DrawToScreenCoordinates({x, y});
    WinApi().SetCursorPos(position.x, position.y);
    return 0;
}

}  // namespace qz
