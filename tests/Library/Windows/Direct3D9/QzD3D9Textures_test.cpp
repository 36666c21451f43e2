/*
 * Checks how Direct3D 9 pixels are stored and moved: the pools of system memory, uploads into
 * textures, targets with several samples, depth buffers, movie frames and the brightness volume.
 * The pools lend entries by index and take them back, and the tests follow these indices and the
 * count of live objects to see what is kept, reused or dropped. The other tests write pixels by
 * one route and read them back by another, mostly through the back screen.
 */
#include "Direct3D9Test.h"
#include "QzD3D9Pools.h"
#include "QzDeviceBuffers.h"

// What Direct3D 9 keeps pixels in: pools, textures and targets.
namespace {

using namespace qz;
using win::D3DFMT_A8R8G8B8;
using win::testing::CountGraphics;
using win::testing::FailCall;

using Direct3D9Textures = Direct3D9OnDrivers;
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Textures, bothDrivers, DriverName);

// Puts both pools behind the same pair of functions, so that one run of steps tests each. lend
// gives an index or -1, and creation names the device call behind a new entry, for FailCall to
// spoil.
constexpr struct {
    const char* creation;
    int (*lend)(int width);
    int (*takeBack)(int index);
} pools[] = {
    {"IDirect3DDevice9::CreateOffscreenPlainSurface",
     [](int width) { return D3D9_GetSysMemSurface(width, 1, D3DFMT_A8R8G8B8); }, D3D9_ReleaseSysMemSurface},
    {"IDirect3DDevice9::CreateTexture",
     [](int width) { return D3D9_GetSysMemTexture(false, width, 1, 1, D3DFMT_A8R8G8B8); }, D3D9_ReleaseSysMemTexture},
};

TEST_F(Direct3D9Test, PoolsLendKeepAndTrim) {
    ASSERT_TRUE(Start());
    for (const auto& [creation, lend, takeBack] : pools) {
        SCOPED_TRACE(creation);
        D3D9_ReleaseSysMemPools();
        const int empty = CountGraphics().liveObjects;
        // One size may be lent 16 times at once. The 17th request gets -1 although the pool has
        // room, as the different width right after it shows by getting index 16.
        for (int index = 0; index < 16; ++index) EXPECT_EQ(lend(4), index);
        EXPECT_EQ(lend(4), -1);
        EXPECT_EQ(lend(5), 16);
        takeBack(7);
        EXPECT_EQ(lend(4), 7);

        // Only what has lain idle for two seconds goes.
        const int full = CountGraphics().liveObjects, each = (full - empty) / 17;
        takeBack(3);
        // The waits add up: after 1995 ms all is still there, after 5 more the two seconds are
        // full and entry 3 goes. The trimming happens in the pump, not while sleeping.
        for (const auto& [wait, left] : {std::pair(1995, full), {5, full - each}}) {
            WinApi().Sleep(wait);
            PumpWindowMessages();
            EXPECT_EQ(CountGraphics().liveObjects, left);
        }

        // Without memory the idle ones go, for one more try.
        takeBack(1);
        FailCall(creation);
        // The first creation fails, idle entry 1 is dropped and the second try succeeds. Slot 3
        // has been free since the trim, but the new try takes the lowest free slot, now 1.
        EXPECT_EQ(lend(6), 1);
        // Now the second try fails as well, and there is no third.
        FailCall(creation, 1, 2);
        EXPECT_EQ(lend(7), -1);
    }
    // No16 is the entry of width 5, lent once; No7 was given back and lent again, hence its count
    // of 2. Format 21 is D3DFMT_A8R8G8B8.
    EXPECT_TRUE(Logged("No16. UseFlag:1 UseCount:1 SizeX:5 SizeY:1 Format:21"));
    EXPECT_TRUE(Logged("No7. UseFlag:1 UseCount:2 CubeMap:0 SizeX:4 SizeY:1 MipMapCount:1 Format:21"));
}

TEST_F(Direct3D9Test, AFullPoolGivesUpWhatWasUsedLeast) {
    ASSERT_TRUE(Start());
    D3D9_ReleaseSysMemPools();
    const auto& [creation, lend, takeBack] = pools[0];
    // Each width differs, so the limit of 16 for one size never applies and all 2048 slots fill
    // up. The next request fails because nothing is idle.
    for (int index = 0; index < 2048; ++index) ASSERT_EQ(lend(index + 1), index);
    EXPECT_EQ(lend(3000), -1);
    for (const int index : {10, 20, 30}) takeBack(index);
    // Width 31 is entry 30, which is thus lent a second time. Entries 10 and 20 have been lent
    // once each, so they make room before it, 20 first.
    takeBack(lend(31));
    EXPECT_EQ(lend(3000), 20);
    EXPECT_EQ(lend(3001), 10);
    EXPECT_EQ(lend(3002), 30);
}

