#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Canvas.h"
#include "Stage.h"

// A picture in real colours, 0xAARRGGBB: paintings are put together in it, and lit. What lies outside is left out.
class Bitmap {
public:
    Bitmap(int width, int height, uint32_t color = 0)
        : width_(width), height_(height), pixels_(width * height, color) {}
    Bitmap(const Canvas& painting, Daytime time = Daytime::Day);

    int Width() const { return width_; }
    int Height() const { return height_; }
    uint32_t At(int x, int y) const;  // beyond an edge, the pixel at the edge
    bool IsOpaque() const;

    void Put(int x, int y, uint32_t color);
    void Draw(int x, int y, const Bitmap& picture);  // where that isn't see-through
    void Lighten(int x, int y, uint32_t color, double strength);
    // Round, soft light.
    void Shine(Spot middle, int radiusX, int radiusY, uint32_t color, double strength);

    Bitmap Cut(int x, int y, int width, int height) const;

private:
    int width_, height_;
    std::vector<uint32_t> pixels_;
};

inline constexpr uint32_t opaqueBlack = 0xFF000000;

// Each channel times its factor, as far as it goes.
uint32_t Scaled(uint32_t color, double red, double green, double blue);

// As a PNG file in the data folder.
void WriteImage(const std::string& name, const Bitmap& picture, int scale = artScale);
