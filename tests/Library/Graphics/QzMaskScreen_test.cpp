/*
 * Draws into a small software screen through a mask and compares the result as text, one character
 * for each pixel. A draw is a fill between BeginMaskedDraw and EndMaskedDraw, and a mask byte of 0
 * lets the pixel through. The mask and the screens are global, so the tests also check what
 * happens when either is switched or closed while a draw is open. A second suite looks at the mask
 * bytes themselves.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "SoftwareScreen.h"

namespace {

using namespace qz;

// A screen of 8 x 4 pixels with a mask screen.
class MaskScreenTest : public ::testing::TestWithParam<MemImgColorType> {
protected:
    // The member screen is built before this body, so the mask screen is set up with a screen in
    // place.
    MaskScreenTest() { SetupMaskScreen(); }

    // The pixels go row by row, one byte each, and there must be width times height of them, as
    // nothing here checks it.
    static int MakeMask(int width, int height, std::vector<uint8_t> pixels) {
        MaskRecord* mask = FindHandleRecord<MaskRecord>(NewHandle(HandleType::Mask));
        mask->width = width;
        mask->height = height;
        mask->pixels = AllocLibBuffer<uint8_t>(pixels.size());
        std::ranges::copy(pixels, mask->pixels.get());
        return mask->handle;
    }

    // Fills the rectangle as a draw does, and tells which pixels of the screen
    // have changed since the last call.
    static std::string Draw(const RECT& area) {
        BeginMaskedDraw(area);
        MemImgFill(softwareScreens.target, &area, 1);
        EndMaskedDraw();
        return TakeChanges();
    }
    static std::string TakeChanges() {
        std::string screen;
        for (int y = 0; y < 4; ++y) {
            for (int x = 0; x < 8; ++x) {
                const uint8_t* row = softwareScreens.back.Row(y);
                // One byte tells enough: the fill colour 1 sets the lowest byte of a pixel, which
                // comes first in memory, and the wiped screen is 0. The step depends on the colour
                // type.
                screen += row[x * softwareScreens.back.base->format->bytesPerPixel] ? '#' : '.';
            }
            screen += '\n';
        }
        // Wiped after reading, so that the next picture shows just what was drawn since.
        MemImgFill(softwareScreens.back, nullptr, 0);
        return screen;
    }

    const SoftwareScreen screen{8, 4, GetParam()};
};

TEST_P(MaskScreenTest, DrawsOnlyWhereTheMaskIsZero) {
    const std::string nothing = "........\n........\n........\n........\n";
    const std::string box = "........\n.######.\n.######.\n........\n";
    const RECT area{1, 1, 7, 3};
    EXPECT_EQ(Draw(area), box);
    // True fills the mask everywhere and so blocks all drawing; false opens it again.
    ClearMaskScreen(true);
    EXPECT_EQ(Draw(area), nothing);
    ClearMaskScreen(false);

    const int mask = MakeMask(4, 4, std::vector<uint8_t>(16, 1));
    // The 4 x 4 mask at x = 4 blocks columns 4 to 7. Of the box in columns 1 to 6, columns 1 to 3
    // remain.
    EXPECT_EQ(PutMaskOnMaskScreen(4, 0, mask, MaskCombination::Copy), 0);
    EXPECT_EQ(Draw(area), "........\n.###....\n.###....\n........\n");
    EXPECT_EQ(Draw({5, 0, 8, 4}), nothing);
    EXPECT_EQ(Draw({0, 0, 2, 1}), "##......\n........\n........\n........\n");

    // Switching the mask off keeps its contents: the same half is blocked once it is on again.
    EnableMaskScreen(false);
    EXPECT_EQ(Draw(area), box);
    EnableMaskScreen(true);
    EXPECT_EQ(Draw(area), "........\n.###....\n.###....\n........\n");
    CloseMaskScreen();
    EXPECT_EQ(Draw(area), box);
}

// Only the pixel at (2, 1) is open in the mask.
TEST_P(MaskScreenTest, NestedDrawsCountOnce) {
    ClearMaskScreen(true);
    const int hole = MakeMask(1, 1, {0});
    PutMaskOnMaskScreen(2, 1, hole, MaskCombination::Copy);
    BeginMaskedDraw({0, 0, 8, 4});
    // Even the open pixel is missing here, as the inner EndMaskedDraw must not finish the outer
    // draw.
    EXPECT_EQ(Draw({0, 0, 8, 4}), "........\n........\n........\n........\n");
    EndMaskedDraw();
    // The pixel appears with the outer end, although TakeChanges has wiped the back screen in the
    // meantime.
    EXPECT_EQ(softwareScreens.back.Row(1)[2 * softwareScreens.back.base->format->bytesPerPixel], 1);
}

// Closing the mask screen takes away what the open draw relies on. EndMaskedDraw must still come
// out well, and the next draw must be free of any mask, whether the mask was full or had a single
// blocked pixel.
TEST_P(MaskScreenTest, MayBeClosedWithinADraw) {
    for (const bool everywhere : {true, false}) {
        // Needed in each round, since the round before has closed the mask screen.
        SetupMaskScreen();
        if (everywhere) ClearMaskScreen(true);
        PutMaskOnMaskScreen(0, 0, MakeMask(1, 1, {1}), MaskCombination::Copy);
        BeginMaskedDraw({0, 0, 8, 4});
        CloseMaskScreen();
        EndMaskedDraw();
        EXPECT_EQ(Draw({1, 1, 7, 3}), "........\n.######.\n.######.\n........\n") << everywhere;
    }
}

// Draws the first row, makes a change in the open draw, then draws the last row. The mask blocks
// columns 0 and 1, so both rows must lack them, whichever way the change went.
TEST_P(MaskScreenTest, ADrawGoesOnWhenItsTargetOrTheMaskIsSwitched) {
    PutMaskOnMaskScreen(0, 0, MakeMask(2, 4, std::vector<uint8_t>(8, 1)), MaskCombination::Copy);
    const int small = CreateRenderTargetGraph(3, 2, false);
    const struct {
        const char* what;
        int firstTarget;
        std::function<void()> change;
        // What most cases expect. When the draw starts on the small graph, its first row goes
        // there and the back screen stays blank in that row.
        std::string firstRow = "..######\n";
    } cases[] = {
        {"the mask off and on", backScreen, [] { EnableMaskScreen(false), EnableMaskScreen(true); }},
        {"the same target again", backScreen, [] { SelectDrawTarget(backScreen); }},
        {"another in between", backScreen, [&] { SelectDrawTarget(small), SelectDrawTarget(backScreen); }},
        {"from a smaller one", small, [] { SelectDrawTarget(backScreen); }, "........\n"},
    };
    const RECT first{0, 0, 8, 1}, last{0, 3, 8, 4};
    for (const auto& c : cases) {
        SelectDrawTarget(c.firstTarget);
        BeginMaskedDraw({0, 0, 8, 4});
        MemImgFill(softwareScreens.target, &first, 1);
        c.change();
        MemImgFill(softwareScreens.target, &last, 1);
        EndMaskedDraw();
        EXPECT_EQ(TakeChanges(), c.firstRow + "........\n........\n..######\n") << c.what;
    }
}

// The two types differ in their bytes per pixel, so both ways of copying pixels through the mask
// are run.
INSTANTIATE_TEST_SUITE_P(ColorTypes, MaskScreenTest, ::testing::Values(MemImgColorType::RGB16, MemImgColorType::RGB32));

using MaskBytesTest = MaskScreenTest;

TEST_P(MaskBytesTest, MasksAreCombinedAndClipped) {
    const auto bytes = [](int x, int y, int count) {
        // Uses the current width as the length of a row, which also holds after the mask screen
        // has grown.
        const uint8_t* row = maskScreen.pixels.get() + y * maskScreen.width + x;
        return std::vector<int>(row, row + count);
    };
    // Every case starts from 0xAA. And gives 0F & AA = 0A, or gives 0F | AA = AF. Placed at (-1,
    // -1), the mask loses its first row and column, so its 2 and 3 land in the corner.
    const int mask = MakeMask(3, 2, {0x0F, 0xF0, 0xFF, 1, 2, 3});
    const struct {
        const char* what;
        int x, y;
        MaskCombination combination;
        std::vector<int> firstRow;
    } cases[] = {
        {"copy", 0, 0, MaskCombination::Copy, {0x0F, 0xF0, 0xFF, 0xAA}},
        {"and", 0, 0, MaskCombination::And, {0x0A, 0xA0, 0xAA, 0xAA}},
        {"or", 0, 0, MaskCombination::Or, {0xAF, 0xFA, 0xFF, 0xAA}},
        {"beyond the top left", -1, -1, MaskCombination::Copy, {2, 3, 0xAA, 0xAA}},
        {"beyond the left", -3, 0, MaskCombination::Copy, {0xAA, 0xAA, 0xAA, 0xAA}},
        {"far beyond everything", INT_MAX, INT_MIN, MaskCombination::Copy, {0xAA, 0xAA, 0xAA, 0xAA}},
    };
    for (const auto& c : cases) {
        // The 32 bytes are the whole mask screen of 8 x 4.
        std::fill_n(maskScreen.pixels.get(), 32, 0xAA);
        // A mask that lies wholly outside is no error. At INT_MAX, adding the width of 3 would
        // overflow, so the clipping must cope with that.
        EXPECT_EQ(PutMaskOnMaskScreen(c.x, c.y, mask, c.combination), 0);
        EXPECT_EQ(bytes(0, 0, 4), c.firstRow) << c.what;
    }
    EXPECT_EQ(PutMaskOnMaskScreen(0, 0, mask + 1, MaskCombination::Copy), -1);

    // Each side takes the larger value: 8 x 4 grown to 10 x 3 gives 10 x 4.
    GrowMaskScreen(10, 3);
    EXPECT_EQ(maskScreen.width, 10);
    EXPECT_EQ(maskScreen.height, 4);
    // The rows have moved apart in memory, yet columns 6 and 7 keep their bytes and the new
    // columns 8 and 9 are 0.
    EXPECT_EQ(bytes(6, 3, 4), (std::vector{0xAA, 0xAA, 0, 0}));
}

// MaskBytesTest is the same class under another name, but the test macros go by the name. That
// makes a suite of its own, which runs with a single colour type.
INSTANTIATE_TEST_SUITE_P(RGB32, MaskBytesTest, ::testing::Values(MemImgColorType::RGB32));

}  // namespace
