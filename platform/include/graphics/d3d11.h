#pragma once

#include <cstddef>

#include "d3d11_types.h"

// Drawing with a graphics card: what "d3d11.dll" offers. All of it belongs to the thread that has the windows.
//
// A shader's code is GLSL text, in the form that graphics/gpu/gpu_shader.h describes. What is bound stays alive until
// it is unbound. A call that makes no sense, such as a draw that would read past a buffer, is dropped and fails the
// test that made it. Tests make a method fail by its name, as "ID3D11Device::CreateBuffer".
namespace win {

inline constexpr GUID IID_ID3D11Device{0x7D110001}, IID_ID3D11Texture2D{0x7D110002};  // this layer's own

struct ID3D11Resource : IUnknown {};
struct ID3D11Buffer : ID3D11Resource {};
struct ID3D11Texture3D : ID3D11Resource {};
struct ID3D11Texture2D : ID3D11Resource {
    virtual void GetDesc(D3D11_TEXTURE2D_DESC* description) = 0;
};

struct ID3D11View : IUnknown {
    virtual void GetResource(ID3D11Resource** resource) = 0;  // the caller releases it
};
struct ID3D11ShaderResourceView : ID3D11View {};
struct ID3D11RenderTargetView : ID3D11View {};
struct ID3D11DepthStencilView : ID3D11View {};

struct ID3D11InputLayout : IUnknown {};
struct ID3D11VertexShader : IUnknown {};
struct ID3D11GeometryShader : IUnknown {};
struct ID3D11PixelShader : IUnknown {};
struct ID3D11BlendState : IUnknown {};
struct ID3D11DepthStencilState : IUnknown {};
struct ID3D11RasterizerState : IUnknown {};
struct ID3D11SamplerState : IUnknown {};

// Setters only store, and null unbinds.
struct ID3D11DeviceContext : IUnknown {
    virtual void IASetInputLayout(ID3D11InputLayout* layout) = 0;
    virtual void IASetVertexBuffers(UINT firstSlot, UINT count, ID3D11Buffer* const* buffers, const UINT* strides,
                                    const UINT* offsets) = 0;
    virtual void IASetIndexBuffer(ID3D11Buffer* buffer, DXGI_FORMAT format, UINT offset) = 0;
    virtual void IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY topology) = 0;

    virtual void VSSetShader(ID3D11VertexShader* shader) = 0;
    virtual void GSSetShader(ID3D11GeometryShader* shader) = 0;
    virtual void PSSetShader(ID3D11PixelShader* shader) = 0;
    // There are no hull, domain and compute shaders to bind.
    virtual void HSSetShader(std::nullptr_t) = 0;
    virtual void DSSetShader(std::nullptr_t) = 0;
    virtual void CSSetShader(std::nullptr_t) = 0;

    virtual void VSSetConstantBuffers(UINT firstSlot, UINT count, ID3D11Buffer* const* buffers) = 0;
    virtual void PSSetConstantBuffers(UINT firstSlot, UINT count, ID3D11Buffer* const* buffers) = 0;
    // Shaders read the first 16 slots, each through the sampler of the same number.
    virtual void PSSetShaderResources(UINT firstSlot, UINT count, ID3D11ShaderResourceView* const* views) = 0;
    virtual void PSSetSamplers(UINT firstSlot, UINT count, ID3D11SamplerState* const* samplers) = 0;

    virtual void RSSetState(ID3D11RasterizerState* state) = 0;
    virtual void RSSetViewports(UINT count, const D3D11_VIEWPORT* viewports) = 0;
    // The slots from `count` on become empty.
    virtual void OMSetRenderTargets(UINT count, ID3D11RenderTargetView* const* targets,
                                    ID3D11DepthStencilView* depth) = 0;
    virtual void OMSetBlendState(ID3D11BlendState* state, const float factor[4], UINT sampleMask) = 0;
    virtual void OMSetDepthStencilState(ID3D11DepthStencilState* state, UINT stencilReference) = 0;
    virtual void ClearState() = 0;  // unbinds everything

    // A draw whose pixel shader reads a texture that it draws to is dropped.
    virtual void Draw(UINT vertexCount, UINT firstVertex) = 0;
    virtual void DrawIndexed(UINT indexCount, UINT firstIndex, int32_t baseVertex) = 0;
    virtual void Flush() = 0;

    // Colours are red, green, blue and alpha, from 0 to 1.
    virtual void ClearRenderTargetView(ID3D11RenderTargetView* view, const float color[4]) = 0;
    // Clears only what the rectangles cover, if there are any. Depths take the first part of the colour.
    virtual void ClearView(ID3D11RenderTargetView* view, const float color[4], const RECT* areas, UINT count) = 0;
    virtual void ClearView(ID3D11DepthStencilView* view, const float color[4], const RECT* areas, UINT count) = 0;
    virtual void ClearDepthStencilView(ID3D11DepthStencilView* view, UINT flags, float depth, BYTE stencil) = 0;

