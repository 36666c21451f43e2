#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "QzFile.h"

// Every file that the library reads goes through one table of functions. The default tables read loose files and
// archives; a program that keeps its files elsewhere installs its own.
namespace qz {

enum class SeekOrigin { Start, Current, End };

// What pictures, sounds and movies are read from: a loose file, a file of an archive, or a memory image.
class DataStream {
public:
    virtual ~DataStream() = default;
    virtual int64_t Tell() = 0;
    virtual int Seek(int64_t offset, SeekOrigin origin) = 0;                  // 0; stops at either end of the data
    virtual size_t Read(void* buffer, size_t elementSize, size_t count) = 0;  // the whole elements read
    virtual bool Eof() = 0;                                                   // true once a read has met the end
    virtual bool IdleCheck() { return true; }  // false while an asynchronous read is on its way
    virtual bool IsInArchive() { return false; }
};

struct OpenFlags {
    bool cached = false;  // the stream reads ahead while nobody asks for anything

    // A read returns at once, with the count that it is going to read. The bytes are there when IdleCheck gives true,
    // and after the next read, a seek or the stream's destruction.
    bool asynchronous = false;

    bool onlyMeasured = false;  // nothing will be read, so that a packed file needn't be unpacked
};

struct FindInfo {
    std::u16string name;
    bool isDirectory = false;
    int64_t size = 0;
    DateData created, written;
};

// Any thread may call `Open`. `GetDir` must not log, because the log calls it to find its own folder.
template <class Text, class Found>
struct StreamFunctionsOf {
    std::unique_ptr<DataStream> (*Open)(const Text& path, OpenFlags flags);  // null when that fails
    int (*ChangeDir)(const Text& path);                                      // 0, or -1
    Text (*GetDir)();
    std::vector<Found> (*Find)(const Text& pattern);  // what matches in one folder
    bool operator==(const StreamFunctionsOf&) const = default;
};
using StreamFunctions = StreamFunctionsOf<std::u16string, FindInfo>;
using StreamFunctionsAnsi = StreamFunctionsOf<std::string, FileInfo>;  // in the narrow char code

// Copies the table and gives 0. Null installs the default one, with archives or without, and so does the library's
// start.
int SetStreamFunctions(const StreamFunctions* functions);
int SetStreamFunctionsAnsi(const StreamFunctionsAnsi* functions);

const StreamFunctions& GetStreamFunctions();
bool IsDefaultStreamFunctions();

}  // namespace qz
