#pragma once

#include "QzModelMesh.h"

// What a graphics API does for models: it makes buffers, sets state and draws. All of it runs on the main thread, and
// only while there is a device.
namespace qz {

class ModelBackEnd {
public:
    // Buffers.

    virtual bool UsesVertexBuffers() const = 0;  // if not, no buffers are built for any base
    // The layout that a list's vertices get. An empty result keeps the list out of the buffers.
    virtual std::optional<ModelVertexLayoutKey> ChooseLayout(const ModelBase& base,
                                                             const ModelTriangleList& list) const = 0;
    virtual ModelVertexLayout DescribeLayout(const ModelVertexLayoutKey& key) const = 0;
    // These two give null on failure.
    virtual std::unique_ptr<DeviceObject> CreateGroupBuffers(const ModelVertexBufferGroup& group,
                                                             std::span<const uint8_t> vertices,
                                                             std::span<const uint16_t> indices) = 0;
    virtual std::unique_ptr<DeviceObject> CreateShapeBuffer(const ModelVertexBufferGroup& group, int vertexCount) = 0;
    virtual void WriteShapeBuffer(DeviceObject& buffer, std::span<const uint8_t> vertices) = 0;  // all of them

    // Drawing, in this order.

    // The batch is drawn, and the device has the lights, the fog, the camera and the shadow maps.
    virtual void SetupModelDeviceState(const Model& model) = 0;
    // For each visible mesh, also when only its outline is drawn. Its add colour is set.
    virtual void BeginMesh(const ModelMesh& mesh, const MeshLook& look) = 0;
    virtual void DrawList(const ListDraw& draw) = 0;
    // `look` has the outline's colour. The lists with an outline follow.
    virtual void BeginOutline(const ModelMesh& mesh, const MeshLook& look, float width) = 0;
    // Restores the state that the next ordinary draw doesn't set anew. That draw sends its setup, the material, and the
    // world and texture matrices.
    virtual void EndModelDraw() = 0;

protected:
    ~ModelBackEnd() = default;
};

ModelBackEnd* GetModelBackEnd();  // for the API in use; null without a device

}  // namespace qz
