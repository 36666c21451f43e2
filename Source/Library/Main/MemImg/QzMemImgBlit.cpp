#include <algorithm>
#include <cstring>
#include <vector>

#include "QzMemImg.h"
#include "QzMemImgFetch.h"
#include "QzMemImgSpan.h"
#include "QzMemImgTransStream.h"
#include "QzRect.h"

// Copies that stay upright: as they are, or stretched.
namespace qz {

namespace {

// Goes along one side of the destination and tells which pixel of the source each of its pixels shows: the nearest
// without rounding, where a pixel of the source covers a whole number of 65536ths.
class ScaledSide {
public:
    ScaledSide(int64_t from, int64_t to, int first, int sourceSize) : last_(sourceSize - 1), mirrored_(to < from) {
        const int64_t start = std::min(from, to);
        covered_ = std::max<int64_t>(((std::max(from, to) - start) << 16) / sourceSize, 1);
        pixel_ = ((first - start) << 16) / covered_;
        rest_ = ((first - start) << 16) % covered_;
        pixelStep_ = 65536 / covered_;
        restStep_ = 65536 % covered_;
    }

    int Next() {
        const auto pixel = static_cast<int>(std::min<int64_t>(pixel_, last_));
        pixel_ += pixelStep_;
        rest_ += restStep_;
        if (rest_ >= covered_) {
            rest_ -= covered_;
            ++pixel_;
        }
        return mirrored_ ? last_ - pixel : pixel;
    }

private:
    int64_t covered_, pixel_, rest_;
    int64_t pixelStep_, restStep_;
    int last_;
    bool mirrored_;
};

}  // namespace

void MemImgBlit(const MemImg& destination, const MemImg& source, int x, int y, bool transparent,
                const MemImg* blendImage) {
    const RECT visible = VisiblePart(destination, x, y, int64_t{x} + source.width, int64_t{y} + source.height);
    if (IsEmptyRect(visible)) return;
    const SpanPainter painter(destination, source, transparent, blendImage, {.alphaAsItStands = true});
    if (!painter) return;
    if (source.base->transStreamValid && transparent && CanWalkTransStream(source, visible)) [[unlikely]] {
        PaintByTransStream(painter, destination, source, x, y, blendImage);
        return;
    }
    const int sourceX = visible.left - x, sourceY = visible.top - y;
    painter.Paint({.destination = destination.Pixel(visible.left, visible.top),
                   .destinationPitch = destination.base->pitch,
                   .source = source.Pixel(sourceX, sourceY),
                   .sourcePitch = source.base->pitch,
                   .weights = blendImage ? blendImage->Pixel(sourceX, sourceY) : nullptr,
                   .weightPitch = blendImage ? blendImage->base->pitch : 0,
                   .width = visible.right - visible.left,
                   .height = visible.bottom - visible.top});
}

void MemImgBlitScaled(const MemImg& destination, const MemImg& source, const RECT& rect, bool transparent,
                      const MemImg* blendImage) {
    if (int64_t{rect.right} - rect.left == source.width && int64_t{rect.bottom} - rect.top == source.height) {
        MemImgBlit(destination, source, rect.left, rect.top, transparent, blendImage);
        return;
    }
    const RECT visible = VisiblePart(destination, std::min(rect.left, rect.right), std::min(rect.top, rect.bottom),
                                     std::max(rect.left, rect.right), std::max(rect.top, rect.bottom));
    if (IsEmptyRect(visible)) return;
    const SpanPainter painter(destination, source, transparent, blendImage,
                              {.ontoAlpha = true, .emptyStaysOut = true, .alphaAsItStands = true});
    if (!painter) return;

    const int width = visible.right - visible.left;
    const int pixelBytes = source.base->pixelBytes;
    ScaledSide across(rect.left, rect.right, visible.left, source.width);
    ScaledSide down(rect.top, rect.bottom, visible.top, source.height);
    // They stay from draw to draw, which would else spend more on memory than on a small picture.
    static std::vector<int> columns;
    static std::vector<uint8_t> fetched, weights;
    columns.resize(width);
    fetched.resize(static_cast<size_t>(width) * pixelBytes);
    weights.resize(blendImage ? width : 0);
    for (int& column : columns) column = across.Next();
    int fetchedRow = -1;
    for (int y = visible.top; y < visible.bottom; ++y) {
        const int row = down.Next();
        uint8_t* line = destination.Pixel(visible.left, y);
        if (painter.JustCopies()) {
            if (row == fetchedRow) {
                std::memcpy(line, line - destination.base->pitch, fetched.size());
            } else {
                FetchColumns(line, pixelBytes, source.Row(row), columns.data(), width);
            }
            fetchedRow = row;
            continue;
        }
        if (row != fetchedRow) {
            FetchColumns(fetched.data(), pixelBytes, source.Row(row), columns.data(), width);
            if (blendImage) FetchColumns(weights.data(), 1, blendImage->Row(row), columns.data(), width);
            fetchedRow = row;
        }
        painter.Paint({.destination = line,
                       .source = fetched.data(),
                       .weights = blendImage ? weights.data() : nullptr,
                       .width = width});
    }
}

}  // namespace qz
