/*
 * Runs a Direct3D 9 device through its life: starts in which chosen calls fail, presents to
 * windows and full screens, and the loss and return of the device. A case spoils its surroundings
 * first, by FailCall, by hiding modules and functions or through the fields of direct3D9, and then
 * calls Start, which meets those conditions. Results are judged by the log, by pixels read from
 * the back screen or the window, and by the object counts of CountGraphics. Cases in a table end
 * with TerminateLibrary and a fresh card, so that the next one can start again. Direct3D9Screen
 * adds a monitor with its modes, and Direct3D9Restore builds on that with a scene whose pictures
 * before and after a loss are compared whole.
 */
#include <functional>

#include "Direct3D9Test.h"
#include "QzASyncLoad.h"
#include "QzD3D9Formats.h"
#include "QzD3D9Pools.h"
#include "QzDeviceBuffers.h"
#include "QzFont.h"
#include "QzGraphicsLight.h"
#include "QzMask.h"
#include "QzRect.h"
#include "QzWindowState.h"

// The life of a Direct3D 9 device: its start, its presents, its loss.
namespace {

using namespace qz;
using namespace win::testing;

// A failure count far above the tries one start makes, so that no retry with other settings gets
// through.
constexpr int always = 1000;

// Direct3D 11 is allowed here, so it is the card's limit of 8192 that decides for Direct3D 9, and
// the same limit must arrive in the device's description.
TEST_F(Direct3D9Test, IsChosenByItselfOnACardWithSmallTextures) {
    SetAllowDirect3D11(true);
    graphics.largestTexture = 8192;
    ASSERT_TRUE(Start());
    EXPECT_EQ(graphicsSystem.device.maximumTextureSize, 8192);
}

// Each case breaks another step of the start. Start then returns false, but the library stays
// usable: the mode asked for is kept, and drawing and presenting go on in software.
TEST_F(Direct3D9Test, WhateverFailsAtTheStartSoftwareDrawsAtTheSizeAskedFor) {
    const struct {
        const char* logged;
        void (*spoil)();
    } cases[] = {
        {"Ｚバッファの作成に失敗しました", [] { FailCall("IDirect3DDevice9::CreateDepthStencilSurface"); }},
        {"d3d9.dll の読み込みに失敗しました", [] { HideModule("d3d9.dll"); }},
        {"DirectDrawオブジェクトの初期化に失敗しました", [] { FailCall("IDirectDraw7::Initialize"); }},
        {"Direct3DCreate9 APIのアドレス取得に失敗しました",
         [] {
             // The Ex entry point and the plain one both go, so that neither way leads to an
             // object.
             HideFunction("Direct3DCreate9Ex");
             HideFunction("Direct3DCreate9");
         }},
        {"IDirect3D9 オブジェクトの取得に失敗しました",
         [] {
             FailCall("Direct3DCreate9Ex");
             FailCall("Direct3DCreate9");
         }},
        {"使用できる 16bit カラーフォーマットが見つかりませんでした",
         [] {
             // Start asks for 16 bits below, and with either of these two formats left there would
             // still be one to choose.
             direct3D9.hiddenFormats = {win::D3DFMT_R5G6B5, win::D3DFMT_X1R5G5B5};
         }},
        {"Direct3DDevice9 の作成に失敗しました",
         [] {
             // A single failure would not do: the next test shows that a start goes on after one
             // or two failures of CreateDeviceEx.
             FailCall("IDirect3D9Ex::CreateDeviceEx", 1, always);
             FailCall("IDirect3D9::CreateDevice", 1, always);
         }},
    };
    for (const auto& [logged, spoil] : cases) {
        SCOPED_TRACE(logged);
        spoil();
        EXPECT_FALSE(Start(100, 60, 16));
        EXPECT_TRUE(Logged(logged));
        EXPECT_EQ(graphicsSystem.api, GraphicsApi::Software);
        // Some steps fail when the device already exists, such as the depth buffer, so a count of
        // 0 shows that a half-finished start gives back what it made.
        EXPECT_EQ(CountGraphics().liveObjects, 0);
        EXPECT_EQ(ReadScreenMode(), (DisplayMode{100, 60, 16, 0}));
        EXPECT_EQ(softwareScreens.back.base->pixelBytes, 2);
        SelectDrawTarget(backScreen);
        DrawRectangle(0, 0, 100, 60, PackScreenColor(0, 0, 255), true);
        PresentBackScreenDirect();
        // The blue passes through 16 bits, where 255 keeps five bits, 31. These come back as 0xF8,
        // or as up to 0xFF if the low bits are filled, hence a lower bound instead of one value.
        EXPECT_GE(ReadWindow(GetMainWindowHandle()).pixels.back(), 0xFF0000F8);
        TerminateLibrary();
        Reset();
        card = {};
        SetClock(1000);
    }
}

// Here every start succeeds in spite of the refusal, and holds checks what took the place of the
// refused part. The first case spoils nothing and shows the usual state: an Ex device with
// hardware vertices.
TEST_F(Direct3D9Test, WhatIsRefusedAtTheStartHasASubstitute) {
    const struct {
        const char* logged;
        void (*spoil)();
        bool (*holds)();
    } cases[] = {
        {"プログラマブルシェーダーを使用します", [] {}, [] { return D3D9ObjEx_Exists() && d3d9.hardwareVertices; }},
        {"ソフトウエア頂点演算を使用します", [] { FailCall("IDirect3D9Ex::CreateDeviceEx"); },
         [] { return D3D9ObjEx_Exists() && !d3d9.hardwareVertices; }},
        {"２Ｄ描画用基本頂点シェーダーオブジェクトの作成に失敗しました",
         [] { FailCall("IDirect3DDevice9::CreateVertexShader"); }, [] { return !graphicsSystem.device.shaders; }},
        {"マスク処理用シェーダーオブジェクトの作成に失敗しました",
         [] { FailCall("IDirect3DDevice9::CreatePixelShader", 14 + 224 + 1); }, [] { return !D3D9_UsesShaders(); }},
        {"ボリュームテクスチャの作成に失敗しました", [] { FailCall("IDirect3DDevice9::CreateVolumeTexture"); },
         [] { return !D3D9_GetBrightnessVolume(); }},
        {"バックバッファはロックできません", [] { FailCall("IDirect3DSurface9::LockRect", 1, 6); },
         [] { return !D3D9_PrefersBackBufferLock(); }},
        {"ＤＸＴ１テクスチャフォーマットは使えません", [] { direct3D9.hiddenFormats = {win::D3DFMT_DXT1}; },
         [] { return d3d9Formats.byIndex[12] == win::D3DFMT_A1R5G5B5; }},
        {"使用できる描画用ABGR整数16ビット型カラーフォーマットがありませんでした",
         [] { direct3D9.hiddenFormats = {win::D3DFMT_A16B16G16R16}; },
         [] {
             // Nothing stands in for this format. The start goes through, and only the request for
             // such a target is answered with -1.
             return MakeGraphWithSettings({.renderTarget = true, .channelCount = 4, .channelBits = 16}, 4, 4) == -1;
         }},
        {"Direct3DDevice9Ex の作成に失敗しました", [] { FailCall("IDirect3D9Ex::CreateDeviceEx", 1, 2); },
         [] { return !D3D9ObjEx_Exists() && d3d9.hardwareVertices; }},
        {"IDirect3DDevice9 オブジェクトを取得します", [] {}, [] { return !D3D9ObjEx_Exists(); }},  // it remembers
        {"IDirect3DDevice9Ex オブジェクトを取得します", [] { SelectGraphicsApi(2); },
         [] { return D3D9ObjEx_Exists(); }},
    };
    // The order of the last three cases matters. Two failures of CreateDeviceEx lead to the plain
    // device, the next start takes the plain one with nothing spoiled, and SelectGraphicsApi(2)
    // brings the Ex device back.
    for (const auto& [logged, spoil, holds] : cases) {
        SCOPED_TRACE(logged);
        spoil();
        ASSERT_TRUE(Start(64, 48, 16));
        EXPECT_TRUE(Logged(logged));
        EXPECT_TRUE(holds());
        // Start asked for 16 bits, yet the screen has 32. That is why (1, 2, 3) can come back
        // exactly as 0xFF010203; with five or six bits a channel it would be lost.
        EXPECT_EQ(GetScreenColorBits(), 32);
        DrawRectangle(1, 1, 2, 2, PackScreenColor(1, 2, 3), true);
        EXPECT_EQ(ScreenPixel(1, 1), 0xFF010203);
        TerminateLibrary();
        card = {};
    }
}

// Gives the tests one monitor with a fixed list of modes, so that the full screen a start ends up
// with, and the place of the picture on it, can be worked out beforehand.
class Direct3D9Screen : public Direct3D9OnDrivers {
protected:
    Direct3D9Screen() {
        const auto mode = [](win::DWORD width, win::DWORD height, win::DWORD bits = 32) {
            win::DEVMODEW result;
            result.dmPelsWidth = width;
            result.dmPelsHeight = height;
            result.dmBitsPerPel = bits;
            result.dmDisplayFrequency = 60;
            return result;
        };
        // 32 x 32 exists in 16 and 32 bits, 48 x 48 in 24 bits only. 1024 x 768 fills the
        // monitor's area and is the desktop's mode, to which the display returns when a full
        // screen is left.
        SetMonitors({{.area = {0, 0, 1024, 768},
                      .modes = {mode(32, 32, 16), mode(32, 32), mode(48, 48, 24), mode(64, 64), mode(80, 60),
                                mode(1024, 768)}}});
    }

