/*
 * Prepares a screen, colors, fonts and pictures for tests of text, and takes a text through its
 * two passes. OpenTextScreen comes first, as the other methods need its screen and fonts. LaidOut
 * then expands the control codes and runs the layout pass, and Drawn runs the draw pass on a wiped
 * screen and returns what the draw target holds.
 */
#pragma once

#include "BasicGameData.h"
#include "ControlCodes.h"
#include "GameTest.h"
#include "Game_Database.h"
#include "Game_System.h"
#include "Game_TextObject.h"
#include "GlyphCache.h"
#include "Icons.h"
#include "QzGraphics.h"

// A game that can show texts: two fonts, fourteen colours, icon 3 and the image "Sheet.png".
class TextTest : public GameTest {
protected:
    static constexpr uint32_t white = 0xFFFFFF, red = 0xFF5040, green = 0x60E070, gold = 0xFFD860, sky = 0x90C8FF;
    static constexpr uint32_t background = 0x203050;
    static constexpr const char* mainFace = "BIZ UDGothic";
    static constexpr const char* secondFace = "DejaVu Serif";

    static void OpenTextScreen(int width, int height) {
        OpenScreen(width, height);
        // Rows 0 to 3 are white, red, green and gold, and the other ten are sky.
        for (int row = 0; row < 14; ++row) {
            const uint32_t first[] = {white, red, green, gold};
            const int color = static_cast<int>(row < 4 ? first[row] : sky);
            systemDatabase.types[systemType::textColors].rows.push_back({{color >> 16, color >> 8 & 255, color & 255}});
        }
        // A gem of 24 x 24, and 4 x 2 tiles of 16 x 16, each of its own colour.
        WritePicture("Data/BasicData/icon003.png", PaintPicture(24, 24, [](int x, int y) -> uint32_t {
                         // A diamond around the middle, 11.5. At x = 0 only y = 11 and y = 12 are
                         // inside, with 23 + 1 = 24; the next pixel gives 26 and is transparent.
                         return std::abs(2 * x - 23) + std::abs(2 * y - 23) > 24 ? 0 : x < 12 ? 0xFF60F0FF : 0xFF2090E0;
                     }));
        WritePicture("Data/Sheet.png", PaintPicture(64, 32, [](int x, int y) -> uint32_t {
                         // Each tile has a black line at its top and left. The last one has red 64
                         // + 180 = 244 and green 48 + 160 = 208, so no channel runs over into the
                         // next.
                         return x % 16 == 0 || y % 16 == 0 ? 0xFF000000
                                                           : 0xFF403030 + (x / 16 * 60 << 16) + (y / 16 * 160 << 8);
                     }));
        basicGameData.fontNames = {mainFace, secondFace};
        // The font names and the icon's file must be in place before these two calls.
        SelectDefaultFont();
        LoadIcons();
    }

    static void Wipe() {
        // A blend mode left by an earlier drawing would otherwise mix the old picture in.
        qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
        qz::DrawRectangle(0, 0, 4096, 4096, Packed(background), true);
    }
    static uint32_t Packed(uint32_t color) { return qz::PackScreenColor(color >> 16, color >> 8 & 255, color & 255); }

    // Laid out and wholly revealed.
    static Game_TextObject LaidOut(std::string_view source, float x = 0, float y = 0) {
        Game_TextObject text{.sourceText = ExpandControlCodes({}, source), .originX = x, .originY = y, .instant = true};
        RenderText(text, TextPass::Layout);
        return text;
    }
    static TestPicture Drawn(Game_TextObject& text) {
        Wipe();
        RenderText(text, TextPass::Draw);
        return TakePicture();
    }
};
