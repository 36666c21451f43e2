/*
 * Fills the visible part of the destination with a rotated, scaled picture that repeats in both
 * directions. The start of each row is turned back into a position in the source, and the row is
 * cut into pieces that stay within one tile. Wrap brings the position into the picture before each
 * piece, PixelsInTile limits its length, and TexelPainter paints it.
 */
#include <algorithm>
#include <climits>
#include <cmath>

#include "QzMemImg.h"
#include "QzMemImgTexels.h"
#include "QzRect.h"

// A picture laid like turned tiles over the draw area.
namespace qz {

namespace {

int64_t Wrap(int64_t position, int64_t size) {
    const int64_t rest = position % size;
    // The remainder takes the sign of the position: -3 with size 10 leaves -3, which becomes 7.
    return rest < 0 ? rest + size : rest;
}

// How many pixels show the tile that a position lies in.
int64_t PixelsInTile(int64_t position, int64_t step, int64_t size) {
    if (step == 0) return INT_MAX;
    // The position must be wrapped already; the result is then at least 1, so the column loop
    // advances. Size 10, position 1 and step 3 give 3 pixels, at 1, 4 and 7.
    return step > 0 ? (size - 1 - position) / step + 1 : position / -step + 1;
}

}  // namespace

void MemImgDrawTiles(const MemImg& destination, const MemImg& source, double x, double y, double angle, double scale,
                     bool transparent, const MemImg* blendImage) {
    const RECT area = VisiblePart(destination, INT_MIN, INT_MIN, INT_MAX, INT_MAX);
    const TexelPainter painter(destination, source, transparent, blendImage);
    if (IsEmptyRect(area) || !painter) return;

    const int64_t width = source.width * texelUnits, height = source.height * texelUnits;
    // Dividing by the scale makes larger pictures take smaller steps: at scale 2 and angle 0, one
    // pixel is half a texel.
    const double sine = std::sin(angle) * texelUnits / scale, cosine = std::cos(angle) * texelUnits / scale;
    for (int row = area.top; row < area.bottom; ++row) {
        const double across = area.left + 0.5 - x, down = row + 0.5 - y;
        TexelLine line{.u = ToTexelUnits(across * cosine + down * sine),
                       .v = ToTexelUnits(down * cosine - across * sine),
                       .uStep = ToTexelUnits(cosine),
                       .vStep = ToTexelUnits(-sine)};
        for (int column = area.left; column < area.right;) {
            line.u = Wrap(line.u, width);
            line.v = Wrap(line.v, height);
            const auto count =
                static_cast<int>(std::min({PixelsInTile(line.u, line.uStep, width),
                                           PixelsInTile(line.v, line.vStep, height), int64_t{area.right} - column}));
            painter.PaintLine(column, row, count, line);
            column += count;
            line.u += count * line.uStep;
            line.v += count * line.vStep;
        }
    }
}

}  // namespace qz
