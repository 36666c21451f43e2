#pragma once

#include "QzD3D11State.h"

// Choosing, clearing, copying and reading what is drawn on.
namespace qz {

D3D11Surface D3D11_FindSurface(const Surface& surface);

// Without an area, all of it.
void D3D11_ClearSurface(const D3D11Surface& surface, const ColorRGBA& color, const RECT* area = nullptr);

void D3D11_ReleaseStagingTexture();  // the one that reads go through

}  // namespace qz
