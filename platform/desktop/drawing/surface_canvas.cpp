#include <algorithm>
#include <cstring>
#include <utility>

#include "canvas.h"

// The usual canvas. A frame is written once, straight into the window's pixels.
namespace win {

namespace {

uint32_t* RowOf(const SDL_Surface& surface, int y) {
    return reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(surface.pixels) + ptrdiff_t{y} * surface.pitch);
}

// Which of `count` pixels lies under the middle of one of the `stretched` that they become.
int SourceOf(int64_t position, int count, int64_t stretched) {
    return static_cast<int>((2 * position + 1) * count / (2 * stretched));
}

void PickPixels(uint32_t* __restrict out, const uint32_t* __restrict row, const std::vector<int>& columns) {
    const int* column = columns.data();
    const size_t count = columns.size();
#pragma GCC unroll 8
    for (size_t x = 0; x < count; ++x) out[x] = row[column[x]];
}

// The bitmap has the surface's format and fills `area`, of which `part` lies within the surface.
void Stretch(const Bitmap& bitmap, const SDL_Surface& surface, const SDL_Rect& area, const SDL_Rect& part) {
    std::vector<int> columns(area.w == bitmap.width ? 0 : part.w);
    for (size_t x = 0; x < columns.size(); ++x) columns[x] = SourceOf(part.x - area.x + int(x), bitmap.width, area.w);
    const size_t rowBytes = part.w * sizeof(uint32_t);
    const uint32_t* lastRow = nullptr;
    for (int y = part.y; y < part.y + part.h; ++y) {
        const ptrdiff_t offset = ptrdiff_t{SourceOf(y - area.y, bitmap.height, area.h)} * bitmap.pitch;
        const auto* row = reinterpret_cast<const uint32_t*>(static_cast<const uint8_t*>(bitmap.pixels) + offset);
        uint32_t* out = RowOf(surface, y) + part.x;
        if (columns.empty()) {
            std::memcpy(out, row + (part.x - area.x), rowBytes);
        } else if (std::exchange(lastRow, row) == row) {
            std::memcpy(out, RowOf(surface, y - 1) + part.x, rowBytes);
        } else {
            PickPixels(out, row, columns);
        }
    }
}

// As Stretch, but a picture that gets smaller keeps its thin lines, since neighbouring pixels are mixed. False when it
// doesn't get smaller, or doesn't lie within the surface.
bool Shrink(const Bitmap& bitmap, SDL_Surface& surface, SDL_Rect area) {
    if (area.w >= bitmap.width && area.h >= bitmap.height) return false;
    SDL_Surface* picture = SDL_CreateRGBSurfaceWithFormatFrom(const_cast<void*>(bitmap.pixels), bitmap.width,
                                                              bitmap.height, 32, bitmap.pitch, surface.format->format);
    const bool done = picture && SDL_SoftStretchLinear(picture, nullptr, &surface, &area) == 0;
    SDL_FreeSurface(picture);
    return done;
}

class SurfaceCanvas : public Canvas {
public:
    explicit SurfaceCanvas(SDL_Window* window) : window_(window) {}

    void Fill(const RECT& area, SDL_Color color) override {
        SDL_Surface* surface = Surface();
        if (!surface) return;
        const SDL_Rect scaled = Scaled(area, size_);
        SDL_FillRect(surface, &scaled, SDL_MapRGB(surface->format, color.r, color.g, color.b));
        Expose();
    }

    bool Draw(const RECT& area, const Bitmap& bitmap) override {
        SDL_Surface* surface = Surface();
        const SDL_Rect scaled = Scaled(area, size_);
        if (!surface || SDL_RectEmpty(&scaled)) return false;
        SDL_Rect part;
        if (SDL_IntersectRect(&scaled, &surface->clip_rect, &part)) {
            const Bitmap picture = ToXrgb8888(bitmap, converted_);
            if (!Shrink(picture, *surface, scaled)) Stretch(picture, *surface, scaled, part);
        }
        Expose();
        return true;
    }

private:
    void Present() override {
        if (!Surface()) return;
        for (const RECT& hole : holes) Fill(hole, {});
        SDL_UpdateWindowSurface(window_);
    }

    std::vector<uint32_t> ReadPixels(SIZE& size) override {
        const SDL_Surface* surface = Surface();
        if (!surface) return {};
        size = size_;
        std::vector<uint32_t> pixels;
        for (int y = 0; y < size.cy; ++y) pixels.insert(pixels.end(), RowOf(*surface, y), RowOf(*surface, y) + size.cx);
        return pixels;
    }

    // The window's pixels, black again whenever it or its client area has another size. Null when there are none.
    SDL_Surface* Surface() {
        SDL_Surface* surface = SDL_GetWindowSurface(window_);
        if (!surface || surface->format->BytesPerPixel != sizeof(uint32_t)) return nullptr;
        const SIZE size = {surface->w, surface->h};
        if (size != size_ || client != lastClient_) SDL_FillRect(surface, nullptr, 0);
        size_ = size;
        lastClient_ = client;
        return surface;
    }

    SDL_Window* const window_;
    SIZE size_, lastClient_;
    std::vector<uint32_t> converted_;
};

}  // namespace

std::unique_ptr<Canvas> MakeSurfaceCanvas(SDL_Window* window) { return std::make_unique<SurfaceCanvas>(window); }

}  // namespace win
