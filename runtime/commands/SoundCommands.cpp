// Music, ambience and sound effects.

#include <optional>

#include "BuiltinText.h"
#include "Commands.h"
#include "GameFolder.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "QzSound.h"
#include "SoundManager.h"
#include "SoundRows.h"

namespace {

enum class TrackItem { Position, Length };

std::optional<SoundType> ToSoundType(int number) {
    if (number < 0 || number >= soundTypeCount) return std::nullopt;
    return static_cast<SoundType>(number);
}

}  // namespace

void ExecSoundCommand(Game_Interpreter&, const SoundArguments& sound) {
    const auto type = ToSoundType(sound.type);
    if (!type) return;
    int row = sound.row;
    if (!sound.file.empty()) {
        const std::string text = ExpandName(sound.file, true);
        row = PlaySoundFile(*type, sound.fade, sound.loopMs, sound.volume, sound.tempo, sound.startMs, text);
        if (row == nothingToPlay) return;
    } else if (row >= RegularRowCount(*type)) {
        HintAtEvent(FormatBuiltinText(text::hintNoSoundRow, SoundDbType(*type), row));
    }
    PlaySoundCommand(*type, row, sound.fade, sound.startMs, sound.channel);
}

void ExecPreloadSoundCommand(Game_Interpreter&, const PreloadSoundArguments& sound) {
    if (const auto type = ToSoundType(sound.type)) LoadSoundFromDb(*type, sound.row);
}

void ExecReleaseSoundCommand(Game_Interpreter&, const ReleaseSoundArguments& sound) {
    if (const auto type = ToSoundType(sound.type)) UnloadSound(*type, sound.row);
}

void ExecReleaseSoundsCommand(Game_Interpreter&, const ReleaseSoundsArguments& release) {
    ReleaseSounds(release.all != 0);
}

void ExecTrackTimeCommand(Game_Interpreter&, const TrackTimeArguments& query) {
    const auto type = ToSoundType(query.type);
    const auto item = static_cast<TrackItem>(query.item);
    int milliseconds = -1;
    if (type && type != SoundType::Se) {
        if (item == TrackItem::Position) milliseconds = GetTrackPosition(*type);
        if (item == TrackItem::Length) milliseconds = GetTrackLength(*type);
    }
    WriteVariable(query.resultTo, milliseconds);
}

void ExecSoundFileLengthCommand(Game_Interpreter&, const SoundFileLengthArguments& query) {
    const auto path = ResolveDataFile(ExpandName(query.file, true));
    const int sound = path ? qz::LoadBgmFile(path->c_str()) : -1;
    const int milliseconds = ClampToInt(qz::GetSoundHandleTotalTime(sound));
    qz::DeleteGraphHandle(sound);
    WriteVariable(query.resultTo, milliseconds);
}
