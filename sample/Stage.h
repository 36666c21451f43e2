#pragma once

// The picture is small, and shown twice as large.
inline constexpr int stageWidth = 320, stageHeight = 240;
inline constexpr int horizon = 140;

struct Place {
    int x, y;
};
