#include "QzSoundThread.h"

#include <utility>

#include "QzPlayThread.h"
#include "QzSoundSystem.h"
#include "QzSystemInfo.h"

namespace qz {

// A plain pointer: when the process ends without the library's end, the thread still runs.
static PlayThread* soundThread = nullptr;

static void SoundThreadMain(bool /*signalled*/) {
    RunSoundThreadSteps();
    soundThread->SetRestTime(GetSoundThreadRest());
}

int StartSoundThread() {
    if (GetProcessorCount() <= 1) return 0;
    soundThread = new PlayThread;
    return soundThread->CreateEvent() && soundThread->Start(GetSoundThreadRest(), SoundThreadMain) ? 0 : -1;
}

void StopSoundThread() {
    if (soundThread) soundThread->Stop();
    delete std::exchange(soundThread, nullptr);
}

}  // namespace qz
