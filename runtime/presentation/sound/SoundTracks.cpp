// The music and the ambience: starting, stopping and cross-fading, with sound handles or through the MIDI player.
#include <utility>

#include "Game_Interpreter.h"
#include "MidiPlayer.h"
#include "Numbers.h"
#include "QzSound.h"
#include "QzSystem.h"
#include "ScreenMetrics.h"
#include "SoundRows.h"

namespace {

constexpr int noFade = -1;
constexpr int updatesBeforeSoundOfMap = 3;

// Whether a script goes on asking for the same.
bool Repeats(LastRequest& last, int value) {
    if (std::exchange(last.value, value) != value) last.times.Restart();
    return last.times.Note();
}

bool PlaysMidi(SoundType type) { return type == SoundType::Bgm && soundManager.currentBgmIsMidi; }

void NoteTempo(SoundType type, int tempo) {
    Saved(type).params.tempo = soundManager.Track(type).tempo = tempo > 0 ? tempo : 100;
}

// The counter is one more than the frames, so that a fade of no frames still has a step.
void StartFade(SoundTrack& track, int frames) {
    track.fadeCounter = track.fadeLength = ClampToInt(int64_t{std::max(frames, 0)} + 1);
}

// Both in percent, at this step of the fade.
double CurrentVolume(const SoundTrack& track) {
    if (track.fadeCounter == noFade) return track.volume;
    const double share = static_cast<double>(track.fadeLength - track.fadeCounter) / track.fadeLength;
    return share * track.volume +
           static_cast<double>(int64_t{track.startVolume} * track.fadeCounter / track.fadeLength);
}
double FadingVolume(const SoundTrack& track) {
    if (track.fadeCounter == noFade) return 0;
    return static_cast<double>(track.fadeCounter) / track.fadeLength * track.fadingVolume;
}

// The sound so far fades out from where it stands. The new one comes in from silence, or without a fade has its volume
// from its first sample on.
void StartCrossFade(SoundTrack& track, int handle, int volume, int frames) {
    track.currentHandle = handle;
    track.fadingVolume = TruncateToInt(CurrentVolume(track));
    track.volume = volume;
    track.startVolume = frames > 0 ? 0 : volume;
    track.beginsIn = 0;
    StartFade(track, frames);
}

// The current sound goes from where it stands to another volume.
void FadeCurrentSoundTo(SoundTrack& track, int volume, int frames) {
    track.startVolume = TruncateToInt(CurrentVolume(track));
    track.volume = volume;
    StartFade(track, frames);
}

// The player's volume counts from 0, unchanged, down to silence. 110 percent leave a song unchanged.
double MidiStepsOf(double percent) {
    constexpr double unchanged = 110, stepsPerPercent = 1.27;
    return (percent - unchanged) * stepsPerPercent;
}

void SetMidiVolume(double steps) {
    constexpr int slowerBelow = -110;
    int volume = TruncateToInt(steps);
    if (HasOldVolumes()) {
        if (volume < 0) volume /= 2;
    } else if (volume < slowerBelow) {
        volume -= (volume - slowerBelow) / 2;
    }
    midiPlayer->GGS4SetMasterVolume(volume);
}

// Where the track's fade leads, or what it has after the next update when none runs.
void AimAtRowVolume(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
    track.volume = ScaleBySetting(type, track.rowVolume);
    Saved(type).params.volume = track.rowVolume;
}

void RefreshUnlessRepeated(SoundType type, LastRequest& last, int value) {
    const SoundTrack& track = soundManager.Track(type);
    const bool fades = track.fadeCounter > 0 && track.fadeLength > 1;
    Repeats(last, value) && fades ? AimAtRowVolume(type) : RefreshTrackVolume(type);
}

void FadeToSilence(SoundType type, int fade) {
    StartCrossFade(soundManager.Track(type), 0, 0, fade);
    Saved(type).id = noSoundRow;
    Saved(type).fileName.clear();
}

// A track has room for one fading sound: an older one is cut off, unless it is the one that comes back.
void MakeCurrentSoundFade(SoundType type, int nextRow) {
    SoundTrack& track = soundManager.Track(type);
    if (track.fadingHandle != FindRowHandle(type, nextRow)) UnloadSoundHandle(track.fadingHandle);
    track.fadingHandle = track.currentHandle;
    if (type != SoundType::Bgm) return;
    if (soundManager.fadingBgmIsMidi && !soundManager.currentBgmIsMidi) {
        midiPlayer->GGS4Stop(0);
        qz::WaitMilliseconds(1);
    }
    soundManager.fadingBgmIsMidi = soundManager.currentBgmIsMidi;
}

void StopTrack(SoundType type, int fade) {
    const int row = Saved(type).id;
    if (type == SoundType::Bgm) soundManager.currentBgmIsMidi = false;
    FadeToSilence(type, fade);
    if (fade <= 0 && row < RegularRowCount(type)) UnloadSound(type, row);
}

void PlayHandleFrom(int handle, int startMs) {
    qz::StopSoundHandle(handle);
    qz::SetSoundHandleTime(startMs, handle);
    qz::PlaySoundHandle(handle, qz::SoundPlayType::Loop, false);
}

void PlayMidiFrom(int startMs) {
    midiPlayer->GGS4Play(MidiPlayer::loop, soundManager.midiListKey, std::max(startMs, 0), 0,
                         soundManager.midiKeyShift);
}

void BeginMidi(int startMs) {
    const SoundTrack& track = soundManager.bgm;
    if (track.startVolume > 0) {
        SetMidiVolume(MidiStepsOf(track.startVolume));
    } else {
        midiPlayer->GGS4SetMasterVolume(MidiPlayer::silent);
    }
    SetTrackTempo(SoundType::Bgm, track.tempo);
    PlayMidiFrom(startMs);
    soundManager.midiPaused = track.volume == 0;
    if (soundManager.midiPaused) midiPlayer->GGS4Pause();
}

// Counts the updates. The script that led to the map goes on before the second, an autorun event begins before the
// third.
bool StillWaitsForScripts(SoundTrack& track) {
    const bool eventIsDue = !mainInterpreter.IsIdle() && mainInterpreter.Waits() == WaitKind::None;
    --track.beginsIn;
    return track.beginsIn > 1 || (track.beginsIn == 1 && eventIsDue);
}

void BeginSoundOfMap(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
    track.beginsIn = 0;
    if (PlaysMidi(type)) return BeginMidi(0);
    SetSoundVolume(track.currentHandle, TruncateToInt(CurrentVolume(track)));
    qz::PlaySoundHandle(track.currentHandle, qz::SoundPlayType::Loop);
}

void RestartMusicAt(int startMs) {
    const bool begins = std::exchange(soundManager.bgm.beginsIn, 0) > 0;
    if (!soundManager.currentBgmIsMidi) return PlayHandleFrom(soundManager.bgm.currentHandle, startMs);
    if (begins) return BeginMidi(startMs);
    midiPlayer->GGS4Stop(0);
    PlayMidiFrom(startMs);
}

// Without a player the row is silent, and the music before it ends all the same.
void StartMidi(int row, const TrackStart& start) {
    constexpr int maxKeyShift = 24;
    constexpr SoundType type = SoundType::Bgm;
    SoundTrack& track = soundManager.bgm;
    soundManager.currentBgmIsMidi = midiPlayer.has_value();
    track.rowVolume = start.volume.value_or(RowPercent(type, row, SoundItem::Volume));
    StartCrossFade(track, 0, ScaleBySetting(type, track.rowVolume), start.fade);
    Saved(type).fileName = RowFileName(type, row);
    Saved(type).params = {.volume = track.rowVolume, .loopPoint = RowNumber(type, row, SoundItem::LoopPoint)};
    if (!midiPlayer) return;

    soundManager.midiListKey = MidiKeyOf(row);
    soundManager.midiKeyShift = std::clamp(RowNumber(type, row, SoundItem::LoopPoint), -maxKeyShift, maxKeyShift);
    NoteTempo(type, RowNumber(type, row, SoundItem::Tempo));
    if (start.ofMap) {
        track.beginsIn = updatesBeforeSoundOfMap;
    } else {
        BeginMidi(start.startMs);
    }
}

// The row's loop point holds over the file's. Only music jumps back before its end.
void SetLoop(SoundType type, int handle, int loopMs) {
    const LoadedSound sound = FindLoadedSound(handle);
    if (loopMs != 0) {
        qz::SetSoundHandleLoopPointTime(loopMs, handle);
    } else {
        qz::SetSoundHandleLoopPoint(sound.loopPoint, handle);
    }
    if (type == SoundType::Bgm && sound.loopStart != 0) qz::SetSoundHandleLoopStart(sound.loopStart, handle);
}

void StartLoadedRow(SoundType type, int row, const TrackStart& start) {
    const bool isMusic = type == SoundType::Bgm;
    const int handle = FindRowHandle(type, row);
    SoundTrack& track = soundManager.Track(type);
    track.rowVolume = start.volume.value_or(RowPercent(type, row, SoundItem::Volume));
    const int volume = ScaleBySetting(type, track.rowVolume);
    const bool goesOn = handle == track.currentHandle;
    if (goesOn) {
        FadeCurrentSoundTo(track, volume, start.fade);
    } else {
        StartCrossFade(track, handle, isMusic ? volume : std::max(volume, 1), start.fade);
    }
    const int loopMs = RowNumber(type, row, SoundItem::LoopPoint);
    SetLoop(type, handle, loopMs);
    SetTrackTempo(type, RowNumber(type, row, SoundItem::Tempo));

    if (!goesOn) SetSoundVolume(handle, track.startVolume);
    if (start.startMs > 0) {
        PlayHandleFrom(handle, start.startMs);
    } else if (!goesOn && start.ofMap) {
        track.beginsIn = updatesBeforeSoundOfMap;
    } else if (!goesOn) {
        qz::PlaySoundHandle(handle, qz::SoundPlayType::Loop);
    }
    Saved(type).id = row;
    Saved(type).fileName = RowFileName(type, row);
    Saved(type).params = {isMusic ? track.rowVolume : RowNumber(type, row, SoundItem::Volume), track.tempo, loopMs};
}

void StartRow(SoundType type, int row, const TrackStart& start) {
    SoundTrack& track = soundManager.Track(type);
    if (!LoadSoundFromDb(type, row)) {
        // The sound before it goes on, at the volume of the row.
        const int volume = RowNumber(type, row, SoundItem::Volume);
        track.fadingVolume = TruncateToInt(CurrentVolume(track));
        FadeCurrentSoundTo(track, ScaleBySetting(type, volume), start.fade);
        Saved(type).params = {volume, track.tempo, RowNumber(type, row, SoundItem::LoopPoint)};
    } else if (FindRowHandle(type, row) == 0) {
        FadeToSilence(type, start.fade);
        track.rowVolume = type == SoundType::Bgm ? 0 : Saved(type).params.volume;
    } else {
        StartLoadedRow(type, row, start);
    }
}

void StartMusic(int row, const TrackStart& start) {
    gameSystem.currentBgmId = row;
    if (row < 0) return;
    const auto midi = soundManager.bgmRowIsMidi.find(row);
    if (midi != soundManager.bgmRowIsMidi.end()) {
        if (midi->second == MidiRow::Prepared || !midiPlayer) StartMidi(row, start);
        return;
    }
    soundManager.currentBgmIsMidi = false;
    ForgetFileName(soundManager.bgm.fadingHandle);
    StartRow(SoundType::Bgm, row, start);
}

void FadeMidiOut(const SoundTrack& track) {
    const double fallen = (track.fadeLength - track.fadeCounter) * double{-MidiPlayer::silent} / track.fadeLength;
    SetMidiVolume(MidiStepsOf(track.fadingVolume) - fallen);
    if (track.fadeCounter == 0) midiPlayer->GGS4Stop(0);
}

// The player is never quite silent, so a song without volume is paused.
void FadeMidiIn(const SoundTrack& track) {
    if (track.fadeCounter == 0 && (track.volume == 0 || gameSystem.bgmVolumePercent == 0)) {
        if (!soundManager.midiPaused) midiPlayer->GGS4Pause();
        soundManager.midiPaused = true;
        return;
    }
    if (soundManager.midiPaused && track.volume != 0) {
        soundManager.midiPaused = false;
        midiPlayer->GGS4Restart();
    }
    SetMidiVolume(MidiStepsOf(CurrentVolume(track)));
}

// One player plays both songs, so a new one takes it from the one that would fade.
void FadeMidi(const SoundTrack& track) {
    if (soundManager.currentBgmIsMidi) {
        FadeMidiIn(track);
    } else if (soundManager.fadingBgmIsMidi) {
        FadeMidiOut(track);
    }
    if (track.fadeCounter == 0) soundManager.fadingBgmIsMidi = false;
}

}  // namespace

