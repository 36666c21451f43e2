#pragma once

// The modes that displays offer, and the smallest screen.
namespace qz {

struct DisplayMode {
    int width = -1, height = -1, colorBits = -1, refreshRate = -1;
    bool operator==(const DisplayMode&) const = default;
};

// The number of a display's distinct modes of 16 bits and more. -1 for a display that isn't there.
int GetDisplayModeCount(int display);
DisplayMode GetDisplayModeEntry(int index, int display);  // all -1 for a mode or a display that isn't there

// Makes the screen 320 x 240, whatever size is asked for, and shows it twice as large. 0, or -1 after the start.
int EnableLowResolutionEmulation(bool enable);

}  // namespace qz
