#include "waits.h"

#include "failures.h"
#include "modules.h"
#include "shared_name.h"

namespace win {

namespace {

struct Event : KernelObject {
    explicit Event(bool resetByWait) : signal(resetByWait) {}
    Signal* AsSignal() override { return &signal; }
    Signal signal;
};

struct Mutex : KernelObject {
    explicit Mutex(std::u16string_view name) : name(name) {}
    const SharedName name;
};

Signal* SignalOf(HANDLE object) { return object ? static_cast<KernelObject*>(object)->AsSignal() : nullptr; }

BOOL Change(HANDLE event, bool signalled) {
    Signal* signal = SignalOf(event);
    if (signal) signal->Set(signalled);
    return signal != nullptr;
}

}  // namespace

void Signal::Set(bool signalled) {
    const std::lock_guard guard(lock_);
    signalled_ = signalled;
    if (signalled) changed_.notify_all();
}

bool Signal::Wait(DWORD milliseconds) {
    std::unique_lock guard(lock_);
    const auto isSignalled = [this] { return signalled_; };
    if (milliseconds == INFINITE) {
        changed_.wait(guard, isSignalled);
    } else if (milliseconds > 0) {
        changed_.wait_for(guard, std::chrono::milliseconds(milliseconds), isSignalled);
    }
    const bool came = signalled_;
    if (resetByWait_) signalled_ = false;
    return came;
}

HANDLE CreateEventA(void*, BOOL manualReset, BOOL signalled, const char*) {
    if (MustFail("CreateEventA")) return nullptr;
    KernelObject* event = new Event(!manualReset);
    Change(event, signalled);
    return event;
}

BOOL SetEvent(HANDLE event) { return Change(event, true); }
BOOL ResetEvent(HANDLE event) { return Change(event, false); }

HANDLE CreateMutexW(void*, BOOL, const char16_t* name) {
    auto* mutex = new Mutex(name);
    SetLastError(mutex->name.WasTaken() ? ERROR_ALREADY_EXISTS : NO_ERROR);
    return static_cast<KernelObject*>(mutex);
}

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds) {
    Signal* signal = SignalOf(object);
    if (!signal) return WAIT_FAILED;
    return signal->Wait(milliseconds) ? WAIT_OBJECT_0 : WAIT_TIMEOUT;
}

static const Export exports[] = {
    {"CreateEventA", CreateEventA},
    {"ResetEvent", ResetEvent},
    {"SetEvent", SetEvent},
    {"WaitForSingleObject", WaitForSingleObject},
};
extern const ExportTable waitExports{"kernel32.dll", exports};

}  // namespace win
