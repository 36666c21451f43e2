#pragma once

#include <array>
#include <cstdint>
#include <span>

// Keyboard, mouse, touch and game pads, for the thread that started the library.
//
// A query of keys or pads waits while the window is inactive. When input is not running, the query starts it and gives
// 0 without reading anything, or -1 when the start fails.
namespace qz {

// Call it before the library starts. With true, keyboard and mouse are read through DirectInput; with false,
// DirectInput isn't used at all. Gives 0.
int SetUseDirectInput(bool use);

// A key code, 0 to 255, names a key by its place on the keyboard, whatever is printed on it.
inline constexpr int keyCodeCount = 256;
namespace key {
// clang-format off
enum : int {
    escape = 0x01, digit1, digit2, digit3, digit4, digit5, digit6, digit7, digit8, digit9, digit0,
    minus, equals, backspace, tab,
    q = 0x10, w, e, r, t, y, u, i, o, p, leftBracket, rightBracket, enter, leftControl,
    a = 0x1E, s, d, f, g, h, j, k, l, semicolon, apostrophe, grave, leftShift, backslash,
    z = 0x2C, x, c, v, b, n, m, comma, period, slash, rightShift, multiply, leftAlt, space, capsLock,
    f1 = 0x3B, f2, f3, f4, f5, f6, f7, f8, f9, f10, numLock, scrollLock,
    numpad7 = 0x47, numpad8, numpad9, subtract, numpad4, numpad5, numpad6, add, numpad1, numpad2, numpad3, numpad0,
    decimal, f11 = 0x57, f12,
    numpadEnter = 0x9C, rightControl, divide = 0xB5, printScreen = 0xB7, rightAlt, pause = 0xC5,
    home = 0xC7, up, pageUp, left = 0xCB, right = 0xCD, end = 0xCF, down, pageDown, insert, del,
    leftWindows = 0xDB, rightWindows, menu,
    // Only Japanese keyboards have these.
    kana = 0x70, convert = 0x79, noConvert = 0x7B, yen = 0x7D, circumflex = 0x90, at, colon, kanji = 0x94,
};
// clang-format on
}  // namespace key

// A key or mouse button that was pressed and let go between two frames counts as down for one frame.
int IsKeyDown(int keyCode);                                    // 1 or 0
int GetAllKeyStates(std::span<uint8_t, keyCodeCount> states);  // 0; writes 1 or 0 for each key code

namespace mouseButton {
enum : int { left = 1, right = 2, middle = 4, fourth = 8, fifth = 16 };
}

// Positions are pixels of the library's screen, however the window scales it; they may lie outside of it.
int GetMousePosition(int* x, int* y);  // 0
int SetMousePosition(int x, int y);    // 0
int GetMouseButtons();                 // the bits of mouseButton
int GetMouseWheelSteps(bool consume);  // whole notches since they were last consumed; away from the player is positive

int GetTouchPointCount();
// 0, or -1 when there is no such point. Any of the pointers may be null.
int GetTouchPoint(int index, int* x, int* y, int* id = nullptr, int* device = nullptr, int* reserved = nullptr);

// An input type is a pad's number, 1 to 16. Numbers may change when a pad is plugged in or pulled out.
inline constexpr int maximumJoypads = 16;
inline constexpr int inputWithKeyboard = 0x1000;  // added to the number, or alone: keys count as buttons too

namespace padBit {
enum : int { down = 1, left = 2, right = 4, up = 8, firstButton = 0x10 };  // 24 buttons, one bit each
}

struct JoypadFullState {
    static constexpr int centered = -1;

    int32_t X = 0, Y = 0, Z = 0, Rx = 0, Ry = 0, Rz = 0;  // -1000 to 1000 outside the dead zone; Y grows downward
    std::array<int32_t, 2> Slider{};
    std::array<int32_t, 4> POV{centered, centered, centered, centered};  // hundredths of a degree, clockwise from up
    std::array<uint8_t, 32> Buttons{};                                   // 0x80 while pressed
    bool operator==(const JoypadFullState&) const = default;
};

struct JoypadXInputState {
    // 1 or 0. 0-3 up, down, left, right; 4 START, 5 BACK; 6-7 thumbs; 8-9 shoulders; 12-15 A, B, X, Y.
    std::array<uint8_t, 16> Buttons{};
    uint8_t LeftTrigger = 0, RightTrigger = 0;
    int16_t ThumbLX = 0, ThumbLY = 0, ThumbRX = 0, ThumbRY = 0;  // as the pad gives them; Y grows upward
    bool operator==(const JoypadXInputState&) const = default;
};

int GetJoypadButtonBits(int inputType);                             // the bits of padBit; none for a missing pad
int GetJoypadFullState(int inputType, JoypadFullState* state);      // 0; for a missing pad -1 and a state at rest
int GetJoypadXInputState(int inputType, JoypadXInputState* state);  // the same, and -1 for other than XInput pads
int IsJoypadXInput(int inputType);                                  // 1 or 0; -1 for a missing pad
int SetJoypadDeadZone(int inputType, double zone);                  // 0; the zone is 0 to 1, and 0.35 for a new pad
int StopJoypadVibration(int inputType, int motor = -1);             // 0; motor 0 or 1, or negative for both

}  // namespace qz
