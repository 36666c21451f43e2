#pragma once

#include "QzModelTypes.h"

// The appearance that frames and meshes inherit, worked out again only where the change bits say so.
namespace qz {

void SetModelChangeBits(const ModelChangeCheck& check);
void ClearModelChangeBits(const ModelChangeCheck& check);

void RefreshModelDerivedState(ModelFrame& frame);
void RefreshModelDerivedState(ModelMesh& mesh);

bool IsModelMeshSemiTransparent(ModelMesh& mesh);
int IsModelMeshSemiTransparent(int model, int mesh);  // 1 or 0; -1 when either isn't valid

}  // namespace qz
