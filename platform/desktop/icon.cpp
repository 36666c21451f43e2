#include <array>
#include <string_view>

#include "desktop.h"
#include "modules.h"

// The program's icon, drawn here in letters.
namespace win {

namespace {

constexpr int side = 16;
constexpr std::string_view castle[side] = {
    "..bbbbbbbbbbbb..",  //
    ".bbbbbbbrrrbbbb.",  //
    "bbbbbbbbrrrrbbbb",  //
    "bbbbbbbbrrbbbbbb",  //
    "bbbbbbbbdbbbbbbb",  //
    "bbbwsbbwwsbbwsbb",  //
    "bbbwsbbwwsbbwsbb",  //
    "bbbwwwwwwwwwwsbb",  //
    "bbbwwwwwwwwwwsbb",  //
    "bbbwwwwddwwwwsbb",  //
    "bbbwwwddddwwwsbb",  //
    "bbbwwwddddwwwsbb",  //
    "bbbwwwddddwwwsbb",  //
    "gggggggggggggggg",  //
    ".gggggggggggggg.",  //
    "..gggggggggggg..",  //
};

constexpr uint32_t ColorOf(char pixel) {
    switch (pixel) {
        case 'b':
            return 0xFF2B4C7E;
        case 'r':
            return 0xFFD0453A;
        case 'w':
            return 0xFFE8D9B5;
        case 's':
            return 0xFFB89B6A;
        case 'd':
            return 0xFF5B3A29;
        case 'g':
            return 0xFF5FA04E;
        default:
            return 0;
    }
}

Icon programIcon;

}  // namespace

// The program has one icon, whatever the number of the resource.
HICON LoadIconW(HMODULE, const char16_t*) { return &programIcon; }

void ShowIcon(const Window& window) {
    if (window.windowClass->icon != &programIcon) return;
    constexpr int enlarged = 4, size = side * enlarged;
    std::array<uint32_t, size * size> pixels;
    for (int i = 0; i < size * size; ++i) pixels[i] = ColorOf(castle[i / size / enlarged][i % size / enlarged]);
    SDL_Surface* picture =
        SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), size, size, 32, size * 4, SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(window.native, picture);
    SDL_FreeSurface(picture);
}

static const Export exports[] = {{"LoadIconW", LoadIconW}};
extern const ExportTable iconExports{"user32.dll", exports};

}  // namespace win
