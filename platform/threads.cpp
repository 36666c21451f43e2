#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

#include "failures.h"
#include "kernel.h"
#include "modules.h"

namespace win {

namespace {

// Set or not; waiting ends when it is set.
class Signal {
public:
    Signal(bool staysSet, bool set) : staysSet_(staysSet), set_(set) {}

    void Set() {
        const std::lock_guard guard(lock_);
        set_ = true;
        changed_.notify_all();
    }
    void Reset() {
        const std::lock_guard guard(lock_);
        set_ = false;
    }
    bool Wait(DWORD milliseconds) {
        std::unique_lock guard(lock_);
        const auto isSet = [this] { return set_; };
        if (milliseconds == INFINITE) {
            changed_.wait(guard, isSet);
        } else if (!changed_.wait_for(guard, std::chrono::milliseconds(milliseconds), isSet)) {
            return false;
        }
        set_ = staysSet_;
        return true;
    }

private:
    std::mutex lock_;
    std::condition_variable changed_;
    const bool staysSet_;
    bool set_;
};

struct Event : KernelObject {
    Event(bool manualReset, bool set) : signal(manualReset, set) {}
    bool Wait(DWORD milliseconds) override { return signal.Wait(milliseconds); }
    Signal signal;
};

// What a thread and the handles to it share; either may end first.
class ThreadState {
public:
    explicit ThreadState(DWORD suspendCount) : suspendCount_(suspendCount) {}

    DWORD Suspend() {
        std::unique_lock guard(lock_);
        const DWORD before = suspendCount_++;
        WaitUntilResumed(guard);
        return before;
    }
    DWORD Resume() {
        const std::lock_guard guard(lock_);
        const DWORD before = suspendCount_;
        if (before == 1) resumed_.notify_all();
        if (before > 0) --suspendCount_;
        return before;
    }
    void Begin() {
        std::unique_lock guard(lock_);
        WaitUntilResumed(guard);
    }

    DWORD id = 0;
    Signal started{true, false}, ended{true, false};

private:
    void WaitUntilResumed(std::unique_lock<std::mutex>& guard) {
        resumed_.wait(guard, [this] { return suspendCount_ == 0; });
    }

    std::mutex lock_;
    std::condition_variable resumed_;
    DWORD suspendCount_;
};

struct Thread : KernelObject {
    explicit Thread(std::shared_ptr<ThreadState> state) : state(std::move(state)) {}
    bool Wait(DWORD milliseconds) override { return state->ended.Wait(milliseconds); }
    const std::shared_ptr<ThreadState> state;
};

thread_local std::shared_ptr<ThreadState> currentThread;

const HANDLE currentThreadHandle = reinterpret_cast<HANDLE>(-2);

HANDLE ToHandle(KernelObject* object) { return object; }

template <class Object>
Object& FromHandle(HANDLE handle) {
    return static_cast<Object&>(*static_cast<KernelObject*>(handle));
}

}  // namespace

BOOL CloseHandle(HANDLE object) {
    delete static_cast<KernelObject*>(object);
    return object != nullptr;
}

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds) {
    return FromHandle<KernelObject>(object).Wait(milliseconds) ? WAIT_OBJECT_0 : WAIT_TIMEOUT;
}

HANDLE CreateThread(void*, size_t, DWORD (*start)(void*), void* parameter, DWORD flags, DWORD* id) {
    if (MustFail("CreateThread")) return nullptr;
    const auto state = std::make_shared<ThreadState>(flags & CREATE_SUSPENDED ? 1 : 0);
    try {
        std::thread([=] {
            currentThread = state;
            state->id = GetCurrentThreadId();
            state->started.Set();
            state->Begin();
            start(parameter);
            state->ended.Set();
        }).detach();
    } catch (const std::system_error&) {
        return nullptr;
    }
    if (id) {
        state->started.Wait(INFINITE);
        *id = state->id;
    }
    return ToHandle(new Thread(state));
}

HANDLE GetCurrentThread() { return currentThreadHandle; }

DWORD GetCurrentThreadId() {
    thread_local const auto id = static_cast<DWORD>(gettid());
    return id;
}

DWORD SuspendThread(HANDLE) {
    if (!currentThread) currentThread = std::make_shared<ThreadState>(0);
    return currentThread->Suspend();
}

DWORD ResumeThread(HANDLE thread) { return FromHandle<Thread>(thread).state->Resume(); }

// Without a special right a thread can only be made less urgent.
BOOL SetThreadPriority(HANDLE thread, int priority) {
    constexpr int nicenessPerLevel = -5;
    ThreadState& state = *FromHandle<Thread>(thread).state;
    state.started.Wait(INFINITE);
    return setpriority(PRIO_PROCESS, state.id, priority * nicenessPerLevel) == 0;
}

HANDLE CreateEventA(void*, BOOL manualReset, BOOL initiallySet, const char*) {
    if (MustFail("CreateEventA")) return nullptr;
    return ToHandle(new Event(manualReset, initiallySet));
}

BOOL SetEvent(HANDLE event) {
    FromHandle<Event>(event).signal.Set();
    return true;
}

BOOL ResetEvent(HANDLE event) {
    FromHandle<Event>(event).signal.Reset();
    return true;
}

static const Export exports[] = {
    {"CloseHandle", CloseHandle},
    {"CreateEventA", CreateEventA},
    {"CreateThread", CreateThread},
    {"GetCurrentThread", GetCurrentThread},
    {"GetCurrentThreadId", GetCurrentThreadId},
    {"ResetEvent", ResetEvent},
    {"ResumeThread", ResumeThread},
    {"SetEvent", SetEvent},
    {"SetThreadPriority", SetThreadPriority},
    {"SuspendThread", SuspendThread},
    {"WaitForSingleObject", WaitForSingleObject},
};
extern const ExportTable threadExports{"kernel32.dll", exports};

}  // namespace win
