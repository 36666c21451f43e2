/*
 * Checks where copies and shapes land: which source pixels a scaled copy picks, how a turned one
 * lies about its pivot, which pixels triangles and quadrilaterals cover, and what happens at
 * extreme coordinates. Pictures made of digits are drawn into small images and compared as rows of
 * text, so that a failure shows the picture itself. Blend mode, brightness and draw area are set
 * by calls that name no image and stay in force, so ResetDrawState runs before the drawing, and a
 * different draw area has to be set after it.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <numbers>
#include <span>

#include "MemImgTestImages.h"

namespace qz {
namespace {

using Text = std::vector<std::string>;

constexpr MemImgOptions rgb32 = {.colorType = MemImgColorType::RGB32};

// Target pixel x of a copy w wide takes source column x * sourceWidth / w, rounded down: "12" on
// three pixels reads columns 0, 0, 1 and gives "112", and "1234" on two reads 0 and 2. A rectangle
// whose left lies beyond its right mirrors the copy but covers the same columns, so 5 to 1 fills
// columns 1 to 4.
TEST(MemImgCopies, ScaledCopiesRepeatAndSkipPixels) {
    const struct {
        const char* source;
        RECT rect;
        const char* expected;
        int left = 0;  // of the draw area
    } cases[] = {
        {"12", {0, 0, 4, 1}, "1122...."},    {"12", {0, 0, 3, 1}, "112....."},    {"1234", {0, 0, 2, 1}, "13......"},
        {"1234", {4, 0, 0, 1}, "4321...."},  {"12", {5, 0, 1, 1}, ".2211..."},    {"12", {-2, 0, 4, 1}, "1222...."},
        {"12", {0, 0, 4, 1}, ".122....", 1}, {"12", {4, 0, 0, 1}, ".211....", 1}, {"1234", {2, 0, 6, 1}, "..1234.."},
        {"12345", {1, 0, 3, 1}, ".13....."},
    };
    for (const auto& c : cases) {
        const MemImg to = MakeImage(8, 1, rgb32);
        ResetDrawState();
        // Has to follow ResetDrawState, which opens the whole area. Cutting off the left must not
        // restart the sampling: "1122" seen from column 1 is ".122", not ".112".
        MemImgSetDrawArea({c.left, 0, 8, 1});
        MemImgBlitScaled(to, FromRows({c.source}), c.rect, false);
        EXPECT_EQ(Rows(to)[0], c.expected) << c.source << " to " << c.rect.left << "-" << c.rect.right;
    }
}

// With the pivot at (3, 2), source column s lands at 1 + s, but at 5 - s when mirrored or turned
// by half, so that columns 1 to 4 become 2 to 5. A half turn moves the rows likewise, from 1 + r
// to 3 - r. At half the width, columns 2 and 3 show source columns 0 and 2.
TEST(MemImgCopies, TurnsAboutTheMiddle) {
    const MemImg source = FromRows({"1234", "5678"});
    constexpr auto quarter = std::numbers::pi_v<float> / 2;
    const struct {
        const char* what;
        float angle, scaleX;
        bool mirrorX;
        Text expected;
    } cases[] = {
        {"as it is", 0, 1, false, {"......", ".1234.", ".5678.", "......", "......"}},
        {"clockwise", quarter, 1, false, {"...51.", "...62.", "...73.", "...84.", "......"}},
        {"upside down", 2 * quarter, 1, false, {"......", "......", "..8765", "..4321", "......"}},
        {"half as wide", 0, 0.5f, false, {"......", "..13..", "..57..", "......", "......"}},
        {"mirrored", 0, 1, true, {"......", "..4321", "..8765", "......", "......"}},
    };
    for (const auto& c : cases) {
        ResetDrawState();
        const MemImg to = MakeImage(6, 5, rgb32);
        MemImgBlitRotated(to, source, 3, 2, c.angle, c.scaleX, 1, false, c.mirrorX, false);
        EXPECT_EQ(Rows(to), c.expected) << c.what;
    }
}

// The row of the lowest corner is left out, though both ends of a row are drawn: with the flat
// top, row 0 has the five pixels 0 to 4 and row 4 has none. Corners on one line draw nothing. In
// the last case the right edge is at 4 - 8/3 = 1.33 in row 1, which therefore ends at column 1,
// and at -1.33 in row 2, which is empty.
TEST(MemImgCopies, TrianglesIncludeBothEndsOfEachRow) {
    const struct {
        const char* what;
        std::array<MemImgTriangleVertex, 3> corners;
        Text expected;
    } cases[] = {
        {"flat top", {{{0, 0}, {4, 0}, {0, 4}}}, {"11111.", "1111..", "111...", "11....", "......"}},
        {"flat bottom", {{{2, 0}, {0, 2}, {4, 2}}}, {"..1...", ".111..", "......", "......", "......"}},
        {"middle on the right", {{{0, 0}, {4, 2}, {0, 4}}}, {"1.....", "111...", "11111.", "111...", "......"}},
        {"a line", {{{0, 0}, {1, 1}, {4, 4}}}, {"......", "......", "......", "......", "......"}},
        {"from above, and out to the left",
         {{{0, -2}, {4, 0}, {-4, 3}}},
         {"11111.", "11....", "......", "......", "......"}},
    };
    for (const auto& c : cases) {
        ResetDrawState();
        const MemImg to = MakeImage(6, 5, rgb32);
        // Without a source image the triangle is filled with the last argument, the colour 1.
        MemImgDrawTriangle(to, nullptr, c.corners, false, nullptr, 1);
        EXPECT_EQ(Rows(to), c.expected) << c.what;
    }
}

// The two triangles of a quadrilateral cover it, and both draw the diagonal between them.
TEST(MemImgCopies, QuadsAreTwoTriangles) {
    // Adding ones to zeros counts how often a pixel is drawn. The 2s at (3, 1), (2, 2) and (1, 3)
    // lie on the diagonal from (4, 0) to (0, 4).
    ResetDrawState(BlendMode::Add);
    const MemImg to = MakeImage(5, 5, rgb32), source = MakeImage(4, 4, rgb32, 1);
    MemImgDrawQuad(to, source, {{{0, 0}, {4, 0}, {0, 4}, {4, 4}}}, false);
    EXPECT_EQ(Rows(to), (Text{"1111.", "1112.", "1121.", "1211.", "....."}));
}

// Edges and source coordinates have to round below zero as they do above it, or a picture would
// change as it leaves the image at the upper left. Each quadrilateral is drawn whole and then
// moved by 7 up and left. The second result must equal the first without its first 7 rows and
// columns.
TEST(MemImgCopies, AQuadBeyondTheUpperLeftLooksLikeAnyOther) {
    const MemImg source = FromRows({"1234", "5678", "1234"});
    const std::array<std::array<POINT, 4>, 3> quads = {{{{{5, 2}, {17, 6}, {2, 11}, {14, 15}}},
                                                        {{{15, 3}, {17, 14}, {5, 2}, {4, 12}}},
                                                        {{{3, 1}, {15, 1}, {3, 14}, {15, 14}}}}};
    for (const auto& corners : quads) {
        constexpr int beyond = 7;
        std::array<POINT, 4> moved = corners;
        for (POINT& corner : moved) corner = {corner.x - beyond, corner.y - beyond};
        // Adding makes pixels that both triangles draw visible as sums, so the overlap has to
        // match too.
        ResetDrawState(BlendMode::Add);
        const MemImg whole = MakeImage(18, 18, rgb32), part = MakeImage(18 - beyond, 18 - beyond, rgb32);
        MemImgDrawQuad(whole, source, corners, false);
        MemImgDrawQuad(part, source, moved, false);
        const Text rows = Rows(whole);
        Text expected;
        for (const std::string& row : std::span(rows).subspan(beyond)) expected.push_back(row.substr(beyond));
        EXPECT_EQ(Rows(part), expected) << &corners - quads.data();
    }
}

// What the kinds of copies treat differently.
TEST(MemImgCopies, ScaledAndUnscaledOnesDifferInAlpha) {
    const MemImg source = MakeImage(1, 1, {.colorType = MemImgColorType::RGB32, .alpha = true}, 0x00123456);
    // Width 1 is the source's own size and so an unscaled copy, while width 2 stretches it. The
    // target starts with a nonzero fourth byte to show whether that byte is kept, replaced or
    // cleared. Of this start value a 16-bit target holds just 0x6464.
    const auto draw = [&](BlendMode mode, bool transparent, const MemImgOptions& options, int width) {
        ResetDrawState(mode);
        const MemImg to = MakeImage(2, 1, options, 0xAB646464);
        MemImgBlitScaled(to, source, {0, 0, width, 1}, transparent);
        return GetPixel(to, 0, 0);
    };
    EXPECT_EQ(draw(BlendMode::Multiply, true, rgb32, 1), 0xAB000000) << "alpha 0 turns black";
    EXPECT_EQ(draw(BlendMode::Multiply, true, rgb32, 2), 0xAB646464) << "but not when it is scaled";
    EXPECT_EQ(draw(BlendMode::None, false, rgb32, 1), 0x00123456u) << "alpha is copied";
    EXPECT_EQ(draw(BlendMode::None, false, rgb32, 2), 0x00123456u) << "and when it is scaled";
    const MemImgOptions withAlpha = {.colorType = MemImgColorType::RGB32, .alpha = true};
    EXPECT_EQ(draw(BlendMode::Add, false, withAlpha, 1), 0xAB646464) << "onto alpha nothing is drawn";
    // Adding a pixel of alpha 0 changes no colour, but the sum clears the fourth byte, which shows
    // that the scaled copy did draw.
    EXPECT_EQ(draw(BlendMode::Add, false, withAlpha, 2), 0x00646464u) << "but when it is scaled";
    EXPECT_EQ(draw(BlendMode::None, false, {.colorType = MemImgColorType::RGB16}, 1), 0x6464u) << "other pixels";

    // Narrow pixels keep their alpha in a third byte above the 16 bits of colour, here 0x80 above
    // 0x1234.
    const MemImg narrow = MakeImage(1, 1, {.colorType = MemImgColorType::RGB16, .alpha = true}, 0x801234);
    const MemImg to = MakeImage(1, 1, {.colorType = MemImgColorType::RGB16});
    ResetDrawState();
    MemImgBlit(to, narrow, 0, 0, false);
    EXPECT_EQ(GetPixel(to, 0, 0), 0x1234u) << "the alpha of narrow pixels is dropped";
}

TEST(MemImgCopies, RefuseASmallBlendImage) {
    ResetDrawState();
    const MemImg to = MakeImage(4, 4, rgb32), source = MakeImage(4, 4, rgb32, 1);
    const MemImg blend = MakeImage(4, 3, {.colorType = MemImgColorType::Channel8}, 255);
    MemImgBlit(to, source, 0, 0, false, &blend);
    MemImgBlitScaled(to, source, {0, 0, 3, 3}, false, &blend);
    MemImgBlitRotated(to, source, 2, 2, 1, 1, 1, false, false, false, &blend);
    EXPECT_EQ(Rows(to), Text(4, "...."));
}

// Sizes and places far beyond the image: what is visible is drawn, at once, and nothing beside it.
TEST(MemImgCopies, ReachFarOutside) {
    const MemImg source = MakeImage(3, 2, rgb32, 1);
    // From -far to far is 4,294,967,294, more than a signed 32-bit number holds, so these cases
    // also exercise the arithmetic on widths and heights.
    constexpr int far = INT32_MAX;
    const struct {
        const char* what;
        std::function<void(const MemImg&)> draw;
        // Whether the shape covers the whole view; if not, the view must stay empty.
        bool visible = true;
    } cases[] = {
        {"40,000 wide",
         [&](auto& to) {
             MemImgBlitScaled(to, source, {-20000, -20000, 20000, 20000}, false);
         }},
        {"65,536 wide",
         [&](auto& to) {
             MemImgBlitScaled(to, source, {-32768, 0, 32768, 9}, false);
         }},
        {"as wide as can be",
         [&](auto& to) {
             MemImgBlitScaled(to, source, {-far, far, far, -far}, false);
         }},
        {"all to the left",
         [&](auto& to) {
             // The right edge is exclusive, so a rectangle that ends at 0 leaves column 0 alone.
             MemImgBlitScaled(to, source, {-far, 0, 0, 9}, false);
         },
         false},
        {"at the end of the world", [&](auto& to) { MemImgBlit(to, source, far, far, false); }, false},
        {"turned, 60,000 wide",
         [&](auto& to) { MemImgBlitRotated(to, source, 2, 2, 1, 20000, 20000, false, false, false); }},
        {"turned, beyond all numbers",
         [&](auto& to) { MemImgBlitRotated(to, source, 2, 2, 0.5f, 1e30f, 1e30f, false, false, false); }},
        {"turned about a far point",
         [&](auto& to) { MemImgBlitRotated(to, source, -far, far, 1, 1, 1, false, false, false); }, false},
        {"a triangle of 20,000 rows",
         [&](auto& to) {
             // Row 0 is halfway down, where the triangle reaches from -15000 to 15000, so the view
             // lies deep inside it.
             MemImgDrawTriangle(to, &source, {{{0, -10000, 0, 0}, {30000, 10000, 3, 2}, {-30000, 10000, 0, 2}}}, false);
         }},
        {"a triangle of four billion rows",
         [&](auto& to) {
             MemImgDrawTriangle(to, nullptr, {{{0, -far}, {far, far}, {-far, far}}}, false, nullptr, 1);
         }},
        {"a quadrilateral around everything",
         [&](auto& to) {
             MemImgDrawQuad(to, source, {{{-far, -far}, {far, -far}, {-far, far}, {far, far}}}, false);
         }},
        {"a box",
         [&](auto& to) {
             const RECT all{-far, -far, far, far};
             MemImgFillBox(to, &all, 1);
         }},
        {"an oval", [&](auto& to) { MemImgDrawOval(to, 2, 2, 40000, 30000, 1, true); }},
        {"a thin oval", [&](auto& to) { MemImgDrawOval(to, 2, 2, 46000, 8, 1, true); }},
        {"a disc around everything", [&](auto& to) { MemImgDrawCircle(to, 2, 2, far, 1, true); }},
        {"a circle around everything", [&](auto& to) { MemImgDrawCircle(to, 2, 2, far, 1, false); }, false},
        {"a disc far away", [&](auto& to) { MemImgDrawCircle(to, far, far, 100, 1, true); }, false},
    };
    for (const auto& c : cases) {
        const MemImg around = MakeImage(9, 9, rgb32);
        MemImg to;
        // The view shares the pixels of the larger image, which leaves a margin around it where
        // stray pixels can be seen.
        MemImgMakeView(to, around, 3, 3, 4, 4);
        ResetDrawState();
        // Opens the draw area far past the view, so that nothing but the view's own bounds can
        // clip the drawing.
        MemImgSetDrawArea({-far, -far, far, far});
        const auto start = std::chrono::steady_clock::now();
        c.draw(to);
        // Walking through billions of hidden rows or pixels would take far longer than this limit.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(200)) << c.what;
        EXPECT_EQ(Rows(to), Text(4, c.visible ? "1111" : "....")) << c.what;
        // Clears just the 4 by 4 pixels of the view. Anything drawn beside it remains and fails
        // the next check.
        MemImgFill(to, nullptr, 0);
        EXPECT_EQ(Rows(around), Text(9, ".........")) << c.what;
    }
}

}  // namespace
}  // namespace qz
