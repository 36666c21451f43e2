/*
 * Draws a whole model in three stages: it brings frames and meshes up to date, collects the
 * visible ones into a list sorted by rank, and sends that list to the back end between one setup
 * and one end call. The list lives in a single queue that all models share, so it has to be drawn
 * before another model is queued. A model may also wait in PendingModelSlot until
 * FlushPendingModelDraw takes it out and passes it to DrawModel.
 */
#include "QzModelDraw.h"

#include <algorithm>
#include <utility>

#include "QzDeviceBackEnd.h"
#include "QzGraph.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzMemory.h"
#include "QzModel.h"
#include "QzModelAppearance.h"
#include "QzModelBackEnd.h"
#include "QzModelShapes.h"
#include "QzShadowMap.h"

namespace qz {

Model* PendingModelSlot = nullptr;

namespace {

// The order in which meshes are drawn when they aren't sorted by their material.
enum Rank : int { opaque, semiTransparent, semiTransparentLast };

// Holds the sorted list from one draw to the next and grows only when a model has more meshes than
// fit. Growing drops the old entries without copying them, which is fine because each list is
// built from the start. After a failed allocation the capacity is 0, so the next call tries again.
struct DrawQueue {
    LibBuffer<QueuedMesh> entries;
    size_t capacity = 0;

    bool Reserve(size_t count) {
        if (count <= capacity) return true;
        entries = AllocLibBuffer<QueuedMesh>(count);
        capacity = entries ? count : 0;
        return capacity > 0;
    }
} queue;

// A frame with replicas is never culled here, because its copies are placed by the instance
// matrices and not by `frame.world`, which this test uses.
bool IsCulled(const ModelFrame& frame) {
    const ModelBaseFrame& base = *frame.base;
    if (frame.model->base->replicates || IsDrawingShadowMap() || base.neverCulled) return false;
    std::array<Vector, 8> corners;
    for (int i = 0; i < 8; ++i) {
        // Each bit of `i` picks one axis: 5 is binary 101 and gives the maximum x, the minimum y
        // and the maximum z.
        const Vector corner{(i & 1 ? base.maximum : base.minimum).x, (i & 2 ? base.maximum : base.minimum).y,
                            (i & 4 ? base.maximum : base.minimum).z};
        corners[i] = modelSettings.doublePrecision ? frame.world.precise.TransformPoint(corner)
                                                   : frame.world.single.TransformPoint(corner);
    }
    return ComputeBoxFrustumCodes(corners);
}

// Nothing when the draw mode leaves the mesh out. Meshes that are sorted by material all count as opaque.
std::optional<int> FindRank(const ModelBase& base, ModelMesh& mesh) {
    const bool isOpaque = base.sortsByMaterial || !IsModelMeshSemiTransparent(mesh);
    if (modelSettings.drawMode == (isOpaque ? ModelDrawMode::SemiTransparentOnly : ModelDrawMode::OpaqueOnly)) {
        return std::nullopt;
    }
    // The rank is the material's index in the base, so meshes of the third material get 2 and
    // meshes of one material end up side by side.
    if (base.sortsByMaterial) return static_cast<int>(mesh.material->base - base.materials.data());
    return isOpaque ? opaque : mesh.base->drawnLast ? semiTransparentLast : semiTransparent;
}

void UpdateMovieTextures(const Model& model) {
    for (const ModelTexture& texture : model.textures) {
        const GraphRecord* graph = LookupGraph(texture.user.graph);
        if (graph && graph->source && graph->source->movie != -1) UpdateMovieFrame(graph->source->movie);
    }
}

void DrawMeshes(ModelBackEnd& device, const Model& model, std::span<const QueuedMesh> meshes) {
    // Kept for the end, since DrawModelMesh replaces the add colour with that of each material.
    const auto [red, green, blue] = drawState.addColor;
    BeginPendingMaskedDraw();  // first, because its copy changes the device's state
    RefreshLightsToDevice();
    FlushFogEnable();
    FlushPendingMatrices();
    device.SetupModelDeviceState(model);

    for (const QueuedMesh& queued : meshes) DrawModelMesh(*queued.mesh);

    device.EndModelDraw();
    SetAddColor(red, green, blue);
    // The next ordinary draw sets the device anew.
    ApplyWorldMatrixOnce(MatrixDoubleToFloat(GetCameraState().world));
    SetTextureMatrix(false, identityMatrix, -1);
    static_cast<DeviceBackEnd*>(backEnd)->MarkStateChanged();
}

}  // namespace

// Sorts by insertion while it walks the frames. The room reserved is one entry for each mesh of
// the model, so the frames together must not list more than `model.meshes` holds.
std::optional<std::span<const QueuedMesh>> QueueModelMeshes(Model& model) {
    if (!queue.Reserve(model.meshes.size())) return std::nullopt;
    QueuedMesh *const first = queue.entries.get(), *last = first;
    for (ModelFrame& frame : model.frames) {
        if (frame.meshes.empty()) continue;
        // This must come before the two tests, which read the state of the frame. The same holds
        // for each mesh below.
        RefreshModelDerivedState(frame);
        if (!frame.derived.visible || IsCulled(frame)) continue;
        for (ModelMesh& mesh : frame.meshes) {
            RefreshModelDerivedState(mesh);
            const std::optional<int> rank = mesh.derived.visible ? FindRank(*model.base, mesh) : std::nullopt;
            if (!rank) continue;
            // The upper bound lies behind all entries of an equal rank, which keeps their order:
            // with ranks 0, 1, 1 in the queue, a new 0 goes to index 1 and a new 1 to the end.
            QueuedMesh* place = std::ranges::upper_bound(first, last, *rank, {}, &QueuedMesh::rank);
            std::shift_right(place, ++last, 1);
            *place = {*rank, &mesh};
        }
    }
    return std::span(first, last);
}

void FreeModelDrawQueue() { queue = {}; }

// When there is no device, the area is empty or the target is lost, the model still counts as
// drawn: `drawPending` is cleared and the result is 0.
int DrawModel(Model& model) {
    if (!IsModelSystemStarted()) return -1;
    FlushDrawBatchNow();  // and the model that waits, before this one takes the queue
    UpdateMovieTextures(model);
    // These entries lie in the shared queue, so nothing may queue another model before DrawMeshes
    // is through.
    const auto meshes = QueueModelMeshes(model);
    if (!meshes) return -1;
    UpdateModelShapes(model.handle);
    ModelBackEnd* device = GetModelBackEnd();
    if (device && !drawState.areaEmpty && !IsDrawTargetLost()) DrawMeshes(*device, model, *meshes);
    model.drawPending = false;
    return 0;
}

int FlushPendingModelDraw() {
    // The slot is emptied first because DrawModel itself flushes the waiting model, and would
    // otherwise meet this one again.
    Model* model = std::exchange(PendingModelSlot, nullptr);
    return model ? DrawModel(*model) : 0;
}

}  // namespace qz
