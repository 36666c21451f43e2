#pragma once

// What commands ask of the program above them.

enum class WindowMode { Window, Borderless, FullScreen };
WindowMode GetWindowMode();
void SetWindowMode(WindowMode mode);  // with all graphics loaded anew

int GetWindowScalePercent();
void SetWindowScalePercent(int percent);

// Writes the last frame that was drawn as a PNG file in the game folder that is named after the time. A failure is
// reported.
void SaveScreenshot();
