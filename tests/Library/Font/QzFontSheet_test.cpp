/*
 * Draws one page of text with real fonts and compares it with a stored picture. Show draws a
 * sample and returns the x of the next, so the sections build their rows from left to right and
 * step y themselves. The fonts aren't deleted one by one; they stay until TearDown ends the font
 * system. ShowFaces changes the default font and ShowForms the blend mode, and both changes
 * outlast their section.
 */
#include "FontTest.h"
#include "StoredPicture.h"
#include "testing.h"

// Real fonts in every type, size and edge, beside a sheet that was looked at with care.
namespace {

using namespace qz;

constexpr uint32_t paper = 0x3A5068, ink = 0xFFFFFF, edgeInk = 0x101020, gold = 0xFFD860;
constexpr int sheetWidth = 800, sheetHeight = 610;
// Adding 1 to one of these gives the same type with an edge.
constexpr int plainTypes[] = {0, 2, 18, 34, 50};

int Gothic(int size, int type, int edge = 1, int thickness = 5, bool italic = false) {
    return CreateFontToHandle("MS Gothic", size, thickness, type, charSet::utf8, edge, italic);
}

// Gives where the next one begins.
int Show(int x, int y, const std::string& text, int font, uint32_t color = ink) {
    EXPECT_EQ(DrawTextByFont(x, y, text.c_str(), color, font, edgeInk), 0) << text;
    return x + MeasureTextByFont(text.c_str(), -1, font) + 8;
}

void ShowTypes(int y) {
    for (const int type : plainTypes) {
        for (const int edge : {0, 1}) {
            Show(8 + edge * 360, y, std::to_string(type + edge) + " 勇者は鍵を見つけた。Jumpy quiz!",
                 Gothic(18, type + edge));
        }
        y += 24;
    }
}

void ShowSizes(int y) {
    for (const int type : {0, 34}) {
        int x = 8;
        // Larger sizes start higher, 8 at y + 56 and 64 at y, so that they share one lower line.
        // The rows are 68 apart, which leaves 4 between them.
        for (const int size : {8, 10, 12, 14, 16, 20, 24, 32, 48, 64})
            x = Show(x, y + 64 - size, "永あg", Gothic(size, type));
        y += 68;
    }
}

void ShowEdges(int y) {
    for (const int type : {1, 35}) {
        int x = 8;
        // The start rises by one pixel for each pixel of edge, from y + 8 to y. Taking 4 off
        // leaves half of the gap that Show adds.
        for (int edge = 1; edge <= 9; ++edge) x = Show(x, y + 9 - edge, "剣Ry", Gothic(24, type, edge), gold) - 4;
        y += 46;
    }
}

void ShowFaces(int y) {
    const auto face = [](const char* name, int thickness = 5, bool italic = false) {
        return CreateFontToHandle(name, 20, thickness, 34, charSet::utf8, 0, italic);
    };
    int x = Show(8, y, "太字 Bold", Gothic(20, 34, 0, 7));
    x = Show(x, y, "斜体 Italic", Gothic(20, 34, 0, 5, true));
    x = Show(x, y, "プロポーショナル Will", face("Yu Gothic UI"));
    Show(x, y, "𩸽 葛\U000E0100葛 ｶﾅ ①♪→ éñß", face("ＭＳ ゴシック"));

    // Uses up the three tries for one font, so the default font becomes the built-in one. It comes
    // after the faces above are made, and the new size then forces the default font to be made
    // again.
    win::testing::FailCall("CreateFontW", 1, 3);
    SetDefaultFontSize(17);
    std::string ascii;
    for (char code = ' '; code < 127; ++code) ascii += code;
    // The characters include a percent sign, so they go in as an argument and not as the format.
    DrawFormatText(8, y + 30, ink, "%s", ascii.c_str());
}

void ShowForms(int y) {
    const int font = Gothic(20, 35, 2);
    const char* text = "宝箱 Gold";
    DrawTextByFont(40, y, "縦に Down\n二列目", ink, font, edgeInk, true);
    DrawScaledTextByFontF(90, y, 2, 2, text, ink, font, edgeInk);
    DrawScaledTextByFontF(90, y + 56, 1.5, 0.75, text, ink, font, edgeInk);
    // A font of 40 at half scale, beside the fonts of 20 that are enlarged, shows how shrinking
    // looks.
    DrawScaledTextByFontF(90, y + 84, 0.5, 0.5, "宝箱 Gold", ink, Gothic(40, 0));
    DrawRotatedTextByFont(400, y + 70, 1, 1, 60, 12, 0.5, ink, font, edgeInk, false, text);
    DrawRotatedTextByFont(530, y + 70, 1.25, 1.25, 60, 12, -1, gold, font, edgeInk, false, text);
    for (const BlendMode mode : {BlendMode::Alpha, BlendMode::Add, BlendMode::Subtract, BlendMode::Multiply}) {
        // The last mode stays on after the loop, so whatever is drawn later would be blended too.
        ChangeDrawBlendMode(mode, 128);
        Show(640, y, text, font, gold);
        y += 30;
    }
}

TEST_F(FontTest, TheSheetLooksAsItWasStored) {
    Start(sheetWidth, sheetHeight);
    // The paper comes first, since smoothed rims and blending mix with what lies below.
    DrawRectangle(0, 0, sheetWidth, sheetHeight, paper, true);
    // The starts leave room for the rows: five of 24 from 8 end at 128, two of 68 from 134 at 270,
    // and two of 46 from 280 at 372.
    ShowTypes(8);
    ShowSizes(134);
    ShowEdges(280);
    ShowFaces(390);
    ShowForms(460);
    // Another version of FreeType may put a few pixels of an outline elsewhere.
    EXPECT_TRUE(LooksLike(TakePicture(), TEST_DATA "/sheet.png", 24, 200));
}

}  // namespace
