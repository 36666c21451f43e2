#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "QzGraphicsTypes.h"
#include "QzMath.h"

// The seam between the front end, which keeps handles, settings and rules, and whatever puts pixels on the screen. The
// software renderer is one back end, each Direct3D another. A call costs one indirect jump.
namespace qz {

struct DeviceBufferRecord;
struct GraphBlendPass;
struct GraphFilterPass;
struct LightParam;
struct ShadowMapRecord;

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

// Vertices that the caller has made.
struct VertexList {
    std::span<const ScreenVertex> vertices;
    PrimitiveType type = PrimitiveType::TriangleList;
    const GraphRecord* graph = nullptr;  // null: no texture
    size_t tile = 0;                     // of the graph
    bool transparent = false;
    bool settings3D = false;  // depth and fog as for 3D
};

// Each function returns 0, or -1 on failure, unless it says otherwise. Settings stand in `drawState`; positions are
// pixels of the draw target. Every back end implements every function, if only to refuse. Only the notices at the end
// are optional.
class GraphicsBackEnd {
public:
    virtual ~GraphicsBackEnd() = default;

    // Start and end. When Start fails it leaves nothing behind, and the next back end is tried.
    virtual GraphicsApi Api() const = 0;
    virtual int Start() = 0;
    virtual int End() = 0;
    virtual int RestoreDevice() = 0;
    virtual bool IsDeviceCreated() const = 0;
    virtual DeviceAbilities Abilities() const = 0;  // asked once it has started
    virtual int QueryShaderModel() const = 0;       // times 100

    // Draw targets.
    virtual int ScreenFlip() = 0;
    virtual int SetDrawTarget(const RenderTarget& old) = 0;
    virtual int SetRenderTargetSlot(int slot) = 0;
    virtual int ClearDrawTarget(const RECT* area) = 0;  // null: all of it
    virtual int ReadPixel(int x, int y) = 0;
    // A view of a rectangle of a target, until it is unlocked.
    virtual int LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) = 0;

