/*
 * Keeps a registry in memory as two trees of keys, which start empty and are filled through the
 * testing functions. An HKEY is the address of a node in a tree, so opening a key is a walk down
 * the maps, and enumerating and querying read the node directly. Lookups fold the case of names,
 * while the spelling first given to a key is kept for enumeration. The trees have no lock of their
 * own.
 */
#include "registry.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <utility>

#include "modules.h"
#include "paths.h"
#include "testing_registry.h"

namespace win {

// Both maps go by folded names.
struct RegistryKey {
    // As first spelled, for RegEnumKeyW; it stays empty in the two roots.
    std::u16string name;
    std::map<std::u16string, RegistryKey> keys;
    std::map<std::u16string, std::u16string> values;
};

namespace {

RegistryKey classes, machine;

// Cuts the first name and its backslash off `path`: u"Software\\App" gives u"Software" and leaves
// u"App". The last name has no backslash after it, hence the min.
std::u16string TakeFirstName(std::u16string_view& path) {
    const std::u16string name(path.substr(0, path.find(u'\\')));
    path.remove_prefix(std::min(name.size() + 1, path.size()));
    return name;
}

}  // namespace

const HKEY HKEY_CLASSES_ROOT = &classes, HKEY_LOCAL_MACHINE = &machine;

void testing::SetRegistryValue(HKEY key, std::u16string_view path, std::u16string_view name, std::u16string_view text) {
    while (!path.empty()) {
        const std::u16string next = TakeFirstName(path);
        // Makes the key if it is missing. A std::map doesn't move its nodes when it grows, so
        // handles opened earlier stay valid.
        key = &key->keys[FoldCase(next)];
        if (key->name.empty()) key->name = next;
    }
    key->values[FoldCase(std::u16string(name))] = text;
}

// The roots remain, but handles to keys below them are dangling after this.
void testing::ClearRegistry() { classes = machine = {}; }

// An empty or null path opens `key` itself. On failure `*opened` is null, never a key halfway
// down.
LONG RegOpenKeyW(HKEY key, const char16_t* path, HKEY* opened) {
    *opened = nullptr;
    if (!key) return ERROR_INVALID_HANDLE;
    for (std::u16string_view rest = path ? path : u""; !rest.empty();) {
        const auto found = key->keys.find(FoldCase(TakeFirstName(rest)));
        if (found == key->keys.end()) return ERROR_FILE_NOT_FOUND;
        key = &found->second;
    }
    *opened = key;
    return ERROR_SUCCESS;
}

LONG RegOpenKeyExW(HKEY parent, const char16_t* path, DWORD, DWORD, HKEY* opened) {
    return RegOpenKeyW(parent, path, opened);
}

// An open key is just a pointer into the tree, so there is nothing to release.
LONG RegCloseKey(HKEY key) { return key ? ERROR_SUCCESS : ERROR_INVALID_HANDLE; }

LONG RegEnumKeyW(HKEY key, DWORD index, char16_t* name, DWORD room) {
    if (!key) return ERROR_INVALID_HANDLE;
    if (index >= key->keys.size()) return ERROR_NO_MORE_ITEMS;
    // The index follows the order of the folded names, and may shift when keys are added between
    // calls.
    const std::u16string& found = std::next(key->keys.begin(), index)->second.name;
    // `room` includes the closing zero: a name of 5 units needs a room of 6.
    if (found.size() >= room) return ERROR_MORE_DATA;
    name[found.copy(name, room)] = 0;
    return ERROR_SUCCESS;
}

LONG RegQueryValueExW(HKEY key, const char16_t* name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
    if (!key) return ERROR_INVALID_HANDLE;
    const auto found = key->values.find(FoldCase(name ? name : u""));
    if (found == key->values.end()) return ERROR_FILE_NOT_FOUND;
    if (type) *type = REG_SZ;
    // In bytes, with the closing zero: u"abc" needs (3 + 1) * 2 = 8.
    const auto needed = static_cast<DWORD>((found->second.size() + 1) * sizeof(char16_t));
    // The needed size is reported even when the data doesn't fit, so a caller can ask with null
    // `data` first. Without `size` the room counts as 0, and data can't be fetched.
    const DWORD room = size ? std::exchange(*size, needed) : 0;
    if (data && room < needed) return ERROR_MORE_DATA;
    if (data) std::memcpy(data, found->second.c_str(), needed);
    return ERROR_SUCCESS;
}

static const Export exports[] = {
    {"RegCloseKey", RegCloseKey}, {"RegEnumKeyW", RegEnumKeyW},           {"RegOpenKeyExW", RegOpenKeyExW},
    {"RegOpenKeyW", RegOpenKeyW}, {"RegQueryValueExW", RegQueryValueExW},
};
// A const object is private to its source file unless it is declared extern.
extern const ExportTable registryExports{"advapi32.dll", exports};

}  // namespace win
