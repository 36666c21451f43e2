/*
 * Times the drawing of a screen of styled text through RenderText, and the same stretches through
 * direct calls of qz::DrawTextByFont. TextScreen sets up the global font, colour and size
 * settings, and lays its text out and draws it once, so that the timed loops start with a warm
 * cache. Kanji puts another text into the same screen to show what the number of different
 * characters costs.
 */
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "ControlCodes.h"
#include "Game_Database.h"
#include "Game_System.h"
#include "Game_TextObject.h"
#include "GlyphCache.h"
#include "QzChar.h"
#include "QzFont.h"
#include "QzGraphicsClients.h"
#include "ScreenMetrics.h"
#include "SoftwareScreen.h"
#include "TextConvert.h"

// A screen of 640 x 480 full of text in four colours, some of it with an edge, all glyphs cached: through the text
// renderer, and by the library alone, with one call for each stretch of one style.
namespace {

constexpr int width = 640, height = 480, fontSize = 20;

struct Stretch {
    const char* text;
    int color;
    bool edge;
};
constexpr Stretch line[] = {{"The keeper hands you ", 0, false},
                            {"古い灯台の鍵", 1, true},
                            {" and says: ", 2, false},
                            {"気をつけて行け", 3, false}};

struct TextScreen : SoftwareScreen {
    TextScreen() : SoftwareScreen(width, height) {
        qz::SetCharCode(qz::charCode::utf8);
        qz::InitializeFontSystem();
        systemDatabase.types.resize(systemType::textColors + 1);
        // After the resize the last entry is the one at systemType::textColors. Its four rows are
        // the colours 0 to 3 that the stretches name.
        systemDatabase.types.back() = {"Text colours",
                                       {{"Red", 0}, {"Green", 0}, {"Blue", 0}},
                                       {{{255, 255, 255}}, {{255, 80, 60}}, {{90, 220, 110}}, {{255, 215, 90}}}};
        gameSystem.fontSize = fontSize;
        SelectDefaultFont();

        std::string source;
        for (int y = 0; y < height; y += fontSize) {
            for (const auto& [characters, color, edge] : line) {
                // Each stretch sets both its colour and its edge, so nothing carries over from the
                // one before. The second becomes "\c[1]\E" and its characters.
                source += "\\c[" + std::to_string(color) + "]" + (edge ? "\\E" : "\\N") + characters;
            }
            source += '\n';
        }
        text.instant = true;
        text.SetText(ExpandControlCodes({}, source));
        // The layout is needed once for a text; Renderer then repeats only the draw pass.
        RenderText(text, TextPass::Layout);
        RenderText(text, TextPass::Draw);
    }

    Game_TextObject text;
};

void Renderer(benchmark::State& state) {
    TextScreen screen;
    for (auto _ : state) RenderText(screen.text, TextPass::Draw);
}
BENCHMARK(Renderer)->Name("TextScreen/ours");

void LibraryAlone(benchmark::State& state) {
    // Its text isn't drawn in the timed loop, but its constructor prepares the fonts and colours,
    // and GetPaletteColor needs its text.
    const TextScreen screen;
    struct Call {
        int x;
        const char* text;
        uint32_t color;
        int font;
    };
    std::vector<Call> calls;
    // Each stretch starts where the measured width of those before it ends. Fonts, colours and
    // positions are settled here, which leaves only the drawing calls to the timed loop.
    for (int x = 0; const auto& [characters, color, edge] : line) {
        // The edge belongs to the font, so stretches with and without one ask for different fonts.
        const int font = GetCachedFont(0, fontSize, GetTextThickness(), edge, FontSmoothing::GameSetting);
        calls.push_back({x, characters, GetPaletteColor(screen.text, color), font});
        x += qz::MeasureTextByFont(characters, -1, font);
    }
    for (auto _ : state) {
        for (int y = 0; y < height; y += fontSize) {
            for (const Call& call : calls) qz::DrawTextByFont(call.x, y, call.text, call.color, call.font);
        }
    }
}
BENCHMARK(LibraryAlone)->Name("TextScreen/library");

// 600 kanji that all differ, beside 600 that are the same 100 again and again.
void Kanji(benchmark::State& state, int different) {
    constexpr int count = 600, perLine = 30;
    screenMetrics.width = width;
    screenMetrics.height = height;
    TextScreen screen;
    std::u16string source;
    for (int i = 0; i < count; ++i) {
        // Both variants spread over the same range of characters. With 600 the step is 1; with 100
        // it is 6, so the offsets go 0, 6, up to 594, and start over at i = 100.
        source += static_cast<char16_t>(u'一' + i % different * (count / different));
        if (i % perLine == perLine - 1) source += u'\n';
    }
    screen.text.SetText(ExpandControlCodes({}, WideToUtf8(source)));
    // The new text needs a layout of its own, and two draws come before the timed ones to keep the
    // cost of first use out of the result.
    for (const TextPass pass : {TextPass::Layout, TextPass::Draw, TextPass::Draw}) RenderText(screen.text, pass);
    for (auto _ : state) RenderText(screen.text, TextPass::Draw);
}
BENCHMARK_CAPTURE(Kanji, , 600)->Name("ManyKanji/ours");
BENCHMARK_CAPTURE(Kanji, , 100)->Name("ManyKanji/few");

}  // namespace