    // The rectangle around all that the window shows in the colour.
    static RECT FindColor(uint32_t color) {
        const auto shown = ReadWindow(GetMainWindowHandle());
        RECT found;
        // Pixels lie row by row, so with a width of 1024 index 1030 is x 6, y 1. The box grows by
        // one pixel at a time from an empty rectangle, which UniteRects must pass over, or each
        // result would reach to 0, 0. Other colours inside the box do not show in the result.
        for (int i = 0; i < std::ssize(shown.pixels); ++i) {
            const int x = i % shown.size.cx, y = i / shown.size.cx;
            if (shown.pixels[i] == color) found = UniteRects(found, {x, y, x + 1, y + 1});
        }
        return found;
    }
};
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Screen, testing::Values("llvmpipe"), DriverName);

TEST_P(Direct3D9Screen, ShowsTheFrameInEveryModeAndKeepsItAfterwards) {
    // 64 x 64 grows by 768 / 64 = 12 to 768 x 768, which leaves (1024 - 768) / 2 = 128 pixels on
    // either side.
    constexpr RECT fitted{128, 0, 896, 768};
    const struct {
        const char* name;
        std::optional<FullScreenFit> fit;
        RECT picture;
        void (*spoil)() = [] {};
    } cases[] = {
        {"window", std::nullopt, {0, 0, 64, 64}},
        {"window, powers of two", std::nullopt, {0, 0, 64, 64}, [] { direct3D9.onlyPowersOfTwo = true; }},
        {"frameless", FullScreenFit::None, fitted},
        {"desktop, squares", FullScreenFit::Desktop, fitted,
         [] { direct3D9.onlyPowersOfTwo = direct3D9.onlySquares = true; }},
        {"largest, no texture", FullScreenFit::Largest, fitted, [] { FailCall("IDirect3DDevice9::CreateTexture"); }},
        {"exact", FullScreenFit::Exact, fitted},
        {"exact, no shaders", FullScreenFit::Exact, fitted, [] { direct3D9.shaderModel = 0; }},
    };
    // Any smoothing would mix colours along the edges, and FindColor, which wants exact matches,
    // would give smaller boxes.
    SetFullScreenScalingFilter(SamplingFilter::Nearest);
    for (const auto& [name, fit, picture, spoil] : cases) {
        SCOPED_TRACE(name);
        ChangeWindowMode(!fit);
        SetFullScreenFitMode(fit.value_or(FullScreenFit::None));
        spoil();
        ASSERT_TRUE(Start(64, 64));
        DrawRectangle(0, 0, 64, 64, PackScreenColor(0, 0, 255), true);
        // The clip and the blending stay set across the present, which must neither obey nor drop
        // them: the whole picture has to show, and the circle drawn afterwards has to be clipped
        // and added still.
        SetDrawClipRect(10, 10, 20, 20);
        ChangeDrawBlendMode(BlendMode::Add, 255);
        DrawRectangle(0, 0, 64, 64, PackScreenColor(255, 0, 0), true);
        ASSERT_EQ(PresentBackScreenDirect(), 0);
        // 1 in a window and 12 on the full screen, where the purple square therefore runs from 128
        // + 120 = 248 to 368 across and from 120 to 240 down.
        const int scale = Height(picture) / 64;
        EXPECT_EQ(FindColor(0xFF0000FF), picture);
        EXPECT_EQ(FindColor(0xFFFF00FF),
                  (RECT{picture.left + 10 * scale, 10 * scale, picture.left + 20 * scale, 20 * scale}));

        // Pixel (19, 19) lies in the clip, where green added to purple gives white. Pixel (20, 19)
        // lies just outside, as the right edge does not count, and still has the blue from before
        // the present.
        DrawCircleShape(20, 20, 5, PackScreenColor(0, 255, 0), true);
        EXPECT_THAT(TakePicture({19, 19, 21, 20}).pixels, testing::ElementsAre(0xFFFFFFFF, 0xFF0000FF));
        TerminateLibrary();
        card = {};
    }
}

