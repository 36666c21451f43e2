/*
 * Records which runs of an image's pixels are transparent, opaque or translucent, and paints from
 * that record. AllocateTransStream reserves the room, BuildTransStream then fills it row by row,
 * and PaintByTransStream walks it in the same order. The walk has no clipping of its own, so
 * CanWalkTransStream has to approve the copy first.
 */
#include "QzMemImgTransStream.h"

#include "QzMemImgSpan.h"
#include "QzPixelAccess.h"
#include "QzRect.h"

namespace qz {

namespace {

constexpr int longestRun = 64;
// Lengths are stored less one, so 64 fits in six bits as 63.
constexpr uint8_t lengthBits = longestRun - 1;

TransRun KindOfCode(uint8_t code) { return static_cast<TransRun>(code & ~lengthBits); }

TransRun KindOfPixel(const MemImg& image, int x, int y) {
    const MemImgBase& base = *image.base;
    const uint32_t pixel = LoadPixel(image.Pixel(x, y), base.pixelBytes);
    if (!base.hasAlpha) return pixel == base.transparentColor ? TransRun::Transparent : TransRun::Opaque;
    const uint32_t alpha = base.format->alpha.Of(pixel);
    return alpha == 0 ? TransRun::Transparent : alpha == 255 ? TransRun::Opaque : TransRun::Translucent;
}

}  // namespace

bool AllocateTransStream(MemImgBase& base) {
    if (!HasColors(base.colorType)) return true;
    // At worst every pixel is a run, and each row has its end.
    base.transStream = AllocLibBuffer<uint8_t>((static_cast<size_t>(base.width) + 1) * base.height);
    return base.transStream != nullptr;
}

void BuildTransStream(const MemImg& image) {
    uint8_t* code = image.base->transStream.get();
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0, length; x < image.width; x += length) {
            const TransRun kind = KindOfPixel(image, x, y);
            length = 1;
            // Longer runs are split: 100 opaque pixels become 0x7F for 64 and 0x63 for 36.
            while (length < longestRun && x + length < image.width && KindOfPixel(image, x + length, y) == kind)
                ++length;
            *code++ = static_cast<uint8_t>(static_cast<int>(kind) | (length - 1));
        }
        *code++ = static_cast<uint8_t>(TransRun::EndOfRow);
    }
    image.base->transStreamValid = true;
}

bool CanWalkTransStream(const MemImg& source, const RECT& visible) {
    const MemImgBase& base = *source.base;
    // Rows take varying numbers of bytes and the stream has no index to them, so a walk can only
    // start at the first pixel of the whole image.
    return base.usesTransparentColor && Width(visible) == base.width && Height(visible) == base.height;
}

void PaintByTransStream(const SpanPainter& painter, const MemImg& destination, const MemImg& source, int x, int y,
                        const MemImg* blendImage) {
    const uint8_t* code = source.base->transStream.get();
    // The inner loop stops on the end-of-row code, and the outer ++code steps over it. The width
    // is never checked here, so the stream must have been built for this image.
    for (int row = 0; row < source.height; ++row, ++code) {
        for (int column = 0; KindOfCode(*code) != TransRun::EndOfRow; ++code) {
            const int length = (*code & lengthBits) + 1;
            // Transparent runs only move the column on; opaque and translucent ones go to the same
            // painter.
            if (KindOfCode(*code) != TransRun::Transparent) {
                painter.Paint({.destination = destination.Pixel(x + column, y + row),
                               .source = source.Pixel(column, row),
                               .weights = blendImage ? blendImage->Pixel(column, row) : nullptr,
                               .width = length});
            }
            column += length;
        }
    }
}

}  // namespace qz
