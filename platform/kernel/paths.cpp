#include "paths.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <ctime>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "unicode.h"

namespace win {

namespace {

// A folder is what stands before a path's last element. In a relative path that may be nothing.
const char* NameFolder(const std::string& folder) { return folder.empty() ? "." : folder.c_str(); }

// Nothing when the folder can't be read, as while too many files are open.
std::optional<std::vector<std::string>> ReadFolder(const std::string& path) {
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(NameFolder(path)), closedir);
    if (!folder) return std::nullopt;
    std::vector<std::string> names;
    while (const dirent* entry = readdir(folder.get())) names.emplace_back(entry->d_name);
    return names;
}

// The names of a folder by their folded texts, for as long as the folder's modification time stays.
struct Listing {
    struct stat folder {};
    bool settled = false;  // the folder had rested when it was read, so that any later change shows in its time
    std::unordered_map<std::u16string, std::string> names{};

    bool Holds(const struct stat& now) const {
        return settled && now.st_ino == folder.st_ino && now.st_mtim.tv_sec == folder.st_mtim.tv_sec &&
               now.st_mtim.tv_nsec == folder.st_mtim.tv_nsec;
    }
    // The folder's own spelling; null when it has no such name. Blanks and dots at the end, which Windows drops, count
    // only where there is a name with them.
    const std::string* Find(const std::string& name) const {
        for (const size_t length : {name.size(), name.find_last_not_of(". ") + 1}) {
            const auto found = names.find(FoldCase(Utf8ToUtf16(name.substr(0, length))));
            if (found != names.end()) return &found->second;
        }
        return nullptr;
    }
};
std::mutex listingsLock;
std::unordered_map<std::string, Listing> listings;

// Whether a listing made earlier tells that there is no such file.
bool IsKnownMissing(const std::string& path) {
    const size_t nameStart = path.rfind('/') + 1;
    const std::string folder = path.substr(0, nameStart);
    const std::lock_guard guard(listingsLock);
    const auto listing = listings.find(folder);
    struct stat state;
    return listing != listings.end() && stat(NameFolder(folder), &state) == 0 && listing->second.Holds(state) &&
           !listing->second.Find(path.substr(nameStart));
}

std::string FindSpelling(const std::string& folder, const struct stat& state, const std::string& name) {
    const std::lock_guard guard(listingsLock);
    Listing& listing = listings[folder];
    if (!listing.Holds(state)) {
        auto names = ReadFolder(folder);
        if (!names) return name;
        listing = {.folder = state, .settled = time(nullptr) > state.st_mtim.tv_sec + 1};
        std::ranges::sort(*names);
        for (auto& spelling : *names) listing.names.try_emplace(FoldCase(Utf8ToUtf16(spelling)), std::move(spelling));
    }
    const std::string* spelling = listing.Find(name);
    return spelling ? *spelling : name;
}

// Looks for a path that doesn't exist as it is spelled. What isn't found at all stays as it is.
std::string FindOtherSpelling(const std::string& path) {
    if (path.empty() || path.size() >= PATH_MAX) return path;
    const size_t nameStart = path.rfind('/') + 1;
    std::string folder = path.substr(0, nameStart);
    struct stat state;
    if (stat(NameFolder(folder), &state) != 0) {
        if (nameStart <= 1) return path;
        folder = FindOtherSpelling(path.substr(0, nameStart - 1)) + "/";
        if (stat(folder.c_str(), &state) != 0) return path;
    }
    const std::string name = path.substr(nameStart);
    return folder + (S_ISDIR(state.st_mode) ? FindSpelling(folder, state, name) : name);
}

std::string ToHost(std::u16string_view path) {
    if (path.size() >= 2 && (path[0] | 0x20) == u'z' && path[1] == u':') {
        path.remove_prefix(2);
        if (path.empty()) return "/";
    }
    std::string host = Utf16ToUtf8(path);
    std::ranges::replace(host, '\\', '/');
    // ".." takes back the element before it, even when no such folder exists.
    if (host.find("..") != host.npos) host = std::filesystem::path(host).lexically_normal().string();
    return host;
}

}  // namespace

std::string HostPath(std::u16string_view path) {
    std::string host = ToHost(path);
    return access(host.c_str(), F_OK) == 0 ? host : FindOtherSpelling(host);
}

int OpenExistingFile(std::u16string_view path, int flags) {
    const std::string host = ToHost(path);
    if (IsKnownMissing(host)) return -1;
    const int descriptor = open(host.c_str(), flags);
    if (descriptor >= 0 || errno != ENOENT) return descriptor;
    const std::string other = FindOtherSpelling(host);
    return other == host ? -1 : open(other.c_str(), flags);
}

std::u16string WindowsPath(std::string_view hostPath) {
    std::u16string path = u"Z:" + Utf8ToUtf16(hostPath);
    std::ranges::replace(path, u'/', u'\\');
    return path;
}

std::vector<std::u16string> ListFolder(const std::string& hostPath) {
    std::vector<std::pair<std::u16string, std::u16string>> sorted;
    for (const std::string& name : ReadFolder(hostPath).value_or(std::vector<std::string>())) {
        std::u16string wide = Utf8ToUtf16(name);
        sorted.emplace_back(FoldCase(wide), std::move(wide));
    }
    std::ranges::sort(sorted);
    std::vector<std::u16string> names;
    for (auto& [folded, name] : sorted) names.push_back(std::move(name));
    return names;
}

}  // namespace win
