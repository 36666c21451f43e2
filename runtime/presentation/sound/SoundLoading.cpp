// Loads the sounds of the database's rows and of file names, keeps them, and lets them go.
#include "BuiltinText.h"
#include "ErrorReport.h"
#include "EventPosition.h"
#include "GameFolder.h"
#include "MidiPlayer.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "QzSound.h"
#include "SoundRows.h"
#include "Strings.h"

namespace {

template <class Map>
typename Map::mapped_type FindOrZero(const Map& map, const typename Map::key_type& key) {
    const auto found = map.find(key);
    return found == map.end() ? typename Map::mapped_type{} : found->second;
}

bool ContainsAny(std::string_view text, std::initializer_list<std::string_view> parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.find(part) != text.npos; });
}

bool IsMidiName(std::string_view name) {
    constexpr size_t endingSize = 5;
    return ContainsAny(name.substr(name.size() - std::min(name.size(), endingSize)), {".mid", ".MID"});
}

constexpr size_t scannedBytes = 1000;  // comments begin within so much of a file

// Tracks in WAVE files are large, and are read as they play.
bool PlaysFromFile(SoundType type, const std::string& name) {
    return type != SoundType::Se && AsciiLowerCase(name).ends_with("wav");
}

// Effects of other channels than 0 stay loaded when they have played, since games play them again and again: up to
// 64 MB of them in stereo.
void LimitLoadedEffects() {
    constexpr int64_t mostSamples = 16 << 20;
    int64_t samples = 0;
    for (const auto& [handle, sound] : soundManager.loaded) samples += sound.decodedSamples;
    if (samples <= mostSamples) return;
    for (const auto& [handle, sound] : std::map(soundManager.loaded)) {
        if (sound.decodedSamples > 0) UnloadSoundHandle(handle);
    }
}

// The handle, or 0. Tracks are decoded as they play; effects are decoded now, and never loop. `image` is what
// ReadSoundFile gave.
int CreateSound(SoundType type, const std::string& name, const FileBytes& image) {
    const bool isEffect = type == SoundType::Se;
    if (isEffect) LimitLoadedEffects();
    qz::SetSoundLoadDataType(isEffect ? qz::SoundDataType::Decoded : qz::SoundDataType::Image);
    qz::SetSoundLoadIgnoreLoopTags(isEffect);
    const int handle = PlaysFromFile(type, name) ? qz::LoadBgmFile((DataPath() + name).c_str(), false)
                                                 : qz::LoadSoundFromMemoryImage(image.data(), image.size());
    if (handle < 0) {
        HintAtEvent(FormatBuiltinText(text::hintUndecodableSound, DataFolder() + name));
        return 0;
    }
    LoadedSound& sound = soundManager.loaded[handle];
    sound.baseFrequency = qz::GetSoundHandleFrequency(handle);
    if (isEffect) {
        sound.decodedSamples = qz::GetSoundHandleTotalSamples(handle);
    } else {
        ScanOggLoopPoints(sound, image);
    }
    return handle;
}

void AddMidiSong(int row, const FileBytes& image) {
    soundManager.bgmRowIsMidi[row] = MidiRow::Prepared;
    if (midiPlayer) midiPlayer->GGS4AddListFromMemory(image.data(), ClampToInt(std::ssize(image)), 1, MidiKeyOf(row));
}

// The file, or of one that is read as it plays only the part with the comments. Nothing, after one error box, when the
// name leaves the game's folder or `reportMissing` had to be called.
template <class Report>
std::optional<FileBytes> ReadSoundFile(SoundType type, const std::string& name, Report reportMissing) {
    auto image = PlaysFromFile(type, name) ? ReadStartOfDataFile(name, 2 * scannedBytes) : ReadDataFile(name);
    if (!image && StaysInGameFolder(name)) reportMissing();
    return image;
}

void ReportMissingRowFile(SoundType type, int row, const std::string& name) {
    const int list = SoundDbType(type);
    ShowErrorBox(GetBuiltinText(text::soundReadErrorTitle),
                 name.empty() ? FormatBuiltinText(text::soundRowHasNoFile, list, row)
                              : FormatBuiltinText(text::soundRowFileIsMissing, list, row, DataFolder() + name),
                 FormatEventLocation());
}

void ReportMisplacedMidi(SoundType type, const std::string& name) {
    ShowErrorBox(type == SoundType::Bgs ? GetBuiltinText(text::midiAsAmbience) : GetBuiltinText(text::midiAsEffect),
                 name, FormatEventLocation());
}

std::optional<FileBytes> ReadNamedSoundFile(SoundType type, const std::string& name) {
    const std::string fullName = DataFolder() + name;
    if (ContainsAny(fullName, {".png", ".PNG", ".jpg", ".JPG"})) {
        ShowErrorBox(GetBuiltinText(text::soundReadErrorMayCrash),
                     FormatBuiltinText(text::soundFileMayBeImage, fullName), FormatEventLocation());
    }
    return ReadSoundFile(type, name, [&] {
        // Without the event: the name leads to the line that plays it.
        ShowErrorBox(GetBuiltinText(text::soundReadErrorTitle), FormatBuiltinText(text::soundFileIsMissing, fullName));
    });
}

