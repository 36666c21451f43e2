/*
 * Checks how text is measured, placed and drawn with a font handle, both by software and from a
 * cache texture. The software tests draw onto a small screen and compare it as rows of characters
 * or as single pixels. With a GlyphDevice alive, the tests compare the list of uploads and draws
 * that reach the device instead, and reading that list empties it. Other tests cover draw state,
 * mask, image glyphs, extreme numbers and allocations. Most fonts come from SmallFont, whose few
 * glyphs and kerning pairs keep the expected numbers easy to work out by hand.
 */
#include <cmath>
#include <numbers>

#include "FontTest.h"
#include "QzMask.h"
#include "QzTextDraw.h"

// This belongs to the sanitizer runtime and is declared by hand, so the tests link only in a build
// with such a runtime.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                         void (*)(const volatile void*));

namespace {

using namespace qz;
using TextTest = FontTest;

constexpr double quarter = std::numbers::pi / 2;

TEST_F(TextTest, IsMeasuredByItsLongestLine) {
    Start();
    const int font = SmallFont().Create();
    // The widths follow from L = 4, T = 4, 𠮷 = 3 and a space of 2, with kerning of -2 for LT and
    // +1 for TL. So "LT" is 4 - 2 + 4 = 6 and "TL" is 4 + 1 + 4 = 9. The length counts bytes: 4 of
    // "L𠮷" cut the second character short, which then adds nothing.
    const struct {
        const char* text;
        int length, width;
    } cases[] = {
        {"", -1, 0},         {nullptr, -1, 0}, {"L L", -1, 10},   {"LT", -1, 6},           {"TL", -1, 9},
        {"L\nLL\nL", -1, 8}, {"L?L", -1, 8},   {"LLL", 2, 8},     {"L𠮷", -1, 7},          {"L𠮷", 4, 4},
        {"LL", 0, 0},        {"LL", 99, 8},    {"L\x80L", -1, 4}, {"TL\U000E0100", -1, 5},  // kerned, but missing
    };
    for (const auto& c : cases) EXPECT_EQ(MeasureTextByFont(c.text, c.length, font), c.width) << &c - cases;

    // The array ends in half a surrogate pair and has no terminator, so the 2 that is passed must
    // stop the reading. The half adds no width.
    const char16_t unended[] = {'L', 0xD842};
    EXPECT_EQ(MeasureTextByFontW(unended, 2, -1, font), 4);
    EXPECT_EQ(MeasureTextByFontW(u"L𠮷L", 0, -1, font), 11);
    // Three units are L and both halves of 𠮷, 4 + 3.
    EXPECT_EQ(MeasureTextByFontW(u"L𠮷L", 0, 3, font), 7);
    EXPECT_EQ(MeasureScaledTextByFontW(2.5, u"LT", 0, -1, font), 15);
    EXPECT_EQ(MeasureTextByFont(std::string(3000, 'L').c_str(), -1, font), 12000);
    SetFontHandleSpace(2, font);
    // The sum is 4 + 2 for L and 0 + 2 for the missing character.
    EXPECT_EQ(MeasureTextByFont("L?", -1, font), 8) << "after the last one too, and for a missing one";
    EXPECT_EQ(MeasureTextByFont("L", -1, font + 1), -1);
}

TEST_F(TextTest, CountsItsLinesAndTellsWhereEachCharacterStands) {
    Start();
    MadeFont made = SmallFont();
    made.baseLineShift = 2;
    const int font = made.Create();
    const TextCharacter text[] = {{'L'}, {'\n'}, {'L'}, {U'𠮷'}};
    EXPECT_EQ(MeasureFontText(Record(font), text, {}).Size(false), (SIZE{7, 8}));
    SetFontHandleLineSpace(20, font);
    const TextExtent extent = MeasureFontText(Record(font), text, {.vertical = true});
    // Without a set line space the two lines made 4 + 4 = 8. Now the first takes 20 and the last
    // still 4, and vertical text turns this into its width.
    EXPECT_EQ(std::pair(extent.Size(true), extent.lines), std::pair(SIZE{24, 7}, 2));

    const auto records = ListCharacterRecords(Record(font), text, {.x = 100, .y = 50, .scaleX = 2});
    // The line break has a record too, with no width, so records and characters keep the same
    // index.
    ASSERT_EQ(records.size(), 4);
    EXPECT_EQ(records[1].width, 0);
    const auto& [own, x, y, width, height] = records[3];
    // The scale applies to the advance of the L before it, 100 + 2 * 4 = 108, and to its own
    // width, 2 * 3 = 6. The second line starts at 50 + 20.
    EXPECT_EQ(std::tuple(own, x, y, width, height), std::tuple("𠮷", 108, 70, 6, 20));

    DrawTextByFont(0, 0, "L", white, font);
    EXPECT_EQ(TakeScreen(3, 4), (Rows{"#..", "#..", "###", "..."})) << "half of the shift higher";
}

TEST_F(TextTest, IsDrawnInEveryFormBySoftware) {
    Start();
    MadeFont made = SmallFont();
    // With lines of 4, the T of a second line shows from row 5, since the top row of these glyphs
    // is empty.
    made.height = 4;
    const int font = made.Create();
    // Vertical text turns its glyphs clockwise and sets each further line to the left, so T ends
    // up at x = 0 while L stays at 4. A negative scale mirrors the text to the left of its start.
    const struct {
        std::function<int()> draw;
        Rows picture;
    } cases[] = {
        {[&] { return DrawTextByFont(1, 0, "LT\nT", white, font); },
         {"......", ".#.###", ".#..#.", ".####.", "......", ".###..", "..#..."}},
        {[&] { return DrawTextByFontW(-1, -2, u"TLL", 2, white, font); }, {"#...#....", "#...###.."}},
        {[&] { return DrawTextByFont(4, 0, "L\nT", white, font, 0, true); }, {"..#.###", "###.#..", "..#.#.."}},
        {[&] { return DrawScaledTextByFontW(0, 0, 2, 1, u"L", -1, white, font); },
         {"......", "##....", "##....", "######"}},
        {[&] { return DrawScaledTextByFontWF(4.5, 0, -1, 1, u"L", -1, white, font); },
         {"....", "...#", "...#", ".###"}},
        {[&] { return DrawRotatedTextByFontW(2, 2, 1, 1, 2, 3, 0, white, font, 0, false, u"T", 1); },
         {"###", ".#.", ".#."}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.draw(), 0);
        EXPECT_EQ(TakeScreen(c.picture[0].size(), c.picture.size()), c.picture) << &c - cases;
    }
    // Empty text succeeds before the handle matters, so even -1 is accepted here.
    EXPECT_EQ(DrawTextByFontW(0, 0, u"", -1, white, -1), 0);
    EXPECT_EQ(DrawTextByFont(0, 0, "L", white, -1), -1);
    EXPECT_EQ(DrawTextByFontW(0, 0, u"L", 1, white, -1), -1);
    EXPECT_THAT(TakeLog(), testing::EndsWith("フォントハンドル値が異常です\n"));
}

TEST_F(TextTest, MixesBodyAndEdgeByTheirLevels) {
    Start();
    const MadeFont made{.glyphs = {{'x', {"#8"}}}, .depthCode = 1};
    DrawTextByFont(0, 0, "x", white, made.Create());
    EXPECT_EQ(std::pair(PixelAt(0, 0), PixelAt(1, 0)), std::pair(0xEFEFEFu, 0x7F7F7Fu));
    // The edge takes one pixel on each side, so text drawn at 0,4 has its body from 1,5 on.
    DrawTextByFont(0, 4, "x", 0x00FF00, made.Create(1), red);
    // The second pixel has alpha 233, and 140 of its 256 parts are the body's.
    EXPECT_EQ((std::vector{PixelAt(0, 5), PixelAt(1, 5), PixelAt(2, 5), PixelAt(3, 5)}),
              (std::vector<uint32_t>{0xEF0000, 0x00FF00, 0x697E00, 0x7F0000}));
}

TEST_F(TextTest, ObeysTheDrawState) {
    Start();
    const int font = SmallFont().Create();
    DrawRectangle(0, 0, 64, 32, 0x000080, true);
    ChangeDrawBlendMode(BlendMode::Alpha, 128);
    SetBrightColor(255, 0, 255);
    SetDrawClipRect(0, 0, 4, 32);
    // Yellow under a magenta brightness leaves red, 0xFF0000. Half of that over half of the blue
    // 0x80 gives 0x7F0040.
    DrawTextByFont(0, 0, "LT", 0xFFFF00, font);
    DrawTextByFont(0, 8, "L", 0xFFFF00, font);
    DrawTextByFont(0, 16, "LT", PackScreenColor(0, 0, 0), font);
    // The second L now starts at x = 2, on the foot of the first. Blending each glyph by itself
    // would darken the blue twice there.
    SetFontHandleSpace(-2, font);
    DrawTextByFont(0, 24, "LL", 0xFFFF00, font);
    EXPECT_EQ(PixelAt(0, 1), 0x7F0040);
    EXPECT_EQ(PixelAt(0, 9), 0x7F0040) << "alone as among others";
    EXPECT_EQ(PixelAt(2, 27), 0x7F0040) << "once, where two glyphs overlap";
    EXPECT_EQ(PixelAt(0, 17), 0x000040) << "black is no key colour";
    // The first pixel has no ink. The second belongs to the T, which spans 2 to 4, but the clip
    // area ends before 4.
    EXPECT_EQ(std::pair(PixelAt(1, 1), PixelAt(4, 1)), std::pair(0x80u, 0x80u));
    EXPECT_EQ(MemImgGetDrawState().bright, 0xFF00FF);
}

TEST_F(TextTest, MultipliesOnlyWhereItHasInk) {
    Start();
    const int font = MadeFont{.glyphs = {{'x', {"##", "##"}}}, .depthCode = 1}.Create();
    // The glyph is a block of 2 x 2, so at scale 2 it covers 16 pixels. Empty parts of a turned or
    // scaled picture must not count as black, or the multiplication would change the white around
    // them.
    const struct {
        double scale, angle;
        int inkedPixels;
    } cases[] = {{1, 0, 4}, {2, 0, 16}, {1, quarter, 4}, {2, -quarter, 16}};
    for (const auto& c : cases) {
        // The mode is reset first, otherwise the white rectangle would be multiplied with the last
        // picture and leave it standing.
        ChangeDrawBlendMode(BlendMode::None, 0);
        DrawRectangle(0, 0, 64, 32, white, true);
        ChangeDrawBlendMode(BlendMode::Multiply, 255);
        DrawRotatedTextByFont(16, 16, c.scale, c.scale, 0, 0, c.angle, red, font, 0, false, "x");
        int changed = 0;
        for (int i = 0; i < 32 * 32; ++i) changed += PixelAt(i % 32, i / 32) != white;
        EXPECT_EQ(changed, c.inkedPixels) << &c - cases;
    }
}

TEST_F(TextTest, ComesOutAlikeGlyphByGlyphAndThroughTheWorkImage) {
    for (const auto colorType : {MemImgColorType::RGB32, MemImgColorType::RGB16}) {
        Start(64, 32, colorType);
        const uint32_t colors[] = {PackScreenColor(250, 200, 90), PackScreenColor(0, 0, 0),
                                   PackScreenColor(9, 99, 199)};
        for (const int type : {0, 1, 34, 35}) {
            const int font = CreateFontToHandle(nullptr, 20, 5, type, charSet::utf8, 2);
            for (int turn = 0; turn < 7; ++turn) {
                ChangeDrawBlendMode(BlendMode::None, 0);
                DrawRectangle(0, 0, 64, 32, PackScreenColor(60, 120, 180), true);
                ChangeDrawBlendMode(static_cast<BlendMode>(turn % 5), 150);
                const uint32_t color = colors[turn * turn % 5 % 3], edge = colors[turn % 2];
                DrawTextByFont(0, 0, "鍵", color, font, edge);
                // A turn by 0 at scale 1 must give the same pixels as the plain call, although the
                // two take different ways to the screen. It is drawn 32 further right, so that
                // both halves of the screen can be compared.
                DrawRotatedTextByFont(32, 0, 1, 1, 0, 0, 0, color, font, edge, false, "鍵");
                for (int i = 0; i < 32 * 32; ++i) {
                    ASSERT_EQ(PixelAt(i % 32, i / 32), PixelAt(32 + i % 32, i / 32)) << type << " " << turn;
                }
            }
        }
        // The font system has to end here because the next colour type starts it anew.
        EndFontSystem();
    }
}

TEST_F(TextTest, ShowsItsVisiblePartWhateverItsSizeAndPlace) {
    Start(8, 4);
    const int font = SmallFont().Create();
    std::string text;
    // Each pair advances by 4 - 2 + 4 + 1 = 7, so the start at -7 * 3000 brings the L of a pair
    // exactly to x = 0.
    for (int i = 0; i < 4000; ++i) text += "LT";
    DrawTextByFont(-7 * 3000, 0, text.c_str(), white, font);
    EXPECT_EQ(TakeScreen(8, 4), (Rows{"........", "#.###..#", "#..#...#", "####...#"}));

    // No picture is checked for these. The calls only have to come back, though NaN and 1e30 fit
    // no int and a scale of 0 can't be inverted.
    const double wild[] = {0, 1e-9, -3, 1e30, NAN};
    for (const double a : wild) {
        for (const double b : wild) {
            DrawScaledTextByFontF(a, b, b, a, "LT\nL", white, font, 0, a < 0);
            DrawRotatedTextByFont(INT32_MAX, INT32_MIN, a, b, b, a, a + b, white, font, 0, b < 0, "LTL");
            DrawRotatedTextByFont(2, 2, a, b, 0, 0, 1, white, font, 0, false, "LTL");
        }
    }
    // Sums of such spaces overflow an int, yet drawing has to succeed and the width below must
    // stay positive.
    SetFontHandleSpace(INT32_MAX, font);
    SetFontHandleLineSpace(INT32_MIN, font);
    EXPECT_EQ(DrawTextByFont(INT32_MAX, INT32_MIN, "LL\nLL\nL", white, font, 0, true), 0);
    EXPECT_GT(MeasureTextByFont("LLL", -1, font), 0);
}

TEST_F(TextTest, GoesThroughTheMaskWithAllItsLines) {
    Start();
    const int font = SmallFont().Create();
    SetupMaskScreen();
    ClearMaskScreen(false);
    // Only the first column of the mask is set, and it hides what is drawn there: L loses its stem
    // and T its left end. The empty line counts as well, so T shows in row 2 * 6 + 1 = 13.
    for (int y = 0; y < maskScreen.height; ++y) maskScreen.pixels[y * maskScreen.width] = 1;
    DrawTextByFont(0, 0, "L\n\nT", white, font);
    EnableMaskScreen(false);
    const Rows drawn = TakeScreen(3, 14);
    EXPECT_EQ(std::tuple(drawn[1], drawn[3], drawn[13]), std::tuple("...", ".##", ".##"));
}

TEST_F(TextTest, ClearsAroundItsInkOnRequest) {
    Start();
    DrawRectangle(0, 0, 64, 32, red, true);
    const TextCharacter text[] = {{'T'}};
    // The area ends above row 3 and so cuts off the foot of the T. Within the box of the remaining
    // ink the gaps turn black, while the red outside it stays.
    WriteTextToImage(Record(SmallFont().Create()), text, {}, {white}, softwareScreens.target, {0, 0, 99, 3}, false);
    EXPECT_EQ(TakeScreen(4, 4), (Rows{"oooo", "###o", ".#.o", "oooo"}));
}

TEST_F(TextTest, ShowsImageGlyphsInItsColour) {
    Start();
    const int font = SmallFont().Create(), block = MakeEmptyGraph(2, 2);
    FillGraphColor(block, 255, 255, 255, 255);
    EXPECT_EQ(AddImageGlyph(font, "T", block, 9, 9, 9), 0);
    // This replaces the first image for T instead of adding another, and its offset and advance
    // are the ones that count below.
    EXPECT_EQ(AddImageGlyphW(font, u"T", block, 1, 0, 3), 0);
    ChangeDrawBlendMode(BlendMode::Add, 255);
    // The block stands at 1 + 1 = 2 and L at 1 + 3 = 4, without the kerning that the font's own T
    // would have.
    DrawTextByFont(1, 0, "TL", red, font);
    EXPECT_NE(PixelAt(2, 0) & red, 0);
    EXPECT_EQ(PixelAt(2, 0), PixelAt(4, 1));
    EXPECT_EQ(drawState.brightColor, white);

    // These are 255 characters, 256 with T, and that is the limit: the next one is refused.
    for (char16_t code = 0x100; code < 0x1FF; ++code) {
        ASSERT_EQ(AddImageGlyphW(font, std::u16string{code}.c_str(), block, 0, 0, 1), 0);
    }
    EXPECT_EQ(AddImageGlyph(font, "x", block, 0, 0, 1), -1);
}

// It is a global because the hook is a plain function pointer and can't capture anything.
int allocations = 0;

TEST_F(TextTest, AllocatesNothingForCachedCharacters) {
    Start();
    const int font = CreateFontToHandle(nullptr, 16, 5, 35, charSet::utf8);
    // Any further call to be checked belongs in here, so that the first round fills the caches for
    // it before the counting starts.
    const auto draw = [&](uint32_t color) {
        DrawTextByFont(0, 0, "剣", color, font);
        DrawTextByFontW(0, 0, u"剣a\n𠮷", -1, color, font);
        DrawTextByFont(0, 0, "a剣", color, font, 0, true);
        DrawScaledTextByFontF(0, 0, 2, 2, "剣", color, font);
        DrawRotatedTextByFont(9, 9, 1, 1, 0, 0, 1, color, font, 0, false, "剣");
        DrawTextDefaultFont(0, 0, "a", color);
        return MeasureTextByFont("剣a𠮷", -1, font) + MeasureTextDefaultFont("a", -1);
    };
    draw(white);
    const int blocks = GetLibMemoryBlockCount();
    // The hooks go in after the first round, which may allocate. The hook itself must not
    // allocate, or it would call itself.
    __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { ++allocations; },
                                              [](const volatile void*) {});
    draw(white);
    draw(red);
    draw(0);
    EXPECT_EQ(allocations, 0);
    EXPECT_EQ(GetLibMemoryBlockCount(), blocks);
    // New characters have to allocate. Without this check a hook that never runs would pass as
    // well.
    MeasureTextByFont("新しい", -1, font);
    EXPECT_GT(allocations, 0) << "the count works";
}

