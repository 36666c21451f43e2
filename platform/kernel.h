#pragma once

#include "types.h"

// The system's own functions: handles, threads, waiting, clocks, memory and what is known of the machine.
namespace win {

// What a HANDLE points to. CloseHandle deletes it.
struct KernelObject {
    virtual ~KernelObject() = default;
};

BOOL CloseHandle(HANDLE object);

DWORD GetCurrentThreadId();
void Sleep(DWORD milliseconds);

HRESULT SetProcessDpiAwareness(int awareness);

}  // namespace win