TEST_P(Direct3D9Screen, TakesAFullScreenOfSixteenBitsButNotOfTwentyFour) {
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    ASSERT_TRUE(Start(32, 32, 16));
    EXPECT_TRUE(Logged("画面のフォーマットは D3DFMT_R5G6B5 です"));
    ASSERT_EQ(SetupMaskScreen(), 0);
    // Only the first pixel is masked, so of the two pixels drawn below the left one must stay
    // dark.
    maskScreen.pixels[0] = 1;
    backEnd->UpdateMaskImage({0, 0, 1, 1});
    DrawRectangle(0, 0, 2, 1, PackScreenColor(0, 255, 0), true);
    ASSERT_EQ(PresentBackScreenDirect(), 0);
    // One pixel is 768 / 32 = 24 wide here. Pixel 0 would cover 128 to 152 and is masked, so the
    // green starts with pixel 1 at 152.
    EXPECT_EQ(FindColor(0xFF00FF00), (RECT{152, 0, 176, 24}));
    TerminateLibrary();

    // It goes on with the first of the larger screens, for which the desktop's mode will do.
    ASSERT_TRUE(Start(48, 48));
    // 48 x 48 is on the list with 24 bits alone, a depth that the log turns down, and the screen
    // becomes larger than asked for.
    EXPECT_TRUE(Logged("非対応のバックバッファービット深度が指定されました"));
    EXPECT_EQ(GetScreenSizeSetting(), (SIZE{800, 600}));
}