// In a cell of 16 at the top left of a half of 16 x 16, "L" is 5 x 5 with its edge and begins one row down.
TEST_F(TextTest, IsDrawnInEveryFormFromATexture) {
    Start();
    GlyphDevice device;
    const int font = SmallFont().Create(1, {.wantedGlyphCount = 1});
    // Measuring already puts L into the cache, so its two uploads, body and edge, don't turn up
    // among the draws below.
    MeasureTextByFont("L", -1, font);
    EXPECT_EQ(device.Calls(), (Rows{"upload 16x16 at 0,0", "upload 16x16 at 16,0"}));
    // Each text gives the texel where the source begins and the target area. On whole pixels the 5
    // x 5 glyph is copied from 1,1 to 20,11. Otherwise one free texel is taken along on each side,
    // which gives 7 x 7 from 19,10, and at a scale of 2 x 3 it covers 14 x 21.
    const struct {
        TextPlacement place;
        std::string body;
    } cases[] = {
        {{}, "1,1 on 20,11 to 25,16"},
        {{.wholePixels = false}, "0,0 on 19,10 to 26,17"},
        {{.scaled = true, .scaleX = 2, .scaleY = 3}, "0,0 on 18,10 to 32,31"},
        {{.vertical = true}, "0,0 on 28,9 to 12,41 within 21,10 to 28,15"},
        {{.wholePixels = false, .vertical = true}, "0,0 on 28,9 to 21,16"},
        {{.vertical = true, .scaled = true, .scaleX = 2}, "0,0 on 36,9 to 22,16 within 21,8 to 37,17"},
        {{.wholePixels = false, .rotated = true}, "0,0 on 19,10 to 26,17"},
        {{.scaleX = 2, .rotated = true, .centerX = 1, .angle = quarter}, "0,0 on 20,6 to 13,20"},
        {{.wholePixels = false, .vertical = true, .rotated = true}, "0,0 on 28,9 to 21,16"},
        {{.vertical = true, .scaled = true, .scaleX = 2, .rotated = true, .centerX = 3, .centerY = 2},
         "0,0 on 30,7 to 16,14"},
    };
    const TextCharacter text[] = {{'L'}};
    // With one part chosen, each case gives a single call to compare.
    textDrawPart = TextDrawPart::Body;
    for (auto [place, body] : cases) {
        place.x = 20;
        place.y = 10;
        DrawGlyphGraphs(Record(font), text, place, {white, red});
        EXPECT_EQ(device.Calls(), Rows{"FFFFFF " + body});
    }
    textDrawPart = TextDrawPart::Edge;
    // Without aligned pixel centres every target moves by half a pixel, from 19,10 to 18.5,9.5.
    // The source at 16,0 is the edge half of the texture.
    graphicsSystem.device.pixelCentersAligned = false;
    DrawRotatedTextByFont(20, 10, 1, 1, 0, 0, 0, white, font, red, false, "L");
    EXPECT_EQ(device.Calls(), Rows{"FF0000 16,0 on 18.5,9.5 to 25.5,16.5"});
}

