#pragma once

#include "QzGraphicsCamera.h"
#include "QzModelTypes.h"

// The pictures that a mesh is drawn with.
namespace qz {

// The library's own graphs are made when they are first asked for, and are deleted with the device. -1 when they can't
// be made.
int GetDefaultToonTexture(int index);  // -1: four steps of grey, -2: a smooth gradation; any other gives -1
int CreateModelGradationGraph();       // a new one, of 256 x 8, from black to white
int CreateTextureNoneGraphs();         // makes the white and the black texture; 0 or -1
int GetWhiteModelTexture();
int GetBlackModelTexture();

const ModelPicture& GetTexturePicture(const ModelTexture& texture);  // the one that it shows

// The texture slots of the shaders.
namespace modelSlot {
enum : int { diffuse, normal, specular, diffuseGradation, specularGradation, sphere, brightness, second, shadowMaps };
inline constexpr int ownCount = shadowMaps + shadowMapSlots, count = 16;
}  // namespace modelSlot

struct MeshTexture {
    int handle = -1;  // a graph or a shadow map; -1 leaves the slot empty
    TextureAddressUV address;
    ModelFilter filter = ModelFilter::Linear;
};
struct MeshTextures {
    std::array<MeshTexture, modelSlot::count> slots;
    int count = modelSlot::ownCount;
};
// White stands in for a diffuse texture and a specular map. The brightness volume is left to the back end. With
// `userTextures` those of the draw state take the place of the mesh's.
MeshTextures ChooseMeshTextures(const ModelMesh& mesh, bool userTextures);

// The frame's matrix, scaled as the diffuse texture asks. The identity when it isn't used.
TextureTransform GetMeshTextureTransform(const ModelMesh& mesh);

}  // namespace qz
