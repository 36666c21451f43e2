#pragma once

#include <ctime>

#include "types.h"

// The system's own functions: handles, threads, clocks, memory and what is known of the machine.
namespace win {

// What a HANDLE points to. CloseHandle deletes it.
struct KernelObject {
    virtual ~KernelObject() = default;
    virtual class Signal* AsSignal() { return nullptr; }  // null when it can't be waited for
};
BOOL CloseHandle(HANDLE object);

// Why the calling thread's last call has failed. Only the functions that say so set it.
inline constexpr DWORD NO_ERROR = 0;
inline constexpr DWORD ERROR_ACCESS_DENIED = 5;  // stands for every reason that has no code here
inline constexpr DWORD ERROR_DISK_FULL = 112;
inline constexpr DWORD ERROR_ALREADY_EXISTS = 183;
inline constexpr DWORD ERROR_STOPPED_ON_SYMLINK = 681;
DWORD GetLastError();
void SetLastError(DWORD error);

// Holds a name among all programs of the user, until the handle is closed. It can't be waited for. The last error is
// ERROR_ALREADY_EXISTS when somebody else has the name.
HANDLE CreateMutexW(void* security, BOOL initialOwner, const char16_t* name);

// Events. One without `manualReset` is reset by the wait that it ends. Names are not supported.
inline constexpr DWORD INFINITE = 0xFFFFFFFF;
inline constexpr DWORD WAIT_OBJECT_0 = 0;
inline constexpr DWORD WAIT_TIMEOUT = 258;
inline constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

HANDLE CreateEventA(void* security, BOOL manualReset, BOOL signalled, const char* name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);  // for an event, or for the end of a thread; in real time

// Threads. A thread can suspend itself only, or begin suspended.
inline constexpr DWORD CREATE_SUSPENDED = 4;
inline constexpr int THREAD_PRIORITY_LOWEST = -2;
inline constexpr int THREAD_PRIORITY_BELOW_NORMAL = -1;
inline constexpr int THREAD_PRIORITY_NORMAL = 0;
inline constexpr int THREAD_PRIORITY_HIGHEST = 2;
inline constexpr int THREAD_PRIORITY_TIME_CRITICAL = 15;

HANDLE CreateThread(void* security, size_t stackSize, DWORD (*start)(void*), void* parameter, DWORD flags, DWORD* id);
HANDLE GetCurrentThread();
DWORD GetCurrentThreadId();
DWORD SuspendThread(HANDLE currentThread);  // gives the suspend count before the call
DWORD ResumeThread(HANDLE thread);          // gives the suspend count before the call
BOOL SetThreadPriority(HANDLE thread, int priority);
void Sleep(DWORD milliseconds);

[[noreturn]] void ExitProcess(UINT exitCode);
void OutputDebugStringW(const char16_t* text);  // seen when a debugger runs the program
HMODULE GetModuleHandleW(const char16_t* name);

// The program's file, by the name that it was started by: a link isn't followed. The length; 0 when it doesn't fit.
DWORD GetModuleFileNameW(HMODULE program, char16_t* path, DWORD size);

inline constexpr WORD LANG_ENGLISH = 9, LANG_JAPANESE = 0x11;
WORD GetUserDefaultUILanguage();  // Japanese, or English for every other language

// Clocks.
struct TIMECAPS {
    UINT wPeriodMin, wPeriodMax;
};
BOOL QueryPerformanceFrequency(int64_t* frequency);
BOOL QueryPerformanceCounter(int64_t* counter);
DWORD timeGetTime();
UINT timeGetDevCaps(TIMECAPS* capabilities, UINT size);
UINT timeBeginPeriod(UINT period);
UINT timeEndPeriod(UINT period);

// For this layer, in nanoseconds.
int64_t ClockNow();
void SleepFor(int64_t duration);

// Dates. A file time counts units of 100 ns since 1601.
struct FILETIME {
    DWORD dwLowDateTime = 0, dwHighDateTime = 0;
};
struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};
FILETIME ToFileTime(const timespec& time);  // for the file functions of this layer
void GetLocalTime(SYSTEMTIME* time);
BOOL FileTimeToLocalFileTime(const FILETIME* time, FILETIME* localTime);
BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* systemTime);

// Memory.
inline constexpr DWORD MEM_COMMIT = 0x1000;
inline constexpr DWORD MEM_RELEASE = 0x8000;
inline constexpr DWORD PAGE_READWRITE = 4;

struct MEMORY_BASIC_INFORMATION {
    size_t RegionSize;
};
// The region may be larger than asked, and may hold what an earlier user left in it.
void* VirtualAlloc(void* address, size_t size, DWORD type, DWORD protection);
size_t VirtualQuery(const void* address, MEMORY_BASIC_INFORMATION* information, size_t size);
BOOL VirtualFree(void* address, size_t size, DWORD type);

using HGLOBAL = void*;
inline constexpr UINT GMEM_FIXED = 0;
HGLOBAL GlobalAlloc(UINT flags, size_t size);
HGLOBAL GlobalFree(HGLOBAL block);
void* GlobalLock(HGLOBAL block);
BOOL GlobalUnlock(HGLOBAL block);
size_t GlobalSize(HGLOBAL block);

// The machine.
struct SYSTEM_INFO {
    DWORD dwNumberOfProcessors;
};
void GetSystemInfo(SYSTEM_INFO* information);

struct MEMORYSTATUSEX {
    DWORD dwLength;
    uint64_t ullTotalPhys, ullAvailPhys;
};
struct MEMORYSTATUS {
    size_t dwTotalPhys, dwAvailPhys;
};
BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status);
void GlobalMemoryStatus(MEMORYSTATUS* status);

struct PROCESS_MEMORY_COUNTERS_EX {
    size_t PrivateUsage;
};
BOOL GetProcessMemoryInfo(PROCESS_MEMORY_COUNTERS_EX* counters);  // of this process

struct OSVERSIONINFOW {
    DWORD dwOSVersionInfoSize = sizeof(OSVERSIONINFOW);
    DWORD dwMajorVersion = 0, dwMinorVersion = 0, dwBuildNumber = 0, dwPlatformId = 0;
    char16_t szCSDVersion[128] = {};
};
inline constexpr DWORD VER_MINORVERSION = 1;
inline constexpr DWORD VER_MAJORVERSION = 2;
inline constexpr BYTE VER_GREATER = 2;
inline constexpr BYTE VER_GREATER_EQUAL = 3;

BOOL GetVersionExW(OSVERSIONINFOW* version);  // never above 6.2
LONG RtlGetVersion(OSVERSIONINFOW* version);
uint64_t VerSetConditionMask(uint64_t mask, DWORD type, BYTE condition);
BOOL VerifyVersionInfoW(OSVERSIONINFOW* wanted, DWORD types, uint64_t mask);

HRESULT SetProcessDpiAwareness(int awareness);
HRESULT DwmEnableComposition(UINT action);

}  // namespace win
