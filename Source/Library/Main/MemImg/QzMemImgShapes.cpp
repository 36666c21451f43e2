/*
 * Draws boxes, lines, circles and ovals by breaking them into rectangles of one colour, often a
 * single pixel high. A shape makes a ShapePainter, which brightens the colour and settles how to
 * blend, gives up if that painter has nothing to draw, and then hands its pieces to Fill, which
 * clips them. Filling columns is the exception: it builds one row of colours and repeats it
 * downward. Large circles and ovals take a different walk, limited to the rows of the draw area.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "QzMemImg.h"
#include "QzMemImgSpan.h"
#include "QzRect.h"
#include "QzShapeSpans.h"

// Boxes, lines, circles and ovals.
namespace qz {

namespace {

// Fills rectangles with one colour, as far as they can be seen.
class ShapePainter {
public:
    // The colour is brightened once here, because SpanPainter takes it as it stands. The
    // destination is held by reference and must outlive the painter.
    ShapePainter(const MemImg& destination, uint32_t color)
        : destination_(destination),
          drawArea_(VisiblePart(destination, INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX)),
          painter_(destination, BrightenedColor(destination, color, 256)) {}

    explicit operator bool() const { return static_cast<bool>(painter_); }
    const RECT& DrawArea() const { return drawArea_; }

    // The right column and the bottom row are not drawn themselves. The rectangle may lie outside
    // the image, as it is clipped before Pixel turns its corner into an address.
    void Fill(int64_t left, int64_t top, int64_t right, int64_t bottom) const {
        const RECT visible = VisiblePart(destination_, left, top, right, bottom);
        if (IsEmptyRect(visible)) return;
        const MemImgBase& base = *destination_.base;
        SpanRows rows{.destination = destination_.Pixel(visible.left, visible.top),
                      .destinationPitch = base.pitch,
                      .width = visible.right - visible.left,
                      .height = visible.bottom - visible.top};
        // An RGB16 painter writes colours side by side, which would run over the alpha between
        // them on an image that has it. RGB32 pixels are as large with alpha as without, so their
        // rows can be painted in one go.
        if (base.colorType == MemImgColorType::RGB32 || !base.hasAlpha) {
            painter_.Paint(rows);
            return;
        }
        // Colours of 2 bytes stand 4 bytes apart here: each column of them is drawn by itself.
        for (; rows.width > 0; --rows.width, rows.destination += base.pixelBytes) {
            SpanRows column = rows;
            column.width = 1;
            painter_.Paint(column);
        }
    }

private:
    const MemImg& destination_;
    RECT drawArea_;
    SpanPainter painter_;
};

// Calls run(start, length, row) for every straight piece of a line that goes `along` one way and, less far, `across`
// the other.
template <class Run>
void ForEachRun(int along, int across, Run run) {
    // Starting at half the length centers the steps. For 5 along and 2 across the runs are (0, 2,
    // 0), (2, 2, 1) and (4, 1, 2): 5 pixels, without the end point. A length of 0 gives no run.
    // `across` must not be the larger one, because the row moves by at most 1 for each pixel.
    const int length = std::abs(along), rise = std::abs(across);
    int error = length / 2, start = 0, row = 0;
    for (int i = 1; i <= length; ++i) {
        error += rise;
        // The last pixel closes its run even when the row doesn't change there.
        if (error < length && i < length) continue;
        run(start, i - start, row);
        start = i;
        if (error >= length) {
            error -= length;
            ++row;
        }
    }
}

}  // namespace

void MemImgFillBox(const MemImg& destination, const RECT* rect, uint32_t color) {
    if (destination.base->hasAlpha) return;
    const ShapePainter painter(destination, color);
    if (!painter) return;
    const RECT box = rect ? *rect : RECT{0, 0, destination.width, destination.height};
    // The corners may come in either order, but VisiblePart clips each side by itself and doesn't
    // sort them.
    painter.Fill(std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
                 std::max(box.top, box.bottom));
}

void MemImgFillColumns(const MemImg& destination, const RECT& rect, std::span<const uint32_t> colors) {
    const MemImgBase& base = *destination.base;
    if (base.hasAlpha) return;
    const SpanPainter painter(destination, std::nullopt);
    const auto [top, bottom] = std::minmax(rect.top, rect.bottom);
    const RECT visible = VisiblePart(destination, rect.left, top, rect.right, bottom);
    if (!painter || IsEmptyRect(visible)) return;
    std::vector<uint8_t> row;
    // Colours count from rect.left, so the clipped ones are skipped: with rect.left at -3 and a
    // draw area from 0, the first one taken has index 3. The span must reach as far as the visible
    // right edge.
    for (const uint32_t color : colors.subspan(visible.left - rect.left, Width(visible))) {
        const uint32_t pixel = BrightenedColor(destination, color, 256);
        const auto* bytes = reinterpret_cast<const uint8_t*>(&pixel);
        row.insert(row.end(), bytes, bytes + base.pixelBytes);
    }
    // The source pitch stays 0, so the same row of colours is read again for every row of the box.
    painter.Paint({.destination = destination.Pixel(visible.left, visible.top),
                   .destinationPitch = base.pitch,
                   .source = row.data(),
                   .width = Width(visible),
                   .height = Height(visible)});
}

void MemImgDrawLine(const MemImg& destination, int x1, int y1, int x2, int y2, uint32_t color) {
    const ShapePainter painter(destination, color);
    Line line{x1, y1, x2, y2};
    if (!painter || !ClipLine(line, painter.DrawArea())) return;

    const int width = line.x2 - line.x1, height = line.y2 - line.y1;
    // A run of pixels along one axis: `start` and `length` count from the start of the line, whatever its direction.
    const auto piece = [](int from, int direction, int start, int length) {
        // Going left or up, the run is mirrored and its ends trade places. From 10, a start of 2
        // and a length of 3 cover the pixels 8, 7 and 6, which is 6 up to but not including 9.
        return direction < 0 ? std::pair(from - start - length + 1, from - start + 1)
                             : std::pair(from + start, from + start + length);
    };
    // Walking the longer axis leaves no gaps. Each run is one pixel thick and no two overlap, so
    // blending touches a pixel just once.
    const bool flat = std::abs(width) >= std::abs(height);
    ForEachRun(flat ? width : height, flat ? height : width, [&](int start, int length, int row) {
        const auto [left, right] = flat ? piece(line.x1, width, start, length) : piece(line.x1, width, row, 1);
        const auto [top, bottom] = flat ? piece(line.y1, height, row, 1) : piece(line.y1, height, start, length);
        painter.Fill(left, top, right, bottom);
    });
}

void MemImgDrawLines(const MemImg& destination, std::span<const MemImgLineRecord> lines) {
    for (const auto& [x1, y1, x2, y2, color] : lines) MemImgDrawLine(destination, x1, y1, x2, y2, color);
}

void MemImgDrawCircle(const MemImg& destination, int x, int y, int radius, uint32_t color, bool fill) {
    // MemImgDrawOval draws nothing for a radius of 0, so a filled circle of that size stays here
    // and becomes one pixel. A negative radius draws nothing when filled.
    if (radius > longestWalk || (fill && radius > 0)) {
        MemImgDrawOval(destination, x, y, radius, radius, color, fill);
        return;
    }
    const ShapePainter painter(destination, color);
    if (!painter) return;
    const auto point = [&](int64_t dx, int64_t dy) { painter.Fill(x + dx, y + dy, x + dx + 1, y + dy + 1); };
    if (fill && radius == 0) {
        point(0, 0);
    } else if (!fill) {
        ForEachCirclePoint(radius, point);
    }
}

void MemImgDrawOval(const MemImg& destination, int x, int y, int radiusX, int radiusY, uint32_t color, bool fill) {
    const ShapePainter painter(destination, color);
    if (!painter || radiusX == 0 || radiusY == 0) return;
    if (const double width = std::abs(static_cast<double>(radiusX)), height = std::abs(static_cast<double>(radiusY));
        std::max(width, height) > longestWalk) {
        const RECT& area = painter.DrawArea();
        // The radii were made positive as doubles, because the smallest int has no positive
        // counterpart. The area's rows are given relative to the center, in 64 bits so that the
        // difference can't overflow.
        ForEachLargeOvalRun(width, height, fill, int64_t{area.top} - y, int64_t{area.bottom} - y,
                            [&](int64_t row, int64_t left, int64_t right) {
                                painter.Fill(x + left, y + row, x + right + 1, y + row + 1);
                            });
    } else if (fill) {
        ForEachOvalRow(radiusX, radiusY, [&](int64_t row, int64_t halfWidth) {
            // The half width counts from the center pixel, and Fill stops before its right side,
            // hence the 1: a half width of 2 fills 5 pixels.
            painter.Fill(x - halfWidth, y + row, x + halfWidth + 1, y + row + 1);
        });
    } else {
        ForEachOvalPoint(radiusX, radiusY,
                         [&](int64_t dx, int64_t dy) { painter.Fill(x + dx, y + dy, x + dx + 1, y + dy + 1); });
    }
}

}  // namespace qz
