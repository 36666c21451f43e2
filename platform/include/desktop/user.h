#pragma once

#include "display.h"
#include "messages.h"
#include "types.h"

// Windows, their messages, and what a program has of the desktop through them: mouse, keyboard, touch, clipboard.
//
// A window is active from its creation on. Its frame is as wide as its style says, whatever the desktop draws around
// it.
namespace win {

using HBRUSH = HGDIOBJ;
using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
using TIMERPROC = void (*)(HWND window, UINT message, uintptr_t id, DWORD time);

// The small numbers that stand for a resource or a system object where a name could stand.
inline const char16_t* MAKEINTRESOURCEW(int id) {
    return reinterpret_cast<const char16_t*>(static_cast<uintptr_t>(id));
}

// Classes

struct WNDCLASSEXW {
    UINT cbSize = sizeof(WNDCLASSEXW);
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    HMODULE hInstance = nullptr;
    HICON hIcon = nullptr;
    HCURSOR hCursor = nullptr;
    HBRUSH hbrBackground = nullptr;
    const char16_t* lpszClassName = nullptr;
};
constexpr UINT CS_VREDRAW = 1, CS_HREDRAW = 2;

WORD RegisterClassExW(const WNDCLASSEXW* windowClass);  // 0 on failure
BOOL UnregisterClassW(const char16_t* name, HMODULE instance);
constexpr int GCL_HICON = -14;
uintptr_t SetClassLongW(HWND window, int index, LPARAM value);

// Windows

constexpr DWORD WS_OVERLAPPED = 0, WS_MAXIMIZEBOX = 0x10000, WS_MINIMIZEBOX = 0x20000, WS_THICKFRAME = 0x40000,
                WS_SYSMENU = 0x80000, WS_DLGFRAME = 0x400000, WS_BORDER = 0x800000, WS_CAPTION = 0xC00000,
                WS_MAXIMIZE = 0x1000000, WS_VISIBLE = 0x10000000, WS_CHILD = 0x40000000, WS_POPUP = 0x80000000;
constexpr DWORD WS_EX_TOPMOST = 0x8, WS_EX_TOOLWINDOW = 0x80, WS_EX_WINDOWEDGE = 0x100;

HWND CreateWindowExW(DWORD extendedStyle, const char16_t* className, const char16_t* title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HMENU menu, HMODULE instance, void* data);
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);
// A window of this class, also one of another running program.
HWND FindWindowW(const char16_t* className, const char16_t* title);

constexpr int SW_SHOWMAXIMIZED = 3, SW_SHOW = 5, SW_MINIMIZE = 6;
BOOL ShowWindow(HWND window, int command);
BOOL UpdateWindow(HWND window);
BOOL BringWindowToTop(HWND window);
HWND SetActiveWindow(HWND window);
BOOL SetForegroundWindow(HWND window);
HWND GetDesktopWindow();  // no window of this program: it serves only as an owner
HWND GetForegroundWindow();
DWORD GetWindowThreadProcessId(HWND window, DWORD* process);
BOOL AttachThreadInput(DWORD thread, DWORD to, BOOL attach);

// WM_MOVE and WM_SIZE are sent before these return, each only when its value changed.
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(intptr_t{-1});
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(intptr_t{-2});
constexpr UINT SWP_NOSIZE = 0x1, SWP_NOMOVE = 0x2, SWP_NOZORDER = 0x4, SWP_NOREDRAW = 0x8, SWP_NOACTIVATE = 0x10,
               SWP_FRAMECHANGED = 0x20;
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
BOOL GetWindowRect(HWND window, RECT* outer);
BOOL GetClientRect(HWND window, RECT* client);
BOOL ClientToScreen(HWND window, POINT* point);
BOOL AdjustWindowRectEx(RECT* clientToOuter, DWORD style, BOOL menu, DWORD extendedStyle);

constexpr int GWL_STYLE = -16, GWL_EXSTYLE = -20;
LONG SetWindowLongW(HWND window, int index, LONG value);
LONG GetWindowLongW(HWND window, int index);
BOOL SetWindowTextW(HWND window, const char16_t* title);

// Messages

struct MSG {
    HWND hwnd = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
};

constexpr UINT PM_NOREMOVE = 0, PM_REMOVE = 1;
inline const HWND threadMessagesOnly = reinterpret_cast<HWND>(intptr_t{-1});
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
BOOL TranslateMessage(const MSG* message);
LRESULT DispatchMessageW(const MSG* message);
BOOL IsDialogMessageW(HWND dialog, MSG* message);
BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);
LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TIMERPROC procedure);
BOOL KillTimer(HWND window, uintptr_t id);

struct PAINTSTRUCT {
    HDC hdc = nullptr;
    BOOL fErase = 0;
    RECT rcPaint;
};
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

constexpr UINT MB_OK = 0, MB_OKCANCEL = 1, MB_YESNO = 4;
constexpr UINT MB_ICONERROR = 0x10, MB_ICONQUESTION = 0x20, MB_ICONWARNING = 0x30, MB_ICONINFORMATION = 0x40;
constexpr int IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7;
int MessageBoxW(HWND owner, const char16_t* text, const char16_t* title, UINT type);

// Mouse and keyboard

BOOL GetCursorPos(POINT* position);
BOOL SetCursorPos(int x, int y);
BOOL ClipCursor(const RECT* area);  // null frees it
HCURSOR SetCursor(HCURSOR cursor);
int ShowCursor(BOOL show);  // the display count: it starts at 0, and below 0 the cursor is hidden
inline const char16_t* const IDC_ARROW = MAKEINTRESOURCEW(32512);
HCURSOR LoadCursorW(HMODULE instance, const char16_t* name);
HICON LoadIconW(HMODULE instance, const char16_t* name);

BOOL GetKeyboardState(BYTE* keys);  // 256 bytes by virtual key; bit 7 is set while the key is down

// Touch

using HTOUCHINPUT = struct TouchReport*;
struct TOUCHINPUT {
    LONG x = 0, y = 0;  // hundredths of a pixel on the screen
    DWORD dwID = 0;
    DWORD dwFlags = 0;
    DWORD dwTime = 0;
};
constexpr DWORD TOUCHEVENTF_MOVE = 1, TOUCHEVENTF_DOWN = 2, TOUCHEVENTF_UP = 4;
BOOL RegisterTouchWindow(HWND window, DWORD flags);
BOOL GetTouchInputInfo(HTOUCHINPUT report, UINT count, TOUCHINPUT* points, int pointSize);
BOOL CloseTouchInputHandle(HTOUCHINPUT report);

// Clipboard

constexpr UINT CF_UNICODETEXT = 13;
BOOL OpenClipboard(HWND window);
BOOL CloseClipboard();
BOOL EmptyClipboard();
BOOL IsClipboardFormatAvailable(UINT format);
HANDLE GetClipboardData(UINT format);               // stays the clipboard's
HANDLE SetClipboardData(UINT format, HANDLE data);  // a block of GlobalAlloc; the clipboard's from now on

// The system's settings

constexpr UINT SPI_SETSCREENSAVEACTIVE = 0x11, SPI_GETFOREGROUNDLOCKTIMEOUT = 0x2000,
               SPI_SETFOREGROUNDLOCKTIMEOUT = 0x2001;
constexpr UINT SPIF_SENDCHANGE = 2;
BOOL SystemParametersInfoW(UINT action, UINT value, void* pointer, UINT flags);

}  // namespace win
