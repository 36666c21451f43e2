#pragma once

#include "types.h"

// Drawing into windows: filled areas and bitmaps. What is drawn shows when the device context is released.
namespace win {

using HBRUSH = HGDIOBJ;
using COLORREF = DWORD;  // 0x00BBGGRR

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}

HDC GetDC(HWND window);  // of the whole screen without a window
int ReleaseDC(HWND window, HDC context);
// Of a monitor by its device name, which may be either of the first two arguments; "DISPLAY" alone is the primary one.
HDC CreateDCW(const char16_t* driver, const char16_t* device, const char16_t* output, const void* mode);
BOOL DeleteDC(HDC context);

constexpr int HORZRES = 8, VERTRES = 10, BITSPIXEL = 12, PLANES = 14, LOGPIXELSX = 88, LOGPIXELSY = 90, VREFRESH = 116,
              DESKTOPVERTRES = 117, DESKTOPHORZRES = 118;
int GetDeviceCaps(HDC context, int index);

constexpr int BLACK_BRUSH = 4, NULL_BRUSH = 5;
HGDIOBJ GetStockObject(int index);
HBRUSH CreateSolidBrush(COLORREF colour);
BOOL DeleteObject(HGDIOBJ object);
int FillRect(HDC context, const RECT* area, HBRUSH brush);

struct BITMAPINFOHEADER {
    DWORD biSize = sizeof(BITMAPINFOHEADER);
    LONG biWidth = 0;
    LONG biHeight = 0;  // negative when the top row comes first
    WORD biPlanes = 1;
    WORD biBitCount = 0;
    DWORD biCompression = 0;
    DWORD biSizeImage = 0;
    LONG biXPelsPerMeter = 0, biYPelsPerMeter = 0;
    DWORD biClrUsed = 0, biClrImportant = 0;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    DWORD bmiColors[256] = {};  // a palette of 0x00RRGGBB, or the masks of red, green and blue
};
constexpr DWORD BI_RGB = 0, BI_BITFIELDS = 3;
constexpr UINT DIB_RGB_COLORS = 0, DIB_PAL_COLORS = 1;
constexpr DWORD SRCCOPY = 0x00CC0020;

// Shows a bitmap of 16 or 32 bits in a window; enlarged pixels stay sharp. The number of rows, 0 on failure.
int StretchDIBits(HDC context, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* pixels, const BITMAPINFO* info, UINT usage, DWORD operation);

// Drawing in memory.
HDC CreateCompatibleDC(HDC context);
HGDIOBJ SelectObject(HDC context, HGDIOBJ object);  // a font or a bitmap; gives the one before it, null on failure

// Of 8, 24 or 32 bits, the top row first. Text is drawn into one of 8 bits as plain values, whatever its palette.
using HBITMAP = HGDIOBJ;
HBITMAP CreateDIBSection(HDC context, const BITMAPINFO* info, UINT usage, void** pixels, HANDLE section, DWORD offset);

struct BITMAP {
    LONG bmWidth = 0, bmHeight = 0, bmWidthBytes = 0;
    WORD bmBitsPixel = 0;
    void* bmBits = nullptr;
};
UINT GetDIBColorTable(HDC context, UINT first, UINT count, DWORD* colors);  // of the selected bitmap; how many it gave
int GetObjectW(HGDIOBJ object, int size, void* description);  // a BITMAP or a LOGFONTW; its bytes, 0 on failure

}  // namespace win
