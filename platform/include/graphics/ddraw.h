#pragma once

#include "com.h"

// Waiting for the screen to be drawn.
namespace win {

inline constexpr DWORD DDSCL_NORMAL = 8;
inline constexpr DWORD DDWAITVB_BLOCKBEGIN = 1;

struct IDirectDraw7 : IUnknown {
    virtual HRESULT Initialize(const GUID* driver) = 0;
    virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
    // Returns at the next beat of a steady clock that runs at the primary monitor's refresh rate.
    virtual HRESULT WaitForVerticalBlank(DWORD flags, HANDLE event) = 0;
};

// The ids are this layer's own.
inline constexpr GUID CLSID_DirectDraw7{0x7DD00001}, IID_IDirectDraw7{0x7DD00002};

}  // namespace win
