// The game's name, written with a brush.
#include <algorithm>
#include <cmath>
#include <map>

#include "Bitmap.h"
#include "Harbour.h"

namespace {

using namespace ink;

using Stroke = std::vector<Spot>;  // the points that it swings through

// `width` is how far the next letter moves on, not a limit for the strokes: the T starts at -2,
// and the g reaches down to row 29. Both are in units that `size` scales later.
struct Letter {
    int width;
    std::vector<Stroke> strokes;
};

// These two must stay above `letters`, which copies them when the program starts. Objects in one
// source file are initialized from top to bottom.
const Stroke bowl = {{10, 11}, {6, 9}, {1, 13}, {1, 19}, {5, 22}, {10, 18}};
const Stroke stemWithFoot = {{10, 9}, {10, 19}, {13, 22}};

// clang-format off
const std::map<char32_t, Letter> letters = {
    {U' ', {8, {}}},
    {U'H', {20, {{{-1, 3}, {3, 1}, {3, 12}, {2, 22}}, {{15, 1}, {14, 12}, {15, 22}}, {{0, 13}, {7, 11}, {14, 12}}}}},
    {U'L', {17, {{{-1, 3}, {3, 1}, {3, 12}, {1, 22}}, {{1, 22}, {6, 21}, {13, 22}}}}},
    {U'T', {17, {{{-2, 3}, {4, 1}, {16, 1}}, {{7, 1}, {7, 22}}}}},
    {U'a', {17, {bowl, stemWithFoot}}},
    {U'b', {16, {{{1, 0}, {1, 21}}, {{1, 13}, {6, 9}, {11, 13}, {10, 19}, {6, 22}, {1, 20}}}}},
    {U'e', {15, {{{1, 16}, {10, 15}, {8, 9}, {2, 11}, {1, 18}, {6, 22}, {11, 21}}}}},
    {U'g', {15, {bowl, {{10, 9}, {10, 24}, {6, 29}, {0, 27}}}}},
    {U'h', {17, {{{1, 0}, {1, 22}}, {{1, 14}, {6, 9}, {10, 12}, {10, 19}, {13, 22}}}}},
    {U'i', {8, {{{1, 10}, {1, 19}, {4, 22}}}}},
    {U'o', {16, {{{6, 9}, {1, 12}, {1, 19}, {6, 22}, {11, 19}, {11, 12}, {6, 9}}}}},
    {U'r', {13, {{{1, 9}, {1, 22}}, {{1, 15}, {5, 10}, {9, 10}}}}},
    {U't', {10, {{{3, 3}, {3, 18}, {6, 22}, {9, 21}}, {{0, 9}, {8, 9}}}}},
    {U'u', {17, {{{1, 9}, {1, 18}, {5, 22}, {10, 18}}, stemWithFoot}}},
    {U'み', {29, {{{5, 3}, {13, 2}}, {{13, 2}, {10, 12}, {6, 21}, {1, 21}, {2, 14}, {11, 12}, {24, 17}},
                  {{20, 8}, {19, 17}, {13, 25}}}}},
    {U'な', {28, {{{1, 6}, {13, 5}}, {{9, 1}, {6, 10}, {2, 17}}, {{18, 5}, {23, 9}},
                  {{16, 11}, {16, 21}, {11, 25}, {7, 22}, {12, 18}, {23, 23}}}}},
    {U'と', {26, {{{8, 2}, {10, 12}}, {{20, 7}, {10, 12}, {4, 19}, {8, 24}, {21, 23}}}}},
    {U'の', {30, {{{13, 4}, {11, 15}, {6, 22}, {2, 16}, {5, 7}, {13, 3}, {22, 7}, {23, 17}, {15, 24}}}}},
    {U'灯', {28, {{{1, 8}, {0, 14}}, {{12, 8}, {10, 12}}, {{6, 1}, {6, 14}, {4, 21}, {0, 26}}, {{6, 17}, {10, 22}},
                  {{15, 4}, {28, 4}}, {{22, 4}, {22, 22}, {20, 26}, {16, 25}}}}},
};
// clang-format on

const Canvas flame(R"(
   A
  AA
  AFA
 AFFA
 AFiFA
 AFiFA
  AFA
)");

// From b to c, on the curve that comes from a and goes on to d.
double Swing(double a, double b, double c, double d, double part) {
    // A Catmull-Rom curve: part 0 gives b and part 1 gives c, so the strokes pass through their
    // points, and neighbouring pieces join without a kink. For 0, 0, 10, 10 a quarter of the way
    // gives about 2, and half of it 5.
    return b + part / 2 * (c - a + part * (2 * a - 5 * b + 4 * c - d + part * (3 * (b - c) + d - a)));
}

void Brush(Canvas& canvas, const Stroke& stroke, double left, int top, double size) {
    constexpr int dabs = 24;  // from one point to the next
    const int last = static_cast<int>(stroke.size()) - 1;
    // The last dab falls exactly on the last point, with a part of 0. The longest piece, 22 units
    // in the h, moves on by less than a pixel per dab on average, so the brush leaves no gaps. An
    // empty stroke paints nothing.
    for (int dab = 0; dab <= last * dabs; ++dab) {
        const auto along = [&](int Spot::*axis) {
            // Beyond either end the end point itself is used again, so the curve can start and
            // stop there without further points.
            const auto point = [&](int offset) { return stroke[std::clamp(dab / dabs + offset, 0, last)].*axis; };
            return size * Swing(point(-1), point(0), point(1), point(2), 1.0 * (dab % dabs) / dabs);
        };
        canvas.FillBox(std::lround(left + along(&Spot::x)), top + std::lround(along(&Spot::y)), size < 1 ? 2 : 3, 2,
                       white);
    }
}

// Centred on `middle`. An i has a flame for its dot.
void Letters(Canvas& canvas, std::u32string_view text, double middle, int top, double size) {
    // Goes back by half the width of the text, to where it starts. "Harbour Light" is 187 wide at
    // size 1, so around 105 it begins at 11.5. A letter that is not in the map makes at() throw.
    for (const char32_t letter : text) middle -= size * letters.at(letter).width / 2;
    for (double left = middle; const char32_t letter : text) {
        for (const Stroke& stroke : letters.at(letter).strokes) Brush(canvas, stroke, left, top, size);
        if (letter == U'i') canvas.Stamp(static_cast<int>(left) - 1, top, flame);
        left += size * letters.at(letter).width;
    }
}

// White above and golden below, with a dark rim and a shadow.
Canvas Gilded(const Canvas& writing, int goldFrom) {
    const Canvas gilt = Painted(writing.Width(), writing.Height(), [&](int x, int y) {
        // Only the white of the brush is gilded. The flame over the i keeps its own colours.
        if (writing.At(x, y) != white) return writing.At(x, y);
        return Dither(x, y, (y - goldFrom - 8) * 4) ? ginger : Dither(x, y, (y - goldFrom) * 4) ? gold : white;
    });
    Canvas logo(gilt.Width(), gilt.Height());
    // Cutting from row -1 moves the dark copy down by one row, so it shows as a rim under the
    // letters once the gilded ones lie on top. The outline comes last and goes around both.
    logo.Stamp(0, 0, gilt.Recolored("iFA", "rrr").Cut(0, -1, gilt.Width(), gilt.Height()));
    logo.Stamp(0, 0, gilt);
    logo.Outline(outline);
    return logo;
}

}  // namespace

void WriteLogos() {
    // High enough for the g, which starts at row 18 and ends around row 48 with the thickness of
    // the brush. That leaves room for the rim and the outline.
    constexpr int width = 210, height = 52;
    Canvas english(width, height), japanese(width, height);
    Letters(english, U"The", 30, 1, 0.55);
    Letters(english, U"Harbour Light", width / 2, 18, 1);
    Letters(japanese, U"みなとの灯", width / 2, 13, 1.15);
    WriteImage("Pictures/LogoEnglish.png", Gilded(english, 27));
    WriteImage("Pictures/LogoJapanese.png", Gilded(japanese, 25));
}
