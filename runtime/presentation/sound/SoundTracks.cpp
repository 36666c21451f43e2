// The music and the ambience: starting, stopping and cross-fading, with sound handles or through the MIDI player.
#include "MidiPlayer.h"
#include "Numbers.h"
#include "QzSound.h"
#include "QzSystem.h"
#include "ScreenMetrics.h"
#include "SoundRows.h"

namespace {

constexpr int noFade = -1;

bool PlaysMidi(SoundType type) { return type == SoundType::Bgm && soundManager.currentBgmIsMidi; }

// The counter is one more than the frames, so that a fade of no frames still has a step.
void StartFade(SoundTrack& track, int frames) {
    track.fadeCounter = track.fadeLength = ClampToInt(int64_t{std::max(frames, 0)} + 1);
}

// The sound so far fades out from its volume, and the current one comes in from silence.
void StartCrossFade(SoundTrack& track, int handle, int volume, int frames) {
    track.currentHandle = handle;
    track.fadingVolume = track.volume;
    track.volume = volume;
    track.startVolume = 0;
    StartFade(track, frames);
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

void RestartMusicAt(int startMs) {
    if (!soundManager.currentBgmIsMidi) return PlayHandleFrom(soundManager.bgm.currentHandle, startMs);
    midiPlayer->GGS4Stop(0);
    midiPlayer->GGS4Play(MidiPlayer::loop, soundManager.midiListKey, std::max(startMs, 0), 0, 0);
}

void StartMidi(int row, int fade, int startMs) {
    constexpr int maxKeyShift = 24;
    constexpr SoundType type = SoundType::Bgm;
    SoundTrack& track = soundManager.bgm;
    soundManager.currentBgmIsMidi = true;
    soundManager.midiListKey = MidiKeyOf(row);
    track.rowVolume = RowPercent(type, row, SoundItem::Volume);
    StartCrossFade(track, 0, ScaleBySetting(type, track.rowVolume), fade);
    midiPlayer->GGS4SetMasterVolume(MidiPlayer::silent);
    SetTrackTempo(type, RowNumber(type, row, SoundItem::Tempo));
    const int keyShift = std::clamp(RowNumber(type, row, SoundItem::LoopPoint), -maxKeyShift, maxKeyShift);
    midiPlayer->GGS4Play(MidiPlayer::loop, soundManager.midiListKey, std::max(startMs, 0), 0, keyShift);
    soundManager.midiPaused = track.volume == 0;
    if (soundManager.midiPaused) midiPlayer->GGS4Pause();
    Saved(type).fileName = RowFileName(type, row);
    Saved(type).params = {track.rowVolume, track.tempo, 0};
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

void StartLoadedRow(SoundType type, int row, int fade, int startMs) {
    const bool isMusic = type == SoundType::Bgm;
    const int handle = FindRowHandle(type, row);
    SoundTrack& track = soundManager.Track(type);
    track.rowVolume = RowPercent(type, row, SoundItem::Volume);
    const int volume = ScaleBySetting(type, track.rowVolume);
    StartCrossFade(track, handle, isMusic ? volume : std::max(volume, 1), fade);
    const int loopMs = RowNumber(type, row, SoundItem::LoopPoint);
    SetLoop(type, handle, loopMs);
    SetTrackTempo(type, RowNumber(type, row, SoundItem::Tempo));

    const bool goesOn = isMusic && handle == track.fadingHandle;
    if (!goesOn) SetSoundVolume(handle, 0);
    if (startMs > 0) {
        PlayHandleFrom(handle, startMs);
    } else if (!goesOn) {
        qz::PlaySoundHandle(handle, qz::SoundPlayType::Loop);
    }
    Saved(type).id = row;
    Saved(type).fileName = RowFileName(type, row);
    Saved(type).params = {isMusic ? track.rowVolume : RowNumber(type, row, SoundItem::Volume), track.tempo, loopMs};
}

void StartRow(SoundType type, int row, int fade, int startMs) {
    SoundTrack& track = soundManager.Track(type);
    if (!LoadSoundFromDb(type, row)) {
        // The sound before it goes on, at the volume of the row.
        StartFade(track, fade);
        track.volume = RowNumber(type, row, SoundItem::Volume);
        Saved(type).params = {track.volume, track.tempo, RowNumber(type, row, SoundItem::LoopPoint)};
    } else if (FindRowHandle(type, row) == 0) {
        FadeToSilence(type, fade);
        track.rowVolume = type == SoundType::Bgm ? 0 : Saved(type).params.volume;
    } else {
        StartLoadedRow(type, row, fade, startMs);
    }
}

void StartMusic(int row, int fade, int startMs) {
    gameSystem.currentBgmId = row;
    if (row < 0) return;
    const auto midi = soundManager.bgmRowIsMidi.find(row);
    if (midi != soundManager.bgmRowIsMidi.end()) {
        if (midi->second == MidiRow::Prepared && midiPlayer) StartMidi(row, fade, startMs);
        return;
    }
    soundManager.currentBgmIsMidi = false;
    ForgetFileName(soundManager.bgm.fadingHandle);
    StartRow(SoundType::Bgm, row, fade, startMs);
}

// In percent, at this step of the fade.
double CurrentVolume(const SoundTrack& track) {
    const double share = static_cast<double>(track.fadeLength - track.fadeCounter) / track.fadeLength;
    return share * track.volume +
           static_cast<double>(int64_t{track.startVolume} * track.fadeCounter / track.fadeLength);
}
double FadingVolume(const SoundTrack& track) {
    return static_cast<double>(track.fadeCounter) / track.fadeLength * track.fadingVolume;
}

// The player's volume counts from 0, unchanged, down to silence. 110 percent leave a song unchanged.
constexpr double unchangedMidiPercent = 110;
constexpr double midiStepsPerPercent = 1.27;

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

void FadeMidiOut(const SoundTrack& track) {
    const double fallen = (track.fadeLength - track.fadeCounter) * double{-MidiPlayer::silent} / track.fadeLength;
    SetMidiVolume((track.fadingVolume - unchangedMidiPercent) * midiStepsPerPercent - fallen);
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
    SetMidiVolume((CurrentVolume(track) - unchangedMidiPercent) * midiStepsPerPercent);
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

void PlayTrack(SoundType type, int row, int fade, int startMs) {
    const bool isMusic = type == SoundType::Bgm;
    if (row == Saved(type).id) {
        if (!isMusic || row < 0) return;
        if (startMs != 0) RestartMusicAt(startMs);
        soundManager.bgm.rowVolume = RowPercent(type, row, SoundItem::Volume);
        return;
    }
    MakeCurrentSoundFade(type, row);
    if (row == noSoundRow) return StopTrack(type, fade);
    isMusic ? StartMusic(row, fade, startMs) : StartRow(type, row, fade, startMs);
}

void AdjustTrack(SoundType type, int fade, int volume, int tempo, int startMs) {
    SoundTrack& track = soundManager.Track(type);
    track.startVolume = track.fadingVolume = track.volume;
    track.volume = ScaleBySetting(type, volume);
    Saved(type).params.volume = track.rowVolume = volume;
    StartFade(track, fade);
    SetTrackTempo(type, tempo);
    if (type == SoundType::Bgm && startMs != 0) RestartMusicAt(startMs);
}

void RefreshTrackVolume(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
    track.fadeCounter = 0;
    track.fadeLength = 1;
    track.volume = ScaleBySetting(type, track.rowVolume);
    Saved(type).params.volume = track.rowVolume;
}

void SetTrackTempo(SoundType type, int tempo) {
    SoundTrack& track = soundManager.Track(type);
    Saved(type).params.tempo = track.tempo = tempo > 0 ? tempo : 100;
    if (PlaysMidi(type)) midiPlayer->GGS4SetMasterTempo(static_cast<float>(track.tempo * 0.01));
    SetSoundTempo(track.currentHandle, FindLoadedSound(track.currentHandle).baseFrequency, tempo);
}

void UpdateTrack(SoundType type) {
    SoundTrack& track = soundManager.Track(type);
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
    if (PlaysMidi(type)) return GetMidiPosition();
    return ClampToInt(qz::GetSoundHandleCurrentTime(soundManager.Track(type).currentHandle));
}

int GetTrackLength(SoundType type) {
    if (PlaysMidi(type)) return GetMidiLength(soundManager.midiListKey);
    return ClampToInt(qz::GetSoundHandleTotalTime(soundManager.Track(type).currentHandle));
}
