/*
 * Paints a row of destination pixels with texels fetched along a slanted line through the source.
 * PaintLine has KeepInside drop the pixels whose texel falls outside the source, then fetches the
 * rest in blocks into local buffers and hands these to the span painter. Positions are fixed-point
 * integers with texelShift fractional bits.
 */
#include "QzMemImgTexels.h"

#include <algorithm>
#include <cmath>

namespace qz {

namespace {

// Narrows [first, end) to the steps at which start + step * i lies in [0, size).
void KeepInside(int64_t start, int64_t step, int64_t size, int& first, int& end) {
    if (step < 0) {  // the same from the other side
        start = size - 1 - start;
        step = -step;
    }
    if (step == 0) {
        if (start < 0 || start >= size) end = first;
        return;
    }
    // Steps needed to reach `position`, rounded up and capped at `end`. With start -5, step 3 and
    // size 10, stepsTo(0) is 2 and stepsTo(10) is 5, so steps 2 to 4 remain, at 1, 4 and 7.
    const auto stepsTo = [&](int64_t position) {
        return position <= start ? 0 : std::min<int64_t>((position - start + step - 1) / step, end);
    };
    first = std::max(first, static_cast<int>(stepsTo(0)));
    end = static_cast<int>(stepsTo(size));
}

}  // namespace

int64_t ToTexelUnits(double value) {
    constexpr double most = int64_t{1} << 50;
    // Casting NaN or a double beyond the range of int64_t would be undefined.
    return std::isnan(value) ? 0 : static_cast<int64_t>(std::clamp(value, -most, most));
}

TexelPainter::TexelPainter(const MemImg& destination, const MemImg& source, bool transparent, const MemImg* blendImage,
                           const SpanCopyRules& rules)
    : destination_(destination),
      source_(source),
      blendImage_(blendImage),
      painter_(destination, source, transparent, blendImage, rules) {}

void TexelPainter::PaintLine(int x, int y, int count, TexelLine line) const {
    int first = 0, end = count;
    KeepInside(line.u, line.uStep, int64_t{source_.width} << texelShift, first, end);
    KeepInside(line.v, line.vStep, int64_t{source_.height} << texelShift, first, end);

    constexpr int atOnce = 256;
    uint8_t pixels[atOnce * 4], weights[atOnce];
    for (int i = first; i < end; i += atOnce) {
        const TexelLine part{line.u + line.uStep * i, line.v + line.vStep * i, line.uStep, line.vStep};
        const int width = std::min(atOnce, end - i);
        FetchTexels(pixels, source_.base->pixelBytes, source_.pixels, source_.base->pitch, part, width);
        // The line was cut to the source's size only, so the blend image must cover the same area.
        if (blendImage_) FetchTexels(weights, 1, blendImage_->pixels, blendImage_->base->pitch, part, width);
        painter_.Paint({.destination = destination_.Pixel(x + i, y),
                        .source = pixels,
                        .weights = blendImage_ ? weights : nullptr,
                        .width = width});
    }
}

}  // namespace qz
