#pragma once

// One frame of the game: everything moves on by the frame unit, with `inputState` as it stands.
void UpdateGameFrame();

// Draws the game onto the back screen. False when the screen is to stay as it is, which it does before a transition.
bool DrawGameFrame();
