#include "Direct3D11Test.h"
#include "Pixels.h"
#include "Player.h"
#include "QzD3D11Adapters.h"
#include "QzD3D11Formats.h"
#include "QzD3D11OutputWindows.h"
#include "QzD3D11Screen.h"
#include "QzD3D11Textures.h"
#include "QzGraph.h"
#include "QzWindowSystem.h"

// The start on all kinds of machines, and the ways in which it fails.
namespace {

using namespace qz;
using namespace win;
using ::testing::HasSubstr;
using ::testing::Not;
using win::testing::FailCall;
using win::testing::graphics;

class Direct3D11Start : public Direct3D11Test {
protected:
    void ExpectDrawing() {
        DrawRectangle(60, 44, 64, 48, PackScreenColor(255, 0, 0), true);
        EXPECT_EQ(PresentBackScreenDirect(), 0);
        const win::testing::Picture shown = win::testing::ReadWindow(GetMainWindowHandle());
        ASSERT_EQ(shown.size, (SIZE{64, 48}));
        EXPECT_EQ(shown.pixels.back(), 0xFFFF0000);
    }

    void ExpectSoftware(const std::string& logged) {
        EXPECT_FALSE(Start());
        ASSERT_TRUE(IsLibraryStarted());
        EXPECT_FALSE(IsHardwareDrawing());
        EXPECT_EQ(win::testing::CountGraphics().liveObjects, 0);
        SelectDrawTarget(backScreen);
        ExpectDrawing();
        EXPECT_THAT(Log(), HasSubstr(logged));
        EXPECT_THAT(Log(), HasSubstr("Direct3D11 のオブジェクト合計数 : 0\r\n"));
        TerminateLibrary();
    }
};

TEST_F(Direct3D11Start, TellsItsStepsAndLeavesNothing) {
    ASSERT_TRUE(Start());
    ExpectDrawing();
    TerminateLibrary();
    const std::string log = Log();
    size_t position = 0;
    for (const char* line : {"d3d11.dll の読み込み.... 成功",
                             "IDXGIFactory2 を作成します.... 成功",
                             "\tAdapter No.0 Desc:",
                             "IDXGIAdapter4 を取得します.... 成功",
                             "Direct3D 11 FeatureLevel 11_0 以上を対象とします",
                             "IDXGIDevice1->SetMaximunFrameLatency( 1 ); を実行しました",
                             "[ウインドウモード 64x48 ( ",
                             "IDXGIFactory2->CreateSwapChainForHwnd の戻り値：0x00000000",
                             "Graphics Device:",
                             "24bit Zバッファフォーマットは DXGI_FORMAT_D24_UNORM_S8_UINT です",
                             "ＤＸＴ１テクスチャフォーマットは DXGI_FORMAT_BC1_UNORM です",
                             "ＤＸＴ２テクスチャフォーマットは使えません",
                             "描画用 ABGR 整数 16 ビット型カラーフォーマットは DXGI_FORMAT_R16G16B16A16_UNORM です",
                             "描画用２チャンネル整数 8 ビット型カラーフォーマットは DXGI_FORMAT_R8G8_UNORM です",
                             "使用する機能レベル:D3D_FEATURE_LEVEL_11_1",
                             "最大テクスチャサイズ　幅:16384 高さ:16384",
                             "画像の単純転送処理の初期化... 成功",
                             "深度バッファを作成します.... 成功",
                             "dxgi.dll の解放 1",
                             "Direct3D11 のオブジェクト合計数 : 0\r\n"}) {
        position = log.find(line, position);
        ASSERT_NE(position, log.npos) << line << " in\n" << log;
    }
}

TEST_F(Direct3D11Start, LeavesTheDrawingToSoftwareWhicheverStepFails) {
    const struct {
        const char* call;
        int number;
        const char* logged;
    } cases[] = {
        {"D3D11CreateDevice", 1, "ID3D11Device オブジェクトを取得します.... 失敗"},
        {"IDXGIFactory2::CreateSwapChainForHwnd", 1, "IDXGISwapChain2 を作成します.... 失敗 エラーコード：0x8"},
        {"IDXGISwapChain::GetContainingOutput", 1, "IDXGIOutput を取得します.... 失敗 エラーコード：0x8"},
        {"IDXGISwapChain::GetBuffer", 1, "スワップチェインのバッファの ID3D11Texture2D の取得に失敗しました"},
        {"ID3D11Device::CreateShaderResourceView", 1, "バッファの ID3D11ShaderResourceView の作成に失敗しました"},
        {"ID3D11Device::CreateRenderTargetView", 1, "バッファの ID3D11RenderTargetView の作成に失敗しました"},
        {"ID3D11Device::CreateBuffer", 1, "標準描画用の頂点バッファの作成.... 失敗"},
        {"ID3D11Device::CreateVertexShader", 3,
         "複雑な処理を行わない頂点シェーダーオブジェクト No.2 の作成に失敗しました"},
        {"ID3D11Device::CreatePixelShader", 115, "( テクスチャあり ) No.100 の作成に失敗しました"},
        {"ID3D11Device::CreatePixelShader", 248,
         "反転効果マスク処理用のピクセルシェーダーオブジェクト No.3 の作成に失敗"},
        {"ID3D11Device::CreateBuffer", 8, "定数バッファ用の ID3D11Buffer の作成に失敗しました"},
        {"ID3D11Device::CreateInputLayout", 9, "テクスチャ座標8個の単純転送用の ID3D11InputLayout の作成に失敗"},
        {"ID3D11Device::CreateBlendState", 2, "単純アルファブレンド転送用の ID3D11BlendState の作成に失敗しました"},
        {"ID3D11Device::CreateSamplerState", 2, "バイリニア補間単純転送用の ID3D11SamplerState の作成に失敗しました"},
        {"ID3D11Device::CreateRasterizerState", 1, "単純転送用の ID3D11RasterizerState の作成に失敗しました"},
        {"ID3D11Device::CreateDepthStencilState", 1, "単純転送用の ID3D11DepthStencilState の作成に失敗しました"},
        {"ID3D11Device::CreateTexture2D", 1, "深度バッファ用 Texture2D の作成に失敗しました"},
        {"ID3D11Device::CreateDepthStencilView", 1, "深度バッファ用 DepthStencilView の作成に失敗しました"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.logged);
        ChangeWindowMode(true);
        FailCall(c.call, c.number);
        ExpectSoftware(c.logged);
    }
}

TEST_F(Direct3D11Start, LeavesTheDrawingToSoftwareOnAMachineThatLacksSomething) {
    // Each lack stays, and comes earlier in the start than those before.
    graphics.highestFeatureLevel = D3D_FEATURE_LEVEL_10_1;
    ExpectSoftware("ID3D11Device オブジェクトを取得します.... 失敗");
    win::testing::HideFunction("D3D11CreateDevice");
    ExpectSoftware("API D3D11CreateDevice のアドレスを取得します.... 失敗");
    for (const char* entry : {"CreateDXGIFactory2", "CreateDXGIFactory1", "CreateDXGIFactory"}) {
        win::testing::HideFunction(entry);
    }
    ExpectSoftware("API CreateDXGIFactory のアドレスを取得します.... 失敗");
    win::testing::HideModule("dxgi.dll");
    ExpectSoftware("dxgi.dll の読み込み.... 失敗");
    win::testing::HideModule("d3d11.dll");
    ExpectSoftware("d3d11.dll の読み込み.... 失敗");
}

TEST_F(Direct3D11Start, LeavesTheDrawingToSoftwareWithAnOldDriver) {
    setenv("MESA_GL_VERSION_OVERRIDE", "3.1", true);
    ExpectSoftware("IDXGIAdapter を取得します.... 失敗");
    win::testing::TakeGraphicsErrors();
}

TEST_F(Direct3D11Start, NeedsNoneOfTheNewerInterfacesNorTheBrightnessVolume) {
    win::testing::HideFunction("CreateDXGIFactory2");
    win::testing::HideFunction("CreateDXGIFactory1");
    graphics.hiddenInterfaces = {IID_IDXGIFactory6, IID_IDXGIAdapter2, IID_IDXGIDevice1};
    FailCall("ID3D11Device::CreateTexture3D");
    ASSERT_TRUE(Start());
    ExpectDrawing();
    EXPECT_THAT(Log(), AllOf(HasSubstr("IDXGIFactory->CreateSwapChain の戻り値：0x00000000"),
                             HasSubstr("IDXGIDevice1 を取得します.... 失敗"), Not(HasSubstr("IDXGIAdapter3")),
                             Not(HasSubstr("FrameLatency")), HasSubstr("ボリュームテクスチャの作成に失敗しました")));
}

TEST_F(Direct3D11Start, DrawsOnTheLowestLevelWhenTheOptionsAllowIt) {
    graphics.highestFeatureLevel = D3D_FEATURE_LEVEL_9_1;
    d3d11Options = {.multithread = true, .minimumFeatureLevel = D3D_FEATURE_LEVEL_9_1, .bgraSupport = true};
    ASSERT_TRUE(Start());
    ExpectDrawing();  // where a vertex has red first
    EXPECT_EQ(std::pair(graphicsSystem.device.maximumTextureSize, graphicsSystem.device.renderTargets),
              std::pair(2048, 1));
    EXPECT_THAT(Log(), HasSubstr("( DeferredContext ) オブジェクトを取得します.... 成功"));
}

TEST_F(Direct3D11Start, FormatsFallBackAlongTheirChains) {
    graphics.formatSupport = {{DXGI_FORMAT_B5G6R5_UNORM, 0},
                              {DXGI_FORMAT_B8G8R8X8_UNORM, 0},
                              {DXGI_FORMAT_R8_UNORM, D3D11_FORMAT_SUPPORT_TEXTURE2D},
                              {DXGI_FORMAT_R16G16B16A16_UNORM, 0},
                              {DXGI_FORMAT_BC1_UNORM, 0},
                              {DXGI_FORMAT_D32_FLOAT, 0}};
    ASSERT_TRUE(Start());
    const std::pair<int, DXGI_FORMAT> expected[] = {{6, DXGI_FORMAT_B5G5R5A1_UNORM},  {7, DXGI_FORMAT_B5G5R5A1_UNORM},
                                                    {12, DXGI_FORMAT_B5G5R5A1_UNORM}, {24, DXGI_FORMAT_UNKNOWN},
                                                    {27, DXGI_FORMAT_R8_UNORM},       {41, DXGI_FORMAT_R8G8_UNORM},
                                                    {35, DXGI_FORMAT_R8G8B8A8_UNORM}};
    for (const auto& [code, format] : expected) EXPECT_EQ(d3d11Formats.byCode[code], format) << code;
    EXPECT_EQ(d3d11Formats.Depth(32).depthView, DXGI_FORMAT_D24_UNORM_S8_UINT);
    EXPECT_EQ(MakeGraphWithSettings({.channelCount = 4, .channelBits = 16}, 4, 4), -1);
    EXPECT_THAT(Log(), AllOf(HasSubstr("使用できる ABGR 整数 16 ビット型カラーフォーマットがありませんでした\\n\r\n"),
                             HasSubstr("指定のフォーマットで作成できるテクスチャフォーマットがありませんでした")));
}

TEST_F(Direct3D11Start, ChoosesTheAdapterThatShowsMostOfTheWindow) {
    win::testing::SetMonitors({{{0, 0, 1000, 800}}, {{1000, 0, 2000, 800}}, {{2000, 0, 3000, 800}}});
    graphics.adapters = {{u"Left and right", 64 << 20, {2, 0}}, {u"Middle", 0, {1}}};
    ASSERT_EQ(D3D11_EnumAdapters(), 0);  // with a factory of its own
    const struct {
        RECT window;
        int current, chosen;
    } cases[] = {
        {{1100, 0, 1200, 100}, 0, 1}, {{2100, 0, 2200, 100}, 1, 0},
        {{900, 0, 1200, 100}, 0, 1},  {{900, 0, 1100, 100}, 1, 0},  // the earlier of equals
        {{1990, 0, 2500, 100}, 0, 1},                               // only an adapter's last output counts
        {{0, 900, 100, 1000}, 1, 1},
    };
    for (const auto& c : cases) EXPECT_EQ(D3D11_ChooseAdapter(c.window, c.current), c.chosen) << c.window.left;
    ASSERT_TRUE(Start());
    EXPECT_THAT(Log(), HasSubstr("Graphics Device:Left and right"));
}

TEST_F(Direct3D11Start, APresentThatFailsCostsOneFrame) {
    ASSERT_TRUE(Start());
    FailCall("IDXGISwapChain::Present");
    EXPECT_EQ(PresentBackScreenDirect(), -1);
    for (const char* call : {"IDXGISwapChain::ResizeBuffers", "IDXGISwapChain::GetBuffer"}) {
        SetWindowScale(2);
        PumpWindowMessages();
        FailCall(call);
        D3D11_ResizeOutputWindowBuffer(0, 30, 30);
        PresentBackScreenDirect();
        SetWindowScale(1);
        PumpWindowMessages();
        ExpectDrawing();
    }
    FailCall("ID3D11DeviceContext::Map");
    EXPECT_EQ(DrawRectangle(0, 0, 9, 9, 0, true), -1);
    ASSERT_EQ(D3D11_RecreateOutputWindow(0), 0);
    ExpectDrawing();
}

TEST_F(Direct3D11Start, AnExclusiveFullScreenGivesTheMonitorBackAndKeepsItsGraphs) {
    win::testing::SetMonitors({{{0, 0, 1024, 768}}});
    SetFullScreenFitMode(FullScreenFit::Exact);
    ChangeWindowMode(false);
    SetRunInBackgroundFlag(true);
    ASSERT_TRUE(Start(640, 480));
    const int graph = CreateRenderTargetGraph(4, 4, false);  // which no restore would fill again
    FillGraphColor(graph, 0, 255, 0, 255);
    for (const bool active : {false, true}) {
        const Uint8 change = active ? SDL_WINDOWEVENT_RESTORED : SDL_WINDOWEVENT_MINIMIZED;
        player::Push(SDL_WINDOWEVENT, {.window = {.event = change}});
        player::SetFocus(active);
        PumpWindowMessages();
        EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), active ? 640 : 1024);
        DrawGraphAt(0, 0, graph, false);
        EXPECT_EQ(PresentBackScreenDirect(), 0);
        EXPECT_EQ(ScreenPixel(1, 1), 0xFF00FF00);
    }
    TerminateLibrary();
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 1024);
}

