// Direct3D 11's share of the filters of graphs.
#include <algorithm>

#include "QzD3D11BackEnd.h"
#include "QzD3D11Constants.h"
#include "QzD3D11Handles.h"
#include "QzD3D11Shaders.h"
#include "QzD3D11StretchCopy.h"
#include "QzD3D11Targets.h"
#include "QzD3D11Textures.h"

namespace qz {

namespace {

// Finds the code of filter shaders and turns one pass of a filter into a stretch copy.
// DrawFilterPass gathers the shader, up to three textures and the destination, sends the filter's
// constants to the device and leaves the drawing to D3D11_StretchCopy. An absent texture becomes
// an empty surface.
D3D11Surface ColorsOf(const DeviceTexture* texture) {
    return texture ? D3D11_RecordOf(*texture).Borrow() : D3D11Surface();
}

D3D11Surface DepthsOf(const DeviceTexture& texture) {
    const D3D11TextureRecord& record = D3D11_RecordOf(texture);
    return {record.depthTexture, record.depthShaderView};
}

}  // namespace

std::span<const uint8_t> D3D11BackEnd::FindFilterShader(const char* name) {
    // Empty code when there is no pack to search.
    return d3d11FilterShaders ? d3d11FilterShaders->Find(name) : ShaderCode();
}

std::span<const uint8_t> D3D11BackEnd::FindChannelMixShader(size_t slot) { return d3d11ChannelMixShaders.Code(slot); }

int D3D11BackEnd::DrawFilterPass(const FilterDraw& draw) {
    const D3D11ShaderObject* shader = D3D11_FindShaderObject(draw.shader.handle);
    const auto [source, second, third] = draw.textures;
    // A pass that reads depth must come with a second texture, as it is dereferenced for its depth
    // view.
    const D3D11Copy copy{.source = ColorsOf(source),
                         .sourceArea = draw.from,
                         .destination = D3D11_FindSurface(draw.destination),
                         .destinationArea = draw.to,
                         .linear = draw.linear,
                         .pixelShader = shader ? shader->pixel.Get() : nullptr,
                         .second = draw.readsDepth ? DepthsOf(*second) : ColorsOf(second),
                         .third = ColorsOf(third)};
    // Tested before the constants are written, so a refused pass leaves them as they were.
    if (!shader || !copy.destination.target || (second && !copy.second.view)) return -1;

    std::ranges::transform(draw.constants, d3d11Constants.filter.Write().rows, [](const FilterRow& row) {
        return ConstantRow{row[0], row[1], row[2], row[3]};
    });
    // The copy draws at once, so the constants must have reached the device by then.
    D3D11_FlushConstantBuffer(d3d11Constants.filter);
    return D3D11_StretchCopy(copy);
}

}  // namespace qz