    // For dynamic buffers and staging textures. The memory stays the same from one map to the next.
    virtual HRESULT Map(ID3D11Resource* resource, UINT subresource, D3D11_MAP kind, UINT flags,
                        D3D11_MAPPED_SUBRESOURCE* mapped) = 0;
    virtual void Unmap(ID3D11Resource* resource, UINT subresource) = 0;
    // Without a box the whole subresource is written. A row of a compressed format is a row of blocks.
    virtual void UpdateSubresource(ID3D11Resource* resource, UINT subresource, const D3D11_BOX* box, const void* data,
                                   UINT rowPitch, UINT depthPitch) = 0;

    // Copies go between 2D textures of one format. One into a staging texture waits for the card.
    virtual void CopyResource(ID3D11Resource* destination, ID3D11Resource* source) = 0;
    virtual void CopySubresourceRegion(ID3D11Resource* destination, UINT destinationSubresource, UINT x, UINT y, UINT z,
                                       ID3D11Resource* source, UINT sourceSubresource, const D3D11_BOX* box) = 0;
    // Averages the samples of each texel.
    virtual void ResolveSubresource(ID3D11Resource* destination, UINT destinationSubresource, ID3D11Resource* source,
                                    UINT sourceSubresource, DXGI_FORMAT format) = 0;
};

// A creation that fails gives null. A resource without first data holds zeros.
struct ID3D11Device : IUnknown {
    virtual HRESULT CreateBuffer(const D3D11_BUFFER_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                                 ID3D11Buffer** buffer) = 0;
    virtual HRESULT CreateTexture2D(const D3D11_TEXTURE2D_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                                    ID3D11Texture2D** texture) = 0;
    virtual HRESULT CreateTexture3D(const D3D11_TEXTURE3D_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                                    ID3D11Texture3D** texture) = 0;

    // A view needs its bind flag on the texture. Without a description it shows the first subresource.
    virtual HRESULT CreateShaderResourceView(ID3D11Resource* resource,
                                             const D3D11_SHADER_RESOURCE_VIEW_DESC* description,
                                             ID3D11ShaderResourceView** view) = 0;
    virtual HRESULT CreateRenderTargetView(ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* description,
                                           ID3D11RenderTargetView** view) = 0;
    virtual HRESULT CreateDepthStencilView(ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* description,
                                           ID3D11DepthStencilView** view) = 0;

    // The layout serves every vertex shader, not only the one whose code is given.
    virtual HRESULT CreateInputLayout(const D3D11_INPUT_ELEMENT_DESC* elements, UINT count, const void* code,
                                      size_t codeSize, ID3D11InputLayout** layout) = 0;
    virtual HRESULT CreateVertexShader(const void* code, size_t size, ID3D11VertexShader** shader) = 0;
    virtual HRESULT CreateGeometryShader(const void* code, size_t size, ID3D11GeometryShader** shader) = 0;
    virtual HRESULT CreatePixelShader(const void* code, size_t size, ID3D11PixelShader** shader) = 0;

    virtual HRESULT CreateBlendState(const D3D11_BLEND_DESC* description, ID3D11BlendState** state) = 0;
    virtual HRESULT CreateDepthStencilState(const D3D11_DEPTH_STENCIL_DESC* description,
                                            ID3D11DepthStencilState** state) = 0;
    virtual HRESULT CreateRasterizerState(const D3D11_RASTERIZER_DESC* description, ID3D11RasterizerState** state) = 0;
    virtual HRESULT CreateSamplerState(const D3D11_SAMPLER_DESC* description, ID3D11SamplerState** state) = 0;

    // A context with bindings of its own. Fails on a device that was made for a single thread.
    virtual HRESULT CreateDeferredContext(UINT flags, ID3D11DeviceContext** context) = 0;

    // Gives the D3D11_FORMAT_SUPPORT_ bits, and fails when the format has none.
    virtual HRESULT CheckFormatSupport(DXGI_FORMAT format, UINT* support) = 0;
    // Gives 1 level when targets of the format can have that many samples, else 0.
    virtual HRESULT CheckMultisampleQualityLevels(DXGI_FORMAT format, UINT sampleCount, UINT* levels) = 0;
};

// The function of "d3d11.dll". The device gets the first of the levels whose largest texture the card can hold.
// DXGI_ERROR_UNSUPPORTED when there is no such level, or no usable card.
HRESULT D3D11CreateDevice(IDXGIAdapter* adapter, D3D_DRIVER_TYPE driverType, HMODULE software, UINT flags,
                          const D3D_FEATURE_LEVEL* levels, UINT levelCount, UINT sdkVersion, ID3D11Device** device,
                          D3D_FEATURE_LEVEL* level, ID3D11DeviceContext** context);

}  // namespace win
