#include "modules.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <set>
#include <string>

#include "failures.h"
#include "testing.h"

namespace win {

// Every export table, one a line.
// clang-format off
#define EXPORT_TABLES(X) \
    X(automationExports) \
    X(caretExports) \
    X(classIdExports) \
    X(clipboardExports) \
    X(clockExports) \
    X(comExports) \
    X(compressionExports) \
    X(dateExports) \
    X(deviceContextExports) \
    X(direct3D11Exports) \
    X(direct3D9Exports) \
    X(directSoundExports) \
    X(droppedFileExports) \
    X(dwmapiExports) \
    X(dxgiExports) \
    X(fileExports) \
    X(findExports) \
    X(fontCatalogExports) \
    X(fontExports) \
    X(gdiExports) \
    X(gdiObjectExports) \
    X(glyphExports) \
    X(iconExports) \
    X(immExports) \
    X(joystickExports) \
    X(keyboardExports) \
    X(letterCaseExports) \
    X(mciExports) \
    X(mediaObjectExports) \
    X(memoryExports) \
    X(menuExports) \
    X(messageBoxExports) \
    X(messageExports) \
    X(midiPlayerExports) \
    X(monitorDpiExports) \
    X(monitorExports) \
    X(mouseExports) \
    X(sourceReaderExports) \
    X(ntdllExports) \
    X(propertyExports) \
    X(regionExports) \
    X(registryExports) \
    X(resourceExports) \
    X(scriptExports) \
    X(shcoreExports) \
    X(socketExports) \
    X(stringExports) \
    X(systemExports) \
    X(taskMemoryExports) \
    X(textExports) \
    X(threadExports) \
    X(toolbarExports) \
    X(touchExports) \
    X(waitExports) \
    X(waveOutExports) \
    X(windowExports) \
    X(windowPlaceExports) \
    X(windowShapeExports) \
    X(winmmExports) \
    X(x3dAudioExports) \
    X(x3dAudioInXAudio2Exports) \
    X(xaudio2Exports) \
    X(xinputExports) \
    /* end of the list */
// clang-format on

#define DECLARE_TABLE(name) extern const ExportTable name;
#define POINT_TO_TABLE(name) &name,
EXPORT_TABLES(DECLARE_TABLE)

namespace {

const ExportTable* const builtInExports[] = {EXPORT_TABLES(POINT_TO_TABLE)};
const ExportTable* addedExports = nullptr;  // by a test

struct Plan {
    int before;
    int times;
};
std::mutex planLock;
std::set<std::string> hiddenModules, hiddenFunctions;
std::map<std::string, Plan, std::less<>> plannedFailures;

std::string LowerCase(std::string name) {
    std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    return name;
}

// The first table that passes the test, or null.
const ExportTable* FindTable(const auto& passes) {
    const auto found = std::ranges::find_if(builtInExports, [&](const ExportTable* table) { return passes(*table); });
    if (found != std::end(builtInExports)) return *found;
    return addedExports && passes(*addedExports) ? addedExports : nullptr;
}

FARPROC FindFunction(const ExportTable& table, std::string_view name) {
    const auto found = std::ranges::find(table.exports, name, &Export::name);
    return found == table.exports.end() ? nullptr : found->function;
}

}  // namespace

std::atomic<bool> failuresPlanned = false;

bool TakePlannedFailure(const char* function) {
    const std::lock_guard guard(planLock);
    const auto plan = plannedFailures.find(std::string_view(function));
    if (plan == plannedFailures.end()) return false;
    if (plan->second.before > 0) {
        --plan->second.before;
        return false;
    }
    if (--plan->second.times == 0) plannedFailures.erase(plan);
    return true;
}

// A module handle is the address of the module's name in its first export table.
HMODULE LoadLibraryA(const char* name) {
    const std::string path = LowerCase(name), wanted = path.substr(path.find_last_of("/\\") + 1);
    const std::lock_guard guard(planLock);
    if (hiddenModules.contains(wanted)) return nullptr;
    const ExportTable* table = FindTable(
        [&](const ExportTable& table) { return wanted == table.module && (!table.isPresent || table.isPresent()); });
    return table ? reinterpret_cast<HMODULE>(const_cast<char*>(table->module)) : nullptr;
}

HMODULE LoadLibraryW(const char16_t* name) {
    std::string narrow;
    for (; *name; ++name) narrow += *name < 0x80 ? static_cast<char>(*name) : '?';
    return LoadLibraryA(narrow.c_str());
}

FARPROC GetProcAddress(HMODULE module, const char* name) {
    const char* moduleName = reinterpret_cast<const char*>(module);
    const std::lock_guard guard(planLock);
    if (!module || hiddenFunctions.contains(name)) return nullptr;
    const ExportTable* table = FindTable(
        [&](const ExportTable& table) { return !std::strcmp(table.module, moduleName) && FindFunction(table, name); });
    return table ? FindFunction(*table, name) : nullptr;
}

BOOL FreeLibrary(HMODULE module) { return module != nullptr; }

namespace testing {

void AddModule(const ExportTable& module) {
    const std::lock_guard guard(planLock);
    addedExports = &module;
}

void HideModule(const char* name) {
    const std::lock_guard guard(planLock);
    hiddenModules.insert(LowerCase(name));
}

void HideFunction(const char* name) {
    const std::lock_guard guard(planLock);
    hiddenFunctions.insert(name);
}

void FailCall(const char* function, int call, int times) {
    const std::lock_guard guard(planLock);
    plannedFailures[function] = {.before = call - 1, .times = times};
    failuresPlanned = true;
}

void Reset() {
    const std::lock_guard guard(planLock);
    addedExports = nullptr;
    hiddenModules.clear();
    hiddenFunctions.clear();
    plannedFailures.clear();
    failuresPlanned = false;
}

}  // namespace testing

}  // namespace win
