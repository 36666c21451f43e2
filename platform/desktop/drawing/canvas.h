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
// The bitmap itself if it has that format, else a copy of it in `storage`.
Bitmap ToXrgb8888(const Bitmap& bitmap, std::vector<uint32_t>& storage);

// What a window shows. Areas are those of the client area, which is scaled to the real window where their sizes differ.
class Canvas {
public:
    virtual ~Canvas() = default;

    virtual void Fill(const RECT& area, SDL_Color color) = 0;
    virtual bool Draw(const RECT& area, const Bitmap& bitmap) = 0;
    void Show();                        // does nothing when nothing has changed
    void Expose() { changed_ = true; }  // the window's content was lost

    // What Show would show, as 0xFFRRGGBB, and 0 in the holes.
    std::vector<uint32_t> Read(SIZE& size);

    SIZE client;
    std::vector<RECT> holes;  // where the window is cut away; the real window is black there

protected:
    virtual void Present() = 0;
    virtual std::vector<uint32_t> ReadPixels(SIZE& size) = 0;
    SDL_Rect Scaled(const RECT& area, SIZE window) const;  // where it lies in a real window of that size

private:
    bool changed_ = false;
};

// The default canvas, which needs no graphics driver unless SDL_RENDER_DRIVER names one. A swap chain brings its own.
std::unique_ptr<Canvas> MakeCanvas(SDL_Window* window);

// A canvas in which a renderer of SDL keeps the bitmaps and scales them.
std::unique_ptr<Canvas> MakeTextureCanvas(SDL_Window* window, Uint32 rendererFlags);
// A canvas that writes straight into the pixels that an XRGB8888 window shares with the desktop.
std::unique_ptr<Canvas> MakeSurfaceCanvas(SDL_Window* window);

}  // namespace win
