// Threads that can begin suspended, and closing the handles of the kernel.
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

#include "failures.h"
#include "kernel.h"
#include "modules.h"
#include "waits.h"

namespace win {

namespace {

// What a thread and the handles to it share; either may end first.
class ThreadState {
public:
    explicit ThreadState(DWORD suspendCount) : suspendCount_(suspendCount) {}

    // Blocks the calling thread, so a thread can suspend only itself this way. The wait lets go of
    // the lock, without which Resume could never get in.
    DWORD Suspend() {
        std::unique_lock guard(lock_);
        const DWORD before = suspendCount_++;
        WaitUntilResumed(guard);
        return before;
    }
    DWORD Resume() {
        const std::lock_guard guard(lock_);
        const DWORD before = suspendCount_;
        // Notifying before the count drops is fine, as the waiter can't look at it until the lock
        // is released. From a count of 2 nobody is woken, since one suspension remains.
        if (before == 1) resumed_.notify_all();
        if (before > 0) --suspendCount_;
        return before;
    }
    void Begin() {
        std::unique_lock guard(lock_);
        WaitUntilResumed(guard);
    }

    std::atomic<DWORD> id = 0;  // 0 until the system runs the thread
    Signal ended;

private:
    void WaitUntilResumed(std::unique_lock<std::mutex>& guard) {
        // The condition is checked again after each wakeup, as one may come without a
        // notification.
        resumed_.wait(guard, [this] { return suspendCount_ == 0; });
    }

    std::mutex lock_;
    std::condition_variable resumed_;
    DWORD suspendCount_;
};

// The handle holds a share of the state, so it can be waited on after the thread has ended.
struct Thread : KernelObject {
    explicit Thread(std::shared_ptr<ThreadState> state) : state(std::move(state)) {}
    Signal* AsSignal() override { return &state->ended; }
    const std::shared_ptr<ThreadState> state;
};

// Set by CreateThread's threads as they begin, and by SuspendThread for a thread made otherwise.
thread_local std::shared_ptr<ThreadState> currentThread;

// A marker and not the address of an object, so StateOf and CloseHandle must not be given it.
const HANDLE currentThreadHandle = reinterpret_cast<HANDLE>(-2);

// Goes back through KernelObject*, the type that CreateThread turned into a handle; a direct cast
// from void* to Thread* could give a wrong address.
ThreadState& StateOf(HANDLE thread) { return *static_cast<Thread*>(static_cast<KernelObject*>(thread))->state; }

// By itself, nearly every thread would get a heap of its own, and keep up to 64 MB there of what it has freed.
void ShareHeaps() {
    constexpr int heaps = 4;
    // As the initializer of a static, this runs once, even when threads are created at the same
    // time.
    [[maybe_unused]] static const int isSet = mallopt(M_ARENA_MAX, heaps);
}

}  // namespace

BOOL CloseHandle(HANDLE object) {
    // Closing a thread's handle doesn't stop the thread, which keeps its own share of the state.
    delete static_cast<KernelObject*>(object);
    return object != nullptr;
}

HANDLE CreateThread(void*, size_t, DWORD (*start)(void*), void* parameter, DWORD flags, DWORD*) {
    if (MustFail("CreateThread")) return nullptr;
    ShareHeaps();
    const auto state = std::make_shared<ThreadState>(flags & CREATE_SUSPENDED ? 1 : 0);
    try {
        std::thread([=] {
            // The state is set before `start` runs, so that SuspendThread inside it uses the one
            // that the handle's ResumeThread reaches.
            currentThread = state;
            // Published before Begin, so that the priority of a thread still suspended can be set
            // without waiting for its resumption.
            state->id = GetCurrentThreadId();
            state->id.notify_all();
            state->Begin();
            start(parameter);
            state->ended.Set(true);
        }).detach();
    } catch (const std::system_error&) {
        return nullptr;
    }
    KernelObject* thread = new Thread(state);
    return thread;
}

HANDLE GetCurrentThread() { return currentThreadHandle; }

DWORD GetCurrentThreadId() {
    thread_local const auto id = static_cast<DWORD>(gettid());
    return id;
}

// Ignores the handle and suspends the caller. The result is the count before, given once another
// thread has resumed this one.
DWORD SuspendThread(HANDLE) {
    if (!currentThread) currentThread = std::make_shared<ThreadState>(0);
    return currentThread->Suspend();
}

DWORD ResumeThread(HANDLE thread) { return StateOf(thread).Resume(); }

// Without a special right a thread can only be made less urgent.
BOOL SetThreadPriority(HANDLE thread, int priority) {
    // Niceness runs the other way from priority: level -2 becomes 10, which is less urgent, and
    // level 1 becomes -5.
    constexpr int nicenessPerLevel = -5;
    const std::atomic<DWORD>& id = StateOf(thread).id;
    // Waits until the new thread has stored its id; for setpriority, 0 would mean the caller. On
    // Linux a thread's id here changes that thread alone.
    id.wait(0);
    return setpriority(PRIO_PROCESS, id, priority * nicenessPerLevel) == 0;
}

static const Export exports[] = {
    {"CloseHandle", CloseHandle},           {"CreateThread", CreateThread},
    {"GetCurrentThread", GetCurrentThread}, {"GetCurrentThreadId", GetCurrentThreadId},
    {"ResumeThread", ResumeThread},         {"SetThreadPriority", SetThreadPriority},
    {"SuspendThread", SuspendThread},
};
extern const ExportTable threadExports{"kernel32.dll", exports};

}  // namespace win
