#include "files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "failures.h"
#include "modules.h"
#include "paths.h"
#include "unicode.h"

namespace win {

namespace {

struct File : KernelObject {
    explicit File(int descriptor) : descriptor(descriptor) {}
    ~File() override { close(descriptor); }
    const int descriptor;
};

int DescriptorOf(HANDLE file) { return static_cast<File*>(static_cast<KernelObject*>(file))->descriptor; }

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
void FlushFolder(const std::filesystem::path& folder) {
    const int descriptor = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor >= 0) fsync(File(descriptor).descriptor);
}

}  // namespace

HANDLE CreateFileW(const char16_t* path, DWORD access, DWORD, void*, DWORD disposition, DWORD attributes, HANDLE) {
    if (MustFail("CreateFileW")) return INVALID_HANDLE_VALUE;
    int flags = O_CLOEXEC | (access & GENERIC_WRITE ? access & GENERIC_READ ? O_RDWR : O_WRONLY : O_RDONLY);
    const mode_t mode = attributes & FILE_ATTRIBUTE_TEMPORARY ? 0600 : 0666;
    const int descriptor =
        disposition == OPEN_EXISTING
            ? OpenExistingFile(path, flags)
            : open(HostPath(path).c_str(), flags | O_CREAT | (disposition == CREATE_NEW ? O_EXCL : O_TRUNC), mode);
    if (descriptor < 0) return INVALID_HANDLE_VALUE;
    KernelObject* file = new File(descriptor);
    struct stat state;
    if (fstat(descriptor, &state) != 0 || S_ISDIR(state.st_mode)) {
        delete file;
        return INVALID_HANDLE_VALUE;
    }
    return file;
}

BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, void*) {
    const int64_t count =
        MustFail("ReadFile") ? -1 : MoveBytes(::read, DescriptorOf(file), static_cast<char*>(buffer), size);
    *read = static_cast<DWORD>(std::max<int64_t>(count, 0));
    return count >= 0;
}

BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void*) {
    const int64_t count =
        MustFail("WriteFile") ? -1 : MoveBytes(::write, DescriptorOf(file), static_cast<const char*>(data), size);
    *written = static_cast<DWORD>(std::max<int64_t>(count, 0));
    return count >= 0;
}

BOOL FlushFileBuffers(HANDLE file) { return !MustFail("FlushFileBuffers") && fsync(DescriptorOf(file)) == 0; }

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

// Deletes only plain files: never a device or a pipe, which a program may have been told to write to.
BOOL DeleteFileW(const char16_t* path) {
    const std::string host = HostPath(path);
    std::error_code error;
    return std::filesystem::is_regular_file(host, error) && unlink(host.c_str()) == 0;
}

BOOL MoveFileExW(const char16_t* path, const char16_t* newPath, DWORD flags) {
    if (MustFail("MoveFileExW")) return false;
    const std::filesystem::path target = HostPath(newPath);
    const unsigned mode = flags & MOVEFILE_REPLACE_EXISTING ? 0 : RENAME_NOREPLACE;
    if (renameat2(AT_FDCWD, HostPath(path).c_str(), AT_FDCWD, target.c_str(), mode) != 0) return false;
    if (flags & MOVEFILE_WRITE_THROUGH) FlushFolder(target.parent_path());
    return true;
}

BOOL CreateDirectoryW(const char16_t* path, void*) {
    return !MustFail("CreateDirectoryW") && mkdir(HostPath(path).c_str(), 0777) == 0;
}

BOOL GetDiskFreeSpaceExW(const char16_t* folder, uint64_t* available, uint64_t*, uint64_t*) {
    struct statvfs disk;
    if (statvfs(HostPath(folder).c_str(), &disk) != 0) return false;
    *available = MustFail("GetDiskFreeSpaceExW") ? 0 : uint64_t{disk.f_bavail} * disk.f_frsize;
    return true;
}

BOOL SetCurrentDirectoryW(const char16_t* path) { return chdir(HostPath(path).c_str()) == 0; }

DWORD GetCurrentDirectoryW(DWORD size, char16_t* path) {
    std::error_code error;
    return CopyPath(WindowsPath(std::filesystem::current_path(error).string()), size, path);
}

DWORD GetTempPathW(DWORD size, char16_t* path) {
    std::error_code error;
    return CopyPath(WindowsPath((std::filesystem::temp_directory_path(error) / "").string()), size, path);
}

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
