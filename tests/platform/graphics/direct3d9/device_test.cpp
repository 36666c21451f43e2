/*
 * Checks how a Direct3D 9 device is made, lost and limited, and how pixels travel between memory,
 * textures, surfaces, the back buffer and the window. Data is written through locks, moved by
 * UpdateSurface, UpdateTexture, StretchRect or Present, and then read back or drawn, so that what
 * the card holds is checked as well as what memory holds. Refused calls are tested next to the
 * ones that work. Tests that need another device change the parameters or the simulated card first
 * and then call Open, or close the fixture's device and make their own.
 */
#include "Direct3D9Test.h"
#include "display.h"
#include "modules.h"

namespace win::d3d9 {
namespace {

constexpr D3DCOLOR red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF;

using Direct3D9Device = Direct3D9Test;
// Runs each TEST_P below once for every value in `bothDrivers`; the fixture hands that value to
// `driver`. The alias gives this file's tests a suite name of their own.
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Device, bothDrivers, DriverName);

// A plain TEST, so no SetUp asks for a graphics card. The module still exports both functions, but
// neither makes an object.
TEST(Direct3D9WithoutCard, BothEntriesGiveNothing) {
    const HMODULE module = LoadLibraryW(u"d3d9.dll");
    EXPECT_TRUE(GetProcAddress(module, "Direct3DCreate9") && GetProcAddress(module, "Direct3DCreate9Ex"));
    IDirect3D9Ex* direct3D = nullptr;
    EXPECT_EQ(Direct3DCreate9(D3D_SDK_VERSION), nullptr);
    EXPECT_EQ(Direct3DCreate9Ex(D3D_SDK_VERSION, &direct3D), D3DERR_NOTAVAILABLE);
}

TEST_P(Direct3D9Device, EachFormatReadsAsItsNameSays) {
    // Texels are 16-bit words, lowest first: {0x3040, 0x1020} is the DWORD 0x10203040. Channels a
    // format lacks read as full, so R16F with 0x3400, which is 0.25, gives 0xFF40FFFF. Narrow
    // channels are widened: the blue of 0xF810 in R5G6B5 is 16 of 31, hence 0x84. The DXT blocks
    // have zero indices, so their first colour fills the block.
    const struct {
        D3DFORMAT format;
        std::vector<uint16_t> texel;
        D3DCOLOR color;
    } cases[] = {
        {D3DFMT_A8R8G8B8, {0x3040, 0x1020}, 0x10203040},
        {D3DFMT_X8R8G8B8, {0x3040, 0x1020}, 0xFF203040},
        {D3DFMT_A8B8G8R8, {0x3040, 0x1020}, 0x10403020},
        {D3DFMT_X8B8G8R8, {0x3040, 0x1020}, 0xFF403020},
        {D3DFMT_R5G6B5, {0xF810}, 0xFFFF0084},
        {D3DFMT_A1R5G5B5, {0x7C10}, 0x00FF0084},
        {D3DFMT_X1R5G5B5, {0x7C10}, 0xFFFF0084},
        {D3DFMT_A4R4G4B4, {0x1234}, 0x11223344},
        {D3DFMT_X4R4G4B4, {0x1234}, 0xFF223344},
        {D3DFMT_L8, {0x40}, 0xFF404040},
        {D3DFMT_A8L8, {0x2040}, 0x20404040},
        {D3DFMT_L16, {0x4040}, 0xFF404040},
        {D3DFMT_G16R16, {0x2020, 0x4040}, 0xFF2040FF},
        {D3DFMT_A16B16G16R16, {0x2020, 0x3030, 0x4040, 0x1010}, 0x10203040},
        {D3DFMT_R16F, {0x3400}, 0xFF40FFFF},
        {D3DFMT_G16R16F, {0x3400, 0x3000}, 0xFF4020FF},
        {D3DFMT_A16B16G16R16F, {0x3400, 0x3000, 0, 0x3400}, 0x40402000},
        {D3DFMT_R32F, {0, 0x3E80}, 0xFF40FFFF},
        {D3DFMT_G32R32F, {0, 0x3E80, 0, 0}, 0xFF4000FF},
        {D3DFMT_A32B32G32R32F, {0, 0x3E80, 0, 0, 0, 0x3F80, 0, 0x3E80}, 0x404000FF},
        {D3DFMT_DXT1, {0xF800, 0, 0, 0}, red},
        {D3DFMT_DXT3, {0x4444, 0x4444, 0x4444, 0x4444, 0x07E0, 0, 0, 0}, 0x4400FF00},
        {D3DFMT_DXT5, {0x0030, 0, 0, 0, 0x001F, 0, 0, 0}, 0x300000FF},
    };
    for (const auto& [format, texel, color] : cases) {
        SCOPED_TRACE(format);
        ASSERT_EQ(direct3D->CheckDeviceFormat(0, D3DDEVTYPE_HAL, D3DFMT_X8R8G8B8, 0, D3DRTYPE_TEXTURE, format), D3D_OK);
        // The DXT formats are four-character codes, larger than the other format numbers in the
        // table, and need a whole 4x4 block.
        const UINT size = format >= D3DFMT_DXT1 ? 4 : 1;
        IDirect3DTexture9* texture = Texture(size, size, format);
        // L8 is the one format here whose texel is a single byte, the low half of its word.
        Write(Level(texture), texel.data(), format == D3DFMT_L8 ? 1 : 2 * texel.size(), 1);
        device->SetTexture(0, texture);
        DrawQuad();
        EXPECT_TRUE(IsNear(At(1, 1), color));
        // Wipes the quad, so that the next check can't pass on its pixels.
        Clear();
        EXPECT_EQ(device->StretchRect(Level(texture), nullptr, backBuffer, nullptr, D3DTEXF_NONE), D3D_OK);
        // Setting the low 16 bits on both sides leaves alpha and red to compare; green and blue
        // aren't checked after a stretch.
        EXPECT_TRUE(IsNear(At(1, 1) | 0x0000FFFF, color | 0x0000FFFF)) << "stretched";
    }
    for (const D3DFORMAT format : {D3DFMT_DXT2, D3DFMT_DXT4, D3DFMT_R8G8B8, D3DFMT_D16})
        EXPECT_FALSE(Texture(4, 4, format));
    EXPECT_FALSE(Target(4, 4, D3DFMT_L8));
}

TEST_P(Direct3D9Device, UploadsChangeOnlyTheirRectangleAndReadNothingBack) {
    IDirect3DTexture9* managed = TextureOf(2, {red, red, red, red});
    IDirect3DTexture9* onCard = Texture(2, 2, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT);
    IDirect3DSurface9* staging = SystemSurface(3, 3);
    // Each rectangle holds one pixel. `farCorner` lies inside the 3x3 staging surface but outside
    // the 2x2 textures, which the refused locks below make use of.
    const RECT corner{1, 1, 2, 2}, farCorner{2, 2, 3, 3};
    const POINT topRight{1, 0}, outside{2, 0};

    // Neither the locks, the updates nor the Read of the managed texture may raise this count. It
    // is compared before the back buffer is read.
    const int readBacks = testing::CountGraphics().readBacks;
    Write(Level(managed), &green, 4, 1, &corner);
    Write(staging, &blue, 4, 1, &farCorner);
    EXPECT_EQ(device->UpdateSurface(staging, &farCorner, Level(onCard), &topRight), D3D_OK);
    EXPECT_EQ(device->UpdateSurface(staging, &farCorner, Level(managed), &topRight), D3D_OK);
    EXPECT_EQ(Read({0, 0, 2, 2}, Level(managed)), (Pixels{red, blue, red, green}));
    EXPECT_EQ(testing::CountGraphics().readBacks, readBacks);

    // Drawing shows what reached the card. Texels of `onCard` that were never written are expected
    // to be 0.
    for (const auto& [texture, pixels] :
         {std::pair{managed, Pixels{red, blue, red, green}}, {onCard, {0, blue, 0, 0}}}) {
        device->SetTexture(0, texture);
        DrawQuad({0, 0, 2, 2});
        EXPECT_EQ(Read({0, 0, 2, 2}), pixels);
    }

    // Refused in turn: a target point past the right edge, a 3x3 source for a 2x2 level, and a
    // source of another format.
    EXPECT_EQ(device->UpdateSurface(staging, &farCorner, Level(onCard), &outside), D3DERR_INVALIDCALL);
    EXPECT_EQ(device->UpdateSurface(staging, nullptr, Level(onCard), nullptr), D3DERR_INVALIDCALL);
    EXPECT_EQ(device->UpdateSurface(SystemSurface(1, 1, D3DFMT_R5G6B5), nullptr, Level(onCard), nullptr),
              D3DERR_INVALIDCALL);
    D3DLOCKED_RECT locked;
    EXPECT_EQ(managed->LockRect(0, &locked, &farCorner, 0), D3DERR_INVALIDCALL);
    EXPECT_EQ(managed->LockRect(1, &locked, nullptr, 0), D3DERR_INVALIDCALL);
    // A lock of a compressed texture has to follow the 4x4 blocks, and this rectangle starts at 1.
    EXPECT_EQ(Texture(8, 8, D3DFMT_DXT1)->LockRect(0, &locked, &corner, 0), D3DERR_INVALIDCALL);
}

TEST_P(Direct3D9Device, LevelsFacesAndSlicesReachTheCard) {
    // Zero levels ask for the whole chain: 4x2, 2x1 and 1x1. Level 2 is thus the last, a single
    // texel.
    IDirect3DTexture9 *source = Texture(4, 2, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, 0),
                      *chain = Texture(4, 2, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, 0);
    Write(Level(source, 2), &green, 4, 1);
    EXPECT_FALSE(Level(source, 3));
    EXPECT_EQ(device->UpdateTexture(source, chain), D3D_OK);

    auto* cube = Keep<IDirect3DCubeTexture9>(
        [&](auto made) { return device->CreateCubeTexture(1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, made, nullptr); });
    // Face 3 is the one towards negative y, where the shader looks with (0, -1, 0).
    Write(Keep<IDirect3DSurface9>([&](auto made) { return cube->GetCubeMapSurface(3, 0, made); }), &red, 4, 1);
    EXPECT_EQ(device->UpdateTexture(source, cube), D3DERR_INVALIDCALL);

    const auto volumeIn = [&](DWORD pool) {
        return Keep<IDirect3DVolumeTexture9>([&](auto made) {
            return device->CreateVolumeTexture(2, 2, 2, 1, 0, D3DFMT_X8R8G8B8, pool, made, nullptr);
        });
    };
    IDirect3DVolumeTexture9 *slices = volumeIn(D3DPOOL_SYSTEMMEM), *volume = volumeIn(D3DPOOL_DEFAULT);
    D3DLOCKED_BOX box;
    ASSERT_EQ(slices->LockBox(0, &box, nullptr, 0), D3D_OK);
    // One slice and one row in: texel (0, 1, 1), whose middle is (0.25, 0.75, 0.75) in the shader.
    std::memcpy(static_cast<char*>(box.pBits) + box.SlicePitch + box.RowPitch, &blue, 4);
    slices->UnlockBox(0);
    EXPECT_EQ(device->UpdateTexture(slices, volume), D3D_OK);

    device->SetTexture(0, chain);
    // Without a mipmap filter, level 0 alone would be sampled and the shader's level 2 never
    // reached.
    device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
    device->SetTexture(1, cube);
    device->SetTexture(6, volume);
    // Green comes from the level, red from the face and blue from the slice. Their sum is white
    // just when all three uploads arrived.
    device->SetPixelShader(PixelShader(R"(uniform sampler2D t0; uniform samplerCube t1; uniform sampler3D t6;
        void main() {
            oColor0 = textureLod(t0, vec2(0.5), 2.0) + texture(t1, vec3(0, -1, 0)) + texture(t6, vec3(0.25, 0.75, 0.75));
        })"));
    DrawQuad();
    EXPECT_EQ(At(0, 0), white);
}

TEST_P(Direct3D9Device, ALockOfTheBackBufferWritesUnlessItIsReadOnly) {
    Clear(red);
    const RECT area{2, 1, 4, 2};
    // The read-only lock comes first: had its write got through, the pixel would already be green
    // at the first Read.
    for (const auto& [flags, pixels] : {std::pair{D3DLOCK_READONLY, Pixels{red, red}}, {0, {red, green}}}) {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(backBuffer->LockRect(&locked, &area, flags), D3D_OK);
        static_cast<D3DCOLOR*>(locked.pBits)[1] = green;
        backBuffer->UnlockRect();
        EXPECT_EQ(Read(area), pixels);
    }
}

TEST_P(Direct3D9Device, StretchRectScalesConvertsAndMayOverlap) {
    IDirect3DSurface9 *narrow = Target(4, 1, D3DFMT_R5G6B5), *copy = SystemSurface(4, 1, D3DFMT_R5G6B5);
    EXPECT_EQ(device->StretchRect(Level(TextureOf(2, {red, blue})), nullptr, narrow, nullptr, D3DTEXF_POINT), D3D_OK);
    EXPECT_EQ(device->GetRenderTargetData(narrow, copy), D3D_OK);
    // Each value holds two 16-bit pixels, so this is red, red, blue, blue.
    EXPECT_EQ(Read({0, 0, 2, 1}, copy), (Pixels{0xF800F800, 0x001F001F}));
    EXPECT_EQ(device->GetRenderTargetData(backBuffer, copy), D3DERR_INVALIDCALL);

    const RECT left{0, 0, 4, 1}, moved{1, 0, 5, 1}, beyond{6, 0, 10, 1};
    device->StretchRect(narrow, nullptr, backBuffer, &left, D3DTEXF_NONE);
    // The source must be taken as it was before the copy. Copying in place from the left would
    // carry the first red over the whole stretch.
    EXPECT_EQ(device->StretchRect(backBuffer, &left, backBuffer, &moved, D3DTEXF_NONE), D3D_OK);
    EXPECT_EQ(Read({0, 0, 6, 1}), (Pixels{red, red, red, blue, blue, 0}));
    EXPECT_EQ(device->StretchRect(narrow, nullptr, backBuffer, &beyond, D3DTEXF_NONE), D3DERR_INVALIDCALL);

    // Without four samples the test ends here.
    if (direct3D->CheckDeviceMultiSampleType(0, D3DDEVTYPE_HAL, D3DFMT_A8R8G8B8, true, 4, nullptr) != D3D_OK) return;
    IDirect3DSurface9 *sampled = Target(2, 1, D3DFMT_A8R8G8B8, 4), *staging = SystemSurface(1, 1);
    Write(staging, &green, 4, 1);
    device->ColorFill(sampled, nullptr, white);
    // The single green pixel fills all samples of pixel 0, and the stretch to double width then
    // shows it twice.
    EXPECT_EQ(device->UpdateSurface(staging, nullptr, sampled, nullptr), D3D_OK);
    device->StretchRect(sampled, nullptr, backBuffer, &left, D3DTEXF_POINT);
    EXPECT_EQ(Read(left), (Pixels{green, green, white, white}));
}

TEST_P(Direct3D9Device, APresentScalesIntoItsRectangleAndLeavesTheRest) {
    Clear(red);
    EXPECT_EQ(device->Present(nullptr, nullptr, window, nullptr), D3D_OK);
    // The source is green, blue. Stretched from 2x1 to 4x2 at x = 1 it gives two green and two
    // blue pixels, with the red of the first Present left on both sides.
    const RECT source{0, 0, 2, 1}, pixel{1, 0, 2, 1}, destination{1, 0, 5, 2};
    Clear(green);
    device->ColorFill(backBuffer, &pixel, blue);
    auto* swapChain = Keep<IDirect3DSwapChain9>([&](auto made) { return device->GetSwapChain(0, made); });
    EXPECT_EQ(swapChain->Present(&source, &destination, window, nullptr, 0), D3D_OK);
    const Pixels shown = testing::ReadWindow(window).pixels;
    EXPECT_EQ(Pixels(shown.begin(), shown.begin() + 6), (Pixels{red, green, green, blue, blue, red}));
    EXPECT_EQ(shown.back(), red);

    const RECT four{0, 0, 4, 1}, three{0, 0, 3, 1};  // thin lines are kept
    // The row is green, blue, green, green. The middle of the second of three target pixels falls
    // at 2.0 in the source, halfway between blue and green, hence 0x80 of both. Taking the nearest
    // pixel could lose the blue one.
    EXPECT_EQ(swapChain->Present(&four, &three, window, nullptr, 0), D3D_OK);
    EXPECT_TRUE(IsNear(testing::ReadWindow(window).pixels[1], 0xFF008080));
}

TEST_P(Direct3D9Device, AFullScreenDeviceHasItsModeUntilItEnds) {
    Close();
    testing::SetMonitors({{{0, 0, 800, 600}}});
    EXPECT_GT(direct3D->GetAdapterModeCount(0, D3DFMT_R5G6B5), 0u);
    // The assignment replaces the whole struct: `Windowed` becomes false, which makes the device
    // full screen, and the lockable flag goes, so Read can't be used here.
    parameters = {.BackBufferWidth = 640, .BackBufferHeight = 480, .BackBufferFormat = D3DFMT_X8R8G8B8};
    ASSERT_EQ(Open(), D3D_OK);
    D3DDISPLAYMODE mode;
    direct3D->GetAdapterDisplayMode(0, &mode);
    EXPECT_EQ(mode.Width, 640u);
    Close();
    direct3D->GetAdapterDisplayMode(0, &mode);
    EXPECT_EQ(mode.Width, 800u);
}

TEST_P(Direct3D9Device, ALostDeviceDrawsNothingAndANewOneWorks) {
    testing::LoseDirect3D9Devices();
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICELOST);
    EXPECT_EQ(device->Present(nullptr, nullptr, window, nullptr), D3DERR_DEVICELOST);
    // DrawQuad expects D3D_OK even now: the loss is reported by TestCooperativeLevel and Present,
    // while draws succeed without effect.
    DrawQuad();
    EXPECT_EQ(At(0, 0), 0u);
    ASSERT_EQ(Open(), D3D_OK);
    EXPECT_EQ(device->TestCooperativeLevel(), D3D_OK);
    DrawQuad();
    EXPECT_EQ(At(0, 0), white);
}

TEST_P(Direct3D9Device, AnExDeviceHasNoManagedPool) {
    Close();
    auto* ex = Keep<IDirect3D9Ex>([&](auto made) { return Direct3DCreate9Ex(D3D_SDK_VERSION, made); });
    IDirect3DDevice9Ex* made = nullptr;
    ASSERT_EQ(ex->CreateDeviceEx(0, D3DDEVTYPE_HAL, window, 0, &parameters, nullptr, &made), D3D_OK);
    // Handing the device to the fixture lets TearDown close it. Open isn't involved, so
    // `backBuffer` isn't renewed for this device.
    device.reset(made);
    EXPECT_FALSE(Texture(1, 1, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED));
    EXPECT_TRUE(Texture(1, 1, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT));
}

TEST_P(Direct3D9Device, APoorCardRefusesWhatItDoesNotReport) {
    // The limits are set before Open, so that the new device is made under them.
    testing::direct3D9 = {.shaderModel = 0,
                          .stages = 2,
                          .blendOperations = false,
                          .onlyPowersOfTwo = true,
                          .onlySquares = true,
                          .hiddenFormats = {D3DFMT_R5G6B5}};
    ASSERT_EQ(Open(), D3D_OK);
    D3DCAPS9 capabilities;
    device->GetDeviceCaps(&capabilities);
    EXPECT_EQ(capabilities.TextureCaps, D3DPTEXTURECAPS_POW2 | D3DPTEXTURECAPS_SQUAREONLY);
    EXPECT_TRUE(Texture(4, 4));
    // In turn: not a power of two, not square, and a hidden format. One success would fail the
    // check.
    EXPECT_FALSE(Texture(3, 3) || Texture(4, 2) || Texture(4, 4, D3DFMT_R5G6B5));
    EXPECT_FALSE(Texture(2 * capabilities.MaxTextureWidth, 2 * capabilities.MaxTextureWidth));
    EXPECT_FALSE(PixelShader("void main() {}"));
    EXPECT_EQ(device->SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_REVSUBTRACT), D3DERR_INVALIDCALL);
    // With two stages, 0 and 1 exist and 2 is the first to be refused.
    EXPECT_EQ(device->SetTextureStageState(2, D3DTSS_COLOROP, D3DTOP_ADD), D3DERR_INVALIDCALL);
}

}  // namespace
}  // namespace win::d3d9
