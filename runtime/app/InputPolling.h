#pragma once

// Reads keyboard, mouse and the first pad into `inputState`, with the game's key configuration. Once a frame.
void PollInput();

// Forgets this frame's presses and clicks, so that the key that closed an error box does nothing else. Keys stay held.
void SwallowPresses();
