#pragma once

// Does what the function keys of this frame ask for.
void HandleFunctionKeys();

// In the middle of a frame, which is given up: F12 alone, as it is now.
void HandleResetKey();
