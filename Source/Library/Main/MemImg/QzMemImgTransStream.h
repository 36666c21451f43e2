#pragma once

#include "QzMemImg.h"

// The transparency stream of an image lists the runs of its rows, so that a copy never looks at transparent pixels.
// Each byte is a run of 1 to 64 pixels: its kind in the upper two bits, its length less one in the others.
namespace qz {

class SpanPainter;

enum class TransRun : uint8_t { Transparent = 0x00, Opaque = 0x40, Translucent = 0x80, EndOfRow = 0xC0 };

bool AllocateTransStream(MemImgBase& base);  // false without memory; images without colours get none
void BuildTransStream(const MemImg& image);  // of a whole image that has room for one

// Whether the stream can be used: only for a whole image that isn't clipped. `visible` is the part that can be seen.
bool CanWalkTransStream(const MemImg& source, const RECT& visible);
void PaintByTransStream(const SpanPainter& painter, const MemImg& destination, const MemImg& source, int x, int y,
                        const MemImg* blendImage);

}  // namespace qz
