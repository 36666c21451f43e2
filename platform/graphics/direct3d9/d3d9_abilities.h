#pragma once

#include <optional>

#include "d3d9types.h"
#include "gpu_format.h"

// What the card can do, less what a test has taken away.
namespace win::d3d9 {

inline constexpr DWORD stageCount = 8;

// Nothing for a format that the layer doesn't have.
std::optional<gpu::Format> CardFormat(D3DFORMAT format);

// Whether the card has surfaces of the format for that D3DUSAGE_, with so many samples.
bool Supports(D3DFORMAT format, DWORD usage, DWORD samples = D3DMULTISAMPLE_NONE);
bool IsTextureSize(UINT width, UINT height);

D3DCAPS9 Capabilities();

}  // namespace win::d3d9