TEST_P(Direct3D9Screen, PaintsTheMarginsOfAMaximisedWindowThreeTimesAfterARepaint) {
    SelectWindowStyleMode(7);
    ASSERT_TRUE(Start(64, 64));
    SDL_Window* window = NativeWindow(GetMainWindowHandle());
    SDL_SetWindowPosition(window, 0, 0);
    SDL_SetWindowSize(window, 300, 130);
    // The size is set by hand and the event sent after it; the library takes notice of both in the
    // pump that follows.
    TellWindow(SDL_WINDOWEVENT_MAXIMIZED);
    PumpWindowMessages();
    DrawRectangle(0, 0, 64, 64, PackScreenColor(0, 0, 255), true);

    // From this repaint on, three presents paint the margins in the background colour of the
    // moment. The red is 10, 20 and 30 for frames 1 to 3 and stays 30 in frame 4, although the
    // background is 40 by then.
    OnWindowPaint(nullptr, {0, 0, 1, 1}, false);
    for (int frame = 1; frame <= 4; ++frame) {
        SetBackgroundColor({10 * frame, 0, 0, 0});
        ASSERT_EQ(PresentBackScreenDirect(), 0);
        EXPECT_EQ(FindColor(MakeColorU8(10 * std::min(frame, 3), 0, 0, 255)), (RECT{0, 0, 300, 130})) << frame;
        EXPECT_EQ(FindColor(0xFF0000FF), GetPictureArea()) << frame;
    }
    EXPECT_GT(GetPictureArea().left, 0);
}

