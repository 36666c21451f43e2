/*
 * Draws the scene at four moments, gathers them on one sheet and compares it with a stored sheet.
 * DrawSheet needs the library started with a screen of twice the stage, which the test sees to.
 * CompareWithStored judges each moment by itself and, after a failure, writes both sheets out to
 * be looked at.
 */
#include "Scene.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "QzBaseImage.h"
#include "QzChar.h"
#include "QzGraph.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "Stage.h"
#include "TemporaryFolder.h"

namespace {

using namespace qz;

// Every light, and one of its changes.
constexpr int seconds[] = {0, 36, 56, 99};
// Moment 3 lies in column 3 % 2 = 1 and row 3 / 2 = 1. The number of moments must be a multiple of
// `columns`, or the last row finds no room.
constexpr int columns = 2, width = stageWidth / 2, height = stageHeight / 2;  // of a moment on the sheet
constexpr int moments = std::size(seconds);

BaseImage DrawSheet(const Scene& scene) {
    BaseImage sheet, screen;
    CreateBaseImageXRGB8(columns * width, moments / columns * height, sheet);
    CreateBaseImageXRGB8(2 * stageWidth, 2 * stageHeight, screen);
    for (int i = 0; i < moments; ++i) {
        scene.Draw(seconds[i] * framesPerSecond);
        CopyDrawTargetToBaseImage(0, 0, screen.width, screen.height, screen, 0, 0);
        EXPECT_EQ(PumpWindowMessages(), 0);
        EXPECT_EQ(PresentBackScreenDirect(), 0);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                // The screen is twice the stage and a moment half of it, so each fourth pixel is
                // taken both ways, without blending.
                const uint32_t color = GetBaseImagePixelARGB(screen, 4 * x, 4 * y);
                SetBaseImagePixel(sheet, i % columns * width + x, i / columns * height + y, color >> 16 & 0xFF,
                                  color >> 8 & 0xFF, color & 0xFF, 255);
            }
        }
    }
    return sheet;
}

// The greatest difference in one colour channel, with alpha left out: 0x102030 and 0x142031 differ
// by 4.
int DifferenceOf(uint32_t a, uint32_t b) {
    int difference = 0;
    for (const int shift : {0, 8, 16}) {
        const int from = a >> shift & 0xFF, to = b >> shift & 0xFF;
        difference = std::max(difference, std::abs(from - to));
    }
    return difference;
}

// Another mathematics library may move a petal by a pixel, so a few pixels may be others.
void CompareWithStored(const BaseImage& drawn) {
    BaseImage stored;
    LoadImageToBaseImage(u"Z:" + NarrowToWide(TEST_DATA "/scene.png"), stored);
    constexpr int tolerance = 3, mostOthers = width * height / 500;
    for (int i = 0; i < moments; ++i) {
        int others = 0;
        for (int y = i / columns * height; y < (i / columns + 1) * height; ++y) {
            for (int x = i % columns * width; x < (i % columns + 1) * width; ++x) {
                // A pixel beyond the stored sheet counts as another, so a smaller picture fails
                // instead of being read past its edge.
                const bool both = x < stored.width && y < stored.height;
                others += !both || DifferenceOf(GetBaseImagePixelARGB(drawn, x, y),
                                                GetBaseImagePixelARGB(stored, x, y)) > tolerance;
            }
        }
        EXPECT_LE(others, mostOthers) << "after " << seconds[i] << " seconds";
    }
    if (!testing::Test::HasFailure()) return;
    const std::string folder = testing::TempDir();
    WriteBaseImagePng(u"Z:" + NarrowToWide(folder + "scene-drawn.png"), drawn, -1);
    WriteBaseImagePng(u"Z:" + NarrowToWide(folder + "scene-stored.png"), stored, -1);
    ADD_FAILURE() << "See " << folder << "scene-drawn.png and scene-stored.png";
}

class SceneTest : public TemporaryFolder {};

TEST_F(SceneTest, LooksAsItWasStoredAndLeavesNothing) {
    ChangeWindowMode(true);
    RequestScreenMode(2 * stageWidth, 2 * stageHeight, 32, framesPerSecond);
    ASSERT_EQ(InitializeLibrary(), 0);
    // Scene and sheet are gone at the end of this statement, before the library stops and counts
    // what is left.
    CompareWithStored(DrawSheet(Scene()));
    EXPECT_EQ(TerminateLibrary(), 0);
    EXPECT_THAT(Read("Log.txt"), testing::HasSubstr("Alloc num:0\r\n"));
}

}  // namespace
