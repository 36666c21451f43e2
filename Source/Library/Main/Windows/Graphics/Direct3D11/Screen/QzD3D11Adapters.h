#pragma once

#include <string>
#include <vector>

#include "QzD3D11Device.h"

// The graphics cards of the machine, and the monitors that each one feeds.
namespace qz {

struct D3D11Adapter {
    win::DXGI_ADAPTER_DESC description;
    std::vector<win::DXGI_OUTPUT_DESC> outputs;
};
using D3D11AdapterTable = std::vector<D3D11Adapter>;
extern D3D11AdapterTable d3d11Adapters;  // written by QzD3D11Adapters.cpp

// Fills the table, once for the whole process. -1 when there is no factory and none can be made.
int D3D11_EnumAdapters();

// The index of the adapter that shows all of the window, or else most of it. `current` stays while it shows all of it,
// and when no adapter shows any.
int D3D11_ChooseAdapter(const RECT& window, int current);

std::u16string D3D11_GetAdapterName();  // of the one that the device was made on

// Asks the factory for the adapter at an index of the table; false behind the last one.
bool D3D11_GetAdapter(int index, ComPtr<win::IDXGIAdapter>& adapter);

}  // namespace qz
