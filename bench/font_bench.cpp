/*
 * Measures text from the font cache: drawing a page of it, the bare copies of the same pictures,
 * measuring the characters, and the making of a new font. Each benchmark holds a Page, which sets
 * up the screen, the font system and the font, and takes them down at its end. CachedText and
 * CopiesAlone put the same characters at the same cells, so the difference between them is the
 * cost around the copies.
 */
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "QzChar.h"
#include "QzGraphicsClients.h"
#include "QzTextDraw.h"
#include "SoftwareScreen.h"

// A screen of 1,000 cached characters in the smooth type with an edge that games use, drawn one by one as messages are,
// beside the bare copies of their pictures.
namespace {

using namespace qz;

// A cell is 22 pixels wide and high: the size of 20 and an edge on both sides.
constexpr int columns = 40, rows = 25, size = 20, edge = 1, step = size + 2 * edge;
constexpr int differentCharacters = 160;
constexpr uint32_t color = 0xFFFFFF, edgeColor = 0x202040;

struct Page {
    Page() {
        SetCharCode(charCode::utf8);
        InitializeFontSystem();
        // Room for more glyphs than the page has, so none has to give way to another while it is
        // drawn.
        SetFontCacheGlyphCount(170);
        font = CreateFontToHandle("MS Gothic", size, 5, QZ_FONTTYPE_ANTIALIASING_EDGE_8X8, charSet::utf8, edge);
    }
    ~Page() { EndFontSystem(); }

    // Half kana, half kanji.
    static char16_t CodeAt(int place) {
        // As 7 and 160 have no common factor, 160 places in a row give each number once. Odd
        // numbers choose one of 80 kana, even ones one of 20 kanji: place 2 gives 14 and so 宝,
        // place 3 gives 21 and so the kana ten after あ.
        const int number = place * 7 % differentCharacters;
        return number % 2 ? u'あ' + number / 2 : u"勇者魔王剣盾鎧宝箱町村城森洞窟海船旅仲間"[number / 2 % 20];
    }
    static std::string TextAt(int place) { return WideToNarrow(std::u16string(1, CodeAt(place))); }

    // Made before the constructor's body and destroyed after the destructor's, so the screen is
    // there as long as the font system.
    SoftwareScreen screen{columns * step, rows* step + edge};
    int font;
};

// Each call draws so many characters.
void CachedText(benchmark::State& state, int atOnce) {
    const Page page;
    // `atOnce` has to divide the number of columns, or a text would run over the end of a row.
    std::vector<std::string> texts(columns * rows / atOnce);
    for (int i = 0; i < columns * rows; ++i) texts[i / atOnce] += Page::TextAt(i);
    for (auto _ : state) {
        for (int i = 0; const std::string& text : texts) {
            // Here `i` is the place of the text's first character: place 45 is column 5 of row 1,
            // at 110, 22.
            DrawTextByFont(i % columns * step, i / columns * step, text.c_str(), color, page.font, edgeColor);
            i += atOnce;
        }
    }
}
BENCHMARK_CAPTURE(CachedText, , 1)->Name("CachedText/ours");
BENCHMARK_CAPTURE(CachedText, , columns)->Name("CachedText by lines/ours");

void CopiesAlone(benchmark::State& state) {
    const Page page;
    FontHandle& font = *GetFontHandleRecord(page.font);
    struct Picture {
        MemImg image;
        int x, y;
    };
    // Has its full size from the start, because `pictures` keeps pointers to its elements.
    std::vector<Picture> bySlot(font.cache.slots.size());
    std::vector<const Picture*> pictures;
    for (int i = 0; i < columns * rows; ++i) {
        FontCacheGlyph& glyph = *FindGlyphEntry(font, {Page::CodeAt(i)}).glyph;
        // The glyph's index among the cache's slots, so a character that returns shares one
        // picture.
        Picture& picture = bySlot[&glyph - font.cache.slots.data()];
        pictures.push_back(&picture);
        if (MemImgCreate(picture.image, glyph.width, glyph.height, {.alpha = true}) < 0) continue;
        const uint32_t* pixels = PaintGlyphPicture(font, glyph, {color, edgeColor}, MemImgColorType::RGB32);
        for (int y = 0; y < glyph.height; ++y) {
            // Copied row by row, as the painted rows follow each other without gaps while the
            // image has its own row distance.
            std::copy_n(pixels + y * glyph.width, glyph.width, reinterpret_cast<uint32_t*>(picture.image.Row(y)));
        }
        picture.x = glyph.x;
        picture.y = glyph.y;
    }
    for (auto _ : state) {
        for (int i = 0; const Picture* picture : pictures) {
            // The glyph's offset within its cell is added here.
            MemImgBlit(softwareScreens.target, picture->image, i % columns * step + picture->x,
                       i / columns * step + picture->y, true);
            ++i;
        }
    }
}
BENCHMARK(CopiesAlone)->Name("CachedText/copies alone");
BENCHMARK(CopiesAlone)->Name("CachedText by lines/copies alone");

void MeasureCharacters(benchmark::State& state) {
    const Page page;
    std::vector<std::string> texts;
    for (int i = 0; i < columns * rows; ++i) texts.push_back(Page::TextAt(i));
    for (auto _ : state) {
        for (const std::string& text : texts) benchmark::DoNotOptimize(MeasureTextByFont(text.c_str(), -1, page.font));
    }
}
BENCHMARK(MeasureCharacters)->Name("1000 cached characters measured");

void NewFont(benchmark::State& state) {
    // Sets up the font system; its own font isn't used.
    const Page page;
    for (auto _ : state) {
        // A font made anew in each round has none of the ten characters yet, so measuring the text
        // has to fetch them all.
        const int font = CreateFontToHandle("Meiryo", size, 5, QZ_FONTTYPE_ANTIALIASING_EDGE_8X8, charSet::utf8, edge);
        MeasureTextByFont("勇者は宝箱の鍵を得た", -1, font);
        DeleteGraphHandle(font);
    }
}
BENCHMARK(NewFont)->Name("a new font and 10 new characters");

}  // namespace
