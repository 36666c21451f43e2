/*
 * Makes the device and its first window, then asks the device which pixel and depth formats it
 * supports and fills d3d11Formats with the best choice for each of the library's codes. Choices
 * come from ordered chains: the first supported format wins, and some codes fall back on the
 * format of a code filled earlier, so the order of the assignments matters. The same formats are
 * also described as channel masks or channel counts for code that reads pixels.
 */
#include "QzD3D11Formats.h"

#include <algorithm>
#include <map>
#include <string>

#include "QzD3D11Adapters.h"
#include "QzD3D11OutputWindows.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

D3D11TextureTableFormats d3d11Formats;

namespace {

// A null name marks "no format"; the search and the log test the name, not the value. A fallback
// may therefore carry a value without a name.
struct NamedFormat {
    DXGI_FORMAT value{};
    const char16_t* name = nullptr;
};
// Value and log text come from one token, so they cannot drift apart: FORMAT(R8_UNORM) gives
// DXGI_FORMAT_R8_UNORM and that same word as text.
#define FORMAT(name) \
    NamedFormat { DXGI_FORMAT_##name, u"DXGI_FORMAT_" #name }
constexpr NamedFormat rgba8 = FORMAT(R8G8B8A8_UNORM), bgrx8 = FORMAT(B8G8R8X8_UNORM), b5g6r5 = FORMAT(B5G6R5_UNORM),
                      b5g5r5a1 = FORMAT(B5G5R5A1_UNORM), bgra4 = FORMAT(B4G4R4A4_UNORM);
constexpr NamedFormat r8 = FORMAT(R8_UNORM), r16 = FORMAT(R16_UNORM), r16f = FORMAT(R16_FLOAT),
                      r32f = FORMAT(R32_FLOAT);
constexpr NamedFormat rg8 = FORMAT(R8G8_UNORM), rg16 = FORMAT(R16G16_UNORM), rg16f = FORMAT(R16G16_FLOAT),
                      rg32f = FORMAT(R32G32_FLOAT);
constexpr NamedFormat rgba16 = FORMAT(R16G16B16A16_UNORM), rgba16f = FORMAT(R16G16B16A16_FLOAT),
                      rgba32f = FORMAT(R32G32B32A32_FLOAT);

// Formats in the order in which they are tried.
using Chain = std::array<NamedFormat, 4>;

// The codes of pictures and those of targets each list the formats of channels in this order.
constexpr int firstChannelCode = 24, firstChannelTargetCode = 38;
// A row's position decides its codes. The eleven rows fill 24 to 34 for pictures and 38 to 48 for
// targets; the row of r8, fourth in line, gets 27 and 41. One more row would run into code 35 and
// into screenTargetCode, 49. Chain places left empty have no name and are skipped.
constexpr std::pair<const char16_t*, Chain> channelFormats[] = {
    {u"ABGR 整数 16", {rgba16}},
    {u"ABGR 浮動小数点 16", {rgba16f}},
    {u"ABGR 浮動小数点 32", {rgba32f, rgba16f}},
    {u"１チャンネル整数 8", {r8, rg8, rgba8}},
    {u"１チャンネル整数 16", {r16, rg16, rgba16}},
    {u"１チャンネル浮動小数点 16", {r16f, rg16f, rgba16f, rgba32f}},
    {u"１チャンネル浮動小数点 32", {r32f, rg32f, rgba32f, rgba16f}},
    {u"２チャンネル整数 8", {rg8, rgba8}},
    {u"２チャンネル整数 16", {rg16, rgba16}},
    {u"２チャンネル浮動小数点 16", {rg16f, rgba16f, rgba32f}},
    {u"２チャンネル浮動小数点 32", {rg32f, rgba32f, rgba16f}},
};

// Without the format of blocks, a code takes that of another code.
constexpr struct {
    int code;
    const char16_t* name;
    NamedFormat format;
    // It must be filled before the rows are walked. Without BC1, code 12 takes what code 10 got.
    int otherCode;
} blockFormats[] = {
    {12, u"ＤＸＴ１", FORMAT(BC1_UNORM), 10},
    {13, u"ＤＸＴ２", {}, 9},
    {14, u"ＤＸＴ３", FORMAT(BC2_UNORM), 9},
    {15, u"ＤＸＴ４", {}, 9},
    {16, u"ＤＸＴ５", FORMAT(BC3_UNORM), 9},
    {17, u"BC7_UNORM ", FORMAT(BC7_UNORM), 9},
    {18, u"BC7_UNORM_SRGB ", FORMAT(BC7_UNORM_SRGB), 9},
};

// The rows stand in the order that D3D11TextureTableFormats::Depth expects: 16, 24, 32. The
// textures of 24 and 32 bits are typeless because a depth view and a shader view read the same
// memory through different formats.
constexpr struct {
    int bits;
    DXGI_FORMAT texture, shaderView;
    NamedFormat depthView;
} depthFormats[] = {
    {16, DXGI_FORMAT_D16_UNORM, DXGI_FORMAT_R16_UNORM, FORMAT(D16_UNORM)},
    {24, DXGI_FORMAT_R24G8_TYPELESS, DXGI_FORMAT_R24_UNORM_X8_TYPELESS, FORMAT(D24_UNORM_S8_UINT)},
    {32, DXGI_FORMAT_R32_TYPELESS, DXGI_FORMAT_R32_FLOAT, FORMAT(D32_FLOAT)},
};
#undef FORMAT

constexpr UINT forPictures = D3D11_FORMAT_SUPPORT_TEXTURE2D;
constexpr UINT forTargets = forPictures | D3D11_FORMAT_SUPPORT_RENDER_TARGET;

// The first that the device offers for the use, or else `otherwise`.
NamedFormat FindFormat(const Chain& chain, UINT use, NamedFormat otherwise = {}) {
    for (const NamedFormat& format : chain) {
        UINT support = 0;
        // All bits of `use` must be there: for forTargets, a format that can be a texture but not
        // a render target is passed over.
        if (format.name && !FAILED(d3d11.device->CheckFormatSupport(format.value, &support)) && (support & use) == use)
            return format;
    }
    return otherwise;
}

// Gives a code its format, and logs that, or `lack` when there is none.
void Assign(int code, const std::u16string& role, NamedFormat format, const std::u16string& lack = {}) {
    // A format without a name that comes from FindFormat's default is stored as
    // DXGI_FORMAT_UNKNOWN, the table's sign for a code that has none.
    d3d11Formats.byCode[code] = format.value;
    AddLogTextUtf16(format.name ? role + u"カラーフォーマットは " + format.name + u" です\n" : u"使用できる" + lack);
}

void ChooseDepthFormats() {
    const auto* chosen = depthFormats;
    for (const auto& row : depthFormats) {
        // `chosen` keeps the last supported row, so an unsupported depth takes the one before it:
        // with 24 bits supported and 32 not, depths[2] gets the formats of 24 bits. The first row
        // is the starting point even when its own test fails.
        if (FindFormat({row.depthView}, D3D11_FORMAT_SUPPORT_DEPTH_STENCIL).name) chosen = &row;
        d3d11Formats.depths[&row - depthFormats] = {chosen->texture, chosen->shaderView, chosen->depthView.value};
        AddLogFormatUtf16(u"%dbit Zバッファフォーマットは %s です", row.bits, chosen->depthView.name);
    }
}

void ChoosePictureFormats() {
    auto& byCode = d3d11Formats.byCode;
    std::fill_n(byCode.begin(), 6, rgba8.value);
    const NamedFormat highColor = FindFormat({b5g6r5, b5g5r5a1}, forPictures, rgba8);
    Assign(6, u"16bit ", highColor);
    // Without bgrx8 this code drops to the choice for 16 bits, which itself ends at rgba8.
    Assign(7, u"32bit ", FindFormat({bgrx8}, forPictures, highColor));
    Assign(8, u"アルファ付き 16bit ", FindFormat({bgra4}, forPictures, rgba8));
    Assign(9, u"アルファ付き 32bit ", rgba8);
    Assign(10, u"アルファテスト用 16bit ", FindFormat({b5g5r5a1}, forPictures, rgba8));
    Assign(11, u"アルファテスト用 32bit ", rgba8);

    for (const auto& row : blockFormats) {
        // The fallback has a value but no name, so the code stays usable while the log says that
        // the block format is not. Rows without a format of their own, 13 and 15, go this way too.
        const NamedFormat format = FindFormat({row.format}, forPictures, {.value = byCode[row.otherCode]});
        byCode[row.code] = format.value;
        const std::u16string outcome = format.name ? u" " + std::u16string(format.name) + u" です" : u"使えません";
        AddLogFormatUtf16(u"%sテクスチャフォーマットは%s", row.name, outcome.c_str());
    }
    for (int code = firstChannelCode; const auto& [name, chain] : channelFormats) {
        const std::u16string role = name + std::u16string(u" ビット型");
        const char16_t* gap = code == firstChannelCode ? u" " : u"";
        Assign(code++, role, FindFormat(chain, forPictures), gap + role + u"カラーフォーマットがありませんでした\\n\n");
    }
}

void ChooseTargetFormats() {
    const auto assignPlain = [](int code, const std::u16string& kind, const Chain& chain) {
        Assign(code, u"描画用" + kind, FindFormat(chain, forTargets),
               kind + u"描画可能カラーフォーマットが見つかりませんでした\n");
    };
    assignPlain(35, u" 16bit ", {b5g6r5, bgrx8, rgba8});
    assignPlain(36, u" 32bit ", {bgrx8, rgba8});
    assignPlain(37, u"アルファ付き 32bit ", {rgba8});
    for (int code = firstChannelTargetCode; const auto& [name, chain] : channelFormats) {
        const std::u16string role = std::u16string(name[0] == u'A' ? u"描画用 " : u"描画用") + name + u" ビット型";
        Assign(code++, role, FindFormat(chain, forTargets), role + u"カラーフォーマットがありませんでした\n");
    }
    auto& byCode = d3d11Formats.byCode;
    // Reads codes 35 and 36, so it has to follow their assignment above.
    byCode[D3D11TextureTableFormats::screenTargetCode] = byCode[GetScreenColorBits() == 32 ? 36 : 35];
    byCode[D3D11TextureTableFormats::maskCode] = r8.value;
}

void LogLimits() {
    const DeviceAbilities abilities = D3D11_GetAbilities();
    const int level = d3d11.featureLevel;
    // The level holds its major number in bits 12 to 15 and its minor one in bits 8 to 11: 0xB100
    // gives 11 and 1.
    AddLogFormatUtf16(u"使用する機能レベル:D3D_FEATURE_LEVEL_%d_%d", level >> 12, level >> 8 & 0xF);
    AddLogFormatUtf16(u"同時にレンダリングできるバッファの数:%d", abilities.renderTargets);
    AddLogFormatUtf16(u"最大テクスチャサイズ　幅:%d 高さ:%d", abilities.maximumTextureSize,
                      abilities.maximumTextureSize);
}

std::map<DXGI_FORMAT, ColorFormat> MakeColorFormats() {
    std::map<DXGI_FORMAT, ColorFormat> formats;
    const auto masks = [&](DXGI_FORMAT format, int bits, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
        SetupColorFormatFromMasks(formats[format], bits, red, green, blue, alpha);
    };
    // Masks apply to the pixel read as a little-endian number, so the first byte in memory, red
    // here, is the lowest.
    masks(rgba8.value, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000);
    masks(DXGI_FORMAT_B8G8R8A8_UNORM, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000);
    masks(bgrx8.value, 32, 0xFF0000, 0xFF00, 0xFF, 0);
    masks(b5g6r5.value, 16, 0xF800, 0x07E0, 0x001F, 0);
    masks(b5g5r5a1.value, 16, 0x7C00, 0x03E0, 0x001F, 0x8000);
    masks(bgra4.value, 16, 0x0F00, 0x00F0, 0x000F, 0xF000);

    const auto channels = [&](int count, NamedFormat of16, NamedFormat of16Floats, NamedFormat of32Floats) {
        // Formats of 16 or 32 bits per channel have no masks; they are described by channel count,
        // bits per channel and whether they hold floats.
        SetupColorFormatFromMasks(formats[of16.value], 0, 0, 0, 0, 0, count, 16, false);
        SetupColorFormatFromMasks(formats[of16Floats.value], 0, 0, 0, 0, 0, count, 16, true);
        SetupColorFormatFromMasks(formats[of32Floats.value], 0, 0, 0, 0, 0, count, 32, true);
    };
    channels(4, rgba16, rgba16f, rgba32f);
    channels(1, r16, r16f, r32f);
    channels(2, rg16, rg16f, rg32f);
    SetupColorFormatFromMasks(formats[r8.value], 0, 0, 0, 0, 0, 1, 8);
    SetupColorFormatFromMasks(formats[rg8.value], 0, 0, 0, 0, 0, 2, 8);
    return formats;
}

}  // namespace

// Each step needs the ones before it: the adapters are listed with the factory just made, and the
// window's swap chain needs the device. The first failure ends the chain and leaves the format
// table as it was.
int D3D11_SetupFormats() {
    D3D11_ReleaseDevice();
    if (D3D11_CreateDxgiFactory(true) < 0 || D3D11_EnumAdapters() < 0 || D3D11_OpenDevice() < 0 ||
        D3D11_AddOutputWindow(GetOutputWindowHandle(), true) < 0) {
        return -1;
    }
    AddLogFormatUtf16(u"Graphics Device:%s", D3D11_GetAdapterName().c_str());

    // Cleared first, so that no choice made for an earlier device survives.
    d3d11Formats = {};
    AddLogFormatUtf16(u"画面のフォーマットは %s です", rgba8.name);
    ChooseDepthFormats();
    ChoosePictureFormats();
    ChooseTargetFormats();
    LogLimits();
    return 0;
}

// The limits follow from the feature level alone: 10_1 gives 8 targets and 8192 pixels, 9_3 gives
// 4 and 4096, 9_1 gives 1 and 2048.
DeviceAbilities D3D11_GetAbilities() {
    const auto from = [](D3D_FEATURE_LEVEL level) { return d3d11.featureLevel >= level; };
    DeviceAbilities abilities;
    abilities.shaders = true;
    abilities.apiName = u"DirectX 11";
    abilities.deviceName = D3D11_GetAdapterName();
    abilities.renderTargets = from(D3D_FEATURE_LEVEL_10_0) ? 8 : from(D3D_FEATURE_LEVEL_9_3) ? 4 : 1;
    abilities.maximumTextureSize = from(D3D_FEATURE_LEVEL_11_0)   ? 16384
                                   : from(D3D_FEATURE_LEVEL_10_0) ? 8192
                                   : from(D3D_FEATURE_LEVEL_9_3)  ? 4096
                                                                  : 2048;
    return abilities;
}

const ColorFormat* D3D11_GetDxgiColorFormat(DXGI_FORMAT format) {
    // Built at the first call and never changed, so the pointers handed out stay valid until the
    // process ends.
    static const auto formats = MakeColorFormats();
    const auto found = formats.find(format);
    return found == formats.end() ? nullptr : &found->second;
}

}  // namespace qz
