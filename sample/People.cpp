/*
 * Draws the figures on the quay from the moment alone: a walker's place and step follow from the
 * seconds since his start, not from the frame before. The constructor paints each figure once, for
 * all times of the day. The fisher and the cat are drawn first, then the walkers over them.
 */
#include "People.h"

#include <cmath>

#include "FigurePainting.h"
#include "Stage.h"

namespace {

std::vector<Picture> MakeFigure(Figure figure) {
    const auto paintings = PaintFigure(figure);
    return {paintings.begin(), paintings.end()};
}

}  // namespace

People::People()
    : fisher_(PaintFigure(Figure::Fisher)[0]),
      cat_(MakeFigure(Figure::Cat)),
      walkers_{{MakeFigure(Figure::Elder), 213, 20, -13},
               {MakeFigure(Figure::Girl), 214, 113, 19},
               {MakeFigure(Figure::Dog), 215, 111.5, 19},
               {MakeFigure(Figure::Traveller), 216, 44, 16, true}} {}

void People::Draw(const Moment& now) const {
    DrawFisher(now);
    // A blink of 0.24 seconds every 4 seconds: true picks the second picture, the one with closed
    // eyes.
    cat_[now.Round(30) < 0.06].Show(now, 108, 181);
    // The list goes from row 213 to row 216, so that the nearer walkers cover the farther ones.
    for (const Walker& walker : walkers_) DrawWalker(now, walker);
}

void People::DrawFisher(const Moment& now) const {
    constexpr Place hand{213, 196}, tip{232, 176}, bait{238, 183};
    const int bob = static_cast<int>(std::lround(now.Swing(50)));
    qz::DrawLineSegment(hand.x, hand.y, tip.x, tip.y, qz::PackScreenColor(96, 64, 60));
    {
        const Blending thin(qz::BlendMode::Alpha, 0.35);
        qz::DrawLineSegment(tip.x, tip.y, bait.x, bait.y + bob, qz::PackScreenColor(255, 255, 255));
    }
    {
        const double age = now.Round(40);
        const Blending fading(qz::BlendMode::Alpha, 0.5 * (1 - age));
        qz::DrawEllipse(bait.x, bait.y, 1 + static_cast<int>(age * 9), 1 + static_cast<int>(age * 2),
                        qz::PackScreenColor(255, 236, 220), false);
    }
    qz::DrawRectangle(bait.x - 1, bait.y + bob - 1, bait.x + 1, bait.y + bob + 1, qz::PackScreenColor(226, 84, 78),
                      true);
    fisher_.Show(now, 200, 188);
}

void People::DrawWalker(const Moment& now, const Walker& walker) const {
    // Adding a loop keeps the walk going past the loop's end: the girl starts at 113, so at 5 s
    // she has walked for 12 seconds.
    const double seconds = std::fmod(now.seconds - walker.start + loopSeconds, loopSeconds);
    const int way = static_cast<int>(seconds * std::abs(walker.speed));
    // The step changes every 5 pixels, so the feet keep pace with any speed.
    const Picture& step = walker.steps[way / 5 % walker.steps.size()];
    if (way > stageWidth + step.Width()) return;
    // Both directions begin just outside the picture, so nobody pops up at its border.
    const int x = walker.speed > 0 ? way - step.Width() : stageWidth - way;
    const int middle = x + step.Width() / 2;
    {
        const Blending shadow(qz::BlendMode::Multiply);
        qz::DrawEllipse(middle, walker.feet, step.Width() / 3 + 1, 2, qz::PackScreenColor(150, 140, 180), true);
    }
    step.Show(now, x, walker.feet - step.Height() + 1, walker.speed < 0);
    if (walker.light) glow_.Shine(middle + 5, walker.feet - 14, 1, now.dark, 0xFFB060);
}
