/*
 * Serves the program's resources from a map in memory that testing::AddResource fills.
 * FindResourceW gives the address of a map entry as the handle, from which LoadResource and
 * SizeofResource read the bytes and their count; LockResource passes the loaded pointer through.
 */
#include "resources.h"

#include <map>

#include "kernel.h"
#include "modules.h"
#include "testing.h"

namespace win {

struct Resource {
    std::vector<uint8_t> bytes;
};

// Handles point at entries, which a std::map leaves in place as it grows. Adding the same type and
// number again replaces the bytes, and pointers from LoadResource to the old ones end with them.
static std::map<std::pair<uintptr_t, uintptr_t>, Resource> resources;  // by type and number

void testing::AddResource(int type, int id, std::vector<uint8_t> bytes) { resources[{type, id}] = {std::move(bytes)}; }

HRSRC FindResourceW(HMODULE module, const char16_t* name, const char16_t* type) {
    if (module && module != GetModuleHandleW(nullptr)) return nullptr;
    // The pointers themselves are compared as numbers; text behind them is never read.
    const auto found = resources.find({reinterpret_cast<uintptr_t>(type), reinterpret_cast<uintptr_t>(name)});
    return found == resources.end() ? nullptr : &found->second;
}

HANDLE LoadResource(HMODULE, HRSRC resource) { return resource ? resource->bytes.data() : nullptr; }

void* LockResource(HANDLE loaded) { return loaded; }

DWORD SizeofResource(HMODULE, HRSRC resource) { return resource ? static_cast<DWORD>(resource->bytes.size()) : 0; }

static const Export exports[] = {
    {"FindResourceW", FindResourceW},
    {"LoadResource", LoadResource},
    {"LockResource", LockResource},
    {"SizeofResource", SizeofResource},
};
extern const ExportTable resourceExports{"kernel32.dll", exports};

}  // namespace win
