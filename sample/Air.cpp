/*
 * Paints a blossoming branch once, when an Air is made, and then draws it with drifting petals and
 * glowing fireflies. Nothing is stored between frames: every position is computed from the Moment
 * and from Grain, whose fixed results keep each petal and firefly on its own track.
 */
#include "Air.h"

#include <cmath>

#include "Stage.h"

namespace {

using namespace ink;

const Canvas petal(R"(
fi
ffi
 f
)");

void PaintBlossoms(Canvas& branch, int x, int y, int size, int seed) {
    for (int i = 0; i < size * 5; ++i) {
        // Points outside an ellipse twice as wide as it is high are skipped, so fewer than size *
        // 5 blossoms appear. A size of 0 or less never reaches the modulo.
        const int u = Grain(i, 0, seed) % (4 * size) - 2 * size, v = Grain(i, 1, seed) % (2 * size) - size;
        if (u * u / 4 + v * v > size * size) continue;
        branch.FillEllipse(x + u, y + v, 1, 1, v > size / 3 ? darkMauve : v > -size / 3 ? mauve : pink);
        if (Grain(i, 2, seed) < 60) branch.Put(x + u, y + v, white);
    }
}

Canvas PaintBranch() {
    constexpr int length = 110, right = 129;
    Canvas branch(right + 1, 66);
    const auto bend = [](int along) { return static_cast<int>(6 + 20 * std::sin(along * 0.016)); };
    for (int along = 0; along < length; ++along) {
        // Grows leftwards from the right edge and thins from 1 + 110 / 28 = 4 pixels to 1 at the
        // tip.
        branch.FillBox(right - along, bend(along), 2, 1 + (length - along) / 28, iron);
        // A twig that drops one pixel further below the branch with each step to the left.
        if (along > 30 && along < 60) branch.FillBox(right - along, bend(along) + along - 30, 1, 2, iron);
    }
    for (int i = 0; i < 17; ++i) {
        const int y = bend(i * 7) - 6 + Grain(i, 0, 90) % 9, size = 5 + Grain(i, 1, 90) % 4 - i / 6;
        PaintBlossoms(branch, right - 3 - i * 7, y, size, i);
    }
    // These clumps hang along the twig: at x 96 it is at y 19 and the clump at 20, at x 75 they
    // are at 45 and 44.
    for (int i = 0; i < 4; ++i) PaintBlossoms(branch, 96 - i * 7, 20 + i * 8, 6 - i, 40 + i);
    return branch;
}

}  // namespace

Air::Air() : branch_(PaintBranch()), petal_(petal) {}

void Air::Draw(const Moment& now) const {
    branch_.Show(now, stageWidth - branch_.Width() + static_cast<int>(std::lround(0.8 * now.Swing(12))), 0);
    DrawPetals(now);
    DrawFireflies(now);
}

void Air::DrawPetals(const Moment& now) const {
    for (int i = 0; i < 16; ++i) {
        // As way goes from 0 to 1, the petal travels 260 to the left and 225 down, with a small
        // flutter.
        const double way = now.Round(9 + i % 4, Grain(i, 0, 60) / 256.0);
        const double x = 330 - Grain(i, 1, 60) * 0.5 - way * 260 + 8 * std::sin(way * 20 + i);
        const double y = 10 + way * 225 + 5 * std::sin(way * 31 + i);
        petal_.Show(now, [&](int graph) {
            qz::DrawGraphRotatedF(static_cast<float>(x), static_cast<float>(y), 1, way * 30 + i, graph, true);
        });
    }
}

void Air::DrawFireflies(const Moment& now) const {
    if (now.dark < 0.5) return;
    for (int i = 0; i < 18; ++i) {
        const double x = 10 + i * 18 + 14 * now.Swing(7 + i % 5, i * 0.31) + 5 * now.Swing(23 + i % 3, i * 0.17);
        const double y = 214 - Grain(i, 0, 61) % 50 + 12 * now.Swing(6 + i % 4, i * 0.47);
        // The brightness starts from 0 at a darkness of 0.5, so the fireflies fade in without a
        // jump.
        glow_.Shine(x, y, 1, (now.dark - 0.5) * (1 + now.Swing(31 + i % 9, i * 0.23)), 0xE8FF90);
    }
}
