/*
 * Checks how a DXGI swap chain shares a window with GDI painting, keeps the pace of a monitor and
 * changes its mode in full screen. The fixture adds a factory and a small popup window to the
 * Direct3D device, and MakeChain ties a chain to whatever window is current in the fixture.
 * Pictures are compared through ReadWindow, so they show what chain and painter leave together.
 */
#include "../../TestWindow.h"
#include "Direct3D11Test.h"
#include "gdi.h"
#include "graphics_card.h"
#include "kernel.h"

namespace win {
namespace {

using ::testing::ElementsAre;

constexpr uint32_t red = 0xFFFF0000, blue = 0xFF0000FF, black = 0xFF000000;  // as a window shows them

class SwapChain : public Direct3D11Test {
protected:
    void SetUp() override {
        // The monitors are set before the device and the factory are made, so these start out with
        // both.
        testing::SetMonitors({{.area = {0, 0, 1920, 1080}}, {.area = {1920, 0, 3200, 960}, .frequency = 50}});
        Direct3D11Test::SetUp();
        ASSERT_EQ(CreateDXGIFactory2(0, IID_IDXGIFactory6, reinterpret_cast<void**>(&factory)), S_OK);
        Keep(factory);
        window = MakeWindow(WS_POPUP, {0, 0, 4, 2});
    }

    // Gives null on a refusal. Otherwise the caller owns the chain and passes it to Keep or
    // releases it.
    IDXGISwapChain* MakeChain(UINT width = 2, UINT height = 2) {
        const DXGI_SWAP_CHAIN_DESC1 description = {width, height, DXGI_FORMAT_R8G8B8A8_UNORM};
        IDXGISwapChain1* chain;
        factory->CreateSwapChainForHwnd(device, window, &description, nullptr, nullptr, &chain);
        return chain;
    }

    // The caller owns the reference and has to release it before ResizeBuffers can succeed.
    static ID3D11Texture2D* BackBuffer(IDXGISwapChain* chain) {
        void* buffer;
        chain->GetBuffer(0, IID_ID3D11Texture2D, &buffer);
        return static_cast<ID3D11Texture2D*>(buffer);
    }

    void FillBlue(const RECT& area) {
        const HDC painter = GetDC(window);
        const HBRUSH brush = CreateSolidBrush(RGB(0, 0, 255));
        FillRect(painter, &area, brush);
        DeleteObject(brush);
        ReleaseDC(window, painter);
    }

    IDXGIFactory6* factory = nullptr;
    HWND window = nullptr;
};

TEST_F(SwapChain, TakesTheWindowAndGivesItBack) {
    IDXGISwapChain* chain = MakeChain();
    // A window takes one chain at a time.
    EXPECT_FALSE(MakeChain());
    ID3D11Texture2D* buffer = BackBuffer(chain);
    context->UpdateSubresource(buffer, 0, nullptr, Texels{0xFF, 0, 0, 0xFF}.data(), 8, 0);
    for (int frame = 0; frame < 2; ++frame) {
        EXPECT_EQ(chain->Present(0, 0), S_OK);
        FillBlue({3, 0, 4, 2});
        // The buffer of 2 by 2 is stretched to 4 by 2, so each texel is two pixels wide. The
        // painter then covers column 3, and the second round shows that presenting brings the
        // chain's picture back first.
        EXPECT_THAT(testing::ReadWindow(window).pixels, ElementsAre(red, red, black, blue, black, black, red, blue));
    }
    const int draws = testing::CountGraphics().draws;
    FillBlue({3, 0, 4, 2});
    EXPECT_EQ(testing::CountGraphics().draws, draws) << "what shows already is not shown again";

    // Refused while the back buffer is still held. A size of 0 stands for the window's own, hence
    // the width of 4 further down.
    EXPECT_TRUE(FAILED(chain->ResizeBuffers(2, 0, 0, DXGI_FORMAT_UNKNOWN, 0)));
    buffer->Release();
    EXPECT_EQ(chain->ResizeBuffers(2, 0, 0, DXGI_FORMAT_UNKNOWN, 0), S_OK);
    DXGI_SWAP_CHAIN_DESC description;
    chain->GetDesc(&description);
    EXPECT_EQ(description.BufferDesc.Width, 4U);

    chain->Release();
    FillBlue({0, 0, 4, 2});
    EXPECT_THAT(testing::ReadWindow(window).pixels, ::testing::Each(blue));
}

TEST_F(SwapChain, OutlivesItsWindowAndNeedsOneThatWantedACard) {
    IDXGISwapChain* chain = Keep(MakeChain());
    DestroyWindow(window);
    EXPECT_EQ(chain->Present(1, 0), S_OK);
    WantGraphicsCard(false);
    // Made while no card was wanted. The wish counts at the window's creation, so turning it back
    // on doesn't help this window.
    window = MakeWindow();
    WantGraphicsCard(true);
    EXPECT_FALSE(MakeChain());
}

TEST_F(SwapChain, OfAMinimizedWindowKeepsThePaceOfItsMonitor) {
    IDXGISwapChain* chain = Keep(MakeChain());
    // Lies to the right of both monitors, so the second one, which ends at 3200, is the nearest.
    MoveWindow(window, 4000, 0, 4, 2, false);
    IDXGIOutput* output;
    ASSERT_EQ(chain->GetContainingOutput(&output), S_OK);
    Keep(output);
    ShowWindow(window, SW_MINIMIZE);
    testing::SetClock(0);
    for (const bool callerWaitsToo : {false, true}) {
        const DWORD start = timeGetTime();
        for (int frame = 0; frame < 50; ++frame) {
            chain->Present(1, 0);
            if (callerWaitsToo) output->WaitForVBlank();
        }
        // At 50 Hz a beat takes 20 ms, so 50 frames take a second, give or take one beat. A caller
        // that waits for the blank as well must not halve the pace by using up two beats per
        // frame.
        EXPECT_NEAR(timeGetTime() - start, 1000, 21);
    }
}

TEST_F(SwapChain, InFullScreenGivesItsMonitorTheNearestMode) {
    IDXGIAdapter* adapter;
    IDXGIOutput *second, *third;
    ASSERT_EQ(factory->EnumAdapters(0, &adapter), S_OK);
    ASSERT_EQ(Keep(adapter)->EnumOutputs(1, &second), S_OK);
    EXPECT_EQ(adapter->EnumOutputs(2, &third), DXGI_ERROR_NOT_FOUND);
    // Asks anew at each call, as the output's area follows the mode.
    const auto area = [output = Keep(second)] {
        DXGI_OUTPUT_DESC description;
        output->GetDesc(&description);
        return description.DesktopCoordinates;
    };

    IDXGISwapChain* chain = MakeChain(816, 624);
    // Makes the first change of mode fail. The second attempt must still work, so the failure may
    // leave nothing behind.
    testing::FailCall("ChangeDisplaySettingsExW");
    EXPECT_TRUE(FAILED(chain->SetFullscreenState(true, second)));
    EXPECT_EQ(chain->SetFullscreenState(true, second), S_OK);
    RECT outer;
    GetWindowRect(window, &outer);
    // No mode has 816 by 624, and the nearest is 800 by 600, placed at the monitor's left edge of
    // 1920.
    EXPECT_EQ(area(), (RECT{1920, 0, 2720, 600}));
    EXPECT_EQ(outer, area());
    // Releasing the chain in full screen also gives the monitor its former mode back.
    chain->Release();
    EXPECT_EQ(area(), (RECT{1920, 0, 3200, 960}));
}

}  // namespace
}  // namespace win
