#include "PictureGeometry.h"

#include "PresentationClients.h"
#include "ScreenMetrics.h"

namespace {

using Point = PicturePoint<double>;
using Form = PicturePlacement::Form;

// Far beyond any screen, and near enough for sums and the screen's scale.
constexpr double pixelLimit = 1 << 26;
int ToPixel(double value) { return static_cast<int>(std::clamp(value, -pixelLimit, pixelLimit)); }

// Edges round down on both sides of 0, so that a picture doesn't halt as it crosses the screen's border.
constexpr int floorBias = 10'000;
int FloorEdge(double value) { return ToPixel(value + floorBias) - floorBias; }

// What brings a picture back toward the screen when the map loops.
int WrapShift(double edge, int screen, int map) {
    const int threshold = -std::max((screen - map) / 2, 0);
    int shift = 0;
    for (int round = 0; round < 2; ++round) {
        if (edge + shift < threshold) shift += map;
        if (edge + shift > screen) shift -= map;
    }
    return shift;
}

class Placer {
public:
    explicit Placer(Game_Picture& picture) : picture_(picture), start_(picture.start), target_(picture.target) {
        for (PicturePose* end : {&start_, &target_}) {
            end->posX = ToPixel(end->posX);
            end->posY = ToPixel(end->posY);
        }
        if (picture.effects) AddEffects();
        zoom_ = {Now(&PicturePose::zoomX), Now(&PicturePose::zoomY)};
        if (picture.mapLinked) map_ = GetMapView();
    }

    PicturePlacement Place() {
        PicturePlacement placement{
            .form = FormOfPicture(), .angle = Angle(), .alpha = Alpha(), .effectColor = effects_.color, .cell = Cell()};
        switch (placement.form) {
            case Form::Box:
                placement.box = PlaceBox();
                return placement;
            case Form::Corners:
                PlaceCorners();
                return placement;
            case Form::Turned:
                placement.box = PlaceTurned();
                break;
            case Form::Text:
                PlaceText();
                break;
        }
        const auto scaleOf = [&](double zoom) { return zoom * 0.01 * effects_.pivotScale / 100; };
        const auto oneZoom = [](const PicturePose& end) { return end.zoomX == 100 ? end.zoomY : end.zoomX; };
        placement.scaleX = scaleOf(zoom_.x);
        placement.scaleY = scaleOf(zoom_.y);
        placement.singleScale = scaleOf(picture_.move.Between(oneZoom(start_), oneZoom(target_)));
        return placement;
    }

private:
    template <class Value>
    Value Now(Value PicturePose::*value) const {
        return picture_.move.Between(start_.*value, target_.*value);
    }
    Point NowAt(const auto& pointOf) const {
        const Point from = pointOf(start_), to = pointOf(target_);
        return {picture_.move.Between(from.x, to.x), picture_.move.Between(from.y, to.y)};
    }
    int Angle() const { return Now(&PicturePose::angle); }

    void AddEffects() {
        effects_ = picture_.effects->Evaluate();
        for (PicturePose* end : {&start_, &target_}) {
            end->zoomX = end->zoomX * effects_.zoom.x / 100 + effects_.breath.x;
            end->zoomY = end->zoomY * effects_.zoom.y / 100 + effects_.breath.y;
            end->angle = ClampToInt(int64_t{end->angle} + effects_.angle);
            end->opacity = ClampToInt(int64_t{end->opacity} + effects_.opacity);
        }
        if (effects_.orbit == PicturePoint<int>{}) return;

        // The orbit turns and zooms with the picture.
        const auto [x, y] =
            Rotation(Angle())(effects_.orbit.x * Now(&PicturePose::zoomX), effects_.orbit.y * Now(&PicturePose::zoomY));
        orbit_ = {ToPixel(x / 100), ToPixel(y / 100)};
        for (PicturePose* end : {&start_, &target_}) {
            end->posX += orbit_.x;
            end->posY += orbit_.y;
        }
    }

