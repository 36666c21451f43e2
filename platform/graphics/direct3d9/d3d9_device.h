#pragma once

#include "d3d9_object.h"

namespace win::d3d9 {

// `monitor` is the one that a full-screen device covers. Null when the window, the mode or the back buffer can't be
// had.
Reference<IDirect3DDevice9Ex> MakeDevice(HWND window, HMONITOR monitor, const D3DPRESENT_PARAMETERS& parameters,
                                         bool isEx);

}  // namespace win::d3d9
