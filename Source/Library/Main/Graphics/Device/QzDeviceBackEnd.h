#pragma once

#include <memory>
#include <optional>
#include <span>
#include <type_traits>

#include "QzDrawSetup.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsLight.h"
#include "QzGraphicsScreen.h"

// What the back ends for graphics devices share: the vertices of graphs and shapes, the batch, the choice of blending,
// uploads, masked drawing, and the order of a restore. A back end derives from it and supplies what touches its API.
namespace qz {

// One picture of a texture, or the screen.
struct Surface {
    DeviceTexture* texture = nullptr;  // null: what the back end draws the screen on
    int face = 0, mipLevel = 0;
    bool operator==(const Surface&) const = default;
};
// The surface of a graph's first texture or of a shadow map; the screen for everything else.
Surface FindSurface(const RenderTarget& target);
// Whether the draw target is a graph that has no texture, because none could be made for a new device. What is meant
// for it mustn't land on the screen.
bool IsDrawTargetLost();

// Pixels on their way into one picture of a texture. They have the texture's format.
struct TextureWrite {
    int face = 0, mipLevel = 0;
    RECT area;                        // in texels of that level; of blocks always the whole level
    const uint8_t* pixels = nullptr;  // the first of the area
    int pitch = 0;                    // bytes from row to row, of texels or of blocks
    int rows = 0, rowBytes = 0;       // how much there is to copy
};

// The mask screen on the device. The textures may be larger than it is.
struct MaskSurfaces {
    std::unique_ptr<DeviceTexture> image;   // its bytes
    std::unique_ptr<DeviceTexture> screen;  // a render target, which takes the masked draws
};

// The copy that ends a masked draw. `area` is the same rectangle in all three surfaces.
struct MaskedCopy {
    const DeviceTexture& drawn;
    const DeviceTexture& mask;
    std::optional<MaskChannel> channel;  // of a graph's texture; nothing: `mask` is the mask's image
    bool reversed;                       // pixels are taken where the mask isn't 0
    RECT area;
    Surface destination;
};

// One quad of a filter. It replaces the destination's pixels, alpha included, whatever the draw state says.
using FilterRow = std::array<float, 4>;
struct FilterDraw {
    const ShaderRecord& shader;
    std::span<const FilterRow> constants;          // from the first row or register on
    std::array<const DeviceTexture*, 3> textures;  // the first is the source; the others may be null
    bool readsDepth;                               // the depth buffer of the second, in place of its colours
    bool linear;
    RECT from;  // texels of the source
    Surface destination;
    RECT to;
};

// Each function that returns an int returns 0, or -1 on failure. Those that a back end supplies are called only while
// it has a device, and with an empty batch.
class DeviceBackEnd : public GraphicsBackEnd {
public:
    // For the state cache of a back end, and for draws that bypass the batch.

    // Draws what waits in the batch, and then the pending model.
    int FlushDrawBatch() final;

    // The rule of every setter: an unchanged value does nothing; else the batch is drawn and the value stored. True
    // when the caller must send it to the device.
    template <class Value>
    bool ChangeState(Value& cached, const std::type_identity_t<Value>& value) {
        if (cached == value && !reapplying) return false;
        FlushDrawBatch();
        cached = value;
        MarkStateChanged();
        return true;
    }
    // The device may no longer be as the last draw needed it: the next one calls ApplyDrawSetup.
    void MarkStateChanged() { stateChanged_ = true; }

    // Brings the device in line with the draw state, if anything has changed. A 3D draw calls FlushPendingMatrices
    // first.
    int PrepareDraw(PrepareDrawFlags flags, const DeviceTexture* texture = nullptr,
                    const DeviceTexture* blendTexture = nullptr) {
        DrawPendingModel();
        const bool prepared = !(drawState.changed || stateChanged_) && flags == preparedFlags_ &&
                              texture == setup_.settings.texture && blendTexture == setup_.settings.blendTexture;
        return prepared ? 0 : PrepareChangedDraw(flags, texture, blendTexture);
    }
    const DrawSetup& Setup() const { return setup_; }  // of the last preparation

    // The bright colour and the strength of the blend mode, as vertices carry them.
    uint32_t DrawColor() const { return drawColor_; }

    // The texture is about to be destroyed: draws the batch if that uses it.
    void ForgetTexture(const DeviceTexture& texture);

    // Binds slot 0, its depth buffer and the viewport again, after something else was drawn on.
    int RebindDrawTarget();
    Surface BoundSurface() const;                   // the mask screen's while that is active, else the draw target's
    const RECT& Viewport() const { return area_; }  // the draw area as it was last set