    Form FormOfPicture() const {
        if (picture_.isShape) return Form::Box;
        if (picture_.isString) return Form::Text;
        if (picture_.freeTransform) return Form::Corners;
        return start_.angle == target_.angle && target_.angle % fullTurn == 0 ? Form::Box : Form::Turned;
    }

    int Alpha() const {
        const Countdown& move = picture_.move;
        const double from = picture_.erasing ? target_.opacity : start_.opacity;
        const double to = picture_.erasing ? 0 : target_.opacity;
        return static_cast<int>(move.Between(from, to));
    }

    int Cell() const {
        if (!picture_.effects || picture_.effects->animation.step < 1) return picture_.patternNo;
        return std::min(picture_.effects->animation.pattern, picture_.CellCount());
    }

    // From a point of the picture, given as shares of its size, to its anchor.
    Point ToAnchor(const PicturePose& end, Point share = {}) const {
        const auto anchor = AnchorShare(picture_.anchor);
        const auto size = picture_.Size();
        return {(anchor.x - share.x) * size.x * end.zoomX / 100, (anchor.y - share.y) * size.y * end.zoomY / 100};
    }
    Point PointAt(Point share) const {
        return NowAt([&](const PicturePose& end) {
            const Point way = ToAnchor(end, share);
            return Point{end.posX - way.x, end.posY - way.y};
        });
    }

    // From the map to the screen, without the wrap.
    PicturePoint<int> Scroll() const { return {ToPixel(map_.displayX / 4), ToPixel(map_.displayY / 4)}; }

    PicturePoint<int> Wrap(Point onScreen) {
        if (!picture_.mapLinked) return {};
        picture_.wrapShift = {map_.loopsX ? WrapShift(onScreen.x, GameWidth(), map_.width) : 0,
                              map_.loopsY ? WrapShift(onScreen.y, GameHeight(), map_.height) : 0};
        return picture_.wrapShift;
    }

    // What takes a point from the map to the screen.
    PicturePoint<int> MapLink(int x, int y) {
        if (!picture_.mapLinked) return {};
        const auto scroll = Scroll();
        const auto wrap = Wrap({static_cast<double>(x - scroll.x), static_cast<double>(y - scroll.y)});
        return {wrap.x - scroll.x, wrap.y - scroll.y};
    }

    // Scaled about the pivot, then shifted.
    Point DisplaceExactly(double x, double y) const {
        const auto along = [&](double value, int pivot, int shift) {
            return value + (value - pivot) * (effects_.pivotScale - 100.0) / 100 + shift;
        };
        return {along(x, effects_.pivot.x, effects_.shift.x), along(y, effects_.pivot.y, effects_.shift.y)};
    }
    PicturePoint<int> Displace(int x, int y) const {
        if (!picture_.effects) return {x, y};
        const auto along = [&](int64_t value, int pivot, int shift) {
            return ToPixel(static_cast<double>(shift + value + (value - pivot) * (effects_.pivotScale - 100LL) / 100));
        };
        return {along(x, effects_.pivot.x, effects_.shift.x), along(y, effects_.pivot.y, effects_.shift.y)};
    }

    // For what turns: the box that it would fill upright.
    void NoteUprightBox(PicturePoint<int> link) {
        const Point corner = PointAt({0, 0});
        const double left = corner.x + link.x, top = corner.y + link.y;
        const Point from = DisplaceExactly(left, top), to = DisplaceExactly(left + picture_.cellWidth * zoom_.x / 100,
                                                                            top + picture_.cellHeight * zoom_.y / 100);
        picture_.drawn = {from.x, from.y, to.x, to.y};
    }

