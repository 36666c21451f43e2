#pragma once

#include "QzDeviceBuffers.h"

// Shadows on a device: what casts them is drawn into a shadow map first, and the 3D draws that follow look into it.
// Each function returns 0 or a handle, and -1 on failure.
namespace qz {

int MakeShadowMap(int width, int height, bool floatDepths = false, int depthBits = 16);
int SetShadowMapArea(int shadowMap, const Vector& minimum, const Vector& maximum);  // the box of space that it covers
int StoreShadowMapLightDirection(int shadowMap, const Vector& direction);

// Makes the map the draw target, clears it and looks along its light, without mask and fog.
int BeginShadowMapDraw(int shadowMap);
// Goes back to what was before, and blurs the map. Choosing another draw target does it too. 0 also without a draw.
int EndShadowMapDraw();
bool IsDrawingShadowMap();

int UseShadowMap(int slot, int shadowMap);  // for the following 3D draws; -1 clears the slot

}  // namespace qz
