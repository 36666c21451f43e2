#include "TextCanvas.h"

#include <cmath>

#include "Numbers.h"
#include "QzFont.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

// Far enough outside every screen, and near enough for any arithmetic.
double Nearby(double coordinate) {
    constexpr double reach = 1 << 24;
    return std::clamp(coordinate, -reach, reach);
}

int Pixel(double coordinate) { return TruncateToInt(Nearby(coordinate)); }

}  // namespace

TextCanvas::ScreenPoint TextCanvas::OnScreen(Point at) const {
    const double x = lineShift + static_cast<double>(at.x) * scaleX, y = static_cast<double>(at.y) * scaleY;
    if (angle == 0) return {originX + x, originY + y};
    const double cosine = std::cos(angle), sine = std::sin(angle);
    return {originX + x * cosine - y * sine, originY + y * cosine + x * sine};
}

bool TextCanvas::MayShow(Point at, int width, int height) const {
    if (angle != 0) return true;
    const auto reaches = [](double position, double size, int screenSize) {
        return position < screenSize && position > -(std::abs(size) + 2 * TileSize()) * ScreenScale();
    };
    const auto [x, y] = OnScreen(at);
    return reaches(x, width * scaleX, ScreenWidth()) && reaches(y, height * scaleY, ScreenHeight());
}

int TextCanvas::Stamp(ScreenPoint at, const char* text, int font, uint32_t color, uint32_t edgeColor) const {
    if (angle != 0) {
        return qz::DrawRotatedTextByFont(Pixel(at.x), Pixel(at.y), scaleX, scaleY, 0, 0, angle, color, font, edgeColor,
                                         false, text);
    }
    if (scaleX == 1 && scaleY == 1) return qz::DrawTextByFont(Pixel(at.x), Pixel(at.y), text, color, font, edgeColor);
    return qz::DrawScaledTextByFontF(static_cast<float>(Nearby(at.x)), static_cast<float>(Nearby(at.y)), scaleX, scaleY,
                                     text, color, font, edgeColor);
}

bool TextCanvas::DrawString(Point at, const std::string& text, const Ink& ink) const {
    const ScreenPoint place = OnScreen(at), shadow{place.x + ink.shadowOffset, place.y + ink.shadowOffset};
    if (ink.shadowOffset != 0) Stamp(shadow, text.c_str(), ink.font, ink.shadowColor, ink.shadowColor);
    return Stamp(place, text.c_str(), ink.font, ink.color, ink.edgeColor) != -1;
}

void TextCanvas::DrawGraph(Point topLeft, Point bottomRight, double zoom, int graph) const {
    const ScreenPoint from = OnScreen(topLeft);
    if (angle != 0) {
        qz::DrawGraphRotatedEx(Pixel(from.x), Pixel(from.y), 0, 0, zoom * scaleX, zoom * scaleY, angle, graph, true);
        return;
    }
    const ScreenPoint to = OnScreen(bottomRight);
    qz::DrawGraphStretched(Pixel(from.x), Pixel(from.y), Pixel(to.x), Pixel(to.y), graph, true);
}
