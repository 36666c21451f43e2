#include <algorithm>
#include <cmath>

#include "QzMemImg.h"
#include "QzMemImgTexels.h"
#include "QzRect.h"

// Copies that are turned and scaled.
namespace qz {

namespace {

int ToPixel(int64_t fixed) { return static_cast<int>(std::clamp<int64_t>(fixed / texelUnits, INT32_MIN, INT32_MAX)); }

}  // namespace

void MemImgDrawQuad(const MemImg& destination, const MemImg& source, const std::array<POINT, 4>& corners,
                    bool transparent, const MemImg* blendImage) {
    const auto [left, right] = std::ranges::minmax(corners, {}, &POINT::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &POINT::y);
    if (IsEmptyRect(VisiblePart(destination, int64_t{left.x} - 2, int64_t{top.y} - 2, int64_t{right.x} + 4,
                                int64_t{bottom.y} + 4))) {
        return;
    }
    const MemImgTriangleVertex vertices[4] = {{corners[0].x, corners[0].y, 0, 0},
                                              {corners[1].x, corners[1].y, source.width, 0},
                                              {corners[2].x, corners[2].y, 0, source.height},
                                              {corners[3].x, corners[3].y, source.width, source.height}};
    MemImgDrawTriangle(destination, &source, {vertices[0], vertices[1], vertices[2]}, transparent, blendImage);
    MemImgDrawTriangle(destination, &source, {vertices[1], vertices[2], vertices[3]}, transparent, blendImage);
}

void MemImgBlitRotated(const MemImg& destination, const MemImg& source, int x, int y, float angle, float scaleX,
                       float scaleY, bool transparent, bool mirrorX, bool mirrorY, const MemImg* blendImage) {
    // Single precision throughout: the pixels that are hit depend on it.
    const int64_t sine = ToTexelUnits(static_cast<float>(std::sin(double{angle})) * texelUnits);
    const int64_t cosine = ToTexelUnits(static_cast<float>(std::cos(double{angle})) * texelUnits);
    const auto s = static_cast<float>(sine), c = static_cast<float>(cosine);
    const float halfWidth = static_cast<float>(source.width) * scaleX * 0.5f;
    const float halfHeight = static_cast<float>(source.height) * scaleY * 0.5f;

    struct Point {
        int64_t x, y;
    };
    const Point center{x * texelUnits, y * texelUnits};
    const Point topLeft{center.x - ToTexelUnits(c * halfWidth - s * halfHeight),
                        center.y - ToTexelUnits(c * halfHeight + s * halfWidth)};
    const Point bottomLeft{center.x - ToTexelUnits(c * halfWidth + s * halfHeight),
                           center.y + ToTexelUnits(c * halfHeight - s * halfWidth)};
    const Point bottomRight{2 * center.x - topLeft.x, 2 * center.y - topLeft.y};
    const Point topRight{2 * center.x - bottomLeft.x, 2 * center.y - bottomLeft.y};

    if (mirrorX || mirrorY) {
        std::array<Point, 4> corners{topLeft, topRight, bottomLeft, bottomRight};
        if (mirrorX) corners = {corners[1], corners[0], corners[3], corners[2]};
        if (mirrorY) corners = {corners[2], corners[3], corners[0], corners[1]};
        std::array<POINT, 4> pixels;
        std::ranges::transform(corners, pixels.begin(), [](Point p) { return POINT{ToPixel(p.x), ToPixel(p.y)}; });
        MemImgDrawQuad(destination, source, pixels, transparent, blendImage);
        return;
    }

    const auto [left, right] = std::minmax({topLeft.x, topRight.x, bottomLeft.x, bottomRight.x});
    const auto [top, bottom] = std::minmax({topLeft.y, topRight.y, bottomLeft.y, bottomRight.y});
    const RECT box = VisiblePart(destination, left / texelUnits - 2, top / texelUnits - 2, right / texelUnits + 4,
                                 bottom / texelUnits + 4);
    if (IsEmptyRect(box) || top == bottom || scaleX == 0 || scaleY == 0) return;
    const TexelPainter painter(destination, source, transparent, blendImage);
    if (!painter) return;

    // The texel under the left end of a row, exact for the first row and the one after the last.
    const int64_t fromCenterX = int64_t{box.left} - x;
    const auto texelAt = [&](int row) {
        const int64_t fromCenterY = int64_t{row} - y;
        const auto across = static_cast<float>(fromCenterX * cosine + fromCenterY * sine);
        const auto down = static_cast<float>(fromCenterY * cosine - fromCenterX * sine);
        return TexelLine{.u = ToTexelUnits(across / scaleX) + (source.width >> 1) * texelUnits,
                         .v = ToTexelUnits(down / scaleY) + (source.height >> 1) * texelUnits};
    };
    TexelLine line = texelAt(box.top);
    const TexelLine end = texelAt(box.bottom);
    const int rows = box.bottom - box.top;
    const int64_t uDown = (end.u - line.u) / rows, vDown = (end.v - line.v) / rows;
    line.uStep = ToTexelUnits(c / scaleX);
    line.vStep = ToTexelUnits(-s / scaleY);
    for (int row = box.top; row < box.bottom; ++row) {
        painter.PaintLine(box.left, row, box.right - box.left, line);
        line.u += uDown;
        line.v += vDown;
    }
}

}  // namespace qz
