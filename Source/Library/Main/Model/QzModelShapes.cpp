/*
 * Brings the shaped vertices of a model up to date after its shape rates have changed.
 * UpdateModelShapes puts the vertices of the changed frames back to rest, adds the offsets of the
 * shapes times their rates, and then writes the lists that have a shape buffer to the device.
 * Change flags on the model and its frames decide what is worked out again. One work buffer,
 * shared by all models, carries the vertices and stays allocated between calls until
 * FreeModelWorkBuffer drops it.
 */
#include "QzModelShapes.h"

#include <utility>

#include "QzLog.h"
#include "QzMemory.h"
#include "QzModel.h"
#include "QzModelBackEnd.h"
#include "QzModelVertices.h"

namespace qz {

namespace {

constexpr float leastRate = 1e-7f;
constexpr size_t spareBytes = 16384;  // that the work buffer gets beyond what is asked for

// Holds the vertices of a list on their way to the device.
struct WorkBuffer {
    LibBuffer<uint8_t> bytes;
    size_t size = 0;
} work;

// The old contents are lost when the buffer grows, so a list must be written after this call. For
// 100 bytes it takes 100 + 16384, rounded up to a multiple of 16: 16496. After a failure the size
// is 0, so that the next call tries again.
bool EnsureModelWorkBuffer(size_t size) {
    if (size <= work.size) return true;
    const size_t grown = (size + spareBytes + 15) / 16 * 16;
    work.bytes = AllocLibBuffer<uint8_t>(grown);
    work.size = work.bytes ? grown : 0;
    if (work.bytes) return true;
    AddErrorLogFormatUtf16(u"モデル処理用の汎用バッファの作成に失敗しました( サイズ %d byte )",
                           static_cast<int>(grown));
    return false;
}

// Starting from rest keeps the offsets of earlier updates from piling up. The order is that of the
// mesh's vertices, which the shapes' offsets index.
void ResetShapeVertices(ModelMesh& mesh) {
    const ModelBaseFrame& frame = *mesh.base->frame;
    mesh.shapeVertices.clear();
    for (const ModelMeshVertex& vertex : mesh.base->vertices) {
        mesh.shapeVertices.push_back({frame.positions[vertex.position], frame.normals[vertex.normal].normal});
    }
}

// `frame` must be an element of the model's own `frames`, since its place there finds its entry in
// an attachment. An animated shape at 0.25, with an attachment that gives 0.5 at a blend rate of
// 0.5, comes to 0.5.
float GetShapeRate(const Model& model, const ModelFrame& frame, size_t shape) {
    const ModelShapeState& state = frame.shapes[shape];
    if (state.kind != ShapeKind::Animated) return state.kind == ShapeKind::Fixed ? state.rate : 0;
    float rate = state.rate;
    for (const auto& attachment : model.attachments) {
        if (!attachment || attachment->ignoresShapes) continue;
        const ModelAttachment::Frame& animated = attachment->frames[&frame - model.frames.data()];
        if (animated.used) rate += animated.shapeRates[shape] * animated.blendRate;
    }
    return rate;
}

void AddScaled(Vector& sum, const Vector& offset, float rate) {
    sum = {sum.x + offset.x * rate, sum.y + offset.y * rate, sum.z + offset.z * rate};
}

// A target names its mesh by the number in the base, which is also its place in the model. The
// shape vertices of that mesh must have been reset before.
void ApplyShape(Model& model, const ModelShape& shape, float rate) {
    for (const ModelShape::Target& target : shape.targets) {
        for (const ModelShape::Offset& offset : target.offsets) {
            PointWithNormal& vertex = model.meshes[target.mesh].shapeVertices[offset.vertex];
            AddScaled(vertex.position, offset.position, rate);
            AddScaled(vertex.normal, offset.normal, rate);
        }
    }
}

// Lists without a buffer of their own are drawn from the shape vertices themselves.
void UploadShapeVertices(ModelBackEnd& device, const ModelMesh& mesh) {
    for (size_t i = 0; i < mesh.slots.size(); ++i) {
        const ModelTriangleList& list = mesh.base->lists[i];
        DeviceObject* buffer = mesh.slots[i].shapeBuffer.get();
        if (!buffer || !list.group) continue;
        const size_t size = list.vertices.size() * list.group->layout.stride;
        if (!EnsureModelWorkBuffer(size)) continue;
        WriteListVertices(list, list.group->layout, work.bytes.get(), 0, mesh.shapeVertices);
        device.WriteShapeBuffer(*buffer, {work.bytes.get(), size});
    }
}

}  // namespace

// Without a device the flags stay set, so the change is still worked out once there is one.
int UpdateModelShapes(int handle) {
    ModelBackEnd* device = GetModelBackEnd();
    if (!device) return 0;
    Model* model = LookupModel(handle);
    if (!model) return -1;
    if (!std::exchange(model->shapesChanged, false)) return 0;

    // This comes before the loop over the frames because that one clears the flags read here.
    for (ModelMesh& mesh : model->meshes) {
        if (mesh.base->hasShapes && mesh.frame->shapesChanged) ResetShapeVertices(mesh);
    }
    for (ModelFrame& frame : model->frames) {
        if (!std::exchange(frame.shapesChanged, false)) continue;
        // With the shapes off nothing is added, but the upload below still puts the vertices at
        // rest into the buffers.
        for (size_t shape = 0; shape < frame.shapes.size() && !model->shapesOff; ++shape) {
            const float rate = GetShapeRate(*model, frame, shape);
            // Negative rates fall below the limit too, and leave the vertices alone.
            if (rate >= leastRate) ApplyShape(*model, frame.base->shapes[shape], rate);
        }
        for (const ModelMesh& mesh : frame.meshes) UploadShapeVertices(*device, mesh);
    }
    return 0;
}

void FreeModelWorkBuffer() { work = {}; }

}  // namespace qz
