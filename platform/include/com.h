#pragma once

#include <atomic>

#include "types.h"

// Objects that are asked for by a class id and used through their interfaces.
namespace win {

inline constexpr HRESULT S_OK = 0, S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
inline constexpr HRESULT E_POINTER = static_cast<HRESULT>(0x80004003);
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);
inline constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = static_cast<HRESULT>(0x80040154);

constexpr bool FAILED(HRESULT result) { return result < 0; }

inline constexpr GUID IID_IUnknown{0x7D000001};

struct IUnknown {
    virtual HRESULT QueryInterface(const GUID& interfaceId, void** object) = 0;
    virtual DWORD AddRef() = 0;
    virtual DWORD Release() = 0;

protected:
    ~IUnknown() = default;
};

// An object that is deleted with its last reference. It begins with one.
template <class Interface>
class ReferenceCounted : public Interface {
public:
    DWORD AddRef() override { return ++references_; }
    DWORD Release() override {
        const DWORD left = --references_;
        if (left == 0) delete this;
        return left;
    }

protected:
    virtual ~ReferenceCounted() = default;

private:
    std::atomic<DWORD> references_ = 1;
};

// A class that CoCreateInstance knows. A new one is listed in com.cpp.
struct ComClass {
    GUID id;
    IUnknown* (*create)();
};

inline constexpr DWORD COINIT_MULTITHREADED = 0, COINIT_APARTMENTTHREADED = 2;
inline constexpr DWORD CLSCTX_INPROC_SERVER = 1;

HRESULT CoInitializeEx(void* reserved, DWORD mode);
void CoUninitialize();
HRESULT CoCreateInstance(const GUID& classId, IUnknown* outer, DWORD context, const GUID& interfaceId, void** object);

}  // namespace win
