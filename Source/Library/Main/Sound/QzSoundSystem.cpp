#include "QzSoundSystem.h"

namespace qz {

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

}  // namespace qz
