/*
 * Gives the library's device-independent DeviceBackEnd interface its Direct3D 9 form. A class
 * private to this file forwards the calls to free functions that work on shared globals such as
 * d3d9, so its single object holds no data of its own. The program reaches that object through the
 * reference d3d9BackEnd. A few overrides do more than forward: they turn a result into the type
 * the interface wants, select the vertex type before a draw, or fetch the current value from
 * drawState.
 */
#include "QzD3D9BackEnd.h"

#include "QzD3D9Filter.h"
#include "QzD3D9Formats.h"
#include "QzD3D9Pools.h"

namespace qz {

namespace {

class D3D9BackEnd final : public DeviceBackEnd {
    // Life.
    GraphicsApi Api() const override { return GraphicsApi::Direct3D9; }
    // While the graphics system is already running, only the back end is started; otherwise the
    // whole of the graphics is, so the same call serves both cases.
    int Start() override { return graphicsSystem.running ? D3D9_StartBackEnd() : D3D9_StartGraphics(); }
    int CompleteStartup() override { return D3D9_CalibratePixelCentre(); }
    int End() override { return D3D9_StopBackEnd(); }
    void ReleaseDevice() override { D3D9_ReleaseAll(); }
    int CheckDeviceLost() override { return D3D9_CheckDeviceLost(); }
    bool IsDeviceCreated() const override { return D3D9Dev_Exists(); }
    DeviceAbilities Abilities() const override { return D3D9_GetAbilities(); }
    // Gives 300, 200 or 0, and 0 also while there is no device.
    int QueryShaderModel() const override { return D3D9_QueryShaderModel(); }

    // The screen.
    int ScreenFlip() override { return D3D9_PresentScreen(); }
    int PrepareFrontScreenPresent() override { return D3D9_EnsureFullScreenSubBackBuffer(); }
    int AfterDrawTargetChange() override { return D3D9_OnDrawTargetChanged(); }
    void SetDeviceDialogBoxMode(bool on) override { D3D9_SetDialogBoxMode(on); }

    // Draw targets.
    int BindRenderTarget(int slot, const Surface* surface) override { return D3D9_SetRenderTargetSlot(slot, surface); }
    int RestoreDrawTargetDepthBuffer() override { return D3D9_RestoreDrawTargetDepthBuffer(); }
    int ResolveSurface(const Surface& surface) override { return D3D9_ResolveMultisample(surface); }
    int ClearDrawTarget(const RECT* area) override { return D3D9_ClearDrawTarget(area); }
    // D3D9_FillGraph reports success as 0, but the interface wants a bool, so the comparison turns
    // 0 into true and -1 into false.
    bool FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) override {
        return D3D9_FillGraph(graph, area, color) == 0;
    }
    int CopySurface(const Surface& source, const RECT& area, const Surface& destination, int x, int y) override {
        return D3D9_CopyGraphArea(source, area, destination, x, y);
    }
    // The lock taken here is given back by EndSurfaceRead, so a read that succeeds has to be
    // followed by that call.
    int ReadSurface(const Surface& surface, const RECT& area, BaseImage& view) override {
        return D3D9_LockDrawTarget(surface, area, view);
    }
    void EndSurfaceRead() override { D3D9_UnlockDrawTarget(); }

    // What lives on the device.
    std::unique_ptr<DeviceTexture> CreateTexture(const GraphSource& source, const TexturePart& part) override {
        return D3D9_CreateSourceTexture(source, part);
    }
    // Goes in two steps, from the source to its D3DFORMAT and from there to the library's
    // description. The result is null for a format that the table in QzD3D9Formats.cpp doesn't
    // describe, so callers have to check it.
    const ColorFormat* TextureColorFormat(const GraphSource& source) const override {
        return D3D9_GetTextureColorFormat(D3D9_GetSourceFormat(source));
    }
    // The record is dereferenced unchecked, so the texture has to be one that has a Direct3D 9
    // record.
    int WriteTexture(DeviceTexture& texture, const TextureWrite& write) override {
        return D3D9_UploadImageToTexture(*D3D9_RecordOf(&texture), write);
    }
    int ReleaseIdleDeviceObjects() override { return D3D9_TrimSysMemPools(); }
    int ReleasePooledSurfaces() override {
        // Any draw target that is still locked is unlocked before the pools of system memory are
        // released, so that no lock outlasts them.
        UnlockDrawTarget();
        return D3D9_ReleaseSysMemPools();
    }
    int CreateBuffer(DeviceBufferRecord& buffer) override { return D3D9_CreateBufferObject(buffer); }
    int UploadBuffer(DeviceBufferRecord& buffer, int start, int count) override {
        return D3D9_SetBufferData(buffer, start, count);
    }
    int CreateShader(ShaderRecord& shader) override { return D3D9_CreateShaderObject(shader); }
    int CreateShadowMap(ShadowMapRecord& shadowMap) override { return D3D9_CreateShadowMapObjects(shadowMap); }

