/*
 * Draws the bay: the picture above the horizon is captured, laid back upside down and wavy, then
 * covered with glitter, a boat and mist. The constructor makes the graphs and puts the shore on
 * the mask screen; Draw just turns that mask on and off. So Draw must come after whatever the
 * water shall mirror, and the mask screen must stay as the constructor left it.
 */
#include "Water.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "QzMask.h"
#include "Stage.h"

namespace {

constexpr int nearShore = 202;

const Canvas boat(R"(
            k
            kE
           EkEE
          eEkEEE
          eEkEEEE
         eEEkEEEE
         eEEkEEEEE
        eEEEkEEEEEE
        eEEEkRRRRRR
       eEEEEkEEEEEEE
      eeEEEEkEEEEEEE
      eEEEEEkEEEEEEEE
     eeEEEEEkEEEEEEEE
            k
     k      k
    kjk     k   xx
    kjk     k  cCc
 kkkkkkkkkkkkkkkkkkkkkkk
  RRRRRRRRRRRRRRRRRRRRR
   rRRRRRRRRRRRRRRRRRr
    rrrrrrrrrrrrrrrrr
)");

// Banks of white that meet themselves at the sides.
uint32_t MistColor(int x, int y) {
    // The sines make 1, 2 and 5 whole waves in 160 pixels, so the left and right edges fit
    // together.
    const double around = 2 * std::numbers::pi * x / 160;
    const double bank = std::sin(around) + 0.6 * std::sin(2 * around + 1.7) + 0.4 * std::sin(5 * around + 0.4);
    const double middle = 20 + 4 * std::sin(around + 2);
    // bank lies between -2 and 2, so the divisor doesn't fall below 1.
    const double thick = std::max(0.0, 1 - std::abs(y - middle) / (9 + 4 * bank));
    return static_cast<uint32_t>(170 * thick) << 24 | 0xE8ECF4;
}

// How far the waves push what is mirrored so far before the shore.
int Wave(const Moment& now, int distance) {
    const double wave = now.Swing(42, -distance * 0.14) + 0.6 * now.Swing(25, distance * 0.06);
    // The factor grows from 0.4 at distance 0 to 2.2 at distance 40, so near water moves more.
    return static_cast<int>(std::lround(wave * (0.4 + distance * 0.045)));
}

}  // namespace

Water::Water(const Canvas& land)
    : boat_(boat), mirror_(qz::MakeEmptyGraph(stageWidth, horizon)), mist_(MakeGraph(160, 40, MistColor)) {
    // What isn't land is water.
    const int shore = MakeFromFile(
        stageWidth, stageHeight, [&](int x, int y) { return land.At(x, y) == ink::none ? 0 : 255; },
        qz::LoadMaskImageFile);
    qz::SetupMaskScreen();
    qz::PutMaskOnMaskScreen(0, 0, shore, qz::MaskCombination::Copy);
    qz::EnableMaskScreen(false);
    qz::DeleteMaskHandle(shore);
}

void Water::Draw(const Moment& now) const {
    qz::CaptureDrawTargetToGraph(0, 0, stageWidth, horizon, mirror_);
    qz::EnableMaskScreen(true);
    DrawMirror(now);
    DrawGlitter(now);
    // Boat and mist may pass in front of the land; the mask would cut them off at the shore.
    qz::EnableMaskScreen(false);
    DrawBoat(now);
    DrawMist(now);
}

// Row by row, from the horizon towards us.
void Water::DrawMirror(const Moment& now) const {
    for (int distance = 0; horizon + distance < nearShore; ++distance) {
        // Almost two rows of the picture go into one of water: distance 0 shows row horizon - 1,
        // distance 5 row horizon - 10. Beyond the top, row 0 is repeated.
        const int y = horizon + distance, mirrored = std::max(horizon - 1 - distance * 9 / 5, 0);
        const int light = 228 - distance;
        qz::SetBrightColor(light, light - 20, light);
        // Unmoved first, to fill the gap that the moved row leaves at one side.
        qz::DrawGraphPart(0, y, 0, mirrored, stageWidth, 1, mirror_, false);
        qz::DrawGraphPart(Wave(now, distance), y, 0, mirrored, stageWidth, 1, mirror_, false);
    }
    qz::SetBrightColor(255, 255, 255);
}

// Short strokes of light below the sun and the moon.
void Water::DrawGlitter(const Moment& now) const {
    const bool night = now.dark > 0.9;
    const Blending light(qz::BlendMode::Add, night ? 0.25 : 0.4, night ? 0x90A8E0 : 0xFFC890);
    // Grain gives stroke i the same place in each frame; just its length changes.
    for (int i = 0; i < 120; ++i) {
        const double blink = now.Swing(50 + i % 17, Grain(i, 4, 40) / 255.0);
        if (blink < 0.2) continue;
        const int distance = 2 + Grain(i, 1, 40) * 56 / 256;
        // The sum of two grains is more often near its middle, so the strokes crowd below the
        // light. At distance 57, the farthest, they reach up to 75 pixels aside.
        const double aside = (Grain(i, 2, 40) + Grain(i, 3, 40) - 255) / 255.0 * (18 + distance);
        const int x = 207 + static_cast<int>(aside), half = 1 + static_cast<int>(blink * (2 + distance / 10));
        const int y = horizon + distance;
        qz::DrawRectangle(x - half, y, x + half, y + 1, qz::PackScreenColor(255, 255, 255), true);
    }
}

void Water::DrawBoat(const Moment& now) const {
    const int x = static_cast<int>(now.Round(1, 0.35) * (stageWidth + 60)) - 30;
    const int waterline = 168 + static_cast<int>(std::lround(now.Swing(30)));
    for (int row = 1; row < boat_.Height(); ++row) {
        const Blending faint(qz::BlendMode::Alpha, 0.5 - row * 0.015);
        // Source rows are taken from the bottom up, and fade from 0.485 in row 1 to 0.2 in row 20.
        qz::DrawGraphPart(x - 12 + Wave(now, row), waterline + row, 0, boat_.Height() - row, boat_.Width(), 1,
                          boat_.Graph(now.change < 0.5 ? now.from : now.to), true);
    }
    const double rock = 0.05 * now.Swing(24);
    boat_.Show(now, [&](int graph) { qz::DrawGraphRotatedF(x, waterline - 9, 1, rock, graph, true); });
    glow_.Shine(x - 7, waterline - 4, 1.2, now.dark, 0xFFB060);
    glow_.ShineOnGround(x - 7, waterline + 13, 7, 11, now.dark, 0xFFB060);
}

void Water::DrawMist(const Moment& now) const {
    const double thick = 0.25 * now.dark + 0.75 * now.Part(74, 92) * (1 - now.Part(98, 112));
    if (thick == 0) return;
    const Blending thin(qz::BlendMode::Alpha, thick);
    // If Round falls from 1 to 0, the layers jump by 320 and 640 pixels, whole widths of the mist,
    // so the jump doesn't show.
    const int way = static_cast<int>(320 * now.Round(1));
    qz::FillRectWithTiledGraph(0, 126, stageWidth, 166, way, 0, 1, 0, mist_, true);
    qz::FillRectWithTiledGraph(0, 146, stageWidth, 186, 60 - 2 * way, 0, 1, 0, mist_, true);
}