// The value of the last comment with this key that begins near the start of the file; 0 without one.
int FindCommentNumber(std::string_view file, std::string_view key) {
    const size_t found = file.rfind(key, scannedBytes - 1);
    if (found == file.npos) return 0;
    const std::string_view value = file.substr(found + key.size());
    return LeadingNumber(value.substr(0, value.find_first_not_of("0123456789")));
}

bool IsCurrentTrack(int handle) {
    return handle == soundManager.bgm.currentHandle || handle == soundManager.bgs.currentHandle;
}

template <class Map>
void EraseHandle(Map& map, int handle) {
    std::erase_if(map, [&](const auto& entry) { return entry.second == handle; });
}

}  // namespace

int FindRowHandle(SoundType type, int row) { return FindOrZero(soundManager.List(type).handleById, row); }
int FindFileHandle(SoundType type, const std::string& name) {
    return FindOrZero(soundManager.List(type).handleByFile, name);
}
LoadedSound FindLoadedSound(int handle) { return FindOrZero(soundManager.loaded, handle); }

void ScanOggLoopPoints(LoadedSound& sound, std::span<const uint8_t> image) {
    const std::string_view file(reinterpret_cast<const char*>(image.data()), image.size());
    const int length = FindCommentNumber(file, "LOOPLENGTH=");
    sound.loopPoint = FindCommentNumber(file, "LOOPSTART=");
    sound.loopStart = length == 0 ? 0 : ClampToInt(int64_t{sound.loopPoint} + length);
}

void PrepareSoundTables() {
    if (soundManager.tablesPrepared) return;
    soundManager.tablesPrepared = true;
    for (int row = 0; row < RegularRowCount(SoundType::Bgm); ++row) {
        const std::string name = RowFileName(SoundType::Bgm, row);
        if (!IsMidiName(name)) continue;
        soundManager.bgmRowIsMidi[row] = MidiRow::Missing;
        const auto image = ReadSoundFile(SoundType::Bgm, name, [&] {
            ShowErrorBox(GetBuiltinText(text::midiReadErrorTitle),
                         FormatBuiltinText(text::midiFileIsMissing, SoundDbType(SoundType::Bgm), row, name));
        });
        if (image) AddMidiSong(row, *image);
    }
}

bool LoadSoundFromDb(SoundType type, int row) {
    if (row < 0 || row >= RegularRowCount(type) || !IsSoundTypeOn(type) || FindRowHandle(type, row) != 0) return true;
    const std::string name = RowFileName(type, row);
    if (type == SoundType::Bgm && IsMidiName(name)) return false;
    const auto image = ReadSoundFile(type, name, [&] { ReportMissingRowFile(type, row, name); });
    if (!image) return false;
    if (IsMidiName(name)) {
        ReportMisplacedMidi(type, name);
        return false;
    }
    const int handle = CreateSound(type, name, *image);
    if (handle == 0) return false;
    soundManager.List(type).handleById[row] = handle;
    return true;
}

void LoadSoundFile(SoundType type, int row, const std::string& name) {
    const bool isMusic = type == SoundType::Bgm;
    if (isMusic && soundManager.bgmRowIsMidi.erase(row) > 0 && midiPlayer) {
        midiPlayer->GGS4DeleteListItem(MidiKeyOf(row));
    }
    if (!IsSoundTypeOn(type) || FindFileHandle(type, name) != 0) return;
    const auto image = ReadNamedSoundFile(type, name);
    if (!image) return;
    if (isMusic && IsMidiName(name)) return AddMidiSong(row, *image);
    const int handle = CreateSound(type, name, *image);
    if (handle != 0) soundManager.List(type).handleByFile[name] = handle;
}

void ForgetFileName(int handle) {
    for (SoundList& list : soundManager.lists) EraseHandle(list.handleByFile, handle);
}

void DeleteSound(int handle) {
    if (soundManager.loaded.erase(handle) == 0) return;
    qz::DeleteGraphHandle(handle);
    ForgetFileName(handle);
    for (SoundList& list : soundManager.lists) EraseHandle(list.handleById, handle);
    for (const SoundType type : {SoundType::Bgm, SoundType::Bgs}) {
        SoundTrack& track = soundManager.Track(type);
        if (track.fadingHandle == handle) track.fadingHandle = 0;
        if (track.currentHandle != handle) continue;
        track.currentHandle = 0;
        Saved(type).id = noSoundRow;
        Saved(type).fileName.clear();
    }
}

void UnloadSoundHandle(int handle) {
    const auto& queue = soundManager.seQueue;
    if (!soundManager.loaded.contains(handle) || IsCurrentTrack(handle)) return;
    if (std::ranges::find(queue, handle, &QueuedSoundEffect::handle) == queue.end()) DeleteSound(handle);
}

bool UnloadSound(SoundType type, int row) {
    const int handle = FindRowHandle(type, row);
    if (handle == 0 || IsCurrentTrack(handle)) return false;
    DeleteSound(handle);
    return true;
}

void ReleaseSounds(bool all) {
    if (all) StopSoundEffects(allSoundChannels);
    for (const auto& [handle, sound] : std::map(soundManager.loaded)) {
        if (all) {
            DeleteSound(handle);
        } else if (qz::CheckSoundHandlePlaying(handle) != 1) {
            UnloadSoundHandle(handle);
        }
    }
}
