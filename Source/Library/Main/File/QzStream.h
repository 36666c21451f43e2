#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "QzTypes.h"

// Every file that the library reads goes through one table of functions. The table in force decides whether archives
// look like folders. Paths are UTF-16.
namespace qz {

struct FindInfo {
    std::u16string name;
    bool isDirectory = false;
    int64_t size = 0;
    DateData created;
    DateData written;
};

enum class SeekOrigin { Start, Current, End };

struct StreamFunctions {
    intptr_t (*Open)(const char16_t* path, bool useCache, bool blockRead, bool asynchronous);  // 0 on failure
    int (*Close)(intptr_t stream);
    int64_t (*Tell)(intptr_t stream);
    int (*Seek)(intptr_t stream, int64_t offset, SeekOrigin origin);
    size_t (*Read)(void* buffer, size_t elementSize, size_t count, intptr_t stream);  // whole elements read
    int (*Eof)(intptr_t stream);        // not 0 once a read has hit the end
    int (*IdleCheck)(intptr_t stream);  // 0 while an asynchronous read runs
    int (*IsInArchive)(intptr_t stream);
    int (*ChangeDir)(const char16_t* path);
    std::u16string (*GetDir)();
    intptr_t (*FindFirst)(const char16_t* pattern, FindInfo* info);  // -1 on failure; info may be null
    int (*FindNext)(intptr_t find, FindInfo* info);                  // -1 when there is no more
    int (*FindClose)(intptr_t find);
};

// The table in force. Null installs the default one.
int SetStreamFunctions(const StreamFunctions* functions);
const StreamFunctions& GetStreamFunctions();

// What picture and sound readers read from: a file through the table in force, or a memory image.
class DataStream {
public:
    virtual ~DataStream() = default;
    virtual int64_t Tell() = 0;
    virtual int Seek(int64_t offset, SeekOrigin origin) = 0;
    virtual size_t Read(void* buffer, size_t elementSize, size_t count) = 0;
    virtual bool Eof() = 0;
    virtual bool IdleCheck() { return true; }
};

// A read cursor over a memory image that somebody else owns. A read with less than one element left copies the rest
// and gives 1.
class MemoryStream : public DataStream {
public:
    explicit MemoryStream(std::span<const uint8_t> data) : data_(data) {}
    int64_t Tell() override { return static_cast<int64_t>(position_); }
    int Seek(int64_t offset, SeekOrigin origin) override;
    size_t Read(void* buffer, size_t elementSize, size_t count) override;
    bool Eof() override { return eof_; }
    std::span<const uint8_t> Data() const { return data_; }

private:
    std::span<const uint8_t> data_;
    size_t position_ = 0;
    bool eof_ = false;
};

// The whole file, loose or from an archive; false when it can't be opened or read.
bool ReadWholeFile(const char16_t* path, std::vector<uint8_t>& data);

// An absolute path with "\\" between its elements, from `directory` or else the current one.
std::u16string MakeFullPath(std::u16string_view path, const std::u16string* directory = nullptr);

// Files for writing. Each returns 0 or -1; a failed or short write is a failure.
class WriteOnlyFile {
public:
    explicit WriteOnlyFile(const char16_t* path);  // replaces the file
    ~WriteOnlyFile();
    WriteOnlyFile(const WriteOnlyFile&) = delete;
    WriteOnlyFile& operator=(const WriteOnlyFile&) = delete;

    bool IsOpen() const { return file_ != nullptr; }
    int Write(const void* data, size_t size);
    int Seek(int64_t offset, SeekOrigin origin);
    int Close();  // -1 also when an earlier write failed

private:
    void* file_ = nullptr;
    bool failed_ = false;
};
int DeleteFileByPath(const char16_t* path);

}  // namespace qz
