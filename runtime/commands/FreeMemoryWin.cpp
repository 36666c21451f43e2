#include "FreeMemory.h"
#include "Numbers.h"
#include "kernel.h"

int FreeMegabytes() {
    win::MEMORYSTATUSEX status{sizeof status};
    return win::GlobalMemoryStatusEx(&status) ? ClampToInt(status.ullAvailPhys >> 20) : 0;
}
