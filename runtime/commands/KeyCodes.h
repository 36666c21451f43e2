#pragma once

#include <bit>
#include <string>

// The numbers by which scripts name keys and buttons.
inline constexpr int firstMouseCode = 20, mouseCodes = 3;  // left, right, middle
inline constexpr int firstKeyboardCode = 100, keyboardCodes = 256;
inline constexpr int firstPadCode = 301, padCodes = 15;

// The names that a player would use; empty for a code without a name.
std::string KeyboardKeyName(int code);
std::string PadButtonName(int code);

// The key configuration keeps a pad button as its bit among the library's, where the four directions come first.
inline constexpr int firstPadBit = 4;
constexpr int PadMaskOf(int code) { return 1 << (code - firstPadCode + firstPadBit); }
constexpr int PadCodeOf(int mask) { return std::countr_zero(static_cast<unsigned>(mask)) - firstPadBit + firstPadCode; }
