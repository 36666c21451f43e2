#pragma once

// Sound, as the start and the end of the library, its message pump and its window call it.
namespace qz {

int InitializeSoundDecoders();
int TerminateSoundDecoders();
int InitializeSoundSystem();
int ShutdownSoundSystem();
int ReleaseCurrentMusic();
int RunSoundThreadSteps();  // one pass of the sound thread's work; with one processor the pump calls it
int ProcessAutoDeleteSounds();
int UpdateMusicHandles();
int HandleAudioDeviceChange();
int SuspendResumeSounds(bool suspend);
int SuspendResumeSoftPlayers(bool suspend);
int MidiNotifyProcess();

}  // namespace qz