TEST_F(Direct3D9Test, AFailedUploadLeavesNothingInUse) {
    ASSERT_TRUE(Start());
    const int graph = MakeEmptyGraph(8, 8);
    for (const char* step : {"IDirect3DSurface9::LockRect", "IDirect3DDevice9::UpdateSurface"}) {
        // The pool lends one size 16 times at most. If a failed upload kept its surface, 17 rounds
        // would use them up and the fill at the end would fail too.
        for (int time = 0; time < 17; ++time) {
            FailCall(step);
            EXPECT_EQ(FillGraphRect(graph, 1, 1, 3, 3, 0, 0, 255, 255), -1) << step;
        }
    }
    win::testing::TakeGraphicsErrors();
    EXPECT_EQ(FillGraphRect(graph, 1, 1, 3, 3, 0, 0, 255, 255), 0);
}

TEST_F(Direct3D9Test, OnlyThePlainDeviceManagesTextures) {
    for (const int type : {1, 2}) {
        SelectGraphicsApi(type);
        ASSERT_TRUE(Start());
        auto texture = D3D9_CreateTexture({.size = {2, 1}, .format = D3DFMT_A8R8G8B8, .isManaged = true});
        ASSERT_TRUE(texture);
        // An Ex device does not take D3DPOOL_MANAGED, so with type 2 the wish is dropped and the
        // texture made without it.
        EXPECT_EQ(texture->description.isManaged, type == 1);
        const uint32_t pixel = 0x80123456;
        const TextureWrite write{.area = {1, 0, 2, 1},
                                 .pixels = reinterpret_cast<const uint8_t*>(&pixel),
                                 .pitch = 4,
                                 .rows = 1,
                                 .rowBytes = 4};
        ASSERT_EQ(D3D9_UploadImageToTexture(*texture, write), 0);
        BaseImage view;
        ASSERT_EQ(D3D9_LockDrawTarget({texture.get()}, {0, 0, 2, 1}, view), 0);
        EXPECT_EQ(GetBaseImagePixelARGB(view, 1, 0), pixel);
        texture.reset();
        TerminateLibrary();
    }
}

TEST_P(Direct3D9Textures, ATargetWithSamplesShowsWhatWasPutAndDrawnOnIt) {
    ASSERT_TRUE(Start());
    int samples = 64;
    win::DWORD quality = 9;
    EXPECT_EQ(D3D9Obj_FitMultiSample(win::D3DFMT_X8R8G8B8, samples, quality, true), -1);
    // A refusal leaves the sample count as it was but sets the quality to 0.
    EXPECT_EQ(std::pair(samples, quality), std::pair(64, win::DWORD{0}));

    const int target =
        MakeGraphWithSettings({.renderTarget = true, .multisampleCount = 16, .multisampleQuality = 9}, 4, 2);
    ASSERT_GE(target, 0);
    // The target is made even if the wanted samples cannot be had; then it has a single one, and
    // the same picture is expected of it.
    EXPECT_EQ(D3D9_FindTexture(*LookupGraph(target))->description.samples > 1, GetParam() == std::string("llvmpipe"));
    FillGraphColor(target, 255, 0, 0, 255);
    BaseImage green;
    CreateBaseImageARGB8(1, 1, green);
    FillBaseImage(green, 0, 255, 0, 255);
    EXPECT_EQ(TransferBaseImageToGraph({0, 0, 1, 1}, 1, 0, target, green), 0);
    DrawRectangle(0, 0, 1, 1, PackScreenColor(0, 0, 255), true);
    EXPECT_EQ(CopyGraphArea({.graph = backScreen}, {0, 0, 1, 1}, 2, 0, target), 0);
    SelectDrawTarget(target);
    DrawRectangle(0, 1, 4, 2, PackScreenColor(255, 255, 255), true);
    SelectDrawTarget(backScreen);
    DrawGraphAt(0, 0, target, false);
    const TestPicture drawn = TakePicture({0, 0, 4, 2});
    // A box lies half a pixel aside where there are several samples, so the upper row is no longer pure.
    for (int x = 0; const uint32_t put : {0xFFFF0000, 0xFF00FF00, 0xFF0000FF}) EXPECT_EQ(drawn.At(x++, 0) & put, put);
    // The blue here comes from the white box in the lower row. It must not cover (1, 0) whole,
    // while (1, 1) keeps at least 0x70, 112 of 255, a little less than the half that a shift by
    // half a pixel leaves.
    EXPECT_NE(drawn.At(1, 0) & 0xFF, 0xFFu);
    EXPECT_GE(drawn.At(1, 1) & 0xFF, 0x70u);
}

