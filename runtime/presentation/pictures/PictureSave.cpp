/*
 * Writes the picture list to a save, reads it back and puts it on the screen again. Reading only
 * builds records, sorts out what can't be shown and leaves the list alone if the stream fails.
 * RestorePictures then swaps the list in, drops stale references to images, and reattaches each
 * picture that isn't erased to its text, shape, window frame or file.
 */
#include "PictureSave.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "EventPosition.h"
#include "ImagesAhead.h"
#include "PictureFields.h"
#include "PictureFilters.h"
#include "PictureShow.h"
#include "PictureSources.h"
#include "QzGraphics.h"
#include "SaveDataStream.h"

namespace {

// A text goes on being revealed from where it was.
void ResumeText(Game_Picture& picture) {
    // The saved progress is copied before SetText and StartPictureText work on the same object,
    // and put back field by field afterwards.
    Game_TextObject& text = *picture.textObject;
    const Game_TextObject saved = text;
    text.SetText(saved.sourceText);
    StartPictureText(picture);
    if (saved.shownCount < 0) return;  // an older save doesn't hold how far it was

    text.shownCount = text.previousShownCount = saved.shownCount;
    text.speed = saved.speed;
    text.escapeByteCount = saved.escapeByteCount;
    text.keyWait = saved.keyWait;
    text.keyWaitPosition = saved.keyWaitPosition;
    text.pauseFrames = saved.pauseFrames;
    text.pausePosition = saved.pausePosition;
}

// False when there is nothing to show. The picture then stays in the list, and in later saves.
bool Reattach(Game_Picture& picture) {
    if (picture.isString) {
        ResumeText(picture);
        return true;
    }
    // A shape whose name begins with '<' loads no file; the name of any other shape is that of a
    // window frame.
    if (picture.isShape && picture.sourceName.starts_with('<')) {
        if (picture.sourceKind == Game_Picture::overImage) picture.source = std::make_shared<PictureImageEntry>();
        return true;
    }

    // Kept aside because loading works on the same picture, and a movie that still has to seek
    // needs its saved state back.
    const Game_Picture::Movie saved = picture.movie;
    const bool loaded = picture.isShape
                            ? LoadWindowFrame(picture, picture.sourceName)
                            : CheckPictureDivisions(picture, picture.divX, picture.divY) &&
                                  LoadPictureSource(picture, picture.divX, picture.divY, picture.sourceName);
    if (picture.movieSeekPending) picture.movie = saved;
    // The seek is dropped when what was loaded isn't a movie.
    picture.movieSeekPending = picture.movieSeekPending && picture.isMovie;
    // The other pictures may take a second to load.
    if (picture.movieSeekPending) qz::PauseGraphMovie(picture.SourceGraph());
    RerunPictureFilters(picture);
    return loaded;
}

// A screenshot is of a screen that is gone.
bool CanBeShownAgain(const Game_Picture& picture) {
    return picture.sourceKind < 1 && (picture.isString || !picture.sourceName.empty());
}

std::vector<std::string> NamesOfShownImages() {
    std::vector<std::string> names;
    for (const auto& picture : pictureList.pictureRecords) {
        if (!picture->erased && !picture->isString) names.push_back(picture->sourceName);
    }
    return names;
}

// The writer and the warning share this count, so pictures that are over neither take up a place
// nor cause a report.
size_t CountSaved(const Game_PictureList& list) {
    return std::ranges::count_if(list.pictureRecords, [](const auto& picture) { return !picture->IsOver(); });
}

}  // namespace

void WritePictureListSave(SaveDataStream& stream, const Game_PictureList& list) {
    // The loop below skips by the same test as the count, so the number written matches the
    // records that follow. The lowest numbers go first: of 40,000 pictures the 7,233 with the
    // highest numbers are left out.
    size_t count = stream.Count<int16_t>(std::min<size_t>(CountSaved(list), maxSavedPictures));
    for (const auto& picture : list.pictureRecords) {
        if (picture->IsOver() || count == 0) continue;
        WritePictureSave(stream, *picture);
        --count;
    }
}

void ReportUnsavedPictures() {
    const int count = static_cast<int>(CountSaved(pictureList));
    if (count <= maxSavedPictures) return;
    ReportEventError(FormatBuiltinText(text::tooManyPicturesToSave, count, maxSavedPictures));
}

bool ReadPictureListSave(SaveDataStream& stream, Game_PictureList& list) {
    Game_PictureList::Records records;
    for (size_t count = stream.Count<int16_t>(0); count > 0 && stream.Good(); --count) {
        auto picture = ReadPictureSave(stream);
        // A picture without a name may just be waiting for a delayed command to show it, so it
        // isn't marked as erased.
        const bool awaitsFirstShow = picture->sourceName.empty() && !picture->delayedCommands.empty();
        if (!CanBeShownAgain(*picture) && !awaitsFirstShow) picture->erased = true;
        if (!picture->IsOver()) records.push_back(std::move(picture));
    }
    if (!stream.Good()) return false;

    const auto numberOf = [](const auto& picture) { return picture->pictureNumber; };
    // The binary searches in the list need rising numbers without duplicates. The sort is stable,
    // so of two records with the same number the one read first stays.
    std::ranges::stable_sort(records, {}, numberOf);
    records.erase(std::ranges::unique(records, {}, numberOf).begin(), records.end());
    list.pictureRecords = std::move(records);
    return true;
}

void RestorePictures(Game_PictureList list) {
    // The list was passed by value, so a copy of pictureList survives this clearing.
    ClearPictures(pictureList, true);
    pictureList = std::move(list);
    for (const auto& picture : pictureList.pictureRecords) {
        // In a copied list these still refer to what was just cleared, so they are dropped for all
        // pictures before anything is loaded.
        picture->filterCopy.Forget();
        picture->source = nullptr;
    }

    const ImagesAhead ahead(NamesOfShownImages());
    const ErrorBoxLimit limit;
    for (const auto& picture : pictureList.pictureRecords) {
        if (!picture->erased) picture->notShown = !Reattach(*picture);
    }
}