TEST_F(Direct3D9Test, AFailedPresentIsReportedAndTheNextOneWorks) {
    ASSERT_TRUE(Start());
    // Both are steps of one present, the copy and the showing. FailCall spoils one call only, so
    // the second present of each round must succeed without a new start.
    for (const char* step : {"IDirect3DDevice9::StretchRect", "IDirect3DSwapChain9::Present"}) {
        FailCall(step);
        EXPECT_EQ(PresentBackScreenDirect(), -1) << step;
        EXPECT_EQ(PresentBackScreenDirect(), 0) << step;
    }
    EXPECT_TRUE(Logged("Direct3DDevice9 StretchRect 失敗 箇所１ 戻り値 0x8876086c"));
    TakeGraphicsErrors();
}

// Something of everything that lives on a device.
class Direct3D9Restore : public Direct3D9Screen {
protected:
    // Needs a started device. It fills the handles below and leaves settings behind that DrawScene
    // relies on without setting them again.
    void MakeScene() {
        // Alpha climbs from 55 in the top row to 235 in the bottom one and red from 0 to 240
        // across, so rows or columns that come back wrong change the picture.
        const TestPicture ramp =
            PaintPicture(16, 16, [](int x, int y) { return (55u + 12 * y) << 24 | x << 20 | 0xC000; });
        graph = Load(ramp);
        WritePicture("mask.png", PaintPicture(16, 16, [](int x, int) { return x % 4 < 2 ? 0xFFFFFFFF : 0xFF000000; }));
        mask = LoadMaskImageFile("mask.png");
        font = CreateFontToHandle(nullptr, 16, 3, QZ_FONTTYPE_ANTIALIASING);
        target = CreateRenderTargetGraph(20, 20, false);
        ASSERT_EQ(SetupMaskScreen(), 0);

        // A lit triangle in the lower right.
        const auto corner = [](float x, float y) { return LitVertex{.position = {x, y, 0}, .normal = {0, 0, -1}}; };
        // Here y grows upwards: on a screen 60 high these corners lie in rows 35 to 55, and the
        // probe at (55, 50) means y 10, inside the triangle.
        const LitVertex corners[] = {corner(50, 5), corner(50, 25), corner(75, 5)};
        const uint16_t order[] = {0, 1, 2};
        vertices = MakeBuffer(HandleType::VertexBuffer, sizeof corners[0]);
        indices = MakeBuffer(HandleType::IndexBuffer, sizeof order[0]);
        ASSERT_EQ(UploadVertexBufferData(0, corners, 3, vertices), 0);
        ASSERT_EQ(UploadIndexBufferData(0, order, 3, indices), 0);
        // The light runs along +z and the normals face it along -z. The triangle's red comes from
        // this light alone, the material's own glow being blue, so red in the picture proves that
        // the light works.
        CreateLightRecord({.diffuse = {0.5f, 0, 0, 0}, .specular = {}, .direction = {0, 0, 1}});
        SetMaterialParam({.ambient = {}, .emissive = {0, 0, 0.5f, 0}});

        // Settings that must outlast the device.
        SetAddColor(0, 0, 20);
        SetSamplingFilter(SamplingFilter::Bilinear);
        ChangeDrawBlendMode(BlendMode::Alpha, 200);
        SetDrawClipRect(2, 2, 78, 58);
    }

