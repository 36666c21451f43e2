/*
 * Draws a table of small scenes one after another on a single cell-sized screen and collects them
 * in a sheet. DrawSheet makes the shared graphs, lays a floor, runs a scene, resets the draw state
 * and copies the result to the scene's cell. The software test compares the sheet with a stored
 * one; the device test compares each cell either with that sheet or with a second one for devices.
 * A screen must be started before DrawSheet is called, and a sheet that fails is written out for a
 * look.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <optional>

#include "DeviceTest.h"
#include "QzChar.h"
#include "QzColor.h"
#include "QzGraphicsDraw.h"
#include "QzMath.h"
#include "SoftwareScreen.h"

// Every way to draw, as small scenes on one sheet, beside a stored one that was looked at with care.
namespace {

using namespace qz;

constexpr int cellWidth = 64, cellHeight = 48, columns = 8;
constexpr double pi = std::numbers::pi;

struct Graphs {
    int arrow;   // points to the top right; half of it fades out
    int bricks;  // without alpha
    int fade;    // a blend image, dark on the left
    int target;  // to draw on
    int mask;    // protects every second column of 8 pixels
};

// Row 12 shows the shape: x + 8 >= 24 keeps columns 16 to 23 as the slanted head, and x < 8 keeps
// the foot on the left. Alpha grows by 14 a column from 40 and is full from column 16 on.
int MakeArrow() {
    BaseImage image;
    CreateBaseImageARGB8(24, 16, image);
    for (int y = 0; y < 16; ++y) {
        for (int x = 0; x < 24; ++x) {
            const bool inside = x + 8 >= 2 * y || (x < 8 && y > 8);
            SetBaseImagePixel(image, x, y, 255, 10 * x, 16 * y, inside ? std::min(255, 40 + 14 * x) : 0);
        }
    }
    return MakeGraphFromBaseImage(image);
}

// The first fill remains as the joints: column 15 beside the upper brick, column 7 between the
// lower two, and rows 5 and 11 below them. The courses are therefore staggered and the graph
// repeats without a seam as a tile.
int MakeBricks() {
    const int graph = MakeEmptyGraph(16, 12);
    FillGraphColor(graph, 200, 200, 220, 255);
    FillGraphRect(graph, 0, 0, 15, 5, 170, 60, 40, 255);
    FillGraphRect(graph, 0, 6, 7, 5, 150, 50, 40, 255);
    FillGraphRect(graph, 8, 6, 8, 5, 190, 80, 40, 255);
    return graph;
}

int MakeFade() {
    // A copy, so that the flag for blend images doesn't reach the graphs that are made later.
    GraphCreateSettings settings = newGraphSettings;
    settings.blendImage = true;
    const int graph = MakeGraphWithSettings(settings, 24, 16);
    BaseImage image;
    CreateBaseImageXRGB8(24, 16, image);
    // The last column gets 23 * 11 = 253, so the steps stay within a byte.
    for (int x = 0; x < 24; ++x) FillBaseImageRect(image, x, 0, 1, 16, x * 11, x * 11, x * 11, 255);
    TransferBaseImageToGraph({0, 0, 24, 16}, 0, 0, graph, image);
    return graph;
}

int MakeMask() {
    MaskRecord* mask = FindHandleRecord<MaskRecord>(NewHandle(HandleType::Mask));
    mask->width = cellWidth;
    mask->height = cellHeight;
    mask->pixels = AllocLibBuffer<uint8_t>(cellWidth * cellHeight);
    // Counting through the whole buffer gives upright stripes only because the cell width, 64, is
    // a multiple of 16; each row then starts with the same eight zeros.
    for (int i = 0; i < cellWidth * cellHeight; ++i) mask->pixels[i] = i / 8 % 2;
    return mask->handle;
}

// Needs a mask screen that has been set up. Copy replaces the mask of the scene before, and
// switching off at the end lets the next floor cover the whole cell.
void DrawMasked(const Graphs& graphs, const std::function<void()>& draw) {
    EnableMaskScreen(true);
    PutMaskOnMaskScreen(0, 0, graphs.mask, MaskCombination::Copy);
    draw();
    EnableMaskScreen(false);
}

void DrawEveryShape(uint32_t color) {
    DrawRectangle(4, 4, 24, 20, color, true);
    DrawRectangle(28, 4, 50, 20, color, false);
    DrawTriangleShape(4, 44, 14, 24, 24, 44, color, true);
    DrawCircleShape(40, 34, 9, color, true);
    DrawLineSegment(2, 46, 62, 2, color, 3);
}

uint32_t Yellow() { return PackScreenColor(250, 220, 40); }

// A scene may leave blend mode, brightness and clipping changed, as DrawSheet resets these, but it
// must put back the draw target and the mask itself. The draw member is a plain function pointer,
// so the lambdas in the table can't capture anything.
struct Scene {
    const char* name;
    void (*draw)(const Graphs& graphs);
    // By how much a device may differ from software in a channel. Without it, the two have rules of their own.
    std::optional<int> deviceTolerance = {};
};

// Mode and parameter are template arguments because each instance must fit the plain function
// pointer of a scene.
template <BlendMode mode, int parameter>
void Blend(const Graphs& graphs) {
    ChangeDrawBlendMode(mode, parameter);
    DrawGraphAt(4, 4, graphs.arrow, true);
    DrawGraphAt(36, 4, graphs.bricks, false);
    DrawRectangle(4, 26, 60, 44, PackScreenColor(200, 120, 60), true);
}

// The place in this table is the cell in the stored sheets: "positions", at index 8, is the first
// cell of the second row. Inserting a scene moves all that follow, so a new one is best added at
// the end.
const Scene scenes[] = {
    {"no blending", Blend<BlendMode::None, 0>, 2},
    {"alpha", Blend<BlendMode::Alpha, 128>, 2},
    {"add", Blend<BlendMode::Add, 160>, 2},
    {"subtract", Blend<BlendMode::Subtract, 255>, 4},
    {"multiply", Blend<BlendMode::Multiply, 0>},
    {"inverted alpha", Blend<BlendMode::InvertedAlpha, 200>, 2},
    {"multiply by parameter", Blend<BlendMode::MultiplyByParameter, 128>, 2},
    {"bright colour",
     [](const Graphs& graphs) {
         SetBrightColor(255, 128, 0);
         Blend<BlendMode::Alpha, 255>(graphs);
     },
     2},

    {"positions",
     [](const Graphs& graphs) {
         // The first and last arrows hang over opposite corners of the cell, and the middle one
         // has a fraction that tells rounding from cutting.
         DrawGraphAt(-8, -4, graphs.arrow, true);
         DrawGraphAtF(20.9f, 10.9f, graphs.arrow, true);
         DrawGraphAt(50, 40, graphs.arrow, false);
     }},
    {"mirrored",
     [](const Graphs& graphs) {
         for (int i = 0; i < 4; ++i) {
             // The bits of i give the four combinations; 3 is the one at (34, 26), mirrored both
             // ways.
             DrawGraphMirrored(4 + i % 2 * 30, 4 + i / 2 * 22, graphs.arrow, true, i % 2 != 0, i / 2 != 0);
         }
     },
     2},
    {"stretched",
     [](const Graphs& graphs) {
         DrawGraphStretched(2, 2, 40, 46, graphs.arrow, true);
         // The first corner is the lower right one, so the corners run backwards.
         DrawGraphStretchedF(62.5f, 40.5f, 42.5f, 10.5f, graphs.arrow, true);
     }},
    {"parts",
     [](const Graphs& graphs) {
         for (int i = 0; i < 4; ++i) {
             // The upper right quarter of the arrow, in all four mirrorings.
             DrawGraphPart(4 + i % 2 * 30, 4 + i / 2 * 22, 12, 0, 12, 8, graphs.arrow, true, i % 2 != 0, i / 2 != 0);
         }
         DrawGraphPartF(18.0f, 14.0f, 0, 8, 12, 8, graphs.arrow, true, true, false);
         DrawGraphPartStretchedF(44.0f, 12.0f, 62.0f, 24.0f, 12, 0, 12, 8, graphs.arrow, true);
     }},
    {"turned",
     [](const Graphs& graphs) {
         DrawGraphRotatedF(16, 16, 1, pi / 6, graphs.arrow, true);
         DrawGraphRotatedF(44, 24, 1.7, -pi / 4, graphs.arrow, true, true);
     }},
    {"turned about a corner",
     [](const Graphs& graphs) {
         // Six copies turn about their own upper left corner, 60 degrees apart; the next line
         // turns one about its middle, (12, 8), at the same spot.
         for (int i = 0; i < 6; ++i) DrawGraphRotatedEx(32, 24, 0, 0, 0.9, 1.2, i * pi / 3, graphs.arrow, true);
         DrawGraphRotatedEx(32, 24, 12, 8, 1, 1, pi / 2, graphs.arrow, true);
     }},
    {"zoomed about a point",
     [](const Graphs& graphs) {
         DrawGraphRotatedEx(20, 24, 4, 8, 1.5, 0.5, 0, graphs.arrow, true, true);
         DrawGraphRotatedFastEx(44, 24, 12, 8, 0.5f, 2, 1, graphs.arrow, true, false, true);
     }},
    {"four corners", [](const Graphs& graphs) { DrawGraphQuadF(10, 4, 50, 10, 60, 44, 2, 30, graphs.bricks, false); }},

    {"tiles", [](const Graphs& graphs) { FillRectWithTiledGraph(6, 6, 60, 40, 5, 3, 1, 0, graphs.bricks, false); }, 0},
    {"turned tiles",
     [](const Graphs& graphs) { FillRectWithTiledGraph(60, 40, 6, 6, 0, 0, 1.5, pi / 5, graphs.bricks, false); }},
    {"cross-fade",
     [](const Graphs& graphs) {
         DrawGraphWithBlendImage(4, 4, graphs.arrow, true, graphs.fade, 128, 64);
         DrawGraphWithBlendImage(34, 24, graphs.arrow, true, graphs.fade, 0, 0);
     }},
    {"shapes", [](const Graphs&) { DrawEveryShape(Yellow()); }},
    {"outlines",
     [](const Graphs&) {
         DrawTriangleShape(4, 44, 14, 24, 24, 44, Yellow(), false);
         DrawCircleShape(44, 32, 12, Yellow(), false);
         DrawEllipse(20, 12, 16, 8, Yellow(), false);
         DrawLineSegment(40, 2, 62, 14, Yellow());
     }},
    {"rings",
     [](const Graphs&) {
         DrawCircleShape(18, 18, 12, Yellow(), true, 4);
         DrawEllipse(44, 30, 15, 10, Yellow(), true, 5);
         DrawEllipse(10, 38, 5, 8, Yellow(), true, 3);
     },
     0},
    {"thick lines",
     [](const Graphs&) {
         DrawLineSegment(10, 10, 10, 40, Yellow(), 3);
         DrawLineSegment(18, 10, 18, 40, Yellow(), 4);
         DrawLineSegment(26, 40, 60, 10, Yellow(), 7);
         // Both ends are the same point, so the line has thickness but no length.
         DrawLineSegment(26, 12, 26, 12, Yellow(), 4);
     }},
    {"clipped",
     [](const Graphs& graphs) {
         SetDrawClipRect(10, 10, 50, 36);
         DrawEveryShape(Yellow());
         DrawGraphRotatedF(40, 14, 2, 0.4, graphs.arrow, true);
         DrawGraphAt(4, 24, graphs.arrow, true);
     }},

    {"masked shapes", [](const Graphs& graphs) { DrawMasked(graphs, [] { DrawEveryShape(Yellow()); }); }},
    {"masked rings and backward shapes",
     [](const Graphs& graphs) {
         DrawMasked(graphs, [] {
             DrawCircleShape(18, 18, 12, Yellow(), true, 6);
             DrawRectangle(60, 44, 34, 30, Yellow(), true);
             DrawLineSegment(62, 4, 34, 20, Yellow(), 6);
         });
     }},
    {"masked graphs",
     [](const Graphs& graphs) {
         // Capturing by reference is fine here, as DrawMasked calls the function before it
         // returns.
         DrawMasked(graphs, [&] {
             DrawGraphAt(2, 2, graphs.arrow, true);
             DrawGraphRotatedF(46, 14, 1.2, 1, graphs.arrow, true);
             DrawGraphQuadF(30, 44, 34, 26, 62, 28, 60, 46, graphs.bricks, false);
             FillRectWithTiledGraph(2, 24, 26, 46, 0, 0, 1, 0, graphs.bricks, false);
         });
     }},
    {"onto another graph",
     [](const Graphs& graphs) {
         // The target is 32 by 32, so the shapes that reach farther are cut at its edges. The
         // screen has to be selected again before the target can be drawn on it, and before
         // DrawSheet copies the cell.
         SelectDrawTarget(graphs.target);
         ClearDrawTarget();
         DrawEveryShape(Yellow());
         DrawGraphAt(0, 0, graphs.arrow, true);
         SelectDrawTarget(backScreen);
         DrawGraphAt(20, 10, graphs.target, false);
     }},
    {"a picture that has no graph",
     [](const Graphs&) {
         BaseImage image;
         CreateBaseImageARGB8(20, 20, image);
         FillBaseImage(image, 250, 220, 40, 100);
         DrawBaseImageAt(10, 10, image);
     },
     2},
    {"whole pixels",
     [](const Graphs& graphs) {
         // Whole coordinates and a stretch to exactly twice the size leave nothing to round, so
         // devices must match the software without any difference.
         DrawGraphAt(-3, 2, graphs.bricks, false);
         DrawGraphStretched(16, 2, 48, 26, graphs.bricks, false);
         DrawRectangle(50, 2, 60, 10, Yellow(), true);
         DrawRectangle(50, 12, 60, 22, Yellow(), false);
         // Each pair of lines runs once forwards and once backwards, as the treatment of the last
         // pixel may depend on the direction.
         DrawLineSegment(2, 18, 12, 18, Yellow());
         DrawLineSegment(12, 21, 2, 21, Yellow());
         DrawLineSegment(2, 24, 2, 44, Yellow());
         DrawLineSegment(5, 44, 5, 24, Yellow());
         DrawCircleShape(16, 37, 7, Yellow(), true);
         DrawCircleShape(32, 37, 6, Yellow(), false);
         DrawEllipse(50, 31, 9, 4, Yellow(), true);
         DrawEllipse(50, 42, 9, 4, Yellow(), false);
     },
     0},
};

// A floor of three greys, on which every mode shows.
void DrawFloor() {
    // Three bands of 16 rows fill the cell completely. Nothing else clears the screen between
    // scenes, so a gap here would let the previous scene show through.
    for (int i = 0; i < 3; ++i) {
        const int grey = 40 + 80 * i;
        DrawRectangle(0, 16 * i, cellWidth, 16 * i + 16, PackScreenColor(grey, grey, grey + 20), true);
    }
}

BaseImage DrawSheet() {
    SetupMaskScreen();
    EnableMaskScreen(false);
    // The graphs are made once and shared by every scene; only the target is drawn on, and its
    // scene clears it first.
    const Graphs graphs{MakeArrow(), MakeBricks(), MakeFade(), CreateRenderTargetGraph(32, 32, false), MakeMask()};
    BaseImage sheet;
    // The division rounds up: 30 scenes in 8 columns need (30 + 7) / 8 = 4 rows, a sheet of 512 by
    // 192.
    CreateBaseImageXRGB8(columns * cellWidth,
                         (static_cast<int>(std::size(scenes)) + columns - 1) / columns * cellHeight, sheet);
    FillBaseImage(sheet, 0, 0, 0, 0);
    int cell = 0;
    for (const Scene& scene : scenes) {
        DrawFloor();
        scene.draw(graphs);
        // These resets must come before the next floor, which would otherwise be blended, tinted
        // or clipped like the scene just drawn.
        ChangeDrawBlendMode(BlendMode::None, 0);
        SetBrightColor(255, 255, 255);
        SetDrawClipRect(0, 0, cellWidth, cellHeight);
        CopyDrawTargetToBaseImage(0, 0, cellWidth, cellHeight, sheet, cell % columns * cellWidth,
                                  cell / columns * cellHeight);
        ++cell;
    }
    return sheet;
}

// How many pixels of a cell differ in a channel by more than the tolerance.
int CountDifferences(const BaseImage& a, const BaseImage& b, int cell, int tolerance) {
    int count = 0;
    for (int y = 0; y < cellHeight; ++y) {
        for (int x = 0; x < cellWidth; ++x) {
            const int column = cell % columns * cellWidth + x, row = cell / columns * cellHeight + y;
            const uint32_t colorA = GetBaseImagePixelARGB(a, column, row),
                           colorB = GetBaseImagePixelARGB(b, column, row);
            // The shifts take blue, green and red; alpha is ignored. A pixel counts once, however
            // many of its channels differ.
            count += std::ranges::any_of(std::array{0, 8, 16}, [&](int shift) {
                return std::abs(static_cast<int>(colorA >> shift & 0xFF) - static_cast<int>(colorB >> shift & 0xFF)) >
                       tolerance;
            });
        }
    }
    return count;
}

// Empty when there is no such sheet of that size.
BaseImage LoadSheet(const std::string& name, const BaseImage& like) {
    BaseImage stored;
    LoadImageToBaseImage(u"Z:" + NarrowToWide(TEST_DATA "/" + name), stored);
    // The size check also catches a failed load, and callers test pixels for null. The move is
    // needed because a local inside a conditional expression isn't moved by itself.
    return stored.width == like.width && stored.height == like.height ? std::move(stored) : BaseImage();
}

// Has to be called last in a test, since it looks at the failures so far. The added failure only
// puts the path of the drawn sheet into the report.
void KeepIfFailed(const BaseImage& sheet, const std::string& name) {
    if (!testing::Test::HasFailure()) return;
    const std::string drawn = testing::TempDir() + name;
    WriteBaseImagePng(u"Z:" + NarrowToWide(drawn), sheet, -1);
    ADD_FAILURE() << "drawn: " << drawn << ", stored in " << TEST_DATA;
}

TEST(Scenes, LookAsTheyWereStored) {
    BuildSineTable();
    // The object is named so that it lives until the end of the test and not just for this
    // statement.
    const SoftwareScreen screen(cellWidth, cellHeight);
    const BaseImage sheet = DrawSheet(), stored = LoadSheet("scenes.png", sheet);
    ASSERT_TRUE(stored.pixels);
    for (int cell = 0; cell < std::ssize(scenes); ++cell) {
        EXPECT_EQ(CountDifferences(sheet, stored, cell, 1), 0) << scenes[cell].name;
    }
    KeepIfFailed(sheet, "scenes.png");
}

class DeviceScenes : public DeviceTest {};

TEST_P(DeviceScenes, LookAsInSoftwareOrAsOnEveryDevice) {
    ASSERT_TRUE(Start(cellWidth, cellHeight));
    const BaseImage sheet = DrawSheet();
    const BaseImage software = LoadSheet("scenes.png", sheet), devices = LoadSheet("device-scenes.png", sheet);
    // EXPECT and the condition in the loop, not an ASSERT, so that KeepIfFailed still writes the
    // drawn sheet when a stored one is absent.
    EXPECT_TRUE(software.pixels && devices.pixels);
    // An edge through the middle of a pixel, or a line along its border, may fall to either side.
    constexpr int edgePixels = cellWidth * cellHeight * 4 / 100;
    for (int cell = 0; cell < std::ssize(scenes) && software.pixels && devices.pixels; ++cell) {
        const auto& [name, draw, tolerance] = scenes[cell];
        // A tolerance of 0 is still a value, so such scenes are held strictly to the software
        // sheet; only those without one use the sheet for devices.
        if (tolerance) {
            EXPECT_EQ(CountDifferences(sheet, software, cell, *tolerance), 0) << name;
        } else {
            EXPECT_LE(CountDifferences(sheet, devices, cell, 2), edgePixels) << name;
        }
    }
    KeepIfFailed(sheet, "scenes-" + testing::PrintToString(GetParam()) + ".png");
}

// Its rows are lines, whose ends mustn't depend on how a position is rounded on the way to the card.
TEST_P(DeviceScenes, ACircleIsRoundOnAScreenOfAnyWidth) {
    // At a width of 61, a step of 2 / 61 from pixel to pixel has no exact binary form, so rounding
    // shows. Column 30 is the exact middle, which lets column x be compared with 60 - x.
    constexpr int width = 61, height = 47, centerX = 30, centerY = 23, radius = 20;
    ASSERT_TRUE(Start(width, height));
    DrawCircleShape(centerX, centerY, radius, Yellow(), true);
    BaseImage drawn;
    CreateBaseImageXRGB8(width, height, drawn);
    CopyDrawTargetToBaseImage(0, 0, width, height, drawn);
    const auto isDrawn = [&](int x, int y) { return (GetBaseImagePixelARGB(drawn, x, y) & 0xFFFFFF) != 0; };
    EXPECT_TRUE(isDrawn(centerX - radius, centerY) && !isDrawn(centerX - radius - 1, centerY));
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < centerX; ++x) EXPECT_EQ(isDrawn(x, y), isDrawn(width - 1 - x, y)) << x << ", " << y;
    }
}

INSTANTIATE_TEST_SUITE_P(On, DeviceScenes, allDevices, testing::PrintToStringParamName());
// The same tests need a second prefix here, as the names of instantiations in a suite must differ.
INSTANTIATE_TEST_SUITE_P(OnOld, DeviceScenes, oldCards, testing::PrintToStringParamName());

}  // namespace
