/*
 * Manages the lifetime of models and of the bases they share. A base counts its models: releasing
 * it while some remain just marks it, and the last model to go releases it for good. The rest
 * detaches animations and frees polygon data, found by handle, frame and mesh number. In software
 * nothing is registered, so the system counts as not started.
 */
#include "QzModel.h"

#include "QzGraphicsClients.h"
#include "QzModelAppearance.h"
#include "QzModelBuffers.h"
#include "QzModelDraw.h"
#include "QzModelShapes.h"

namespace qz {

ModelSettings modelSettings;

namespace {

constexpr int maximumHandles = 32768;

bool started = false;

// True keeps the record. The mark tells the destructor of the last model to release the base
// again.
bool KeepBaseForItsModels(HandleHeader* record) {
    auto& base = static_cast<ModelBase&>(*record);
    base.released = true;
    return base.modelCount > 0;
}

template <class Record>
Record* FindEntry(std::span<Record> records, int index) {
    return index >= 0 && index < std::ssize(records) ? &records[index] : nullptr;
}

// Calls `use` with the polygons that the numbers name.
template <class Use>
int WithPolygons(int handle, int frameIndex, int meshIndex, Use use) {
    Model* model = LookupModel(handle);
    if (!model) return -1;
    ModelFrame* frame = FindEntry(std::span(model->frames), frameIndex);
    if (meshIndex >= 0) {
        ModelMesh* mesh = FindEntry(frame ? frame->meshes : model->meshes, meshIndex);
        if (!mesh) return -1;
        use(mesh->polygons);
    } else {
        // A frame number past the end fails, while a negative one means the model's own polygons.
        if (frameIndex >= 0 && !frame) return -1;
        use(frame ? frame->polygons : model->polygons);
    }
    return 0;
}

}  // namespace

OwnedModelPicture::~OwnedModelPicture() {
    if (graph >= 0) DeleteGraphHandle(graph);
}

Model::~Model() {
    // Has to come first, while the members that the pending draw needs are still there.
    if (PendingModelSlot == this) FlushPendingModelDraw();
    ReleaseModelInstanceVertexBuffers(handle);
    TerminateModelPhysics(physics);
    // The count is 0 by now, so KeepBaseForItsModels doesn't hold the base back a second time.
    if (base && --base->modelCount == 0 && base->released) ReleaseHandle(base->handle);
}

int InitializeModelSystem() {
    if (started || graphicsSystem.api == GraphicsApi::Software) return 0;
    RegisterHandleType<ModelBase>(maximumHandles, u"ModelBase", KeepBaseForItsModels);
    RegisterHandleType<Model>(maximumHandles, u"Model");
    started = true;
    return 0;
}

int TerminateModelSystem() {
    if (!started) return 0;
    UnregisterHandleType(HandleType::Model);  // first, so that no base is kept
    UnregisterHandleType(HandleType::ModelBase);
    FreeModelDrawQueue();
    FreeModelWorkBuffer();
    started = false;
    return 0;
}

bool IsModelSystemStarted() { return started; }

int DeleteAllModels() { return ReleaseHandlesOfType(HandleType::Model); }
int DeleteAllModelBases() { return ReleaseHandlesOfType(HandleType::ModelBase); }

int DetachModelAnimation(int handle, int slot) {
    Model* model = LookupModel(handle);
    auto* attachment = model ? FindEntry(std::span(model->attachments), slot) : nullptr;
    if (!attachment) return -1;
    // Cleared even if the slot turns out to be empty, which still counts as success.
    model->animationApplied = model->matricesCurrent = false;
    if (!*attachment) return 0;

    // Must run before the reset below, since the targets are reached through the attachment.
    // Entries may be null.
    for (ModelFrame* target : (*attachment)->targets) {
        if (!target) continue;
        target->animationApplied = false;
        SetModelChangeBits(target->change);
    }
    attachment->reset();
    model->shapesChanged = true;
    for (ModelFrame& frame : model->frames) frame.shapesChanged |= !frame.shapes.empty();
    return 0;
}

int FreeModelPolygonBuffer(int model, int frame, bool flagA, bool flagB, int mesh) {
    // Models and frames have buffers 0 to 3: flagA alone gives 2, both flags give 3. A mesh has
    // just 0 and 1, chosen by flagA.
    const int number = mesh >= 0 ? flagA : 2 * flagA + flagB;
    return WithPolygons(model, frame, mesh, [&](auto& polygons) { polygons.buffers[number] = {}; });
}

int FreeModelChainedBlock(int model, int frame, int mesh) {
    return WithPolygons(model, frame, mesh, [](auto& polygons) { polygons.chain.clear(); });
}

}  // namespace qz
