#pragma once

// Reads keyboard, mouse and the first pad into `inputState`, with the game's key configuration. Once a frame.
void PollInput();

// What went down in this frame is used up: it stays held, and counts as pressed for nobody else.
void SwallowPresses();
