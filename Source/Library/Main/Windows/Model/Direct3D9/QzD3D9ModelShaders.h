#pragma once

#include "QzModelShaderVariants.h"
#include "QzModelTypes.h"

// Choosing the shaders of a model on Direct3D 9. A variant is compiled when it is first needed.
namespace qz {

// Four numbers whose digits name the variants: a pair for light by the vertices or none, and a pair for light by the
// pixels, which counts when its pixel key has lights.
struct D3D9ModelShaderKeys {
    static constexpr int keepBound = -1;  // in the first of a stage: the shader on the device stays

    int vertex = 0, perPixelVertex = 0;
    int pixel = 0, perPixelPixel = 0;
};

// The keys for the lights, the fog and the shadow maps in force. It also tells the shaders the types of the lights.
D3D9ModelShaderKeys D3D9_RefreshModelShaderIndex();

// Add the digits of a mesh's material, and of a list's bones, to the keys.
void D3D9_AddMaterialDigits(D3D9ModelShaderKeys& keys, const ModelMaterial& surface, bool specular);
void D3D9_AddBoneDigits(D3D9ModelShaderKeys& keys, int weightSets);
D3D9ModelShaderKeys D3D9_GetOutlineShaderKeys(const ModelBaseMaterial& surface);  // in place of the first two steps

ModelVertexVariant D3D9_DecodeVertexKeys(const D3D9ModelShaderKeys& keys);
ModelPixelVariant D3D9_DecodePixelKeys(const D3D9ModelShaderKeys& keys);

// Binds the shaders of these keys. False while no shaders are used, and when one can't be made.
bool D3D9_SetupModelShaders(const D3D9ModelShaderKeys& keys);

}  // namespace qz
