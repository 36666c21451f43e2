#pragma once

#include "QzD3D9BlendStages.h"
#include "QzModelMesh.h"

// The material, the blending and the textures of a mesh on Direct3D 9. A pass sets its material first, which gives the
// blending; then its stages, in the form for shaders or in that for the fixed pipeline.
namespace qz {

D3D9BlendStageInfo SetupModelMaterialD3D9(const ModelMesh& mesh, const MeshLook& look);
void SetupModelTextureStagesD3D9(D3D9BlendStageInfo info, const ModelMesh& mesh, const MeshLook& look, bool shaders);

D3D9BlendStageInfo SetupOutlineMaterialD3D9(const ModelMesh& mesh, const MeshLook& look, float width);
void SetupOutlineTextureStagesD3D9(D3D9BlendStageInfo info, const MeshLook& look, bool shaders);

}  // namespace qz
