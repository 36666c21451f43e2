/*
 * Answers the whole interface of a graphics device without drawing or storing anything. Most calls
 * report success with 0, reading calls fail with -1, and optional work is declined with false or
 * an empty optional. It keeps no state, so calls may come in any order, and a derived device
 * overrides just the calls that its test wants to watch.
 */
#pragma once

#include "QzGraphicsBackEnd.h"

// A graphics device that accepts every draw and shows nothing. Devices of tests derive from it.
namespace qz {

class QuietBackEnd : public GraphicsBackEnd {
public:
    // Code that asks for the API takes its Direct3D 11 way with this device.
    GraphicsApi Api() const override { return GraphicsApi::Direct3D11; }
    int Start() override { return 0; }
    int End() override { return 0; }
    int RestoreDevice() override { return 0; }
    // True from construction on, even before Start and after End.
    bool IsDeviceCreated() const override { return true; }
    DeviceAbilities Abilities() const override { return {}; }
    int QueryShaderModel() const override { return 0; }

    int ScreenFlip() override { return 0; }
    int SetDrawTarget(const RenderTarget&) override { return 0; }
    // Fails, unlike SetDrawTarget, so no further targets can be bound beside the first.
    int SetRenderTargetSlot(int) override { return -1; }
    int ClearDrawTarget(const RECT*) override { return 0; }
    // There are no pixels to hand out, so this and LockDrawTarget report failure and the image
    // passed to the latter stays untouched.
    int ReadPixel(int, int) override { return -1; }
    int LockDrawTarget(const RenderTarget&, const RECT&, BaseImage&) override { return -1; }

    int CreateGraphImage(GraphSource&) override { return 0; }
    // Every block format is said to need expansion; only uncompressed images are taken as they
    // are.
    bool NeedsExpansion(const GraphSource&, BlockFormat block) const override { return block != BlockFormat::None; }
    int UploadImage(GraphSource&, int, int, const BaseImage&, const BaseImage*, const RECT&, bool) override {
        return 0;
    }
    int CopyGraphArea(const RenderTarget&, const RECT&, int, int, const GraphRecord&) override { return 0; }
    bool FillGraph(const GraphRecord&, const RECT&, const ColorRGBA&) override { return false; }
    // An empty optional is neither success nor failure; an override can return a result code in
    // its place.
    std::optional<int> FilterGraph(const GraphFilterPass&) override { return std::nullopt; }
    std::optional<int> BlendGraphs(const GraphBlendPass&) override { return std::nullopt; }

    // A derived class that overrides one of these overloads hides the other for calls through its
    // own type. Calls through GraphicsBackEnd still reach both.
    int DrawGraph(int, int, const DrawnGraph&) override { return 0; }
    int DrawGraph(PointF, const DrawnGraph&) override { return 0; }
    int DrawGraphStretched(const RECT&, const DrawnGraph&) override { return 0; }
    int DrawGraphStretched(const RectF&, const DrawnGraph&) override { return 0; }
    int DrawGraphRotated(PointF, double, double, const DrawnGraph&, bool, bool, bool) override { return 0; }
    int DrawGraphQuad(const QuadF&, const DrawnGraph&, bool) override { return 0; }
    bool DrawTurnedTiles(PointF, double, double, const DrawnGraph&) override { return false; }
    int DrawGraphQuadBatch(std::span<const GraphQuad>, const DrawnGraph&) override { return 0; }
    int DrawVertexList(const VertexList&) override { return 0; }

    int FillBox(const RECT&, uint32_t) override { return 0; }
    int DrawRectangleOutline(const RECT&, uint32_t) override { return 0; }
    int DrawLine(POINT, POINT, uint32_t) override { return 0; }
    int DrawTriangle(POINT, POINT, POINT, uint32_t, bool) override { return 0; }
    int DrawQuadrangle(const QuadF&, uint32_t, bool) override { return 0; }
    int DrawCircle(POINT, int, uint32_t, bool) override { return 0; }
    int DrawEllipse(POINT, int, int, uint32_t, bool) override { return 0; }
    int DrawPixelRuns(std::span<const PixelRun>, uint32_t) override { return 0; }

    int CreateShader(ShaderRecord&) override { return 0; }
    int UploadBuffer(DeviceBufferRecord&, int, int) override { return 0; }
    int CreateShadowMap(ShadowMapRecord&) override { return 0; }
    int SetLight(int, const LightParam&) override { return 0; }
    int EnableLight(int, bool) override { return 0; }

    int ResizeMaskSurfaces(int, int) override { return 0; }
    int ReleaseMaskSurfaces() override { return 0; }
    int UpdateMaskTarget() override { return 0; }
    int BeginMaskedDraw(const RECT&) override { return 0; }
    int EndMaskedDraw(const RECT&) override { return 0; }
};

}  // namespace qz
