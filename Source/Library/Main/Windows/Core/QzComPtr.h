#pragma once

#include <utility>

#include "QzWinAPI.h"

namespace qz {

// Owns one reference to a COM object.
template <class Interface>
class ComPtr {
public:
    ComPtr() = default;
    ~ComPtr() { Reset(); }
    ComPtr(ComPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    ComPtr& operator=(ComPtr&& other) noexcept {
        Interface* taken = std::exchange(other.object_, nullptr);
        *Receive() = taken;
        return *this;
    }

    Interface* Get() const { return object_; }
    operator Interface*() const { return object_; }
    Interface* operator->() const { return object_; }

    void Reset() {
        if (object_) std::exchange(object_, nullptr)->Release();
    }

    // Releases the object, and gives the address for a function to store a new one in.
    Interface** Receive() {
        Reset();
        return &object_;
    }

    win::HRESULT Create(const win::GUID& classId, const win::GUID& interfaceId) {
        void* object = nullptr;
        const auto create = WinApi().CoCreateInstance;
        const win::HRESULT result =
            create ? create(classId, nullptr, win::CLSCTX_INPROC_SERVER, interfaceId, &object) : win::E_FAIL;
        *Receive() = static_cast<Interface*>(object);
        return result;
    }

    // Takes another interface of an object; false when it lacks that one.
    bool Query(win::IUnknown& from, const win::GUID& interfaceId) {
        void* object = nullptr;
        const bool has = !win::FAILED(from.QueryInterface(interfaceId, &object));
        *Receive() = has ? static_cast<Interface*>(object) : nullptr;
        return object_ != nullptr;
    }

private:
    Interface* object_ = nullptr;
};

}  // namespace qz
