#pragma once

#include <cstdint>
#include <string>

// The screen as a text sees it: pen positions count from the text's origin, before its scale and its angle.
struct TextCanvas {
    // What characters are drawn with. The colours are packed.
    struct Ink {
        int font = -1;
        uint32_t color = 0, edgeColor = 0, shadowColor = 0;
        int shadowOffset = 0;  // in pixels of the screen; 0: no shadow
    };
    struct Point {
        int64_t x = 0, y = 0;
    };

    double originX = 0, originY = 0;
    double angle = 0, scaleX = 1, scaleY = 1;
    double lineShift = 0;  // pixels of the screen by which the line's alignment moves it

    // Whether something of this size in game pixels, drawn there, may reach the screen.
    bool MayShow(Point at, int width, int height) const;

    // False when the library refuses.
    bool DrawString(Point at, const std::string& text, const Ink& ink) const;

    // Stretched between the corners; at an angle it is placed by the first and magnified by `zoom`.
    void DrawGraph(Point topLeft, Point bottomRight, double zoom, int graph) const;

private:
    struct ScreenPoint {
        double x = 0, y = 0;
    };
    ScreenPoint OnScreen(Point at) const;
    int Stamp(ScreenPoint at, const char* text, int font, uint32_t color, uint32_t edgeColor) const;
};
