#pragma once

#include <optional>
#include <span>

#include "Game_System.h"
#include "SoundManager.h"

// What the files of the sound manager share: the rows of the sound lists, and the sounds that are loaded for them.

enum class SoundItem { FileName, Volume, Tempo, LoopPoint };  // of MIDI music the last one is the key shift

int SoundDbType(SoundType type);      // in the system database
int RegularRowCount(SoundType type);  // the rows before the spare ones
std::string RowFileName(SoundType type, int row);
int RowNumber(SoundType type, int row, SoundItem item);
int RowPercent(SoundType type, int row, SoundItem item);  // 0 stands for 100

inline int MidiKeyOf(int row) { return row + 1; }

bool IsSoundTypeOn(SoundType type);  // by the player's settings

// What a save keeps of a track.
struct SavedTrack {
    int& id;
    std::string& fileName;
    SoundFileParams& params;
};
SavedTrack Saved(SoundType type);

int ScaleBySetting(SoundType type, int volume);  // by the volume that the player has chosen for the type

bool HasOldVolumes();  // games made before version 211 are softer, and their MIDI is louder

// Both take percent, and do nothing for the handle 0.
void SetSoundVolume(int handle, int volume);
void SetSoundTempo(int handle, int baseFrequency, int tempo);  // 0 and less: the sound's own

int FindRowHandle(SoundType type, int row);                   // 0 when nothing is loaded for it
int FindFileHandle(SoundType type, const std::string& name);  // 0 when the file isn't loaded
LoadedSound FindLoadedSound(int handle);                      // all 0 for an unknown handle

// Hands the MIDI files of the music list to the player, unless that has been done since the last reset.
void PrepareSoundTables();

// Loads a file for a spare row, unless it is loaded already. A failure is reported and leaves the row without a sound.
void LoadSoundFile(SoundType type, int row, const std::string& name);

// The loop that the comments at the start of an Ogg file name.
void ScanOggLoopPoints(LoadedSound& sound, std::span<const uint8_t> image);

void ForgetFileName(int handle);     // so that the next play of its file loads that anew
void DeleteSound(int handle);        // even while a track or the queue uses it
void UnloadSoundHandle(int handle);  // deletes it, unless it is a track's current sound or in the queue of the effects

// How a track's new sound begins.
struct TrackStart {
    int fade = 0, startMs = 0;
    std::optional<int> volume;  // in place of the row's
    bool ofMap = false;         // see PlaySoundOfMap
};

// The steps of PlaySoundCommand and UpdateSounds.
void PlayTrack(SoundType type, int row, const TrackStart& start);
void UpdateTrack(SoundType type);
void QueueSoundEffect(int row, int delay, int channel);
void RefreshEffectVolumes();  // after the player's setting was written
void UpdateSoundEffects();
void DropWaitingEffects();  // and stops at once those that a stop waits for

// Takes the current sound of a track to another volume and tempo, over a fade. A volume of 0 stands for 100, as in a
// row.
void AdjustTrack(SoundType type, int fade, int volume, int tempo, int startMs);
