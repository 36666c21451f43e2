// Asks the system about memory.
#include "Memory.h"
#include "Numbers.h"
#include "kernel.h"

namespace {

int Megabytes(uint64_t bytes) { return ClampToInt(bytes >> 20); }

win::MEMORYSTATUSEX MemoryStatus() {
    win::MEMORYSTATUSEX status{sizeof status};
    win::GlobalMemoryStatusEx(&status);
    return status;
}

}  // namespace

int TotalMegabytes() { return Megabytes(MemoryStatus().ullTotalPhys); }
int FreeMegabytes() { return Megabytes(MemoryStatus().ullAvailPhys); }

int UsedMegabytes() {
    win::PROCESS_MEMORY_COUNTERS_EX counters{};
    win::GetProcessMemoryInfo(&counters);
    return Megabytes(counters.PrivateUsage);
}
