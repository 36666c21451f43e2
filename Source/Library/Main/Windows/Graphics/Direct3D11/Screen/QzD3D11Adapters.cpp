/*
 * Lists the graphics adapters with their outputs once per process, then answers from that table
 * which adapter suits a window and what the device's adapter is called. Enumeration goes through
 * D3D11_GetAdapter, so a position in the table is also the index that this function takes.
 * Choosing works on the copied descriptions alone and needs no live factory.
 */
#include "QzD3D11Adapters.h"

#include <algorithm>

#include "QzLog.h"
#include "QzRect.h"

namespace qz {

using namespace win;

D3D11AdapterTable d3d11Adapters;

namespace {

constexpr int maximumAdapters = 16;
constexpr UINT maximumOutputs = 32;

bool areListed = false;

D3D11Adapter Describe(IDXGIAdapter& adapter, int index) {
    D3D11Adapter found;
    adapter.GetDesc(&found.description);
    AddLogFormatUtf16(u"\tAdapter No.%d Desc:%s  VRAM:%dMB", index, found.description.Description,
                      static_cast<int>(found.description.DedicatedVideoMemory >> 20));
    ComPtr<IDXGIOutput> output;
    for (UINT i = 0; i < maximumOutputs && !FAILED(adapter.EnumOutputs(i, output.Receive())); ++i) {
        DXGI_OUTPUT_DESC& description = found.outputs.emplace_back();
        output->GetDesc(&description);
        const RECT& area = description.DesktopCoordinates;
        AddLogFormatUtf16(u"\t\tOutput Device No.%d Name:%s ( %d, %d )-( %d, %d )", i, description.DeviceName,
                          area.left, area.top, area.right, area.bottom);
    }
    return found;
}

// One output must hold the whole window. A window from x = 100 to 2100 over monitors 0-1920 and
// 1920-3840 fails here, even when one card feeds both, and is then judged by pixels.
bool ShowsAll(const D3D11Adapter& adapter, const RECT& window) {
    return std::ranges::any_of(
        adapter.outputs, [&](const DXGI_OUTPUT_DESC& output) { return IsWithin(window, output.DesktopCoordinates); });
}

// Of the adapter's outputs, only the last one that belongs to the desktop counts.
int64_t CountShownPixels(const D3D11Adapter& adapter, RECT window) {
    RECT desktop;
    for (const DXGI_OUTPUT_DESC& output : adapter.outputs) {
        if (output.AttachedToDesktop) desktop = output.DesktopCoordinates;
    }
    ClipRectToBounds(window, desktop);
    return int64_t{Width(window)} * Height(window);
}

}  // namespace

int D3D11_EnumAdapters() {
    if (areListed) return 0;
    const bool borrowsFactory = !d3d11.factory;
    // A factory that is already there is enough. Otherwise the library must load before a factory
    // can be made, and a failure leaves the flag false, so that a later call tries again.
    areListed = !borrowsFactory || (D3D11_LoadDxgiDll(false) == 0 && D3D11_CreateDxgiFactory(false) == 0);
    if (areListed) {
        AddLogTextUtf16(u"IDXGIAdapter を列挙\n");
        ComPtr<IDXGIAdapter> adapter;
        for (int index = 0; index < maximumAdapters && D3D11_GetAdapter(index, adapter); ++index) {
            d3d11Adapters.push_back(Describe(*adapter, index));
        }
    }
    // Only a factory made here is given back. The last adapter reference has ended with the block
    // above, before the library goes.
    if (borrowsFactory) {
        D3D11_ReleaseDxgiFactory();
        D3D11_FreeDxgiDll(false);
    }
    return areListed ? 0 : -1;
}

int D3D11_ChooseAdapter(const RECT& window, int current) {
    const D3D11AdapterTable& all = d3d11Adapters;
    if (current < std::ssize(all) && ShowsAll(all[current], window)) return current;
    auto best = std::ranges::find_if(all, [&](const D3D11Adapter& adapter) { return ShowsAll(adapter, window); });
    if (best == all.end()) {
        const auto shown = [&](const D3D11Adapter& adapter) { return CountShownPixels(adapter, window); };
        // Of equal counts the first wins; the end comes back only for an empty table.
        best = std::ranges::max_element(all, {}, shown);
        if (best == all.end() || shown(*best) == 0) return current;
    }
    return static_cast<int>(best - all.begin());
}

std::u16string D3D11_GetAdapterName() {
    const int index = d3d11.adapterIndex;
    return index < std::ssize(d3d11Adapters) ? d3d11Adapters[index].description.Description : u"";
}

bool D3D11_GetAdapter(int index, ComPtr<IDXGIAdapter>& adapter) {
    if (!d3d11.factory6) return !FAILED(d3d11.factory->EnumAdapters(index, adapter.Receive()));
    void* found = nullptr;
    // Here index 0 is the fastest card, an order that can differ from that of EnumAdapters.
    // `found` stays null behind the last one.
    d3d11.factory6->EnumAdapterByGpuPreference(index, DXGI_GPU_PREFERENCE_HIGH_PERFORMANCE, IID_IDXGIAdapter, &found);
    *adapter.Receive() = static_cast<IDXGIAdapter*>(found);
    return found != nullptr;
}

}  // namespace qz
