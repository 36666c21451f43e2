#include "QzD3D11Device.h"

#include <algorithm>
#include <vector>

#include "QzD3D11Adapters.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzWindowSystem.h"
#include "modules.h"

namespace qz {

using namespace win;

D3D11DeviceObjects d3d11;

namespace {

// Announces a step in the log and tells there how it ended, unless it is to be quiet.
class Step {
public:
    explicit Step(const std::u16string& name, bool logs = true) : logs_(logs) {
        if (logs_) AddLogTextUtf16(name + u".... ");
    }
    bool Ends(bool succeeded) const { return logs_ ? D3D11_LogOutcome(succeeded) : succeeded; }

private:
    const bool logs_;
};

bool LoadModule(HMODULE& module, const std::u16string& name, bool logs) {
    const Step step(name + u" の読み込み", logs);
    if (!module) module = LoadLibraryW(name.c_str());
    return step.Ends(module != nullptr);
}

int FreeModule(HMODULE& module, const std::u16string& name, bool logs) {
    if (!module) return 0;
    if (logs) AddLogTextUtf16(name + u" の解放 1\n");
    FreeLibrary(std::exchange(module, nullptr));
    return 0;
}

template <class Function>
Function* FindEntry(HMODULE module, std::string_view name, bool logs = true) {
    const Step step(u"API " + std::u16string(name.begin(), name.end()) + u" のアドレスを取得します", logs);
    const auto entry = reinterpret_cast<Function*>(GetProcAddress(module, name.data()));
    step.Ends(entry != nullptr);
    return entry;
}

// `flags` are what the entry takes before the interface's id.
template <class Factory, class... Flags>
Factory* MakeFactory(const char* entryName, const std::u16string& name, const GUID& id, bool logs, Flags... flags) {
    const auto create = FindEntry<HRESULT(Flags..., const GUID&, void**)>(d3d11.dxgiModule, entryName, logs);
    if (!create) return nullptr;
    const Step step(name + u" を作成します", logs);
    void* factory = nullptr;
    return step.Ends(!FAILED(create(flags..., id, &factory))) ? static_cast<Factory*>(factory) : nullptr;
}

// The log tells how recent the system's adapters are. Nothing needs the newer kinds.
void LogAdapterKinds() {
    constexpr std::pair<const char16_t*, GUID> kinds[] = {{u"IDXGIAdapter1 を取得します", IID_IDXGIAdapter1},
                                                          {u"IDXGIAdapter2 を取得します", IID_IDXGIAdapter2},
                                                          {u"IDXGIAdapter3 を取得します", IID_IDXGIAdapter3},
                                                          {u"IDXGIAdapter4 を取得します", IID_IDXGIAdapter4}};
    for (const auto& [announcement, id] : kinds) {
        const Step step(announcement);
        if (!step.Ends(ComPtr<IDXGIAdapter1>().Query(*d3d11.adapter, id))) return;
    }
}

std::vector<D3D_FEATURE_LEVEL> ChooseFeatureLevels() {
    const D3D11DeviceOptions& options = d3d11Options;
    D3D_FEATURE_LEVEL minimum = options.minimumFeatureLevel;
    AddLogTextUtf16(minimum != 0 || options.warp ? u"指定の Direct3D 11 FeatureLevel 以上を対象とします\n"
                                                 : u"Direct3D 11 FeatureLevel 11_0 以上を対象とします\n");
    if (minimum == 0) minimum = options.warp ? D3D_FEATURE_LEVEL_10_0 : D3D_FEATURE_LEVEL_11_0;
    std::vector levels{D3D_FEATURE_LEVEL_11_1, D3D_FEATURE_LEVEL_11_0, D3D_FEATURE_LEVEL_10_1, D3D_FEATURE_LEVEL_10_0,
                       D3D_FEATURE_LEVEL_9_3,  D3D_FEATURE_LEVEL_9_2,  D3D_FEATURE_LEVEL_9_1};
    std::erase_if(levels, [&](D3D_FEATURE_LEVEL level) { return level < minimum; });
    return levels;
}

bool CreateDevice(decltype(&D3D11CreateDevice) create) {
    const D3D11DeviceOptions& options = d3d11Options;
    const Step findingAdapter(u"IDXGIAdapter を取得します");
    d3d11.adapterIndex = D3D11_ChooseAdapter(GetClientArea().onScreen, d3d11.adapterIndex);
    if (!findingAdapter.Ends(D3D11_GetAdapter(d3d11.adapterIndex, d3d11.adapter))) return false;
    LogAdapterKinds();

    const std::vector<D3D_FEATURE_LEVEL> levels = ChooseFeatureLevels();
    const UINT flags = (options.multithread ? 0 : D3D11_CREATE_DEVICE_SINGLETHREADED) |
                       (options.bgraSupport ? D3D11_CREATE_DEVICE_BGRA_SUPPORT : 0);
    const Step creating(u"ID3D11Device オブジェクトを取得します");
    const HRESULT result = create(options.warp ? nullptr : d3d11.adapter.Get(),
                                  options.warp ? D3D_DRIVER_TYPE_WARP : D3D_DRIVER_TYPE_UNKNOWN, nullptr, flags,
                                  levels.data(), static_cast<UINT>(levels.size()), D3D11_SDK_VERSION,
                                  d3d11.device.Receive(), &d3d11.featureLevel, d3d11.context.Receive());
    if (!creating.Ends(!FAILED(result))) return false;
    if (!options.multithread) return true;

    const Step deferring(u"ID3D11DeviceContext( DeferredContext ) オブジェクトを取得します");
    return deferring.Ends(!FAILED(d3d11.device->CreateDeferredContext(0, d3d11.deferredContext.Receive())));
}

// Frames that queue up in the driver would make the keys feel late.
void LimitFrameLatency() {
    const Step step(u"IDXGIDevice1 を取得します");
    if (!step.Ends(d3d11.dxgiDevice.Query(*d3d11.device, IID_IDXGIDevice1))) return;
    d3d11.dxgiDevice->SetMaximumFrameLatency(1);
    AddLogTextUtf16(u"IDXGIDevice1->SetMaximunFrameLatency( 1 ); を実行しました\n");
}

void CloseDevice() {
    for (ComPtr<ID3D11DeviceContext>* context : {&d3d11.deferredContext, &d3d11.context}) {
        if (!*context) continue;
        (*context)->ClearState();
        (*context)->Flush();
        context->Reset();
    }
    d3d11.dxgiDevice.Reset();
    d3d11.device.Reset();
    d3d11.adapter.Reset();
}

UINT CountQualityLevels(DXGI_FORMAT format, UINT samples) {
    UINT levels = 0;
    return FAILED(d3d11.device->CheckMultisampleQualityLevels(format, samples, &levels)) ? 0 : levels;
}

}  // namespace

bool D3D11_LogOutcome(bool succeeded) {
    AddLogTextUtf16(succeeded ? u"成功\n" : u"失敗\n");
    return succeeded;
}

int D3D11_LoadD3D11Dll() { return LoadModule(d3d11.d3d11Module, u"d3d11.dll", true) ? 0 : -1; }

int D3D11_LoadDxgiDll(bool logs) {
    if (LoadModule(d3d11.dxgiModule, u"dxgi.dll", logs)) return 0;
    FreeModule(d3d11.d3d11Module, u"d3d11.dll", false);
    return -1;
}

int D3D11_FreeD3D11Dll() { return FreeModule(d3d11.d3d11Module, u"d3d11.dll", true); }
int D3D11_FreeDxgiDll(bool logs) { return FreeModule(d3d11.dxgiModule, u"dxgi.dll", logs); }

int D3D11_CreateDxgiFactory(bool logs) {
    D3D11_ReleaseDxgiFactory();
    d3d11.factory2 = MakeFactory<IDXGIFactory2>("CreateDXGIFactory2", u"IDXGIFactory2", IID_IDXGIFactory2, logs, 0u);
    IDXGIFactory* factory = d3d11.factory2;
    if (!factory) factory = MakeFactory<IDXGIFactory1>("CreateDXGIFactory1", u"IDXGIFactory1", IID_IDXGIFactory1, logs);
    if (!factory) factory = MakeFactory<IDXGIFactory>("CreateDXGIFactory", u"IDXGIFactory", IID_IDXGIFactory, logs);
    if (!factory) return -1;
    *d3d11.factory.Receive() = factory;

    const Step step(u"API CreateDXGIFactory6 のアドレスを取得します", logs);
    step.Ends(d3d11.factory6.Query(*factory, IID_IDXGIFactory6));
    return 0;
}

int D3D11_ReleaseDxgiFactory() {
    d3d11.factory2 = nullptr;
    d3d11.factory.Reset();
    d3d11.factory6.Reset();
    return 0;
}

int D3D11_OpenDevice() {
    if (!d3d11.d3d11Module) return -1;
    if (!IsFittedFullScreen()) EnableDesktopComposition(d3d11Options.desktopComposition);
    const auto create = FindEntry<decltype(D3D11CreateDevice)>(d3d11.d3d11Module, "D3D11CreateDevice");
    if (!create || !CreateDevice(create)) {
        CloseDevice();
        return -1;
    }
    LimitFrameLatency();
    return 0;
}

int D3D11_ReleaseDevice() {
    CloseDevice();
    return D3D11_ReleaseDxgiFactory();
}

int D3D11Dev_CheckMultiSampleParam(DXGI_FORMAT format, DXGI_SAMPLE_DESC& samples, bool strict) {
    for (; samples.Count > 1; --samples.Count) {
        const UINT levels = std::min(CountQualityLevels(format, samples.Count),
                                     CountQualityLevels(DXGI_FORMAT_D16_UNORM, samples.Count));
        if (levels > 0) {
            samples.Quality = std::min(samples.Quality, levels - 1);
            return 0;
        }
        if (strict) break;
    }
    samples.Quality = 0;
    return samples.Count > 1 ? -1 : 0;
}

}  // namespace qz
