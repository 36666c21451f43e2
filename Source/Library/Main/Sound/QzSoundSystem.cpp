/*
 * Starts and ends the sound system and holds the work that the sound thread repeats. Starting
 * registers the handles, opens an output and launches the thread last; shutting down stops the
 * thread first and closes the output last. In between, RunSoundThreadSteps does one pass under the
 * lock of the sounds, apart from the soft sound players, and GetSoundThreadRest tells how long the
 * thread may pause.
 */
#include "QzSoundSystem.h"

#include <algorithm>

#include "QzBeep.h"
#include "QzLog.h"
#include "QzMusic.h"
#include "QzSoftSound.h"
#include "QzSoundCapture.h"
#include "QzSoundLoad.h"
#include "QzSoundOutput.h"
#include "QzSoundStream.h"
#include "QzSoundThread.h"

namespace qz {

namespace {

constexpr int maxSoundHandles = 32768;

bool IsSoundHandleKept(HandleHeader& record) { return static_cast<SoundHandle&>(record).keep; }

int InitializeSoundOutputLate() {
    if (StartSoundThread() < 0) return -1;
    GetSoundOutput().OnStarted();
    return 0;
}

int StartSoundSystem(std::span<const SoundOutputOpener> outputs) {
    if (RegisterHandleType<SoundHandle, DumpSoundHandle>(maxSoundHandles, u"Sound") < 0) return -1;
    if (InitializeSoftSounds() < 0 || InitializeMusicHandles() < 0 || InitializeSoundOutput(outputs) < 0) return -1;
    ResetSoundLoadSettings();
    return CreateBeepBuffers() < 0 ? -1 : InitializeSoundOutputLate();
}

void ProcessSounds() {
    const LibLockGuard guard(SoundLock());
    ProcessStreamSounds();
    ProcessBeepBuffers();
    Process3DSounds();
    PrunePlayList();
}

}  // namespace

int InitializeSoundSystem() { return InitializeSoundSystem(soundOutputs); }

int InitializeSoundSystem(std::span<const SoundOutputOpener> outputs) {
    // Tested apart from the start itself, so that a second call doesn't shut down the system that
    // is running.
    if (IsSoundOutputOpen()) return -1;
    if (StartSoundSystem(outputs) == 0) return 0;
    // Also undoes a start that failed halfway, so each step of the shutdown must cope with parts
    // that were never started.
    ShutdownSoundSystem();
    return -1;
}

int ShutdownSoundSystem() {
    AddLogTextUtf16(u"サウンド関連の終了処理... ");
    StopSoundThread();
    ReleaseBeepBuffers();
    FinishSoundCapture();
    ClearPlayList();
    UnregisterHandleType(HandleType::Sound);
    TerminateSoftSounds();
    TerminateMusicHandles();
    // Last, because no voice may outlive its output.
    TerminateSoundOutput();
    return AddLogTextUtf16(u"完了\n");
}

int DeleteAllSoundHandles() { return ReleaseHandlesOfType(HandleType::Sound, IsSoundHandleKept); }

int RunSoundThreadSteps() {
    if (!IsSoundOutputOpen()) return -1;
    ProcessSounds();
    return ProcessSoftSoundPlayers();
}

int GetSoundThreadRest() {
    // A stream that starts during the longest rest has more than that in its ring.
    constexpr int64_t shortest = 10, longest = 50;
    if (IsAnySoftSoundPlayerPlaying()) return shortest;
    const LibLockGuard guard(SoundLock());
    int64_t rest = AreBeepsInUse() ? shortest : longest;
    ForEachPlayedSound([&](SoundHandle& sound) {
        // A stream due in 25 ms shortens the rest to 25; one due in 3 ms still leaves the shortest
        // rest of 10.
        if (sound.stream) rest = std::min(rest, MillisecondsUntilRefill(sound).value_or(longest));
    });
    return static_cast<int>(std::max(rest, shortest));
}

int HandleAudioDeviceChange() {
    if (!IsSoundOutputOpen()) return -1;
    if (!GetSoundOutput().NeedsReopen()) return 0;
    // Held throughout, so that no sound is started or changed while the device is exchanged.
    const LibLockGuard guard(SoundLock());
    GetSoundOutput().Reopen();
    return 0;
}

int SuspendResumeSounds(bool suspend) {
    if (!IsSoundOutputOpen()) return -1;
    const LibLockGuard guard(SoundLock());
    ForEachPlayedSound([&](SoundHandle& sound) {
        for (SoundBuffer& buffer : GetSoundBuffers(sound)) SuspendResumeSoundBuffer(buffer, suspend);
    });
    // Beeps have no sound handles, so the play list doesn't reach them.
    for (BeepBuffer& beep : GetBeepBuffers()) SuspendResumeSoundBuffer(beep.buffer, suspend);
    return 0;
}

}  // namespace qz
