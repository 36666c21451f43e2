#pragma once

// Keeping the mouse cursor inside the window.

// Confines the cursor while the game runs in a window and the lock is both allowed and on; else frees it.
void ClipCursorToWindow();
// Switches the lock on or off, and applies that at once.
void SetCursorLock(bool locked);
