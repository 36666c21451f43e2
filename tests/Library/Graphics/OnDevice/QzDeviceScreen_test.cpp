/*
 * Draws on a device's back screen and compares single pixels, read from the screen itself, from
 * graphs and files copied out of it, or from the window that shows it. The fixture starts the
 * device before each test, and many tests split the 64 by 48 screen at x = 32, so that one half
 * shows an effect and the other shows where it ends. Mask, blend mode, clip rectangle and draw
 * target are state that lasts from call to call, so the order of calls inside a test is part of
 * what it checks. The suite runs for each entry of allDevices, and a few results depend on the
 * api.
 */
#include <cstring>
#include <span>

#include "DeviceTest.h"
#include "Pixels.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsDraw.h"
#include "QzGraphicsState.h"
#include "QzInactiveImage.h"
#include "QzMaskScreen.h"
#include "QzWindowState.h"

// The screen of a device: what is copied from it, what the mask lets through, and what a frame costs.
namespace {

using namespace qz;
using win::testing::CountGraphics;

constexpr uint32_t black = 0xFF000000, red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;

class DeviceScreen : public DeviceTest {
protected:
    void SetUp() override {
        DeviceTest::SetUp();
        // A fatal failure in SetUp keeps the test body from running, so the tests can take a
        // started device for granted.
        ASSERT_TRUE(Start());
    }

    // Right and bottom are exclusive: a fill to 32 colors column 31 and leaves column 32 as it
    // was.
    static void Fill(uint32_t color, const RECT& area = {0, 0, 64, 48}) {
        DrawRectangle(area.left, area.top, area.right, area.bottom, color, true);
    }

    // The left half of the screen.
    static void ProtectLeft() {
        // A mask of 255 in each pixel keeps draws out while maskScreen.reversed is false. It
        // covers only columns 0 to 31, so the right half stays open to drawing.
        MaskRecord* mask = FindHandleRecord<MaskRecord>(NewHandle(HandleType::Mask));
        mask->width = 32;
        mask->height = 48;
        mask->pixels = AllocLibBuffer<uint8_t>(32 * 48);
        std::fill_n(mask->pixels.get(), 32 * 48, 255);
        SetupMaskScreen();
        PutMaskOnMaskScreen(0, 0, mask->handle, MaskCombination::Copy);
    }

