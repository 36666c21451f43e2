/*
 * Runs a callback on a time-critical thread that waits on an auto-reset event with a timeout.
 * Stopping clears the flag, sets the event and joins, so the handle is closed only after the wait
 * on it has ended.
 */
#include "QzPlayThread.h"

#include "QzWinAPI.h"

namespace qz {

PlayThread::~PlayThread() {
    Stop();
    if (event_) WinApi().CloseHandle(event_);
}

win::HANDLE PlayThread::CreateEvent() { return event_ = WinApi().CreateEventA(nullptr, false, false, nullptr); }

bool PlayThread::Start(int milliseconds, std::function<void(bool)> step) {
    restTime_ = milliseconds;
    step_ = std::move(step);
    running_ = true;
    if (StartLibThread(thread_, Run, this) < 0) return false;
    SetLibThreadPriority(thread_, LibThreadPriority::TimeCritical);
    ResumeLibThread(thread_);
    return true;
}

void PlayThread::Stop() {
    if (!IsLibThreadValid(thread_)) return;
    running_ = false;
    // With the flag already cleared, the wait that this ends returns without running one more
    // step.
    WinApi().SetEvent(event_);
    WinApi().WaitForSingleObject(thread_.handle, win::INFINITE);
    CloseLibThread(thread_);
}

int PlayThread::Run(LibThread&, void* self) {
    auto& thread = *static_cast<PlayThread*>(self);
    for (;;) {
        const bool signalled = WinApi().WaitForSingleObject(thread.event_, thread.restTime_) == win::WAIT_OBJECT_0;
        if (!thread.running_) return 0;
        thread.step_(signalled);
    }
}

}  // namespace qz
