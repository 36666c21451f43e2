#pragma once

#include <array>
#include <optional>
#include <span>

#include "QzD3D11BackEnd.h"
#include "QzD3D11Constants.h"
#include "QzD3D11Ptr.h"

// What the device is set to. All settings pass through here, so that nothing is sent twice.
//
// A setter does nothing for an unchanged value. Otherwise it draws the batch first, except for the setters that only
// bind (marked below). It returns 0, or -1 without a device and for a slot that doesn't exist.
namespace qz {

// A state that the device takes only as an object. That is looked up or made before the next draw.
template <class Description, class Object>
struct D3D11StateObject {
    Description description{};
    bool dirty = false;
    Object* current = nullptr;
    D3D11Ptr<Object> oneOff;  // owns `current` when its description is too rare to be kept
};

struct D3D11BlendSetting {
    int row = 0;  // of the blend table; -1: the description that stands in the cache
    CustomBlend custom;
    bool keepDestinationAlpha = false;
    bool operator==(const D3D11BlendSetting&) const = default;
};

struct D3D11DepthTarget {
    win::ID3D11Texture2D* texture = nullptr;
    win::ID3D11DepthStencilView* view = nullptr;
    int mipLevel = 0;
    bool operator==(const D3D11DepthTarget&) const = default;
};

inline constexpr int d3d11SamplerCount = win::D3D11_COMMONSHADER_SAMPLER_SLOT_COUNT, d3d11ConstantSlots = 14;
// What goes with every blend object.
inline constexpr float d3d11BlendFactor[4] = {};
inline constexpr win::UINT d3d11SampleMask = 0xFFFFFFFF;

struct D3D11StateCache {
    std::array<D3D11StateObject<win::D3D11_SAMPLER_DESC, win::ID3D11SamplerState>, d3d11SamplerCount> samplers;
    bool anySamplerDirty = false;
    std::optional<SamplingFilter> drawMode;  // this and `anisotropy` are empty once samplers were set one by one
    std::optional<int> anisotropy;
    D3D11StateObject<win::D3D11_RASTERIZER_DESC, win::ID3D11RasterizerState> rasterizer;
    D3D11StateObject<win::D3D11_DEPTH_STENCIL_DESC, win::ID3D11DepthStencilState> depthStencil;
    D3D11StateObject<win::D3D11_BLEND_DESC, win::ID3D11BlendState> blend;
    D3D11BlendSetting blendSetting;
    win::D3D11_VIEWPORT viewport;
    win::D3D11_PRIMITIVE_TOPOLOGY topology = win::D3D11_PRIMITIVE_TOPOLOGY_TRIANGLELIST;

