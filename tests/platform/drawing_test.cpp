/*
 * Checks what GDI drawing leaves in a window, what a device context tells of its monitor, and how
 * DirectDraw's wait for the vertical blank moves the clock. The Drawing tests run twice, once for
 * each value of a bool parameter. Those that compare pixels get a device context, draw, give it
 * back with ReleaseDC and then call ReadWindow, so that the reading comes after the painting has
 * ended. Monitors, the clock and failing calls are set through win::testing ahead of the calls
 * that depend on them.
 */
#include <gmock/gmock.h>

#include "TestWindow.h"
#include "ddraw.h"
#include "gdi.h"
#include "kernel.h"

namespace {

using namespace win;
using ::testing::Each;
using ::testing::ElementsAre;

// Laid out as 0xAARRGGBB, the way ReadWindow gives them. The alpha is full even where the source
// pixel had none.
constexpr uint32_t black = 0xFF000000, red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF;

BITMAPINFO Info(int width, int height, int bits, DWORD redMask, DWORD greenMask, DWORD blueMask) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = width;
    // A negative height means that the rows run from the top down, so the first pixel in memory is
    // the top left one.
    info.bmiHeader.biHeight = -height;
    info.bmiHeader.biBitCount = static_cast<WORD>(bits);
    info.bmiHeader.biCompression = BI_BITFIELDS;
    // BI_BITFIELDS reads the first three colour entries as the masks of red, green and blue, in
    // this order. Thus one helper serves both 16 and 32 bits.
    info.bmiColors[0] = redMask;
    info.bmiColors[1] = greenMask;
    info.bmiColors[2] = blueMask;
    return info;
}

// With the window's own pixels, and with a renderer of SDL.
class Drawing : public ::testing::TestWithParam<bool> {
protected:
    Drawing() {
        // Runs before the test's body, so the hint is in place by the time a window is made.
        if (GetParam()) SDL_SetHint(SDL_HINT_RENDER_DRIVER, "software");
    }
};
INSTANTIATE_TEST_SUITE_P(Canvases, Drawing, ::testing::Bool());

TEST_P(Drawing, EnlargesBitmapsWithSharpPixels) {
    const HWND window = MakeWindow(WS_POPUP, {0, 0, 8, 4});
    // A row holds more than the three pixels that are shown.
    const uint32_t pixels32[] = {0x12FF0000, 0x00FF00, 0x0000FF, 7, 0xFFFFFF, 0, 0xFFFFFF, 7};
    // The 7 that ends each row lies outside the part that is drawn. If rows were stepped by the
    // drawn width of 3 and not by biWidth, which is 4, the second row would start with it.
    const uint16_t pixels16[] = {0xF800, 0x07E0, 0x001F, 7, 0xFFFF, 0, 0xFFFF, 7};
    const struct {
        const void* pixels;
        BITMAPINFO info;
    } cases[] = {
        {pixels32, Info(4, 2, 32, 0xFF0000, 0xFF00, 0xFF)},
        {pixels16, Info(4, 2, 16, 0xF800, 0x7E0, 0x1F)},
    };
    const RECT all{0, 0, 8, 4};
    for (const auto& c : cases) {
        const HDC context = GetDC(window);
        // Blackens the columns 0 and 7, which the bitmap doesn't reach, so that a bitmap drawn too
        // wide would show.
        FillRect(context, &all, GetStockObject(BLACK_BRUSH));
        // Three by two pixels become six by four, so each one covers a sharp block of two by two,
        // starting at x = 1. The result counts the source rows, 2, and not the rows that were
        // painted.
        EXPECT_EQ(StretchDIBits(context, 1, 0, 6, 4, 0, 0, 3, 2, c.pixels, &c.info, DIB_RGB_COLORS, SRCCOPY), 2);
        ReleaseDC(window, context);
        EXPECT_THAT(win::testing::ReadWindow(window).pixels,
                    ElementsAre(black, red, red, green, green, blue, blue, black,        //
                                black, red, red, green, green, blue, blue, black,        //
                                black, white, white, black, black, white, white, black,  //
                                black, white, white, black, black, white, white, black));
    }
}

