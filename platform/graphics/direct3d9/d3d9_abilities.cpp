/*
 * Tells what the card can do in the terms of Direct3D 9. CardFormat finds the card's format for a
 * Direct3D one, Supports builds on it to judge a use and a number of samples, and Capabilities
 * fills the structure that programs read. Each also consults testing::direct3D9, so a test can
 * take away formats or abilities. That is read anew at every call, and nothing is stored here.
 */
#include "d3d9_abilities.h"

#include <algorithm>
#include <bit>

#include "gpu_state.h"
#include "testing_direct3d9.h"

namespace win::d3d9 {

namespace {

using enum gpu::Format;

// DXT2 and DXT4 hold colours that are multiplied by alpha, which no card of today has.
constexpr struct {
    D3DFORMAT name;
    gpu::Format onCard;
} formats[] = {
    {D3DFMT_A8R8G8B8, Bgra8},
    {D3DFMT_X8R8G8B8, Bgrx8},
    {D3DFMT_A8B8G8R8, Rgba8},
    {D3DFMT_X8B8G8R8, Rgbx8},
    {D3DFMT_R5G6B5, Bgr565},
    {D3DFMT_A1R5G5B5, Bgra5551},
    {D3DFMT_X1R5G5B5, Bgrx5551},
    {D3DFMT_A4R4G4B4, Bgra4},
    {D3DFMT_X4R4G4B4, Bgrx4},
    {D3DFMT_G16R16, Rg16},
    {D3DFMT_A16B16G16R16, Rgba16},
    {D3DFMT_R16F, R16Float},
    {D3DFMT_G16R16F, Rg16Float},
    {D3DFMT_A16B16G16R16F, Rgba16Float},
    {D3DFMT_R32F, R32Float},
    {D3DFMT_G32R32F, Rg32Float},
    {D3DFMT_A32B32G32R32F, Rgba32Float},
    {D3DFMT_L8, Grey8},
    {D3DFMT_L16, Grey16},
    {D3DFMT_A8L8, GreyAlpha8},
    {D3DFMT_DXT1, Dxt1},
    {D3DFMT_DXT3, Dxt3},
    {D3DFMT_DXT5, Dxt5},
    {D3DFMT_D16, Depth16},
    {D3DFMT_D24X8, Depth24},
    {D3DFMT_D32, Depth32Float},
};

constexpr DWORD mostSamples = 16;
constexpr DWORD mostElements = 0xFFFFFF;  // primitives in a draw, and the highest index
// The high halves that mark a version number as that of a vertex or a pixel shader; the low half
// holds the version itself.
constexpr DWORD vertexShaderMark = 0xFFFE0000, pixelShaderMark = 0xFFFF0000;

constexpr DWORD BitIf(bool condition, DWORD bit) { return condition ? bit : 0; }

}  // namespace

std::optional<gpu::Format> CardFormat(D3DFORMAT format) {
    const auto found = std::ranges::find_if(formats, [&](auto& each) { return each.name == format; });
    // A format that a test hides looks the same as one that isn't in the table.
    if (found == std::end(formats) || std::ranges::count(testing::direct3D9.hiddenFormats, format) > 0) return {};
    return found->onCard;
}

bool Supports(D3DFORMAT format, DWORD usage, DWORD samples) {
    const auto onCard = CardFormat(format);
    // Textures read by vertex shaders are refused for every format.
    if (!onCard || samples > mostSamples || (usage & D3DUSAGE_QUERY_VERTEXTEXTURE)) return false;
    // Depth formats and depth usage must go together, in both directions. D3DFMT_D16 with a usage
    // of 0 is refused, and so is D3DFMT_A8R8G8B8 with D3DUSAGE_DEPTHSTENCIL.
    if (gpu::IsDepth(*onCard) != ((usage & D3DUSAGE_DEPTHSTENCIL) != 0)) return false;
    const bool isDrawnTo = usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL);
    // D3DMULTISAMPLE_NONE is 0 but means one sample per pixel, hence the minimum of 1. For a
    // surface that is only sampled, the number of samples plays no part beyond the limit above.
    return isDrawnTo ? gpu::CanDrawTo(*onCard, std::max<int>(samples, 1)) : gpu::CanSample(*onCard);
}

bool IsTextureSize(UINT width, UINT height) {
    const auto& card = testing::direct3D9;
    // Both limits can hold together. 256 by 64 passes the first and fails the second; 100 by 100
    // does the reverse. Zero has no single bit, so the first refuses it too.
    if (card.onlyPowersOfTwo && !(std::has_single_bit(width) && std::has_single_bit(height))) return false;
    return !card.onlySquares || width == height;
}

D3DCAPS9 Capabilities() {
    const auto& switches = testing::direct3D9;
    // The card is used without a null check, so this may be called only when there is one.
    const gpu::Card& card = *gpu::FindCard();
    // The shader model becomes the major version, in the second byte: 3 gives 0x300, and with the
    // marks 0xFFFE0300 and 0xFFFF0300.
    const DWORD largest = card.largestTexture, version = switches.shaderModel << 8;
    // Fields that are not named here keep their default. Designated initializers must stay in the
    // order in which D3DCAPS9 declares its fields, so a new one has to go in its place. A test can
    // lower the number of stages but not raise it above stageCount.
    return {.PrimitiveMiscCaps = BitIf(switches.tempRegister, D3DPMISCCAPS_TSSARGTEMP) |
                                 BitIf(switches.blendOperations, D3DPMISCCAPS_BLENDOP) |
                                 BitIf(switches.separateAlphaBlend, D3DPMISCCAPS_SEPARATEALPHABLEND),
            .TextureCaps = BitIf(switches.onlyPowersOfTwo, D3DPTEXTURECAPS_POW2) |
                           BitIf(switches.onlySquares, D3DPTEXTURECAPS_SQUAREONLY),
            .StretchRectFilterCaps = BitIf(switches.linearStretch, D3DPTFILTERCAPS_MAGFLINEAR),
            .MaxTextureWidth = largest,
            .MaxTextureHeight = largest,
            .MaxAnisotropy = static_cast<DWORD>(card.mostAnisotropy),
            .MaxTextureBlendStages = std::min<DWORD>(switches.stages, stageCount),
            .MaxPrimitiveCount = mostElements,
            .MaxVertexIndex = mostElements,
            .VertexShaderVersion = vertexShaderMark | version,
            .PixelShaderVersion = pixelShaderMark | version,
            .NumSimultaneousRTs = gpu::targetSlots};
}

}  // namespace win::d3d9
