#pragma once

#include <SDL.h>

#include <array>
#include <bitset>

#include "types.h"

// Which keys and mouse buttons are down, as the desktop's events tell it.
namespace win {

// Keys are numbered by their SDL_Scancode, and the mouse buttons follow them: left, right, middle, fourth and so on.
inline constexpr int firstMouseButton = SDL_NUM_SCANCODES;
inline constexpr int mouseButtonCount = 8;
using Presses = std::bitset<firstMouseButton + mouseButtonCount>;
inline constexpr BYTE pressedByte = 0x80;

void NoteKey(SDL_Scancode place, bool down);
void NoteMouseButton(int sdlButton, bool down);
void NoteWheel(int units);
void ForgetWheelTurns();   // drops the turns that no reader took, made while the program wasn't active
void ReleaseKeys();        // when the desktop says that none is down
void ReleaseAllPresses();  // when the program loses the focus, and won't hear of their release

// Reads the keys and buttons for one consumer. Each reader sees every press at least once, even one that was released
// before it read.
class PressReader {
public:
    PressReader();
    ~PressReader();
    PressReader(const PressReader&) = delete;
    PressReader& operator=(const PressReader&) = delete;

    // What is down now, or was pressed since the last read. What was let go and pressed anew since then is up for once.
    Presses Read();
    int TakeWheel();

    // What happened since the last read.
    Presses pressed;
    int wheel = 0;
    HANDLE notification = nullptr;  // an event that is set at every change

private:
    Presses told_;  // by the last read
};

}  // namespace win
