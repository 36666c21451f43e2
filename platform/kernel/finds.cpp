// Listing the names in a folder that match a pattern.
#include <fcntl.h>
#include <sys/stat.h>

#include <memory>

#include "failures.h"
#include "files.h"
#include "modules.h"
#include "paths.h"
#include "unicode.h"

namespace win {

namespace {

// "*" stands for any run of characters. "?" stands for one, and for none where the name or its part before a dot ends:
// "icon???.png" finds "icon1.png".
bool Matches(std::u16string_view pattern, std::u16string_view name) {
    size_t at = 0, taken = 0;
    size_t star = pattern.npos, takenByStar = 0;
    for (;;) {
        const char16_t wanted = at < pattern.size() ? pattern[at] : 0;
        const char16_t next = taken < name.size() ? name[taken] : 0;
        if (wanted == u'*') {
            star = at++;
            takenByStar = taken;
        } else if (wanted == u'?' && (next == 0 || next == u'.')) {
            ++at;
        } else if (wanted == next || (wanted == u'?' && next != 0)) {
            if (wanted == 0) return true;
            ++at, ++taken;
        } else if (star != pattern.npos && takenByStar < name.size()) {
            at = star + 1;
            taken = ++takenByStar;
        } else {
            return false;
        }
    }
}

// Opened on a folder, moved on by FindNextFileW.
struct Find : KernelObject {
    std::string folder;
    std::vector<std::u16string> names;
    size_t next = 0;
};

bool Describe(const std::string& folder, const std::u16string& name, WIN32_FIND_DATAW& data) {
    struct statx state;
    const std::string path = folder + Utf16ToUtf8(name);
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &state) != 0) return false;
    const auto time = [](const statx_timestamp& stamp) {
        return ToFileTime({.tv_sec = stamp.tv_sec, .tv_nsec = stamp.tv_nsec});
    };
    data = {.dwFileAttributes = S_ISDIR(state.stx_mode) ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_NORMAL,
            .ftCreationTime = time(state.stx_mask & STATX_BTIME ? state.stx_btime : state.stx_mtime),
            .ftLastAccessTime = time(state.stx_atime),
            .ftLastWriteTime = time(state.stx_mtime),
            .nFileSizeHigh = static_cast<DWORD>(state.stx_size >> 32),
            .nFileSizeLow = static_cast<DWORD>(state.stx_size)};
    name.copy(data.cFileName, std::size(data.cFileName) - 1);
    return true;
}

}  // namespace

HANDLE FindFirstFileW(const char16_t* pattern, WIN32_FIND_DATAW* data) {
    if (MustFail("FindFirstFileW")) return INVALID_HANDLE_VALUE;
    const std::u16string_view whole = pattern;
    const size_t folderEnd = whole.find_last_of(u"\\/:") + 1;
    const std::u16string wanted = FoldCase(std::u16string(whole.substr(folderEnd)));
    auto find = std::make_unique<Find>();
    find->folder = folderEnd ? HostPath(whole.substr(0, folderEnd)) : "./";
    for (std::u16string& name : ListFolder(find->folder)) {
        const std::u16string folded = FoldCase(name);
        // A name without a dot counts as one that ends in it, so that "*.*" finds everything.
        const bool dotted = folded.find(u'.') != folded.npos;
        if (Matches(wanted, folded) || (!dotted && Matches(wanted, folded + u'.')))
            find->names.push_back(std::move(name));
    }
    KernelObject* handle = find.get();
    if (!FindNextFileW(handle, data)) return INVALID_HANDLE_VALUE;
    find.release();
    return handle;
}

BOOL FindNextFileW(HANDLE handle, WIN32_FIND_DATAW* data) {
    auto& find = *static_cast<Find*>(static_cast<KernelObject*>(handle));
    while (find.next < find.names.size()) {
        if (Describe(find.folder, find.names[find.next++], *data)) return true;
    }
    return false;
}

BOOL FindClose(HANDLE find) { return CloseHandle(find); }

static const Export exports[] = {
    {"FindClose", FindClose},
    {"FindFirstFileW", FindFirstFileW},
    {"FindNextFileW", FindNextFileW},
};
extern const ExportTable findExports{"kernel32.dll", exports};

}  // namespace win
