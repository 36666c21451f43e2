#pragma once

#include <cstdint>

// The plain types that Windows functions and the engine's records share. Wide text is UTF-16 in char16_t.
namespace win {

using BOOL = int32_t;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using HRESULT = int32_t;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

using HANDLE = void*;
using HMODULE = struct Module*;
using HWND = struct Window*;
using HDC = struct DeviceContext*;
using HMONITOR = struct Monitor*;
using HICON = struct Icon*;
using HCURSOR = HICON;
using HMENU = struct Menu*;
using HGDIOBJ = struct GdiObject*;

struct RECT {
    LONG left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RECT&) const = default;
};

struct POINT {
    LONG x = 0, y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    LONG cx = 0, cy = 0;
    bool operator==(const SIZE&) const = default;
};

struct GUID {
    uint32_t Data1 = 0;
    uint16_t Data2 = 0, Data3 = 0;
    uint8_t Data4[8] = {};
    bool operator==(const GUID&) const = default;
};

}  // namespace win
