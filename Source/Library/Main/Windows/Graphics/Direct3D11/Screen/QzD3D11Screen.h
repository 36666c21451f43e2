#pragma once

#include "QzD3D11State.h"

// What the screen is drawn on, and how it reaches the window. Each function that returns an int returns 0, or -1 on
// failure.
namespace qz {

// The sub back buffer has exactly the screen's size, and keeps its picture from present to present. Until it is made,
// at the first present or earlier, the screen is the main window's back buffer.
int D3D11_SetupSubBackBuffer();  // 0 also when it exists
int D3D11_ReleaseSubBackBuffer();
D3D11Surface D3D11_GetScreenSurface();
// A multisampled screen is drawn on a texture of its own. This brings the picture to the one that shaders see.
void D3D11_ResolveScreen();

int D3D11_CreateDepthBuffer();  // of the screen's size; it becomes the depth target
void D3D11_ReleaseDepthBuffer();
D3D11DepthTarget D3D11_GetScreenDepthBuffer();

}  // namespace qz
