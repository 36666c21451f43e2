#include "canvas.h"

#include <utility>

namespace win {

namespace {

SDL_Rect ToSdl(const RECT& area) { return {area.left, area.top, area.right - area.left, area.bottom - area.top}; }

bool Covers(const SDL_Rect& area, const SDL_Rect& other) {
    SDL_Rect common;
    return SDL_IntersectRect(&area, &other, &common) && SDL_RectEquals(&common, &other);
}

bool Holds(SDL_Texture* texture, const Bitmap& bitmap) {
    Uint32 format;
    int access, width, height;
    return SDL_QueryTexture(texture, &format, &access, &width, &height) == 0 && format == bitmap.format &&
           width == bitmap.width && height == bitmap.height;
}

}  // namespace

SDL_Rect FitInto(SIZE picture, SIZE room) {
    if (picture.cx <= 0 || picture.cy <= 0) return {0, 0, room.cx, room.cy};
    const bool byWidth = int64_t{picture.cx} * room.cy >= int64_t{picture.cy} * room.cx;
    const int width = byWidth ? room.cx : static_cast<int>(int64_t{picture.cx} * room.cy / picture.cy);
    const int height = byWidth ? static_cast<int>(int64_t{picture.cy} * room.cx / picture.cx) : room.cy;
    return {(room.cx - width) / 2, (room.cy - height) / 2, width, height};
}

Canvas::Canvas(SDL_Window* window) : renderer_(SDL_CreateRenderer(window, -1, 0)) {}

Canvas::~Canvas() {
    layers_.clear();
    if (renderer_) SDL_DestroyRenderer(renderer_);
}

Canvas::Texture Canvas::Uncover(const SDL_Rect& area, const Bitmap* bitmap) {
    Texture reusable;
    std::erase_if(layers_, [&](Layer& layer) {
        if (!Covers(area, layer.area)) return false;
        if (bitmap && layer.texture && Holds(layer.texture.get(), *bitmap)) reusable = std::move(layer.texture);
        return true;
    });
    return reusable;
}

void Canvas::Fill(const RECT& area, SDL_Color color) {
    const SDL_Rect rect = ToSdl(area);
    if (SDL_RectEmpty(&rect)) return;
    Uncover(rect, nullptr);
    layers_.push_back({rect, color, nullptr});
    changed_ = true;
}

bool Canvas::Draw(const RECT& area, const Bitmap& bitmap) {
    const SDL_Rect rect = ToSdl(area);
    if (!renderer_ || SDL_RectEmpty(&rect)) return false;
    Texture texture = Uncover(rect, &bitmap);
    if (!texture) {
        texture.reset(
            SDL_CreateTexture(renderer_, bitmap.format, SDL_TEXTUREACCESS_STREAMING, bitmap.width, bitmap.height));
        if (!texture) return false;
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_NONE);
        SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeNearest);
    }
    const bool done = SDL_UpdateTexture(texture.get(), nullptr, bitmap.pixels, bitmap.pitch) == 0;
    layers_.push_back({rect, {}, std::move(texture)});
    changed_ = true;
    return done;
}

void Canvas::Paint(SIZE client) {
    SIZE output;
    SDL_GetRendererOutputSize(renderer_, &output.cx, &output.cy);
    const SDL_Rect picture = FitInto(client, output);
    if (layers_.empty() || picture.w != output.cx || picture.h != output.cy ||
        !Covers(layers_.front().area, {0, 0, client.cx, client.cy})) {
        SDL_SetRenderDrawColor(renderer_, 0, 0, 0, SDL_ALPHA_OPAQUE);
        SDL_RenderClear(renderer_);
    }
    SDL_RenderSetViewport(renderer_, &picture);
    const auto scaled = [&](int x, int part, int whole) { return static_cast<int>(int64_t{x} * part / whole); };
    for (const Layer& layer : layers_) {
        const int left = scaled(layer.area.x, picture.w, client.cx);
        const int top = scaled(layer.area.y, picture.h, client.cy);
        const SDL_Rect area = {left, top, scaled(layer.area.x + layer.area.w, picture.w, client.cx) - left,
                               scaled(layer.area.y + layer.area.h, picture.h, client.cy) - top};
        if (layer.texture) {
            SDL_RenderCopy(renderer_, layer.texture.get(), nullptr, &area);
        } else {
            SDL_SetRenderDrawColor(renderer_, layer.color.r, layer.color.g, layer.color.b, SDL_ALPHA_OPAQUE);
            SDL_RenderFillRect(renderer_, &area);
        }
    }
    SDL_RenderSetViewport(renderer_, nullptr);
}

void Canvas::Show(SIZE client) {
    if (!renderer_ || !std::exchange(changed_, false)) return;
    Paint(client);
    SDL_RenderPresent(renderer_);
}

std::vector<uint32_t> Canvas::Read(SIZE client, SIZE& size) {
    if (!renderer_) return {};
    Paint(client);
    SDL_GetRendererOutputSize(renderer_, &size.cx, &size.cy);
    std::vector<uint32_t> pixels(static_cast<size_t>(size.cx) * size.cy);
    SDL_RenderReadPixels(renderer_, nullptr, SDL_PIXELFORMAT_ARGB8888, pixels.data(), size.cx * 4);
    for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
    return pixels;
}

}  // namespace win