TEST_F(Direct3D9Test, ATargetGetsTheDepthBufferThatHoldsIt) {
    ASSERT_TRUE(Start());  // the screen's is 64 x 64
    const auto make = [](int side, int depthBits) {
        return MakeGraphWithSettings({.renderTarget = true, .depthBits = depthBits}, side, side);
    };
    const int small = make(16, 0), large = make(80, 0), smallWithDepth = make(32, 16), largeWithDepth = make(80, 24);
    constexpr int none = -1;
    // The chosen graph's depth buffer wins if it has one that is large enough, then the target's
    // own, then the screen's if the target fits into 64 x 64. A target of 80 x 80 without depth
    // gets none.
    const struct {
        int target, depthGraph, owner;
    } cases[] = {
        {backScreen, backScreen, backScreen},
        {small, backScreen, backScreen},
        {large, backScreen, none},
        {smallWithDepth, backScreen, smallWithDepth},
        {backScreen, smallWithDepth, backScreen},
        {backScreen, largeWithDepth, largeWithDepth},
        {smallWithDepth, largeWithDepth, largeWithDepth},
        {small, large, backScreen},
    };
    for (const auto& row : cases) {
        drawState.depthGraph = row.depthGraph;
        SelectDrawTarget(row.target);
        // Neither the back screen nor none has a graph record, so a null here still has to be told
        // apart by the owner.
        const GraphRecord* graph = LookupGraph(row.owner);
        EXPECT_EQ(d3d9State.depthBuffer, graph ? D3D9_FindTexture(*graph)->depth.Get()
                                               : (row.owner == none ? nullptr : D3D9_GetZBuffer().surface))
            << &row - cases;
    }
}

TEST_P(Direct3D9Textures, AMovieFrameGoesStraightIntoAGraph) {
    ASSERT_TRUE(Start());
    const auto frame = D3D9_CreateTexture({.size = {8, 8}, .format = win::D3DFMT_X8R8G8B8, .isRenderTarget = true});
    // Colours the single pixel (3, 1) of a frame larger than the graph. It must arrive at (3, 1)
    // again, so the copy may not scale 8 x 8 down to 4 x 2.
    const RECT corner{3, 1, 4, 2};
    d3d9.device->ColorFill(frame->Picture(0, 0), &corner, 0xFF336699);
    const int graph = MakeEmptyGraph(4, 2);
    ASSERT_EQ(D3D9_CopyMovieFrameToGraph(*frame->Picture(0, 0), *LookupGraph(graph)), 0);
    DrawGraphAt(0, 0, graph, false);
    EXPECT_THAT(TakePicture({2, 1, 4, 2}).pixels, testing::ElementsAre(0xFF000000, 0xFF336699));
}

TEST_F(Direct3D9Test, TheBrightnessVolumeIsFilledAtItsFirstUse) {
    ASSERT_TRUE(Start());
    // The added 0.5 aims at the centre of a texel, so that no neighbour mixes into the value read.
    constexpr std::string_view code =
        "// pixel Bright\nuniform sampler3D t0;\n"
        "void main() { oColor0 = texture(t0, (vec3(64.0, 32.0, 0.0) + 0.5) / 128.0); }";
    const int shader = CreatePixelShaderFromBytes(BytesOf(code));
    D3D9BlendStageInfo info{.stageCount = 1};
    info.stages[0].texture = D3D9_GetBrightnessVolume();
    const auto& object = static_cast<const D3D9ShaderObject&>(*LookupShader(shader)->object);
    const RECT pixel{0, 0, 1, 1};
    ASSERT_EQ(D3D9_DrawCopy({info, object.pixelShader, pixel, {SIZE{1, 1}, {1, 1}}, pixel}), 0);
    // Index 64 reads as 255, 32 as 128 and 0 as 0, in keeping with four times the index, capped at
    // 255.
    EXPECT_TRUE(IsNear(ScreenPixel(0, 0), 0xFFFF8000, 1));
}

}  // namespace
