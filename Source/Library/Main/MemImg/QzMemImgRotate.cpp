/*
 * Draws an image onto another one, turned and scaled around its middle or stretched over four
 * given corners. For a turned copy the corners are worked out first, in texel units. Without
 * mirroring, the destination is then walked row by row, and each row is led back through the
 * inverse turn to the texels under it. With mirroring, the corners are swapped, cut to pixels and
 * drawn as two triangles. Both ways stop early when nothing of the image can be seen.
 */
#include <algorithm>
#include <cmath>

#include "QzMemImg.h"
#include "QzMemImgTexels.h"
#include "QzRect.h"

// Copies that are turned and scaled.
namespace qz {

namespace {

// The division drops the fraction toward zero, so -1.5 pixels become -1. Clamping comes before the
// cast, because a large scale can put corners beyond the range of int.
int ToPixel(int64_t fixed) { return static_cast<int>(std::clamp<int64_t>(fixed / texelUnits, INT32_MIN, INT32_MAX)); }

struct FixedPoint {
    int64_t x, y;
};

// All in texel units.
struct TurnedImage {
    int64_t sine, cosine;
    std::array<FixedPoint, 4> corners;  // top left, top right, bottom left, bottom right
};

// Single precision throughout: the pixels that are hit depend on it.
TurnedImage Turn(const MemImg& source, int x, int y, float angle, float scaleX, float scaleY) {
    const int64_t sine = ToTexelUnits(static_cast<float>(std::sin(double{angle})) * texelUnits);
    const int64_t cosine = ToTexelUnits(static_cast<float>(std::cos(double{angle})) * texelUnits);
    const auto s = static_cast<float>(sine), c = static_cast<float>(cosine);
    const float halfWidth = static_cast<float>(source.width) * scaleX * 0.5f;
    const float halfHeight = static_cast<float>(source.height) * scaleY * 0.5f;

    const FixedPoint center{x * texelUnits, y * texelUnits};
    // At angle 0 the corner lies half the size up and left: a source of 4 by 2 at scale 1 gives x
    // - 2 and y - 1. After a quarter turn it is at x + 1 and y - 2, so positive angles turn
    // clockwise where y runs down.
    const FixedPoint topLeft{center.x - ToTexelUnits(c * halfWidth - s * halfHeight),
                             center.y - ToTexelUnits(c * halfHeight + s * halfWidth)};
    const FixedPoint bottomLeft{center.x - ToTexelUnits(c * halfWidth + s * halfHeight),
                                center.y + ToTexelUnits(c * halfHeight - s * halfWidth)};
    // The center is the midpoint between corners across from each other, so two of them give the
    // other two without more rounding.
    const auto opposite = [&](FixedPoint corner) {
        return FixedPoint{2 * center.x - corner.x, 2 * center.y - corner.y};
    };
    return {sine, cosine, {topLeft, opposite(bottomLeft), bottomLeft, opposite(topLeft)}};
}

}  // namespace

void MemImgDrawQuad(const MemImg& destination, const MemImg& source, const std::array<POINT, 4>& corners,
                    bool transparent, const MemImg* blendImage) {
    const auto [left, right] = std::ranges::minmax(corners, {}, &POINT::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &POINT::y);
    // The sides are widened in 64 bits, since a corner near the limits of int would overflow.
    if (IsEmptyRect(VisiblePart(destination, int64_t{left.x} - 2, int64_t{top.y} - 2, int64_t{right.x} + 4,
                                int64_t{bottom.y} + 4))) {
        return;
    }
    const MemImgTriangleVertex vertices[4] = {{corners[0].x, corners[0].y, 0, 0},
                                              {corners[1].x, corners[1].y, source.width, 0},
                                              {corners[2].x, corners[2].y, 0, source.height},
                                              {corners[3].x, corners[3].y, source.width, source.height}};
    MemImgDrawTriangle(destination, &source, {vertices[0], vertices[1], vertices[2]}, transparent, blendImage);
    // The triangles share the edge between corners 1 and 2. Corners listed around the quad,
    // instead of row by row, would make them overlap.
    MemImgDrawTriangle(destination, &source, {vertices[1], vertices[2], vertices[3]}, transparent, blendImage);
}

void MemImgBlitRotated(const MemImg& destination, const MemImg& source, int x, int y, float angle, float scaleX,
                       float scaleY, bool transparent, bool mirrorX, bool mirrorY, const MemImg* blendImage) {
    if (!mirrorX && !mirrorY) {
        return TexelPainter(destination, source, transparent, blendImage).PaintRotated(x, y, angle, scaleX, scaleY);
    }
    auto corners = Turn(source, x, y, angle, scaleX, scaleY).corners;
    // Both swaps together give the order 3, 2, 1, 0, which is half a turn, so it doesn't matter
    // which comes first.
    if (mirrorX) corners = {corners[1], corners[0], corners[3], corners[2]};
    if (mirrorY) corners = {corners[2], corners[3], corners[0], corners[1]};
    std::array<POINT, 4> pixels;
    std::ranges::transform(corners, pixels.begin(), [](FixedPoint p) { return POINT{ToPixel(p.x), ToPixel(p.y)}; });
    MemImgDrawQuad(destination, source, pixels, transparent, blendImage);
}

void TexelPainter::PaintRotated(int x, int y, float angle, float scaleX, float scaleY) const {
    const auto [sine, cosine, corners] = Turn(source_, x, y, angle, scaleX, scaleY);
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    const auto [left, right] = std::minmax({topLeft.x, topRight.x, bottomLeft.x, bottomRight.x});
    const auto [top, bottom] = std::minmax({topLeft.y, topRight.y, bottomLeft.y, bottomRight.y});
    const RECT box = VisiblePart(destination_, left / texelUnits - 2, top / texelUnits - 2, right / texelUnits + 4,
                                 bottom / texelUnits + 4);
    // An empty box would make `rows` 0 in the division below, and texelAt divides by both scales.
    if (!painter_ || IsEmptyRect(box) || top == bottom || scaleX == 0 || scaleY == 0) return;

    // The texel under the left end of a row, exact for the first row and the one after the last.
    const int64_t fromCenterX = int64_t{box.left} - x;
    const auto texelAt = [&](int row) {
        const int64_t fromCenterY = int64_t{row} - y;
        // This undoes Turn: the distance from the center is turned back by the same angle, then
        // divided by the scale. Half the source is added in whole texels, so the center of a
        // source 5 wide lies at 2.
        const auto across = static_cast<float>(fromCenterX * cosine + fromCenterY * sine);
        const auto down = static_cast<float>(fromCenterY * cosine - fromCenterX * sine);
        return TexelLine{.u = ToTexelUnits(across / scaleX) + (source_.width >> 1) * texelUnits,
                         .v = ToTexelUnits(down / scaleY) + (source_.height >> 1) * texelUnits};
    };
    TexelLine line = texelAt(box.top);
    const TexelLine end = texelAt(box.bottom);
    const int rows = box.bottom - box.top;
    // Rows in between advance by equal whole steps. The fraction that the division drops adds up
    // to less than one unit a row: a difference of 650 over 100 rows steps by 6 and is 50 units
    // short at the end.
    const int64_t uDown = (end.u - line.u) / rows, vDown = (end.v - line.v) / rows;
    // One pixel to the right is the same way through the source in each row. At angle 0 and scale
    // 2 it is half a texel across and none down.
    line.uStep = ToTexelUnits(static_cast<float>(cosine) / scaleX);
    line.vStep = ToTexelUnits(-static_cast<float>(sine) / scaleY);
    for (int row = box.top; row < box.bottom; ++row) {
        PaintLine(box.left, row, box.right - box.left, line);
        line.u += uDown;
        line.v += vDown;
    }
}

}  // namespace qz
