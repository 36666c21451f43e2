#include "PictureInfo.h"

#include <initializer_list>

#include "DataVersions.h"
#include "Game_ScreenState.h"
#include "InputState.h"
#include "PictureGeometry.h"
#include "PictureList.h"
#include "PictureMovie.h"
#include "PresentationClients.h"
#include "ScreenMetrics.h"

namespace {

using Kind = PictureInfoKind;
using Point = PicturePoint<double>;

// Seen from a point inside, the edges fill a whole turn.
bool IsInside(Point point, std::initializer_list<Point> polygon) {
    constexpr double nearlyFullTurn = 6.233185307;
    double angles = 0;
    Point previous = polygon.end()[-1];
    for (const Point& corner : polygon) {
        const Point a{previous.x - point.x, previous.y - point.y}, b{corner.x - point.x, corner.y - point.y};
        const double lengths = std::trunc(std::hypot(a.x, a.y)) * std::trunc(std::hypot(b.x, b.y));
        if (lengths == 0) return true;
        angles += std::acos(std::clamp((a.x * b.x + a.y * b.y) / lengths, -1.0, 1.0));
        previous = corner;
    }
    return angles > nearlyFullTurn;
}

bool IsInBox(Point point, const PictureBox<double>& box) {
    const auto between = [](double value, double a, double b) {
        return std::min(a, b) <= value && value <= std::max(a, b);
    };
    return between(point.x, box.left, box.right) && between(point.y, box.top, box.bottom);
}

bool IsOnCorners(Point point, const PictureCorners& corners, bool exact) {
    const auto at = [&](size_t i) { return Point{1.0 * corners[i].x, 1.0 * corners[i].y}; };
    const Point a = at(0), b = at(1), c = at(2), d = at(3);
    if (exact) {
        return IsInside(point, {a, b, c}) || IsInside(point, {a, b, d}) || IsInside(point, {a, c, d}) ||
               IsInside(point, {b, c, d});
    }
    const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
    return IsInBox(point, {left, top, right, bottom});
}

// Turned about a point of the box, that is given as shares of its size.
bool IsInTurnedBox(Point point, const PictureBox<double>& box, int angle, Point share) {
    const Point center{std::trunc(std::lerp(box.left, box.right, share.x)),
                       std::trunc(std::lerp(box.top, box.bottom, share.y))};
    const Rotation turn(angle);
    const auto turned = [&](double x, double y) {
        const Point way = turn(x - center.x, y - center.y);
        return Point{center.x + way.x, center.y + way.y};
    };
    return IsInside(point, {turned(box.left, box.top), turned(box.right, box.top), turned(box.right, box.bottom),
                            turned(box.left, box.bottom)});
}

bool IsUnderMouse(Game_Picture& picture) {
    if (picture.erased || picture.notShown) return false;
    const int angle = PlacePicture(picture).angle;
    const Point mouse{1.0 * (inputState.mouseX / ScreenScale()), 1.0 * (inputState.mouseY / ScreenScale())};
    const bool exact = GameDataHas(dataVersion::exactMouseHit) && !picture.isShape;
    if (picture.freeTransform) return IsOnCorners(mouse, picture.drawnCorners, exact);
    if (!exact || angle == 0) return IsInBox(mouse, picture.drawn);
    const Point turnsAbout = picture.isString ? AnchorShare(picture.anchor) : Point{0.5, 0.5};
    return IsInTurnedBox(mouse, picture.drawn, angle, turnsAbout);
}

// From the picture's positions to the screen's.
Point Scroll(const Game_Picture& picture) {
    const MapView map = picture.mapLinked ? GetMapView() : MapView{};
    return {1.0 * (map.displayX / 4), 1.0 * (map.displayY / 4)};
}

PicturePoint<int> ScreenPosition(Game_Picture& picture) {
    if (picture.mapLinked) PlacePicture(picture);  // it may have crossed a looping map's edge since it was drawn
    Point position{picture.move.Between(picture.start.posX, picture.target.posX),
                   picture.move.Between(picture.start.posY, picture.target.posY)};
    if (picture.freeTransform) {
        const Point center = CenterOf(picture.CurrentCorners());
        position = {std::trunc(center.x), std::trunc(center.y)};
    }
    const Point scroll = Scroll(picture);
    return {TruncateToInt(position.x - scroll.x + picture.wrapShift.x),
            TruncateToInt(position.y - scroll.y + picture.wrapShift.y)};
}

int CornerInfo(const Game_Picture& picture, Kind kind) {
    if (!picture.freeTransform || kind < Kind::FirstCorner || kind > Kind::LastCorner) return -1;
    const int index = static_cast<int>(kind) - static_cast<int>(Kind::FirstCorner);
    const auto corner = picture.CurrentCorners()[index / 2];
    const Point scroll = Scroll(picture);
    return TruncateToInt(index % 2 == 0 ? corner.x - scroll.x : corner.y - scroll.y);
}

// Asks about the text as it was a frame ago: a code that halts it takes effect only when it is drawn. Nothing is on the
// way to black, and the text would seem to be shown before its pauses.
bool WasFullyShown(Game_TextObject& text) {
    if (screenState.transition.fadesToBlack) RenderText(text, TextPass::Skip);
    const bool halted = text.keyWait || text.pauseFrames > 0;
    if (halted) return text.readToEnd;
    return std::trunc(text.shownCount) + text.escapeByteCount - text.RevealStep() + 1 >= std::ssize(text.preparedText);
}

}  // namespace

int GetPictureInfo(Game_Picture& picture, PictureInfoKind kind) {
    const auto now = [&](auto value) { return picture.move.Between(picture.start.*value, picture.target.*value); };
    const int zoomX = TruncateToInt(now(&PicturePose::zoomX)), zoomY = TruncateToInt(now(&PicturePose::zoomY));
    switch (kind) {
        case Kind::X:
            return ScreenPosition(picture).x;
        case Kind::Y:
            return ScreenPosition(picture).y;
        case Kind::Width:
            return picture.isShape ? TruncateToInt(picture.divX * picture.target.zoomX / 100) : picture.cellWidth;
        case Kind::Height:
            return picture.isShape ? TruncateToInt(picture.divY * picture.target.zoomY / 100) : picture.cellHeight;
        case Kind::Pattern:
            return picture.patternNo;
        case Kind::Opacity:
            return picture.erasing ? picture.move.Between(picture.target.opacity, 0) : now(&PicturePose::opacity);
        case Kind::Angle:
            return now(&PicturePose::angle);
        case Kind::Zoom:
            return zoomX == 100 ? zoomY : zoomX;
        case Kind::UnderMouse:
            return IsUnderMouse(picture);
        case Kind::InUse:
            return !picture.erased && !(picture.erasing && picture.move.left < 1);
        case Kind::TextShown:
            return picture.isString ? WasFullyShown(*picture.textObject) : -1;
        case Kind::ZoomX:
            return zoomX;
        case Kind::ZoomY:
            return zoomY;
        case Kind::MoviePosition:
            return GetPictureMoviePosition(picture);
        case Kind::MovieLength:
            return GetPictureMovieLength(picture);
        default:
            return CornerInfo(picture, kind);
    }
}

int GetPictureInfo(int number, int kind) {
    const auto asked = static_cast<Kind>(kind);
    if (Game_Picture* picture = FindPicture(number)) return GetPictureInfo(*picture, asked);
    return asked == Kind::UnderMouse || asked == Kind::InUse ? 0 : -1;
}
