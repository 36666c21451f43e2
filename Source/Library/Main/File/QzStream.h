#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "QzStreamFunctions.h"

// Streams, paths and files for writing, as the library itself uses them. Paths are UTF-16.
namespace qz {

// The base of streams whose size is known; it keeps the position. A last, partial element stays unread.
class SizedStream : public DataStream {
public:
    int64_t Tell() override { return static_cast<int64_t>(position_); }
    int Seek(int64_t offset, SeekOrigin origin) override;  // stops at both ends; -1 for an unknown origin
    size_t Read(void* buffer, size_t elementSize, size_t count) override;
    bool Eof() override { return eof_; }

protected:
    explicit SizedStream(uint64_t size) : size_(size) {}
    uint64_t Left() const { return size_ - position_; }

    // Reads at the position and moves on. A read that wants bytes and gets none has met the end.
    size_t ReadBytes(void* buffer, uint64_t size);
    virtual size_t ReadAt(uint64_t position, void* buffer, size_t size) = 0;

private:
    bool eof_ = false;
    uint64_t size_;
    uint64_t position_ = 0;
};

// A stream over a memory image that somebody else owns. A read with less than one element left copies the rest and
// gives 1.
class MemoryStream : public SizedStream {
public:
    explicit MemoryStream(std::span<const uint8_t> data) : SizedStream(data.size()), data_(data) {}
    int Seek(int64_t offset, SeekOrigin origin) override;  // an unknown origin leads to the start
    size_t Read(void* buffer, size_t elementSize, size_t count) override;
    std::span<const uint8_t> Data() const { return data_; }

protected:
    size_t ReadAt(uint64_t position, void* buffer, size_t size) override;

private:
    std::span<const uint8_t> data_;
};

extern const StreamFunctions plainStreamFunctions;    // loose files alone
extern const StreamFunctions archiveStreamFunctions;  // archives look like folders

// These three call the installed table of stream functions.
inline std::unique_ptr<DataStream> StreamOpen(const std::u16string& path, OpenFlags flags = {}) {
    return GetStreamFunctions().Open(path, flags);
}
inline int StreamChangeDir(const std::u16string& path) { return GetStreamFunctions().ChangeDir(path); }
inline std::u16string StreamGetCurrentDir() { return GetStreamFunctions().GetDir(); }

uint64_t MeasureStream(DataStream& stream);  // its size; leaves the stream at its start

// The whole file; nothing when it can't be opened or read.
std::optional<std::vector<uint8_t>> ReadWholeFile(const std::u16string& path);
std::optional<std::vector<uint8_t>> ReadWholeFile(DataStream& stream);  // from its start

// The process's current directory. Setting it gives 0 or -1.
int SetCurrentDir(const std::u16string& path);
std::u16string GetCurrentDir();

// An absolute path with "\\" between its elements, taken from `directory` or else the table's current one.
std::u16string MakeFullPath(std::u16string_view path, const std::u16string* directory = nullptr);
std::string MakeFullPathAnsi(std::string_view path, const char* directory = nullptr);

struct DirAndFileName {
    std::u16string_view directory, fileName;
};
DirAndFileName SplitDirAndFileName(std::u16string_view path);

struct FileNameAndExt {
    std::u16string_view baseName, extension;
};
FileNameAndExt SplitFileNameAndExt(std::u16string_view path);  // of the last element alone

// A file for writing. A failed or short write is a failure.
class WriteOnlyFile {
public:
    explicit WriteOnlyFile(const std::u16string& path);  // replaces the file
    explicit WriteOnlyFile(win::HANDLE file) : file_(file) {}
    ~WriteOnlyFile() { Close(); }
    WriteOnlyFile(WriteOnlyFile&& other) noexcept;
    WriteOnlyFile& operator=(WriteOnlyFile&&) = delete;

    bool IsOpen() const { return file_ != nullptr; }
    int Write(const void* data, size_t size, size_t* written = nullptr);
    int Seek(int64_t offset, SeekOrigin origin);
    int Close();  // -1 also when an earlier write failed

private:
    win::HANDLE file_ = nullptr;
    bool failed_ = false;
};
int DeleteFileByPath(const std::u16string& path);  // 0

// A new file in the folder for temporary files, whose name ends in `extension` when one is given.
struct TempFile {
    std::u16string path;
    WriteOnlyFile file;
};
std::optional<TempFile> CreateTempFile(std::u16string_view extension = {});

// A loose file's size and time, to notice that it has changed. Nothing when there is no such file.
struct FileStamp {
    int64_t size = 0;
    uint64_t written = 0;
    bool operator==(const FileStamp&) const = default;
};
std::optional<FileStamp> GetFileStamp(const std::u16string& path);

// A time as files carry it (100 ns units since 1601, universal time) in local time.
DateData ConvertFileTimeToLocalDate(uint64_t fileTime);

// Steps of the library's start and end. Files can be read before the start as well.
int InitializeFileHandles();
int TerminateFileHandles();
int TerminateArchiveLayer();  // closes every archive

}  // namespace qz
