#pragma once

#include "QzD3D9BlendStages.h"
#include "QzD3D9Buffers.h"
#include "QzD3D9Device.h"
#include "QzD3D9Draw.h"
#include "QzD3D9Lights.h"
#include "QzD3D9Mask.h"
#include "QzD3D9Present.h"
#include "QzD3D9Shaders.h"
#include "QzD3D9Start.h"
#include "QzD3D9State.h"
#include "QzD3D9Targets.h"
#include "QzD3D9Textures.h"
#include "QzDeviceBackEnd.h"

// The back end that draws with Direct3D 9: on cards that are too old for Direct3D 11, and when the program asks for it.
// Its work is done by the functions of the headers above.
namespace qz {

extern DeviceBackEnd& d3d9BackEnd;

}  // namespace qz
