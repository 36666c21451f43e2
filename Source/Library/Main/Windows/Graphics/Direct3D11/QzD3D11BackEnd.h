#pragma once

#include "QzD3D11Device.h"
#include "QzDeviceBackEnd.h"

namespace qz {

// Drawing with Direct3D 11. Its member functions are defined in the files named below, and work on global state.
class D3D11BackEnd final : public DeviceBackEnd {
public:
    // QzD3D11BackEnd.cpp
    GraphicsApi Api() const override { return GraphicsApi::Direct3D11; }
    int Start() override;
    int CompleteStartup() override;
    int End() override;
    void ReleaseDevice() override;
    bool IsDeviceCreated() const override { return D3D11Dev_Exists(); }
    DeviceAbilities Abilities() const override;
    int QueryShaderModel() const override;
    bool SetFullScreenState(bool on) override;

    // QzD3D11Screen.cpp
    int ScreenFlip() override;
    int PrepareFrontScreenPresent() override;
    int AfterDrawTargetChange() override;

    // QzD3D11DrawSettings.cpp
    int ApplyDefaultState() override;
    int ReapplyDeviceState() override;
    int ApplyDrawSetup(const DrawSetup& setup) override;
    int ApplyDrawArea(const RECT& area, const Matrix& areaMatrix) override;
    int ApplyProjection(const Matrix& projection) override;
    int SetAddColor() override;
    int SetFog() override;
    int SetFogEnable(bool enable) override;
    int SetWorldMatrix(const Matrix& matrix) override;
    int SetViewMatrix(const Matrix& matrix) override;
    int SetTextureMatrix(bool used, const Matrix& matrix, int stage) override;
    int SetMaterial(const Material& material) override;
    int SetLight(int index, const LightParam& light) override;
    int EnableLight(int index, bool enable) override;

    // QzD3D11Lit.cpp
    int RefreshShadowMaps() override;

    // QzD3D11Draw.cpp
    std::span<uint8_t> OpenBatch(VertexType type) override;
    int DrawBatch(VertexType type, PrimitiveType primitive, int count) override;
    int DrawVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count) override;
    int DrawIndexedVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                            std::span<const uint16_t> indices) override;

    // QzD3D11Textures.cpp
    std::unique_ptr<DeviceTexture> CreateTexture(const GraphSource& source, const TexturePart& part) override;
    const ColorFormat* TextureColorFormat(const GraphSource& source) const override;
    int WriteTexture(DeviceTexture& texture, const TextureWrite& write) override;
    int CreateShadowMap(ShadowMapRecord& shadowMap) override;

    // QzD3D11Targets.cpp
    int BindRenderTarget(int slot, const Surface* surface) override;
    int RestoreDrawTargetDepthBuffer() override;
    int ClearDrawTarget(const RECT* area) override;
    bool FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) override;
    int ResolveSurface(const Surface& surface) override;
    int ReadSurface(const Surface& surface, const RECT& area, BaseImage& view) override;
    void EndSurfaceRead() override;
    int CopySurface(const Surface& source, const RECT& area, const Surface& destination, int x, int y) override;

    // QzD3D11Mask.cpp
    std::optional<MaskSurfaces> CreateMaskSurfaces(int width, int height) override;
    int WriteMaskImage(DeviceTexture& image, const RECT& area) override;
    int CopyThroughMask(const MaskedCopy& copy) override;

    // QzD3D11Filter.cpp
    std::span<const uint8_t> FindFilterShader(const char* name) override;
    std::span<const uint8_t> FindChannelMixShader(size_t slot) override;
    int DrawFilterPass(const FilterDraw& draw) override;

    // QzD3D11Handles.cpp
    int CreateShader(ShaderRecord& shader) override;
    int CreateBuffer(DeviceBufferRecord& buffer) override;
    int UploadBuffer(DeviceBufferRecord& buffer, int start, int count) override;
};
extern D3D11BackEnd d3d11BackEnd;

}  // namespace qz
