#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "EveryFrame.h"

// Everything that a game plays: music (BGM), ambience (BGS) and sound effects (SE). A sound is a row of its list in the
// system database. One named by a file is parked in one of the ten spare rows at the end of that list. Volumes and
// tempos are in percent, fades and delays in frames. Any number may be passed: what is out of range is limited.
enum class SoundType { Bgm, Bgs, Se };
inline constexpr int soundTypeCount = 3;

inline constexpr int noSoundRow = -1;      // stops the sound
inline constexpr int nothingToPlay = -10;  // from PlaySoundFile
inline constexpr int allSoundChannels = -1;

// The sounds of one type that are loaded.
struct SoundList {
    std::map<int, int> handleById;            // by row
    std::map<std::string, int> handleByFile;  // those that were named by a file
    int spareRowCursor = 0;                   // which of the spare rows is written next
};

// What a script has asked for last. Many ask for the same again and again.
struct LastRequest {
    int value = 0;
    EveryFrame times{2};
};

// The music or the ambience: one sound that plays, and the one before it while that fades out.
struct SoundTrack {
    int currentHandle = 0;  // 0: none
    int fadingHandle = 0;
    int fadeCounter = -1;  // frames left; -1: no fade
    int fadeLength = -1;
    int volume = 100;      // where the fade leads: the row's volume, scaled by the player's setting
    int startVolume = 0;   // where the current sound comes from
    int fadingVolume = 0;  // where the fading sound comes from
    int rowVolume = 0;     // system variables 95 and 97
    int tempo = 100;       // system variables 96 and 98
    int beginsIn = 0;      // updates until the sound that a new map names is started; 0: it has been
    LastRequest fileFade, ownVolume, playersVolume;
    EveryFrame volumeChanges{2};  // by scripts
};

// What is known of a loaded sound. The loop values count samples; 0: the file names none.
struct LoadedSound {
    int baseFrequency = 0;
    int loopPoint = 0;
    int loopStart = 0;
    int64_t decodedSamples = 0;  // 0 for a track, which is decoded as it plays
};

// A sound effect from its request until it has ended.
struct QueuedSoundEffect {
    int handle = 0;
    int delay = 0;    // -1 once it has started
    int channel = 0;  // 0 plays the row's own handle, every other channel a duplicate
    int volume = 0;   // the row's
    bool stopRequest = false;
};

enum class MidiRow { Prepared, Missing };

struct Game_SoundManager {
    std::array<SoundList, soundTypeCount> lists;
    std::map<int, LoadedSound> loaded;  // by handle
    SoundTrack bgm, bgs;
    std::vector<QueuedSoundEffect> seQueue;
    int fileSoundVolume = 0;  // as given with the last sound that was named by a file

    std::map<int, MidiRow> bgmRowIsMidi;  // the rows that name a MIDI file
    bool tablesPrepared = false;
    bool currentBgmIsMidi = false;
    bool fadingBgmIsMidi = false;
    bool midiPaused = false;  // because the volume is 0
    int midiListKey = 0;      // of the song that plays
    int midiKeyShift = 0;     // of that song, in semitones

    SoundList& List(SoundType type) { return lists[static_cast<int>(type)]; }
    SoundTrack& Track(SoundType type) { return type == SoundType::Bgm ? bgm : bgs; }
};

extern Game_SoundManager soundManager;

// For the program.

// Loads the MIDI player from the program's folder (given with its last separator). False when it is missing: the caller
// gives the notice, and MIDI music stays silent.
bool LoadMidiPlayer(const std::string& programFolder);
void UnloadMidiPlayer();  // at the end; empties its list

// At the start and at each return to the title, once the databases are there: silence, and a fresh manager.
void RestartSoundManager();
void ReleaseSoundManager();  // at the end: deletes every sound
void UpdateSounds();         // once in every updated frame

// Stops the music and the ambience at once. A load calls it before `gameSystem` is replaced.
void StopSoundTracks();
// Starts the music and the ambience that a loaded `gameSystem` names, by a row or by a file. Effects that still wait
// are dropped: they belong to the game before.
void RestartSavedSoundTracks();

// For events, maps and windows.

// Starts a row, or stops with `noSoundRow`. For a track `fade` is the length of the cross-fade and `startMs` the place
// to begin at; for an effect `fade` is its delay, and only it has a channel.
void PlaySoundCommand(SoundType type, int id, int fade = 0, int startMs = 0, int channel = allSoundChannels);

// Starts or stops what a new map names. A sound begins only when the script that led there has gone on, and an autorun
// event has begun: another that they play without a fade takes its place, and it is never heard.
void PlaySoundOfMap(SoundType type, int id);

// Puts a file into the next spare row and gives that row for PlaySoundCommand. `text` is the file name; further lines
// replace the volume, the tempo and the loop point. `noSoundRow` when the text names nothing. `nothingToPlay` after the
// text "INITIALIZE", which resets all sound, and when the file plays already and only changed its volume and tempo.
int PlaySoundFile(SoundType type, int fade, int loopMs, int volume, int tempo, int startMs, std::string_view text);

void PlaySystemSound(int id);  // a row of the effects; nothing when it names no file
void StopSoundEffects(int channel);

// Ends a track's fade and gives it, with the next update, its `rowVolume` scaled by the player's setting.
void RefreshTrackVolume(SoundType type);
// Lets the sound of a new map begin at the volume that a script sets in every frame. It does so again a frame later.
void SoftenVolumeOfMap(SoundType type);
// Both refresh the track, except that a script which goes on setting the same volume lets a fade run.
void SetTrackVolume(SoundType type, int volume);  // sets `rowVolume`
void FollowPlayersVolume(SoundType type);         // after the setting was written; effects follow it too
void SetTrackTempo(SoundType type, int tempo);    // 0 and less: 100

// In milliseconds of the track's current sound; -1 when it has none.
int GetTrackPosition(SoundType type);
int GetTrackLength(SoundType type);

// Loads a regular row ahead of its use. False when that fails or the row is MIDI.
bool LoadSoundFromDb(SoundType type, int row);
bool UnloadSound(SoundType type, int row);  // false when the row isn't loaded or is a track's current sound
void ReleaseSounds(bool all);               // all, or those that neither play nor wait to

// Stops and forgets every sound, so that files are read anew.
void ResetSoundManager();
