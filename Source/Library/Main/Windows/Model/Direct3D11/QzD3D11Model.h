#pragma once

#include "QzModelBackEnd.h"

// Models on Direct3D 11. Every list is drawn from the buffers; one with free bones is skinned into them first.
namespace qz {

ModelBackEnd& GetD3D11ModelBackEnd();

int GetModelVertexStrideD3D11(bool bump, int weightSets);

}  // namespace qz
