#include "files.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <filesystem>

#include "failures.h"
#include "modules.h"
#include "paths.h"
#include "places.h"
#include "unicode.h"

namespace win {

namespace {

struct File : KernelObject {
    explicit File(Descriptor descriptor) : descriptor(std::move(descriptor)) {}
    const Descriptor descriptor;
};

int DescriptorOf(HANDLE file) { return static_cast<File*>(static_cast<KernelObject*>(file))->descriptor.Number(); }

// Passes a result on, and leaves the reason of a failure for GetLastError.
bool Check(bool succeeded) {
    if (succeeded) return true;
    SetLastError(errno == ENOSPC || errno == EDQUOT ? ERROR_DISK_FULL
                 : errno == ELOOP                   ? ERROR_STOPPED_ON_SYMLINK
                                                    : ERROR_ACCESS_DENIED);
    return false;
}

// Whether a test wants this call to fail, as for a lack of rights.
bool IsDenied(const char* function) {
    if (!MustFail(function)) return false;
    errno = EACCES;
    return true;
}

// Programs for Windows expect to open many thousand files, and that a file which can't grow is a failed write.
void LiftLimits() {
    [[maybe_unused]] static const bool lifted = [] {
        std::signal(SIGXFSZ, SIG_IGN);
        constexpr rlim_t plenty = 65536;
        rlimit files;
        if (getrlimit(RLIMIT_NOFILE, &files) != 0) return false;
        files.rlim_cur = std::max(files.rlim_cur, std::min(files.rlim_max, plenty));
        return setrlimit(RLIMIT_NOFILE, &files) == 0;
    }();
}

Descriptor OpenForChange(const char16_t* path, int flags, mode_t mode) {
    const auto place = OpenPlace(path);
    return Descriptor(place ? openat(place->folder.Number(), place->name.c_str(), flags | O_NOFOLLOW, mode) : -1);
}

// A file that is to be changed must have no other name, which may lie anywhere.
bool MayOpen(const Descriptor& file, bool changes) {
    struct stat state;
    errno = EACCES;
    return fstat(file.Number(), &state) == 0 && S_ISREG(state.st_mode) && (!changes || state.st_nlink <= 1);
}

// Moves all of the bytes, in as many steps as the system takes. Fewer at the end of the file; -1 on failure.
template <class Bytes, class Step>
int64_t MoveBytes(Step step, int descriptor, Bytes* bytes, size_t size) {
    size_t moved = 0;
    while (moved < size) {
        const ssize_t count = step(descriptor, bytes + moved, size - moved);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return -1;
        if (count == 0) break;
        moved += static_cast<size_t>(count);
    }
    return static_cast<int64_t>(moved);
}

DWORD CopyPath(const std::u16string& path, DWORD size, char16_t* buffer) {
    if (path.size() >= size) return static_cast<DWORD>(path.size() + 1);
    std::ranges::copy(path, buffer);
    buffer[path.size()] = 0;
    return static_cast<DWORD>(path.size());
}

// A new name is on the disk only when its folder is.
void FlushFolder(const Descriptor& folder) {
    const Descriptor readable(openat(folder.Number(), ".", O_RDONLY | O_CLOEXEC));
    if (readable.IsOpen()) fsync(readable.Number());
}

}  // namespace

HANDLE CreateFileW(const char16_t* path, DWORD access, DWORD, void*, DWORD disposition, DWORD attributes, HANDLE) {
    LiftLimits();
    // Opening a pipe would wait for its other end. To a plain file O_NONBLOCK means nothing.
    int flags = O_CLOEXEC | O_NONBLOCK | O_NOCTTY;
    flags |= access & GENERIC_WRITE ? access & GENERIC_READ ? O_RDWR : O_WRONLY : O_RDONLY;
    if (disposition != OPEN_EXISTING) flags |= O_CREAT | (disposition == CREATE_NEW ? O_EXCL : 0);
    const bool changes = access & GENERIC_WRITE || disposition != OPEN_EXISTING;
    const mode_t mode = attributes & FILE_ATTRIBUTE_TEMPORARY ? 0600 : 0666;

    Descriptor file = IsDenied("CreateFileW") ? Descriptor()
                      : changes               ? OpenForChange(path, flags, mode)
                                              : Descriptor(OpenExistingFile(path, flags));
    if (!Check(file.IsOpen() && MayOpen(file, changes) &&
               (disposition != CREATE_ALWAYS || ftruncate(file.Number(), 0) == 0))) {
        return INVALID_HANDLE_VALUE;
    }
    return static_cast<KernelObject*>(new File(std::move(file)));
}

BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, void*) {
    const int64_t count =
        MustFail("ReadFile") ? -1 : MoveBytes(::read, DescriptorOf(file), static_cast<char*>(buffer), size);
    *read = static_cast<DWORD>(std::max<int64_t>(count, 0));
    return count >= 0;
}

BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void*) {
    const int64_t count =
        IsDenied("WriteFile") ? -1 : MoveBytes(::write, DescriptorOf(file), static_cast<const char*>(data), size);
    *written = static_cast<DWORD>(std::max<int64_t>(count, 0));
    return Check(count >= 0);
}

BOOL FlushFileBuffers(HANDLE file) { return Check(!IsDenied("FlushFileBuffers") && fsync(DescriptorOf(file)) == 0); }

BOOL GetFileSizeEx(HANDLE file, int64_t* size) {
    struct stat state;
    if (fstat(DescriptorOf(file), &state) != 0) return false;
    *size = state.st_size;
    return true;
}

BOOL SetFilePointerEx(HANDLE file, int64_t distance, int64_t* position, DWORD origin) {
    const int whence = origin == FILE_BEGIN ? SEEK_SET : origin == FILE_CURRENT ? SEEK_CUR : SEEK_END;
    const off_t reached = MustFail("SetFilePointerEx") ? -1 : lseek(DescriptorOf(file), distance, whence);
    if (reached < 0) return false;
    if (position) *position = reached;
    return true;
}

BOOL DeleteFileW(const char16_t* path) {
    const auto place = OpenPlace(path);
    struct stat state;
    return place && fstatat(place->folder.Number(), place->name.c_str(), &state, AT_SYMLINK_NOFOLLOW) == 0 &&
           (S_ISREG(state.st_mode) || S_ISLNK(state.st_mode)) &&
           unlinkat(place->folder.Number(), place->name.c_str(), 0) == 0;
}

BOOL MoveFileExW(const char16_t* path, const char16_t* newPath, DWORD flags) {
    const auto from = IsDenied("MoveFileExW") ? std::nullopt : OpenPlace(path);
    const auto to = from ? OpenPlace(newPath) : std::nullopt;
    const unsigned mode = flags & MOVEFILE_REPLACE_EXISTING ? 0 : RENAME_NOREPLACE;
    if (!Check(to && renameat2(from->folder.Number(), from->name.c_str(), to->folder.Number(), to->name.c_str(),
                               mode) == 0)) {
        return false;
    }
    if (flags & MOVEFILE_WRITE_THROUGH) FlushFolder(to->folder);
    return true;
}

BOOL CreateDirectoryW(const char16_t* path, void*) {
    const auto place = IsDenied("CreateDirectoryW") ? std::nullopt : OpenPlace(path);
    return Check(place && mkdirat(place->folder.Number(), place->name.c_str(), 0777) == 0);
}

BOOL GetDiskFreeSpaceExW(const char16_t* folder, uint64_t* available, uint64_t*, uint64_t*) {
    struct statvfs disk;
    // Some file systems, such as remote ones, don't tell: for them every figure is 0.
    if (statvfs(HostPath(folder).c_str(), &disk) != 0 || disk.f_blocks == 0) return false;
    *available = MustFail("GetDiskFreeSpaceExW") ? 0 : uint64_t{disk.f_bavail} * disk.f_frsize;
    return true;
}

BOOL SetCurrentDirectoryW(const char16_t* path) { return chdir(HostPath(path).c_str()) == 0; }

DWORD GetCurrentDirectoryW(DWORD size, char16_t* path) {
    std::error_code error;
    return CopyPath(WindowsPath(std::filesystem::current_path(error).string()), size, path);
}

DWORD GetTempPathW(DWORD size, char16_t* path) { return CopyPath(WindowsPath(TemporaryFolder().string()), size, path); }

UINT GetTempFileNameW(const char16_t* folder, const char16_t* prefix, UINT, char16_t* path) {
    constexpr std::string_view extension = ".tmp";
    std::string host = HostPath(folder) + "/" + Utf16ToUtf8(prefix) + "XXXXXX" + std::string(extension);
    const int descriptor = mkostemps(host.data(), extension.size(), O_CLOEXEC);
    if (descriptor < 0) return 0;
    close(descriptor);
    const std::u16string name = WindowsPath(std::filesystem::path(host).lexically_normal().string());
    constexpr DWORD room = 260;
    return CopyPath(name, room, path) < room;
}

static const Export exports[] = {
    {"CreateFileW", CreateFileW},
    {"DeleteFileW", DeleteFileW},
    {"GetCurrentDirectoryW", GetCurrentDirectoryW},
    {"GetFileSizeEx", GetFileSizeEx},
    {"GetTempFileNameW", GetTempFileNameW},
    {"GetTempPathW", GetTempPathW},
    {"ReadFile", ReadFile},
    {"SetCurrentDirectoryW", SetCurrentDirectoryW},
    {"SetFilePointerEx", SetFilePointerEx},
    {"WriteFile", WriteFile},
};
extern const ExportTable fileExports{"kernel32.dll", exports};

}  // namespace win
