/*
 * Finds the filters' shaders in the unpacked archive and draws single filter passes. A pass is a
 * copy of a rectangle through a pixel shader: D3D9_DrawFilterPass redirects drawing to the
 * destination, lends the filter its range of shader constants, draws with D3D9_DrawCopy and then
 * puts the constants and targets back.
 */
#include "QzD3D9Filter.h"

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"

namespace qz {

std::span<const uint8_t> D3D9_FindFilterShader(const char* name) {
    return d3d9ShaderArchive ? d3d9ShaderArchive->filters.Find(name) : std::span<const uint8_t>();
}

std::span<const uint8_t> D3D9_FindChannelMixShader(size_t slot) {
    return d3d9ShaderArchive ? d3d9ShaderArchive->channelMix[slot] : std::span<const uint8_t>();
}

int D3D9_DrawFilterPass(const FilterDraw& draw) {
    const auto* shader = static_cast<const D3D9ShaderObject*>(draw.shader.object.get());
    win::IDirect3DSurface9* const target = D3D9_GetTargetSurface(draw.destination);
    // Checked before any state is touched, so a pass that fails here has nothing to restore.
    if (!shader || !target) return -1;
    // Holds for the rest of the function; the earlier targets come back when it goes out of scope.
    const D3D9TargetDetour detour(target, D3D9TargetDetour::alone);

    constexpr D3D9ConstantBank bank = D3D9ConstantBank::PixelFloat;
    const int rows = static_cast<int>(draw.constants.size());
    const unsigned maskBefore = d3d9Constants.useMask;
    D3D9_SetShaderConstantUseMask(d3d9Constants, d3d9FilterConstantsMask);
    D3D9_SetShaderConstants(d3d9Constants, bank, d3d9FilterConstants, 0, draw.constants.data(), rows);

    D3D9BlendStageInfo info;
    // The order of the textures decides their stages, starting from 0.
    for (const DeviceTexture* texture : draw.textures) info.stages[info.stageCount++].texture = D3D9_ObjectOf(texture);
    // The first texture has to exist, and its size is used for both sets of texture coordinates.
    const SIZE size{draw.textures[0]->width, draw.textures[0]->height};
    const int result = D3D9_DrawCopy({.info = info,
                                      .pixelShader = shader->pixelShader,
                                      .source = draw.from,
                                      .textureSizes = {size, size},
                                      .destination = draw.to,
                                      .filter = draw.linear ? SamplingFilter::Bilinear : SamplingFilter::Nearest});

    D3D9State_ClearTextures();  // one of them may be the draw target
    // Clears just the rows that were set above; the mask saved at the start then comes back.
    D3D9_ResetShaderConstants(d3d9Constants, bank, d3d9FilterConstants, 0, rows);
    D3D9_SetShaderConstantUseMask(d3d9Constants, maskBefore);
    return result;
}

}  // namespace qz
