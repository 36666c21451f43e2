#pragma once

#include "QzDeviceBackEnd.h"
#include "d3d9.h"

// What Direct3D 9 draws on: binding, clearing, copying and reading it. Each function that returns an int returns 0, or
// -1 on failure, unless it says otherwise.
namespace qz {

// The Direct3D surface that draws on `surface` go to, and so the one with its newest pixels. Null for a picture that
// the texture doesn't have.
win::IDirect3DSurface9* D3D9_GetTargetSurface(const Surface& surface);

int D3D9_SetRenderTargetSlot(int slot, const Surface* surface);  // null clears it; slots above 0 need shaders
int D3D9_ResolveMultisample(const Surface& surface);             // from its samples to its picture, if it has both

// Binds the depth buffer that goes with the draw target: that of the depth graph, its own, or the screen's.
int D3D9_RestoreDrawTargetDepthBuffer();
int D3D9_CheckDrawTargetDepth(const GraphRecord* graph);  // 0 for one with a depth buffer, and for null: the screen

int D3D9_ClearDrawTarget(const RECT* area);  // null: all of it; clears the depths too, and ignores the mask screen

inline constexpr int d3d9NoRenderTarget = 2;
int D3D9_FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color);  // or d3d9NoRenderTarget
int D3D9_CopyGraphArea(const Surface& source, const RECT& area, const Surface& destination, int x, int y);

// A view of a rectangle of any surface, for reading. One at a time.
int D3D9_LockDrawTarget(const Surface& surface, const RECT& area, BaseImage& view);
int D3D9_UnlockDrawTarget();  // 0

}  // namespace qz
