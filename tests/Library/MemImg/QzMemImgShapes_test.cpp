/*
 * Draws lines, boxes, columns, circles, ovals and triangles into tiny images and compares the
 * pixels with pictures written as text or with worked-out values. The draw state is global to the
 * library, so each test sets it with ResetDrawState before it draws. The first test checks which
 * pixels a shape covers, the second the row widths that ovals are built from, the third how
 * brightness and blend mode change a colour, and the last what drawing does to an alpha channel.
 */
#include <gtest/gtest.h>

#include <functional>

#include "MemImgTestImages.h"
#include "QzShapeSpans.h"

namespace qz {
namespace {

using Text = std::vector<std::string>;

// Each digit tells how often the pixel was drawn.
TEST(MemImgShapes, CoverTheirPixels) {
    using Draw = std::function<void(const MemImg&)>;
    const auto line = [](int x1, int y1, int x2, int y2) -> Draw {
        return [=](const MemImg& to) { MemImgDrawLine(to, x1, y1, x2, y2, 1); };
    };
    // The closure keeps its own copy of the rectangle, so the address handed on stays good after
    // the table is built.
    const auto box = [](RECT rect) -> Draw { return [=](const MemImg& to) { MemImgFillBox(to, &rect, 1); }; };
    const auto circle = [](int x, int y, int radius, bool fill) -> Draw {
        return [=](const MemImg& to) { MemImgDrawCircle(to, x, y, radius, 1, fill); };
    };
    const auto oval = [](int x, int y, int radiusX, int radiusY, bool fill) -> Draw {
        return [=](const MemImg& to) { MemImgDrawOval(to, x, y, radiusX, radiusY, 1, fill); };
    };
    // The steep line moves 2 columns in 5 rows: 1, 1.4, 1.8, 2.2 and 2.6 round to columns 1, 1, 2,
    // 2 and 3. The huge circles have a squared radius of 10,000,000,000, which needs more than 32
    // bits. An outline of radius 0 meets the same pixel four times, while the filled disc draws it
    // once. The height of -1 gives the same rows as 1.
    const struct {
        const char* what;
        Draw draw;
        Text expected;
    } cases[] = {
        {"a box with swapped corners", box({3, 2, 1, 0}), {".11....", ".11....", ".......", ".......", "......."}},
        {"a box without width", box({3, 0, 3, 5}), Text(5, ".......")},
        {"columns that end outside, each in its colour",
         [](const MemImg& to) {
             // Ten colours belong to columns -2 to 7. The first two and the last fall outside the
             // image, so column 0 must start with the third colour and not with the first. Top 3
             // and bottom 1 are swapped and still mean rows 1 and 2.
             const uint32_t colors[] = {9, 8, 1, 2, 3, 4, 5, 6, 7, 9};
             MemImgFillColumns(to, {-2, 3, 8, 1}, colors);
         },
         {".......", "1234567", "1234567", ".......", "......."}},
        {"a line leaves out its end", line(1, 1, 5, 1), {".......", ".1111..", ".......", ".......", "......."}},
        {"... also backwards", line(5, 1, 1, 1), {".......", "..1111.", ".......", ".......", "......."}},
        {"a steep line", line(1, 0, 3, 5), {".1.....", ".1.....", "..1....", "..1....", "...1..."}},
        {"a line without length", line(3, 3, 3, 3), Text(5, ".......")},
        {"a line that only comes near", line(-10, 5, 5, -10), {"1......", ".......", ".......", ".......", "......."}},
        {"a line from outside", line(-50, 2, 50, 2), {".......", ".......", "1111111", ".......", "......."}},
        {"the border of a box",
         [](const MemImg& to) {
             // Each line leaves out its end, which is where the next one starts, so the four
             // corners are drawn once and not twice.
             const MemImgLineRecord lines[] = {{1, 1, 4, 1, 1}, {4, 1, 4, 3, 1}, {4, 3, 1, 3, 1}, {1, 3, 1, 1, 1}};
             MemImgDrawLines(to, lines);
         },
         {".......", ".1111..", ".1..1..", ".1111..", "......."}},
        {"a disc of one pixel", circle(3, 2, 0, true), {".......", ".......", "...1...", ".......", "......."}},
        {"a circle of one pixel", circle(3, 2, 0, false), {".......", ".......", "...4...", ".......", "......."}},
        {"a small disc", circle(3, 2, 1, true), {".......", "...1...", "..111..", "...1...", "......."}},
        {"a circle, twice on its diagonals",
         circle(3, 3, 3, false),
         {"..111..", ".2...2.", "1.....1", "1.....1", "1.....1"}},
        {"a wide oval", oval(3, 2, 3, 2, true), {"..111..", "1111111", "1111111", "1111111", "..111.."}},
        {"its outline", oval(3, 2, 3, 2, false), {"..111..", "11...11", "1.....1", "11...11", "..111.."}},
        {"the smallest wide one", oval(3, 2, 2, -1, false), {".......", "...1...", ".12.21.", "...1...", "......."}},
        {"the top of a huge circle",
         circle(3, 100001, 100000, false),
         {".......", "1111111", ".......", ".......", "......."}},
        {"... and its left end",
         circle(100002, 2, 100000, false),
         {"..1....", "..1....", "..1....", "..1....", "..1...."}},
        {"an oval without height", oval(3, 2, 3, 0, true), Text(5, ".......")},
    };
    for (const auto& c : cases) {
        // Adding colour 1 is what turns a pixel into a counter, and a new image for each case
        // starts the count again.
        ResetDrawState(BlendMode::Add);
        const MemImg to = MakeImage(7, 5, {.colorType = MemImgColorType::RGB32});
        c.draw(to);
        EXPECT_EQ(Rows(to), c.expected) << c.what;
    }
}

TEST(MemImgShapes, OvalsHaveTheirHalfWidths) {
    const struct {
        int radiusX, radiusY;
        std::vector<int> halfWidths;  // from the middle row on
    } cases[] = {
        {7, 3, {7, 7, 5, 2}}, {3, 7, {3, 3, 3, 2, 2, 2, 1, 1}}, {10, 10, {10, 10, 10, 10, 9, 9, 8, 7, 6, 5, 3}}};
    for (const auto& c : cases) {
        // One entry for the middle row and one for each row below it, down to radiusY.
        std::vector<int> halfWidths(c.radiusY + 1);
        ForEachOvalRow(c.radiusX, c.radiusY, [&](int64_t row, int64_t halfWidth) {
            // Rows above the middle come with negative numbers and are left out. Summing instead
            // of assigning makes a row that is reported twice show up as a doubled width. For
            // radius 10, row 6 has half width 8, as 6² + 8² = 10².
            if (row >= 0) halfWidths[row] += static_cast<int>(halfWidth);
        });
        EXPECT_EQ(halfWidths, c.halfWidths) << c.radiusX << " by " << c.radiusY;
    }
}

TEST(MemImgShapes, PrepareTheirColor) {
    const RECT pixel{0, 0, 1, 1};
    // With brightness 0xFE a box gets 0xFF * 0xFE / 256 = 0xFD, a triangle 0xFF * 0xFE / 255 =
    // 0xFE. In 16 bits, half brightness makes 31 * 128 / 256 = 15 of red and 63 * 128 / 256 = 31
    // of green. Full white in the first case must leave the colour alone, since 256ths would
    // already turn 0x34 into 0x33.
    const struct {
        const char* what;
        MemImgColorType type;
        BlendMode mode;
        int parameter;
        uint32_t bright, color, below, expected, filledTriangle;
    } cases[] = {
        {"as it is", MemImgColorType::RGB32, BlendMode::None, 0, 0xFFFFFFFF, 0x12345678, 0, 0x12345678, 0x12345678},
        {"brightness in 256ths, for triangles in 255ths", MemImgColorType::RGB32, BlendMode::None, 0, 0xFFFFFE,
         0xABFFFFFF, 0, 0xABFEFEFD, 0xABFFFFFE},
        {"narrow channels", MemImgColorType::RGB16, BlendMode::None, 0, 0x8080FF, 0xFFFF, 0, 15 << 11 | 31 << 5 | 30,
         15 << 11 | 31 << 5 | 31},
        {"inverted", MemImgColorType::RGB32, BlendMode::InvertedAlpha, 255, 0xFFFFFF, 0, 0xAB000000, 0xABFEFEFE,
         0xABFEFEFE},
        {"subtracting nothing", MemImgColorType::RGB32, BlendMode::Subtract, 0, 0xFFFFFF, 0xFF, 0xAB646464, 0xAB646464,
         0xAB646464},
    };
    for (const auto& c : cases) {
        ResetDrawState(c.mode, c.parameter, c.bright);
        // Three images, because blending reads what is below and a second shape would start from
        // the result of the first.
        const MemImg box = MakeImage(1, 1, {.colorType = c.type}, c.below);
        const MemImg column = MakeImage(1, 1, {.colorType = c.type}, c.below);
        const MemImg triangle = MakeImage(1, 1, {.colorType = c.type}, c.below);
        MemImgFillBox(box, &pixel, c.color);
        MemImgFillColumns(column, pixel, {&c.color, 1});
        // The corner of this triangle covers the single pixel.
        MemImgDrawTriangle(triangle, nullptr, {{{0, 0}, {1, 0}, {0, 1}}}, false, nullptr, c.color);
        EXPECT_EQ(GetPixel(box, 0, 0), c.expected) << c.what;
        EXPECT_EQ(GetPixel(column, 0, 0), c.expected) << c.what;
        EXPECT_EQ(GetPixel(triangle, 0, 0), c.filledTriangle) << c.what;
    }
}

// Boxes stay off images with alpha, lines and ovals don't.
TEST(MemImgShapes, LinesDrawOntoAlphaAndBoxesDont) {
    ResetDrawState();
    // The colour takes the low 16 bits here and alpha lies above them, so the line must change
    // 0x0000 to 0x1234 and keep 0xAB.
    const MemImg to = MakeImage(4, 2, {.colorType = MemImgColorType::RGB16, .alpha = true}, 0xAB0000);
    MemImgFillBox(to, nullptr, 0x1234);
    EXPECT_EQ(GetPixel(to, 0, 0), 0xAB0000u);
    MemImgDrawLine(to, 0, 1, 3, 1, 0x1234);
    EXPECT_EQ(GetPixel(to, 2, 1), 0xAB1234u);
    // Column 3 is the end of the line and stays as it was.
    EXPECT_EQ(GetPixel(to, 3, 1), 0xAB0000u);
}

}  // namespace
}  // namespace qz
