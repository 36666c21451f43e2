/*
 * Times how long it takes to bring a ready frame of 32-bit pixels into a window at twice its size:
 * once through GetDC, StretchDIBits and ReleaseDC of the win layer, and once through SDL's own
 * scaled blit into a window surface. Both benchmarks read the same constant frame and make their
 * windows before the timed loop.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>

#include <vector>

#include "gdi.h"
#include "testing.h"
#include "user.h"

// A frame of 640 x 480 shown twice as large in a window, without the cost of a real screen.
namespace {

constexpr int width = 640, height = 480, scale = 2;
const std::vector<uint32_t> frame(width* height, 0x336699);

win::HWND MakeWindow() {
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "dummy");
    win::WNDCLASSEXW windowClass;
    windowClass.lpfnWndProc = win::DefWindowProcW;
    windowClass.lpszClassName = u"Present";
    win::RegisterClassExW(&windowClass);
    return win::CreateWindowExW(0, u"Present", u"", win::WS_POPUP, 0, 0, width * scale, height * scale, nullptr,
                                nullptr, nullptr, nullptr);
}

void Present(benchmark::State& state) {
    const win::HWND window = MakeWindow();
    win::BITMAPINFO info;
    info.bmiHeader.biWidth = width;
    // A negative height says that the rows run from the top down; a positive one would mean a
    // picture stored from the bottom up.
    info.bmiHeader.biHeight = -height;
    info.bmiHeader.biBitCount = 32;
    for (auto _ : state) {
        const win::HDC context = win::GetDC(window);
        win::StretchDIBits(context, 0, 0, width * scale, height * scale, 0, 0, width, height, frame.data(), &info,
                           win::DIB_RGB_COLORS, win::SRCCOPY);
        win::ReleaseDC(window, context);
    }
    win::DestroyWindow(window);
}
BENCHMARK(Present)->Name("Present/ours");

void PresentSdl(benchmark::State& state) {
    // Nothing is drawn to this window. MakeWindow also sets the hint for SDL's dummy video driver,
    // which has to happen before the video system starts.
    const win::HWND owner = MakeWindow();
    SDL_Window* window = SDL_CreateWindow("", 0, 0, width * scale, height * scale, SDL_WINDOW_HIDDEN);
    // The surface borrows the pixels without a copy, hence the cast. It is only the source of a
    // blit, so the constant frame is not written to. A row takes 640 * 4 = 2560 bytes.
    SDL_Surface* picture = SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(frame.data()), width, height, 32,
                                                              width * 4, SDL_PIXELFORMAT_XRGB8888);
    for (auto _ : state) {
        SDL_BlitScaled(picture, nullptr, SDL_GetWindowSurface(window), nullptr);
        SDL_UpdateWindowSurface(window);
    }
    SDL_FreeSurface(picture);
    SDL_DestroyWindow(window);
    win::DestroyWindow(owner);
}
BENCHMARK(PresentSdl)->Name("Present/SDL_BlitScaled");

}  // namespace
