// Loose files: reading, finding and writing them, and the current directory.
#include <algorithm>
#include <utility>

#include "QzReaderThread.h"
#include "QzStream.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

// The classic limit of a Windows path with its terminator, and the room that GetTempFileName
// expects.
constexpr size_t usualPathRoom = 260;

struct HandleCloser {
    void operator()(void* file) const { WinApi().CloseHandle(file); }
};
using FileHolder = std::unique_ptr<void, HandleCloser>;

// Null when the file can't be opened.
win::HANDLE OpenFile(const std::u16string& path, win::DWORD access, win::DWORD share, win::DWORD disposition,
                     win::DWORD attributes = win::FILE_ATTRIBUTE_NORMAL) {
    const win::HANDLE file = WinCreateFile(path.c_str(), access, share, nullptr, disposition, attributes, nullptr);
    // Null takes the place of the system's invalid value, because a FileHolder skips its closer
    // only for null.
    return file == win::INVALID_HANDLE_VALUE ? nullptr : file;
}

// Moves the bytes in as many calls as it takes. Gives how many were moved; fewer after a call that fell short.
template <class Bytes, class Move>
size_t MoveInParts(Bytes* bytes, size_t size, Move move) {
    // The system takes sizes of 32 bits, so a larger one would be cut off. 2.5 GiB go as parts of
    // 1, 1 and 0.5 GiB.
    constexpr size_t mostAtOnce = 1 << 30;
    size_t moved = 0;
    while (moved < size) {
        const auto part = static_cast<win::DWORD>(std::min(size - moved, mostAtOnce));
        win::DWORD count = 0;
        const bool good = move(bytes + moved, part, &count);
        moved += count;
        // A read that succeeds but gives fewer bytes has met the end of the file. Its bytes are
        // counted before the loop stops.
        if (!good || count < part) break;
    }
    return moved;
}

// Reads a file and remembers where the system's file pointer stands, so that reads which follow
// each other need no seek.
class PlainFileStream : public SizedStream {
public:
    PlainFileStream(FileHolder file, int64_t size) : SizedStream(static_cast<uint64_t>(size)), file_(std::move(file)) {}

protected:
    size_t ReadAt(uint64_t position, void* buffer, size_t size) override {
        if (position != filePosition_ &&
            !WinApi().SetFilePointerEx(file_.get(), static_cast<int64_t>(position), nullptr, win::FILE_BEGIN)) {
            return 0;
        }
        const size_t read = MoveInParts(static_cast<uint8_t*>(buffer), size, [&](auto* to, auto part, auto* count) {
            return WinApi().ReadFile(file_.get(), to, part, count, nullptr);
        });
        // After a short read the pointer isn't relied on. The unknown position matches no real
        // one, so the next read seeks first.
        filePosition_ = read == size ? position + read : unknownPosition;
        return read;
    }

private:
    static constexpr uint64_t unknownPosition = UINT64_MAX;
    FileHolder file_;
    uint64_t filePosition_ = 0;
};

std::unique_ptr<DataStream> OpenDirectly(const std::u16string& path) {
    FileHolder file(OpenFile(path, win::GENERIC_READ, win::FILE_SHARE_READ, win::OPEN_EXISTING));
    int64_t size = 0;
    // When the size can't be found, the holder closes the file on the way out.
    if (!file || !WinApi().GetFileSizeEx(file.get(), &size)) return nullptr;
    return std::make_unique<PlainFileStream>(std::move(file), size);
}

std::unique_ptr<DataStream> OpenPlainFileStream(const std::u16string& path, OpenFlags flags) {
    auto file = OpenDirectly(path);  // a file that isn't there is worth no line in the log: an archive may have it
    if (!file || !(flags.cached || flags.asynchronous)) return file;
    // Caching and asynchronous reading both need the reader thread, which takes over the plain
    // stream. The result is null when that can't be set up.
    return ReadOnThread(std::move(file), flags);
}

// The high half is widened before the shift, since a 32-bit value can't be shifted by 32. Halves
// of 1 and 5 give 4294967301.
uint64_t Join(const win::FILETIME& time) { return uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime; }

FindInfo ConvertFindData(const win::WIN32_FIND_DATAW& data) {
    return {.name = data.cFileName,
            .isDirectory = (data.dwFileAttributes & win::FILE_ATTRIBUTE_DIRECTORY) != 0,
            .size = static_cast<int64_t>(uint64_t{data.nFileSizeHigh} << 32 | data.nFileSizeLow),
            .created = ConvertFileTimeToLocalDate(Join(data.ftCreationTime)),
            .written = ConvertFileTimeToLocalDate(Join(data.ftLastWriteTime))};
}

std::vector<FindInfo> PlainFind(const std::u16string& pattern) {
    win::WIN32_FIND_DATAW data;
    const win::HANDLE find = WinFindFirstFile(pattern.c_str(), &data);
    if (find == win::INVALID_HANDLE_VALUE) return {};
    std::vector<FindInfo> found;
    // Opening the search already delivers the first entry, so it is stored before the next one is
    // asked for.
    do {
        found.push_back(ConvertFindData(data));
    } while (WinFindNextFile(find, &data));
    WinApi().FindClose(find);
    return found;
}

