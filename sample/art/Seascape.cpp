/*
 * Puts sky and sea together as bitmaps. PaintSky lays its layers from the back to the front, and
 * PaintSea then fills the rows from the horizon down with a moving mirror of what stands above.
 * The sky must therefore be in the picture before PaintSea is called. PaintOpenSea uses the same
 * helpers on a taller picture and cuts the stage out of it.
 */
#include "Seascape.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Harbour.h"
#include "SkyPainting.h"

namespace {

constexpr int sunX = 206;
constexpr uint32_t moonlight = 0x8098D0;

void PaintStars(Bitmap& sky) {
    for (int y = 0; y < horizon; ++y) {
        for (int x = 0; x < stageWidth; ++x) {
            // The second limit falls from 210 at the top to 71 above the horizon, so stars grow
            // rarer further down.
            if (Grain(x, y, 1) != 7 || Grain(y, x, 2) >= 210 - y) continue;
            sky.Lighten(x, y, Grain(x, y, 3) < 100 ? 0xFFF0D8 : 0x8FA8D8, 0.8);
        }
    }
}

void PaintMoonAt(Bitmap& sky, Spot middle) {
    sky.Shine(middle, 56, 56, moonlight, 0.55);
    // White and plaster would turn dark and blue in the light of the night, so the moon takes its
    // morning colours.
    sky.Draw(middle.x - 11, middle.y - 11, {PaintMoon(), Daytime::Morning});
}

void PaintSun(Bitmap& sky, int y) {
    Canvas disc(27, 27);
    disc.FillEllipse(13, 13, 13, 13, ink::lamp);
    sky.Draw(sunX - 13, y - 13, {disc, Daytime::Night});
    sky.Shine({sunX, y}, 80, 80, 0xFF8060, 0.4);
}

// Short strokes of light under the sun or the moon.
void PaintGlitter(Bitmap& picture, int middle, uint32_t color, double phase) {
    for (int i = 0; i < 170; ++i) {
        const double blink = std::sin(2 * std::numbers::pi * (phase + Grain(i, 4, 40) / 255.0));
        if (blink < 0.2) continue;
        const int distance = 2 + Grain(i, 1, 40) * 90 / 256;
        // The sum of two grains is mostly near the middle, which makes the path dense there and
        // loose at its sides. Grains 200 and 155 at distance 40 give 100 / 255 * 58, about 22
        // pixels.
        const double aside = (Grain(i, 2, 40) + Grain(i, 3, 40) - 255) / 255.0 * (18 + distance);
        const int half = 1 + static_cast<int>(blink * (2 + distance / 14));
        for (int u = -half; u < half; ++u) {
            picture.Lighten(middle + static_cast<int>(aside) + u, horizon + distance, color, 0.35);
        }
    }
}

void PaintMirror(Bitmap& picture, double phase) {
    for (int distance = 0; horizon + distance < picture.Height(); ++distance) {
        const double turn = 2 * std::numbers::pi * phase, light = std::max(230 - distance, 150) / 255.0;
        // Two waves that run against each other. Both make one full turn while phase goes from 0
        // to 1, which closes the loop.
        const double wave = std::sin(turn - distance * 0.88) + 0.6 * std::sin(turn + distance * 0.38);
        const int push = static_cast<int>(std::lround(wave * (0.4 + distance * 0.045)));
        for (int x = 0; x < stageWidth; ++x) {
            // Reads above the horizon and writes below it, so no row mirrors a changed one. Steps
            // of 9 / 5 squeeze the image: distance 10 shows row 121. From distance 78 the row is
            // negative, so this counts on At answering for places outside the picture.
            const uint32_t mirrored = picture.At(x + push, horizon - 1 - distance * 9 / 5);
            picture.Put(x, horizon + distance, Scaled(mirrored, light, light - 0.03, light));
        }
    }
}

}  // namespace

Bitmap PaintSky(Daytime time) {
    Bitmap sky(stageWidth, stageHeight, opaqueBlack);
    sky.Draw(0, 0, {PaintAir(), time});
    if (time == Daytime::Night) {
        PaintStars(sky);
        PaintMoonAt(sky, {sunX - 10, 44});
    } else if (time == Daytime::Evening) {
        // The disc reaches down to row 143; PaintSea later covers what lies below the horizon.
        PaintSun(sky, 130);
    }
    sky.Draw(-30, 22, {PaintCloud(100, 14), time});
    sky.Draw(226, 62, {PaintCloud(84, 40), time});
    sky.Draw(140, 84, {PaintCloud(58, 84), time});
    sky.Draw(0, 0, {PaintMountains(), time});
    return sky;
}

void PaintSea(Bitmap& picture, Daytime time, double phase) {
    PaintMirror(picture, phase);
    PaintGlitter(picture, sunX, time == Daytime::Night ? moonlight : 0xFFC890, phase);
}

Bitmap PaintOpenSea() {
    constexpr int raised = 56;  // the horizon lies so much higher than the harbour's
    Bitmap view(stageWidth, stageHeight + raised, opaqueBlack);
    view.Draw(0, 0, {PaintAir(), Daytime::Night});
    // Comes before stars, moon and clouds, so the water mirrors the bare air; the moon's light on
    // it is the glitter's work.
    PaintMirror(view, 0);
    PaintStars(view);
    // moonOverSea is measured in the finished view, and the cut below takes `raised` rows off the
    // top.
    PaintMoonAt(view, {moonOverSea.x, moonOverSea.y + raised});
    view.Draw(84, 88, {PaintCloud(84, 40), Daytime::Night});
    view.Draw(250, 70, {PaintCloud(58, 84), Daytime::Night});
    PaintGlitter(view, moonOverSea.x, moonlight, 0);
    for (int i = 0; i < 260; ++i) {
        const int x = Grain(i, 0, 3) * stageWidth / 256, distance = 2 + Grain(i, 1, 3) * 150 / 256;
        for (int u = 0; u < 3 + distance / 16; ++u) view.Lighten(x + u, horizon + distance, moonlight, 0.13);
    }
    return view.Cut(0, raised, stageWidth, stageHeight);
}
