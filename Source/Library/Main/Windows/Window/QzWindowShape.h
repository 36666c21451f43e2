#pragma once

#include <cstdint>

#include "QzWinAPI.h"

// A main window that lets the desktop through: outside a region, or where its picture is transparent. For the latter
// see UpdateLayeredWindowFromBackBuffer.
namespace qz {

// The window keeps what isn't black in the picture, from the corner of its frame; without a name it is whole again.
// Also before the start. 0, or -1 when the picture can't be loaded.
int SetWindowRegionImage(const char* fileName);
int SetWindowRegionImageW(const char16_t* fileName);

// The pixels that have a byte other than 0, for DeleteObject.
win::HRGN BuildRegionFromImage(int width, int height, const uint8_t* pixels, int pitch, int bytesPerPixel);

// For the window's own files.
bool HasWindowRegion();
void ApplyWindowRegion(win::HWND newWindow);
void ReleaseWindowShape();

}  // namespace qz
