#pragma once

#include <optional>

#include "QzModelTypes.h"

// Drawing a whole model: which of its meshes, and in what order.
namespace qz {

// Draws the model at once. 0, or -1 when the model system isn't started or memory runs out.
int DrawModel(Model& model);

// The model's meshes that can be seen from the camera, in the order of their drawing; valid until the next call.
// Nothing when memory runs out.
struct QueuedMesh {
    int rank;  // the meshes of one rank keep their order
    const ModelMesh* mesh;
};
std::optional<std::span<const QueuedMesh>> QueueModelMeshes(Model& model);
void FreeModelDrawQueue();

}  // namespace qz
