#pragma once

#include <optional>

#include "QzModelTypes.h"

// Drawing one mesh: the order of its passes, and all that the back ends work out alike.
namespace qz {

// Draws the mesh's lists, or only the one with that number, and then their outlines. It is called between
// SetupModelDeviceState and EndModelDraw.
void DrawModelMesh(const ModelMesh& mesh, int listIndex = -1);

// A mesh's material, after its own scales and overrides.
struct MeshLook {
    Material material;
    CullMode cull = CullMode::None;         // None when drawing into a shadow map
    BlendMode blendMode = BlendMode::None;  // likewise
    float strength = 255;                   // the blend parameter times the opacity, from 0 to 255
    bool specular = false;
};
std::optional<MeshLook> GetMeshLook(const ModelMesh& mesh);  // nothing when it can't be seen

// How far the outline stands off, in space. Nothing when the mesh gets none now.
std::optional<float> GetOutlineWidth(const ModelMesh& mesh);

// The matrices of one draw from the buffers.
struct ListBatch {
    std::array<CompactMatrix, maximumListMatrices> matrices;
    int matrixCount = 0;
    int copies = 1;  // of the list's vertices and indices
    // The matrices are already multiplied by the view, so the vertex shader is to get the identity for it. The lights
    // keep the true view.
    bool includesView = false;
};

// One list of a mesh in one pass.
struct ListDraw {
    const ModelMesh& mesh;
    ModelTriangleList& list;
    const ModelTriangleListSlot& slot;
    bool outline;

    const ModelFrame& Frame() const { return *mesh.frame; }
    const Model& Owner() const { return *mesh.frame->model; }
    std::span<const uint16_t> Indices() const { return outline ? list.outlineIndices : list.indices; }
    int StartIndex() const { return outline ? list.outlineStartIndex : list.startIndex; }
    int BaseVertex() const { return slot.shapeBuffer ? 0 : list.startVertex; }

    // Not for free bones. A rigid list has its frame's matrix, the others those of their bones; with replicas, those
    // of each copy in turn.
    int CountBatches() const;
    ListBatch GetBatch(int number) const;
};

}  // namespace qz
