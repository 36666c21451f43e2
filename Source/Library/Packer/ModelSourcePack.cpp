// The two sources of the model shaders for Direct3D 9, which makes its variants when it needs them.
#include "ShaderPacker.h"

namespace packer {
namespace {

Bytes MakeD3D9Model(ShaderSources& sources) {
    return WriteShaderTable(
        {sources.Code(Api::Direct3D9, "Model/Model.vert"), sources.Code(Api::Direct3D9, "Model/Model.frag")});
}

const Pack d3d9Model("d3d9Model", MakeD3D9Model);

}  // namespace
}  // namespace packer
