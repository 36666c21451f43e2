#pragma once

#include <array>
#include <functional>
#include <span>

#include "Canvas.h"
#include "Moment.h"
#include "QzGraphics.h"

// Draws in a blend mode, and in a tint, for as long as it lives.
class Blending {
public:
    explicit Blending(qz::BlendMode mode, double strength = 1, uint32_t tint = 0xFFFFFF);
    ~Blending();
    Blending(const Blending&) = delete;
    Blending& operator=(const Blending&) = delete;
};

// A painting as graphs, one for each time of the day.
class Picture {
public:
    explicit Picture(const Canvas& painting);

    int Width() const { return width_; }
    int Height() const { return height_; }
    int Graph(Daytime time) const { return graphs_[static_cast<int>(time)]; }

    void Show(const Moment& now, int x, int y, bool mirrored = false) const;
    // `draw` is handed the graph. While the light changes it is called once more, to fade in the next one.
    template <class Draw>
    void Show(const Moment& now, Draw draw) const {
        draw(Graph(now.from));
        if (now.change == 0) return;
        const Blending fadesIn(qz::BlendMode::Alpha, now.change);
        draw(Graph(now.to));
    }

private:
    int width_, height_;
    std::array<int, daytimeCount> graphs_;
};

// Round, soft light.
class Glow {
public:
    explicit Glow(int radius);
    void Shine(double x, double y, double size, double strength, uint32_t color) const;
    void ShineOnGround(int x, int y, int radiusX, int radiusY, double strength, uint32_t color) const;

private:
    int graph_;
};

// Graphs from the colours of their pixels, 0xAARRGGBB.
using PixelColor = std::function<uint32_t(int x, int y)>;
int MakeGraph(int width, int height, const PixelColor& color);
void MakeTiles(const Canvas& row, Daytime time, int tileSize, std::span<int> tiles);  // side by side on one painting

// The same for masks and blend images, which the library takes from files only. Only their brightness counts, 0 to 255.
int MakeFromFile(int width, int height, const PixelColor& brightness, int (*load)(const char* path));