    // The mask screen.
    std::optional<MaskSurfaces> CreateMaskSurfaces(int width, int height) override {
        return D3D9_CreateMaskSurfaces(width, height);
    }
    int WriteMaskImage(DeviceTexture& image, const RECT& area) override {
        return D3D9_UpdateMaskImageTexture(image, area);
    }
    int CopyThroughMask(const MaskedCopy& copy) override { return D3D9_MaskEndDraw(copy); }

    // Filters.
    std::span<const uint8_t> FindFilterShader(const char* name) override { return D3D9_FindFilterShader(name); }
    std::span<const uint8_t> FindChannelMixShader(size_t slot) override { return D3D9_FindChannelMixShader(slot); }
    int DrawFilterPass(const FilterDraw& draw) override { return D3D9_DrawFilterPass(draw); }

    // Drawing.
    int ApplyDrawSetup(const DrawSetup& setup) override { return D3D9_PrepareDraw(setup); }
    // The vertex type is ignored, because vertices of all types go into the same batch memory. The
    // type first matters in DrawBatch, which has to get the one the vertices were written as.
    std::span<uint8_t> OpenBatch(VertexType) override { return D3D9_GetBatchMemory(); }
    int DrawBatch(VertexType type, PrimitiveType primitive, int count) override {
        return D3D9_FlushVertices(type, primitive, count);
    }
    int DrawVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count) override {
        // The type has to be selected before the draw, since D3D9_DrawPrimitives is told only the
        // stride, the bytes from one vertex to the next, and not how a vertex is laid out.
        D3D9_SelectVertexType(type);
        return D3D9_DrawPrimitives(primitive, vertices, count, StrideOf(type));
    }
    int DrawIndexedVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                            std::span<const uint16_t> indices) override {
        // Selects the type first for the same reason as DrawVertices. The indices have 16 bits, so
        // one call can reach vertices 0 to 65535 at most.
        D3D9_SelectVertexType(type);
        return D3D9_DrawIndexedPrimitives(primitive, vertices, count, StrideOf(type), indices);
    }

    // Settings.
    int ApplyDefaultState() override { return D3D9State_ApplyDefaults(); }
    int ReapplyDeviceState() override { return D3D9State_ApplyAfterRestore(); }
    // The matrix that the interface passes along isn't used here; the projection arrives
    // separately through ApplyProjection.
    int ApplyDrawArea(const RECT& area, const Matrix&) override { return D3D9_ApplyDrawArea(area); }
    int ApplyProjection(const Matrix& projection) override { return D3D9_ApplyProjectionMatrix(projection); }
    int SetWorldMatrix(const Matrix& matrix) override { return D3D9State_SetWorldMatrix(matrix); }
    int SetViewMatrix(const Matrix& matrix) override { return D3D9State_SetViewMatrix(matrix); }
    int SetTextureMatrix(bool used, const Matrix& matrix, int stage) override {
        return D3D9State_SetTextureTransform(used, matrix, stage);
    }
    int SetAddColor() override { return D3D9_SetAddColor(); }
    // Like the other setters here that pass on a member of drawState, this takes no value from its
    // caller: the new setting has to be in drawState before the call, or the old one is applied
    // again.
    int SetSamplingFilter() override { return D3D9State_SetDrawMode(drawState.filter); }
    int SetMaxAnisotropy() override { return D3D9State_SetMaxAnisotropy(drawState.maximumAnisotropy); }
    int SetTextureAddressMode(int stage) override { return D3D9_SetTextureAddressUV(stage); }
    int SetFog() override { return D3D9_SetFog(drawState.fog); }
    int SetFogEnable(bool on) override { return D3D9State_SetFogEnable(on); }
    int RefreshShadowMaps() override { return D3D9_RefreshShadowMapUse(); }
    int SetLightingEnable(bool enable) override { return D3D9State_SetLighting(enable); }
    int SetLight(int index, const LightParam& light) override { return D3D9State_SetLight(index, light); }
    int EnableLight(int index, bool enable) override { return D3D9State_SetLightEnable(index, enable); }
    int SetMaterial(const Material& wanted) override { return D3D9State_SetMaterial(wanted); }
} instance;

}  // namespace

// Bound to an object with static storage, so nobody owns or frees the back end, and the reference
// itself can't be pointed at another one.
DeviceBackEnd& d3d9BackEnd = instance;

}  // namespace qz