// Asks a function that fills a buffer with a path, and again with the room it wants.
template <class Function>
std::u16string AskForPath(Function function) {
    std::u16string path(usualPathRoom, u'\0');
    win::DWORD length = function(static_cast<win::DWORD>(path.size()), path.data());
    // A length that fits leaves out the terminator, but the room asked for includes it. A path of
    // 300 characters first gives 301, then 300 from the second call.
    if (length > path.size()) {
        path.resize(length);
        length = function(length, path.data());
    }
    // A failure gives length 0 and so an empty path. The minimum matters when the path has grown
    // between the two calls and the length again exceeds the room.
    path.resize(std::min<size_t>(length, path.size()));
    return path;
}

}  // namespace

const StreamFunctions plainStreamFunctions = {
    .Open = OpenPlainFileStream, .ChangeDir = SetCurrentDir, .GetDir = GetCurrentDir, .Find = PlainFind};

int SetCurrentDir(const std::u16string& path) { return WinSetCurrentDirectory(path.c_str()) ? 0 : -1; }

std::u16string GetCurrentDir() { return AskForPath(WinGetCurrentDirectory); }

// Asks the directory instead of opening the file, so it also works while another program holds the
// file locked.
std::optional<FileStamp> GetFileStamp(const std::u16string& path) {
    win::WIN32_FIND_DATAW data;
    const win::HANDLE find = WinFindFirstFile(path.c_str(), &data);
    if (find == win::INVALID_HANDLE_VALUE) return std::nullopt;
    WinApi().FindClose(find);
    return FileStamp{.size = ConvertFindData(data).size, .written = Join(data.ftLastWriteTime)};
}

DateData ConvertFileTimeToLocalDate(uint64_t fileTime) {
    const win::FILETIME time = {.dwLowDateTime = static_cast<win::DWORD>(fileTime),
                                .dwHighDateTime = static_cast<win::DWORD>(fileTime >> 32)};
    win::FILETIME localTime;
    win::SYSTEMTIME date{};
    // The conversion uses the daylight saving offset in force now, not the one at the time of the
    // file. A summer file can therefore show another hour in winter.
    if (!WinApi().FileTimeToLocalFileTime(&time, &localTime) || !WinApi().FileTimeToSystemTime(&localTime, &date)) {
        return {};
    }
    return {date.wYear, date.wMonth, date.wDay, date.wHour, date.wMinute, date.wSecond};
}

// An existing file is emptied, and the share mode of 0 keeps others from opening it until it is
// closed. If opening fails, the handle is null and Write, Seek and Close give -1.
WriteOnlyFile::WriteOnlyFile(const std::u16string& path)
    : WriteOnlyFile(OpenFile(path, win::GENERIC_WRITE, 0, win::CREATE_ALWAYS)) {}

// The handle moves over, so closing the old object can't close the file under the new one.
WriteOnlyFile::WriteOnlyFile(WriteOnlyFile&& other) noexcept
    : file_(std::exchange(other.file_, nullptr)), failed_(other.failed_) {}

int WriteOnlyFile::Write(const void* data, size_t size, size_t* written) {
    const size_t moved =
        !file_ ? 0 : MoveInParts(static_cast<const uint8_t*>(data), size, [&](auto* from, auto part, auto* count) {
            return WinApi().WriteFile(file_, from, part, count, nullptr);
        });
    if (written) *written = moved;
    // An empty write to an open file succeeds. Without a file it fails, even though 0 bytes were
    // wanted and 0 were moved.
    if (moved == size && file_) return 0;
    failed_ = true;
    return -1;
}

int WriteOnlyFile::Seek(int64_t offset, SeekOrigin origin) {
    // The origin goes to the system as a plain number, so the enum must keep the system's values.
    static_assert(static_cast<win::DWORD>(SeekOrigin::End) == win::FILE_END);
    if (file_ && WinApi().SetFilePointerEx(file_, offset, nullptr, static_cast<win::DWORD>(origin))) return 0;
    failed_ = true;
    return -1;
}

// One failed Write or Seek makes this give -1 even if closing succeeds, so a caller can write
// everything and check once here. A second Close also gives -1.
int WriteOnlyFile::Close() {
    if (!file_) return -1;
    const bool closed = WinApi().CloseHandle(std::exchange(file_, nullptr));
    return closed && !failed_ ? 0 : -1;
}

int DeleteFileByPath(const std::u16string& path) {
    // The result is dropped, so a file that wasn't there counts as deleted.
    WinDeleteFile(path.c_str());
    return 0;
}

std::optional<TempFile> CreateTempFile(std::u16string_view extension) {
    const std::u16string folder = AskForPath(WinGetTempPath);
    char16_t unique[usualPathRoom];
    // With 0 as the number, the system picks a free name and creates an empty file under it. That
    // is why the file already exists when no extension is wanted.
    if (!WinGetTempFileName(folder.c_str(), u"tmp", 0, unique)) return std::nullopt;
    std::u16string path = unique;
    // The empty file stays and keeps the name for the one with the extension. That one must be new: whatever waits
    // there already is somebody else's.
    if (!extension.empty()) path.append(u".").append(extension);
    // The extension is added to the whole name: "tmp1A.tmp" with "wav" becomes "tmp1A.tmp.wav".
    // The temporary attribute is a hint for the system's caching and deletes nothing.
    const win::HANDLE file =
        OpenFile(path, win::GENERIC_WRITE, 0, extension.empty() ? win::OPEN_EXISTING : win::CREATE_NEW,
                 win::FILE_ATTRIBUTE_TEMPORARY);
    if (!file) return std::nullopt;
    return TempFile{.path = std::move(path), .file = WriteOnlyFile(file)};
}

}  // namespace qz
