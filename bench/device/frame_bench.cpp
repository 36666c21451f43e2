/*
 * Measures the processor's time for drawing and presenting a frame, through the library for each
 * of its two graphics interfaces and through SDL's renderer. StartLibrary sets the environment and
 * the library's settings and then initializes it, and both benchmarks call it first, so that they
 * run on the same OpenGL driver. Each then cuts cells from one sheet, draws them at the places
 * that PositionOf gives, and ends the library.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <vector>

#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "testing_graphics.h"

// What a frame on a graphics card costs the processor: 2,000 blended cells of one picture, and the present. The driver
// is told to leave out the work that a card would do.
namespace {

constexpr int width = 640, height = 480, cell = 32, cells = 2000, sheetColumns = 8, opacity = 200;

// A row has 20 cells and the screen 15 rows: cell 25 is at 160, 32, and cell 300 begins again at
// the top left. So 2,000 cells cover the screen more than six times.
SDL_Point PositionOf(int i) { return {i * cell % width, i * cell / width * cell % height}; }

bool StartLibrary(qz::GraphicsApi api = qz::GraphicsApi::Direct3D11) {
    // The variables have to be set before the library starts, as SDL and the OpenGL driver read
    // them when they are loaded or initialized.
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    setenv("SDL_AUDIODRIVER", "dummy", true);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", true);
    setenv("GALLIUM_NOOP", "1", true);
    win::testing::graphics.allowSoftwareOpenGl = win::testing::graphics.skipSelfCheck = true;
    qz::SetLogOutputEnabled(false);
    qz::ChangeWindowMode(true);
    qz::RequestScreenMode(width, height, 32, 0);
    // Otherwise a present could wait for the display, and the wait would be measured.
    qz::SetVSyncWait(false);
    qz::SetAllowDirect3D11(api == qz::GraphicsApi::Direct3D11);
    // The second test finds a start that succeeded with another interface than the wanted one.
    return qz::InitializeLibrary() == 0 && qz::graphicsSystem.api == api;
}

void OurFrame(benchmark::State& state, qz::GraphicsApi api) {
    // SkipWithError doesn't return. The loop below then makes no rounds, and the library is still
    // ended.
    if (!StartLibrary(api)) state.SkipWithError("There is no OpenGL 3.3.");
    // Applies to graphs made from here on, so it stands before the sheet is made.
    qz::newGraphSettings.alphaChannel = true;
    const int sheet = qz::MakeEmptyGraph(sheetColumns * cell, cell);
    std::vector<int> graphs;
    for (int i = 0; i < sheetColumns; ++i) graphs.push_back(qz::CreateDerivedGraph(i * cell, 0, cell, cell, sheet));
    qz::SelectDrawTarget(qz::backScreen);
    qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, opacity);
    for (auto _ : state) {
        qz::ClearDrawTarget();
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            qz::DrawGraphAt(x, y, graphs[i % sheetColumns], true);
        }
        qz::PresentBackScreenDirect();
    }
    qz::TerminateLibrary();
}
BENCHMARK_CAPTURE(OurFrame, , qz::GraphicsApi::Direct3D11)->Name("DeviceFrame/ours");
BENCHMARK_CAPTURE(OurFrame, , qz::GraphicsApi::Direct3D9)->Name("DeviceFrame/Direct3D9/ours");

void SdlFrame(benchmark::State& state) {
    StartLibrary();  // for the same driver
    // SDL's renderer makes a context of its own current. The library's is kept here and set again
    // before TerminateLibrary.
    SDL_Window* const ourWindow = SDL_GL_GetCurrentWindow();
    const SDL_GLContext ourContext = SDL_GL_GetCurrentContext();
    // Drops the attributes set for the library's window, so that SDL's window starts from the
    // defaults.
    SDL_GL_ResetAttributes();
    SDL_SetHint(SDL_HINT_RENDER_DRIVER, "opengl");
    // SDL turns batching off by itself when a hint names the driver, so it is asked for here.
    SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
    SDL_Window* window = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_OPENGL);
    SDL_Renderer* renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_ACCELERATED);
    if (!renderer) state.SkipWithError(SDL_GetError());
    SDL_Texture* sheet =
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, sheetColumns * cell, cell);
    SDL_SetTextureBlendMode(sheet, SDL_BLENDMODE_BLEND);
    // Matches the opacity of the blend mode in OurFrame.
    SDL_SetTextureAlphaMod(sheet, opacity);
    for (auto _ : state) {
        SDL_RenderClear(renderer);
        for (int i = 0; i < cells; ++i) {
            const auto [x, y] = PositionOf(i);
            const SDL_Rect from{i % sheetColumns * cell, 0, cell, cell}, to{x, y, cell, cell};
            SDL_RenderCopy(renderer, sheet, &from, &to);
        }
        SDL_RenderPresent(renderer);
    }
    // Destroys the texture too.
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_ResetHint(SDL_HINT_RENDER_DRIVER);
    SDL_GL_MakeCurrent(ourWindow, ourContext);
    qz::TerminateLibrary();
}
BENCHMARK(SdlFrame)->Name("DeviceFrame/SDL_RenderCopy");
// The same measurement under a second name, so that each of our two frames has its partner.
BENCHMARK(SdlFrame)->Name("DeviceFrame/Direct3D9/SDL_RenderCopy");

}  // namespace
