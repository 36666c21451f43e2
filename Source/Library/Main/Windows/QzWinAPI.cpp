/*
 * Fills the table of Windows functions on first use and can empty it again. Including QzWinAPI.def
 * with the macros below loads each library and looks up its functions. WinApi comes here whenever
 * the loaded flag is false, so a call after ReleaseWinApiTable loads everything anew.
 */
#include "QzWinAPI.h"

#include <mutex>
#include <vector>

#include "modules.h"

namespace qz {

namespace {

std::mutex loading;
std::vector<win::HMODULE> modules;

// Early systems have the wide functions too, but there they do nothing.
bool DoWideFunctionsWork() {
    constexpr char16_t untouched = 0xFFFF;
    constexpr int room = 4096;
    char16_t folder[room] = {untouched};
    // Reads the table directly: WinApi would lock the mutex that LoadWinApiTable already holds.
    if (winApiTable.GetCurrentDirectoryW) winApiTable.GetCurrentDirectoryW(room, folder);
    return folder[0] != untouched;
}

}  // namespace

WinApiTable winApiTable;
bool UseWideApi = false;
std::atomic<bool> winApiTableLoaded = false;

const WinApiTable& LoadWinApiTable() {
    constexpr int systemDpiAware = 1;
    const std::lock_guard guard(loading);
    // Another thread may have filled the table while this one waited for the lock.
    if (winApiTableLoaded) return winApiTable;
#define MODULE(name) modules.push_back(win::LoadLibraryA(name));
// Looks in the library loaded last, so a function must follow its own MODULE line in the list.
#define FUNCTION(name) \
    winApiTable.name = reinterpret_cast<decltype(&win::name)>(win::GetProcAddress(modules.back(), #name));
#define TEXT_FUNCTION(name) FUNCTION(name##W)
#include "QzWinAPI.def"
    UseWideApi = DoWideFunctionsWork();
    if (winApiTable.SetProcessDpiAwareness) winApiTable.SetProcessDpiAwareness(systemDpiAware);
    // Set last, so that a thread that sees the flag also sees the full table.
    winApiTableLoaded.store(true, std::memory_order_release);
    return winApiTable;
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

}  // namespace qz
