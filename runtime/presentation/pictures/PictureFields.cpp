#include "PictureFields.h"

#include <bit>

#include "Escapes.h"
#include "PictureMove.h"
#include "SaveDataStream.h"
#include "SaveVersions.h"

namespace {

void ColorField(SaveDataStream& stream, PictureColor& color) {
    int packed = PackPictureColor(color);
    stream.Int32(packed);
    if (stream.IsReading()) color = UnpackPictureColor(packed);
}

// With its fraction. What is read is held within the range of an int.
void ExactField(SaveDataStream& stream, double& number) {
    auto bits = std::bit_cast<int64_t>(number);
    stream.Int64(bits);
    if (!stream.IsReading()) return;
    number = std::bit_cast<double>(bits);
    if (const int whole = TruncateToInt(number); std::trunc(number) != whole) number = whole;
}

void Fields(SaveDataStream& stream, PictureCorners& corners) {
    for (auto& corner : corners) stream.Int32(corner.x);
    for (auto& corner : corners) stream.Int32(corner.y);
}

template <size_t count, int neutral>
void Fields(SaveDataStream& stream, TimedValues<count, neutral>& values) {
    for (size_t i = 0; i < count; ++i) stream.Int32s(values.target[i], values.start[i]);
    stream.Int32s(values.frames.total, values.frames.left);
}

void Fields(SaveDataStream& stream, PictureLocation& location) {
    stream.Int32s(location.eventId, location.commonEventId, location.line);
}

// A list of numbers, whose first counts the kinds from the first filter.
void Fields(SaveDataStream& stream, PictureEffect& step) {
    constexpr int64_t firstFilter = static_cast<int>(PictureEffectKind::TurnHue);
    std::vector<int32_t> values{ClampToInt(static_cast<int>(step.kind) - firstFilter), step.p1, step.p2, step.p3,
                                step.length};
    stream.Int32List(values);
    values.resize(5);
    step = {static_cast<PictureEffectKind>(ClampToInt(values[0] + firstFilter)), values[1], values[2], values[3],
            values[4]};
}

void SourceFields(SaveDataStream& stream, Game_Picture& picture) {
    stream.Int32(picture.pictureNumber);
    stream.Byte(picture.erasing);
    stream.Byte(picture.erased);
    stream.Int16(picture.anchor);
    stream.Byte(picture.isString);
    stream.Byte(picture.isShape);
    std::string& text = picture.isString ? picture.textObject.Make().sourceText : picture.sourceName;
    stream.version >= saveVersion::mask ? stream.Text32(text) : stream.Text16(text);
    if (picture.isString && stream.version < saveVersion::escapeLengths) text = UpgradeOldEscapes(text);
}

void MoveFields(SaveDataStream& stream, Game_Picture& picture) {
    PicturePose& target = picture.target;
    stream.Int32s(target.posX, target.posY, picture.divX, picture.divY, picture.patternNo, target.opacity,
                  picture.blend);
    stream.Int32s(picture.move.left, picture.move.total, target.zoomX, target.zoomY, target.angle);
    stream.Int32Array(target.color);
    stream.Int32Array(picture.start.color);
}

void FirstEffectFields(SaveDataStream& stream, PictureEffects& effects) {
    auto& tint = effects.tint;
    auto &shift = effects.shift, &pivot = effects.pivot;
    ColorField(stream, tint.target);
    ColorField(stream, tint.start);
    stream.Int32s(tint.frames.left, tint.frames.total);
    stream.Int32s(shift.target[0], shift.target[1], shift.start[0], shift.start[1], shift.frames.left,
                  shift.frames.total);
    stream.Int32s(pivot.target[0], pivot.start[0], pivot.target[1], pivot.start[1], pivot.frames.left,
                  pivot.frames.total);
    stream.Int32s(effects.pivotScale.target[0], effects.pivotScale.start[0]);
    effects.pivotScale.frames = pivot.frames;
}

void RepeatingEffectFields(SaveDataStream& stream, PictureEffects& effects) {
    ColorField(stream, effects.blinkColor);
    stream.Int32s(effects.blink.period, effects.blink.counter, effects.blink.mode);
    if (auto& breath = effects.breath; stream.version >= 116) {
        stream.Int32s(breath.x, breath.y, breath.counter, breath.period, breath.pause);
    }
    if (auto& animation = effects.animation; stream.version >= 117) {
        stream.Int32s(animation.from, animation.to, animation.wait, animation.step, animation.mode, animation.pattern);
    }
}

void MoveStartFields(SaveDataStream& stream, Game_Picture& picture) {
    PicturePose& start = picture.start;
    stream.Int32s(start.posX, start.posY, start.angle, start.opacity);
    ExactField(stream, start.zoomX);
    ExactField(stream, start.zoomY);
    Fields(stream, picture.startCorners);
}

void PassingEffectFields(SaveDataStream& stream, PictureEffects& effects) {
    for (PictureEffects::Glow* glow : {&effects.flash, &effects.pulse}) {
        ColorField(stream, glow->color);
        stream.Int32s(glow->frames.total, glow->frames.left);
    }
    auto& shake = effects.shake;
    stream.Int32s(shake.x, shake.y, shake.swings, shake.swingFrames, shake.counter);
    if (shake.swingFrames < 1 || shake.counter < 1) shake = {};
}

void RevealFields(SaveDataStream& stream, Game_TextObject& text) {
    ExactField(stream, text.shownCount);
    ExactField(stream, text.speed);
    stream.Int32s(text.escapeByteCount, text.keyWait, text.keyWaitPosition, text.pauseFrames, text.pausePosition);
}

void Fields(SaveDataStream& stream, PictureSettings& settings) {
    stream.Byte(settings.operation);
    stream.Require(settings.operation <= PictureOperation::Erase);
    stream.Text32(settings.source);
    stream.Int32s(settings.divX, settings.divY, settings.anchor, settings.mapLinked, settings.tileFrame);
    stream.Int32s(settings.x, settings.y, settings.relative, settings.pattern, settings.opacity, settings.blend);
    stream.Int32s(settings.zoomX, settings.zoomY, settings.angle, settings.frames, settings.delay);
    Fields(stream, settings.corners);

    bool hasColor = settings.color.has_value();
    stream.Byte(hasColor);
    if (hasColor) {
        stream.Int32Array(*settings.color);
    } else {
        settings.color.reset();
    }
}

void Fields(SaveDataStream& stream, Game_Picture& picture) {
    PictureEffects effects = picture.effects ? *picture.effects : PictureEffects{};
    SourceFields(stream, picture);
    MoveFields(stream, picture);
    if (stream.version >= 105) FirstEffectFields(stream, effects);
    if (stream.version >= 107) stream.Byte(picture.mapLinked);
    if (stream.version >= 114) {
        stream.Byte(picture.tileFrame);
        stream.Byte(picture.freeTransform);
        Fields(stream, picture.corners);
    }
    if (stream.version >= 115) {
        RepeatingEffectFields(stream, effects);
        Fields(stream, picture.showLocation);
        Fields(stream, picture.moveLocation);
    }
    if (stream.version >= 118) stream.Int32s(picture.shapeKind, picture.shapeParam, picture.shapeFill);
    if (stream.version >= 129) {
        Fields(stream, effects.orbit);
        Fields(stream, effects.zoom);
        Fields(stream, effects.angleOffset);
        stream.Int32(picture.nearestFilter);
        Fields(stream, effects.opacityOffset);
    }
    if (auto& movie = picture.movie; stream.version >= 135) {
        stream.Int32s(movie.seek, movie.playing, movie.loop, movie.volume, movie.speed);
        if (stream.IsReading()) picture.movieSeekPending = true;
    }
    if (stream.version >= 137) {
        stream.List32(picture.filterSteps, [&](PictureEffect& step) { Fields(stream, step); });
        stream.Int32s(picture.maskMode, picture.sourceKind, picture.cutEnabled);
        stream.Int32s(picture.cutX, picture.cutWidth, picture.cutY, picture.cutHeight);
    }
    if (stream.version >= saveVersion::motion) {
        MoveStartFields(stream, picture);
        PassingEffectFields(stream, effects);
        if (picture.isString) RevealFields(stream, *picture.textObject);
        stream.List32(picture.delayedCommands, [&](auto& command) { Fields(stream, command.settings); });
    } else if (stream.IsReading()) {
        picture.startCorners = picture.corners;
        if (picture.isString) picture.textObject->shownCount = -1;  // to be revealed anew
    }
    if (stream.IsReading() && effects != PictureEffects{}) picture.effects.Make() = effects;
}

}  // namespace

void WritePictureSave(SaveDataStream& stream, Game_Picture& picture) { Fields(stream, picture); }

std::unique_ptr<Game_Picture> ReadPictureSave(SaveDataStream& stream) {
    auto picture = std::make_unique<Game_Picture>();
    Fields(stream, *picture);
    picture->move.left = std::max(picture->move.left, -1);
    for (PicturePose* end : {&picture->start, &picture->target}) {
        for (int& channel : end->color) channel = std::clamp(channel, -255, 255);
    }
    if (picture->erasing) HoldPictureAtTarget(*picture);  // older saves don't hold the starts of moves
    picture->shapeFill = picture->shapeFill != 0;
    picture->isString = picture->isString && !picture->isShape;
    picture->freeTransform = picture->freeTransform && picture->IsImage();
    picture->cutEnabled = picture->cutEnabled && picture->IsImage();
    return picture;
}
