/*
 * Draws the land with what moves and shines on it: smoke, the mill's sails, lit windows and the
 * lighthouse. The smoke comes before the land, so that the chimneys hide where it starts, and the
 * light comes last, added on top. Two graphs over the same area work together for the windows: one
 * holds their light, the other decides when each is lit. Both are computed from the list of
 * windows in the constructor, which needs the land only while it runs.
 */
#include "Village.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double reach = 9;  // of a window's light

// Zero inside the window, otherwise counted from its nearest pixel. With x at 10 and a width of 3
// it covers 10 to 12, so 8 and 14 are both 2 away.
double DistanceTo(const Window& window, int x, int y) {
    return std::hypot(std::max({window.x - x, 0, x - window.x - window.width + 1}),
                      std::max({window.y - y, 0, y - window.y - window.height + 1}));
}

// There must be at least one window, as the result of the search is dereferenced unchecked.
const Window& NearestWindow(const Land& land, int x, int y) {
    return *std::ranges::min_element(land.windows, {}, [&](const Window& each) { return DistanceTo(each, x, y); });
}

uint32_t WindowLight(const Land& land, int x, int y) {
    const double away = DistanceTo(NearestWindow(land, x, y), x, y);
    // Full light on the window itself; around it steps of a tenth, with their borders broken up by
    // the dither. At 4.5 pixels, half the reach, 4 * 0.5 gives 2 steps, so 0.2 before the dither.
    const double light = away == 0 ? 1 : std::floor(std::max(0.0, 4 * (1 - away / reach)) + Dither(x, y, 8) * 0.5) / 10;
    return 0xFF000000 | static_cast<uint32_t>(255 * light) << 16 | static_cast<uint32_t>(176 * light) << 8 |
           static_cast<uint32_t>(72 * light);
}

// Brightest along its middle and near the lighthouse.
uint32_t BeamLight(int x, int y) {
    // The factor 1.6 below, cut off at 1, gives the beam a core of even light in rows 5 to 10.
    // Along it the light fades with the square: 130 at the start, 32 halfway.
    const double across = 1 - std::abs(y - 7.5) / 8, along = 1 - x / 64.0;
    return 0xFF000000 | static_cast<uint32_t>(130 * std::min(1.0, 1.6 * across) * along * along) * 0x010101;
}

}  // namespace

Village::Village(const Land& land)
    : land_(land.painting),
      sails_(PaintSails()),
      windowLight_(MakeGraph(stageWidth, horizon, [&](int x, int y) { return WindowLight(land, x, y); })),
      windowOrder_(MakeFromFile(
          stageWidth, horizon,
          [&](int x, int y) {
              // Every pixel takes the value of its nearest window, so a window and the light
              // around it come on together. The scaling keeps the values at least 16 away from 0
              // and 255.
              const Window& window = NearestWindow(land, x, y);
              return 16 + Grain(window.x, window.y, 77) * 7 / 8;
          },
          qz::LoadBlendImageGraph)),
      beam_(MakeGraph(64, 16, BeamLight)) {}

void Village::Draw(const Moment& now) const {
    DrawSmoke(now);
    land_.Show(now, 0, 0);
    const double turn = 2 * std::numbers::pi * now.Round(14);
    sails_.Show(now, [&](int graph) { qz::DrawGraphRotatedF(millAxis.x, millAxis.y, 1, turn, graph, true); });
    DrawWindows(now);
    DrawBeacon(now);
}

void Village::DrawSmoke(const Moment& now) const {
    constexpr Place chimneys[] = {{15, 99}, {51, 117}, {122, 103}, {70, 89}};
    constexpr int puffs = 7;
    for (const auto [x, y] : chimneys) {
        for (int i = 0; i < puffs; ++i) {
            // The puffs of a chimney are a seventh of a round apart, and x shifts one chimney
            // against the next. A puff lives 7.5 seconds and is fully faded at the end, so its
            // return to the chimney isn't seen.
            const double age = now.Round(16, static_cast<double>(i) / puffs + x * 0.1);
            const int drift = static_cast<int>(age * age * 16 + 1.5 * std::sin(age * 9 + x));
            const Blending thin(qz::BlendMode::Alpha, 0.4 * (1 - age));
            qz::DrawCircleShape(x + drift, y - static_cast<int>(age * 26), 1 + static_cast<int>(age * 3),
                                qz::PackScreenColor(226, 208, 216), true);
        }
    }
}

// One after another they are lit.
void Village::DrawWindows(const Moment& now) const {
    const Blending light(qz::BlendMode::Add);
    // Sinks from 255 by day to 0 in full night, passing the windows' values one by one, and rises
    // again towards morning.
    const int border = static_cast<int>(255 * (1 - now.dark));
    qz::DrawGraphWithBlendImage(0, 0, windowLight_, false, windowOrder_, border, 16);
}

// Two beams go round, towards us and away.
void Village::DrawBeacon(const Moment& now) const {
    // The beacon starts when `dark` passes 0.4 and is at full strength from 0.9 on.
    const double strength = std::min((now.dark - 0.4) * 2, 1.0);
    if (strength <= 0) return;
    const auto [x, y] = beacon;
    const double turn = 2 * std::numbers::pi * now.Round(12);
    for (const int side : {1, -1}) {
        // 1 when the beam points at us, -1 when it points away. Its far end then lies 12 pixels
        // lower or higher, and is 44 or 12 pixels tall, which gives the turn its depth.
        const double nearness = side * std::sin(turn);
        const float endX = static_cast<float>(x + 210 * side * std::cos(turn));
        const float endY = static_cast<float>(y + 12 * nearness), half = static_cast<float>(14 + 8 * nearness);
        const Blending light(qz::BlendMode::Add, strength, 0xFFE8B0);
        qz::DrawGraphQuadF(x, y - 3, endX, endY - half, endX, endY + half, x, y + 3, beam_, false);
    }
    // The even power makes the glow swell twice in a turn, from 0.6 to 1.5, whenever one of the
    // two beams points at us.
    glow_.Shine(x, y, 0.6 + 0.9 * std::pow(std::sin(turn), 6), strength, 0xFFE8B0);
}
