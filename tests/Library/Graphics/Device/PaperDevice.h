/*
 * Replaces the back end by one that draws nothing and records what it is given. Creating a
 * PaperDevice points the global back end and graphics state at it, so that ordinary library calls
 * end in its overrides. Draws gather in a private list that TakeDraws hands over and empties, and
 * texture uploads gather in the public list of writes. Calls without an effect worth recording
 * either succeed silently or fail. The destructor puts the earlier back end back and resets the
 * global state, so one object should span the whole check.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <utility>
#include <vector>

#include "QzDeviceBackEnd.h"
#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "QzTextureFormat.h"

// A device that keeps the vertices and texels that it gets, for a look at what both back ends are sent. While it lives
// the graphics run on it, without a window and with a back screen of 640 x 480 as draw target.
namespace qz {

class PaperDevice final : public DeviceBackEnd {
public:
    // The settings are copied at the time of the draw, so later changes of state don't reach an
    // earlier entry.
    struct Draw {
        PrimitiveType primitive;
        DrawSettings settings;
        std::vector<BlendedGraphVertex> vertices;  // of every type
        std::vector<uint16_t> indices;
    };
    // Rows are packed without gaps, so the texel at x, y of the area is texels[y * width + x].
    struct Write {
        int mipLevel;
        RECT area;
        std::vector<uint32_t> texels;  // of a texture with 4 bytes to each
    };

    explicit PaperDevice(GraphicsApi api, DeviceAbilities abilities = {.maximumTextureSize = 256}) : api_(api) {
        backEnd = this;
        // This overrides what the caller asked for, since the placing of pixel centres depends on
        // the API.
        abilities.pixelCentersAligned = api == GraphicsApi::Direct3D11;
        // The assignment replaces the whole structure, so whatever isn't named here returns to its
        // default.
        graphicsSystem = {.running = true, .api = api, .device = abilities};
        screenSettings = {.width = 640, .height = 480, .colorBits = 32};
        traits.alwaysModulates = api == GraphicsApi::Direct3D11;
        SetScreenColorBits(32);
        BuildSineTable();
        RegisterGraphType();
        ResetDeviceState();
        ResetDrawState();
        SelectDrawTarget(backScreen);
    }
    // Only the back end returns to its earlier value, while the system and the screen settings are
    // emptied. Graphs go first, because their textures call the current back end when they are
    // destroyed.
    ~PaperDevice() override {
        UnregisterGraphType();
        ClearDrawState();
        backEnd = previous_;
        graphicsSystem = {};
        screenSettings = {};
    }

    // What was drawn since the last call, with what waits in the batch.
    std::vector<Draw> TakeDraws() {
        // Vertices still waiting in the batch reach DrawBatch only through this, and without it
        // the last draws would be missing.
        FlushDrawBatch();
        return std::exchange(draws_, {});
    }
    // TakeDraws leaves this list alone, so it grows until a test clears it.
    std::vector<Write> writes;
    // Set to false, it makes OpenBatch return an empty span, as a device without memory for the
    // batch would.
    bool hasBatchMemory = true;

    GraphicsApi Api() const override { return api_; }
    bool IsDeviceCreated() const override { return true; }

    std::span<uint8_t> OpenBatch(VertexType) override {
        // The batch is written into this block and read from it again in DrawBatch, so it must
        // stay in place between the two.
        return std::span(memory_).first(hasBatchMemory ? memory_.size() : 0);
    }
    int DrawBatch(VertexType type, PrimitiveType primitive, int count) override {
        return DrawIndexedVertices(type, primitive, memory_.data(), count, {});
    }
    int DrawVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count) override {
        return DrawIndexedVertices(type, primitive, vertices, count, {});
    }
    int DrawIndexedVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                            std::span<const uint16_t> indices) override {
        Draw& draw = draws_.emplace_back(Draw{primitive, Setup().settings, {}, {indices.begin(), indices.end()}});
        for (int i = 0; i < count; ++i) {
            BlendedGraphVertex& vertex = draw.vertices.emplace_back();
            // A shorter vertex fills only the front of the largest type and the rest keeps its
            // defaults. This needs each stride to be no larger than BlendedGraphVertex.
            std::memcpy(&vertex, static_cast<const uint8_t*>(vertices) + i * StrideOf(type), StrideOf(type));
            // A plain graph vertex has its texture coordinates at another offset, so the bytes
            // copied above don't put them into u and v. They are set by name instead.
            if (type != VertexType::Graph) continue;
            vertex.u = static_cast<const GraphVertex*>(vertices)[i].u;
            vertex.v = static_cast<const GraphVertex*>(vertices)[i].v;
        }
        return 0;
    }

    std::unique_ptr<DeviceTexture> CreateTexture(const GraphSource&, const TexturePart&) override {
        // The texture has no storage of its own, as its contents go into the list of writes.
        return std::make_unique<Texture>();
    }
    const ColorFormat* TextureColorFormat(const GraphSource& source) const override {
        return &GetTextureColorFormat(source.textureFormat);
    }
    int WriteTexture(DeviceTexture&, const TextureWrite& write) override {
        // The division assumes 4 bytes to a texel: a row of 64 bytes counts as 16 texels. The
        // source may have a longer pitch, hence the copy row by row.
        const int width = write.rowBytes / 4;
        Write& kept = writes.emplace_back(Write{write.mipLevel, write.area, std::vector<uint32_t>(width * write.rows)});
        for (int y = 0; y < write.rows; ++y)
            std::memcpy(&kept.texels[y * width], write.pixels + y * write.pitch, write.rowBytes);
        return 0;
    }

    // The rest it accepts,
    int Start() override { return 0; }
    int End() override { return 0; }
    void ReleaseDevice() override {}
    DeviceAbilities Abilities() const override { return graphicsSystem.device; }
    int QueryShaderModel() const override { return 0; }
    int ScreenFlip() override { return 0; }
    int ClearDrawTarget(const RECT*) override { return 0; }
    int SetLight(int, const LightParam&) override { return 0; }
    int EnableLight(int, bool) override { return 0; }
    int ApplyDefaultState() override { return 0; }
    int ReapplyDeviceState() override { return 0; }
    int ApplyDrawSetup(const DrawSetup&) override { return 0; }
    int SetMaterial(const Material&) override { return 0; }
    int ApplyDrawArea(const RECT&, const Matrix&) override { return 0; }
    int ApplyProjection(const Matrix&) override { return 0; }
    int BindRenderTarget(int, const Surface*) override { return 0; }
    int ResolveSurface(const Surface&) override { return 0; }
    void EndSurfaceRead() override {}

    // or refuses.
    bool FillGraph(const GraphRecord&, const RECT&, const ColorRGBA&) override { return false; }
    int CreateShader(ShaderRecord&) override { return -1; }
    int CreateBuffer(DeviceBufferRecord&) override { return -1; }
    int UploadBuffer(DeviceBufferRecord&, int, int) override { return -1; }
    int CreateShadowMap(ShadowMapRecord&) override { return -1; }
    int ReadSurface(const Surface&, const RECT&, BaseImage&) override { return -1; }
    int CopySurface(const Surface&, const RECT&, const Surface&, int, int) override { return -1; }
    std::optional<MaskSurfaces> CreateMaskSurfaces(int, int) override { return std::nullopt; }
    int WriteMaskImage(DeviceTexture&, const RECT&) override { return -1; }
    int CopyThroughMask(const MaskedCopy&) override { return -1; }
    std::span<const uint8_t> FindFilterShader(const char*) override { return {}; }
    std::span<const uint8_t> FindChannelMixShader(size_t) override { return {}; }
    int DrawFilterPass(const FilterDraw&) override { return -1; }

private:
    struct Texture : DeviceTexture {
        // The current back end is told, not the one that made the texture, so a texture has to go
        // while a device back end is set.
        ~Texture() override { static_cast<DeviceBackEnd*>(backEnd)->ForgetTexture(*this); }
    };

    const GraphicsApi api_;
    // The initialiser runs before the constructor's body sets backEnd, and so it still sees the
    // earlier one.
    GraphicsBackEnd* const previous_ = backEnd;
    std::vector<uint8_t> memory_ = std::vector<uint8_t>(65536);
    std::vector<Draw> draws_;
};

}  // namespace qz
