#include "canvas.h"

#include <algorithm>

namespace win {

SDL_Rect FitInto(SIZE picture, SIZE room) {
    if (picture.cx <= 0 || picture.cy <= 0) return {0, 0, room.cx, room.cy};
    const bool byWidth = int64_t{picture.cx} * room.cy >= int64_t{picture.cy} * room.cx;
    const int width = byWidth ? room.cx : static_cast<int>(int64_t{picture.cx} * room.cy / picture.cy);
    const int height = byWidth ? static_cast<int>(int64_t{picture.cy} * room.cx / picture.cx) : room.cy;
    return {(room.cx - width) / 2, (room.cy - height) / 2, width, height};
}

SDL_Rect Canvas::Scaled(const RECT& area, SIZE window) const {
    if (client.cx <= 0 || client.cy <= 0) return {};
    const SDL_Rect picture = FitInto(client, window);
    const auto x = [&](int64_t position) { return picture.x + static_cast<int>(position * picture.w / client.cx); };
    const auto y = [&](int64_t position) { return picture.y + static_cast<int>(position * picture.h / client.cy); };
    return {x(area.left), y(area.top), x(area.right) - x(area.left), y(area.bottom) - y(area.top)};
}

void Canvas::Show() {
    if (changed_) Present();
    changed_ = false;
}

std::vector<uint32_t> Canvas::Read(SIZE& size) {
    std::vector<uint32_t> pixels = ReadPixels(size);
    for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
    const SDL_Rect all = {0, 0, size.cx, size.cy};
    for (const RECT& hole : holes) {
        const SDL_Rect scaled = Scaled(hole, size);
        SDL_Rect part;
        if (!SDL_IntersectRect(&scaled, &all, &part)) continue;
        for (int y = part.y; y < part.y + part.h; ++y)
            std::fill_n(&pixels[size_t{1} * y * size.cx + part.x], part.w, 0);
    }
    return pixels;
}

std::unique_ptr<Canvas> MakeCanvas(SDL_Window* window) {
    if (SDL_GetHint(SDL_HINT_RENDER_DRIVER) || HasGraphicsCard()) return MakeTextureCanvas(window, 0);
    // Unasked, SDL hands even a window's own pixels to X through OpenGL. Other desktops have no other way.
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    if (SDL_GetWindowPixelFormat(window) == SDL_PIXELFORMAT_XRGB8888) return MakeSurfaceCanvas(window);
    return MakeTextureCanvas(window, SDL_RENDERER_SOFTWARE);
}

}  // namespace win
