/*
 * Sets where one picture is heading and how long it takes. A move first turns the running one into
 * a new start, then sets the targets, and starts the countdown last; what lies between start and
 * target comes from Between. A picture stands either at a position with an anchor or on four free
 * corners, and freeTransform decides which of the two a move changes. Erasing ends the way and
 * sets the erasing flag, after which moves and further erasures return at once.
 */
#include "PictureMove.h"

#include "BuiltinText.h"
#include "EventPosition.h"
#include "PictureSources.h"
#include "ScreenMetrics.h"

namespace {

// Turns a channel into a shift from -255 to 255: 0 gives -255, neutralChannel gives 0 and twice
// neutralChannel gives 255. Values outside are clamped first, and without a colour the old target
// stays.
void AimAtColor(Game_Picture& picture, const std::optional<PictureColor>& color) {
    if (!color) return;
    for (size_t i = 0; i < color->size(); ++i) {
        const int channel = std::clamp((*color)[i], 0, 2 * neutralChannel);
        picture.target.color[i] = (channel - neutralChannel) * 255 / neutralChannel;
    }
}

// A move changes both zooms or neither.
void AimAtLookAndZoom(Game_Picture& picture, const PictureSettings& settings) {
    AimPictureAtLook(picture, settings);
    if (settings.zoomX == keepPictureValue || settings.zoomY == keepPictureValue) return;
    picture.target.zoomX = settings.zoomX;
    picture.target.zoomY = settings.zoomY;
}

// The anchor is applied to the zoomed size; without zoom, the box then shrinks or grows about the
// same centre. A picture 100 wide at zoom 200, centred on x = 300, spans 200 to 400 zoomed and 250
// to 350 unzoomed, before rounding.
PictureBox<double> PresentBox(const Game_Picture& picture, bool zoomed) {
    const auto share = AnchorShare(picture.anchor);
    const auto size = picture.Size();
    const PicturePose &start = picture.start, &target = picture.target;
    const double width = picture.move.Between(start.zoomX, target.zoomX) * size.x / 100;
    const double height = picture.move.Between(start.zoomY, target.zoomY) * size.y / 100;
    const double takenWidth = zoomed ? width : size.x, takenHeight = zoomed ? height : size.y;
    const double left = picture.move.Between(start.posX, target.posX) - share.x * width + (width - takenWidth) / 2;
    const double top = picture.move.Between(start.posY, target.posY) - share.y * height + (height - takenHeight) / 2;
    // The far corners start at the nearest pixel; in games of 320 x 240 at the one up to which the box was drawn.
    const double rounding = ScreenScale() == 1 ? 0.5 : 0;
    return {left, top, left + takenWidth + rounding, top + takenHeight + rounding};
}

}  // namespace

void CollapsePictureMove(Game_Picture& picture) {
    Countdown& move = picture.move;
    PicturePose& start = picture.start;
    const PicturePose& target = picture.target;

    // The countdown steps first, because the values below are to be those of this frame. The
    // caller has to start a new countdown afterwards, or the frames left would apply to the
    // shortened way.
    move.left = std::max(move.left - FrameUnit(), -1);
    picture.startCorners = picture.CurrentCorners();
    if (move.left < 1) {
        // A finished move hands over its whole pose, opacity included. While frames are left, the
        // code below doesn't touch start.opacity.
        start = target;
        return;
    }
    start.posX = TruncateToInt(move.Between(start.posX, target.posX));
    start.posY = TruncateToInt(move.Between(start.posY, target.posY));
    start.zoomX = move.Between(start.zoomX, target.zoomX);
    start.zoomY = move.Between(start.zoomY, target.zoomY);
    start.angle = move.Between(start.angle, target.angle);
    for (size_t i = 0; i < start.color.size(); ++i) start.color[i] = move.Between(start.color[i], target.color[i]);
}

void TakeCornersOfBox(Game_Picture& picture, bool zoomed) {
    // Start and end get the same corners, so they have no way to go until new ones are set.
    if (!picture.freeTransform) picture.corners = picture.startCorners = CornersOf(PresentBox(picture, zoomed));
}

void AimPictureAtPoint(Game_Picture& picture, int x, int y, bool relative) {
    if (!picture.freeTransform) {
        // A relative step counts from the start, which is the present position only once
        // CollapsePictureMove has run.
        picture.target.posX = x + (relative ? picture.start.posX : 0);
        picture.target.posY = y + (relative ? picture.start.posY : 0);
        return;
    }
    // All four corners get the same step, which keeps the shape. With the centre at (200, 100) and
    // the goal (300, 150) each moves by (100, 50); a relative move uses x and y as the step
    // itself.
    const auto center = relative ? PicturePoint<double>{} : CenterOf(picture.startCorners);
    PictureCorners steps;
    steps.fill({TruncateToInt(x - std::trunc(center.x)), TruncateToInt(y - std::trunc(center.y))});
    AimPictureAtCorners(picture, steps, true);
}

