/*
 * Keeps the pictures on the screen in one sorted list, so that a number or a range of numbers is
 * found by binary search. Showing and copying first check that there is room and then give the
 * whole range records, while moves and other effects reach only records that exist. Commands and
 * the frame update ask MayGoOn before each picture, so they may end part way through a range. A
 * picture that is over keeps its record until UpdatePictures removes it, and drawing picks its
 * pictures by the range of numbers that belongs to a layer.
 */
#include "PictureList.h"

#include <cstdlib>
#include <limits>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "EventPosition.h"
#include "LongWork.h"
#include "MaskScreens.h"
#include "PictureDraw.h"
#include "PictureFilters.h"
#include "PictureGeometry.h"
#include "PictureImageCache.h"
#include "PictureSources.h"
#include "PresentationClients.h"
#include "QzGraphics.h"

Game_PictureList pictureList;

namespace {

using Records = Game_PictureList::Records;
using Range = std::span<const std::unique_ptr<Game_Picture>>;

constexpr int lowestNumber = std::numeric_limits<int>::min(), highestNumber = std::numeric_limits<int>::max();
constexpr int layerNumbers = 100'000;
// From this many numbers on, ShowPictures warns but still goes ahead; only maxPictures makes it
// refuse.
constexpr int64_t manyPictures = 10'000;

int NumberOf(const std::unique_ptr<Game_Picture>& picture) { return picture->pictureNumber; }

PictureLocation RunningPictureLocation() {
    return {GetMapView().mapId, runningEventPosition.eventId, runningEventPosition.commonEventId,
            runningEventPosition.line};
}

// Counts both ends and works in either direction: 3 to 5 and 5 to 3 both give 3. It needs 64 bits
// because the full range of int holds 2^32 numbers.
int64_t NumbersIn(int first, int last) { return std::abs(int64_t{last} - first) + 1; }

void WarnOfMany(int first, int last) {
    ShowErrorBox(GetBuiltinText(text::tooManyPictures), FormatText("%d - %d", first, last));
}

// Pictures already in the range are subtracted first, since the range counts them again. With
// 99,999 pictures, one of them number 7 and none number 8, showing 7 to 8 gives 99,998 + 2 =
// 100,000 and is still allowed.
bool HasRoomFor(int first, int last) {
    const size_t others = pictureList.pictureRecords.size() - FindPictures(first, last).size();
    return others + NumbersIn(first, last) <= maxPictures;
}

// Gives every number of the range a record, and moves those behind it only once.
Range FillRange(int first, int last) {
    Records& records = pictureList.pictureRecords;
    const size_t begin = FindPictureIndex(first), count = NumbersIn(first, last);
    size_t oldEnd = begin + FindPictures(first, last).size();
    const size_t missing = count - (oldEnd - begin);
    if (missing == 0) return Range(records).subspan(begin, count);

    // Fills from the back, so that no old record is overwritten before it has been moved. With the
    // numbers 1, 3 and 5 and the range 2 to 4, begin is 1 and missing is 2: 5 moves to the end, 4
    // is made, 3 moves up one place and 2 is made.
    records.resize(records.size() + missing);
    std::move_backward(records.begin() + oldEnd, records.end() - missing, records.end());
    for (size_t index = count; index-- > 0;) {
        const int number = static_cast<int>(first + static_cast<int64_t>(index));
        // oldEnd marks the end of the old records that aren't placed yet. Both sides go downward,
        // so only the last of these can have the number.
        const bool exists = oldEnd > begin && NumberOf(records[oldEnd - 1]) == number;
        auto record = exists ? std::move(records[--oldEnd]) : std::make_unique<Game_Picture>();
        record->pictureNumber = number;
        records[begin + index] = std::move(record);
    }
    // The span points into the vector and holds only until the list changes its size.
    return Range(records).subspan(begin, count);
}

Range PicturesOf(PictureLayer layer) {
    switch (layer) {
        case PictureLayer::BehindMap:
            return FindPictures(lowestNumber, -layerNumbers);
        case PictureLayer::BehindCharacters:
            return FindPictures(-layerNumbers + 1, -1);
        case PictureLayer::BehindWindows:
            return FindPictures(0, layerNumbers - 1);
        case PictureLayer::InFront:
            return FindPictures(layerNumbers, highestNumber);
    }
    return {};
}

}  // namespace

Game_PictureList::Game_PictureList(const Game_PictureList& other) {
    pictureRecords.reserve(other.pictureRecords.size());
    for (const auto& picture : other.pictureRecords) pictureRecords.push_back(std::make_unique<Game_Picture>(*picture));
}

size_t FindPictureIndex(int number) {
    const Records& records = pictureList.pictureRecords;
    // When all numbers are lower this is the size of the list, so it isn't always a valid index.
    return std::ranges::lower_bound(records, number, {}, NumberOf) - records.begin();
}

Game_Picture* FindPicture(int number) {
    const Range found = FindPictures(number, number);
    return found.empty() ? nullptr : found.front().get();
}

Range FindPictures(int first, int last) {
    const Range rest = Range(pictureList.pictureRecords).subspan(FindPictureIndex(first));
    // The search for the end begins at the first match. For 5 to 3 what remains starts at 5 or
    // above, so the end is found right there and the span is empty.
    return {rest.begin(), std::ranges::upper_bound(rest, last, {}, NumberOf)};
}

