#pragma once

// Does what the function keys of this frame ask for.
void HandleFunctionKeys();

// Returns to the title if F12 is down right now. For the middle of a long frame, which is then given up.
void HandleResetKey();