// Going from 8 to 7 pixels, plain picking of the nearest pixel would drop one row and one column.
// The test therefore puts a white cross at each of the 8 positions in turn, so that a dropped line
// can't go unnoticed.
TEST_P(Drawing, KeepsThinLinesOfABitmapThatGetsSmaller) {
    constexpr int size = 8, smaller = 7;
    const HWND window = MakeWindow(WS_POPUP, {0, 0, smaller, smaller});
    const auto info = Info(size, size, 32, 0xFF0000, 0xFF00, 0xFF);
    for (int line = 0; line < size; ++line) {
        std::vector<uint32_t> cross(size * size);
        for (int i = 0; i < size; ++i) cross[line * size + i] = cross[i * size + line] = 0xFFFFFF;
        const HDC context = GetDC(window);
        StretchDIBits(context, 0, 0, smaller, smaller, 0, 0, size, size, cross.data(), &info, DIB_RGB_COLORS, SRCCOPY);
        ReleaseDC(window, context);
        // A line that is blended over two neighbouring pixels is dimmer than white, so anything
        // clearly above black counts as seen.
        const auto isSeen = [](uint32_t pixel) { return (pixel & 0xFF) > 0x40; };
        // A full row and a full column of 7 share one pixel, which makes 13. Blending may spread a
        // line over more pixels, hence "at least".
        EXPECT_GE(std::ranges::count_if(win::testing::ReadWindow(window).pixels, isSeen), 2 * smaller - 1) << line;
    }
}

TEST_P(Drawing, KeepsWhatLaterDrawingLeavesUncovered) {
    const HWND window = MakeWindow(WS_POPUP, {0, 0, 4, 1});
    const auto info = Info(1, 1, 32, 0xFF0000, 0xFF00, 0xFF);
    // Each call is a painting of its own with its own device context, so what it leaves alone must
    // come from the paintings before it.
    const auto draw = [&](auto&& what) {
        const HDC context = GetDC(window);
        what(context);
        ReleaseDC(window, context);
        return win::testing::ReadWindow(window).pixels;
    };
    const HBRUSH greenBrush = CreateSolidBrush(RGB(0, 255, 0));
    const RECT all{0, 0, 4, 1};
    const uint32_t dot = red;
    EXPECT_THAT(draw([&](HDC context) { FillRect(context, &all, greenBrush); }), Each(green));
    DeleteObject(greenBrush);
    const auto drawDot = [&](HDC context) {
        StretchDIBits(context, 2, 0, 1, 1, 0, 0, 1, 1, &dot, &info, DIB_RGB_COLORS, SRCCOPY);
    };
    EXPECT_THAT(draw(drawDot), ElementsAre(green, green, red, green));
    // A painting that draws nothing must still leave the old picture, not an empty one.
    EXPECT_THAT(draw([](HDC) {}), ElementsAre(green, green, red, green));
}

TEST_P(Drawing, CutsOffWhatLiesOutsideTheWindow) {
    const HWND window = MakeWindow(WS_POPUP, {0, 0, 3, 1});
    const auto info = Info(4, 2, 32, 0xFF0000, 0xFF00, 0xFF);
    // The first row is drawn at y = -1, above the window, so only the second one can show.
    const uint32_t pixels[] = {0, 0, 0, 0, red, green, blue, white};
    const auto draw = [&](int x, int width) {
        const HDC context = GetDC(window);
        StretchDIBits(context, x, -1, width, 2, 0, 0, 4, 2, pixels, &info, DIB_RGB_COLORS, SRCCOPY);
        ReleaseDC(window, context);
        return win::testing::ReadWindow(window).pixels;
    };
    // The columns land on x = -1 to 2, so red is cut off at the left.
    EXPECT_THAT(draw(-1, 4), ElementsAre(green, blue, white));
    // Each pixel is two wide: red covers -3 and -2, green -1 and 0, blue 1 and 2, white 3 and 4.
    // The window shows 0 to 2.
    EXPECT_THAT(draw(-3, 8), ElementsAre(green, blue, blue));
}

TEST_P(Drawing, RefusesBitmapsThatArentWhatTheySay) {
    const HWND window = MakeWindow();
    const HDC context = GetDC(window);
    const std::vector<uint32_t> pixels(16);
    const auto draw = [&](int x, int y, int width, int height, const BITMAPINFO& info) {
        return StretchDIBits(context, 0, 0, 8, 8, x, y, width, height, pixels.data(), &info, DIB_RGB_COLORS, SRCCOPY);
    };
    const BITMAPINFO good = Info(4, 4, 32, 0xFF0000, 0xFF00, 0xFF);
    // The source rectangle has to lie within the bitmap. This one fills it exactly; the next three
    // leave it at the right, at the top and at the bottom, and a refusal returns 0 rows.
    EXPECT_EQ(draw(0, 0, 4, 4, good), 4);
    EXPECT_EQ(draw(1, 0, 4, 4, good), 0);
    EXPECT_EQ(draw(0, -1, 4, 4, good), 0);
    EXPECT_EQ(draw(0, 0, 4, 5, good), 0);
    // The same masks with 8 bits per pixel make no usable format.
    EXPECT_EQ(draw(0, 0, 4, 4, Info(4, 4, 8, 0xFF0000, 0xFF00, 0xFF)), 0);
    ReleaseDC(window, context);
}

