/*
 * Makes the library's shaders from its packs and the program's from their records, and hands them
 * to the draws. D3D9_LoadBaseShaders releases what was there, decides whether shaders are used,
 * and fills the tables from which draws pick by their settings; a failure there releases
 * everything again, so that the fixed pipeline takes over. Other pack shaders are made on first
 * request and kept by the address of their code. Before shaders are released they are taken out of
 * the draw state, which would otherwise still name them.
 */
#include "QzD3D9Shaders.h"

#include <cstring>
#include <string>
#include <unordered_map>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"
#include "QzGraphicsState.h"
#include "QzLog.h"

namespace qz {

using namespace win;

std::optional<D3D9ShaderArchive> d3d9ShaderArchive;

namespace {

constexpr int blendGraphSlots = 4;
// The position of a letter is the index into graphMasks, so both must change together.
constexpr std::string_view maskChannelLetters = "argb";  // in the order of MaskChannel

// The key is the address of the code and not its content. A pack must therefore stay in place
// while its shaders exist: other code at the same address would be given the old shader.
template <class Shader>
using ShadersByCode = std::unordered_map<const uint8_t*, ComPtr<Shader>>;

// The two maps own the shaders; the plain pointers below borrow from them. Assigning {} releases
// the maps and clears the pointers in one go.
struct Shaders {
    bool inUse = false;
    ShadersByCode<IDirect3DVertexShader9> vertex;
    ShadersByCode<IDirect3DPixelShader9> pixel;

