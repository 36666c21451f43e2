#pragma once

#include <SDL.h>

#include <memory>
#include <vector>

#include "types.h"

namespace win {

// The part of `room` that a picture fills when it is scaled to it and keeps its shape.
SDL_Rect FitInto(SIZE picture, SIZE room);

// A bitmap in somebody else's memory, top row first.
struct Bitmap {
    const void* pixels;
    int width, height;
    int pitch;
    SDL_PixelFormatEnum format;
};

// What a window shows: the areas and bitmaps drawn into it that aren't covered by later ones. The graphics hardware
// keeps and scales them, so a frame costs one upload of its pixels.
class Canvas {
public:
    explicit Canvas(SDL_Window* window);
    ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    void Fill(const RECT& area, SDL_Color color);
    bool Draw(const RECT& area, const Bitmap& bitmap);
    // Nothing happens when it shows already. The client area is scaled to the window where their sizes differ.
    void Show(SIZE client);
    void Expose() { changed_ = true; }  // the window's content was lost

    // What Show would show, as 0xFFRRGGBB.
    std::vector<uint32_t> Read(SIZE client, SIZE& size);

private:
    struct TextureEnd {
        void operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }
    };
    using Texture = std::unique_ptr<SDL_Texture, TextureEnd>;
    struct Layer {
        SDL_Rect area;
        SDL_Color color;
        Texture texture;  // null for a filled area
    };

    // Takes out the layers that nobody will see any more, and gives the texture of one that fits the bitmap.
    Texture Uncover(const SDL_Rect& area, const Bitmap* bitmap);
    void Paint(SIZE client);

    SDL_Renderer* renderer_;
    std::vector<Layer> layers_;
    bool changed_ = false;
};

}  // namespace win
