#include <SDL.h>
#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "QzGraph.h"
#include "SoftwareScreen.h"

// A frame of 2,000 map cells of 32 x 32 pixels, cut from one picture: through graph handles, by the copies alone, and
// with SDL's surfaces.
namespace {

constexpr int width = 640, height = 480, cell = 32, cells = 2000, sheetColumns = 8;

struct Position {
    int x, y;
};
Position PositionOf(int i) { return {i * cell % width, i * cell / width * cell % height}; }

// The cells of a sheet with a picture that fills them.
std::vector<int> MakeCells() {
    const int sheet = qz::MakeEmptyGraph(sheetColumns * cell, cell);
    std::vector<int> graphs;
    for (int i = 0; i < sheetColumns; ++i) {
        qz::FillGraphRect(sheet, i * cell, 0, cell, cell, 30 * i, 200, 255 - 30 * i, 255);
        graphs.push_back(qz::CreateDerivedGraph(i * cell, 0, cell, cell, sheet));
    }
    return graphs;
}

void OurCells(benchmark::State& state) {
    const SoftwareScreen screen(width, height);
    const auto graphs = MakeCells();
    for (auto _ : state) {
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            qz::DrawGraphAt(x, y, graphs[i % sheetColumns], false);
        }
    }
}
BENCHMARK(OurCells)->Name("2000 cells through handles/ours");
BENCHMARK(OurCells)->Name("2000 cells/ours");

void CopiesAlone(benchmark::State& state) {
    const SoftwareScreen screen(width, height);
    std::vector<qz::MemImg> images;
    for (const int graph : MakeCells()) images.push_back(qz::LookupGraph(graph)->image);
    for (auto _ : state) {
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            qz::MemImgBlit(qz::softwareScreens.target, images[i % sheetColumns], x, y, false);
        }
    }
}
BENCHMARK(CopiesAlone)->Name("2000 cells through handles/copies alone");

void SdlCells(benchmark::State& state) {
    using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
    const auto make = [](int surfaceWidth, int surfaceHeight) {
        return Surface(SDL_CreateRGBSurfaceWithFormat(0, surfaceWidth, surfaceHeight, 32, SDL_PIXELFORMAT_XRGB8888),
                       SDL_FreeSurface);
    };
    const Surface screen = make(width, height), sheet = make(sheetColumns * cell, cell);
    for (auto _ : state) {
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            const SDL_Rect from{i % sheetColumns * cell, 0, cell, cell};
            SDL_Rect to{x, y, cell, cell};
            SDL_BlitSurface(sheet.get(), &from, screen.get(), &to);
        }
    }
}
BENCHMARK(SdlCells)->Name("2000 cells/SDL");

}  // namespace