void PlayTrack(SoundType type, int row, const TrackStart& start) {
    const bool isMusic = type == SoundType::Bgm;
    if (row == Saved(type).id) {
        if (isMusic && row >= 0 && start.startMs != 0) RestartMusicAt(start.startMs);
        return;
    }
    if (soundManager.Track(type).beginsIn > 0 && start.fade > 0) BeginSoundOfMap(type);  // to be heard fading
    MakeCurrentSoundFade(type, row);
    if (row == noSoundRow) return StopTrack(type, start.fade);
    isMusic ? StartMusic(row, start) : StartRow(type, row, start);
}

void AdjustTrack(SoundType type, int fade, int volume, int tempo, int startMs) {
    SoundTrack& track = soundManager.Track(type);
    Saved(type).params.volume = track.rowVolume = volume == 0 ? 100 : volume;
    const int goal = ScaleBySetting(type, track.rowVolume);
    if (!Repeats(track.fileFade, fade) || goal != track.volume) {
        track.fadingVolume = TruncateToInt(FadingVolume(track));
        FadeCurrentSoundTo(track, goal, fade);
    }
    SetTrackTempo(type, tempo);
    if (type == SoundType::Bgm && startMs != 0) RestartMusicAt(startMs);
}

void RefreshTrackVolume(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
    track.fadeCounter = 0;
    track.fadeLength = 1;
    AimAtRowVolume(type);
}