    // A grid of vertices, row by row, drawn at once as strips. -1 for a side below 2 and for over 499 columns.
    int DrawVertexGrid(std::span<const GraphVertex> vertices, int columns, int rows);

    // Gives the device up, makes a new one, and brings back all that lived on the old one. `change` is a new screen
    // mode for it. Without one, Direct3D 9 also restarts the input system.
    int RestoreOrChangeDevice(const std::optional<DisplayMode>& change);

    // The front end's calls.

    int RestoreDevice() override { return RestoreOrChangeDevice(std::nullopt); }
    int ReleaseDeviceObjects() final;  // the mask screen, the objects of all handles, and then ReleaseDevice
    int ResetDeviceState() final;

    int SetDrawTarget(const RenderTarget& old) final;
    int SetRenderTargetSlot(int slot) final;
    int ReadPixel(int x, int y) final;
    int LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) final;
    int UnlockDrawTarget() final;

    int CreateGraphImage(GraphSource& source) final;
    bool NeedsExpansion(const GraphSource& destination, BlockFormat block) const final;
    int UploadImage(GraphSource& destination, int x, int y, const BaseImage& image, const BaseImage* alphaImage,
                    const RECT& area, bool colorKeyTransparency) final;
    int CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y, const GraphRecord& destination) final;
    std::optional<int> FilterGraph(const GraphFilterPass& pass) final;
    std::optional<int> BlendGraphs(const GraphBlendPass& pass) final;

    int DrawGraph(int x, int y, const DrawnGraph& graph) final;
    int DrawGraph(PointF position, const DrawnGraph& graph) final;
    int DrawGraphStretched(const RECT& area, const DrawnGraph& graph) final;
    int DrawGraphStretched(const RectF& area, const DrawnGraph& graph) final;
    int DrawGraphRotated(PointF center, double scale, double angle, const DrawnGraph& graph, bool mirrorX, bool mirrorY,
                         bool alignToPixels) final;
    int DrawGraphQuad(const QuadF& corners, const DrawnGraph& graph, bool wholePixels) final;
    bool DrawTurnedTiles(PointF, double, double, const DrawnGraph&) final { return false; }
    int DrawGraphQuadBatch(std::span<const GraphQuad> quads, const DrawnGraph& graph) final;
    int DrawVertexList(const VertexList& list) final;

    int FillBox(const RECT& area, uint32_t color) final;
    int DrawRectangleOutline(const RECT& area, uint32_t color) final;
    int DrawLine(POINT from, POINT to, uint32_t color) final;
    int DrawTriangle(POINT a, POINT b, POINT c, uint32_t color, bool fill) final;
    int DrawQuadrangle(const QuadF& corners, uint32_t color, bool fill) final;
    int DrawCircle(POINT center, int radius, uint32_t color, bool fill) final;
    int DrawEllipse(POINT center, int radiusX, int radiusY, uint32_t color, bool fill) final;
    int DrawPixelRuns(std::span<const PixelRun> runs, uint32_t color) final;

    int ResizeMaskSurfaces(int width, int height) final;
    int ReleaseMaskSurfaces() final;
    int UpdateMaskTarget() final;
    int BeginMaskedDraw(const RECT& area) final;
    int EndMaskedDraw(const RECT& area) final;
    int UpdateMaskImage(const RECT& area) final;

    int SetBlendMode() final;
    int SetDrawArea() final;
    int RefreshProjection() final;

    // What a back end supplies, beside the rest of GraphicsBackEnd.

    // Releases all that Start has made. The objects of handles and masks are gone by then. Also without a device.
    virtual void ReleaseDevice() = 0;
    virtual int ApplyDefaultState() = 0;   // the cache gets its defaults, and the device the cache
    virtual int ReapplyDeviceState() = 0;  // a new device gets the whole cache

    // Sends what differs from the cache, with the pixel shader or the stages for it. Called only when the setup has
    // changed or after MarkStateChanged; in the second case vertices may wait, so it uses setters that flush.
    virtual int ApplyDrawSetup(const DrawSetup& setup) = 0;
    virtual int SetMaterial(const Material& material) = 0;
    // The viewport, and the matrix that takes pixels of the target into it. The area is never empty.
    virtual int ApplyDrawArea(const RECT& area, const Matrix& areaMatrix) = 0;
    virtual int ApplyProjection(const Matrix& projection) = 0;  // already multiplied by the area's matrix

    // The memory for the next batch; empty when it can't be had. A batch that is dropped is never drawn: the next call
    // may give the same memory again.
    virtual std::span<uint8_t> OpenBatch(VertexType type) = 0;
    virtual int DrawBatch(VertexType type, PrimitiveType primitive,
                          int count) = 0;  // the first vertices of that memory
    // These draw at once, with the library's vertex shader for the type. All three count in `presentState.drawCalls`.
    virtual int DrawVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count) = 0;
    virtual int DrawIndexedVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                                    std::span<const uint16_t> indices) = 0;

    // One texture of an image, of the part's texture size; a render target is cleared. Null on failure, which it logs.
    virtual std::unique_ptr<DeviceTexture> CreateTexture(const GraphSource& source, const TexturePart& part) = 0;
    // The pixels that the image's textures really have; null when the device has no format for them.
    virtual const ColorFormat* TextureColorFormat(const GraphSource& source) const = 0;
    virtual int WriteTexture(DeviceTexture& texture, const TextureWrite& write) = 0;  // a render target's too
    // Makes the object of a vertex or index buffer, without contents. It logs a failure.
    virtual int CreateBuffer(DeviceBufferRecord& buffer) = 0;

    // Null clears the slot. Slot 0 is followed by RestoreDrawTargetDepthBuffer and ApplyDrawArea. No texture may stay
    // bound for sampling.
    virtual int BindRenderTarget(int slot, const Surface* surface) = 0;
    virtual int ResolveSurface(const Surface& surface) = 0;  // of a texture; nothing to do when it has one sample
    // A view of a rectangle of any surface, until EndSurfaceRead. That of the screen has no alpha.
    virtual int ReadSurface(const Surface& surface, const RECT& area, BaseImage& view) = 0;
    virtual void EndSurfaceRead() = 0;
    // From any surface to (x, y) of a render target in another texture, as it is; from the screen with alpha 255. It
    // leaves the state as it was.
    virtual int CopySurface(const Surface& source, const RECT& area, const Surface& destination, int x, int y) = 0;

    // The image needs no contents. Nothing on failure, which it logs.
    virtual std::optional<MaskSurfaces> CreateMaskSurfaces(int width, int height) = 0;
    virtual int WriteMaskImage(DeviceTexture& image, const RECT& area) = 0;  // from the bytes of `maskScreen`
    virtual int CopyThroughMask(const MaskedCopy& copy) = 0;                 // RebindDrawTarget follows

    // The code of a filter's shader, by its file name or its slot; empty when the packs lack it.
    virtual std::span<const uint8_t> FindFilterShader(const char* name) = 0;
    virtual std::span<const uint8_t> FindChannelMixShader(size_t slot) = 0;
    virtual int DrawFilterPass(const FilterDraw& draw) = 0;  // it leaves the state as it was

    // While it is on, setters send also what hasn't changed.
    bool reapplying = false;

    // What a back end finds out about its device. It sets them in Start.
    struct Traits {
        bool redFirst = false;            // in the colours of vertices
        bool alwaysModulates = true;      // see DrawInputs
        float pixelCenterOffset = -0.5f;  // Direct3D 9: where the rows of a filled oval begin
    } traits;

