// What the program can learn of how it was started, and of why a call has failed.
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "kernel.h"
#include "paths.h"

namespace win {

namespace {

thread_local DWORD lastError = NO_ERROR;

// An unset variable reads as an empty one, so callers test for emptiness alone.
std::string_view Environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

// The file that the shell found under this name.
std::filesystem::path FindProgram(const std::filesystem::path& name) {
    // A name with a slash in it was not looked up in PATH, so it is kept as it is.
    if (name.has_parent_path()) return name;
    for (std::string_view folders = Environment("PATH"); !folders.empty();) {
        const std::string_view folder = folders.substr(0, folders.find(':'));
        if (access((folder / name).c_str(), X_OK) == 0) return folder / name;
        // The last folder has no colon after it: for "/bin" this removes min(5, 4) = 4 characters,
        // where 5 would run past the end.
        folders.remove_prefix(std::min(folder.size() + 1, folders.size()));
    }
    return name;
}

}  // namespace

DWORD GetLastError() { return lastError; }
void SetLastError(DWORD error) { lastError = error; }

// Links are resolved in the folder but not in the file's own name, so a program started through a
// link keeps the link's name. Gives 0 and leaves `path` untouched when the name and its closing
// zero don't fit.
DWORD GetModuleFileNameW(HMODULE, char16_t* path, DWORD size) {
    std::error_code error;
    const std::filesystem::path program = std::filesystem::absolute(FindProgram(program_invocation_name), error);
    const std::filesystem::path folder = std::filesystem::weakly_canonical(program.parent_path(), error);
    const std::u16string name = WindowsPath((folder / program.filename()).string());
    if (error || name.size() >= size) return 0;
    *std::ranges::copy(name, path).out = 0;
    return static_cast<DWORD>(name.size());
}

WORD GetUserDefaultUILanguage() {
    // The first variable that isn't empty decides alone: LC_ALL=en_US gives English even when LANG
    // is ja_JP.
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const std::string_view locale = Environment(name);
        if (!locale.empty()) return locale.starts_with("ja") ? LANG_JAPANESE : LANG_ENGLISH;
    }
    return LANG_ENGLISH;
}

}  // namespace win
