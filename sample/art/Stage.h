#pragma once

// Everything is painted small, and written twice as large.
inline constexpr int artScale = 2;
inline constexpr int tileSide = 16;
inline constexpr int stageWidth = 320, stageHeight = 240;
inline constexpr int horizon = 140;  // of the harbour

struct Spot {
    int x, y;
};
