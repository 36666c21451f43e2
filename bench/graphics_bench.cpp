/*
 * Draws the same frame of cells in the processor's memory in three ways and compares their times.
 * MakeCells paints a sheet and cuts it into graphs. OurCells draws these by their handles,
 * CopiesAlone copies their images without handles, and SdlCells blits from the very pixels of the
 * sheet. Show stands for the reading of the finished frame, and is left out in the pair that only
 * asks what the handles cost.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>

#include <cstring>
#include <memory>
#include <vector>

#include "QzGraph.h"
#include "SoftwareScreen.h"

// A frame of 2,000 map cells of 32 x 32 pixels, cut from one picture, opaque or with soft edges: through graph handles,
// by the copies alone, and with SDL's surfaces. SDL writes past the caches, which only pays while nobody looks at the
// picture: beside it every frame is read once at its end, as when it is shown.
namespace {

constexpr int width = 640, height = 480, cell = 32, cells = 2000, sheetColumns = 8;

struct Position {
    int x, y;
};
// Cell 25 is at 800 % 640 = 160 and 800 / 640 * 32 = 32. After 300 cells the screen is full and
// the next lie on top.
Position PositionOf(int i) { return {i * cell % width, i * cell / width * cell % height}; }

void Show(const void* pixels) {
    static std::vector<uint32_t> window(width * height);
    // Expects rows of 640 pixels of four bytes without gaps.
    std::memcpy(window.data(), pixels, window.size() * sizeof(uint32_t));
    // Makes the compiler take the copy as read, or it could leave it out.
    benchmark::ClobberMemory();
}

std::vector<int> MakeCells(bool alpha) {
    qz::newGraphSettings.alphaChannel = alpha;
    const int sheet = qz::MakeEmptyGraph(sheetColumns * cell, cell);
    std::vector<int> graphs;
    for (int i = 0; i < sheetColumns; ++i) {
        for (const int edge : {0, 2, 4}) {
            // Three squares inside each other, of 32, 28 and 24 pixels. With alpha their opacities
            // are 0, 127 and 255, which gives a clear rim, a half clear ring and a solid middle.
            // Without alpha all three are solid and the cell has one colour.
            const int size = cell - 2 * edge, opacity = alpha ? edge * 255 / 4 : 255;
            qz::FillGraphRect(sheet, i * cell + edge, edge, size, size, 30 * i, 200, 255 - 30 * i, opacity);
        }
        graphs.push_back(qz::CreateDerivedGraph(i * cell, 0, cell, cell, sheet));
    }
    return graphs;
}

void OurCells(benchmark::State& state, bool alpha, bool shown) {
    const SoftwareScreen screen(width, height);
    const auto graphs = MakeCells(alpha);
    for (auto _ : state) {
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            qz::DrawGraphAt(x, y, graphs[i % sheetColumns], alpha);
        }
        if (shown) Show(qz::softwareScreens.target.pixels);
    }
}
BENCHMARK_CAPTURE(OurCells, , false, false)->Name("2000 cells through handles/ours");
BENCHMARK_CAPTURE(OurCells, , false, true)->Name("2000 cells/ours");
BENCHMARK_CAPTURE(OurCells, , true, true)->Name("2000 cells with alpha/ours");

void CopiesAlone(benchmark::State& state) {
    const SoftwareScreen screen(width, height);
    std::vector<qz::MemImg> images;
    // The images are looked up before the loop, so the rounds contain no handles.
    for (const int graph : MakeCells(false)) images.push_back(qz::LookupGraph(graph)->image);
    for (auto _ : state) {
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            qz::MemImgBlit(qz::softwareScreens.target, images[i % sheetColumns], x, y, false);
        }
    }
}
BENCHMARK(CopiesAlone)->Name("2000 cells through handles/copies alone");

void SdlCells(benchmark::State& state, bool alpha) {
    using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
    const SoftwareScreen ourScreen(width, height);
    // The first cell begins at the sheet's left edge, so its pixels are also the start of the
    // whole sheet.
    const qz::MemImg& cellImage = qz::LookupGraph(MakeCells(alpha)[0])->image;
    const Surface screen(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_XRGB8888),
                         SDL_FreeSurface);
    // Uses the sheet's pixels without copying them. They belong to the library, so `ourScreen` is
    // declared first and outlives this surface.
    const Surface sheet(
        SDL_CreateRGBSurfaceWithFormatFrom(cellImage.pixels, sheetColumns * cell, cell, 32, cellImage.base->pitch,
                                           alpha ? SDL_PIXELFORMAT_ARGB8888 : SDL_PIXELFORMAT_XRGB8888),
        SDL_FreeSurface);
    for (auto _ : state) {
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            const SDL_Rect from{i % sheetColumns * cell, 0, cell, cell};
            // Made anew for each cell and not const, as SDL_BlitSurface writes the clipped
            // rectangle back.
            SDL_Rect to{x, y, cell, cell};
            SDL_BlitSurface(sheet.get(), &from, screen.get(), &to);
        }
        Show(screen->pixels);
    }
}
BENCHMARK_CAPTURE(SdlCells, , false)->Name("2000 cells/SDL");
BENCHMARK_CAPTURE(SdlCells, , true)->Name("2000 cells with alpha/SDL");

}  // namespace
