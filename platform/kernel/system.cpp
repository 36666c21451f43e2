// What the system says of itself (version, processors, memory), and the end of the process.
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <fstream>
#include <string>
#include <string_view>
#include <thread>
#include <tuple>

#include "kernel.h"
#include "launch.h"
#include "modules.h"
#include "testing.h"

namespace win {

namespace {

std::atomic<DWORD> processors = 0;  // 0: those of this machine
OSVERSIONINFOW version{.dwMajorVersion = 10, .dwBuildNumber = 19045, .dwPlatformId = 2};

// The number that follows `name` in one of the kernel's own lists, such as /proc/meminfo.
uint64_t NumberFromProc(const char* list, std::string_view name) {
    std::ifstream words(list);
    for (std::string word; words >> word;) {
        uint64_t number = 0;
        if (word == name && words >> number) return number;
    }
    return 0;
}

}  // namespace

namespace testing {

void SetProcessorCount(unsigned count) { processors = count; }

void SetVersion(unsigned platform, unsigned major, unsigned minor, unsigned build, std::u16string_view servicePack) {
    version = {.dwMajorVersion = major, .dwMinorVersion = minor, .dwBuildNumber = build, .dwPlatformId = platform};
    servicePack.copy(version.szCSDVersion, std::size(version.szCSDVersion) - 1);
}

}  // namespace testing

void ExitProcess(UINT exitCode) { _exit(static_cast<int>(exitCode)); }

// Only a debugger sees what is written here.
void OutputDebugStringW(const char16_t* text) {
    static const bool beingDebugged = NumberFromProc("/proc/self/status", "TracerPid:") != 0;
    if (beingDebugged) std::fputs(TerminalText(text).c_str(), stderr);
}

HMODULE GetModuleHandleW(const char16_t* name) {
    static char program;
    return name ? LoadLibraryW(name) : reinterpret_cast<HMODULE>(&program);
}

void GetSystemInfo(SYSTEM_INFO* information) {
    information->dwNumberOfProcessors = processors ? processors.load() : std::thread::hardware_concurrency();
}

BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status) {
    status->ullTotalPhys = NumberFromProc("/proc/meminfo", "MemTotal:") * 1024;
    status->ullAvailPhys = NumberFromProc("/proc/meminfo", "MemAvailable:") * 1024;
    return true;
}

void GlobalMemoryStatus(MEMORYSTATUS* status) {
    MEMORYSTATUSEX figures;
    GlobalMemoryStatusEx(&figures);
    *status = {.dwTotalPhys = figures.ullTotalPhys, .dwAvailPhys = figures.ullAvailPhys};
}

BOOL GetProcessMemoryInfo(PROCESS_MEMORY_COUNTERS_EX* counters) {
    const auto bytes = [](std::string_view name) { return NumberFromProc("/proc/self/status", name) * 1024; };
    counters->PrivateUsage = bytes("RssAnon:") + bytes("VmSwap:");
    return true;
}

// Programs that don't say which versions they know are told of none after 6.2.
BOOL GetVersionExW(OSVERSIONINFOW* answer) {
    *answer = version;
    if (std::tie(version.dwMajorVersion, version.dwMinorVersion) > std::tuple(6u, 2u)) {
        answer->dwMajorVersion = 6;
        answer->dwMinorVersion = 2;
        answer->dwBuildNumber = 9200;
    }
    return true;
}

LONG RtlGetVersion(OSVERSIONINFOW* answer) {
    *answer = version;
    return 0;
}

// The mask has three bits for the condition of each part of a version.
uint64_t VerSetConditionMask(uint64_t mask, DWORD type, BYTE condition) {
    return mask | uint64_t{condition} << (type == VER_MAJORVERSION ? 3 : 0);
}

// Compares the major and minor version as one number; the major version's condition holds for both.
BOOL VerifyVersionInfoW(OSVERSIONINFOW* wanted, DWORD types, uint64_t mask) {
    const auto number = [types](const OSVERSIONINFOW& v) {
        return uint64_t{v.dwMajorVersion} << 32 | (types & VER_MINORVERSION ? v.dwMinorVersion : 0);
    };
    const bool orEqual = (mask >> 3) == VER_GREATER_EQUAL;
    return number(version) > number(*wanted) || (orEqual && number(version) == number(*wanted));
}

// Windows are drawn in the desktop's own pixels whatever is asked for.
HRESULT SetProcessDpiAwareness(int) { return 0; }

// The desktop composes its windows as it likes.
HRESULT DwmEnableComposition(UINT) { return 0; }

static const Export kernel32[] = {
    {"ExitProcess", ExitProcess},
    {"GetModuleHandleW", GetModuleHandleW},
    {"GetSystemInfo", GetSystemInfo},
    {"GetVersionExW", GetVersionExW},
    {"GlobalMemoryStatus", GlobalMemoryStatus},
    {"GlobalMemoryStatusEx", GlobalMemoryStatusEx},
    {"OutputDebugStringW", OutputDebugStringW},
    {"VerSetConditionMask", VerSetConditionMask},
    {"VerifyVersionInfoW", VerifyVersionInfoW},
};
extern const ExportTable systemExports{"kernel32.dll", kernel32};

static const Export ntdll[] = {{"RtlGetVersion", RtlGetVersion}};
extern const ExportTable ntdllExports{"ntdll.dll", ntdll};

static const Export shcore[] = {{"SetProcessDpiAwareness", SetProcessDpiAwareness}};
extern const ExportTable shcoreExports{"shcore.dll", shcore};

static const Export dwmapi[] = {{"DwmEnableComposition", DwmEnableComposition}};
extern const ExportTable dwmapiExports{"dwmapi.dll", dwmapi};

}  // namespace win