private:
    friend class GraphPainter;
    friend class DeviceShapePainter;

    struct Batch {
        uint8_t* next = nullptr;
        int count = 0, capacity = 0;  // the capacity is 0 while no memory is open
        VertexType type{};
        PrimitiveType primitive{};
    };

    // Room for vertices of the prepared type; null when there is no memory.
    template <class Vertex>
    Vertex* Reserve(PrimitiveType primitive, int count) {
        const bool fits = batch_.primitive == primitive && batch_.count + count < batch_.capacity;
        if (!fits && !StartBatch(primitive)) return nullptr;
        Vertex* vertices = reinterpret_cast<Vertex*>(batch_.next);
        batch_.next += count * sizeof(Vertex);
        batch_.count += count;
        return vertices;
    }
    bool StartBatch(PrimitiveType primitive);
    int PrepareChangedDraw(PrepareDrawFlags flags, const DeviceTexture* texture, const DeviceTexture* blendTexture);
    void ForgetSetup();
    int SendDrawArea();
    int BindTargetSlot(int slot);
    void PrepareToRead(const Surface& surface);
    void ReleaseHandleObjects();
    void RecreateHandleObjects();

    Batch batch_;
    DrawSetup setup_;
    PrepareDrawFlags preparedFlags_ = 0;
    bool stateChanged_ = true;
    uint32_t drawColor_ = 0xFFFFFFFF;

    RECT area_;
    Matrix areaMatrix_ = identityMatrix;
    std::array<RenderTarget, renderTargetSlots> boundTargets_;
    const DeviceTexture* boundTexture_ = nullptr;  // in slot 0
    bool targetHasAlpha_ = false;
    std::optional<MaskSurfaces> masks_;

    bool reading_ = false;  // a view from ReadSurface is in use
    BaseImage joinedView_;  // of a lock that reaches over several textures
};

}  // namespace qz
