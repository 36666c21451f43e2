#include <utility>

#include "canvas.h"

// The canvas on a renderer of SDL: the areas and bitmaps that aren't covered by later ones.
namespace win {

namespace {

bool Covers(const RECT& area, const RECT& other) {
    return area.left <= other.left && area.top <= other.top && area.right >= other.right && area.bottom >= other.bottom;
}

bool IsEmpty(const RECT& area) { return area.left >= area.right || area.top >= area.bottom; }

bool Holds(SDL_Texture* texture, const Bitmap& bitmap) {
    Uint32 format;
    int access, width, height;
    return SDL_QueryTexture(texture, &format, &access, &width, &height) == 0 && format == bitmap.format &&
           width == bitmap.width && height == bitmap.height;
}

class TextureCanvas : public Canvas {
public:
    explicit TextureCanvas(SDL_Renderer* renderer) : renderer_(renderer, SDL_DestroyRenderer) {}

    void Fill(const RECT& area, SDL_Color color) override {
        if (IsEmpty(area)) return;
        Uncover(area, nullptr);
        layers_.push_back({area, color, nullptr});
        Expose();
    }

    bool Draw(const RECT& area, const Bitmap& bitmap) override {
        if (!renderer_ || IsEmpty(area)) return false;
        Texture texture = Uncover(area, &bitmap);
        if (!texture) {
            texture.reset(SDL_CreateTexture(renderer_.get(), bitmap.format, SDL_TEXTUREACCESS_STREAMING, bitmap.width,
                                            bitmap.height));
            if (!texture) return false;
            SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_NONE);
        }
        const bool done = SDL_UpdateTexture(texture.get(), nullptr, bitmap.pixels, bitmap.pitch) == 0;
        layers_.push_back({area, {}, std::move(texture)});
        Expose();
        return done;
    }

private:
    struct TextureEnd {
        void operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }
    };
    using Texture = std::unique_ptr<SDL_Texture, TextureEnd>;
    struct Layer {
        RECT area;
        SDL_Color color;
        Texture texture;  // null for a filled area
    };

    void Present() override {
        if (!renderer_) return;
        Paint();
        SDL_RenderPresent(renderer_.get());
    }

    std::vector<uint32_t> ReadPixels(SIZE& size) override {
        if (!renderer_) return {};
        size = Paint();
        std::vector<uint32_t> pixels(static_cast<size_t>(size.cx) * size.cy);
        SDL_RenderReadPixels(renderer_.get(), nullptr, SDL_PIXELFORMAT_ARGB8888, pixels.data(), size.cx * 4);
        return pixels;
    }

    // Takes out the layers that nobody will see any more, and gives the texture of one that fits the bitmap.
    Texture Uncover(const RECT& area, const Bitmap* bitmap) {
        Texture reusable;
        std::erase_if(layers_, [&](Layer& layer) {
            if (!Covers(area, layer.area)) return false;
            if (bitmap && layer.texture && Holds(layer.texture.get(), *bitmap)) reusable = std::move(layer.texture);
            return true;
        });
        return reusable;
    }

    // Gives the size of the real window.
    SIZE Paint() {
        SDL_Renderer* renderer = renderer_.get();
        SIZE window;
        SDL_GetRendererOutputSize(renderer, &window.cx, &window.cy);
        const auto fill = [&](const SDL_Rect& area, SDL_Color color) {
            SDL_SetRenderDrawColor(renderer, color.r, color.g, color.b, SDL_ALPHA_OPAQUE);
            SDL_RenderFillRect(renderer, &area);
        };
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, SDL_ALPHA_OPAQUE);
        SDL_RenderClear(renderer);
        for (const Layer& layer : layers_) {
            const SDL_Rect area = Scaled(layer.area, window);
            if (SDL_Texture* texture = layer.texture.get()) {
                int width, height;
                SDL_QueryTexture(texture, nullptr, nullptr, &width, &height);
                // One that gets smaller would lose its thin lines.
                const bool mixes = area.w < width || area.h < height;
                SDL_SetTextureScaleMode(texture, mixes ? SDL_ScaleModeLinear : SDL_ScaleModeNearest);
                SDL_RenderCopy(renderer, texture, nullptr, &area);
            } else {
                fill(area, layer.color);
            }
        }
        for (const RECT& hole : holes) fill(Scaled(hole, window), {});
        return window;
    }

    std::unique_ptr<SDL_Renderer, decltype(&SDL_DestroyRenderer)> renderer_;
    std::vector<Layer> layers_;
};

}  // namespace

std::unique_ptr<Canvas> MakeTextureCanvas(SDL_Window* window, Uint32 rendererFlags) {
    return std::make_unique<TextureCanvas>(SDL_CreateRenderer(window, -1, rendererFlags));
}

}  // namespace win