    // Draws with each thing MakeScene made, takes the picture and only then presents. It can be
    // called repeatedly, since it clears the target first.
    TestPicture DrawScene() {
        ClearDrawTarget();
        EnableMaskScreen(true);
        PutMaskOnMaskScreen(0, 0, mask, MaskCombination::Copy);
        DrawGraphAt(0, 0, graph, true);
        EnableMaskScreen(false);
        DrawGraphStretched(20, 0, 50, 30, graph, true);
        DrawTextByFont(4, 32, "Ab", PackScreenColor(255, 255, 0), font);
        FillGraphColor(target, 0, 99, 99, 255);
        DrawGraphAt(60, 0, target, false);

        // The triangle goes to the device directly, past the library's batch. What the calls above
        // have gathered must be flushed first, or it would reach the device after the triangle.
        FlushPendingMatrices();
        d3d9BackEnd.FlushDrawBatch();
        d3d9BackEnd.PrepareDraw(drawFlag::lighting | drawFlag::gouraud);
        D3D9_SelectVertexType(VertexType::Lit3D);
        D3D9State_SetVertexBuffer(ObjectOf(vertices).vertices, sizeof(LitVertex));
        D3D9State_SetIndexBuffer(ObjectOf(indices).indices);
        d3d9.device->DrawIndexedPrimitive(win::D3DPT_TRIANGLELIST, 0, 0, 3, 0, 1);
        const TestPicture drawn = TakePicture();
        EXPECT_EQ(PresentBackScreenDirect(), 0);
        return drawn;
    }

    // Fills in the record by hand, with room for three elements, and lets the back end make the
    // device object; the contents come with the uploads in MakeScene. The type must be one whose
    // record is a DeviceBufferRecord, as the cast is unchecked.
    static int MakeBuffer(HandleType type, int elementSize) {
        auto& buffer = static_cast<DeviceBufferRecord&>(*FindHandleRecord(NewHandle(type)));
        buffer.elementSize = elementSize;
        buffer.elementCount = 3;
        buffer.elements.resize(3 * elementSize);
        EXPECT_EQ(d3d9BackEnd.CreateBuffer(buffer), 0);
        return buffer.handle;
    }
    // Looked up anew for each draw, because a restored device has new objects and a reference kept
    // from before the loss would be stale.
    static const D3D9BufferObject& ObjectOf(int buffer) {
        return static_cast<D3D9BufferObject&>(*static_cast<DeviceBufferRecord*>(FindHandleRecord(buffer))->object);
    }

    static void Switch(SDL_WindowEventID focus) {
        TellWindow(focus);
        EXPECT_EQ(PumpWindowMessages(), 0);
    }

    // Leaves the window for a second, in which the program stands still. True when it gave up its device and the
    // display's mode in that time.
    static bool LeaveForAWhile() {
        // Static because the timer's callback captures nothing, and therefore cleared at each
        // call.
        static bool gaveUp;
        gaveUp = false;
        // The timer is set before the focus goes, as the window must be brought back from within
        // the pump that Switch runs. The callback stops the timer first, so it acts once, and
        // looks at the device and the display while the window is still away.
        WinApi().SetTimer(GetMainWindowHandle(), 1, 1000, [](win::HWND window, win::UINT, uintptr_t timer, win::DWORD) {
            WinApi().KillTimer(window, timer);
            gaveUp = CountGraphics().liveObjects == 0 && WinApi().GetSystemMetrics(win::SM_CXSCREEN) == 1024;
            TellWindow(SDL_WINDOWEVENT_RESTORED);
            TellWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
        });
        Switch(SDL_WINDOWEVENT_FOCUS_LOST);
        return gaveUp;
    }

    int graph = -1, mask = -1, font = -1, target = -1, vertices = -1, indices = -1;
};
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Restore, bothDrivers, DriverName);

