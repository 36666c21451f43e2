#include "launch.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "paths.h"
#include "unicode.h"

namespace win {

namespace {

// Whether the list had to change. The system takes an empty one for the current folder too, but a missing one for its
// own folders.
bool DropRelativeFolders(const char* variable, std::string_view separators) {
    const char* value = std::getenv(variable);
    if (!value) return false;
    std::string kept;
    for (std::string_view rest = value; !rest.empty();) {
        const std::string_view folder = rest.substr(0, rest.find_first_of(separators));
        if (folder.starts_with('/')) kept.append(kept.empty() ? "" : ":").append(folder);
        rest.remove_prefix(std::min(folder.size() + 1, rest.size()));
    }
    if (kept.empty()) return unsetenv(variable) == 0;
    return kept != value && setenv(variable, kept.c_str(), true) == 0;
}

constexpr const char* self = "/proc/self/exe";

std::string OwnFile() {
    std::error_code error;
    return std::filesystem::read_symlink(self, error);
}

}  // namespace

std::u16string RunningProgram() { return WindowsPath(OwnFile()); }

void SearchAbsoluteFoldersOnly(char** words) {
    if (DropRelativeFolders("LD_LIBRARY_PATH", ":;")) {
        execv(OwnFile().c_str(), words);  // lists of processes show this name
        execv(self, words);
        std::perror("Starting anew without the relative folders of LD_LIBRARY_PATH");
        _exit(1);
    }
    DropRelativeFolders("PATH", ":");
}

std::string TerminalText(std::u16string_view text) {
    std::u16string shown;
    for (size_t at = 0; at < text.size(); ++at) {
        const char16_t unit = text[at];
        if (text.substr(at, 2) == u"\r\n") continue;
        const bool commands = (unit < u' ' && unit != u'\n' && unit != u'\t') || (unit >= 0x7F && unit < 0xA0);
        shown += commands ? u'?' : unit;
    }
    return Utf16ToUtf8(shown);
}

}  // namespace win
