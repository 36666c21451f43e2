/*
 * Fills rectangles and draws circles straight into an image's pixels. Fills and circles turn the
 * colour into one pixel code, clip to the image, and leave the writing to FillRect or FillPixels,
 * which rely on positions being inside. Circles come from WalkOctant, which reports the points of
 * one eighth of the outline; DrawCircleOnBaseImage mirrors them into single points or into
 * horizontal spans.
 */
#include <cstring>
#include <vector>

#include "QzBaseImage.h"
#include "QzPixelAccess.h"
#include "QzRect.h"

// Fills and circles, mostly for the work images of fonts and filters.
namespace qz {

namespace {

void FillPixels(const BaseImage& image, int x, int y, int count, uint32_t code) {
    const int bytes = image.format.bytesPerPixel;
    uint8_t* pixel = image.Pixel(x, y);
    if (bytes == 1) {
        std::memset(pixel, static_cast<uint8_t>(code), count);
    } else if (bytes <= 4) {
        for (; count > 0; --count, pixel += bytes) StorePixel(pixel, bytes, code);
    }
}

bool MissesImage(const BaseImage& image, int x, int y, int width, int height) {
    return x >= image.width || y >= image.height || width <= 0 || height <= 0;
}

RECT ClipToImage(const BaseImage& image, int x, int y, int width, int height) {
    // Right and bottom lie just outside: 8 columns from x = -3 make -3 to 5, which is cut to 0 to
    // 5.
    RECT rect{x, y, x + width, y + height};
    ClipRectToBounds(rect, {0, 0, image.width, image.height});
    return rect;
}

void FillRect(const BaseImage& image, const RECT& rect, uint32_t code) {
    // Wider pixels have to stop here: FillPixels would write nothing, and the loop below would
    // spread an unfilled first row.
    if (IsEmptyRect(rect) || image.format.bytesPerPixel > 4) return;
    FillPixels(image, rect.left, rect.top, rect.right - rect.left, code);
    const size_t rowBytes = static_cast<size_t>(rect.right - rect.left) * image.format.bytesPerPixel;
    const uint8_t* firstRow = image.Pixel(rect.left, rect.top);
    // The first row serves as the pattern for the others, so pixels are stored singly for one row
    // at most.
    for (int y = rect.top + 1; y < rect.bottom; ++y) std::memcpy(image.Pixel(rect.left, y), firstRow, rowBytes);
}

// Walks the first octant of a circle. `draw(x, y, last)`: `last` when y is about to decrease.
template <class Draw>
void WalkOctant(int radius, Draw draw) {
    // The sign of `distance` tells whether y stays or decreases with the next x. A radius of 3
    // starts at -3 and gives (0, 3), then (1, 3) and (2, 2) with `last` set. A radius of 0 gives
    // one point, a negative one none.
    int distance = 3 - 2 * radius;
    for (int x = 0, y = radius; x <= y; ++x) {
        draw(x, y, distance >= 0);
        if (distance < 0) {
            distance += 4 * x + 6;
        } else {
            distance += 4 * (x - y) + 10;
            --y;
        }
    }
}

}  // namespace

void FillBaseImage(BaseImage& image, int red, int green, int blue, int alpha) {
    FillBaseImageRect(image, 0, 0, image.width, image.height, red, green, blue, alpha);
}

int FillBaseImageRect(BaseImage& image, int x, int y, int width, int height, int red, int green, int blue, int alpha) {
    if (MissesImage(image, x, y, width, height)) return -1;
    const uint32_t code = image.format.bytesPerPixel == 1 ? static_cast<uint32_t>(red)
                                                          : PackColorForFormat(image.format, red, green, blue, alpha);
    FillRect(image, ClipToImage(image, x, y, width, height), code);
    return 0;
}

int ClearBaseImageRect(BaseImage& image, int x, int y, int width, int height) {
    if (MissesImage(image, x, y, width, height)) return -1;
    const RECT rect = ClipToImage(image, x, y, width, height);
    const size_t rowBytes = static_cast<size_t>(rect.right - rect.left) * image.format.bytesPerPixel;
    // Works on bytes instead of a colour code, so pixels of more than 4 bytes are cleared too.
    for (int row = rect.top; row < rect.bottom; ++row) std::memset(image.Pixel(rect.left, row), 0, rowBytes);
    return 0;
}

void DrawCircleOnBaseImage(BaseImage& image, int centerX, int centerY, int radius, int red, int green, int blue,
                           int alpha, bool fill) {
    const uint32_t code = PackColorForFormat(image.format, red, green, blue, alpha);
    if (!fill) {
        const auto point = [&](int x, int y) {
            if (x >= 0 && x < image.width && y >= 0 && y < image.height) FillPixels(image, x, y, 1, code);
        };
        WalkOctant(radius, [&](int x, int y, bool) {
            // Signs and swapped axes turn one point into eight. On the axes and diagonals some
            // coincide and are written again with the same code.
            for (const int a : {x, -x}) {
                for (const int b : {y, -y}) {
                    point(centerX + a, centerY + b);
                    point(centerX + b, centerY + a);
                }
            }
        });
        return;
    }

    std::vector<bool> done(image.height);  // the first span of a row is the one that stays
    const auto span = [&](int y, int halfWidth) {
        // The range is tested first because y is the index into `done`.
        if (y < 0 || y >= image.height || done[y]) return;
        done[y] = true;
        FillRect(image, ClipToImage(image, centerX - halfWidth, y, 2 * halfWidth + 1, 1), code);
    };
    WalkOctant(radius, [&](int x, int y, bool last) {
        span(centerY + x, y);
        span(centerY - x, y);
        // Rows at distance y wait for `last`, when x is the widest for that y, while rows at
        // distance x are filled at once. For a radius of 3 the rows from the centre outwards are
        // 7, 7, 5 and 3 pixels wide.
        if (last) {
            span(centerY + y, x);
            span(centerY - y, x);
        }
    });
}

}  // namespace qz
