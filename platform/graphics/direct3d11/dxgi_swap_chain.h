#pragma once

#include "d3d11_object.h"
#include "dxgi.h"

namespace win::d3d11 {

// Null when the card can't have the window or the back buffer, and when full screen is asked for and fails.
Reference<IDXGISwapChain1> MakeSwapChain(const DXGI_SWAP_CHAIN_DESC& description, IDXGIOutput* output);

}  // namespace win::d3d11
