#pragma once

// The measures of the game's screen and time. The start sets them from the game's settings.
struct ScreenMetrics {
    int width = 640, height = 480;  // in screen pixels
    int scale = 1;                  // screen pixels to a game pixel: 2 for a game of 320 x 240, which is shown doubled
    int tileSize = 32;              // in game pixels: 16, 32, 40 or 48
    int frameUnit = 1;              // sixtieths of a second to a frame, at least 1: the step of every frame counter
};
inline ScreenMetrics screenMetrics;

inline int ScreenWidth() { return screenMetrics.width; }
inline int ScreenHeight() { return screenMetrics.height; }
inline int ScreenScale() { return screenMetrics.scale; }
inline int TileSize() { return screenMetrics.tileSize; }
inline int FrameUnit() { return screenMetrics.frameUnit; }

// The screen in game pixels.
inline int GameWidth() { return screenMetrics.width / screenMetrics.scale; }
inline int GameHeight() { return screenMetrics.height / screenMetrics.scale; }
