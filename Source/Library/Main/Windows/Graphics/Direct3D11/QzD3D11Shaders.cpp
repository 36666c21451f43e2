#include "QzD3D11Shaders.h"

#include "QzD3D11State.h"
#include "QzHandle.h"
#include "QzLog.h"

namespace qz {

using namespace win;

D3D11ShaderPack d3d11BaseShaders(shaderPack::d3d11Base, d3d11BaseShaderCount);
D3D11ShaderPack d3d11ChannelMixShaders(shaderPack::d3d11ChannelMix, channelMixShaderCount);
std::optional<ShaderArchive> d3d11FilterShaders;

namespace {

std::vector<D3D11ShaderPack*> unpacked;

constexpr struct {
    size_t first, count;
    bool areVertexShaders;
    const char16_t* name;
} baseGroups[] = {
    {d3d11BaseSlot::draw, 7, true, u"標準描画用の複雑な処理を行わない頂点シェーダーオブジェクト"},
    {d3d11BaseSlot::shape, 14, false, u"固定機能パイプライン互換のピクセルシェーダーオブジェクト( テクスチャなし )"},
    {d3d11BaseSlot::graph, 224, false, u"固定機能パイプライン互換のピクセルシェーダーオブジェクト( テクスチャあり )"},
    {d3d11BaseSlot::mask, 1, false, u"マスク処理用のピクセルシェーダーオブジェクト"},
    {d3d11BaseSlot::reversedMask, 1, false, u"反転効果マスク処理用のピクセルシェーダーオブジェクト"},
    {d3d11BaseSlot::graphMask, 4, false, u"マスク処理用のピクセルシェーダーオブジェクト"},
    {d3d11BaseSlot::reversedGraphMask, 4, false, u"反転効果マスク処理用のピクセルシェーダーオブジェクト"},
    {d3d11BaseSlot::copyVertices, 1, true, u"単純転送用の頂点シェーダーオブジェクト"},
    {d3d11BaseSlot::copyEightCoordinates, 1, true, u"テクスチャ座標8個の単純転送用の頂点シェーダーオブジェクト"},
    {d3d11BaseSlot::copyPixels, 1, false, u"単純転送用のピクセルシェーダーオブジェクト"},
};

template <class Shader>
int CreateShaders(std::span<const ShaderCode> codes, std::span<D3D11Ptr<Shader>> shaders) {
    for (int i = 0; i < std::ssize(codes); ++i) {
        if (!codes[i].empty() && !shaders[i].Create(codes[i].data(), codes[i].size())) return -1 - i;
    }
    return 0;
}

}  // namespace

bool D3D11ShaderPack::Unpack() {
    const LibLockGuard lock(handleTypes[static_cast<int>(HandleType::Graph)].lock);
    if (!table_ && (table_ = ShaderTable::Unpack(pack_, count_))) unpacked.push_back(this);
    return table_.has_value();
}

ShaderCode D3D11ShaderPack::Code(size_t slot) { return Unpack() ? (*table_)[slot] : ShaderCode(); }

void D3D11ShaderPack::ReleaseAllObjects() {
    for (D3D11ShaderPack* pack : unpacked) {
        pack->vertexShaders_.clear();
        pack->pixelShaders_.clear();
    }
}

void D3D11ShaderPack::FreeAll() {
    ReleaseAllObjects();
    for (D3D11ShaderPack* pack : std::exchange(unpacked, {})) pack->table_.reset();
}

bool D3D11_UnpackShaderCode() {
    if (!d3d11FilterShaders) d3d11FilterShaders = ShaderArchive::Unpack(shaderPack::d3d11Filters);
    if (d3d11FilterShaders && d3d11BaseShaders.Unpack() && d3d11ChannelMixShaders.Unpack()) return true;
    D3D11_ReleaseShaderCode();
    return false;
}

void D3D11_ReleaseShaderCode() {
    D3D11ShaderPack::FreeAll();
    d3d11FilterShaders.reset();
}

int D3D11_CreateBaseShaders() {
    D3D11_ReleaseBaseShaders();
    AddLogTextUtf16(u"シェーダーコード関係の初期化.... ");
    if (!D3D11_UnpackShaderCode()) {
        return AddErrorLogTextUtf16(u"シェーダーコードを展開するメモリ領域の確保に失敗しました\n");
    }
    for (const auto& group : baseGroups) {
        for (size_t i = 0; i < group.count; ++i) {
            const bool isMade = group.areVertexShaders ? d3d11BaseShaders.VertexShader(group.first + i) != nullptr
                                                       : d3d11BaseShaders.PixelShader(group.first + i) != nullptr;
            if (!isMade)
                return AddErrorLogFormatUtf16(u"%s No.%d の作成に失敗しました", group.name, static_cast<int>(i));
        }
    }
    D3D11_LogOutcome(true);
    return 0;
}

int D3D11_ReleaseBaseShaders() {
    if (!D3D11Dev_Exists()) return -1;
    D3D11State_ClearLibraryShaders(false);
    D3D11State_SetPixelShader(nullptr);
    D3D11ShaderPack::ReleaseAllObjects();
    return 0;
}

int D3D11_CreateVertexShaders(std::span<const ShaderCode> codes, std::span<D3D11Ptr<ID3D11VertexShader>> shaders) {
    return CreateShaders(codes, shaders);
}

int D3D11_CreatePixelShaderList(std::span<const ShaderCode> codes, std::span<D3D11Ptr<ID3D11PixelShader>> shaders) {
    return CreateShaders(codes, shaders);
}

}  // namespace qz
