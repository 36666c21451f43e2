#pragma once

#include "types.h"

// The system's tree of settings. Nothing is installed in this one: it is empty but for what a test puts in.
// Names match whatever their letter case, and a backslash separates the keys of a path.
namespace win {

using HKEY = struct RegistryKey*;
extern const HKEY HKEY_CLASSES_ROOT, HKEY_LOCAL_MACHINE;

inline constexpr DWORD KEY_READ = 0x20019, REG_SZ = 1;
inline constexpr LONG ERROR_SUCCESS = 0, ERROR_FILE_NOT_FOUND = 2, ERROR_INVALID_HANDLE = 6, ERROR_MORE_DATA = 234,
                      ERROR_NO_MORE_ITEMS = 259;

// Without a path the parent itself is opened.
LONG RegOpenKeyW(HKEY parent, const char16_t* path, HKEY* opened);
LONG RegOpenKeyExW(HKEY parent, const char16_t* path, DWORD options, DWORD access, HKEY* opened);
LONG RegCloseKey(HKEY key);

// The name of the `index`-th key below, in sorted order. `room` counts units, and the terminator needs one.
LONG RegEnumKeyW(HKEY key, DWORD index, char16_t* name, DWORD room);

// Every value is a text; the key's default value has no name. `size` is the room in bytes, and receives the size of the
// text with its terminator, also without `data` and with ERROR_MORE_DATA.
LONG RegQueryValueExW(HKEY key, const char16_t* name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);

}  // namespace win
