/*
 * Makes paintings of one ink a pixel from text or shapes, and changed copies of them. Shapes write
 * through Put and copies read through At, so what lies outside is dropped or reads as ink::none,
 * and places need no checks. Grain and Dither depend on their arguments alone, so patterns repeat
 * exactly.
 */
#include "Canvas.h"

#include <algorithm>
#include <cmath>
#include <vector>

Canvas::Canvas(std::string_view rows) : Canvas(0, 0) {
    std::vector<std::string_view> lines;
    // Starts after the first line break. If the last line has no break, find gives npos and substr
    // stops at the end.
    for (size_t start = 1; start < rows.size(); start += lines.back().size() + 1) {
        lines.push_back(rows.substr(start, rows.find('\n', start) - start));
        width_ = std::max(width_, static_cast<int>(lines.back().size()));
    }
    height_ = static_cast<int>(lines.size());
    for (const std::string_view line : lines) inks_.append(line).append(width_ - line.size(), ink::none);
}

void Canvas::FillBox(int x, int y, int width, int height, Ink ink) {
    for (int row = y; row < y + height; ++row) {
        for (int column = x; column < x + width; ++column) Put(column, row, ink);
    }
}

void Canvas::FillEllipse(int x, int y, int radiusX, int radiusY, Ink ink) {
    // The ellipse equation in whole numbers, with 2 * radius + 1 as diameter. Radius 1 fills a
    // whole 3 by 3 box, since its corners give 72 <= 81.
    const int a = 2 * radiusX + 1, b = 2 * radiusY + 1;
    for (int v = -radiusY; v <= radiusY; ++v) {
        for (int u = -radiusX; u <= radiusX; ++u) {
            if (4 * (u * u * b * b + v * v * a * a) <= a * a * b * b) Put(x + u, y + v, ink);
        }
    }
}

void Canvas::Line(int x, int y, int toX, int toY, Ink ink) {
    // At least 1, so a line to its own start doesn't divide by 0. From (0, 0) to (4, 2) the rows
    // are 0, 1, 1, 2, 2.
    const int steps = std::max({std::abs(toX - x), std::abs(toY - y), 1});
    const auto part = [&](int way, int step) { return static_cast<int>(std::lround(1.0 * way * step / steps)); };
    for (int step = 0; step <= steps; ++step) Put(x + part(toX - x, step), y + part(toY - y, step), ink);
}

void Canvas::Board(int x, int y, int width, int height, const Tones& tones) {
    FillBox(x, y, width, height, tones.middle);
    FillBox(x, y, width, 1, tones.light);
    FillBox(x, y + height - 1, width, 1, tones.dark);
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
    // Read from a copy, or the new outline would count as painted and spread.
    const Canvas inside = *this;
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            const bool touches = inside.At(x - 1, y) != ink::none || inside.At(x + 1, y) != ink::none ||
                                 inside.At(x, y - 1) != ink::none || inside.At(x, y + 1) != ink::none;
            if (touches && inside.At(x, y) == ink::none) Put(x, y, ink);
        }
    }
}

Canvas Canvas::Cut(int x, int y, int width, int height) const {
    return Painted(width, height, [&](int u, int v) { return At(x + u, y + v); });
}

Canvas Canvas::Mirrored() const {
    return Painted(width_, height_, [&](int x, int y) { return At(width_ - 1 - x, y); });
}

Canvas Canvas::Framed(Ink ink) const {
    // Enlarged first, to give Outline room; this moves the painting a pixel right and down.
    Canvas framed = Cut(-1, -1, width_ + 2, height_ + 2);
    framed.Outline(ink);
    return framed;
}

Canvas Canvas::Recolored(std::string_view from, std::string_view to) const {
    return Painted(width_, height_, [&](int x, int y) {
        // Looks up the old ink, so two inks can be swapped. If an ink's index lies beyond the end
        // of to, at() throws.
        const size_t index = from.find(At(x, y));
        return index == from.npos ? At(x, y) : to.at(index);
    });
}

int Grain(int x, int y, int seed) {
    // Unsigned, so overflow wraps around. The shifts below bring upper bits into the byte
    // returned.
    uint32_t value = static_cast<uint32_t>(x) * 0x9E3779B1 ^ static_cast<uint32_t>(y) * 0x85EBCA77 ^
                     static_cast<uint32_t>(seed) * 0xC2B2AE3D;
    value = (value ^ value >> 15) * 0x2C1B3C6D;
    value = (value ^ value >> 12) * 0x297A2D39;
    return static_cast<int>((value ^ value >> 15) & 0xFF);
}

bool Dither(int x, int y, int level) {
    // Holds 0 to 15 once each: level 8 fills half the pixels, 0 none and 16 all of them.
    constexpr int order[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    return order[y & 3][x & 3] < level;
}
