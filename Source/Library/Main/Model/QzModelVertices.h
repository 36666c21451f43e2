#pragma once

#include "QzModelTypes.h"

// Writing the vertices of a list, for the buffers or for a draw from memory.
namespace qz {

// The sets of four bones that its vertices carry in the buffers: a replicated rigid list has one, free bones have none.
int CountWeightSets(const ModelBase& base, const ModelTriangleList& list);

// One copy of the list, with the frame's normals. `firstMatrix` is added to the numbers of its bones. With
// `shapeVertices` the positions are those. A coordinate beyond the mesh's sets repeats the first, or is 0.
void WriteListVertices(const ModelTriangleList& list, const ModelVertexLayout& layout, uint8_t* destination,
                       int firstMatrix = 0, std::span<const PointWithNormal> shapeVertices = {});

// Puts a position and a normal at the start of each vertex: shaped, and moved by the bones into the world. Those of a
// rigid list stay in their frame. Normals keep the length that the matrices give them.
void SkinListVertices(const ModelMesh& mesh, const ModelTriangleList& list, uint8_t* destination, int stride);

}  // namespace qz
