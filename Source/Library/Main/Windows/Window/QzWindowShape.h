#pragma once

#include <cstdint>

#include "QzWinAPI.h"

// A main window that lets the desktop through: outside a region, or where its picture is transparent. For the latter
// see UpdateLayeredWindowFromBackBuffer.
namespace qz {

// Shapes the window to the pixels of the picture that aren't black, counted from the corner of its frame; without a
// name it is whole again. It may be called before the library starts. 0, or -1 when the picture can't be loaded.
int SetWindowRegionImage(const char* fileName);
int SetWindowRegionImageW(const char16_t* fileName);

// A region of the pixels that have a byte other than 0. The caller frees it with DeleteObject.
win::HRGN BuildRegionFromImage(int width, int height, const uint8_t* pixels, int pitch, int bytesPerPixel);

// For the window's own files.
bool HasWindowRegion();
void ApplyWindowRegion(win::HWND newWindow);
void ReleaseWindowShape();

}  // namespace qz
