#pragma once

#include "oleauto.h"

// Questions about the machine's devices. This layer has no such objects: making the locator fails.
namespace win {

struct IWbemClassObject : IUnknown {
    virtual HRESULT Get(const char16_t* property, VARIANT* value) = 0;
};
struct IEnumWbemClassObject : IUnknown {
    virtual HRESULT Next(LONG timeoutMilliseconds, DWORD count, IWbemClassObject** objects, DWORD* fetched) = 0;
};
struct IWbemServices : IUnknown {
    virtual HRESULT CreateInstanceEnum(const char16_t* className, IEnumWbemClassObject** instances) = 0;
};
struct IWbemLocator : IUnknown {
    virtual HRESULT ConnectServer(const char16_t* nameSpace, IWbemServices** services) = 0;
};

inline constexpr DWORD RPC_C_AUTHN_WINNT = 10, RPC_C_AUTHZ_NONE = 0, RPC_C_AUTHN_LEVEL_CALL = 3,
                       RPC_C_IMP_LEVEL_IMPERSONATE = 3, EOAC_NONE = 0;
HRESULT CoSetProxyBlanket(IUnknown* proxy, DWORD authentication, DWORD authorization, const char16_t* server,
                          DWORD authenticationLevel, DWORD impersonationLevel, void* identity, DWORD capabilities);

// The ids are this layer's own.
inline constexpr GUID CLSID_WbemLocator{0x7D200001}, IID_IWbemLocator{0x7D200002};

}  // namespace win
