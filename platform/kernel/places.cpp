#include "places.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <mutex>

#include "files.h"
#include "paths.h"

namespace win {

namespace {

// What a folder is, under whatever name it is reached.
struct Identity {
    dev_t device;
    ino_t node;
    bool operator==(const Identity&) const = default;
};

std::mutex confinementLock;
std::filesystem::path confinement;  // absolute; empty for none

Descriptor OpenFolder(int from, const char* path) {
    return Descriptor(openat(from, *path ? path : ".", O_PATH | O_DIRECTORY | O_CLOEXEC));
}

std::optional<Identity> IdentityOf(const Descriptor& folder) {
    struct stat state;
    if (fstat(folder.Number(), &state) != 0) return std::nullopt;
    return Identity{state.st_dev, state.st_ino};
}

// Climbs the folder's real parents, not the links that have led to it. The root is its own parent.
bool LiesIn(const Descriptor& folder, const std::filesystem::path& topPath) {
    const std::optional<Identity> top = IdentityOf(OpenFolder(AT_FDCWD, topPath.c_str()));
    Descriptor step = OpenFolder(folder.Number(), ".");
    for (std::optional<Identity> here, below; (here = IdentityOf(step)) && here != below; below = here) {
        if (here == top) return true;
        step = OpenFolder(step.Number(), "..");
    }
    return false;
}

// By its name, so that a link to that folder doesn't pass.
bool IsTemporaryFolder(const std::filesystem::path& folder) {
    return (folder / "").lexically_normal() == TemporaryFolder().lexically_normal();
}

}  // namespace

BOOL ConfineChanges(const char16_t* folder) {
    const std::lock_guard guard(confinementLock);
    std::error_code error;
    confinement = folder ? std::filesystem::canonical(HostPath(folder), error) : "";
    return !error;
}

std::filesystem::path TemporaryFolder() {
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::temp_directory_path(error);
    return (error ? "/tmp" : folder) / "";
}

std::optional<Place> OpenPlace(std::u16string_view path) {
    std::filesystem::path host = HostPath(path);
    if (!host.has_filename()) host = host.parent_path();  // a folder's name may end in a separator
    Place place{OpenFolder(AT_FDCWD, host.parent_path().c_str()), host.filename()};
    if (!place.folder.IsOpen()) return std::nullopt;

    const std::lock_guard guard(confinementLock);
    if (confinement.empty() || LiesIn(place.folder, confinement) || IsTemporaryFolder(host.parent_path())) return place;
    errno = ELOOP;
    return std::nullopt;
}

}  // namespace win
