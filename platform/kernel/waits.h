#pragma once

#include <condition_variable>
#include <mutex>

#include "kernel.h"

namespace win {

// What can be waited for: an event, or the end of a thread.
class Signal {
public:
    explicit Signal(bool resetByWait = false) : resetByWait_(resetByWait) {}

    void Set(bool signalled);
    bool Wait(DWORD milliseconds);  // false when the time ran out

private:
    std::mutex lock_;
    std::condition_variable changed_;
    const bool resetByWait_;
    bool signalled_ = false;
};

}  // namespace win
