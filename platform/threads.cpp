#include <unistd.h>

#include <chrono>
#include <thread>

#include "kernel.h"
#include "modules.h"

namespace win {

BOOL CloseHandle(HANDLE object) {
    delete static_cast<KernelObject*>(object);
    return object != nullptr;
}

DWORD GetCurrentThreadId() {
    thread_local const auto id = static_cast<DWORD>(gettid());
    return id;
}

void Sleep(DWORD milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

static const Export exports[] = {
    {"CloseHandle", CloseHandle},
    {"GetCurrentThreadId", GetCurrentThreadId},
    {"Sleep", Sleep},
};
extern const ExportTable threadExports{"kernel32.dll", exports};

}  // namespace win