TEST_P(Direct3D9Restore, AfterALostDeviceAllLooksAsBefore) {
    // Lets the program go on without the focus, which the presents between FOCUS_LOST and
    // FOCUS_GAINED below need.
    SetRunInBackgroundFlag(true);
    ASSERT_TRUE(Start(80, 60));
    MakeScene();
    const TestPicture before = DrawScene();
    // Two equally empty pictures would match as well, so these probes make sure that there is
    // something to compare. Column 2 belongs to a black stripe of the mask, column 4 to a white
    // one.
    EXPECT_NE(before.At(55, 50) & 0xFF0000, 0u) << "the triangle is lit";
    EXPECT_NE(before.At(2, 9), before.At(4, 9)) << "the mask has stripes";
    const int objects = CountGraphics().liveObjects;

    // Only a device that is lost is made anew.
    const int creations = CountGraphics().creations;
    Switch(SDL_WINDOWEVENT_FOCUS_LOST);
    Switch(SDL_WINDOWEVENT_FOCUS_GAINED);
    EXPECT_EQ(CountGraphics().creations, creations);

    // In the second round the restoration itself fails at the depth buffer. Drawing and presenting
    // then report -1 until the window is left and entered once more, which gives the device
    // another try.
    for (const bool failsOnce : {false, true}) {
        Switch(SDL_WINDOWEVENT_FOCUS_LOST);
        LoseDirect3D9Devices();
        EXPECT_EQ(PresentBackScreenDirect(), -1);
        if (failsOnce) FailCall("IDirect3DDevice9::CreateDepthStencilSurface");
        Switch(SDL_WINDOWEVENT_FOCUS_GAINED);
        if (failsOnce) {
            EXPECT_EQ(DrawGraphAt(0, 0, graph, true), -1);
            EXPECT_EQ(PresentBackScreenDirect(), -1);
            LeaveForAWhile();
        }
        EXPECT_TRUE(DrawScene() == before) << failsOnce;
        EXPECT_LE(CountGraphics().liveObjects, objects + 8);  // the pools may hold some more
    }
}

TEST_P(Direct3D9Restore, WhileTheFullScreenIsLeftAProgramWaitsForItsDevice) {
    SetRunInBackgroundFlag(true);
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    ASSERT_TRUE(Start(80, 60));
    MakeScene();
    const TestPicture before = DrawScene();

    // True means that no graphics object was alive and the display was 1024 wide again while the
    // window was away. The graph loaded next shows that the restored device also takes new ones.
    EXPECT_TRUE(LeaveForAWhile());
    const int later = Load({1, 1, {0xFF804000}});
    EXPECT_TRUE(DrawScene() == before);
    ChangeDrawBlendMode(BlendMode::None, 0);
    DrawGraphAt(5, 5, later, false);
    // The graph has no blue of its own. 0x14 is the 20 that MakeScene gave to SetAddColor, a
    // setting that has outlasted the device.
    EXPECT_EQ(ScreenPixel(5, 5), 0xFF804014);
}

TEST_P(Direct3D9Restore, ALoadThatIsUnderWayGetsTheDeviceBeforeItIsGivenUp) {
    ASSERT_TRUE(Start(40, 30));
    static bool hadDevice;
    hadDevice = false;
    // The job passes its inner function to the main thread, the very one that releases the device
    // below. The release has to serve such calls first; a call served after it would find no
    // device.
    AddAsyncLoadJob(Load({1, 1, {0}}),
                    [] { return RequestMainThreadCall([] { return hadDevice = d3d9BackEnd.IsDeviceCreated(); }); });
    d3d9BackEnd.ReleaseDeviceObjects();
    EXPECT_EQ(RestoreGraphicsDevice(), 0);
    EXPECT_TRUE(hadDevice);
}

TEST_P(Direct3D9Restore, AChangeOfModeKeepsTheGraphs) {
    ASSERT_TRUE(Start(40, 30));
    graph = Load({1, 1, {0xFF804020}});
    // (89, 69) is the last pixel of the new 90 x 70 and lay outside the old 40 x 30, so the colour
    // there shows both the new size and the kept graph.
    ASSERT_EQ(d3d9BackEnd.RestoreOrChangeDevice(DisplayMode{90, 70, 32, 0}), 0);
    SelectDrawTarget(backScreen);
    DrawGraphAt(89, 69, graph, false);
    EXPECT_EQ(ScreenPixel(89, 69), 0xFF804020);
}

}  // namespace
