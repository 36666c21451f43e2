#pragma once

// False once the program is to end or to return to the title.
bool GameGoesOn();

// One frame of the game: everything moves on by the frame unit, with `inputState` as it stands.
void UpdateGameFrame();
// The part of a frame that needs no screen: the scripts run, the characters move, and a transfer is carried out.
void UpdateEventsAndMap();

// Draws the game onto the back screen. False when the screen is to stay as it is, which it does before a transition.
bool DrawGameFrame();
// For a frame that isn't drawn since the program is late or the player wants fewer: texts take the same course.
void SkipGameFrame();
