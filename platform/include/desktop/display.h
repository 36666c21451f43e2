#pragma once

#include "types.h"

// Monitors and their modes.
//
// A mode that a program sets never reaches the hardware: the monitor keeps its own, and a window that covers it is
// scaled up to it. Everything that is asked of the monitor answers in the mode that was set.
namespace win {

struct MONITORINFO {
    DWORD cbSize = sizeof(MONITORINFO);
    RECT rcMonitor, rcWork;
    DWORD dwFlags = 0;
};
struct MONITORINFOEXW : MONITORINFO {
    MONITORINFOEXW() { cbSize = sizeof(MONITORINFOEXW); }
    char16_t szDevice[32] = {};
};
constexpr DWORD MONITORINFOF_PRIMARY = 1;

using MONITORENUMPROC = BOOL (*)(HMONITOR monitor, HDC context, RECT* area, LPARAM data);
BOOL EnumDisplayMonitors(HDC context, const RECT* clip, MONITORENUMPROC procedure, LPARAM data);
// Fills a MONITORINFO or, where cbSize says so, a MONITORINFOEXW.
BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info);

constexpr int MDT_EFFECTIVE_DPI = 0;
HRESULT GetDpiForMonitor(HMONITOR monitor, int type, UINT* x, UINT* y);

struct DISPLAY_DEVICEW {
    DWORD cb = sizeof(DISPLAY_DEVICEW);
    char16_t DeviceName[32] = {};
    char16_t DeviceString[128] = {};
    DWORD StateFlags = 0;
};
BOOL EnumDisplayDevicesW(const char16_t* device, DWORD index, DISPLAY_DEVICEW* info, DWORD flags);

struct DEVMODEW {
    WORD dmSize = sizeof(DEVMODEW);
    DWORD dmFields = 0;
    DWORD dmBitsPerPel = 0, dmPelsWidth = 0, dmPelsHeight = 0, dmDisplayFrequency = 0;
};
constexpr DWORD DM_BITSPERPEL = 0x40000, DM_PELSWIDTH = 0x80000, DM_PELSHEIGHT = 0x100000;
constexpr DWORD DM_DISPLAYFREQUENCY = 0x400000;

constexpr DWORD ENUM_CURRENT_SETTINGS = 0xFFFFFFFF;
BOOL EnumDisplaySettingsW(const char16_t* device, DWORD index, DEVMODEW* mode);

constexpr DWORD CDS_FULLSCREEN = 4;
constexpr LONG DISP_CHANGE_SUCCESSFUL = 0, DISP_CHANGE_FAILED = -1, DISP_CHANGE_BADMODE = -2;
// The mode has a size; its other values count when dmFields names them. Without a mode every monitor gets its own back.
LONG ChangeDisplaySettingsW(const DEVMODEW* mode, DWORD flags);
LONG ChangeDisplaySettingsExW(const char16_t* device, const DEVMODEW* mode, HWND, DWORD flags, void*);

constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1;
int GetSystemMetrics(int index);

}  // namespace win
