#pragma once

#include "d3d11_object.h"
#include "dxgi.h"

namespace win::d3d11 {

// Empty behind the last one.
Reference<IDXGIAdapter4> MakeAdapter(UINT index);

// Empty for no monitor.
Reference<IDXGIOutput1> MakeOutput(HMONITOR monitor);

}  // namespace win::d3d11
