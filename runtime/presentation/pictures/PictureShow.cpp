#include "PictureShow.h"

#include <utility>

#include "DataVersions.h"
#include "Game_System.h"
#include "PictureFilters.h"
#include "PictureGeometry.h"
#include "PictureMove.h"
#include "PictureMovie.h"
#include "PictureSources.h"
#include "PresentationClients.h"

namespace {

void BeginShow(Game_Picture& picture, const PictureSettings& settings) {
    if (picture.mapLinked) PlacePicture(picture);  // so that its wrap shift is that of this moment
    picture.erased = picture.notShown = picture.erasing = picture.cutEnabled = false;
    picture.isString = settings.operation == PictureOperation::ShowString;
    picture.isShape = settings.operation == PictureOperation::ShowShape;
    picture.shapeKind = PictureShape::WindowFrame;
    picture.shapeFill = 1;
    picture.sourceKind = -1;
    picture.nearestFilter = gameSystem.sharpPictures == 1;
    ReleasePictureFilterCopy(picture);
}

PicturePoint<int> Sum(PicturePoint<int> a, PicturePoint<int> b) {
    return {ClampToInt(int64_t{a.x} + b.x), ClampToInt(int64_t{a.y} + b.y)};
}

void Carry(Game_Picture& picture, PicturePoint<int> way) {
    for (PicturePose* end : {&picture.start, &picture.target}) {
        end->posX += way.x;
        end->posY += way.y;
    }
    for (PictureCorners* corners : {&picture.startCorners, &picture.corners}) {
        for (auto& corner : *corners) corner = Sum(corner, way);
    }
}

// Links the picture to the map or frees it, where it is seen now. Gives what turns the command's positions into the
// picture's.
PicturePoint<int> ChangeMapLink(Game_Picture& picture, const PictureSettings& settings) {
    if (!picture.mapLinked && !settings.mapLinked) return {};
    const MapView map = GetMapView();
    const PicturePoint<int> scroll{map.displayX / 4, map.displayY / 4};
    const int change = settings.mapLinked - picture.mapLinked;
    Carry(picture, {change * scroll.x + picture.wrapShift.x, change * scroll.y + picture.wrapShift.y});
    picture.mapLinked = settings.mapLinked;
    picture.wrapShift = {};
    return settings.mapLinked && !settings.relative ? scroll : PicturePoint<int>{};
}

// The middle of the corners becomes the picture's position.
void LeaveFreeCorners(Game_Picture& picture) {
    if (!std::exchange(picture.freeTransform, false)) return;
    const auto center = CenterOf(picture.CurrentCorners());
    picture.target.posX = picture.start.posX = center.x;
    picture.target.posY = picture.start.posY = center.y;
}

// Whether the picture has a source afterwards. A new source takes it off its free corners, unless it is shown on
// others.
bool ChangeSource(Game_Picture& picture, const PictureSettings& settings) {
    std::string name = settings.source;
    if (picture.isShape) {
        LeaveFreeCorners(picture);
        picture.divX = settings.divX;
        picture.divY = settings.divY;
    }
    picture.erased = picture.isShape ? !LoadShapeSource(picture, name)
                                     : !LoadImageSource(picture, settings.divX, settings.divY, name);
    if (picture.erased) return false;

    if (settings.operation != PictureOperation::ShowCorners && name != picture.sourceName) LeaveFreeCorners(picture);
    RenamePictureSource(picture, name);
    return true;
}

// The start of the move makes up for the new anchor, so that the picture doesn't jump.
void ChangeAnchor(Game_Picture& picture, PictureAnchor anchor) {
    const auto from = AnchorShare(picture.anchor), to = AnchorShare(anchor);
    const auto step = [](int size, double oldShare, double newShare, double zoom) {
        const auto distance = static_cast<float>(std::trunc(size * newShare) - std::trunc(size * oldShare));
        return TruncateToInt(distance * static_cast<float>(zoom) / 100);
    };
    picture.start.posX += step(picture.Size().x, from.x, to.x, picture.start.zoomX);
    picture.start.posY += step(picture.Size().y, from.y, to.y, picture.start.zoomY);
    picture.anchor = anchor;
}

void AimAtShownLook(Game_Picture& picture, const PictureSettings& settings) {
    AimPictureAtLook(picture, settings);
    if (settings.zoomX != keepPictureValue) picture.target.zoomX = settings.zoomX;
    if (settings.zoomY != keepPictureValue) picture.target.zoomY = settings.zoomY;
    ChangeAnchor(picture, settings.anchor);
}

void FadeIn(Game_Picture& picture) {
    picture.start = picture.target;
    picture.start.opacity = 0;
    picture.startCorners = picture.corners;
}

void MoveToShownPlace(Game_Picture& picture, const PictureSettings& settings, bool isNew) {
    const auto position = Sum({settings.x, settings.y}, ChangeMapLink(picture, settings));
    CollapsePictureMove(picture);
    AimPictureAtPoint(picture, position.x, position.y, settings.relative);
    AimAtShownLook(picture, settings);
    if (isNew) FadeIn(picture);
    StartPictureMove(picture, settings.frames);
}

}  // namespace

void ShowPicture(Game_Picture& picture, const PictureSettings& settings) {
    const bool isNew = !picture.source;
    BeginShow(picture, settings);
    picture.tileFrame = settings.tileFrame;
    if (!ChangeSource(picture, settings)) return;
    if (picture.isMovie) RewindPictureMovie(picture.SourceGraph());
    MoveToShownPlace(picture, settings, isNew);
}

void ShowImagePicture(Game_Picture& picture, const PictureSettings& settings) {
    const bool isNew = !picture.source;
    TakeCornersOfBox(picture, true);
    BeginShow(picture, settings);
    if (!ChangeSource(picture, settings)) return;

    const auto link = ChangeMapLink(picture, settings);
    PictureCorners corners = settings.corners;
    for (auto& corner : corners) corner = Sum(corner, link);
    CollapsePictureMove(picture);
    AimPictureAtCorners(picture, corners, settings.relative);
    AimAtShownLook(picture, settings);
    if (GameDataHas(dataVersion::plainCorners)) {
        picture.target.angle = 0;
        picture.target.zoomX = picture.target.zoomY = 100;
        if (!picture.freeTransform) picture.start.zoomX = picture.start.zoomY = 100;  // the box was zoomed already
    }
    if (isNew) FadeIn(picture);
    if (StartPictureMove(picture, settings.frames)) picture.freeTransform = true;
}

void ShowStringPicture(Game_Picture& picture, const PictureSettings& settings) {
    BeginShow(picture, settings);
    RenamePictureSource(picture, "");
    picture.source = nullptr;
    picture.isMovie = false;
    LeaveFreeCorners(picture);
    picture.textObject.Make().SetText(settings.source);
    StartPictureText(picture);
    MoveToShownPlace(picture, settings, true);
}

void ForgetOldLook(Game_Picture& picture) {
    picture.effects.Drop();
    picture.maskMode = 0;
    LeaveFreeCorners(picture);
}

void StartPictureText(Game_Picture& picture) {
    picture.textObject->instant = false;
    picture.textObject->sharp = picture.nearestFilter;
    picture.textObject->speed = gameSystem.pictureTextSpeed;
    MeasurePictureText(picture);
}
