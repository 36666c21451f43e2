#include "canvas.h"

#include <algorithm>
#include <string_view>

namespace win {

namespace {

// SDL's own way of doing this turns white a little purple.
void Widen565(const Bitmap& bitmap, uint32_t* out) {
    for (int y = 0; y < bitmap.height; ++y) {
        const auto* row = static_cast<const uint16_t*>(bitmap.pixels) + ptrdiff_t{y} * bitmap.pitch / 2;
        for (int x = 0; x < bitmap.width; ++x) {
            const uint32_t red = row[x] >> 11, green = row[x] >> 5 & 63, blue = row[x] & 31;
            *out++ = (red << 3 | red >> 2) << 16 | (green << 2 | green >> 4) << 8 | blue << 3 | blue >> 2;
        }
    }
}

}  // namespace

Bitmap ToXrgb8888(const Bitmap& bitmap, std::vector<uint32_t>& storage) {
    constexpr SDL_PixelFormatEnum format = SDL_PIXELFORMAT_XRGB8888;
    if (bitmap.format == format) return bitmap;
    const int pitch = bitmap.width * static_cast<int>(sizeof(uint32_t));
    storage.resize(static_cast<size_t>(bitmap.width) * bitmap.height);
    if (bitmap.format == SDL_PIXELFORMAT_RGB565) {
        Widen565(bitmap, storage.data());
    } else {
        SDL_ConvertPixels(bitmap.width, bitmap.height, bitmap.format, bitmap.pixels, bitmap.pitch, format,
                          storage.data(), pitch);
    }
    return {storage.data(), bitmap.width, bitmap.height, pitch, format};
}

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
    if (SDL_GetHint(SDL_HINT_RENDER_DRIVER)) return MakeTextureCanvas(window, 0);
    // Unasked, SDL hands even a window's own pixels on through OpenGL. Other desktops than these have no other way.
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    if (driver == "x11" || driver == "offscreen") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    const Uint32 format = SDL_GetWindowPixelFormat(window);
    if (format == SDL_PIXELFORMAT_XRGB8888) return MakeSurfaceCanvas(window);
    // SDL itself can't write the pixels of a screen with 30 bits, but OpenGL can.
    return MakeTextureCanvas(window, format == SDL_PIXELFORMAT_UNKNOWN ? 0 : SDL_RENDERER_SOFTWARE);
}

}  // namespace win
