#pragma once

#include "gdi.h"

// Shaped windows. The real window stays a rectangle, and is black where the desktop would show through.
namespace win {

using HRGN = HGDIOBJ;
HRGN CreateRectRgn(int left, int top, int right, int bottom);
constexpr int RGN_OR = 2;
int CombineRgn(HRGN result, HRGN one, HRGN other, int mode);  // 0 on failure, and for any other mode
// The window keeps a copy, which counts from the corner of its frame. Null makes it whole again.
int SetWindowRgn(HWND window, HRGN region, BOOL redraw);

struct BLENDFUNCTION {
    BYTE BlendOp = 0, BlendFlags = 0, SourceConstantAlpha = 0, AlphaFormat = 0;
};
constexpr BYTE AC_SRC_ALPHA = 1;
constexpr DWORD ULW_COLORKEY = 1, ULW_ALPHA = 2;

// Moves the window and shows the 32-bit bitmap of `source` in it: with its premultiplied alpha, or without the pixels
// of the key's colour. Where the window has a caption, the bitmap's first rows lie under that.
BOOL UpdateLayeredWindow(HWND window, HDC screen, const POINT* position, const SIZE* size, HDC source,
                         const POINT* sourceCorner, COLORREF key, const BLENDFUNCTION* blend, DWORD flags);

}  // namespace win
