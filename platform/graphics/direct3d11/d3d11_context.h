#pragma once

#include "d3d11.h"
#include "d3d11_object.h"

namespace win::d3d11 {

// A new device context with nothing bound.
Reference<ID3D11DeviceContext> MakeContext();

}  // namespace win::d3d11