std::string GetPictureSourceText(int number) {
    const Game_Picture* picture = FindPicture(number);
    if (!picture) return "<<NotFound>>";
    return (picture->isString ? picture->textObject->sourceText : picture->sourceName).c_str();
}

void ShowPictures(int first, int last, const PictureSettings& settings) {
    // A range that runs backwards is never refused, but shows nothing.
    const bool refused = first <= last && !HasRoomFor(first, last);
    if (refused || NumbersIn(first, last) >= manyPictures) WarnOfMany(first, last);
    if (refused || last < first) return;

    const ErrorBoxLimit limit;
    const PictureLocation location = RunningPictureLocation();
    for (const auto& picture : FillRange(first, last)) {
        if (!MayGoOn()) return;
        GivePictureCommand(*picture, settings);
        picture->showLocation = location;
    }
}

void ShowImagePictures(int first, int last, const PictureCorners& corners, PictureSettings settings) {
    settings.operation = PictureOperation::ShowCorners;
    settings.corners = corners;
    ShowPictures(first, last, settings);
}

void ShowStringPictures(int first, int last, std::string text, PictureSettings settings) {
    settings.operation = PictureOperation::ShowString;
    settings.source = std::move(text);
    ShowPictures(first, last, settings);
}

void ChangePictures(int first, int last, const PictureSettings& settings) {
    const ErrorBoxLimit limit;
    const PictureLocation location = RunningPictureLocation();
    for (const auto& picture : FindPictures(first, last)) {
        if (!MayGoOn()) return;
        GivePictureCommand(*picture, settings);
        if (settings.operation != PictureOperation::Erase) picture->moveLocation = location;
    }
}

void ApplyPictureEffect(int first, int last, const PictureEffect& effect) {
    const ErrorBoxLimit limit;
    // For these two, p1 is the number of the source picture.
    if (effect.kind == PictureEffectKind::Copy || effect.kind == PictureEffectKind::Move) {
        CopyPicture(first, last, effect.p1, effect.kind == PictureEffectKind::Move);
        return;
    }
    for (const auto& picture : FindPictures(first, last)) {
        if (!MayGoOn()) return;
        SetPictureEffect(*picture, effect);
    }
}

void CopyPicture(int first, int last, int source, bool eraseSource) {
    Game_Picture* original = FindPicture(source);
    if (!original || (first == source && last == source)) return;
    // A range that runs backwards still counts, but upward from its first number: 5 to 3 fills 5,
    // 6 and 7. Near the top of int the end is clamped instead of overflowing.
    const int top = ClampToInt(first + NumbersIn(first, last) - 1);
    if (!HasRoomFor(first, top)) return WarnOfMany(first, last);

    // Taken by value before anything changes, because the source may be detached below, or be
    // replaced itself when it lies in the range.
    Game_Picture copy = *original;
    copy.filterCopy.Forget();
    copy.showLocation = RunningPictureLocation();
    if (eraseSource) DetachPictureImage(*original);
    for (const auto& picture : FillRange(first, top)) {
        if (!MayGoOn()) return;
        DetachPictureImage(*picture);
        copy.pictureNumber = picture->pictureNumber;
        *picture = copy;
        RerunPictureFilters(*picture);
    }
}

void UpdatePictures() {
    const ErrorBoxLimit limit;
    const auto isOver = [](const auto& picture) { return picture->IsOver(); };
    bool anyOver = false;
    for (const auto& picture : pictureList.pictureRecords) {
        if (!MayGoOn()) return;
        UpdatePicture(*picture);
        if (!isOver(picture)) continue;
        DetachPictureImage(*picture);
        anyOver = true;
    }
    // Removal waits until the loop is done, since erasing inside it would upset the iteration. The
    // sweep comes last, when the finished pictures are gone.
    if (anyOver) std::erase_if(pictureList.pictureRecords, isOver);
    SweepPictureImages();
}

void DrawPictureRange(PictureLayer layer) {
    bool drawn = false;
    // The right side of |= is evaluated each time, so later pictures are drawn even though one
    // already was.
    for (const auto& picture : PicturesOf(layer)) drawn |= MayGoOn() && DrawPicture(*picture);
    if (drawn) {
        qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
        qz::SetBrightColor(255, 255, 255);
    }
    SetMaskedDrawing(0);
}

void SkipPictureRange(PictureLayer layer) {
    for (const auto& picture : PicturesOf(layer)) {
        const bool runs =
            picture->isString && !picture->erased && !picture->notShown && !picture->textObject->IsFinished();
        if (runs && PlacePicture(*picture).alpha > 0) RenderText(*picture->textObject, TextPass::Skip);
    }
}

void ClearPictures(Game_PictureList& list, bool alsoImages) {
    if (alsoImages) {
        // The filtered copies are reached through the records, so they must go before the list is
        // emptied. A mere copy of the list shares its graphs with the screen, which is why this is
        // optional.
        for (const auto& picture : list.pictureRecords) ReleasePictureFilterCopy(*picture);
        ClearPictureImages();
    }
    list.pictureRecords.clear();
}