    // The pixel shaders that draws choose from.
    IDirect3DPixelShader9* untextured[colorKindCount] = {};
    IDirect3DPixelShader9* textured[colorKindCount][2][2] = {};  // ignoring the texture's colour; its alpha
    IDirect3DPixelShader9* mask = nullptr;
    IDirect3DPixelShader9* graphMasks[maskChannelLetters.size()][2] = {};  // reversed
} shaders;

// Finds the shader for a code, or makes it through the given method of the device. The entry is
// added before the creation, so a code that the device refuses leaves a null entry, and later
// calls return null without trying again until D3D9_ReleaseShaders.
template <class Shader>
Shader* FindOrCreate(ShadersByCode<Shader>& made, std::span<const uint8_t> code,
                     HRESULT (IDirect3DDevice9::*create)(const void*, size_t, Shader**)) {
    if (!shaders.inUse || code.empty()) return nullptr;
    const auto [entry, isNew] = made.try_emplace(code.data());
    if (isNew) (d3d9.device.Get()->*create)(code.data(), code.size(), entry->second.Receive());
    return entry->second;
}

// Makes base pixel shaders by their names. One that the pack lacks is no failure: the fixed stages take its place.
class BaseLoader {
public:
    // After one failure no more shaders are made, and the flag stays set until the caller asks.
    IDirect3DPixelShader9* Load(const std::string& name) {
        const auto code = d3d9ShaderArchive->base.Find((name + ".pso").c_str());
        IDirect3DPixelShader9* shader = failed_ ? nullptr : D3D9_GetPixelShader(code);
        // Null for a code that was found means the device refused it; null for an empty code means
        // the pack lacks the name, which doesn't count.
        failed_ |= !shader && !code.empty();
        return shader;
    }
    // The pack has the same shader under two names, for targets without and with alpha. Draws take the first for both.
    IDirect3DPixelShader9* LoadPair(const std::string& name) {
        // The second shader is made as well, though its pointer is dropped: it stays in the map,
        // and its failure counts like that of the first.
        IDirect3DPixelShader9* first = Load(name + "_ach0");
        Load(name + "_ach1");
        return first;
    }
    bool HasFailed() const { return failed_; }

private:
    bool failed_ = false;
};

// Kind 2 in slot 0 that ignores the texture's colour but not its alpha loads
// "ps_blend0_type2_igcolor1_igtalpha0_ach0.pso" and its "_ach1" twin.
void LoadDrawShaders(BaseLoader& loader) {
    using std::to_string;
    for (int kind = 0; kind < colorKindCount; ++kind) {
        shaders.untextured[kind] = loader.LoadPair("ps_nonetex_type" + to_string(kind));
    }
    for (int slot = 0; slot < blendGraphSlots; ++slot) {
        for (int kind = 0; kind < colorKindCount; ++kind) {
            for (const auto& [color, alpha] : {std::pair(0, 0), {0, 1}, {1, 0}, {1, 1}}) {
                auto* shader = loader.LoadPair("ps_blend" + to_string(slot) + "_type" + to_string(kind) + "_igcolor" +
                                               to_string(color) + "_igtalpha" + to_string(alpha));
                // Shaders of the other slots stay in the map, where D3D9_GetPixelShader finds them
                // by their code.
                if (slot == 0) shaders.textured[kind][color][alpha] = shader;
            }
        }
    }
}

void LoadMaskShaders(BaseLoader& loader) {
    shaders.mask = loader.Load("ps_mask_blend");
    for (size_t channel = 0; channel < maskChannelLetters.size(); ++channel) {
        // Channel 0 gives a name that ends in "_cha", and the same with "_reverse" for the
        // reversed mask.
        const std::string name = std::string("ps_mask_blend_use_grhandle_ch") + maskChannelLetters[channel];
        shaders.graphMasks[channel][0] = loader.Load(name);
        shaders.graphMasks[channel][1] = loader.Load(name + "_reverse");
    }
}

int CreateBaseShaders() {
    if (!D3D9_UnpackShaderArchive()) {
        return AddErrorLogTextUtf16(u"シェーダーコードを展開するメモリ領域の確保に失敗しました\n");
    }
    const auto vertexCode = d3d9ShaderArchive->base.Find("Base2DVertexShader.vso");
    // A pack without this shader is accepted, but a device that refuses it ends the loading.
    if (!vertexCode.empty() && !D3D9_GetVertexShader(vertexCode)) {
        return AddErrorLogTextUtf16(u"２Ｄ描画用基本頂点シェーダーオブジェクトの作成に失敗しました\n");
    }
    BaseLoader loader;
    LoadDrawShaders(loader);
    if (loader.HasFailed()) return AddErrorLogTextUtf16(u"基本シェーダーオブジェクトの作成に失敗しました\n");
    LoadMaskShaders(loader);
    return loader.HasFailed() ? AddErrorLogTextUtf16(u"マスク処理用シェーダーオブジェクトの作成に失敗しました\n") : 0;
}

// Looks for a header of ten 32-bit words, 40 bytes, known by its second and third word. The
// seventh holds the count, and the table starts at byte 40. The span points into `code`, which
// must outlive the object's use of it. Code without the header leaves the table empty and the
// count 0.
void FindConstantTable(std::span<const uint8_t> code, D3D9ShaderObject& object) {
    std::array<uint32_t, 10> header;
    if (code.size() < sizeof header) return;
    // Copied because the bytes need not be aligned for 32-bit reads.
    std::memcpy(header.data(), code.data(), sizeof header);
    if (header[1] != 0xFFFFFFFE || header[2] != 0xFFFFFFFF) return;
    object.constantTable = code.subspan(sizeof header);
    object.constantCount = header[6];
}

const D3D9ShaderObject* FindObject(int shader) {
    const ShaderRecord* record = LookupShader(shader);
    // The cast relies on the records holding objects made by D3D9_CreateShaderObject.
    return record ? static_cast<const D3D9ShaderObject*>(record->object.get()) : nullptr;
}

}  // namespace

bool D3D9_UnpackShaderArchive() {
    if (d3d9ShaderArchive) return true;
    auto base = ShaderArchive::Unpack(shaderPack::d3d9Base);
    auto channelMix = ShaderTable::Unpack(shaderPack::d3d9ChannelMix, channelMixShaderCount);
    auto filters = ShaderArchive::Unpack(shaderPack::d3d9Filters);
    // All three packs or none: the archive stays empty after a failure, so a later call tries
    // again.
    if (!base || !channelMix || !filters) return false;
    d3d9ShaderArchive = {*std::move(base), *std::move(channelMix), *std::move(filters)};
    return true;
}

void D3D9_ReleaseShaderArchive() { d3d9ShaderArchive.reset(); }

void D3D9_LoadBaseShaders() {
    D3D9_ReleaseShaders();
    // Must be set before the base shaders are made, since FindOrCreate returns null while it is
    // false and the loader would take that for a failure.
    shaders.inUse = D3D9_QueryShaderModel() >= 200;
    // The release also resets `inUse`, so the log line below reports the fixed pipeline.
    if (shaders.inUse && CreateBaseShaders() != 0) D3D9_ReleaseShaders();
    AddLogTextUtf16(shaders.inUse ? u"プログラマブルシェーダーを使用します\n"
                                  : u"プログラマブルシェーダーを使用しません\n");
}

void D3D9_ReleaseShaders() {
    D3D9State_ClearVertexShader(false);
    D3D9State_ClearPixelShader(false);
    shaders = {};
}

bool D3D9_UsesShaders() { return shaders.inUse; }

IDirect3DVertexShader9* D3D9_GetVertexShader(std::span<const uint8_t> code) {
    return FindOrCreate(shaders.vertex, code, &IDirect3DDevice9::CreateVertexShader);
}

IDirect3DPixelShader9* D3D9_GetPixelShader(std::span<const uint8_t> code) {
    return FindOrCreate(shaders.pixel, code, &IDirect3DDevice9::CreatePixelShader);
}

IDirect3DPixelShader9* D3D9_GetBasePixelShader(const DrawSettings& settings) {
    const int kind = static_cast<int>(settings.blend.kind);
    if (!settings.texture) return shaders.untextured[kind];
    // The flags serve as indices: kind 1 that ignores just the texture's colour takes
    // textured[1][1][0].
    return shaders.textured[kind][settings.ignoreGraphColor][settings.ignoreTextureAlpha];
}

IDirect3DPixelShader9* D3D9_GetMaskShader(std::optional<MaskChannel> channel, bool reversed) {
    if (!channel && !reversed) return shaders.mask;
    // A reversed mask without a channel falls back to the reversed alpha shader, as `mask` has no
    // reversed form.
    return shaders.graphMasks[static_cast<int>(channel.value_or(MaskChannel::Alpha))][reversed];
}

void D3D9_SetNumberConstants() {
    D3D9_SetOwnConstants(D3D9ConstantBank::VertexFloat, d3d9Register::vertexNumbers,
                         std::array{0.0f, 1.0f, 0.0f, 0.0f});
    D3D9_SetOwnConstants(D3D9ConstantBank::PixelFloat, d3d9Register::pixelNumbers, std::array{0.0f, 0.5f, 1.0f, 2.0f});
}

D3D9ShaderObject::~D3D9ShaderObject() {
    // The body runs before the members are released, so the shader still exists while it is
    // unbound. The test for null matters: the unused member would otherwise match a state with no
    // shader bound.
    if (vertexShader && d3d9State.vertexShader == vertexShader) D3D9State_ClearVertexShader(false);
    if (pixelShader && d3d9State.pixelShader == pixelShader) D3D9State_ClearPixelShader(false);
}

// The object enters the record at the very end, so a failure leaves the record as it was. Whether
// creation worked is read from the pointer and not from the HRESULT.
int D3D9_CreateShaderObject(ShaderRecord& shader) {
    if (!D3D9Dev_Exists()) return -1;
    const std::vector<uint8_t>& code = shader.code;
    auto object = std::make_unique<D3D9ShaderObject>();
    if (shader.kind == ShaderKind::Vertex) {
        d3d9.device->CreateVertexShader(code.data(), code.size(), object->vertexShader.Receive());
        if (!object->vertexShader) return AddErrorLogTextUtf16(u"頂点シェーダーの作成に失敗しました\n");
    } else if (shader.kind == ShaderKind::Pixel) {
        d3d9.device->CreatePixelShader(code.data(), code.size(), object->pixelShader.Receive());
        if (!object->pixelShader) return AddErrorLogTextUtf16(u"ピクセルシェーダーの作成に失敗しました\n");
    } else {
        return AddErrorLogTextUtf16(u"対応していないタイプのシェーダーを作成しようとしました\n");
    }
    // The code belongs to the record and not to this function, so the table stays valid after the
    // return.
    FindConstantTable(code, *object);
    shader.object = std::move(object);
    return 0;
}

int D3D9State_SetUserVertexShader(int shader) {
    const D3D9ShaderObject* object = FindObject(shader);
    // A handle of the other kind has this pointer null and so gives -1.
    return object && object->vertexShader ? D3D9State_SetVertexShader(object->vertexShader) : -1;
}

int D3D9State_SetUserPixelShader(int shader) {
    const D3D9ShaderObject* object = FindObject(shader);
    return object && object->pixelShader ? D3D9State_SetPixelShader(object->pixelShader) : -1;
}

}  // namespace qz
