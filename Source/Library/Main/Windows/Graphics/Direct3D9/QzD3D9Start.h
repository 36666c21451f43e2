#pragma once

#include "QzGraphicsTypes.h"
#include "d3d9.h"

// How the Direct3D 9 back end comes up and goes down. A device is never reset: one that is lost, or that the screen
// has outgrown, is released and made anew. Each function that returns an int returns 0, or -1 on failure.
namespace qz {

int D3D9_StartGraphics();  // D3D9_StartBackEnd, with shader constants that nobody has set yet
int D3D9_StartBackEnd();   // a failure leaves nothing behind, and the screen's mode as it was
void D3D9_ReleaseAll();    // what a start has made; the settings and the shaders' code stay for the next device
int D3D9_StopBackEnd();    // releases everything, also the pools and the shaders' code

int D3D9_CheckDeviceLost();  // restores the device if it is lost, or if the last restore has failed

DeviceAbilities D3D9_GetAbilities();
bool D3D9_PrefersBackBufferLock();  // whether locking the back buffer proved faster than reading through a copy

// Finds where the rows of a filled circle must begin on this card. It draws into a corner of the screen.
int D3D9_CalibratePixelCentre();

// The depth buffer for the screen and for every target that it can hold. Its sides are powers of two.
struct D3D9ScreenDepth {
    win::IDirect3DSurface9* surface = nullptr;
    SIZE size;
};
D3D9ScreenDepth D3D9_GetZBuffer();

// The volume texture that FillBrightnessVolume fills. Null when the device has none.
win::IDirect3DVolumeTexture9* D3D9_GetBrightnessVolume();

}  // namespace qz
