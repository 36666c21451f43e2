#include "Game_Picture.h"

#include <algorithm>

#include "DebugWindow.h"
#include "PictureFilters.h"
#include "PictureMove.h"
#include "PictureMovie.h"
#include "PictureShow.h"
#include "PictureSources.h"
#include "PictureWatch.h"
#include "RunState.h"
#include "ScreenMetrics.h"

namespace {

struct Operation {
    void (*run)(Game_Picture&, const PictureSettings&);
    PictureWatchKind watchKind;
};

const Operation& OperationOf(const PictureSettings& settings) {
    static constexpr Operation operations[] = {
        {ShowPicture, PictureWatchKind::Show},       {ShowPicture, PictureWatchKind::Show},
        {ShowStringPicture, PictureWatchKind::Show}, {ShowImagePicture, PictureWatchKind::Show},
        {MovePicture, PictureWatchKind::Move},       {MovePictureExtended, PictureWatchKind::Move},
        {ErasePicture, PictureWatchKind::Erase},
    };
    static_assert(std::size(operations) == static_cast<size_t>(PictureOperation::Erase) + 1);
    return operations[static_cast<size_t>(settings.operation)];
}

bool IsShow(const PictureSettings& settings) { return settings.operation < PictureOperation::Move; }

bool AwaitsShow(const Game_Picture& picture) {
    return std::ranges::any_of(picture.delayedCommands, IsShow, &DelayedPictureCommand::settings);
}

void Run(Game_Picture& picture, const PictureSettings& settings, const std::string& watchText) {
    OperationOf(settings).run(picture, settings);
    if (settings.operation == PictureOperation::Erase && picture.erased && AwaitsShow(picture)) ForgetOldLook(picture);
    if (!watchText.empty()) AddDebugText(watchText);
}

void RunDueCommands(Game_Picture& picture) {
    auto& commands = picture.delayedCommands;
    const auto isDue = [](const DelayedPictureCommand& command) { return command.settings.delay < 1; };
    std::vector<const DelayedPictureCommand*> due;
    for (const auto& command : commands) {
        if (isDue(command)) due.push_back(&command);
    }
    // In the order of their times, of which a frame holds several at 30 and 20 frames a second.
    std::ranges::stable_sort(due, {}, [](const auto* command) { return command->settings.delay; });
    for (const auto* command : due) Run(picture, command->settings, command->watchText);
    std::erase_if(commands, isDue);
    for (auto& command : commands) command.settings.delay -= FrameUnit();
}

}  // namespace

PictureCorners Game_Picture::CurrentCorners() const {
    PictureCorners current;
    for (size_t i = 0; i < current.size(); ++i) {
        current[i] = {move.Between(startCorners[i].x, corners[i].x), move.Between(startCorners[i].y, corners[i].y)};
    }
    return current;
}

void GivePictureCommand(Game_Picture& picture, const PictureSettings& settings) {
    std::string watchText = TestPlayMode() ? LogPictureWatch(picture, OperationOf(settings).watchKind) : "";
    if (settings.delay > 0) {
        if (picture.erased && IsShow(settings) && !AwaitsShow(picture)) ForgetOldLook(picture);
        picture.delayedCommands.push_back({settings, std::move(watchText)});
    } else {
        Run(picture, settings, watchText);
    }
}

void SetPictureEffect(Game_Picture& picture, PictureEffect effect) {
    using Kind = PictureEffectKind;
    // The level filter's last number is no time. A flash of a single frame would be over before it is drawn.
    const int shortest = effect.kind == Kind::Flash || effect.kind == Kind::Pulse ? 2 : 1;
    if (effect.length >= 2 && effect.kind != Kind::Level) {
        effect.length = std::max(effect.length / FrameUnit(), shortest);
    }
    if (IsPictureFilter(effect.kind)) return AddPictureFilterStep(picture, effect);
    switch (effect.kind) {
        case Kind::MovieSpeed:
        case Kind::MovieSeek:
        case Kind::MovieVolume:
            return SetPictureMovieEffect(picture, effect);
        case Kind::ResetFilters:
            return ReleasePictureFilterCopy(picture);
        case Kind::MaskOn:
        case Kind::MaskOff:
            picture.maskMode = effect.kind == Kind::MaskOn;
            return;
        case Kind::Reset:
            return picture.effects.Drop();
        default:
            return picture.effects.Make().Start(effect);
    }
}

void UpdatePicture(Game_Picture& picture) {
    if (!picture.delayedCommands.empty()) RunDueCommands(picture);
    if (picture.isString) {
        if (picture.textObject->HasOldLayout()) MeasurePictureText(picture);
        picture.textObject->Reveal();
    }
    if (picture.effects) picture.effects->Advance(picture.patternNo);
    if (picture.isMovie) UpdatePictureMovie(picture);

    picture.move.left = std::max(picture.move.left - FrameUnit(), -1);
    if (picture.erasing && !picture.erased && picture.move.left <= 0) {
        ReleasePictureImage(picture);
        ForgetOldLook(picture);
    }
}
