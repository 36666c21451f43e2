#include "QzSoundThread.h"

#include <chrono>
#include <condition_variable>

#include "QzSoundSystem.h"
#include "QzSystemInfo.h"
#include "QzThread.h"

namespace qz {

namespace {

constexpr std::chrono::milliseconds tick(10);

enum class SoundThreadState { Running, StopRequested, Stopped };

LibThread thread;
std::mutex stateLock;
SoundThreadState state = SoundThreadState::Stopped;
// Never destroyed: when the process ends without the library's end, the thread still waits for it.
auto& stateChanged = *new std::condition_variable;

int SoundThreadMain(LibThread&, void*) {
    std::unique_lock lock(stateLock);
    while (!stateChanged.wait_for(lock, tick, [] { return state == SoundThreadState::StopRequested; })) {
        lock.unlock();
        RunSoundThreadSteps();
        lock.lock();
    }
    state = SoundThreadState::Stopped;
    stateChanged.notify_all();
    return 0;
}

}  // namespace

int StartSoundThread() {
    if (GetProcessorCount() <= 1) return 0;
    if (StartLibThread(thread, SoundThreadMain, nullptr) < 0) return -1;
    state = SoundThreadState::Running;
    SetLibThreadPriority(thread, LibThreadPriority::TimeCritical);
    ResumeLibThread(thread);
    return 0;
}

void StopSoundThread() {
    if (!IsLibThreadValid(thread)) return;
    std::unique_lock lock(stateLock);
    state = SoundThreadState::StopRequested;
    stateChanged.notify_all();
    stateChanged.wait(lock, [] { return state == SoundThreadState::Stopped; });
    CloseLibThread(thread);
}

}  // namespace qz