    // The images of graphs.
    virtual int CreateGraphImage(GraphSource& source) = 0;
    virtual bool NeedsExpansion(const GraphSource& destination, BlockFormat block) const = 0;  // before an upload
    // Copies a rectangle of a picture to (x, y) of the image.
    virtual int UploadImage(GraphSource& destination, int x, int y, const BaseImage& image, const BaseImage* alphaImage,
                            const RECT& area, bool colorKeyTransparency) = 0;
    virtual int CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y,
                              const GraphRecord& destination) = 0;
    // A result of false or nothing leaves the work to the front end, which does it on the processor.
    virtual bool FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) = 0;
    virtual std::optional<int> FilterGraph(const GraphFilterPass& pass) = 0;
    virtual std::optional<int> BlendGraphs(const GraphBlendPass& pass) = 0;

    // Graphs. The forms with whole numbers, and quadrangles of `wholePixels`, meet the pixels exactly. For a single
    // draw `drawState.area` may be narrower than at the last call of SetDrawArea, so draws are cut before they join a
    // batch.
    virtual int DrawGraph(int x, int y, const DrawnGraph& graph) = 0;
    virtual int DrawGraph(PointF position, const DrawnGraph& graph) = 0;
    virtual int DrawGraphStretched(const RECT& area, const DrawnGraph& graph) = 0;
    virtual int DrawGraphStretched(const RectF& area, const DrawnGraph& graph) = 0;
    virtual int DrawGraphRotated(PointF center, double scale, double angle, const DrawnGraph& graph, bool mirrorX,
                                 bool mirrorY, bool alignToPixels) = 0;
    virtual int DrawGraphQuad(const QuadF& corners, const DrawnGraph& graph, bool wholePixels) = 0;
    // Tiles the draw area with the graph; `meeting` is where four tiles meet. False: the front end must draw them one
    // by one.
    virtual bool DrawTurnedTiles(PointF meeting, double scale, double angle, const DrawnGraph& graph) = 0;
    virtual int DrawGraphQuadBatch(std::span<const GraphQuad> quads, const DrawnGraph& graph) = 0;
    virtual int DrawVertexList(const VertexList& list) = 0;

    // Shapes.
    virtual int FillBox(const RECT& area, uint32_t color) = 0;
    // A colour for each column of the area. False: the front end must fill them one by one.
    virtual bool FillColumns(const RECT& /*area*/, std::span<const uint32_t> /*colors*/) { return false; }
    virtual int DrawRectangleOutline(const RECT& area, uint32_t color) = 0;
    virtual int DrawLine(POINT from, POINT to, uint32_t color) = 0;
    virtual int DrawTriangle(POINT a, POINT b, POINT c, uint32_t color, bool fill) = 0;
    virtual int DrawQuadrangle(const QuadF& corners, uint32_t color, bool fill) = 0;
    virtual int DrawCircle(POINT center, int radius, uint32_t color, bool fill) = 0;
    virtual int DrawEllipse(POINT center, int radiusX, int radiusY, uint32_t color, bool fill) = 0;
    virtual int DrawPixelRuns(std::span<const PixelRun> runs, uint32_t color) = 0;

    // What lives on a device beside the images.
    virtual int CreateShader(ShaderRecord& shader) = 0;                              // from its code
    virtual int UploadBuffer(DeviceBufferRecord& buffer, int start, int count) = 0;  // those of its elements
    virtual int CreateShadowMap(ShadowMapRecord& shadowMap) = 0;  // its object, a texture with a depth buffer
    virtual int SetLight(int index, const LightParam& light) = 0;
    virtual int EnableLight(int index, bool enable) = 0;

    // The mask screen.
    virtual int ResizeMaskSurfaces(int width, int height) = 0;  // makes them, or keeps what they hold
    virtual int ReleaseMaskSurfaces() = 0;
    virtual int UpdateMaskTarget() = 0;  // masked drawing was switched on or off
    virtual int BeginMaskedDraw(const RECT& area) = 0;
    virtual int EndMaskedDraw(const RECT& area) = 0;

    // Notices of what happens in the front end.
    virtual int CompleteStartup() { return 0; }           // all of the front end runs
    virtual int ResetDeviceState() { return 0; }          // the draw settings are about to get their defaults
    virtual int ReleaseDeviceObjects() { return 0; }      // the device or the display mode is about to be given up
    virtual int ReleaseIdleDeviceObjects() { return 0; }  // messages are pumped: a time to tidy up
    virtual int CheckDeviceLost() { return 0; }           // a device that is lost may be restored now
    virtual int ReleasePooledSurfaces() { return 0; }     // all graphs were deleted
    // Exclusive full screen is entered or left. False: the device can't follow, and is given up and restored.
    virtual bool SetFullScreenState(bool /*on*/) { return false; }
    virtual int PrepareFrontScreenPresent() { return 0; }
    virtual void SetDeviceDialogBoxMode(bool /*on*/) {}  // the system draws into the full screen too, or no longer
    virtual int AfterDrawTargetChange() { return 0; }
    virtual int UnlockDrawTarget() { return 0; }               // the locked view is no longer used
    virtual int ReleaseGraphImage(GraphSource&) { return 0; }  // the image is about to be destroyed, with its textures
    virtual int ReleaseShader(ShaderRecord&) { return 0; }     // the shader is about to be destroyed, with its object
    virtual int UpdateMaskImage(const RECT&) { return 0; }     // the mask bytes there have changed
    virtual int FlushDrawBatch() { return 0; }                 // a setting is about to change

    // Notices of settings that have changed. The front end has stored the new ones when it calls.
    virtual int SetBlendMode() { return 0; }  // mode, parameter, bright colour, alpha test
    virtual int SetBlendGraph(const GraphRecord* /*or null*/) { return 0; }
    virtual int SetAddColor() { return 0; }
    virtual int SetSamplingFilter() { return 0; }
    virtual int SetTextureAddressMode(int /*stage*/) { return 0; }
    virtual int SetDrawArea() { return 0; }                   // never an empty one
    virtual int RestoreDrawTargetDepthBuffer() { return 0; }  // the draw target or the depth graph is another one
    virtual int SetMaxAnisotropy() { return 0; }
    virtual int SetFog() { return 0; }            // its mode, colour or range
    virtual int SetFogEnable(bool) { return 0; }  // for whoever draws without PrepareDraw
    virtual int SetWorldMatrix(const Matrix&) { return 0; }
    virtual int SetViewMatrix(const Matrix&) { return 0; }
    virtual int RefreshProjection() { return 0; }  // see GetProjectionInForce
    virtual int SetTextureMatrix(bool /*used*/, const Matrix&, int /*stage; -1: all*/) { return 0; }
    virtual int RefreshShadowMaps() { return 0; }  // the slots, a map in them, or the lights
    virtual int AfterShadowMapDraw() { return 0; }
    virtual int SetLightingEnable(bool) { return 0; }
};

// The back end in use. While the graphics don't run it is the software renderer.
extern GraphicsBackEnd* backEnd;  // written by QzGraphicsStart.cpp

// The back ends for graphics devices, in the order in which the start tries them.
std::span<GraphicsBackEnd* const> GetDeviceBackEnds();

}  // namespace qz
