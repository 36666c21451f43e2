/*
 * Answers the calls for input, text fields, fonts, sound and movies with fixed values. The
 * functions keep no state and ignore their arguments, so they can be called in any order and from
 * any thread.
 */
#include "QzNeighbours.h"

namespace qz {

int StartInputSystem() { return 0; }
int StopInputSystem() { return 0; }
int SetupJoypads() { return 0; }
int ReacquireInputDevices() { return 0; }
int RefreshJoypadVibration() { return 0; }
int TickJoypadVibration() { return 0; }
int RefreshKeyStatesOnce(bool) { return 0; }
// The touch points aren't kept, so a caller can't expect to read them back later.
int StoreTouchFrame(int64_t, const std::vector<TouchPoint>&) { return 0; }

int StartKeyInputModule() { return 0; }
int EndKeyInputModule() { return 0; }
int ProcessKeyInputPass() { return 0; }
// Refuses each character as if the buffer were full, since none is stored here.
int PushInputCharacter(char16_t) { return -1; }
bool IsImeOpen() { return false; }
bool IsImeComposing() { return false; }

int InitializeFontSystem() { return 0; }
int EndFontSystem() { return 0; }
int RebuildAllFontHandles() { return 0; }

int InitializeSoundDecoders() { return 0; }
int TerminateSoundDecoders() { return 0; }
int InitializeSoundSystem() { return 0; }
int ShutdownSoundSystem() { return 0; }
int ReleaseCurrentMusic() { return 0; }
int RunSoundThreadSteps() { return 0; }
int ProcessAutoDeleteSounds() { return 0; }
int UpdateMusicHandles() { return 0; }
int HandleAudioDeviceChange() { return 0; }
int SuspendResumeSounds(bool) { return 0; }
int SuspendResumeSoftPlayers(bool) { return 0; }
int MidiNotifyProcess() { return 0; }

int InitializeMovieHandles() { return 0; }
int TerminateMovieHandles() { return 0; }
int PauseAllMovies() { return 0; }
int ResumeSuspendedMovies() { return 0; }

}  // namespace qz
