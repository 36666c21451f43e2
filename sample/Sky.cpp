/*
 * Draws the sky from back to front: air, stars, sun, moon, clouds and gulls, and last the
 * mountains, which hide whatever is rising or setting. Each part works out from the moment whether
 * it can be seen, and returns early if not. Stars and glows are added to what lies beneath, so
 * their black pixels leave no trace. The constructor prepares all the graphs, and drawing changes
 * none of them.
 */
#include "Sky.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "SkyPainting.h"
#include "Stage.h"

namespace {

struct Cloud {
    int width, y;
    int rounds;  // in a loop
};
constexpr Cloud clouds[] = {{118, 66, 1}, {46, 92, 1}, {84, 40, 2}, {58, 84, 2}, {36, 22, 2}, {100, 14, 3}};

uint32_t StarColor(int x, int y) {
    // The limit falls from 150 at the top to 11 just above the horizon, so the stars thin out
    // downwards.
    const bool star = Grain(x, y, 1) == 7 && Grain(y, x, 2) < 150 - y;
    return !star ? 0xFF000000 : Grain(x, y, 3) < 100 ? 0xFFFFF0D8 : 0xFF8FA8D8;
}

}  // namespace

Sky::Sky()
    : air_(PaintAir()),
      mountains_(PaintMountains()),
      moon_(PaintMoon()),
      stars_(MakeGraph(stageWidth, horizon, StarColor)),
      starOrder_(MakeFromFile(
          stageWidth, horizon, [](int x, int y) { return Grain(x / 4, y / 4, 5); }, qz::LoadBlendImageGraph)) {
    for (const Cloud& cloud : clouds) clouds_.emplace_back(PaintCloud(cloud.width, cloud.y));
}

void Sky::Draw(const Moment& now) const {
    air_.Show(now, 0, 0);
    DrawStars(now);
    DrawSun(now);
    DrawMoon(now);
    DrawClouds(now);
    DrawGulls(now);
    mountains_.Show(now, 0, 0);
}

// They come out one after another, and the faintest twinkle. Now and then one falls.
void Sky::DrawStars(const Moment& now) const {
    // Rises from 30 to 54 s and falls from 80 to 92 s; the smaller of the two holds.
    const double out = std::min(now.Part(30, 54), 1 - now.Part(80, 92));
    if (out == 0) return;
    const Blending light(qz::BlendMode::Add);
    // The threshold in the star order: it sinks to 20 in full night. The swing moves it by up to
    // 14 either way, so the stars close to it come and go.
    const int faintest = static_cast<int>(255 - 235 * out + 14 * now.Swing(60));
    qz::DrawGraphWithBlendImage(0, 0, stars_, false, starOrder_, faintest, 24);

    const double fall = now.Part(63, 63.7);
    if (fall == 0 || fall == 1) return;
    // The head moves down to the left, and both strokes trail behind it, the bright one short and
    // the dim one long.
    const int x = static_cast<int>(150 - 90 * fall), y = static_cast<int>(18 + 34 * fall);
    qz::DrawLineSegment(x, y, x + 24, y - 9, qz::PackScreenColor(70, 90, 130));
    qz::DrawLineSegment(x, y, x + 9, y - 3, qz::PackScreenColor(180, 190, 220));
}

void Sky::DrawSun(const Moment& now) const {
    // The second half of the loop counts as the time before the evening, so the sun's path has no
    // break where the loop starts again. At 110 s this is -10, which puts the sun at row 75; at 0
    // it is at 108. At the switch, at 60 s, it is out of sight.
    const double seconds = now.seconds > loopSeconds / 2 ? now.seconds - loopSeconds : now.seconds;
    const double early = std::min(seconds, 0.0);
    const int x = 206, y = static_cast<int>(108 + 1.3 * seconds - 0.2 * early * early);
    if (y < -80 || y > horizon + 20) return;
    glow_.Shine(x, y, 1.2 + 0.03 * now.Swing(20), 0.75, 0xFF9050);
    qz::DrawCircleShape(x, y, 13, qz::PackScreenColor(255, 240, 190), true);
}

void Sky::DrawMoon(const Moment& now) const {
    const double way = now.Part(40, 96), shine = 1 - now.Part(78, 90);
    if (way == 0 || shine == 0) return;
    const int x = static_cast<int>(232 - 44 * way);
    // It starts at row 152, below the horizon and behind the mountains, and slows down as it
    // climbs.
    const int y = static_cast<int>(152 - 124 * std::sin(way * std::numbers::pi / 2));
    glow_.Shine(x, y, 0.9 + 0.04 * now.Swing(15), 0.5 * shine, 0x8098D0);
    // Must follow Shine, whose own Blending resets the drawing state when it ends. The graph is
    // the same at all times, so the moon keeps its colours while the light changes.
    const Blending fading(qz::BlendMode::Alpha, shine);
    qz::DrawGraphAt(x - moon_.Width() / 2, y - moon_.Height() / 2, moon_.Graph(Daytime::Morning), true);
}

void Sky::DrawClouds(const Moment& now) const {
    constexpr int way = stageWidth + 120;
    for (size_t i = 0; i < clouds_.size(); ++i) {
        const double round = now.Round(clouds[i].rounds, static_cast<double>(i) * 0.38);
        // Runs from -120 to 319. The widest cloud has 118 pixels, so its jump back to the left
        // happens out of sight.
        clouds_[i].Show(now, static_cast<int>(round * way) - 120, clouds[i].y);
    }
}

// Two strokes each, which beat and rest.
void Sky::DrawGulls(const Moment& now) const {
    // One flight in the evening and one in the morning. Each goes from beyond the right border to
    // beyond the left, so the flock never appears or vanishes in view.
    const double way = now.seconds < loopSeconds / 2 ? now.Part(3, 27) : now.Part(97, 116);
    if (way == 0 || way == 1) return;
    const uint32_t color = qz::PackScreenColor(74, 56, 92);
    for (int i = 0; i < 5; ++i) {
        const int x = static_cast<int>(340 - way * 440 + i * 15 + 3 * now.Swing(20, i * 0.2));
        const int y = static_cast<int>(54 + std::abs(i - 2) * 7 + 4 * now.Swing(14, i * 0.1));
        // Half of the time the wings beat between -2 and 2; otherwise they are held 1 pixel up.
        const bool beats = now.Swing(16, i * 0.15) > 0;
        const int wings = beats ? static_cast<int>(std::lround(2 * now.Swing(260, i * 0.3))) : 1;
        qz::DrawLineSegment(x - 3, y - wings, x, y, color);
        qz::DrawLineSegment(x, y, x + 4, y - wings, color);
    }
}
