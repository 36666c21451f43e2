#pragma once

#include "com.h"

namespace win {

// An object that has one interface, which callers may ask for by `id`.
template <class Interface, const GUID& id = IID_IUnknown>
class SingleInterface : public ReferenceCounted<Interface> {
public:
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        *object = nullptr;
        if (interfaceId != id && interfaceId != IID_IUnknown) return E_NOINTERFACE;
        this->AddRef();
        *object = static_cast<Interface*>(this);
        return S_OK;
    }
};

}  // namespace win
