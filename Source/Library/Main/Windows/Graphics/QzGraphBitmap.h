#pragma once

#include <cstdint>
#include <span>

#include "QzColorFormat.h"
#include "QzTypes.h"
#include "gdi.h"

// The bitmaps of Windows as sources of graphs. Each function returns 0 or a handle, and -1 on failure. An alpha bitmap
// may be null; else it has the same size, and its red part is the alpha. The bits are not needed afterwards.
namespace qz {

// A device-independent bitmap, which tells its own format.
struct DescribedBitmap {
    const win::BITMAPINFO& info;
    std::span<uint8_t> bits;
};
// As BuildGraphFromBaseImage.
int BuildGraphFromBitmap(const DescribedBitmap& bitmap, const DescribedBitmap* alphaBitmap, int reusedGraph = -1);

// These take the rows of a bitmap object, the top one first, in a format that the caller knows.

// Fills a graph from (x, y) of the bitmap on, and keeps its pixels to restore it after a lost device.
int TransferBitmapToGraph(const ColorFormat& format, const win::BITMAP& bitmap, const win::BITMAP* alphaBitmap, int x,
                          int y, int graph);
// Puts a rectangle of the bitmap at (x, y) of a graph.
int TransferBitmapRectToGraph(const ColorFormat& format, const win::BITMAP& bitmap, const win::BITMAP* alphaBitmap,
                              const RECT& area, int x, int y, int graph);

}  // namespace qz
