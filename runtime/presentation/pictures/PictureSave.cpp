#include "PictureSave.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Escapes.h"
#include "EventPosition.h"
#include "PictureFilters.h"
#include "PictureShow.h"
#include "PictureSources.h"
#include "SaveDataStream.h"

namespace {

// Saves before this version hold the old form of escapes.
constexpr int newEscapesVersion = 125;

void ColorField(SaveDataStream& stream, PictureColor& color) {
    int packed = PackPictureColor(color);
    stream.Int32(packed);
    if (stream.IsReading()) color = UnpackPictureColor(packed);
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
    stream.Text16(text);
    if (picture.isString && stream.version < newEscapesVersion) text = UpgradeOldEscapes(text);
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
    ColorField(stream, effects.blink.color);
    stream.Int32s(effects.blink.period, effects.blink.counter, effects.blink.mode);
    if (auto& breath = effects.breath; stream.version >= 116) {
        stream.Int32s(breath.x, breath.y, breath.counter, breath.period, breath.pause);
    }
    if (auto& animation = effects.animation; stream.version >= 117) {
        stream.Int32s(animation.from, animation.to, animation.wait, animation.step, animation.mode, animation.pattern);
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
        for (auto& corner : picture.corners) stream.Int32(corner.x);
        for (auto& corner : picture.corners) stream.Int32(corner.y);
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
    if (effects != PictureEffects{}) picture.effects.Make() = effects;
}

void WritePictureSave(SaveDataStream& stream, Game_Picture& picture) { Fields(stream, picture); }

// A save can hold any numbers. Those that the pictures count on are brought within their range.
std::unique_ptr<Game_Picture> ReadPictureSave(SaveDataStream& stream) {
    auto picture = std::make_unique<Game_Picture>();
    Fields(stream, *picture);
    picture->move.left = std::max(picture->move.left, -1);
    for (PicturePose* end : {&picture->start, &picture->target}) {
        for (int& channel : end->color) channel = std::clamp(channel, -255, 255);
    }
    picture->startCorners = picture->corners;
    picture->shapeFill = picture->shapeFill != 0;
    picture->isString = picture->isString && !picture->isShape;
    picture->freeTransform = picture->freeTransform && picture->IsImage();
    picture->cutEnabled = picture->cutEnabled && picture->IsImage();
    return picture;
}

// False when there is nothing to show. The picture then stays in the list, and in later saves.
bool Reattach(Game_Picture& picture) {
    if (picture.isString) {
        StartPictureText(picture);
        return true;
    }
    if (picture.isShape && picture.sourceName.starts_with('<')) return true;

    const Game_Picture::Movie saved = picture.movie;
    const bool loaded = picture.isShape
                            ? LoadWindowFrame(picture, picture.sourceName)
                            : CheckPictureDivisions(picture, picture.divX, picture.divY) &&
                                  LoadPictureSource(picture, picture.divX, picture.divY, picture.sourceName);
    if (picture.movieSeekPending) picture.movie = saved;
    picture.movieSeekPending = picture.movieSeekPending && picture.isMovie;
    RerunPictureFilters(picture);
    return loaded;
}

// A screenshot is of a screen that is gone.
bool SurvivesLoad(const Game_Picture& picture) {
    return !picture.erased && picture.sourceKind < 1 && (picture.isString || !picture.sourceName.empty());
}

size_t CountLive(const Game_PictureList& list) {
    return std::ranges::count_if(list.pictureRecords, [](const auto& picture) { return !picture->erased; });
}

}  // namespace

void WritePictureListSave(SaveDataStream& stream, const Game_PictureList& list) {
    size_t count = stream.Count<int16_t>(std::min<size_t>(CountLive(list), maxSavedPictures));
    for (const auto& picture : list.pictureRecords) {
        if (picture->erased || count == 0) continue;
        WritePictureSave(stream, *picture);
        --count;
    }
}

void ReportUnsavedPictures() {
    const int count = static_cast<int>(CountLive(pictureList));
    if (count <= maxSavedPictures) return;
    ReportEventError(
        FormatBuiltinText(u"ピクチャ%d枚のうち、セーブされるのは番号の小さい%d枚だけです", count, maxSavedPictures));
}

bool ReadPictureListSave(SaveDataStream& stream, Game_PictureList& list) {
    Game_PictureList::Records records;
    for (size_t count = stream.Count<int16_t>(0); count > 0 && stream.Good(); --count) {
        if (auto picture = ReadPictureSave(stream); SurvivesLoad(*picture)) records.push_back(std::move(picture));
    }
    if (!stream.Good()) return false;

    const auto numberOf = [](const auto& picture) { return picture->pictureNumber; };
    std::ranges::stable_sort(records, {}, numberOf);
    records.erase(std::ranges::unique(records, {}, numberOf).begin(), records.end());
    list.pictureRecords = std::move(records);
    return true;
}

void RestorePictures(Game_PictureList list) {
    ClearPictures(pictureList, true);
    pictureList = std::move(list);
    for (const auto& picture : pictureList.pictureRecords) {
        picture->filterCopy.Forget();
        picture->source = nullptr;
    }

    const ErrorBoxLimit limit;
    for (const auto& picture : pictureList.pictureRecords) {
        if (!picture->erased) picture->notShown = !Reattach(*picture);
    }
}
