#pragma once

#include "QzDeviceBackEnd.h"

// Direct3D 9's share of the filters of graphs.
namespace qz {

// Empty when the packs lack it, or aren't unpacked.
std::span<const uint8_t> D3D9_FindFilterShader(const char* name);
std::span<const uint8_t> D3D9_FindChannelMixShader(size_t slot);

// Targets, viewport and constants are as before afterwards; the next ordinary draw sets the rest again. 0 or -1.
int D3D9_DrawFilterPass(const FilterDraw& draw);

}  // namespace qz