void AimPictureAtCorners(Game_Picture& picture, const PictureCorners& corners, bool relative) {
    for (size_t i = 0; i < corners.size(); ++i) {
        const auto from = relative ? picture.startCorners[i] : PicturePoint<int>{};
        // Added in 64 bits and then clamped, so that a huge step can't overflow.
        picture.corners[i] = {ClampToInt(int64_t{from.x} + corners[i].x), ClampToInt(int64_t{from.y} + corners[i].y)};
    }
}

void AimPictureAtLook(Game_Picture& picture, const PictureSettings& settings) {
    // Pattern and blend change at once, while opacity, angle and colour are only targets that the
    // countdown leads to.
    if (settings.pattern != keepPictureValue) picture.patternNo = settings.pattern;
    if (settings.opacity != keepPictureValue) picture.target.opacity = settings.opacity;
    if (settings.angle != keepPictureValue) picture.target.angle = settings.angle;
    if (settings.blend != keepPictureBlend) picture.blend = settings.blend;
    AimAtColor(picture, settings.color);
}

bool StartPictureMove(Game_Picture& picture, int frames) {
    // The pattern has already been set by now. With four cells, pattern 4 passes and 5 is
    // reported.
    if (picture.IsImage() && picture.source && picture.patternNo > picture.CellCount()) {
        ReportEventError(
            FormatBuiltinText(text::patternIsTooLarge, picture.pictureNumber, picture.patternNo, picture.CellCount()),
            GetBuiltinText(text::delayMovesLocation));
        return false;
    }
    picture.move.Start(std::max(frames, 0));
    return true;
}

void MeasurePictureText(Game_Picture& picture) {
    const TextSize size = MeasureText(*picture.textObject);
    picture.cellWidth = size.width;
    picture.cellHeight = size.height;
}

void MovePicture(Game_Picture& picture, const PictureSettings& settings) {
    if (picture.erasing) return;
    CollapsePictureMove(picture);
    // A picture on free corners fades anew from where the last move began.
    if (!picture.freeTransform) {
        picture.start.opacity = picture.move.Between(picture.start.opacity, picture.target.opacity);
    }
    AimPictureAtPoint(picture, settings.x, settings.y, settings.relative);
    AimAtLookAndZoom(picture, settings);
    if (picture.isString) MeasurePictureText(picture);
    StartPictureMove(picture, settings.frames);
}

void MovePictureExtended(Game_Picture& picture, const PictureSettings& settings) {
    if (picture.erasing) return;
    if (!picture.IsImage()) {
        // The first corner becomes the position, so the anchor and the relative flag work as in a
        // plain move.
        PictureSettings whole = settings;
        whole.x = settings.corners[0].x;
        whole.y = settings.corners[0].y;
        MovePicture(picture, whole);
        return;
    }
    TakeCornersOfBox(picture, false);  // its zoom goes on, about their centre
    CollapsePictureMove(picture);
    AimPictureAtCorners(picture, settings.corners, settings.relative);
    AimAtLookAndZoom(picture, settings);
    // Set only when the move starts; from then on AimPictureAtPoint shifts the corners instead of
    // the position.
    if (StartPictureMove(picture, settings.frames)) picture.freeTransform = true;
}

void HoldPictureAtTarget(Game_Picture& picture) {
    const PicturePose& target = picture.target;
    // Opacity and colour keep their own start, so their change isn't cut short.
    picture.start = {target.posX,  target.posY,           target.zoomX,       target.zoomY,
                     target.angle, picture.start.opacity, picture.start.color};
    picture.startCorners = picture.corners;
}

void ErasePicture(Game_Picture& picture, const PictureSettings& settings) {
    if (picture.erasing) return;
    picture.erasing = true;
    picture.move.Start(std::max(settings.frames, 0));
    HoldPictureAtTarget(picture);
    // The fade to a new colour begins at the colour the last move was heading for. This has to
    // come before AimAtColor, which overwrites that target.
    picture.start.color = picture.target.color;
    AimAtColor(picture, settings.color);
    // Without a fade the image is let go at once; the record itself leaves the list in
    // UpdatePictures.
    if (settings.frames <= 0) DetachPictureImage(picture);
}
