#pragma once

// Does what the function keys of this frame ask for.
void HandleFunctionKeys();
