/*
 * Makes DXGI adapters and the outputs below them. MakeAdapter builds a record, either from a
 * test's list or from the real card, and the adapter answers from that record without knowing
 * which it was. Its outputs are made from the current monitors through MakeOutput, and each looks
 * its monitor up again at every call.
 */
#include "dxgi_adapters.h"

#include <numeric>

#include "desktop.h"
#include "unicode.h"

namespace win::d3d11 {

namespace {

// It goes by the monitor's name, since the monitors are found anew whenever the desktop changes.
class Output final : public Object<IDXGIOutput1, IID_IDXGIOutput, IID_IDXGIOutput1> {
public:
    explicit Output(const Monitor& monitor) : name_(monitor.name) {}

    HRESULT GetDesc(DXGI_OUTPUT_DESC* description) override {
        *description = {};
        // One place is left free, so the zero written by the clearing above ends the name.
        name_.copy(description->DeviceName, std::size(description->DeviceName) - 1);
        // When the monitor has gone, the call still succeeds, but the description has only the
        // name and is not attached to the desktop.
        if (Monitor* monitor = MonitorByName(name_.c_str())) {
            description->DesktopCoordinates = monitor->ModeArea();
            description->AttachedToDesktop = true;
            description->Monitor = monitor;
        }
        return S_OK;
    }

    HRESULT WaitForVBlank() override {
        WaitForBlank(MonitorByName(name_.c_str()));
        return S_OK;
    }

private:
    const std::u16string name_;
};

class Adapter final : public Object<IDXGIAdapter4, IID_IDXGIAdapter, IID_IDXGIAdapter1, IID_IDXGIAdapter2,
                                    IID_IDXGIAdapter3, IID_IDXGIAdapter4> {
public:
    explicit Adapter(testing::TestAdapter record) : record_(std::move(record)) {}

    HRESULT EnumOutputs(UINT index, IDXGIOutput** output) override {
        // The record holds indices into Monitors(), which may have shrunk since. With a record of
        // {0, 1} and one monitor left, index 1 is not found.
        const bool exists = index < record_.monitors.size() && record_.monitors[index] < Monitors().size();
        *output = exists ? MakeOutput(Monitors()[record_.monitors[index]].get()).release() : nullptr;
        return exists ? S_OK : DXGI_ERROR_NOT_FOUND;
    }

    HRESULT GetDesc(DXGI_ADAPTER_DESC* description) override {
        *description = {.DedicatedVideoMemory = record_.videoMemory};
        record_.description.copy(description->Description, std::size(description->Description) - 1);
        return S_OK;
    }

private:
    const testing::TestAdapter record_;
};

}  // namespace

Reference<IDXGIAdapter4> MakeAdapter(UINT index) {
    const auto& ofTest = testing::graphics.adapters;
    // A test's list replaces the real card completely, also for indices past its end.
    if (!ofTest.empty()) return index < ofTest.size() ? Make<Adapter>(ofTest[index]) : nullptr;
    const gpu::Card* card = index == 0 ? gpu::FindCard() : nullptr;
    if (!card) return nullptr;
    std::vector<size_t> monitors(Monitors().size());
    // The one real card gets all monitors: three of them give 0, 1, 2. The list is fixed when the
    // adapter is made.
    std::iota(monitors.begin(), monitors.end(), 0);
    return Make<Adapter>(testing::TestAdapter{Utf8ToUtf16(card->name), 0, monitors});
}

Reference<IDXGIOutput1> MakeOutput(HMONITOR monitor) { return monitor ? Make<Output>(*monitor) : nullptr; }

}  // namespace win::d3d11
