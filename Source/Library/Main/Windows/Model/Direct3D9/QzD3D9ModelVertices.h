#pragma once

#include "QzModelMesh.h"

// The vertices of models as Direct3D 9 takes them: in buffers for the shaders, and in memory for the fixed pipeline.
namespace qz {

ModelVertexLayout D3D9_DescribeModelLayout(const ModelVertexLayoutKey& key);
uint32_t D3D9_GetModelVertexFormat(const ModelVertexLayoutKey& key);  // 0 for those that need a declaration

// Draws the list, or its outline, from vertices that the processor moves. Everything but the world matrix and the
// format of the vertices must be set. A replicated list is drawn once, where its model stands.
void D3D9_DrawListFromMemory(const ListDraw& draw, const MeshLook& look, float outlineWidth);

}  // namespace qz
