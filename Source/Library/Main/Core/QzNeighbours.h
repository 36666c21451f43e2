#pragma once

#include <cstdint>
#include <vector>

#include "QzTypes.h"

// The parts of the library that are still to come, as its start and end, its message pump and its window call them.
// They do nothing yet. Whoever builds one moves its declarations into a header of its own.
namespace qz {

// Keyboard, mouse, touch and pads.
int StartInputSystem();
int StopInputSystem();
int SetupJoypads();
int ReacquireInputDevices();
int RefreshJoypadVibration();
int TickJoypadVibration();
int RefreshKeyStatesOnce(bool pump);
struct TouchPoint {
    int id = 0, x = 0, y = 0;
};
int StoreTouchFrame(int64_t microseconds, const std::vector<TouchPoint>& points);

// Text fields.
int StartKeyInputModule();
int EndKeyInputModule();
int ProcessKeyInputPass();
int PushInputCharacter(char16_t unit);  // -1 when there is no more room
bool IsImeOpen();
bool IsImeComposing();

// Fonts.
int InitializeFontSystem();
int EndFontSystem();
int RebuildAllFontHandles();  // after the graphics device was lost

// Sound.
int InitializeSoundDecoders();
int TerminateSoundDecoders();
int InitializeSoundSystem();
int ShutdownSoundSystem();
int ReleaseCurrentMusic();
int RunSoundThreadSteps();  // what the sound thread does, where there is no second processor for it
int ProcessAutoDeleteSounds();
int UpdateMusicHandles();
int HandleAudioDeviceChange();
int SuspendResumeSounds(bool suspend);
int SuspendResumeSoftPlayers(bool suspend);
int MidiNotifyProcess();

// Movies.
int InitializeMovieHandles();
int TerminateMovieHandles();
int PauseAllMovies();
int ResumeSuspendedMovies();

}  // namespace qz
