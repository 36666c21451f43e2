#include "shared_name.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstdlib>

namespace win {

namespace {

constexpr int openFlags = O_RDWR | O_CLOEXEC | O_NOFOLLOW;

// A file for the lock, in the folder that belongs to the user's login, if that is there. A name may hold any character,
// so its hash stands for it.
std::string PathFor(std::u16string_view name) {
    constexpr uint64_t fnvBasis = 0xCBF29CE484222325, fnvPrime = 0x100000001B3;
    uint64_t hash = fnvBasis;
    for (const char16_t unit : name) hash = (hash ^ unit) * fnvPrime;
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    return std::string(folder && access(folder, W_OK) == 0 ? folder : "/tmp") + "/name-" + std::to_string(getuid()) +
           "-" + std::to_string(hash);
}

// The lock belongs to the opened file and not to the process, so that closing another copy doesn't end it.
struct flock WholeFile() {
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    return lock;
}

}  // namespace

SharedName::SharedName(std::u16string_view name) : path_(PathFor(name)) {
    while (true) {
        const int file = open(path_.c_str(), openFlags | O_CREAT, 0600);
        if (file < 0) return;
        struct flock lock = WholeFile();
        struct stat opened = {};
        if (fcntl(file, F_OFD_SETLK, &lock) != 0 || fstat(file, &opened) != 0) {
            wasTaken_ = errno == EAGAIN || errno == EACCES;
            close(file);
            return;
        }
        if (opened.st_nlink > 0) {
            file_ = file;
            return;
        }
        close(file);  // its last holder removed it after it was opened here
    }
}

SharedName::~SharedName() {
    if (file_ < 0) return;
    unlink(path_.c_str());
    close(file_);
}

bool SharedName::IsHeld(std::u16string_view name) {
    const int file = open(PathFor(name).c_str(), openFlags);
    if (file < 0) return false;
    struct flock lock = WholeFile();
    const bool held = fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
    close(file);
    return held;
}

}  // namespace win
