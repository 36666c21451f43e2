#pragma once

#include "d3d9.h"

// How Direct3D 9 shows a frame. The screen is drawn on a texture of its size, the sub back buffer, which each present
// copies into the device's back buffer. Each function that returns an int returns 0, or -1 on failure.
namespace qz {

int D3D9_PresentScreen();

// Whether the display has a mode of exactly the screen's size, so that no sub back buffer is needed.
bool D3D9_ShowsBackBufferAsItIs();

int D3D9_CreateSubBackBuffer();            // unless it is there; it takes over what the screen shows
int D3D9_EnsureFullScreenSubBackBuffer();  // the same in a full screen that is fitted; always 0
void D3D9_ReleaseSubBackBuffer();

win::IDirect3DSurface9* D3D9_GetScreenSurface();  // the sub back buffer, or without one the back buffer

int D3D9_OnDrawTargetChanged();      // starts presenting again and again when the target is the front screen
int D3D9_SetDialogBoxMode(bool on);  // always 0

}  // namespace qz
