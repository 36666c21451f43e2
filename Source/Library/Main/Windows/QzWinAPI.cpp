#include "QzWinAPI.h"

#include <mutex>
#include <vector>

#include "modules.h"

namespace qz {

namespace {

std::mutex loading;
std::vector<win::HMODULE> modules;

}  // namespace

WinApiTable winApiTable;
std::atomic<bool> winApiTableLoaded = false;

int LoadWinApiTable() {
    const std::lock_guard guard(loading);
    if (winApiTableLoaded) return 0;
#define MODULE(name) modules.push_back(win::LoadLibraryA(name));
#define FUNCTION(name) \
    winApiTable.name = reinterpret_cast<decltype(&win::name)>(win::GetProcAddress(modules.back(), #name));
#define TEXT_FUNCTION(name) FUNCTION(name##W)
#include "QzWinAPI.def"
    winApiTableLoaded.store(true, std::memory_order_release);
    return 0;
}

int ReleaseWinApiTable() {
    const std::lock_guard guard(loading);
    if (!winApiTableLoaded) return 0;
    winApiTableLoaded = false;
    winApiTable = {};
    for (const win::HMODULE module : modules) {
        if (module) win::FreeLibrary(module);
    }
    modules.clear();
    return 0;
}

const WinApiTable& LoadWinApiTableOnDemand() {
    constexpr int systemDpiAware = 1;
    LoadWinApiTable();
    if (winApiTable.SetProcessDpiAwareness) winApiTable.SetProcessDpiAwareness(systemDpiAware);
    return winApiTable;
}

}  // namespace qz
