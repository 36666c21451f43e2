// The library's threads and locks on those of the system.
#include "QzThread.h"

#include <utility>

#include "QzWinAPI.h"

namespace qz {

void LibCriticalSection::Lock(std::source_location caller) {
    // The notes about the caller are written after the lock is taken, so the lock guards them too.
    // They stay after Unlock and name the last holder.
    section_.lock();
    lastFile_ = caller.file_name();
    lastLine_ = static_cast<int>(caller.line());
    lastThread_ = GetCurrentLibThreadId();
}

void LibCriticalSection::Unlock() { section_.unlock(); }

static win::DWORD LibThreadEntry(void* parameter) {
    // The thread works on the caller's own object, not on a copy, so that object must stay alive
    // and in place until the function has ended.
    auto& thread = *static_cast<LibThread*>(parameter);
    thread.function(thread, thread.userData);
    return 0;
}

int StartLibThread(LibThread& thread, int (*function)(LibThread&, void*), void* userData) {
    thread.function = function;
    thread.userData = userData;
    // The thread starts suspended, so the handle is stored before the function can look at it.
    // Nothing runs until ResumeLibThread is called.
    thread.handle = WinApi().CreateThread(nullptr, 0, LibThreadEntry, &thread, win::CREATE_SUSPENDED, nullptr);
    return thread.handle ? 0 : -1;
}

int ResumeLibThread(LibThread& thread) { return WinApi().ResumeThread(thread.handle) != 0; }

void SuspendCurrentLibThread() { WinApi().SuspendThread(WinApi().GetCurrentThread()); }

void SetLibThreadPriority(LibThread& thread, LibThreadPriority priority) {
    // The enum value is the index, so the order here must match LibThreadPriority.
    constexpr int levels[] = {win::THREAD_PRIORITY_LOWEST, win::THREAD_PRIORITY_BELOW_NORMAL,
                              win::THREAD_PRIORITY_NORMAL, win::THREAD_PRIORITY_HIGHEST,
                              win::THREAD_PRIORITY_TIME_CRITICAL};
    WinApi().SetThreadPriority(thread.handle, levels[static_cast<int>(priority)]);
}

// Closing neither stops the thread nor waits for it. The handle becomes null, so IsLibThreadValid
// gives false from then on.
int CloseLibThread(LibThread& thread) { return WinApi().CloseHandle(std::exchange(thread.handle, nullptr)); }

bool IsLibThreadValid(const LibThread& thread) { return thread.handle != nullptr; }

uint32_t GetCurrentLibThreadId() {
    thread_local const uint32_t id = WinApi().GetCurrentThreadId();
    return id;
}

void SleepLibThread(int milliseconds) { WinApi().Sleep(milliseconds); }

}  // namespace qz
