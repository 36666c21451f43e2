#pragma once

#include <cstdint>
#include <mutex>
#include <source_location>

#include "QzTypes.h"

namespace qz {

// The library's lock. It is recursive, and remembers who locked it last, for debugging a hang. A global one needs no
// initialisation.
class LibCriticalSection {
public:
    constexpr LibCriticalSection() = default;

    void Lock(std::source_location caller = std::source_location::current());
    void Unlock();

    const char* LastFile() const { return lastFile_; }
    int LastLine() const { return lastLine_; }
    uint32_t LastThread() const { return lastThread_; }

private:
    std::recursive_mutex section_;
    const char* lastFile_ = "";
    int lastLine_ = 0;
    uint32_t lastThread_ = 0;
};

// Holds a lock for as long as it lives.
class LibLockGuard {
public:
    explicit LibLockGuard(LibCriticalSection& section, std::source_location caller = std::source_location::current())
        : section_(section) {
        section_.Lock(caller);
    }
    ~LibLockGuard() { section_.Unlock(); }
    LibLockGuard(const LibLockGuard&) = delete;
    LibLockGuard& operator=(const LibLockGuard&) = delete;

private:
    LibCriticalSection& section_;
};

// A thread that begins suspended and runs its function once it is resumed.
struct LibThread {
    int (*function)(LibThread& thread, void* userData) = nullptr;
    void* userData = nullptr;
    win::HANDLE handle = nullptr;  // null when no thread exists
};

// 0, or -1 when no thread could be made.
int StartLibThread(LibThread& thread, int (*function)(LibThread&, void*), void* userData);
// 1 when the thread had been suspended, 0 when it was running.
int ResumeLibThread(LibThread& thread);
void SuspendCurrentLibThread();

enum class LibThreadPriority { Lowest, BelowNormal, Normal, Highest, TimeCritical };
void SetLibThreadPriority(LibThread& thread, LibThreadPriority priority);

// Closes the handle of a thread that has ended.
int CloseLibThread(LibThread& thread);
bool IsLibThreadValid(const LibThread& thread);
uint32_t GetCurrentLibThreadId();
void SleepLibThread(int milliseconds);

}  // namespace qz