void SetTrackVolume(SoundType type, int volume) {
    SoundTrack& track = soundManager.Track(type);
    track.rowVolume = volume;
    track.volumeChanges.Note();
    Saved(type).params.setByEvent = true;
    RefreshUnlessRepeated(type, track.ownVolume, volume);
}

void SoftenVolumeOfMap(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
    if (!track.volumeChanges.GoesOn()) return;
    constexpr int fade = 1;  // no longer than the script needs, as it may have ended with the old map
    track.startVolume = ScaleBySetting(type, track.ownVolume.value);
    track.fadingVolume = 0;
    StartFade(track, fade);
    SetSoundVolume(track.currentHandle, track.startVolume);
}

void FollowPlayersVolume(SoundType type) {
    if (type == SoundType::Se) return RefreshEffectVolumes();
    RefreshUnlessRepeated(type, soundManager.Track(type).playersVolume, ScaleBySetting(type, 100));
}

void SetTrackTempo(SoundType type, int tempo) {
    const SoundTrack& track = soundManager.Track(type);
    NoteTempo(type, tempo);
    if (PlaysMidi(type)) midiPlayer->GGS4SetMasterTempo(static_cast<float>(track.tempo * 0.01));
    SetSoundTempo(track.currentHandle, FindLoadedSound(track.currentHandle).baseFrequency, tempo);
}

