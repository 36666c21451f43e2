#pragma once

#include "QzMemImgFetch.h"
#include "QzMemImgSpan.h"

namespace qz {

// Truncates a position toward zero, and clamps it to a range far larger than any image.
int64_t ToTexelUnits(double value);

// Copies a source that lies slanted on the destination: each row of pixels shows the texels along a line.
class TexelPainter {
public:
    TexelPainter(const MemImg& destination, const MemImg& source, bool transparent, const MemImg* blendImage,
                 const SpanCopyRules& rules = {});

    explicit operator bool() const { return static_cast<bool>(painter_); }

    // From (x, y) on, `count` pixels to the right. Pixels whose texel lies outside the source stay as they are.
    void PaintLine(int x, int y, int count, TexelLine line) const;
    // The whole source, as MemImgBlitRotated places it without mirroring. It may be called on a painter that converts
    // to false.
    void PaintRotated(int x, int y, float angle, float scaleX, float scaleY) const;

private:
    const MemImg& destination_;
    const MemImg& source_;
    const MemImg* blendImage_;
    SpanPainter painter_;
};

}  // namespace qz
