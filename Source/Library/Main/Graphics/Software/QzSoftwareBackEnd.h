#pragma once

#include "QzGraphicsBackEnd.h"
#include "QzMaskRows.h"

namespace qz {

// Draws with the software renderer and shows its screen in the window.
class SoftwareBackEnd final : public GraphicsBackEnd {
public:
    GraphicsApi Api() const override { return GraphicsApi::Software; }
    bool IsDeviceCreated() const override { return false; }
    DeviceAbilities Abilities() const override { return {}; }
    int QueryShaderModel() const override { return 0; }

    int Start() override;
    int End() override;
    int RestoreDevice() override;
    int ScreenFlip() override;
    int AfterDrawTargetChange() override;

    int DrawGraph(int x, int y, const DrawnGraph& graph) override;
    int DrawGraph(PointF position, const DrawnGraph& graph) override;
    int DrawGraphStretched(const RECT& area, const DrawnGraph& graph) override;
    int DrawGraphStretched(const RectF& area, const DrawnGraph& graph) override;
    int DrawGraphRotated(PointF center, double scale, double angle, const DrawnGraph& graph, bool mirrorX, bool mirrorY,
                         bool alignToPixels) override;
    int DrawGraphQuad(const QuadF& corners, const DrawnGraph& graph, bool wholePixels) override;
    bool DrawTurnedTiles(PointF meeting, double scale, double angle, const DrawnGraph& graph) override;

    int FillBox(const RECT& area, uint32_t color) override;
    bool FillColumns(const RECT& area, std::span<const uint32_t> colors) override;
    int DrawRectangleOutline(const RECT& area, uint32_t color) override;
    int DrawLine(POINT from, POINT to, uint32_t color) override;
    int DrawTriangle(POINT a, POINT b, POINT c, uint32_t color, bool fill) override;
    int DrawQuadrangle(const QuadF& corners, uint32_t color, bool fill) override;
    int DrawCircle(POINT center, int radius, uint32_t color, bool fill) override;
    int DrawEllipse(POINT center, int radiusX, int radiusY, uint32_t color, bool fill) override;
    int DrawPixelRuns(std::span<const PixelRun> runs, uint32_t color) override;

    int SetBlendMode() override;
    int SetBlendGraph(const GraphRecord* graph) override;
    int SetDrawTarget(const RenderTarget& old) override;

    int ClearDrawTarget(const RECT* area) override;
    int ReadPixel(int x, int y) override;
    int CreateGraphImage(GraphSource& source) override;
    bool NeedsExpansion(const GraphSource&, BlockFormat block) const override { return block != BlockFormat::None; }
    int UploadImage(GraphSource& destination, int x, int y, const BaseImage& image, const BaseImage* alphaImage,
                    const RECT& area, bool colorKeyTransparency) override;
    bool FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) override;
    int CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y,
                      const GraphRecord& destination) override;
    int LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) override;

    int ResizeMaskSurfaces(int, int) override { return 0; }  // its work image grows when masked drawing is switched on
    int ReleaseMaskSurfaces() override;
    int UpdateMaskTarget() override;
    int BeginMaskedDraw(const RECT& area) override;
    int EndMaskedDraw(const RECT& area) override;

    // Filters and blends are the front end's to compute.
    std::optional<int> FilterGraph(const GraphFilterPass&) override { return std::nullopt; }
    std::optional<int> BlendGraphs(const GraphBlendPass&) override { return std::nullopt; }

    // These show only on devices.
    int DrawGraphQuadBatch(std::span<const GraphQuad>, const DrawnGraph&) override { return 0; }
    int DrawVertexList(const VertexList&) override { return 0; }
    int SetLight(int, const LightParam&) override { return 0; }
    int EnableLight(int, bool) override { return 0; }

    // These can't be had without a device.
    int SetRenderTargetSlot(int) override { return -1; }
    int CreateShader(ShaderRecord&) override { return -1; }
    int UploadBuffer(DeviceBufferRecord&, int, int) override { return -1; }
    int CreateShadowMap(ShadowMapRecord&) override { return -1; }

private:
    MemImg maskWork_;              // takes the draws while the mask screen is active
    MemImg unmasked_;              // the draw target, where the masked draws end up
    MaskCoverage maskCoverage_{};  // of the open draw
};
extern SoftwareBackEnd softwareBackEnd;

// Makes the screens, of the size and depth that are set, with the back screen as target. 0, or -1 without memory.
int CreateSoftwareScreens();
void ReleaseSoftwareScreens();
MemImg ExchangeSoftwareTarget(MemImg target);  // gives the one that was drawn on until now

const MemImg& GetSoftwareImage(int target);  // that of a graph, or else of the screen

}  // namespace qz
