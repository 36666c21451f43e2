#pragma once

#include <bitset>
#include <cstdint>

// A key of the game, whichever key or pad button stands for it.
struct Button {
    bool held = false;
    bool pressed = false;   // went down in this frame
    bool repeated = false;  // went down in this frame, or repeats because it is held
};

// What the player does in this frame. Directions are the digits of a number pad (2 down, 4 left, 6 right, 8 up, the odd
// ones between them), 0 for none.
struct Game_InputState {
    int direction8 = 0;
    int direction4 = 0;
    int repeatedDirection = 0;  // direction4 when it begins, and now and then while it lasts
    Button confirm, cancel, sub;
    Button up, down, left, right;  // each by itself, whatever else is held
    bool repeatsWait = false;      // a choice begins: to it, a direction held from before is one that just went down
    bool confirmAnswered = false;  // the main event has read this press, which then starts nothing on the map

    int mouseX = 0, mouseY = 0;                  // in screen pixels
    bool leftClick = false, rightClick = false;  // the button went down in this frame, inside the screen
    int mouseButtons = 0;                        // held: 1 left, 2 right, 4 middle
    int wheel = 0;                               // notches in this frame, positive away from the player

    std::bitset<256> keysHeld, keysPressed;  // by the library's key codes
    uint32_t padHeld = 0, padPressed = 0;    // bit n is button n + 1 of the first pad

    // What the game lets the player do on the map. Commands set it; it lasts from frame to frame.
    struct Permissions {
        bool up = true, down = true, left = true, right = true, confirm = true;
    } allowed;
};
inline Game_InputState inputState;