TEST_F(Direct3D11Start, AMultisampledScreenIsShownReadAndCopied) {
    d3d11Windows.samples = {4, 0};
    ASSERT_TRUE(Start());
    EXPECT_EQ(D3D11_GetScreenSurface().Describe().SampleDesc.Count, 4u);
    ExpectDrawing();
    DrawRectangle(0, 0, 4, 4, PackScreenColor(0, 255, 0), true);
    const int copy = CreateRenderTargetGraph(4, 4, false);
    ASSERT_EQ(CaptureDrawTargetToGraph(0, 0, 4, 4, copy), 0);
    DrawGraphAt(8, 8, copy, false);
    EXPECT_EQ(ScreenPixel(9, 9), 0xFF00FF00);
    d3d11Windows.samples = {};
}

TEST_F(Direct3D11Start, AGraphShowsATextureFromOutside) {
    ASSERT_TRUE(Start());
    const int owner = CreateRenderTargetGraph(4, 4, false);
    FillGraphColor(owner, 0, 255, 0, 255);
    ID3D11Texture2D& texture = *D3D11_RecordOf(*TextureOf(LookupGraph(owner)->source->parts.front())).texture;
    const int graph = CreateRenderTargetGraph(4, 4, false), larger = CreateRenderTargetGraph(64, 64, false);
    EXPECT_EQ(D3D11_UseOutsideTexture(*LookupGraph(larger)->source, texture), -1);
    ASSERT_EQ(D3D11_UseOutsideTexture(*LookupGraph(graph)->source, texture), 0);
    DeleteGraphHandle(owner);
    DrawGraphAt(0, 0, graph, false);
    EXPECT_EQ(ScreenPixel(1, 1), 0xFF00FF00);
}