    PictureBox<int> PlaceBox() {
        const auto size = picture_.Size();
        const Point corner = PointAt({0, 0});
        const int left = FloorEdge(corner.x), top = FloorEdge(corner.y);
        // Games place pictures to the pixel, and these are the precisions that they have counted on.
        const int right = FloorEdge(left + static_cast<double>(static_cast<float>(zoom_.x)) * size.x / 100);
        const float height = static_cast<float>(size.y) * static_cast<float>(zoom_.y) / 100;
        const int bottom = ToPixel(static_cast<float>(top + floorBias) + height) - floorBias;

        const auto link = MapLink(left, top);
        const auto from = Displace(left + link.x, top + link.y), to = Displace(right + link.x, bottom + link.y);
        picture_.drawn = {static_cast<double>(from.x), static_cast<double>(from.y), static_cast<double>(to.x),
                          static_cast<double>(to.y)};
        return {from.x, from.y, to.x, to.y};
    }

    PictureBox<int> PlaceTurned() {
        Point point = PointAt({0.5, 0.5});
        if (IsMidEdge(picture_.anchor)) {
            point = {point.x + picture_.cellWidth * zoom_.x / 200, PointAt({0, 0}).y};
        }
        const int x = FloorEdge(point.x), y = FloorEdge(point.y);
        const auto link = MapLink(x, y);
        NoteUprightBox(link);
        const auto placed = Displace(x + link.x, y + link.y);
        return {placed.x, placed.y, placed.x, placed.y};
    }

    void PlaceCorners() {
        PictureCorners& corners = picture_.drawnCorners = picture_.CurrentCorners();
        for (auto& [x, y] : corners) x = ToPixel(x) + orbit_.x, y = ToPixel(y) + orbit_.y;

        const Point center = WholeCenter(corners);
        const Rotation turn(Angle());
        const auto scroll = Scroll();
        for (auto& corner : corners) {
            const Point turned = turn(corner.x - center.x, corner.y - center.y);
            const auto zoom = [](double middle, double way, double percent) {
                return ToPixel(middle + (ToPixel(middle + way) - middle) * percent / 100);
            };
            corner =
                Displace(zoom(center.x, turned.x, zoom_.x) - scroll.x, zoom(center.y, turned.y, zoom_.y) - scroll.y);
        }
        const auto wrap = Wrap(WholeCenter(corners));
        for (auto& [x, y] : corners) x += wrap.x, y += wrap.y;
    }

    static Point WholeCenter(const PictureCorners& corners) {
        const Point center = CenterOf(corners);
        return {std::trunc(center.x), std::trunc(center.y)};
    }

    // A text is drawn turned about its top left corner, so that corner is carried around the anchor. With the map it
    // scrolls by pixels of the screen, not of the game.
    void PlaceText() {
        const Rotation turn(Angle());
        const Point origin = NowAt([&](const PicturePose& end) {
            const Point way = ToAnchor(end), turned = turn(way.x, way.y);
            return Point{end.posX - turned.x, end.posY - turned.y};
        });
        const int scale = ScreenScale();
        const auto scrolled = [&](double value, int64_t display) {
            return value - std::trunc(display * scale / 4.0) / scale;
        };
        const Point onScreen{scrolled(origin.x, map_.displayX), scrolled(origin.y, map_.displayY)};
        const auto wrap = Wrap(onScreen), scroll = Scroll();
        NoteUprightBox({wrap.x - scroll.x, wrap.y - scroll.y});

        const auto toScreen = [&](double value) {
            return static_cast<float>(std::clamp(value, -pixelLimit, pixelLimit) * scale);
        };
        const Point displaced = DisplaceExactly(onScreen.x + wrap.x, onScreen.y + wrap.y);
        picture_.textObject->originX = toScreen(displaced.x);
        picture_.textObject->originY = toScreen(displaced.y);
    }

    Game_Picture& picture_;
    PicturePose start_, target_;  // with the effects
    PictureEffectValues effects_;
    PicturePoint<int> orbit_;
    Point zoom_;
    MapView map_;  // at (0, 0) for a picture that isn't linked to it
};

}  // namespace

PicturePlacement PlacePicture(Game_Picture& picture) { return Placer(picture).Place(); }
