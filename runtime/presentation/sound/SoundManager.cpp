#include "SoundManager.h"

#include "Game_Database.h"
#include "MidiPlayer.h"
#include "QzSound.h"
#include "SoundRows.h"
#include "Strings.h"

Game_SoundManager soundManager;

namespace {

struct FileSound {
    std::string name;
    int volume = 0, tempo = 0, loopMs = 0;
};

// Nothing when the text has no name: one of a single byte before further lines counts as none.
std::optional<FileSound> ReadFileSound(std::string_view source, FileSound sound) {
    const std::string text = ReplaceAll(source, "\r", "");
    size_t lineEnd = text.find('\n');
    if (text.empty() || lineEnd < 2) return std::nullopt;
    sound.name = text.substr(0, lineEnd);
    for (int* value : {&sound.volume, &sound.tempo, &sound.loopMs}) {
        if (lineEnd >= text.size() - 1) break;
        const size_t lineStart = lineEnd + 1;
        lineEnd = text.find('\n', lineStart);
        *value = LeadingNumber(std::string_view(text).substr(lineStart, lineEnd - lineStart));
        // The music of a map keeps 100 percent unless another line follows the volume.
        if (value == &sound.volume && lineEnd != text.npos) soundManager.fileSoundVolume = sound.volume;
    }
    return sound;
}

// Whether the file plays already, by its name or by its row, and goes on.
bool IsCurrentFile(SoundType type, const std::string& name, int startMs) {
    if (type == SoundType::Se || name != Saved(type).fileName) return false;
    if (type == SoundType::Bgm && soundManager.currentBgmIsMidi) return true;
    return startMs == 0 && soundManager.Track(type).currentHandle != 0;
}

// Only the spare row that was written last keeps its file name.
void WriteSpareRow(SoundType type, int row, const FileSound& sound) {
    const int dbType = SoundDbType(type);
    const auto setName = [&](int where, const std::string& name) {
        SetDbString(systemDatabase, dbType, where, static_cast<int>(SoundItem::FileName), name);
    };
    const auto setNumber = [&](SoundItem item, int value) {
        SetDbNumber(systemDatabase, dbType, row, static_cast<int>(item), value);
    };
    if (GetDbDataCount(systemDatabase, dbType) <= row) ResizeDbType(systemDatabase, dbType, row + 1);
    setName(row, sound.name);
    setNumber(SoundItem::Volume, sound.volume);
    setNumber(SoundItem::Tempo, sound.tempo);
    if (type != SoundType::Se) setNumber(SoundItem::LoopPoint, sound.loopMs);

    SoundList& list = soundManager.List(type);
    list.handleById[row] = FindFileHandle(type, sound.name);
    setName(RegularRowCount(type) + (list.spareRowCursor + spareSoundRows - 1) % spareSoundRows, "");
    list.spareRowCursor = (list.spareRowCursor + 1) % spareSoundRows;
}

// The track of a game whose sound is off. A save still knows it, for a day when the setting is another, and scripts
// read its volume and its tempo to set them again.
void KeepUnheardTrack(SoundType type, int row) {
    if (row < noSoundRow || row == Saved(type).id) return;
    Saved(type).id = row;
    Saved(type).fileName.clear();
    if (row == noSoundRow) return;
    Saved(type).fileName = RowFileName(type, row);
    SoundTrack& track = soundManager.Track(type);
    track.rowVolume = RowPercent(type, row, SoundItem::Volume);
    track.tempo = RowPercent(type, row, SoundItem::Tempo);
    Saved(type).params = {track.rowVolume, track.tempo, RowNumber(type, row, SoundItem::LoopPoint)};
}

void PlayRow(SoundType type, int id, const TrackStart& start, int channel) {
    constexpr int noRowIn16Bits = 65535;  // scripts that keep rows in 16 bits stop the music with it
    const int row = id == noRowIn16Bits ? noSoundRow : id;
    if (!IsSoundTypeOn(type)) {
        if (type != SoundType::Se) KeepUnheardTrack(type, row);
        return;
    }
    PrepareSoundTables();
    type == SoundType::Se ? QueueSoundEffect(row, start.fade, channel) : PlayTrack(type, row, start);
}

void RestartSavedTrack(SoundType type) {
    const SoundFileParams params = Saved(type).params;
    const std::string fileName = Saved(type).fileName;
    int row = Saved(type).id;
    Saved(type).id = noSoundRow;
    if (row == Game_System::soundPlayedByFile)
        row = PlaySoundFile(type, 0, params.loopPoint, params.volume, params.tempo, 0, fileName);
    if (row < 0) return;
    // Events may have changed the volume and the tempo since the sound began.
    const auto volume = params.volume > 0 || params.setByEvent ? std::optional(params.volume) : std::nullopt;
    PlayRow(type, row, {.volume = volume}, allSoundChannels);
    if (volume) SetTrackVolume(type, *volume);
    if (params.tempo > 0) SetTrackTempo(type, params.tempo);
    RefreshTrackVolume(type);
}

}  // namespace

void ReleaseSoundManager() {
    StopSoundTracks();
    qz::DeleteAllSoundHandles();
    soundManager = {};
}

void RestartSoundManager() {
    ReleaseSoundManager();
    if (midiPlayer) midiPlayer->GGS4ClearList();
}

void ResetSoundManager() {
    PlaySoundCommand(SoundType::Bgm, noSoundRow);
    PlaySoundCommand(SoundType::Bgs, noSoundRow);
    RestartSoundManager();
}

void UpdateSounds() {
    UpdateTrack(SoundType::Bgm);
    UpdateTrack(SoundType::Bgs);
    UpdateSoundEffects();
}

void RestartSavedSoundTracks() {
    DropWaitingEffects();
    StopSoundTracks();
    RestartSavedTrack(SoundType::Bgm);
    RestartSavedTrack(SoundType::Bgs);
}

void PlaySoundCommand(SoundType type, int id, int fade, int startMs, int channel) {
    PlayRow(type, id, {fade, startMs}, channel);
}

void PlaySoundOfMap(SoundType type, int id) { PlayRow(type, id, {.ofMap = true}, allSoundChannels); }

int PlaySoundFile(SoundType type, int fade, int loopMs, int volume, int tempo, int startMs, std::string_view text) {
    if (text == "INITIALIZE") {
        ResetSoundManager();
        return nothingToPlay;
    }
    soundManager.fileSoundVolume = volume;
    const auto sound = ReadFileSound(text, {.volume = volume, .tempo = tempo, .loopMs = loopMs});
    if (!sound) return noSoundRow;
    if (startMs != 0) DeleteSound(FindFileHandle(type, sound->name));
    const int row = RegularRowCount(type) + soundManager.List(type).spareRowCursor;
    if (IsCurrentFile(type, sound->name, startMs)) {
        AdjustTrack(type, fade, sound->volume, sound->tempo, startMs);
        // It counts as played by its file from now on, so that its row gives it back its own volume and tempo.
        if (soundManager.Track(type).currentHandle != 0 && Saved(type).id < RegularRowCount(type)) {
            Saved(type).id = row;
            WriteSpareRow(type, row, *sound);
        }
        return nothingToPlay;
    }
    LoadSoundFile(type, row, sound->name);
    WriteSpareRow(type, row, *sound);
    return row;
}

void PlaySystemSound(int id) {
    if (id >= 0 && !RowFileName(SoundType::Se, id).empty()) PlaySoundCommand(SoundType::Se, id);
}