TEST_P(Drawing, ScalesAWindowThatCoversAMonitorInASmallerMode) {
    win::testing::SetMonitors({{.area = {0, 0, 1024, 768}}});
    const HWND window = MakeWindow(WS_POPUP, {0, 0, 640, 480});
    DEVMODEW mode{.dmFields = DM_PELSWIDTH | DM_PELSHEIGHT, .dmPelsWidth = 640, .dmPelsHeight = 480};
    // The window has just the size of this mode, so it covers the monitor, and its picture is read
    // back at the monitor's own 1024 by 768.
    ASSERT_EQ(ChangeDisplaySettingsW(&mode, CDS_FULLSCREEN), DISP_CHANGE_SUCCESSFUL);
    const auto info = Info(2, 1, 32, 0xFF0000, 0xFF00, 0xFF);
    const uint32_t halves[] = {red, blue};
    const HDC context = GetDC(window);
    StretchDIBits(context, 0, 0, 640, 480, 0, 0, 2, 1, halves, &info, DIB_RGB_COLORS, SRCCOPY);
    ReleaseDC(window, context);
    const auto picture = win::testing::ReadWindow(window);
    ASSERT_EQ(picture.size, (SIZE{1024, 768}));
    // The colours meet at x = 320 of 640, which is 512 of 1024. So 511 is the last red pixel of
    // the top row and 512 the first blue one.
    EXPECT_EQ(picture.pixels[511], red);
    EXPECT_EQ(picture.pixels[512], blue);
    EXPECT_EQ(picture.pixels.back(), blue);
}

TEST(DeviceContext, KnowsItsMonitor) {
    // The first monitor states neither density nor frequency, and the values expected for it below
    // are 96 and 60. The second is 4480 - 1920 = 2560 pixels wide.
    win::testing::SetMonitors(
        {{.area = {0, 0, 1920, 1080}}, {.area = {1920, 0, 4480, 1440}, .dpi = 144, .frequency = 144}});
    const HDC screen = GetDC(nullptr), second = CreateDCW(u"DISPLAY", u"\\\\.\\DISPLAY2", nullptr, nullptr);
    const auto values = [](HDC context) {
        std::vector<int> found;
        for (const int index : {HORZRES, VERTRES, BITSPIXEL, PLANES, VREFRESH, LOGPIXELSX}) {
            found.push_back(GetDeviceCaps(context, index));
        }
        return found;
    };
    EXPECT_THAT(values(screen), ElementsAre(1920, 1080, 32, 1, 60, 96));
    EXPECT_THAT(values(second), ElementsAre(2560, 1440, 32, 1, 144, 144));
    ReleaseDC(nullptr, screen);
    DeleteDC(second);
    EXPECT_FALSE(CreateDCW(u"DISPLAY", u"\\\\.\\DISPLAY3", nullptr, nullptr));
    // Without a device name the context belongs to the primary monitor.
    const HDC primary = CreateDCW(u"DISPLAY", nullptr, nullptr, nullptr);
    EXPECT_EQ(GetDeviceCaps(primary, HORZRES), 1920);
    DeleteDC(primary);
    win::testing::FailCall("GetDC");
    EXPECT_FALSE(GetDC(nullptr));
}

TEST(DirectDraw, BeatsSteadily) {
    win::testing::SetMonitors({{.area = {0, 0, 640, 480}, .frequency = 100}});
    win::testing::SetClock(3);
    IDirectDraw7* directDraw = nullptr;
    ASSERT_EQ(CoCreateInstance(CLSID_DirectDraw7, nullptr, 23, IID_IDirectDraw7, reinterpret_cast<void**>(&directDraw)),
              S_OK);
    // At 100 Hz a blank comes every 10 ms, on a fixed grid. Starting at 3, the first wait ends at
    // 10 and not at 13.
    for (const DWORD beat : {10, 20, 30}) {
        EXPECT_EQ(directDraw->WaitForVerticalBlank(DDWAITVB_BLOCKBEGIN, nullptr), S_OK);
        EXPECT_EQ(timeGetTime(), beat);
    }
    // The clock goes from 30 to 55, and the next beat on the grid is 60. Beats missed meanwhile
    // are not made up for.
    Sleep(25);
    directDraw->WaitForVerticalBlank(DDWAITVB_BLOCKBEGIN, nullptr);
    EXPECT_EQ(timeGetTime(), 60u);
    EXPECT_EQ(directDraw->Release(), 0u);
}

}  // namespace
