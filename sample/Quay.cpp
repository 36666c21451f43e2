/*
 * Lays the ground from rows of tile names and hangs lanterns on a rope between three lamps. The
 * rope, the lanterns and their glow all take their height from RopeAt, so they stay together when
 * the lamps are moved. The tiles are bare graphs without a Picture, so Draw fades the ground from
 * one daytime to the next itself. DrawFront comes after the people, so that its light falls on
 * them too.
 */
#include "Quay.h"

#include <cmath>

#include "Stage.h"

namespace {

// Each row has 20 tiles of 16 pixels, the full width of 320. A letter must occur in tileNames, as
// its position there is used as the index unchecked.
constexpr std::string_view ground[] = {
    "eEeeEEeEeeEEeEeeEEeE",
    "vVVvVvvVvVVvvVvVVvvV",
    "ggwggrggwggrgggwgrgg",
};
constexpr int groundTop = 194;

constexpr int lamps[] = {38, 160, 282};
constexpr int lampTop = 158, lampDistance = 122;

// The rope hangs from lamp to lamp.
int RopeAt(int x) {
    const double part = static_cast<double>(x - lamps[0]) / lampDistance;
    // The fraction starts anew at each lamp. The parabola is 0 there and 14 in the middle, so the
    // rope hangs at row 172 by the lamps and at 186 halfway.
    const double between = part - std::floor(part);
    return lampTop + 14 + static_cast<int>(56 * between * (1 - between));
}

template <class Visit>
void ForEachLantern(Visit visit) {
    for (int x = lamps[0] + 15; x < lamps[2]; x += 23) {
        const int next = (x - lamps[0]) % lampDistance;
        // Leaves out lanterns that would hang in front of a post: the one at 168 is only 8 pixels
        // past the lamp at 160.
        if (next > 8 && next < lampDistance - 8) visit(x, RopeAt(x) + 5);
    }
}

}  // namespace

Quay::Quay() : lamp_(PaintLamp()), lantern_(PaintLantern()), barrel_(PaintBarrel()), bush_(PaintBush()) {
    const Canvas tiles = PaintTiles();
    for (int time = 0; time < daytimeCount; ++time) {
        MakeTiles(tiles, static_cast<Daytime>(time), tileSize, tiles_[time]);
    }
}

void Quay::Draw(const Moment& now) const {
    DrawGround(now.from);
    if (now.change > 0) {
        const Blending fadesIn(qz::BlendMode::Alpha, now.change);
        DrawGround(now.to);
    }
    DrawLanterns(now);
    // The post stands in column 6 of its painting, and covers the rope's end.
    for (const int x : lamps) lamp_.Show(now, x - 6, lampTop);
    barrel_.Show(now, 106, 190);
}

void Quay::DrawGround(Daytime time) const {
    const auto& tiles = tiles_[static_cast<int>(time)];
    int y = groundTop;
    for (const std::string_view row : ground) {
        int x = 0;
        for (const char name : row) {
            qz::DrawGraphAt(x, y, tiles[tileNames.find(name)], true);
            x += tileSize;
        }
        y += tileSize;
    }
}

void Quay::DrawLanterns(const Moment& now) const {
    const uint32_t rope = qz::PackScreenColor(50, 38, 58);
    constexpr int piece = 4;
    for (int x = lamps[0]; x < lamps[2]; x += piece) {
        qz::DrawLineSegment(x, RopeAt(x), x + piece, RopeAt(x + piece), rope);
    }
    ForEachLantern([&](int x, int y) {
        // The rate stays whole, 44 to 48 swings a loop, so the loop closes; rate and start depend
        // on x, so neighbours don't sway as one.
        const double swing = 0.15 * now.Swing(44 + x % 5, x * 0.13);
        lantern_.Show(now, [&](int graph) { qz::DrawGraphRotatedF(x, y, 1, swing, graph, true); });
    });
}

void Quay::DrawFront(const Moment& now) const {
    constexpr Place bushes[] = {{-14, 222}, {14, 228}, {302, 220}, {276, 227}};
    for (const auto [x, y] : bushes) bush_.Show(now, x, y);
    if (now.dark == 0) return;
    for (const int x : lamps) {
        glow_.Shine(x, lampTop + 9, 1 + 0.02 * now.Swing(300 + x), 0.9 * now.dark, 0xFFAA54);
        // Row 211 is the foot of the lamp, the last row of its painting.
        glow_.ShineOnGround(x, 211, 44, 13, now.dark, 0xFFAA54);
    }
    ForEachLantern([&](int x, int y) { lanternGlow_.Shine(x, y, 1, now.dark, 0xFF7846); });
}