TEST_F(TextTest, KeepsATextureInStepWithItsDraws) {
    Start();
    GlyphDevice device;
    const int font = SmallFont().Create(1, {.wantedGlyphCount = 1});
    const std::string uploads[] = {"upload 16x16 at 0,0", "upload 16x16 at 16,0"};
    SetBrightColor(255, 128, 0);
    // Both letters share the only cell, so T has to be drawn before the upload of L replaces it.
    // The space causes no call, but its 2 + 2 pixels bring L to 6 + 4 = 10.
    DrawTextByFont(0, 0, "T L", white, font, red);
    EXPECT_EQ(device.Calls(),
              (Rows{uploads[0], uploads[1], "FF0000 17,1 on 0,1 to 5,6", "FF8000 1,1 on 0,1 to 5,6", uploads[0],
                    uploads[1], "FF0000 17,1 on 10,1 to 15,6", "FF8000 1,1 on 10,1 to 15,6"}));
    EXPECT_EQ(drawState.brightColor, 0xFF8000);

    DeleteAllGraphHandles();
    // L is still in the cell from the last draw, so only its edge and body are drawn, with no
    // upload.
    DrawTextByFont(0, 0, "L", white, font);
    EXPECT_EQ(device.Calls().size(), 2) << "the cache is still there";
    // This does take the cache textures away, and the next draw must fill them again.
    DeleteLibraryOwnedGraphs();
    // A device that can't subtract gets the text between two boxes over its area.
    graphicsSystem.device.subtracts = false;
    ChangeDrawBlendMode(BlendMode::Subtract, 255);
    DrawTextByFont(0, 0, "L", white, font);
    EXPECT_THAT(device.Calls(), testing::ElementsAre(uploads[0], uploads[1], "box", testing::_, testing::_, "box"));
    EXPECT_EQ(GetGraphHandleCount(), 2);

    // While the graphics run on a device, a font that is cached only in memory can't be drawn.
    EXPECT_EQ(DrawTextByFont(0, 0, "L", white, SmallFont().Create(0, {.memoryCacheOnly = true})), -1);
    device.exists = false;
    EXPECT_EQ(MeasureTextByFont("L", -1, font), -1);
}

}  // namespace
