#include "ddraw.h"

#include "desktop.h"
#include "failures.h"

namespace win {

namespace {

class DirectDraw : public ReferenceCounted<IDirectDraw7> {
public:
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        if (interfaceId != IID_IDirectDraw7) return E_NOINTERFACE;
        AddRef();
        *object = static_cast<IDirectDraw7*>(this);
        return S_OK;
    }

    HRESULT Initialize(const GUID*) override { return MustFail("IDirectDraw7::Initialize") ? E_FAIL : S_OK; }
    HRESULT SetCooperativeLevel(HWND, DWORD) override { return S_OK; }

    HRESULT WaitForVerticalBlank(DWORD, HANDLE) override {
        WaitForBlank(MonitorByName(nullptr));
        return S_OK;
    }
};

}  // namespace

extern const ComClass directDrawClass{CLSID_DirectDraw7, []() -> IUnknown* { return new DirectDraw; }};

}  // namespace win
