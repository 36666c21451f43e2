#pragma once

#include "QzDeviceBackEnd.h"
#include "QzMaskScreen.h"

// The mask screen on a Direct3D 9 device. The mask lies in the alpha of a texture: full where its byte isn't 0.
namespace qz {

// The surfaces' sides are powers of two. Nothing on failure, which it logs.
std::optional<MaskSurfaces> D3D9_CreateMaskSurfaces(int width, int height);

int D3D9_UpdateMaskImageTexture(const DeviceTexture& image, const RECT& area);  // 0, or -1 on failure
int D3D9_MaskEndDraw(const MaskedCopy& copy);  // 0 or -1; it leaves the destination bound

}  // namespace qz
