/*
 * Empties the device objects out of the handle records and fills the same records again once a new
 * device runs. RestoreOrChangeDevice begins with ReleaseDeviceObjects, then starts the device,
 * recreates the objects and sends the stored drawing state. The order counts: targets can be bound
 * only after their textures exist, and the draw area follows the binding because binding resets
 * it.
 */
#include <unordered_set>

#include "QzASyncLoad.h"
#include "QzDeviceBackEnd.h"
#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzGraphicsCamera.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsLight.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"

// Giving a device up and going on with a new one. The handles stay; only their objects are new.
namespace qz {

namespace {

// Each image once, however many graphs show it.
template <class Visit>
void ForEachImage(Visit visit) {
    std::unordered_set<const GraphSource*> seen;
    ForEachHandle<GraphRecord>([&](GraphRecord& graph) {
        if (graph.source && seen.insert(graph.source.get()).second) visit(*graph.source);
    });
}

// The fold makes one pass over the handles for each record type, in the order listed.
template <class... Records>
void ReleaseObjectsOf() {
    (ForEachHandle<Records>([](Records& record) { record.object.reset(); }), ...);
}

}  // namespace

void DeviceBackEnd::ReleaseHandleObjects() {
    ForEachImage([](GraphSource& source) {
        for (TexturePart& part : source.parts) part.texture.reset();
    });
    ReleaseObjectsOf<ShadowMapRecord, VertexBufferRecord, IndexBufferRecord, ShaderRecord>();
}

// What can't be made again is left without an object, and its draws fail.
void DeviceBackEnd::RecreateHandleObjects() {
    // CreateGraphImage stops at the first part it can't make, but the result is ignored here, so
    // the next image is still tried.
    ForEachImage([&](GraphSource& source) { CreateGraphImage(source); });
    ForEachHandle<ShadowMapRecord>([&](ShadowMapRecord& map) {
        if (map.width > 0) CreateShadowMap(map);
    });
    // The elements come from the record itself, and are uploaded in full only when the new buffer
    // exists.
    const auto refill = [&](DeviceBufferRecord& buffer) {
        if (CreateBuffer(buffer) == 0) UploadBuffer(buffer, 0, buffer.elementCount);
    };
    ForEachHandle<VertexBufferRecord>(refill);
    ForEachHandle<IndexBufferRecord>(refill);
    ForEachHandle<ShaderRecord>([&](ShaderRecord& shader) { CreateShader(shader); });
}

int DeviceBackEnd::ReleaseDeviceObjects() {
    WaitForAllAsyncLoads();  // without a device they would fail
    // Waiting draws have to go out while the device and the textures they use still exist.
    FlushDrawBatch();
    ReleaseAllModelVertexBuffers();
    UnlockDrawTargetPixels();
    ReleaseMaskScreenBuffers();
    ReleaseHandleObjects();
    ForgetSetup();
    ReleaseDevice();
    return 0;
}

int DeviceBackEnd::RestoreOrChangeDevice(const std::optional<DisplayMode>& change) {
    ReleaseDeviceObjects();
    if (change) {
        StoreScreenMode(*change);
        // Any depth other than 32 selects 16-bit colour.
        MemImgSetDefaultColorType(change->colorBits == 32 ? MemImgColorType::RGB32 : MemImgColorType::RGB16);
    } else if (Api() == GraphicsApi::Direct3D9) {
        StopInputSystem();
        StartInputSystem();
    }
    UseRequestedFullScreenFit();
    // On failure the handles stay valid but have no objects.
    if (Start() != 0) return -1;
    RefreshDeviceAbilities();
    RecreateHandleObjects();

    ReapplyDeviceState();
    // BindTargetSlot resolves what a slot held before, and those bindings belonged to the old
    // device, so they are forgotten first.
    boundTargets_ = {};
    for (int slot = 0; slot < graphicsSystem.device.renderTargets; ++slot) {
        // Slot 0 is bound even without a graph, as it then stands for the screen.
        if (slot == 0 || drawState.targets[slot].graph >= 0) BindTargetSlot(slot);
    }
    if (change) ReapplyDrawAreaAndCamera();
    // Binding slot 0 has set area_ to the whole target, so the stored area must be sent again.
    if (!drawState.areaEmpty) SetDrawArea();
    RestoreMaskScreen();
    SetBlendMode();
    SetAddColor();
    SetFog();
    ResendMatrices();
    RefreshLightsToDevice(true);

    DeleteLibraryOwnedGraphs();
    ForEachHandle<GraphRecord>([](const GraphRecord& graph) {
        if (graph.source && graph.source->movie >= 0) InvalidateMovieFrameSurface(graph.source->movie);
    });
    RunGraphRestoreHandler();
    CreateAllModelVertexBuffers();
    return 0;
}

}  // namespace qz
