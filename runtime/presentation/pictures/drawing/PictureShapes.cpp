#include "PictureShapes.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

// The same box, without a negative width or height.
PictureBox<int> Upright(const PictureBox<int>& box) {
    return {std::min(box.left, box.right), std::min(box.top, box.bottom), std::max(box.left, box.right),
            std::max(box.top, box.bottom)};
}

void DrawTriangle(const PictureBox<int>& box, int direction, uint32_t color, bool fill) {
    const auto [x1, y1, x2, y2] = box;
    const int middleX = (x1 + x2) / 2, middleY = (y1 + y2) / 2;
    if (direction == triangleDown) qz::DrawTriangleShape(x1, y1, x2, y1, middleX, y2, color, fill);
    if (direction == triangleLeft) qz::DrawTriangleShape(x2, y1, x2, y2, x1, middleY, color, fill);
    if (direction == triangleRight) qz::DrawTriangleShape(x1, y1, x1, y2, x2, middleY, color, fill);
    if (direction == triangleUp) qz::DrawTriangleShape(x1, y2, x2, y2, middleX, y1, color, fill);
}

// Three decimal digits: 0 is none of a channel, 9 all of it.
PictureColor ColorOfDigits(int digits) {
    const auto channel = [](int digit) { return std::clamp(digit % 10 * 29, 0, 255); };
    return {channel(digits / 100), channel(digits / 10), channel(digits)};
}

// In strips of one game pixel. Only those on the screen are drawn: a zoomed gradient can have millions.
void DrawGradient(const PictureBox<int>& anyBox, int digits, bool downward) {
    const PictureBox<int> box = Upright(anyBox);
    const bool mirrored = downward ? anyBox.bottom < anyBox.top : anyBox.right < anyBox.left;
    const PictureColor first = ColorOfDigits(digits / 1000), last = ColorOfDigits(digits % 1000);
    const int from = downward ? box.top : box.left, to = downward ? box.bottom : box.right;
    const int scale = ScreenScale(), strips = (to - from) / scale;
    const int beyondScreen = ((downward ? ScreenHeight() : ScreenWidth()) - from) / scale + 1;
    const int firstSeen = std::max(-from / scale, 0);
    std::vector<uint32_t> columns;
    for (int strip = firstSeen; strip < std::min(strips, beyondScreen); ++strip) {
        const int64_t step = mirrored ? strips - 1 - strip : strip;
        PictureColor rgb;
        for (size_t i = 0; i < rgb.size(); ++i) {
            rgb[i] = first[i] - static_cast<int>((first[i] - last[i]) * step / strips);
        }
        const uint32_t color = qz::PackScreenColor(rgb[0], rgb[1], rgb[2]);
        if (downward) {
            const int top = from + strip * scale;
            qz::DrawRectangle(box.left, top, box.right, top + scale, color, true);
        } else {
            columns.insert(columns.end(), scale, color);
        }
    }
    if (!columns.empty()) qz::DrawColumns(from + firstSeen * scale, box.top, box.bottom, columns);
}

}  // namespace

void DrawWindowFrame(const Game_Picture& picture, const PictureBox<int>& anyBox, int angle) {
    const PictureBox<int> box = Upright(anyBox);
    const PictureImage* image = picture.Image();
    const int width = picture.cellWidth, height = picture.cellHeight, scale = ScreenScale();
    if (!image || image->cellGraphs.size() != 9 || width < 1 || height < 1) return;

    const int xs[] = {box.left, box.left + width, box.right - width, box.right};
    const int ys[] = {box.top, box.top + height, box.bottom - height, box.bottom};
    // The order shows where a small box makes the cells overlap.
    for (const int cell : {0, 2, 6, 8, 3, 5, 1, 4, 7}) {
        const int column = cell % 3, row = cell / 3, graph = image->cellGraphs[cell];
        const int x1 = xs[column] * scale, y1 = ys[row] * scale, x2 = xs[column + 1] * scale, y2 = ys[row + 1] * scale;
        const bool wide = column == 1, tall = row == 1;
        if (picture.tileFrame && (wide || tall)) {
            const int scrollX = wide ? (xs[2] - xs[0]) % (2 * width) / 2 : 0;
            const int scrollY = tall ? (ys[2] - ys[0]) % (2 * height) / 2 : 0;
            const double turn = wide && tall ? ToRadians(angle) : 0;
            qz::FillRectWithTiledGraph(x1, y1, x2, y2, scrollX, scrollY, scale, turn, graph, true);
        } else {
            qz::DrawGraphStretchedF(x1, y1, x2, y2, graph, true);
        }
    }
}

void DrawPictureShape(const Game_Picture& picture, const PictureBox<int>& box) {
    const int scale = ScreenScale();
    const PictureBox<int> onScreen{box.left * scale, box.top * scale, box.right * scale, box.bottom * scale};
    const auto [x1, y1, x2, y2] = onScreen;
    const uint32_t white = qz::PackScreenColor(255, 255, 255);
    const bool fill = picture.shapeFill != 0;
    switch (picture.shapeKind) {
        case PictureShape::Square:
            qz::DrawRectangle(x1, y1, x2, y2, white, fill);
            break;
        case PictureShape::Line:
            qz::DrawLineSegment(x1, y1, x2, y2, white, picture.shapeFill);
            break;
        case PictureShape::Circle:
            qz::DrawEllipse((x1 + x2) / 2, (y1 + y2) / 2, std::abs(x2 - x1) / 2, std::abs(y2 - y1) / 2, white, fill);
            break;
        case PictureShape::Triangle:
            DrawTriangle(onScreen, picture.shapeParam, white, fill);
            break;
        case PictureShape::GradientX:
        case PictureShape::GradientY:
            DrawGradient(onScreen, picture.shapeParam, picture.shapeKind == PictureShape::GradientY);
            break;
        case PictureShape::WindowFrame:
            break;
    }
}
