/*
 * Builds small paintings out of ink characters, from text or by drawing shapes, and supplies the
 * fixed noise and the dither pattern for shading. A painting keeps its rows one after the other in
 * inks_, and the drawing methods change it through Put.
 */
#include "Canvas.h"

#include <algorithm>
#include <vector>

Canvas::Canvas(std::string_view rows) : Canvas(0, 0) {
    std::vector<std::string_view> lines;
    // Starts at 1 to skip the line break with which a raw string opens; each step passes a line
    // and its own break.
    for (size_t start = 1; start < rows.size(); start += lines.back().size() + 1) {
        lines.push_back(rows.substr(start, rows.find('\n', start) - start));
        width_ = std::max(width_, static_cast<int>(lines.back().size()));
    }
    height_ = static_cast<int>(lines.size());
    // Short rows are filled up to the widest, so that each takes width_ characters. "fi", "ffi"
    // and " f" become three rows of 3.
    for (const std::string_view line : lines) inks_.append(line).append(width_ - line.size(), ink::none);
}

void Canvas::FillBox(int x, int y, int width, int height, Ink ink) {
    for (int row = y; row < y + height; ++row) {
        for (int column = x; column < x + width; ++column) Put(column, row, ink);
    }
}

void Canvas::FillEllipse(int x, int y, int radiusX, int radiusY, Ink ink) {
    const int a = 2 * radiusX + 1, b = 2 * radiusY + 1;
    for (int v = -radiusY; v <= radiusY; ++v) {
        for (int u = -radiusX; u <= radiusX; ++u) {
            // The ellipse equation multiplied out, to stay in integers. Radii of 1 fill all of 3
            // by 3, since 72 <= 81; radii of 2 lose the corners, since 800 > 625. The products fit
            // an int while a * b is at most 32767.
            if (4 * (u * u * b * b + v * v * a * a) <= a * a * b * b) Put(x + u, y + v, ink);
        }
    }
}

void Canvas::Stamp(int x, int y, const Canvas& painting) {
    for (int row = 0; row < painting.height_; ++row) {
        for (int column = 0; column < painting.width_; ++column) {
            const Ink ink = painting.At(column, row);
            if (ink != ink::none) Put(x + column, y + row, ink);
        }
    }
}

void Canvas::Outline(Ink ink) {
    // Compares against a copy, or the new outline would count as painting and spread across the
    // row.
    const Canvas inside = *this;
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            const bool touches = inside.At(x - 1, y) != ink::none || inside.At(x + 1, y) != ink::none ||
                                 inside.At(x, y - 1) != ink::none || inside.At(x, y + 1) != ink::none;
            if (touches && inside.At(x, y) == ink::none) Put(x, y, ink);
        }
    }
}

int Grain(int x, int y, int seed) {
    // Unsigned, so that the products wrap instead of overflowing. The same arguments always give
    // the same number from 0 to 255.
    uint32_t value = static_cast<uint32_t>(x) * 0x9E3779B1 ^ static_cast<uint32_t>(y) * 0x85EBCA77 ^
                     static_cast<uint32_t>(seed) * 0xC2B2AE3D;
    value = (value ^ value >> 15) * 0x2C1B3C6D;
    value = (value ^ value >> 12) * 0x297A2D39;
    return static_cast<int>((value ^ value >> 15) & 0xFF);
}

bool Dither(int x, int y, int level) {
    constexpr int order[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    // Each threshold from 0 to 15 occurs once in a 4 by 4 tile, so level 4 sets 4 of 16 pixels, 0
    // none and 16 all.
    return order[y & 3][x & 3] < level;
}