    // Borrowed from their owners, which unbind them before they release them.
    struct Bindings {
        win::ID3D11VertexShader* vertexShader = nullptr;
        win::ID3D11GeometryShader* geometryShader = nullptr;
        win::ID3D11PixelShader* pixelShader = nullptr;
        bool isLibraryVertexShader = false;
        win::ID3D11InputLayout* inputLayout = nullptr;
        win::ID3D11Buffer *vertexBuffer = nullptr, *indexBuffer = nullptr;
        win::UINT vertexStride = 0;
        win::DXGI_FORMAT indexFormat = win::DXGI_FORMAT_R16_UINT;
        std::array<win::ID3D11Buffer*, d3d11ConstantSlots> vertexConstants{}, pixelConstants{};
        std::array<win::ID3D11ShaderResourceView*, win::D3D11_COMMONSHADER_INPUT_RESOURCE_SLOT_COUNT> resources{};
        std::array<D3D11Surface, renderTargetSlots> targets;
        D3D11DepthTarget depth;
    } bound;
};
extern D3D11StateCache d3d11State;

int D3D11State_SetBlendState(const D3D11BlendSetting& setting);
int D3D11State_SetCull(CullMode mode);
int D3D11State_SetFillMode(FillMode mode);
int D3D11State_SetDepthBias(int bias);
int D3D11State_SetDepthEnable(bool enable);
int D3D11State_SetDepthWrite(bool write);
int D3D11State_SetDepthFunc(int comparison);

// A sampler below 0 stands for all of them. SetSamplerFilter and SetAnisotropy ignore one above 15.
int D3D11State_SetSamplerFilter(win::D3D11_FILTER filter, int sampler);
int D3D11State_SetAnisotropy(int maximum, int sampler);  // brought within 1 to 16
int D3D11State_SetDrawMode(SamplingFilter mode);
int D3D11State_SetAddressU(TextureAddress mode, int sampler);
int D3D11State_SetAddressV(TextureAddress mode, int sampler);
int D3D11State_SetAddressW(TextureAddress mode, int sampler);
int D3D11State_SetAddress(TextureAddress u, TextureAddress v, TextureAddress w, int sampler);
int D3D11State_SetAddressUVW(TextureAddress mode, int sampler);

int D3D11State_SetViewport(const win::D3D11_VIEWPORT& viewport);  // a change of the depth range alone is ignored
int D3D11State_SetViewportRect(const RECT& area);

// While targets differ in size, the device keeps those that it had. A depth buffer that doesn't fit them is left out.
int D3D11State_SetRenderTarget(const D3D11Surface& target, int slot);
int D3D11State_SetDepthTarget(const D3D11DepthTarget& depth);
// Takes a texture out of every slot for targets and depths. Gives the first slot that it was a target in, or -1.
int D3D11State_UnbindTexture(win::ID3D11Texture2D* texture);
void D3D11State_UnbindView(win::ID3D11ShaderResourceView* view);  // from every slot of the pixel shader

// These only bind and never draw the batch, because drawing it calls them. A shader that isn't the library's own makes
// the next ordinary draw prepare itself anew.
int D3D11State_SetVertexShader(win::ID3D11VertexShader* shader, bool isLibraryShader = false);
int D3D11State_SetPixelShader(win::ID3D11PixelShader* shader, bool isLibraryShader = false);
int D3D11State_SetGeometryShader(win::ID3D11GeometryShader* shader);
int D3D11State_ClearGeometryShader();
int D3D11State_ClearLibraryShaders(bool keepOwn);  // the vertex shader and the layout
int D3D11State_SetInputLayout(win::ID3D11InputLayout* layout);
int D3D11State_SetTopology(win::D3D11_PRIMITIVE_TOPOLOGY topology);
int D3D11State_SetVertexBuffer(win::ID3D11Buffer* buffer, win::UINT stride);
int D3D11State_SetIndexBuffer(win::ID3D11Buffer* buffer, win::DXGI_FORMAT format);
int D3D11State_SetVSConstantBuffers(size_t firstSlot, std::span<win::ID3D11Buffer* const> buffers);
int D3D11State_SetPSConstantBuffers(size_t firstSlot, std::span<win::ID3D11Buffer* const> buffers);
int D3D11State_SetPSConstantBufferObjects(size_t firstSlot, std::span<D3D11ConstantBuffer* const> constants);
int D3D11State_SetPSResources(size_t firstSlot, std::span<win::ID3D11ShaderResourceView* const> views);

// Constants of the pixel shader.
int D3D11State_SetBlendFactorColor(const ColorF& color);
int D3D11State_SetMulAlphaColor(bool multiplies);
int D3D11State_SetAlphaTestRef(int reference);  // -1 lets every pixel pass
int D3D11State_SetAlphaTestFunc(int comparison);
int D3D11_SetAddColor(int red, int green, int blue);
int D3D11_SetDrawColorVariant(bool ignoresColor);  // of the texture
int D3D11_SetDrawAlphaConstant(bool ignoresAlpha);
int D3D11_SetDrawFlagConstant(bool flag);

// Before every draw: makes the objects for what has changed, and uploads the constants that have.
void D3D11State_ApplyPending();
int D3D11State_ApplyBaseState();  // sends the samplers and the rasterizer, depth and blend state, changed or not
int D3D11State_ApplyAll();        // sends the whole cache, changed or not
// After a draw that bypassed the cache: sends all bindings again, of the samplers and resources the first
// `textureSlots`.
void D3D11State_SendBindings(int textureSlots);
void D3D11State_ReleaseObjects();  // all that were made of descriptions

// The setters' rule, for a value whose change makes something dirty.
template <class Value>
int D3D11State_Change(Value& cached, const std::type_identity_t<Value>& value, bool& dirty) {
    if (!D3D11Dev_Exists()) return -1;
    if (d3d11BackEnd.ChangeState(cached, value)) dirty = true;
    return 0;
}
template <class Layout, class Value>
int D3D11State_Change(D3D11Constants<Layout>& constants, Value Layout::*field,
                      const std::type_identity_t<Value>& value) {
    return D3D11Dev_Exists() ? D3D11State_Change(constants.Values().*field, value, constants.dirty) : -1;
}

}  // namespace qz
