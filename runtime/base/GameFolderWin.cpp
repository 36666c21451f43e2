// Changing the files of the game folder, which the library only reads.
#include <utility>

#include "GameFolder.h"
#include "TextConvert.h"
#include "files.h"

namespace {

win::HANDLE claim = nullptr;

std::u16string WidePath(std::string_view name) { return Utf8ToWide(gameFolders.game + std::string(name)); }

std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

class OutputFile {
public:
    OutputFile(const std::u16string& path, win::DWORD disposition)
        : handle_(win::CreateFileW(path.c_str(), win::GENERIC_WRITE, 0, nullptr, disposition,
                                   win::FILE_ATTRIBUTE_NORMAL, nullptr)) {}
    ~OutputFile() {
        if (IsOpen()) win::CloseHandle(handle_);
    }
    OutputFile(const OutputFile&) = delete;
    OutputFile& operator=(const OutputFile&) = delete;

    bool Append(std::span<const uint8_t> bytes) {
        win::DWORD written = 0;
        return IsOpen() && win::SetFilePointerEx(handle_, 0, nullptr, win::FILE_END) &&
               win::WriteFile(handle_, bytes.data(), static_cast<win::DWORD>(bytes.size()), &written, nullptr) &&
               written == bytes.size();
    }
    bool Flush() { return win::FlushFileBuffers(handle_); }

private:
    bool IsOpen() const { return handle_ != win::INVALID_HANDLE_VALUE; }

    const win::HANDLE handle_;
};

// False when a link on the way leads out of the game. Other failures show when the file is made.
bool MakeFoldersOf(std::string_view name) {
    for (size_t end = 0; (end = name.find_first_of("/\\", end)) != name.npos; ++end) {
        const bool made = win::CreateDirectoryW(WidePath(name.substr(0, end)).c_str(), nullptr);
        if (!made && win::GetLastError() == win::ERROR_STOPPED_ON_SYMLINK) return false;
    }
    return true;
}

bool DiskLacksRoomFor(size_t bytes) {
    uint64_t available = 0;
    return win::GetDiskFreeSpaceExW(WidePath(".").c_str(), &available, nullptr, nullptr) && available < bytes;
}

bool WriteNewFile(const std::u16string& path, std::span<const uint8_t> bytes) {
    win::DeleteFileW(path.c_str());  // left by a crash
    OutputFile file(path, win::CREATE_NEW);
    return file.Append(bytes) && file.Flush();
}

bool Replace(const std::u16string& path, const std::u16string& newPath) {
    return win::MoveFileExW(path.c_str(), newPath.c_str(),
                            win::MOVEFILE_REPLACE_EXISTING | win::MOVEFILE_WRITE_THROUGH);
}

}  // namespace

bool EnterGameFolder() { return win::SetCurrentDirectoryW(WidePath(".").c_str()) && win::ConfineChanges(u"."); }

void LeaveGameFolder() {
    win::ConfineChanges(nullptr);
    if (claim) win::CloseHandle(std::exchange(claim, nullptr));
}

bool ClaimGameFolder() {
    if (claim) win::CloseHandle(claim);
    claim = win::CreateMutexW(nullptr, true, WidePath({}).c_str());
    return win::GetLastError() != win::ERROR_ALREADY_EXISTS;
}

WriteResult WriteGameFile(std::string_view name, std::span<const uint8_t> bytes) {
    if (!StaysInGameFolder(name)) return WriteResult::OutsideGame;
    if (bytes.size() > largestGameFile) return WriteResult::Failed;
    if (DiskLacksRoomFor(bytes.size())) return WriteResult::NoSpace;
    if (!MakeFoldersOf(name)) return WriteResult::OutsideGame;
    const std::u16string path = WidePath(name), beside = path + u".new";
    if (WriteNewFile(beside, bytes) && Replace(beside, path)) return WriteResult::Done;
    const win::DWORD error = win::GetLastError();
    win::DeleteFileW(beside.c_str());
    return error == win::ERROR_STOPPED_ON_SYMLINK ? WriteResult::OutsideGame
           : error == win::ERROR_DISK_FULL        ? WriteResult::NoSpace
                                                  : WriteResult::Failed;
}

WriteResult WriteGameFile(std::string_view name, std::string_view text) { return WriteGameFile(name, BytesOf(text)); }

bool AppendToGameFile(std::string_view name, std::string_view text) {
    if (!StaysInGameFolder(name)) return false;
    return OutputFile(WidePath(name), GameFileExists(name) ? win::OPEN_EXISTING : win::CREATE_NEW)
        .Append(BytesOf(text));
}

bool DeleteGameFile(std::string_view name) {
    return StaysInGameFolder(name) && win::DeleteFileW(WidePath(name).c_str());
}

bool SetGameFileAside(std::string_view name, std::string_view ending) {
    if (!StaysInGameFolder(name)) return false;
    const std::string first = std::string(name).append(ending);
    std::string free = first;
    for (int number = 2; GameFileExists(free); ++number) free = first + std::to_string(number);
    return Replace(WidePath(name), WidePath(free));
}
