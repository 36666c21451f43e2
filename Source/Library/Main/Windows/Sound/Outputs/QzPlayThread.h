#pragma once

#include <atomic>
#include <functional>

#include "QzThread.h"

namespace qz {

// A thread that feeds a device or refills streams. It rests on an event, so it keeps real time and can be stopped at
// once.
class PlayThread {
public:
    PlayThread() = default;
    ~PlayThread();
    PlayThread(const PlayThread&) = delete;
    PlayThread& operator=(const PlayThread&) = delete;

    win::HANDLE CreateEvent();  // null on failure; it is closed with this object

    // After CreateEvent. `step` runs each time that the event is set or the milliseconds are over, and learns whether
    // it was the event. False when no thread could be made.
    bool Start(int milliseconds, std::function<void(bool signalled)> step);
    void SetRestTime(int milliseconds) { restTime_ = milliseconds; }  // for `step` to call
    void Stop();                                                      // returns when the thread has ended

private:
    static int Run(LibThread& thread, void* self);

    LibThread thread_;
    win::HANDLE event_ = nullptr;
    std::atomic<bool> running_ = false;
    int restTime_ = 0;
    std::function<void(bool)> step_;
};

}  // namespace qz
