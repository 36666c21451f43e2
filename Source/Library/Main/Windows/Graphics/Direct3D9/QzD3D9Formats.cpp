/*
 * Decides which D3DFORMAT serves each kind of picture, block texture, channel texture, draw target
 * and depth buffer, and keeps the choices in d3d9Formats.byIndex. D3D9_ChooseFormats runs the
 * steps, and their order matters because later entries fall back on earlier ones or copy them. The
 * texture roles walk a list of candidates from best to worst, ask D3D9_CheckTextureFormat and log
 * the outcome. All checks need d3d9.object, the adapter and the screen's format, so the device has
 * to exist first. Apart from that, the last two functions translate a format into the library's
 * own ColorFormat.
 */
#include "QzD3D9Formats.h"

#include <algorithm>
#include <map>
#include <string>

#include "QzD3D9Device.h"
#include "QzLog.h"
#include "QzTextureFormat.h"

namespace qz {

using namespace win;

D3D9FormatTable d3d9Formats;

namespace {

// A format with its name in the log.
struct Named {
    D3DFORMAT format{};
    // Null marks an unused place in a list, or that nothing was found.
    const char16_t* name = nullptr;
};
// Builds the constant and its log name from one word, so they can't drift apart: FORMAT(L8)
// defines L8 as {D3DFMT_L8, u"L8"}.
#define FORMAT(name) constexpr Named name{D3DFMT_##name, u"" #name};
// clang-format off
FORMAT(R5G6B5) FORMAT(X1R5G5B5) FORMAT(A1R5G5B5) FORMAT(A4R4G4B4) FORMAT(X8R8G8B8) FORMAT(A8R8G8B8)
FORMAT(L8) FORMAT(A8L8) FORMAT(L16) FORMAT(G16R16) FORMAT(A16B16G16R16)
FORMAT(R16F) FORMAT(G16R16F) FORMAT(A16B16G16R16F) FORMAT(R32F) FORMAT(G32R32F) FORMAT(A32B32G32R32F)
FORMAT(DXT1) FORMAT(DXT2) FORMAT(DXT3) FORMAT(DXT4) FORMAT(DXT5) FORMAT(D16) FORMAT(D24X8) FORMAT(D32)
#undef FORMAT
constexpr Named R5G5B5{D3DFMT_X1R5G5B5, u"R5G5B5"};  // as a draw target

// Formats in the order in which they are tried.
using Candidates = std::array<Named, 4>;
// Ties an index in byIndex to its name in the log and to its candidates. Lists shorter than four
// end in nameless entries, which FirstOffered skips.
struct Role {
    int index;
    std::u16string_view name;
    Candidates candidates;
};

// The indices come in pairs of 16 and 32 bits: plain, with alpha, and with an alpha test.
// ChoosePictureFormats calculates with this order, so the numbers can't be changed one by one.
constexpr int highColor = 6, trueColor = 7, alpha16 = 8, alpha32 = 9, alphaTest16 = 10, alphaTest32 = 11;
constexpr Role pictureRoles[] = {
    {highColor, u"16bit ", {R5G6B5, X1R5G5B5}},
    {trueColor, u"32bit ", {X8R8G8B8}},
    {alpha16, u"アルファ付き 16bit ", {A4R4G4B4, A8R8G8B8}},
    {alpha32, u"アルファ付き 32bit ", {A8R8G8B8, A4R4G4B4}},
    {alphaTest16, u"アルファテスト用 16bit ", {A1R5G5B5, A8R8G8B8, A4R4G4B4}},
    {alphaTest32, u"アルファテスト用 32bit ", {A8R8G8B8, A1R5G5B5, A4R4G4B4}},
};

// The range is wider than the five roles below: indices 17 and 18 have no format of their own and
// keep what ChooseBlockFormats fills in first.
constexpr int firstBlocks = 12, lastBlocks = 18;
constexpr Role blockRoles[] = {
    {12, u"ＤＸＴ１", {DXT1}}, {13, u"ＤＸＴ２", {DXT2}}, {14, u"ＤＸＴ３", {DXT3}},
    {15, u"ＤＸＴ４", {DXT4}}, {16, u"ＤＸＴ５", {DXT5}},
};

// Each role has a second index for draw targets, `channelTargetsAfter` later. There `firstForTargets` are tried first.
constexpr int channelTargetsAfter = 14;
// The 8-bit single channel is index 27 as a texture and 27 + 14 = 41 as a draw target. As a
// texture it uses A8R8G8B8, while as a target L8 and A8L8 are tried before that.
constexpr struct {
    Role role;
    std::array<Named, 2> firstForTargets = {};
} channelRoles[] = {
    {{24, u"ABGR 整数 16 ビット型", {A16B16G16R16}}},
    {{25, u"ABGR 浮動小数点 16 ビット型", {A16B16G16R16F}}},
    {{26, u"ABGR 浮動小数点 32 ビット型", {A32B32G32R32F, A16B16G16R16F}}},
    {{27, u"１チャンネル整数 8 ビット型", {A8R8G8B8}}, {L8, A8L8}},
    {{28, u"１チャンネル整数 16 ビット型", {G16R16, A16B16G16R16}}, {L16}},
    {{29, u"１チャンネル浮動小数点 16 ビット型", {R16F, G16R16F, A16B16G16R16F, A32B32G32R32F}}},
    {{30, u"１チャンネル浮動小数点 32 ビット型", {R32F, G32R32F, A32B32G32R32F, A16B16G16R16F}}},
    {{31, u"２チャンネル整数 8 ビット型", {A8R8G8B8}}, {A8L8}},
    {{32, u"２チャンネル整数 16 ビット型", {G16R16, A16B16G16R16}}},
    {{33, u"２チャンネル浮動小数点 16 ビット型", {G16R16F, A16B16G16R16F, A32B32G32R32F}}},
    {{34, u"２チャンネル浮動小数点 32 ビット型", {G32R32F, A32B32G32R32F, A16B16G16R16F}}},
};
constexpr int target16 = 35, target32 = 36;

// Bits per pixel and the mask of each channel, where an alpha mask of 0 means there is none. In
// R5G6B5 red is the top five bits (0xF800), green the middle six (0x7E0) and blue the low five
// (0x1F).
constexpr struct {
    D3DFORMAT format;
    int bits;
    uint32_t red, green, blue, alpha;
} maskFormats[] = {
    {D3DFMT_R8G8B8, 24, 0xFF0000, 0xFF00, 0xFF, 0},
    {D3DFMT_A8R8G8B8, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000},
    {D3DFMT_X8R8G8B8, 32, 0xFF0000, 0xFF00, 0xFF, 0},
    {D3DFMT_R5G6B5, 16, 0xF800, 0x7E0, 0x1F, 0},
    {D3DFMT_X1R5G5B5, 16, 0x7C00, 0x3E0, 0x1F, 0},
    {D3DFMT_A1R5G5B5, 16, 0x7C00, 0x3E0, 0x1F, 0x8000},
    {D3DFMT_A4R4G4B4, 16, 0xF00, 0xF0, 0xF, 0xF000},
    {D3DFMT_R3G3B2, 8, 0xE0, 0x1C, 0x3, 0},
    {D3DFMT_A8R3G3B2, 16, 0xE0, 0x1C, 0x3, 0xFF00},
    {D3DFMT_X4R4G4B4, 16, 0xF00, 0xF0, 0xF, 0},
    {D3DFMT_A2B10G10R10, 32, 0x3FF, 0xFFC00, 0x3FF00000, 0xC0000000},
    {D3DFMT_A8B8G8R8, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000},
    {D3DFMT_X8B8G8R8, 32, 0xFF, 0xFF00, 0xFF0000, 0},
    {D3DFMT_A2R10G10B10, 32, 0x3FF00000, 0xFFC00, 0x3FF, 0xC0000000},
};
// clang-format on

// The formats that the library has a description of already.
constexpr std::pair<D3DFORMAT, TextureFormat> knownFormats[] = {
    {D3DFMT_A16B16G16R16, TextureFormat::Rgba16},
    {D3DFMT_A16B16G16R16F, TextureFormat::Rgba16F},
    {D3DFMT_A32B32G32R32F, TextureFormat::Rgba32F},
    {D3DFMT_L8, TextureFormat::R8},
    {D3DFMT_L16, TextureFormat::R16},
    {D3DFMT_R16F, TextureFormat::R16F},
    {D3DFMT_R32F, TextureFormat::R32F},
    {D3DFMT_A8L8, TextureFormat::Rg8},
    {D3DFMT_V8U8, TextureFormat::Rg8},
    {D3DFMT_G16R16, TextureFormat::Rg16},
    {D3DFMT_G16R16F, TextureFormat::Rg16F},
    {D3DFMT_G32R32F, TextureFormat::Rg32F},
    {D3DFMT_DXT1, TextureFormat::Dxt1},
    {D3DFMT_DXT2, TextureFormat::Dxt2},
    {D3DFMT_DXT3, TextureFormat::Dxt3},
    {D3DFMT_DXT4, TextureFormat::Dxt4},
    {D3DFMT_DXT5, TextureFormat::Dxt5},
};

// Stays valid when D3D9_ChooseFormats resets the table, because that assigns to the same object.
auto& byIndex = d3d9Formats.byIndex;

// The first that the device has; one without a name when it has none.
template <size_t count>
Named FirstOffered(const std::array<Named, count>& candidates, DWORD usage) {
    for (const Named& candidate : candidates) {
        if (candidate.name && D3D9_CheckTextureFormat(candidate.format, usage)) return candidate;
    }
    return {};
}

// Gives an index its format. A format is logged; the caller says what it means when there is none.
bool Assign(int index, std::u16string_view role, const Named& chosen) {
    // Stored even when nothing was found, and the entry is then 0, D3DFMT_UNKNOWN. The caller sees
    // false and either replaces it, logs the lack or gives up.
    byIndex[index] = chosen.format;
    if (chosen.name) AddLogTextUtf16(std::u16string(role) + u"カラーフォーマットは D3DFMT_" + chosen.name + u" です\n");
    return chosen.name;
}

void LogLack(std::u16string role, bool keepsSpaces) {
    if (!keepsSpaces) std::erase(role, u' ');
    AddLogTextUtf16(u"使用できる" + role + u"カラーフォーマットがありませんでした\n");
}

bool HasHighColorScreen() { return d3d9.screenFormat == D3DFMT_R5G6B5 || d3d9.screenFormat == D3DFMT_X1R5G5B5; }

void LogScreenFormat() {
    for (const Named& known : {X8R8G8B8, R5G6B5, X1R5G5B5}) {
        if (known.format != d3d9.screenFormat) continue;
        AddLogFormatUtf16(u"画面のフォーマットは D3DFMT_%s です", known.name);
        return;
    }
    AddLogFormatUtf16(u"バックバッファが対応していないフォーマット %d です", static_cast<int>(d3d9.screenFormat));
}

void ChooseDepthFormats() {
    // Takes the first of the two that works with the screen's format. D16 is the last resort and
    // is used without a check.
    const auto firstOf = [](const Named& best, const Named& second) {
        return D3D9_CheckDepthFormat(best.format) == 0     ? best
               : D3D9_CheckDepthFormat(second.format) == 0 ? second
                                                           : D16;
    };
    int index = D3D9FormatTable::firstDepth;
    // Fills three entries in a row from firstDepth, for 16, 24 and 32 bits. The last two prefer
    // their own depth and then each other's: without D24X8, a 24-bit buffer becomes D32.
    for (const auto& [bits, chosen] : {std::pair(16, D16), {24, firstOf(D24X8, D32)}, {32, firstOf(D32, D24X8)}}) {
        byIndex[index++] = chosen.format;
        AddLogFormatUtf16(u"%dbit Zバッファフォーマットは D3DFMT_%s です", bits, chosen.name);
    }
}

int ChoosePictureFormats() {
    for (const auto& [index, name, candidates] : pictureRoles) {
        if (Assign(index, name, FirstOffered(candidates, 0))) continue;
        // Only the 32-bit plain format may be missing, for it can borrow the 16-bit one. That has
        // been chosen by now, since highColor comes first in pictureRoles. Any other lack ends the
        // start of the formats with -1.
        if (index != trueColor) {
            const std::u16string lead = index == highColor ? u"使用できる " : u"使用できる";
            return AddErrorLogTextUtf16(lead + std::u16string(name) + u"カラーフォーマットが見つかりませんでした\n");
        }
        byIndex[trueColor] = byIndex[highColor];
    }
    // Pictures with palettes of 4 and 8 bits: plain, with alpha, and with an alpha test.
    for (int index = 0; index < highColor; ++index) {
        // The integer division maps indices 0 and 1 to the plain pair, 2 and 3 to alpha, 4 and 5
        // to the alpha test. Index 3 gives 6 + 2 = 8 on a 16-bit screen, which is alpha16, and 9
        // on others, which is alpha32.
        byIndex[index] = byIndex[highColor + index / 2 * 2 + (HasHighColorScreen() ? 0 : 1)];
    }
    return 0;
}

// Blocks that the device can't take are expanded.
void ChooseBlockFormats() {
    // Fills the fallback for the whole range first, so the loop below only has to overwrite what
    // the device supports. It reads picture formats, which therefore have to be chosen before.
    std::fill(&byIndex[firstBlocks], &byIndex[lastBlocks + 1], byIndex[alpha32]);
    // DXT1 has at most one bit of alpha, so the smaller alpha-test format is enough for it.
    byIndex[firstBlocks] = byIndex[alphaTest16];
    for (const auto& [index, name, candidates] : blockRoles) {
        const Named chosen = FirstOffered(candidates, 0);
        if (chosen.name) byIndex[index] = chosen.format;
        const std::u16string outcome =
            chosen.name ? u"D3DFMT_" + std::u16string(chosen.name) + u" です" : u"使えません";
        AddLogTextUtf16(std::u16string(name) + u"テクスチャフォーマットは" + outcome + u"\n");
    }
}

void ChooseChannelFormats() {
    for (const auto& [role, firstForTargets] : channelRoles) {
        // A missing channel format is no failure: it is logged, and its entry stays
        // D3DFMT_UNKNOWN.
        if (!Assign(role.index, role.name, FirstOffered(role.candidates, 0))) LogLack(std::u16string(role.name), false);
    }
}

void ChooseTargetFormats() {
    // The 16-bit target tries the screen's own layout first when that is 5-6-5, and starts with
    // 5-5-5 otherwise.
    const bool fiveSixFive = d3d9.screenFormat == D3DFMT_R5G6B5;
    const Role plainRoles[] = {
        {target16, u"描画用 16bit ", {fiveSixFive ? R5G6B5 : R5G5B5, fiveSixFive ? R5G5B5 : R5G6B5, X8R8G8B8}},
        {target32, u"描画用 32bit ", {X8R8G8B8, R5G6B5, R5G5B5}},
        {D3D9FormatTable::targetWithAlpha, u"描画用アルファ付き 32bit ", {A8R8G8B8, A4R4G4B4}},
    };
    for (const auto& [index, name, candidates] : plainRoles) {
        if (!Assign(index, name, FirstOffered(candidates, D3DUSAGE_RENDERTARGET))) LogLack(std::u16string(name), true);
    }
    for (const auto& [role, firstForTargets] : channelRoles) {
        Named chosen = FirstOffered(firstForTargets, D3DUSAGE_RENDERTARGET);
        // Roles with an empty firstForTargets get here with a nameless result and use the same
        // candidates as their textures, but now checked for use as render targets.
        if (!chosen.name) chosen = FirstOffered(role.candidates, D3DUSAGE_RENDERTARGET);
        const std::u16string name = (role.name.starts_with(u'A') ? u"描画用 " : u"描画用") + std::u16string(role.name);
        if (!Assign(role.index + channelTargetsAfter, name, chosen)) LogLack(name, false);
    }
    // Copies entries chosen above, so it has to stay at the end. Both follow the screen's depth:
    // on a 16-bit screen the mask image gets the 16-bit alpha-test format, elsewhere the 32-bit
    // one.
    byIndex[D3D9FormatTable::screenTarget] = byIndex[HasHighColorScreen() ? target16 : target32];
    byIndex[D3D9FormatTable::maskImage] = byIndex[HasHighColorScreen() ? alphaTest16 : alphaTest32];
}

void LogVertexTextureFormats() {
    for (const auto& [format, name] : {A8R8G8B8, X8R8G8B8, R5G6B5, A1R5G5B5, X1R5G5B5}) {
        // The answer goes only into the log; the table isn't changed by it.
        const bool works = D3D9_CheckTextureFormat(format, D3DUSAGE_QUERY_VERTEXTEXTURE);
        AddLogFormatUtf16(u"%s カラーフォーマットは頂点テクスチャフェッチに使用でき%s", name,
                          works ? u"ます" : u"ません");
    }
}

}  // namespace

int D3D9_ChooseFormats() {
    // Starts from an empty table, so that nothing chosen for an earlier device or screen format is
    // left over.
    d3d9Formats = {};
    LogScreenFormat();
    ChooseDepthFormats();
    if (ChoosePictureFormats() != 0) return -1;
    ChooseBlockFormats();
    ChooseChannelFormats();
    ChooseTargetFormats();
    LogVertexTextureFormats();
    return 0;
}

// Asks about a texture of this format used together with the screen's format. A usage of 0 asks
// for plain sampling, D3DUSAGE_RENDERTARGET for drawing into it.
bool D3D9_CheckTextureFormat(D3DFORMAT format, DWORD usage) {
    return !FAILED(d3d9.object->CheckDeviceFormat(d3d9.adapter, D3DDEVTYPE_HAL, d3d9.screenFormat, usage,
                                                  D3DRTYPE_TEXTURE, format));
}

// The format has to exist as a depth surface and also match a draw target in the screen's format.
// Unlike D3D9_CheckTextureFormat this returns 0 for success, so its callers compare with 0.
int D3D9_CheckDepthFormat(D3DFORMAT format) {
    const D3DFORMAT screen = d3d9.screenFormat;
    const HRESULT offered = d3d9.object->CheckDeviceFormat(d3d9.adapter, D3DDEVTYPE_HAL, screen, D3DUSAGE_DEPTHSTENCIL,
                                                           D3DRTYPE_SURFACE, format);
    if (FAILED(offered)) return -1;
    return D3D9_ResultOf(d3d9.object->CheckDepthStencilMatch(d3d9.adapter, D3DDEVTYPE_HAL, screen, screen, format));
}

const ColorFormat* D3D9_GetTextureColorFormat(D3DFORMAT format) {
    // Built once, on the first call, and not changed afterwards, so the pointers given out stay
    // valid until the program ends.
    static const auto formats = [] {
        std::map<D3DFORMAT, ColorFormat> all;
        for (const auto& [name, bits, red, green, blue, alpha] : maskFormats) {
            SetupColorFormatFromMasks(all[name], bits, red, green, blue, alpha);
        }
        for (const auto& [name, known] : knownFormats) all[name] = GetTextureColorFormat(known);
        return all;
    }();
    const auto found = formats.find(format);
    return found == formats.end() ? nullptr : &found->second;
}

const ColorFormat* D3D9_GetFormatColorFormat(D3DFORMAT format) {
    const ColorFormat* found = D3D9_GetTextureColorFormat(format);
    // Block formats have a description too, but no layout for single pixels, so they give null
    // here like unknown formats: for DXT1 the function above finds an entry, and this one returns
    // null.
    return found && found->block == BlockFormat::None ? found : nullptr;
}

}  // namespace qz
