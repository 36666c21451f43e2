#pragma once

#include "d3d11_object.h"
#include "dxgi.h"

namespace win::d3d11 {

// Null for an index past the last adapter.
Reference<IDXGIAdapter4> MakeAdapter(UINT index);

// Null for a null monitor.
Reference<IDXGIOutput1> MakeOutput(HMONITOR monitor);

}  // namespace win::d3d11
