#pragma once

#include <optional>

#include "d3d11_types.h"
#include "gpu_format.h"

namespace win::d3d11 {

// Nothing for a format that no texture has.
std::optional<gpu::Format> TextureFormatOf(DXGI_FORMAT format);

// The format's D3D11_FORMAT_SUPPORT_ bits.
UINT SupportOf(DXGI_FORMAT format);

// Whether a view of that format can show the texture.
bool CanView(DXGI_FORMAT texture, DXGI_FORMAT view);

}  // namespace win::d3d11
