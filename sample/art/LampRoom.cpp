// The top of the lighthouse: the great lamp with those who sleep in it, and the same when it burns.
#include <cmath>

#include "Harbour.h"
#include "Seascape.h"

namespace {

using namespace ink;

constexpr int middle = stageWidth / 2, sill = 132, lensY = 82, nestY = 122;
constexpr Tones brass{darkWood, ginger, gold};

// The low wall under the windows and the floor, by the distance from the wall's top.
Ink BelowTheWindows(int x, int down) {
    constexpr int coping = 4, wall = 32;
    if (down < coping) return down == 0 ? lightStone : stone;
    if (down >= wall) return down % 8 == 0 ? iron : darkWood;
    // Courses of 9 rows with stones 22 wide. Adding `coping` makes the shift change right below a
    // joint: rows 5 to 12 are moved by 11, half a stone, and rows 14 to 21 by 22, which is the
    // same as not at all.
    return down % 9 == coping || (x + (down + coping) / 9 * 11) % 22 == 0 ? iron : darkStone;
}

void PaintRoom(Canvas& room) {
    for (const int x : {22, 106, 210, 294}) {
        room.FillBox(x, 0, 5, stageHeight, outline);
        room.FillBox(x + 1, 0, 1, stageHeight, darkSlate);
    }
    room.FillBox(0, 60, stageWidth, 2, outline);
    for (int x = 0; x < stageWidth; ++x) {
        // Makes the room look round: away from the middle the ceiling rises and the sill sinks by
        // the same amount. At a distance of 60 that is 2 rows, at 160 it is 14, which leaves 2
        // rows of ceiling and puts its bright line in row 0.
        const int bend = (x - middle) * (x - middle) / 1800;
        room.FillBox(x, 0, 1, 16 - bend, outline);
        room.Put(x, 14 - bend, darkSlate);
        for (int y = sill + bend; y < stageHeight; ++y) room.Put(x, y, BelowTheWindows(x, y - sill - bend));
    }
}

// A band around the lamp, which gleams on its left.
void PaintRing(Canvas& room, int top, int half, int height) {
    for (int u = -half; u <= half; ++u) {
        const double aside = 1.0 * u / half;
        const int sag = static_cast<int>(3.5 * std::sqrt(1 - aside * aside));
        constexpr std::string_view across = "BAFFAAAAABBbb";
        // Spreads the 13 letters over the width of the ring, whatever that is. With a half of 22,
        // u = -22 gives 0 and u = 22 gives 44 * 13 / 45 = 12, the last letter, so the index stays
        // in range.
        const Ink color = across[(u + half) * across.size() / (2 * half + 1)];
        room.FillBox(middle + u, top - 1, 1, height + sag + 2, outline);
        room.FillBox(middle + u, top, 1, height + sag, color);
    }
}

// Ribs of glass, with a round door in front.
void PaintLens(Canvas& room, bool burning) {
    const Tones ribs = burning ? Tones{ginger, gold, white} : Tones{darkTeal, teal, foam};
    for (int v = -48; v <= 48; ++v) {
        const int half = static_cast<int>(56 * std::sqrt(1 - v * v / 3400.0));
        room.FillBox(middle - half - 1, lensY + v, 2 * half + 3, 1, outline);
        for (int u = -half; u <= half; ++u) {
            // The ribs repeat every 7 rows, and the cosine lets them hang up to 4 rows lower in
            // the middle. Adding 60 keeps the number positive, at least 12 - 4 = 8, because the
            // remainder of a negative one would be negative and pass for a lit part of a rib.
            const int rib = (v + 60 - static_cast<int>(4 * std::cos(1.5 * u / half))) % 7;
            const bool gleams = rib == 0 || (rib < 3 && std::abs(u + half * 3 / 4) < 4);
            room.Put(middle + u, lensY + v, gleams ? ribs.light : rib < 4 && u < half - 8 ? ribs.middle : ribs.dark);
        }
    }
    room.FillEllipse(middle, lensY + 8, 44, 40, outline);
    room.FillEllipse(middle, lensY + 8, 43, 39, brass.middle);
    room.FillEllipse(middle - 1, lensY + 7, 41, 37, brass.light);
    room.FillEllipse(middle, lensY + 8, 40, 36, brass.dark);
    room.FillEllipse(middle, lensY + 8, 39, 35, burning ? lightRed : navy);
}

// The order matters. The foot comes before the lens, and the upper and lower rings after it, since
// they hide its ends. Among the lower ones the ring at 126 is last, because it overlaps the one at
// 134.
void PaintLamp(Canvas& room, bool burning) {
    PaintRing(room, 136, 22, 36);
    PaintRing(room, 168, 40, 8);
    PaintLens(room, burning);
    PaintRing(room, 12, 8, 12);
    PaintRing(room, 22, 22, 5);
    PaintRing(room, 28, 35, 5);
    PaintRing(room, 134, 34, 6);
    PaintRing(room, 126, 46, 7);
}

// A cat that has rolled itself up, with its head to the left. `size` is the head's radius.
Canvas PaintSleeper(int size, const Tones& fur) {
    Canvas cat(5 * size + 2, 3 * size + 2);
    const int foot = 3 * size, x = size + 1, y = foot - size - size / 4;
    cat.FillEllipse(3 * size, foot - size * 5 / 4, size * 7 / 4, size * 5 / 4, fur.dark);
    cat.FillEllipse(3 * size - 1, foot - size * 5 / 4 - 1, size * 7 / 4 - 1, size * 5 / 4 - 1, fur.middle);
    for (int i = 0; i < 3; ++i)
        cat.FillEllipse(size * (5 + i) / 2 + 1, foot - size * 2 - 1 + i, size / 10, size / 3, fur.dark);
    cat.FillEllipse(3 * size, foot - size / 4, size * 3 / 2, size / 4, fur.dark);
    cat.FillEllipse(2 * size, foot - size / 4, size / 2, size / 4, white);

    // The head has a canvas of its own so that it gets its own outline. Drawn straight onto the
    // body, it would have no dark line where the two overlap.
    Canvas head(cat.Width(), cat.Height());
    for (const int side : {-1, 1}) {
        for (int row = 0; row < size; ++row) {
            const int tip = x + side * (size * 3 / 4 - row / 4), top = y - size * 4 / 3 + row;
            head.FillBox(tip - row / 2, top, row / 2 * 2 + 1, 1, fur.middle);
            if (row > 1) head.FillBox(tip - row / 2 + 1, top, row / 2 * 2 - 1, 1, blossom);
        }
    }
    head.FillEllipse(x, y, size, size * 4 / 5, fur.middle);
    head.FillEllipse(x, y + size * 2 / 5, size / 2, size / 3, fur.light);
    for (const int side : {-1, 1}) {
        // A closed eye, a short line whose ends turn up. At size 12, `half` is 1: three pixels in
        // row y + 1 and the ends in row y. At size 6 it is 0: one pixel in row y and the ends a
        // row higher.
        const int eye = x + side * (size / 2 + size % 2), half = size / 8;
        head.FillBox(eye - half, y + (half > 0), 2 * half + 1, 1, outline);
        for (const int end : {-half - 1, half + 1}) head.Put(eye + end, y - (half == 0), outline);
    }
    head.FillBox(x - size / 8, y + size / 4, size / 8 * 2 + 1, 1 + size / 8, pink);
    head.Outline(outline);
    cat.Outline(outline);
    cat.Stamp(0, 0, head);
    return cat;
}

Canvas PaintNest() {
    Canvas nest(stageWidth, stageHeight);
    nest.FillEllipse(middle, nestY - 3, 36, 8, darkRed);
    nest.FillEllipse(middle, nestY - 5, 35, 7, red);
    // From back to front: the big cat first, then the small ones, of which the middle one lies
    // lowest and covers the others.
    nest.Stamp(middle - 30, nestY - 48, PaintSleeper(12, {darkSlate, slate, white}));
    nest.Stamp(middle - 38, nestY - 22, PaintSleeper(6, {wood, ginger, white}));
    nest.Stamp(middle + 7, nestY - 22, PaintSleeper(6, {lightStone, white, white}).Mirrored());
    nest.Stamp(middle - 13, nestY - 17, PaintSleeper(6, {slate, lightSlate, white}));
    return nest;
}

void PaintFlame(Canvas& room) {
    room.FillEllipse(middle, lensY + 8, 32, 29, ginger);
    room.FillEllipse(middle, lensY + 10, 22, 22, gold);
    for (int y = 0; y < 46; ++y) {
        // The shape of a drop: 0 at the tip, widest near row 33, where the sine peaks, and still 5
        // in the last row. The power of 1.7 moves the widest part below the middle.
        const int half = static_cast<int>(13 * std::sin(std::pow(y / 46.0, 1.7) * 2.8));
        room.FillBox(middle - half, lensY - 16 + y, 2 * half + 1, 1, lightRed);
        // Near the tip, where `half` is 0 or 1, the width is negative, so FillBox must take that
        // as nothing to fill.
        room.FillBox(middle - half + 2, lensY - 16 + y, 2 * half - 3, 1, white);
    }
    PaintRing(room, lensY + 30, 12, 10);
}

Bitmap PaintLampRoom(bool burning) {
    // `lamp` is copied while the canvas is still empty. Room and lamp stay separate layers so that
    // the wide glow can fall between them: it lights the room and the sea, but not the lamp, which
    // gets the colours of day when it burns.
    Canvas room(stageWidth, stageHeight), lamp = room;
    PaintRoom(room);
    PaintLamp(lamp, burning);
    if (burning) PaintFlame(lamp);
    Bitmap picture = PaintOpenSea();
    picture.Draw(0, 0, {room, Daytime::Evening});
    picture.Shine({middle, lensY + 16}, 230, 160, 0xFFB060, burning ? 1 : 0.1);
    picture.Draw(0, 0, {lamp, burning ? Daytime::Day : Daytime::Evening});
    if (!burning) picture.Draw(0, 0, PaintNest());
    picture.Shine({middle, lensY + 16}, 110, 90, 0xFFB060, 0.2);
    return picture;
}

}  // namespace

void WriteLampRoom() {
    WriteImage("Pictures/Kittens.png", PaintLampRoom(false));
    WriteImage("Pictures/Flame.png", PaintLampRoom(true));
}
