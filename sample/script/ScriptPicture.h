/*
 * Builds the script lines that show, move, erase and query pictures, and those that start effects
 * on pictures, a character, the map or a mask. The picture calls describe the result in a Look and
 * hand it to PictureLine, which copies it field by field into one line::Picture; they differ in
 * the operation and the source. The effect calls go through EffectLine in the same way and differ
 * in the target.
 */
#pragma once

#include "EffectKinds.h"
#include "PictureEffects.h"
#include "PictureInfo.h"
#include "PictureSettings.h"
#include "Script.h"

// Pictures and effects:
//
//     ShowImage(1, "Title.png", {.x = 320, .y = 240, .frames = 30, .anchor = PictureAnchor::Center})
//     Effect({1, 5}, PictureEffectKind::Shake, 4, 0, 6, 3)
namespace script {

// One picture number, or the first and the last of a range.
struct Pictures {
    int32_t first, last;

    // Left implicit so that a bare number passes for a range: ShowImage(1, ...) gets first = last
    // = 1, while {1, 5} picks the constructor below.
    Pictures(int32_t number) : Pictures(number, number) {}
    Pictures(int32_t from, int32_t to) : first(from), last(to) {}
};

// Any number may be a variable's ID, and keepPictureValue where the command takes that.
struct Look {
    int32_t x = 0, y = 0, frames = 0, delay = 0;
    int32_t opacity = 255, pattern = 1, blend = 0;
    // zoomY starts from zoomX, so {.zoomX = 50} scales both ways by 50. This needs zoomX to be
    // declared first.
    int32_t zoomX = 100, zoomY = zoomX, angle = 0;
    int32_t red = 100, green = 100, blue = 100;
    int32_t divX = 1, divY = 1;
    PictureAnchor anchor = PictureAnchor::TopLeft;
    bool relative = false, mapLinked = false, tiled = false;
    std::vector<int32_t> corners;  // after the first
};

// A field added to Look has no effect until it is copied here. The initializers must stay in the
// order in which line::Picture declares its members.
inline Script PictureLine(PictureOperation operation, Pictures pictures, const Look& look, std::string source = {}) {
    return line::Picture{
        .operation = static_cast<int32_t>(operation),
        .first = pictures.first,
        .last = pictures.last,
        .frames = look.frames,
        .delay = look.delay,
        .x = look.x,
        .y = look.y,
        .relative = look.relative,
        .pattern = look.pattern,
        .opacity = look.opacity,
        .blend = look.blend,
        .zoomX = look.zoomX,
        .zoomY = look.zoomY,
        .angle = look.angle,
        .red = look.red,
        .green = look.green,
        .blue = look.blue,
        .divX = look.divX,
        .divY = look.divY,
        .anchor = static_cast<int32_t>(look.anchor),
        .mapLinked = look.mapLinked,
        .tiled = look.tiled,
        .corners = look.corners,
        .source = std::move(source),
    };
}

inline Script ShowImage(Pictures pictures, std::string file, const Look& look = {}) {
    const auto operation = look.corners.empty() ? PictureOperation::Show : PictureOperation::ShowCorners;
    return PictureLine(operation, pictures, look, std::move(file));
}

// Or a window frame.
inline Script ShowShape(Pictures pictures, std::string shape, int32_t width, int32_t height, Look look = {}) {
    // The size travels in divX and divY, so it replaces what the caller put there. That is why
    // `look` is taken by value.
    look.divX = width;
    look.divY = height;
    return PictureLine(PictureOperation::ShowShape, pictures, look, std::move(shape));
}

inline Script ShowText(Pictures pictures, std::string text, const Look& look = {}) {
    return PictureLine(PictureOperation::ShowString, pictures, look, std::move(text));
}

inline Script MovePictures(Pictures pictures, const Look& look) {
    // Fields that aren't named still go out with the defaults of Look: {.x = 50} also sends y = 0,
    // opacity 255 and zoom 100.
    return PictureLine(look.corners.empty() ? PictureOperation::Move : PictureOperation::MoveCorners, pictures, look);
}

inline Script ErasePictures(Pictures pictures, int32_t frames = 0, int32_t delay = 0) {
    return PictureLine(PictureOperation::Erase, pictures, {.frames = frames, .delay = delay, .red = keepPictureValue});
}

inline Script AskPicture(int32_t resultTo, int32_t picture, PictureInfoKind kind) {
    return line::QueryPicture{resultTo, picture, static_cast<int32_t>(kind)};
}

// `kind` is auto because each target has its own enumeration. Only its number goes into the line,
// so `target` must fit the type of `kind`; the overloads of Effect pair them.
inline Script EffectLine(EffectTarget target, auto kind, Pictures range, int32_t p1, int32_t p2, int32_t p3,
                         int32_t length, std::string file = {}) {
    return line::PictureEffect{
        static_cast<int32_t>(target), static_cast<int32_t>(kind), range.first, range.last, p1, p2, p3, length, file};
}

inline Script Effect(Pictures pictures, PictureEffectKind kind, int32_t p1 = 0, int32_t p2 = 0, int32_t p3 = 0,
                     int32_t length = 0) {
    return EffectLine(EffectTarget::Pictures, kind, pictures, p1, p2, p3, length);
}

// The type of `kind` selects this overload, and `character` turns into a range with first = last.
inline Script Effect(int32_t character, CharacterEffectKind kind, int32_t p1 = 0, int32_t p2 = 0, int32_t p3 = 0,
                     int32_t length = 0, std::string file = {}) {
    return EffectLine(EffectTarget::Character, kind, character, p1, p2, p3, length, std::move(file));
}

// There is no range here, so 0 fills it; `percent` goes out as p3 and `frames` as the length.
inline Script Effect(MapEffectKind kind, int32_t x = 0, int32_t y = 0, int32_t percent = 100, int32_t frames = 0) {
    return EffectLine(EffectTarget::Map, kind, 0, x, y, percent, frames);
}

inline Script Effect(MaskEffectKind kind, std::string file = {}, int32_t x = 0, int32_t y = 0, int32_t combine = 0) {
    return EffectLine(EffectTarget::Mask, kind, 0, x, y, combine, 0, std::move(file));
}

}  // namespace script
