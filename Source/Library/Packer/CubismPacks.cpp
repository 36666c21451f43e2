// The packs for the renderer of Live2D models. That renderer comes with the Cubism core, so they hold one plain shader.
#include "ShaderPacker.h"

namespace packer {
namespace {

template <Api api>
Bytes MakeCubismArchive(ShaderSources& sources) {
    return WriteShaderArchive({{"copy.pso", sources.Code(api, "Base/Copy.frag")}});
}

const Pack d3d11Cubism("d3d11Cubism", MakeCubismArchive<Api::Direct3D11>);
const Pack d3d9Cubism("d3d9Cubism", MakeCubismArchive<Api::Direct3D9>);

}  // namespace
}  // namespace packer