    // Columns 31 and 32 are the two neighbors of the border at x = 32, so an edge that is off by
    // one pixel already changes the result.
    static std::array<uint32_t, 2> LeftAndRight() { return {ScreenPixel(31, 20), ScreenPixel(32, 20)}; }
};

// The window's last pixel tells which picture is up: red is the back screen, green the inactive
// image. Without an image there is nothing to paint, hence the -1 at first.
TEST_P(DeviceScreen, AnInactiveWindowShowsItsOwnPictureAndKeepsTheScreen) {
    const auto shown = [] { return win::testing::ReadWindow(GetMainWindowHandle()).pixels.back(); };
    const auto send = [](win::UINT message) { WinSendMessage(GetMainWindowHandle(), message, 0, 0); };
    EXPECT_EQ(PaintInactiveImage(), -1);
    BaseImage image;
    ASSERT_EQ(CreateBaseImageXRGB8(2, 2, image), 0);
    for (int i = 0; i < 4; ++i) std::memcpy(image.Pixel(i % 2, i / 2), &green, sizeof green);
    SetInactiveImage(std::move(image));
    DrawRectangle(0, 0, 64, 48, PackScreenColor(255, 0, 0), true);
    PresentBackScreen();
    SetBrightColor(9, 9, 9);

    // Entering the size loop paints nothing by itself, so red stays until a paint arrives. That
    // paint names a single pixel at the top left, yet the last pixel turns green, because the
    // picture goes over the whole window. The next present brings red back, which shows that the
    // back screen was not drawn over.
    send(win::WM_ENTERSIZEMOVE);
    EXPECT_EQ(shown(), red);
    OnWindowPaint(nullptr, {0, 0, 1, 1}, false);
    EXPECT_EQ(shown(), green);
    send(win::WM_EXITSIZEMOVE);
    PresentBackScreen();
    EXPECT_EQ(shown(), red);

    // A wParam of 0 is WA_INACTIVE, so this message takes the focus away, and the picture appears
    // without a paint message. The bright color must still be 0x090909 afterwards: painting the
    // picture may not leave its own draw state behind.
    send(win::WM_ACTIVATE);
    EXPECT_EQ(shown(), green);
    EXPECT_FALSE(GetRunInBackgroundFlag());
    EXPECT_EQ(drawState.brightColor, 0x090909u);
    PresentBackScreen();
    EXPECT_EQ(shown(), api == GraphicsApi::Direct3D9 ? green : red);
}

// The mask has to hold on the 100 by 90 target and again on the screen afterwards. Pixel (10, 80)
// lies in the masked columns but below the mask's 48 rows, so it is drawn.
TEST_P(DeviceScreen, TheMaskStillWorksAfterATargetLargerThanTheScreen) {
    ProtectLeft();
    const int large = CreateRenderTargetGraph(100, 90, false);
    SelectDrawTarget(large);
    Fill(green, {0, 0, 100, 90});
    SelectDrawTarget(backScreen);
    Fill(red);
    EXPECT_EQ(LeftAndRight(), (std::array{black, red}));
    EXPECT_EQ((std::array{PixelOf({large}, 31, 20), PixelOf({large}, 32, 20), PixelOf({large}, 10, 80)}),
              (std::array{black, green, green}));
}

TEST_P(DeviceScreen, TheMaskCanBeReversedOrTakenFromAGraph) {
    ProtectLeft();
    maskScreen.reversed = true;
    Fill(red);
    EXPECT_EQ(LeftAndRight(), (std::array{red, black}));

    // The left half becomes pure blue, so green is 0 there and 255 on the right. Still reversed,
    // the mask lets draws through where the channel is 255, and only the right half turns green.
    // Reading the blue channel by mistake would swap the halves.
    maskScreen.graph = MakeGraph(64, 48, 0xFF00FF00);
    FillGraphRect(maskScreen.graph, 0, 0, 32, 48, 0, 0, 255, 255);
    maskScreen.channel = MaskChannel::Green;
    Fill(green);
    EXPECT_EQ(LeftAndRight(), (std::array{red, green}));
    maskScreen.reversed = false;
    Fill(blue);
    EXPECT_EQ(LeftAndRight(), (std::array{blue, green}));
}

TEST_P(DeviceScreen, AMaskedDrawThatWasLeftOpenEndsBeforeTheAreaChanges) {
    SetupMaskScreen();
    // The box goes straight to the back end while the masked draw is open. Pixel (4, 4) lies
    // inside the box but outside the new clip rectangle, so it is red only if the open draw is
    // finished under the old area and before the mask is cleared.
    BeginPendingMaskedDraw();
    backEnd->FillBox({0, 0, 8, 8}, PackScreenColor(255, 0, 0));
    SetDrawClipRect(20, 20, 30, 30);
    ClearMaskScreen(true);
    EXPECT_EQ(ScreenPixel(4, 4), 0xFFFF0000);
}

// Red at 128 of 255 over black gives 0x80 in the red channel. The copies must have alpha 255 all
// the same: if the blend's alpha got into them, they would be see-through when drawn.
TEST_P(DeviceScreen, CopiesOfItHaveNoHoles) {
    ChangeDrawBlendMode(BlendMode::Alpha, 128);
    Fill(red, {0, 0, 32, 48});
    PresentBackScreenDirect();  // games take their copies after it

    const int target = CreateRenderTargetGraph(64, 48, true), picture = MakeGraph(64, 48, 0);
    CaptureDrawTargetToGraph(0, 0, 64, 48, target);
    CaptureDrawTargetToGraph(0, 0, 64, 48, picture);
    ASSERT_EQ(SaveDrawTargetToImageFileByName(0, 0, 64, 48, "Shot.png", {}), 0);
    // Turned off before LoadGraphFile runs in the list below, so that a color key can't make the
    // black half of the loaded picture transparent.
    EnableColorKeyTransparency(false);
    for (const int copy : {target, picture, LoadGraphFile("Shot.png")}) {
        EXPECT_TRUE(IsNear(PixelOf({copy}, 31, 20), 0xFF800000, 1)) << copy;
        EXPECT_EQ(PixelOf({copy}, 32, 20), black) << copy;
    }
}

TEST_P(DeviceScreen, ClearsAndCopiesKeepToTheirRectangles) {
    Fill(red);
    const RECT right{32, 0, 64, 48};
    ClearDrawTarget(&right);
    EXPECT_EQ(LeftAndRight(), (std::array{red, black}));

    const int graph = CreateRenderTargetGraph(8, 8, false);
    // Columns 0 and 1 are green. Copied one column to the right within the same graph, they must
    // end up in columns 1 and 2, with 3 black. A copy that read pixels it had just written would
    // drag green on into column 3.
    FillGraphRect(graph, 0, 0, 2, 8, 0, 255, 0, 255);
    ASSERT_EQ(CopyGraphArea({graph}, {0, 0, 6, 8}, 1, 0, graph), 0);
    EXPECT_EQ((std::array{PixelOf({graph}, 2, 4), PixelOf({graph}, 3, 4)}), (std::array{green, black}));
}

TEST_P(DeviceScreen, ANewDeviceGetsAllThatTheOldOneHad) {
    BaseImage image = MakeImage(8, 8, green);
    const int graph = BuildGraphFromBaseImage(image), target = CreateRenderTargetGraph(8, 8, false);
    // The added blue turns the green picture into 0xFF00FFFF, so the expected color needs both the
    // graph's pixels and the add color to outlive the old device.
    SetAddColor(0, 0, 255);
    SetDrawClipRect(0, 0, 32, 48);
    const auto draw = [&] {
        ClearDrawTarget();
        DrawGraphStretched(0, 0, 64, 48, graph, false);
        PresentBackScreenDirect();
        return LeftAndRight();
    };
    ASSERT_EQ(draw(), (std::array{0xFF00FFFF, black}));

    ASSERT_EQ(RestoreGraphicsDevice(), 0);
    ASSERT_EQ(graphicsSystem.api, api);
    // The clip rectangle is set again by hand, so the second draw says nothing about whether it is
    // kept. The add color is not set again.
    SetDrawClipRect(0, 0, 32, 48);
    EXPECT_EQ(draw(), (std::array{0xFF00FFFF, black}));
    EXPECT_EQ(SelectDrawTarget(target), 0);
}

TEST_P(DeviceScreen, VertexListsAreShadedAndTakeTheAddressing) {
    const int graph = MakeGraph(2, 1, red);
    // The last two numbers before the color are a size, not a corner: this is the one texel at x =
    // 1.
    FillGraphRect(graph, 1, 0, 1, 1, 0, 255, 0, 255);
    const auto corner = [](float x, float y, uint8_t level) {
        // Texture x runs from 0 to 2 across the screen, so the two texels repeat. At x = 40 it is
        // 1.25, which wraps to 0.25, the middle of the red texel; clamped, it would be green. The
        // level falls from 255 at the top to 0 at the bottom, about half at y = 24.
        return ScreenVertex{x, y, 0, 1, level, level, level, 255, x / 32, 0};
    };
    const ScreenVertex vertices[] = {corner(0, 0, 255), corner(64, 0, 255), corner(0, 48, 0), corner(64, 48, 0)};
    SetTextureAddressMode(TextureAddress::Wrap, TextureAddress::Wrap, 0);
    EXPECT_EQ(DrawVertexList2D(vertices, PrimitiveType::TriangleStrip, graph), 0);
    EXPECT_TRUE(IsNear(ScreenPixel(40, 24), 0xFF7E0000, 3));
    // Direct3D 11 has no triangle fans, so the call is refused there.
    EXPECT_EQ(DrawVertexList2D(vertices, PrimitiveType::TriangleFan, graph), api == GraphicsApi::Direct3D11 ? -1 : 0);
}

TEST_P(DeviceScreen, TheWindowShowsTheScreenAtItsScale) {
    SetFullScreenScalingFilter(SamplingFilter::Nearest);
    // The order makes the window grow and then shrink. At scale 3 it is 192 by 144, and red must
    // end exactly at (95, 71); nearest sampling keeps that edge sharp enough for an exact
    // comparison.
    for (const int scale : {1, 3, 2}) {
        SetWindowScale(scale);
        PumpWindowMessages();
        Fill(blue);
        Fill(red, {0, 0, 32, 24});
        ASSERT_EQ(PresentBackScreenDirect(), 0);
        const win::testing::Picture shown = win::testing::ReadWindow(GetMainWindowHandle());
        ASSERT_EQ(shown.size, (SIZE{64 * scale, 48 * scale}));
        const auto at = [&](int x, int y) { return shown.pixels[y * shown.size.cx + x]; };
        EXPECT_EQ((std::array{at(32 * scale - 1, 24 * scale - 1), at(32 * scale, 0), at(0, 24 * scale)}),
                  (std::array{red, blue, blue}))
            << scale;
    }
}

TEST_P(DeviceScreen, AFullScreenWithItsOwnModeFollowsAChangeOfTheScreen) {
    const auto mode = [](win::DWORD width, win::DWORD height) {
        return win::DEVMODEW{
            .dmBitsPerPel = 32, .dmPelsWidth = width, .dmPelsHeight = height, .dmDisplayFrequency = 60};
    };
    win::testing::SetMonitors({{.area = {0, 0, 128, 96}, .modes = {mode(64, 48), mode(96, 72), mode(128, 96)}}});
    SetFullScreenFitMode(FullScreenFit::Exact);
    ASSERT_EQ(ChangeWindowMode(false), 0);
    ASSERT_EQ(RequestScreenMode(96, 72, 32, 0), 0);
    SelectDrawTarget(backScreen);
    Fill(red, {0, 0, 96, 72});
    Fill(blue, {48, 0, 96, 72});
    ASSERT_EQ(PresentBackScreenDirect(), 0);
    const win::testing::Picture shown = win::testing::ReadWindow(GetMainWindowHandle());
    // The last row also proves that the picture reaches the bottom. Positions are taken from the
    // row's own length, and the two pixels at the middle are skipped, since scaling may blend
    // them. The span points into shown, which therefore has to be a named variable.
    const std::span row = std::span(shown.pixels).last(shown.size.cx);
    EXPECT_EQ((std::array{row.front(), row[row.size() / 2 - 2], row[row.size() / 2 + 1], row.back()}),
              (std::array{red, red, blue, blue}));
}

TEST_P(DeviceScreen, ASteadyFrameIsAFewDrawsAndNothingElse) {
    const int picture = MakeGraph(16, 16, 0x80FF8040);
    std::vector<int> cells;
    for (int i = 0; i < 16; ++i) cells.push_back(CreateDerivedGraph(i % 4 * 4, i / 4 * 4, 4, 4, picture));
    // Blend strength and bright color change with each of the 2000 draws, but all cells are parts
    // of one picture. Fewer than 10 device draws are possible only if such changes don't end a
    // batch.
    const auto frame = [&] {
        ClearDrawTarget();
        for (int i = 0; i < 2000; ++i) {
            ChangeDrawBlendMode(BlendMode::Alpha, 100 + i % 100);
            SetBrightColor(255, i % 256, 255);
            DrawGraphAt(i % 60, i / 60, cells[i % 16], true);
        }
        PresentBackScreenDirect();
        return CountGraphics();
    };
    // The counters run on, so frames are compared by difference. The first frame may still compile
    // and create things; the second may not.
    const win::testing::GraphicsCounts before = frame(), after = frame();
    EXPECT_LT(after.draws - before.draws, 10);
    EXPECT_EQ(after.compiles, before.compiles);
    EXPECT_EQ(after.readBacks, before.readBacks);
    EXPECT_EQ(after.creations, before.creations);
}

INSTANTIATE_TEST_SUITE_P(On, DeviceScreen, allDevices, testing::PrintToStringParamName());

}  // namespace
