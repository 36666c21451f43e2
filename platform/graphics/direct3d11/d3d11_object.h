#pragma once

#include <algorithm>
#include <utility>

#include "com.h"
#include "failures.h"
#include "gpu_device.h"
#include "references.h"
#include "testing_graphics.h"

// What the objects of Direct3D 11 and DXGI have in common.
namespace win::d3d11 {

inline bool IsHidden(const GUID& interfaceId) {
    return std::ranges::count(testing::graphics.hiddenInterfaces, interfaceId) > 0;
}

// `ids` are those of the interface and of the ones that it extends.
template <class Interface, const GUID&... ids>
class Object : public ReferenceCounted<Interface>, gpu::LiveObject {
public:
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        *object = nullptr;
        if (!((interfaceId == IID_IUnknown) || ... || (interfaceId == ids)) || IsHidden(interfaceId)) {
            return E_NOINTERFACE;
        }
        this->AddRef();
        *object = static_cast<Interface*>(this);
        return S_OK;
    }
};

template <class Class, class... Arguments>
Reference<Class> Make(Arguments&&... arguments) {
    return Reference<Class>(new Class(std::forward<Arguments>(arguments)...));
}

// The body of a method that makes an object. `make` gives a Reference, which is empty when it can't.
template <class Interface, class Maker>
HRESULT Create(const char* method, Interface** result, Maker make) {
    *result = nullptr;
    if (MustFail(method)) return E_FAIL;
    *result = make().release();
    return *result ? S_OK : E_INVALIDARG;
}

}  // namespace win::d3d11
