/*
 * Maps DXGI formats to those of the gpu layer and answers what can be done with them. All three
 * questions go through one table, so a format without a row has no translation, no support and no
 * views. Support depends on the card as well, and a test can narrow it further.
 */
#include "d3d11_formats.h"

#include <algorithm>

#include "testing_graphics.h"

namespace win::d3d11 {

namespace {

using gpu::Format;

constexpr struct Row {
    DXGI_FORMAT name;
    Format format;
    // Stays UNKNOWN for colors, which shaders read in their own format.
    DXGI_FORMAT readAs = DXGI_FORMAT_UNKNOWN;  // what shaders see of a depth
} rows[] = {
    {DXGI_FORMAT_R32G32B32A32_FLOAT, Format::Rgba32Float},
    {DXGI_FORMAT_R16G16B16A16_FLOAT, Format::Rgba16Float},
    {DXGI_FORMAT_R16G16B16A16_UNORM, Format::Rgba16},
    {DXGI_FORMAT_R32G32_FLOAT, Format::Rg32Float},
    {DXGI_FORMAT_R8G8B8A8_UNORM, Format::Rgba8},
    {DXGI_FORMAT_R16G16_FLOAT, Format::Rg16Float},
    {DXGI_FORMAT_R16G16_UNORM, Format::Rg16},
    {DXGI_FORMAT_R32_FLOAT, Format::R32Float},
    {DXGI_FORMAT_R8G8_UNORM, Format::Rg8},
    {DXGI_FORMAT_R16_FLOAT, Format::R16Float},
    {DXGI_FORMAT_R16_UNORM, Format::R16},
    {DXGI_FORMAT_R8_UNORM, Format::R8},
    {DXGI_FORMAT_BC1_UNORM, Format::Dxt1},
    {DXGI_FORMAT_BC2_UNORM, Format::Dxt3},
    {DXGI_FORMAT_BC3_UNORM, Format::Dxt5},
    {DXGI_FORMAT_B5G6R5_UNORM, Format::Bgr565},
    {DXGI_FORMAT_B5G5R5A1_UNORM, Format::Bgra5551},
    {DXGI_FORMAT_B8G8R8A8_UNORM, Format::Bgra8},
    {DXGI_FORMAT_B8G8R8X8_UNORM, Format::Bgrx8},
    {DXGI_FORMAT_BC7_UNORM, Format::Bc7},
    {DXGI_FORMAT_BC7_UNORM_SRGB, Format::Bc7Srgb},
    {DXGI_FORMAT_B4G4R4A4_UNORM, Format::Bgra4},
    {DXGI_FORMAT_D16_UNORM, Format::Depth16, DXGI_FORMAT_R16_UNORM},
    {DXGI_FORMAT_R24G8_TYPELESS, Format::Depth24, DXGI_FORMAT_R24_UNORM_X8_TYPELESS},
    {DXGI_FORMAT_D24_UNORM_S8_UINT, Format::Depth24, DXGI_FORMAT_R24_UNORM_X8_TYPELESS},
    {DXGI_FORMAT_R32_TYPELESS, Format::Depth32Float, DXGI_FORMAT_R32_FLOAT},
    {DXGI_FORMAT_D32_FLOAT, Format::Depth32Float, DXGI_FORMAT_R32_FLOAT},
};

const Row* RowOf(DXGI_FORMAT format) {
    // A linear search that gives the first match, so a name should have one row.
    const Row* row = std::ranges::find(rows, format, &Row::name);
    return row == std::end(rows) ? nullptr : row;
}

}  // namespace

std::optional<Format> TextureFormatOf(DXGI_FORMAT format) {
    const Row* row = RowOf(format);
    return row ? std::optional(row->format) : std::nullopt;
}

UINT SupportOf(DXGI_FORMAT name) {
    const auto format = TextureFormatOf(name);
    // What can't be sampled counts as unsupported altogether, even if it could be drawn to.
    if (!format || !gpu::CanSample(*format)) return 0;
    UINT support = D3D11_FORMAT_SUPPORT_TEXTURE2D;
    if (gpu::CanDrawTo(*format)) {
        support |= gpu::IsDepth(*format) ? D3D11_FORMAT_SUPPORT_DEPTH_STENCIL : D3D11_FORMAT_SUPPORT_RENDER_TARGET;
    }
    const auto allowed = testing::graphics.formatSupport.find(name);
    // The test's bits are a mask: they can take support away but never add any.
    return allowed == testing::graphics.formatSupport.end() ? support : support & allowed->second;
}

bool CanView(DXGI_FORMAT texture, DXGI_FORMAT view) {
    const Row* row = RowOf(texture);
    // UNKNOWN stands for the texture's own format. A D16 texture can be viewed as R16_UNORM
    // through `readAs`, and R32_TYPELESS as D32_FLOAT because both rows share Depth32Float. BC7
    // can't be viewed as its SRGB twin, since their gpu formats differ.
    return row && (view == DXGI_FORMAT_UNKNOWN || view == row->readAs || TextureFormatOf(view) == row->format);
}

}  // namespace win::d3d11