void UpdateTrack(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
    for (LastRequest* last : {&track.fileFade, &track.ownVolume, &track.playersVolume}) last->times.Advance();
    track.volumeChanges.Advance();
    if (track.beginsIn > 0) {
        if (StillWaitsForScripts(track)) return;  // the sound before it goes on
        BeginSoundOfMap(type);
    }
    if (track.fadeCounter == noFade) return;
    if (type == SoundType::Bgm) FadeMidi(track);
    if (track.fadingHandle == track.currentHandle) track.fadingHandle = 0;
    SetSoundVolume(track.fadingHandle, TruncateToInt(FadingVolume(track)));
    SetSoundVolume(track.currentHandle, TruncateToInt(CurrentVolume(track)));
    if (track.fadeCounter > 0) {
        track.fadeCounter = std::max(track.fadeCounter - FrameUnit(), 0);
        return;
    }
    UnloadSoundHandle(track.fadingHandle);
    track.fadingHandle = 0;
    track.fadeCounter = noFade;
}

void StopSoundTracks() {
    if (soundManager.currentBgmIsMidi || soundManager.fadingBgmIsMidi) midiPlayer->GGS4Stop(0);
    soundManager.currentBgmIsMidi = soundManager.fadingBgmIsMidi = soundManager.midiPaused = false;
    for (SoundTrack* track : {&soundManager.bgm, &soundManager.bgs}) {
        const SoundTrack stopped = *track;
        *track = {};
        UnloadSoundHandle(stopped.fadingHandle);
        UnloadSoundHandle(stopped.currentHandle);
    }
}

int GetTrackPosition(SoundType type) {
    const SoundTrack& track = soundManager.Track(type);
    if (track.beginsIn > 0) return 0;
    if (PlaysMidi(type)) return GetMidiPosition();
    // A game that judges key presses by the music goes by what its player hears.
    return ClampToInt(qz::GetSoundHandleHeardTime(track.currentHandle));
}

int GetTrackLength(SoundType type) {
    if (PlaysMidi(type)) return GetMidiLength(soundManager.midiListKey);
    return ClampToInt(qz::GetSoundHandleTotalTime(soundManager.Track(type).currentHandle));
}
