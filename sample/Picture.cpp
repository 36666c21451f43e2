/*
 * Turns paintings and formulas into the library's graphs, and draws them blended. Each graph
 * starts as an image file, built in memory from a function that gives the colour of every pixel;
 * masks take a detour through a temporary file. Picture keeps one graph for each daytime, Glow a
 * single grey one that gets its colour from the tint when drawn. Blending changes the library's
 * global drawing state, so it should live just as long as the calls meant for it.
 */
#include "Picture.h"

#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <vector>

namespace {

// Raw pixels behind a short header: the library's own kind of picture file.
std::vector<uint8_t> MakeImageFile(int width, int height, const PixelColor& color) {
    std::vector<uint8_t> file;
    const auto put = [&](uint32_t value) {
        // Lowest byte first, so 0xAARRGGBB is stored as blue, green, red, alpha, the order that
        // the header names.
        for (int shift = 0; shift < 32; shift += 8) file.push_back(static_cast<uint8_t>(value >> shift));
    };
    put(0x41524742);  // "BGRA"
    put(0x08080808);  // the bits of each channel
    put(width);
    put(height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) put(color(x, y));
    }
    return file;
}

uint32_t Gray(uint32_t value) { return 0xFF000000 | value * 0x010101; }

}  // namespace

Blending::Blending(qz::BlendMode mode, double strength, uint32_t tint) {
    qz::ChangeDrawBlendMode(mode, static_cast<int>(255 * strength));
    qz::SetBrightColor(tint >> 16 & 0xFF, tint >> 8 & 0xFF, tint & 0xFF);
}

// Goes back to plain drawing, not to the state before. So two of these must not be nested: the end
// of the inner one would end the outer one's effect too.
Blending::~Blending() {
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 0);
    qz::SetBrightColor(255, 255, 255);
}

Picture::Picture(const Canvas& painting) : width_(painting.Width()), height_(painting.Height()) {
    for (int time = 0; time < daytimeCount; ++time) {
        graphs_[time] = MakeGraph(width_, height_,
                                  [&](int x, int y) { return ColorOf(painting.At(x, y), static_cast<Daytime>(time)); });
    }
}

void Picture::Show(const Moment& now, int x, int y, bool mirrored) const {
    Show(now, [&](int graph) { qz::DrawGraphMirrored(x, y, graph, true, mirrored, false); });
}

Glow::Glow(int radius)
    : graph_(MakeGraph(2 * radius, 2 * radius, [&](int x, int y) {
          // Measured from the middle of the pixel, which keeps the light even on all sides. It
          // fades with the square of what is left: 63 halfway out and 0 at the rim, so that no
          // edge shows when it is added.
          const double away = std::hypot(x + 0.5 - radius, y + 0.5 - radius) / radius;
          return Gray(away < 1 ? static_cast<uint32_t>(255 * (1 - away) * (1 - away)) : 0);
      })) {}

void Glow::Shine(double x, double y, double size, double strength, uint32_t color) const {
    const Blending light(qz::BlendMode::Add, strength, color);
    qz::DrawGraphRotatedF(static_cast<float>(x), static_cast<float>(y), size, 0, graph_, false);
}

void Glow::ShineOnGround(int x, int y, int radiusX, int radiusY, double strength, uint32_t color) const {
    const Blending light(qz::BlendMode::Add, strength, color);
    qz::DrawGraphStretched(x - radiusX, y - radiusY, x + radiusX, y + radiusY, graph_, false);
}

int MakeGraph(int width, int height, const PixelColor& color) {
    return qz::CreateGraphFromImageInMemory(MakeImageFile(width, height, color));
}

void MakeTiles(const Canvas& row, Daytime time, int tileSize, std::span<int> tiles) {
    const auto file =
        MakeImageFile(row.Width(), row.Height(), [&](int x, int y) { return ColorOf(row.At(x, y), time); });
    qz::CreateDivGraphFromImageInMemory(file, static_cast<int>(tiles.size()), 1, tileSize, tileSize, tiles);
}

int MakeFromFile(int width, int height, const PixelColor& brightness, int (*load)(const char* path)) {
    // An array that can be written to, since mkstemp puts the name it chose in place of the X's.
    char path[] = "/tmp/TektoXXXXXX";
    const int file = mkstemp(path);
    if (file < 0) return -1;
    const auto image = MakeImageFile(width, height, [&](int x, int y) { return Gray(brightness(x, y)); });
    // A short write counts as a failure and gives -1, like a file that can't be made. The file is
    // deleted either way, so `load` must be done with it when it returns.
    const bool written = write(file, image.data(), image.size()) == static_cast<ssize_t>(image.size());
    close(file);
    const int handle = written ? load(path) : -1;
    unlink(path);
    return handle;
}