TEST_F(Direct3D11Start, AnExtraWindowGetsTheSameScreen) {
    ASSERT_TRUE(Start());
    WNDCLASSEXW windowClass;
    windowClass.lpfnWndProc = DefWindowProcW;
    windowClass.lpszClassName = u"Extra";
    RegisterClassExW(&windowClass);
    const HWND window =
        CreateWindowExW(0, u"Extra", u"", WS_POPUP | WS_VISIBLE, 0, 0, 80, 96, nullptr, nullptr, nullptr, nullptr);
    ASSERT_EQ(D3D11_AddOutputWindow(window, false), 1);
    EXPECT_EQ(D3D11_AddOutputWindow(window, false), 1);

    // Twice as large, it shows the left 40 columns.
    d3d11Windows.current = 1;
    d3d11Windows.slots[1].scaleX = d3d11Windows.slots[1].scaleY = 2;
    DrawRectangle(38, 0, 64, 48, PackScreenColor(0, 255, 0), true);
    ASSERT_EQ(PresentBackScreenDirect(), 0);
    const win::testing::Picture shown = win::testing::ReadWindow(window);
    EXPECT_EQ(std::pair(shown.pixels.at(74), shown.pixels.at(77)), std::pair(0xFF000000, 0xFF00FF00));
    EXPECT_EQ(D3D11_RemoveOutputWindow(window), 0);
    EXPECT_EQ(D3D11_RemoveOutputWindow(nullptr, 1), -1);
    DestroyWindow(window);
}

}  // namespace
