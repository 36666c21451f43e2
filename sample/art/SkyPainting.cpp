/*
 * Paints the parts of the sky in inks, so that one canvas serves for each time of day. Air and
 * mountains span the stage down to the horizon, while moon and clouds are small canvases for the
 * caller to place. Soft passages come from Dither, which mixes two inks in dots, and the irregular
 * shapes from Grain and a seed. What is left unpainted stays ink::none, so the pieces can be laid
 * over each other.
 */
#include "SkyPainting.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Stage.h"

namespace {

using namespace ink;

struct Range {
    // `foot` is a row, and `height` is a factor on Ridge, not the height of a peak in pixels.
    int seed, foot, height;
    Ink lit, shade, snow;
    int gapLeft, gapRight;  // where the sea lies open, under the sun
};

// Waves that grow smaller and quicker, each with sharp tops.
double Ridge(double x, int seed) {
    double height = 0;
    for (int i = 0; i < 5; ++i) {
        const double phase = Grain(i, 0, seed) / 128.0 * std::numbers::pi;
        // Each wave lies between -1 and 1 and has its sharp top where the sine is 0. The weights
        // 1, 1/2, 1/4 and so on keep the sum within about 1.94 either way.
        height += (1 - 2 * std::abs(std::sin(x * std::pow(1.9, i) * 0.026 + phase))) * std::pow(0.5, i);
    }
    return height;
}

void PaintRange(Canvas& canvas, const Range& range) {
    const auto top = [&](int x) {
        // 0 in the gap and 1 from 80 pixels beside it. With gapLeft 190, x = 150 gives 0.5, which
        // the next line eases to 0.75. In the gap the top is foot + 4, below the horizon, so
        // nothing is painted there.
        const double rise = std::clamp(std::max(range.gapLeft - x, x - range.gapRight) / 80.0, 0.0, 1.0);
        return range.foot + 4 - (4 + (Ridge(x, range.seed) + 1.2) * range.height) * rise * (2 - rise);
    };
    for (int x = 0; x < stageWidth; ++x) {
        // Rows count downwards, so a larger top on the right means a slope that falls to the
        // right. Left of the gap such slopes face the sun, elsewhere the opposite ones.
        const bool facesSun = (top(x + 2) > top(x - 2)) == (x < range.gapLeft);
        const int peak = static_cast<int>(top(x));
        const int snowLine = static_cast<int>(range.foot - range.height * 2.1) + Grain(x / 2, 0, range.seed) / 50;
        for (int y = peak; y < horizon; ++y) {
            const bool lit = facesSun && Dither(x, y, 16 - (y - peak) / 2);
            canvas.Put(x, y, facesSun && y < snowLine ? range.snow : lit ? range.lit : range.shade);
        }
    }
}

}  // namespace

// Stripes that go over into each other in dots.
Canvas PaintAir() {
    Canvas air(stageWidth, horizon);
    for (int y = 0; y < horizon; ++y) {
        const double height = y * 8.6 / horizon;
        const int stripe = static_cast<int>(height);
        // The first three tenths of a stripe stay plain, then dots of the next one increase. Row
        // 75 lies at 4.6, so stripe 4 gets level 7 of 16.
        const int next = static_cast<int>(std::max(height - stripe - 0.3, 0.0) / 0.7 * 16);
        for (int x = 0; x < stageWidth; ++x) {
            const int color = highestSky + stripe + Dither(x, y, next);
            // In the last stripe the dots would ask for '9', which is no ink of the sky.
            air.Put(x, y, static_cast<Ink>(std::min<int>(color, lowestSky)));
        }
    }
    return air;
}

Canvas PaintMountains() {
    Canvas mountains(stageWidth, horizon);
    PaintRange(mountains, {3, 139, 28, farRock, farShade, snow, 190, 218});
    // Painted over the far range. Its snow is nearRock, the same as its lit side, so no snow
    // shows.
    PaintRange(mountains, {8, 139, 10, nearRock, nearShade, nearRock, 172, 232});
    return mountains;
}

Canvas PaintMoon() {
    Canvas moon(23, 23);
    moon.FillEllipse(11, 11, 11, 11, plaster);
    moon.FillEllipse(10, 10, 10, 10, white);
    moon.FillEllipse(7, 8, 3, 2, plaster);
    moon.FillEllipse(14, 13, 2, 2, plaster);
    moon.FillEllipse(8, 16, 2, 1, plaster);
    moon.FillEllipse(15, 6, 1, 1, plaster);
    return moon;
}

// Heaps on a flat foot.
Canvas PaintCloud(int width, int seed) {
    Canvas heaps(width, width / 3 + 6);
    const int foot = heaps.Height() - 3;
    for (int i = 0; i < width / 4; ++i) {
        const double along = Grain(i, 1, seed) / 255.0, thick = std::sin(along * std::numbers::pi);
        const int radius = static_cast<int>(1.5 + thick * width / 13 * (0.6 + Grain(i, 3, seed) / 500.0));
        // Keeps a heap, 2 * radius to either side, within the canvas with two pixels to spare.
        const int x = static_cast<int>(2 * radius + 2 + along * (width - 4 * radius - 4));
        const int y = foot - radius / 2 - static_cast<int>(thick * Grain(i, 2, seed) / 255 * width * 0.13);
        heaps.FillEllipse(x, y, radius * 2, radius, cloudBody);
    }

    // A second canvas, because the test for edges has to read the heaps before they are coloured.
    Canvas cloud(width, heaps.Height());
    for (int y = 0; y <= foot; ++y) {
        const int height = foot - y;
        for (int x = 0; x < width; ++x) {
            if (heaps.At(x, y) == none) continue;
            const bool edge = heaps.At(x, y - 2) == none || heaps.At(x - 1, y - 1) == none;
            const int above = height - width / 12 - Grain(x / 4, 1, seed) / 64;
            const bool top = edge || Dither(x, y, above * 5);
            cloud.Put(x, y, top ? cloudTop : height < 4 && Dither(x, y, 15 - height * 4) ? cloudFoot : cloudBody);
        }
    }
    return cloud;
}
