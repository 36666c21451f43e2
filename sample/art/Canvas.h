#pragma once

#include <string>
#include <string_view>

#include "Palette.h"

// A painting in the making, one ink for each pixel. What lies outside isn't painted.
class Canvas {
public:
    Canvas(int width, int height) : width_(width), height_(height), inks_(width * height, ink::none) {}
    // A painting written down row by row, after an empty first line.
    explicit Canvas(std::string_view rows);

    int Width() const { return width_; }
    int Height() const { return height_; }
    Ink At(int x, int y) const { return Contains(x, y) ? inks_[y * width_ + x] : ink::none; }

    void Put(int x, int y, Ink ink) {
        if (Contains(x, y)) inks_[y * width_ + x] = ink;
    }
    void FillBox(int x, int y, int width, int height, Ink ink);
    void FillEllipse(int x, int y, int radiusX, int radiusY, Ink ink);
    void Line(int x, int y, int toX, int toY, Ink ink);
    // A box that is light along its top and dark along its bottom.
    void Board(int x, int y, int width, int height, const Tones& tones);
    void Stamp(int x, int y, const Canvas& painting);
    void Outline(Ink ink);  // around whatever is painted

    Canvas Cut(int x, int y, int width, int height) const;
    Canvas Mirrored() const;
    Canvas Framed(Ink ink = ink::outline) const;                         // a pixel larger all around, and outlined
    Canvas Recolored(std::string_view from, std::string_view to) const;  // ink for ink
    bool IsBlank() const { return inks_.find_first_not_of(ink::none) == inks_.npos; }

    auto operator<=>(const Canvas&) const = default;

private:
    bool Contains(int x, int y) const { return x >= 0 && y >= 0 && x < width_ && y < height_; }

    int width_, height_;
    std::string inks_;
};

// A painting from the ink of each of its pixels.
Canvas Painted(int width, int height, auto inkAt) {
    Canvas painting(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) painting.Put(x, y, inkAt(x, y));
    }
    return painting;
}

// From 0 to 255, by chance, but always the same for the same place and seed.
int Grain(int x, int y, int seed);

// True for `level` pixels of every 16, evenly spread.
bool Dither(int x, int y, int level);
