#pragma once

#include <cstdint>
#include <span>

#include "QzGraphicsTypes.h"

// The seam between the front end, which keeps handles, settings and rules, and whatever puts pixels on the screen. The
// software renderer is one back end, each Direct3D another. A call costs one indirect jump.
namespace qz {

struct GraphFilterPass;
struct LightParam;

// A graph on its way to the screen.
struct DrawnGraph {
    const GraphRecord& graph;
    const GraphRecord* blendGraph = nullptr;  // null: no blend image
    bool transparent = true;
};

// Pixels of one row, from `left` to `right`, both included.
struct PixelRun {
    int y, left, right;
};

// Each function returns 0, or -1 on failure, unless it says otherwise. What a back end has no use for it leaves to
// these bodies. Settings stand in `drawState`; positions are pixels of the draw target.
class GraphicsBackEnd {
public:
    virtual ~GraphicsBackEnd() = default;

    // Life. Start fills in `graphicsSystem.device`; when it fails it leaves nothing behind, and the next one is tried.
    virtual GraphicsApi Api() const = 0;
    virtual int Start() { return 0; }
    virtual int CompleteStartup() { return 0; }  // when all of the front end runs
    virtual int End() { return 0; }
    virtual int ResetDeviceState() { return 0; }
    virtual int ReleaseDeviceObjects() { return 0; }  // before the device or the display mode is given up
    virtual int ReleaseIdleDeviceObjects() { return 0; }
    virtual int RestoreDevice() { return 0; }
    virtual int CheckDeviceLost() { return 0; }  // restores it when it is
    virtual bool IsDeviceCreated() const { return false; }
    virtual int QueryShaderModel() const { return 0; }  // times 100

    // The screen.
    virtual int ScreenFlip() { return 0; }
    virtual int PrepareFrontScreenPresent() { return 0; }
    virtual int ClearDrawTarget(const RECT*) { return 0; }  // null: all of it
    virtual int ReadPixel(int, int) { return -1; }
    // A view of a rectangle of a target, until it is unlocked.
    virtual int LockDrawTarget(const RenderTarget&, const RECT&, BaseImage&) { return -1; }
    virtual int UnlockDrawTarget() { return 0; }

    // The images of graphs.
    virtual int CreateGraphImage(GraphSource&) { return 0; }
    virtual int ReleaseGraphImage(GraphSource&) { return 0; }
    virtual bool NeedsExpansion(const GraphSource&, BlockFormat block) const { return block != BlockFormat::None; }
    // Copies a rectangle of a picture to (x, y) of the image.
    virtual int UploadImage(GraphSource&, int /*x*/, int /*y*/, const BaseImage&, const BaseImage* /*alphaImage*/,
                            const RECT&, bool /*colorKeyTransparency*/) {
        return 0;
    }
    virtual bool FillGraph(const GraphRecord&, const ColorRGBA&) { return false; }  // false: not with this format
    virtual int CopyGraphArea(const RenderTarget& /*source*/, const RECT&, int /*x*/, int /*y*/,
                              const GraphRecord& /*destination*/) {
        return 0;
    }
    virtual bool FilterGraph(const GraphFilterPass&) { return false; }  // false: the processor has to do it

    // Graphs. The forms with whole numbers, and quadrangles of `wholePixels`, meet the pixels exactly. For a single
    // draw `drawState.area` may be narrower than at the last call of SetDrawArea, so draws are cut before they join a
    // batch.
    virtual int DrawGraph(int /*x*/, int /*y*/, const DrawnGraph&) { return 0; }
    virtual int DrawGraph(PointF, const DrawnGraph&) { return 0; }
    virtual int DrawGraphStretched(const RECT&, const DrawnGraph&) { return 0; }
    virtual int DrawGraphStretched(const RectF&, const DrawnGraph&) { return 0; }
    virtual int DrawGraphRotated(PointF /*center*/, double /*scale*/, double /*angle*/, const DrawnGraph&,
                                 bool /*mirrorX*/, bool /*mirrorY*/, bool /*alignToPixels*/) {
        return 0;
    }
    virtual int DrawGraphQuad(const QuadF&, const DrawnGraph&, bool /*wholePixels*/) { return 0; }
    // Like tiles over the draw area; `meeting` is where four of them meet. False: it takes them one by one.
    virtual bool DrawTurnedTiles(PointF /*meeting*/, double /*scale*/, double /*angle*/, const DrawnGraph&) {
        return false;
    }
    virtual int DrawGraphQuadBatch(std::span<const GraphQuad>, const DrawnGraph&) { return 0; }
    virtual int DrawTriangleStrip(std::span<const ScreenVertex>, const GraphRecord* /*or null*/) { return 0; }

    // Shapes.
    virtual int FillBox(const RECT&, uint32_t /*color*/) { return 0; }
    virtual int DrawRectangleOutline(const RECT&, uint32_t /*color*/) { return 0; }
    virtual int DrawLine(POINT, POINT, uint32_t /*color*/) { return 0; }
    virtual int DrawTriangle(POINT, POINT, POINT, uint32_t /*color*/, bool /*fill*/) { return 0; }
    virtual int DrawQuadrangle(const QuadF&, uint32_t /*color*/, bool /*fill*/) { return 0; }
    virtual int DrawCircle(POINT, int /*radius*/, uint32_t /*color*/, bool /*fill*/) { return 0; }
    virtual int DrawEllipse(POINT, int /*radiusX*/, int /*radiusY*/, uint32_t /*color*/, bool /*fill*/) { return 0; }
    virtual int DrawPixelRuns(std::span<const PixelRun>, uint32_t /*color*/) { return 0; }

    // Settings. The front end has stored the new ones when it calls.
    virtual int FlushDrawBatch() { return 0; }  // before a setting changes
    virtual int SetBlendMode() { return 0; }    // mode, parameter, bright colour, alpha test
    virtual int SetBlendGraph(const GraphRecord* /*or null*/) { return 0; }
    virtual int SetAddColor() { return 0; }
    virtual int SetSamplingFilter() { return 0; }
    virtual int SetTextureAddressMode(int /*stage*/) { return 0; }
    virtual int SetDrawArea() { return 0; }  // never an empty one
    virtual int SetDrawTarget(const RenderTarget& /*old*/) { return 0; }
    virtual int AfterDrawTargetChange() { return 0; }
    virtual int SetRenderTargetSlot(int /*slot*/) { return -1; }
    virtual int SetMatrices() { return 0; }  // those of the camera
    virtual int SetLightingEnable(bool) { return 0; }
    virtual int SetLight(int /*index*/, const LightParam&) { return 0; }
    virtual int EnableLight(int /*index*/, bool) { return 0; }
    virtual int CreateShader(ShaderRecord&) { return -1; }  // from its code
    virtual int ReleaseShader(ShaderRecord&) { return 0; }

    // The mask screen.
    virtual int ResizeMaskSurfaces(int /*width*/, int /*height*/) { return 0; }  // makes them, or keeps what they hold
    virtual int ReleaseMaskSurfaces() { return 0; }
    virtual int UpdateMaskImage(const RECT&) { return 0; }  // the mask bytes there have changed
    virtual int UpdateMaskTarget() { return 0; }            // masked drawing was switched on or off
    virtual int BeginMaskedDraw(const RECT&) { return 0; }
    virtual int EndMaskedDraw(const RECT&) { return 0; }
};

// The back end in use. While the graphics don't run it is the software renderer.
extern GraphicsBackEnd* backEnd;

// Those for graphics devices, in the order in which the start tries them.
std::span<GraphicsBackEnd* const> GetDeviceBackEnds();

}  // namespace qz
