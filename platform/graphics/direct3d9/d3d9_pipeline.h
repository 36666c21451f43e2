/*
 * Declares the part of a Direct3D 9 device that holds state and draws, and the objects that carry
 * shaders. A device class derives from Pipeline and says through IsLost whether drawing is
 * possible. Three kinds of state lie side by side: state_ is what the card gets, settings_ and
 * samplers_ keep the program's raw numbers, and the remaining members hold the objects and formats
 * that it has bound.
 */
#pragma once

#include <array>
#include <map>

#include "d3d9_fixed.h"
#include "d3d9_surfaces.h"
#include "d3d9_vertices.h"
#include "gpu_draw.h"

namespace win::d3d9 {

// One template serves both kinds of shader, as they differ just in the interface they answer to.
template <class Interface>
struct Shader final : Object<Interface> {
    explicit Shader(std::shared_ptr<gpu::Shader> code) : code(std::move(code)) {}
    // Shared with the pipeline, which copies this pointer when the shader is set and doesn't keep
    // the object itself.
    const std::shared_ptr<gpu::Shader> code;
};
using VertexShader = Shader<IDirect3DVertexShader9>;
using PixelShader = Shader<IDirect3DPixelShader9>;

// The half of a device that keeps its state and draws. Setters only store; each draw translates what they stored.
class Pipeline : public Object<IDirect3DDevice9Ex> {
public:
    HRESULT SetRenderTarget(DWORD slot, IDirect3DSurface9* surface) override;
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) override;
    HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) override;
    HRESULT SetViewport(const D3DVIEWPORT9* viewport) override;
    HRESULT SetScissorRect(const RECT*) override { return D3D_OK; }
    HRESULT Clear(DWORD count, const RECT* rectangles, DWORD flags, D3DCOLOR color, float depth, DWORD) override;
    HRESULT BeginScene() override;
    HRESULT EndScene() override;

    HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value) override;
    HRESULT SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value) override;
    HRESULT SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) override;
    HRESULT SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) override;
    HRESULT SetTransform(DWORD which, const D3DMATRIX* matrix) override;
    HRESULT SetMaterial(const D3DMATERIAL9* material) override;
    HRESULT GetMaterial(D3DMATERIAL9* material) override;
    HRESULT SetLight(DWORD index, const D3DLIGHT9* light) override;
    HRESULT LightEnable(DWORD index, BOOL enable) override;

    HRESULT SetVertexShader(IDirect3DVertexShader9* shader) override;
    HRESULT SetPixelShader(IDirect3DPixelShader9* shader) override;
    HRESULT SetVertexShaderConstantF(UINT first, const float* values, UINT registers) override;
    HRESULT SetVertexShaderConstantI(UINT first, const int* values, UINT registers) override;
    HRESULT SetVertexShaderConstantB(UINT first, const BOOL* values, UINT registers) override;
    HRESULT SetPixelShaderConstantF(UINT first, const float* values, UINT registers) override;
    HRESULT SetPixelShaderConstantI(UINT first, const int* values, UINT registers) override;
    HRESULT SetPixelShaderConstantB(UINT first, const BOOL* values, UINT registers) override;

    HRESULT SetFVF(DWORD fvf) override;
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) override;
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) override;
    HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) override;

    HRESULT DrawPrimitiveUP(DWORD type, UINT primitives, const void* vertices, UINT stride) override;
    HRESULT DrawIndexedPrimitiveUP(DWORD type, UINT lowestIndex, UINT vertexCount, UINT primitives, const void* indices,
                                   D3DFORMAT indexFormat, const void* vertices, UINT stride) override;
    HRESULT DrawIndexedPrimitive(DWORD type, int baseVertex, UINT lowestIndex, UINT vertexCount, UINT firstIndex,
                                 UINT primitives) override;

protected:
    Pipeline();
    // While this is true, Clear and the draws return success and do nothing.
    virtual bool IsLost() const = 0;

    // Read once and constant afterwards, so the limits checked by the setters can't change under a
    // value already stored.
    const D3DCAPS9 capabilities_ = Capabilities();

private:
    bool Allows(D3DRENDERSTATETYPE state, DWORD value) const;
    // Null when there is no depth surface or it doesn't suit render target 0, which must be set by
    // then.
    const gpu::Surface* UsableDepthSurface() const;
    // Translates the state and calls `draw` with the topology and the number of vertices, unless nothing is to be
    // drawn.
    template <class Function>
    HRESULT Draw(DWORD type, UINT primitives, Function draw);
    void Translate(gpu::Topology topology);

    // Partly written by setters and partly by Translate, so some of it is out of date between
    // draws.
    gpu::State state_;
    Settings settings_;
    // The raw states, up to D3DSAMP_MAXANISOTROPY. They are kept because a change to one state
    // makes the whole sampler anew from all of them.
    std::array<std::array<DWORD, D3DSAMP_MAXANISOTROPY + 1>, gpu::textureSlots> samplers_ = {};
    // What the program has set, whether usable or not. The one in state_ is chosen from it for
    // each draw.
    Reference<Surface> depthSurface_;
    bool isInScene_ = false;

    // The program's shaders; null means that the fixed stage steps in.
    std::shared_ptr<gpu::Shader> vertexShader_, pixelShader_;
    FixedVertices fixedVertices_;
    FixedPixels fixedPixels_;

    VertexFormat vertexFormat_;
    // Results of VertexFormat::OfFvf by code, with failures kept as empty values.
    std::map<DWORD, std::optional<VertexFormat>> formatsByFvf_;
    // A range of a buffer as a draw reads it. The contents are shared, so they outlive the
    // Direct3D buffer they came from.
    struct Stream {
        std::shared_ptr<gpu::Buffer> buffer;
        // Both in bytes. For indices the offset is 0 and the stride is the size of one index.
        size_t offset = 0, stride = 0;
    } vertices_, indices_;
};

}  // namespace win::d3d9
