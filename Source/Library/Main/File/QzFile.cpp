/*
 * Gives callers integer handles for files they read, each handle's record owning one stream from
 * StreamOpen. Opens and reads run directly, or as load jobs on the handle when asynchronous
 * loading is wanted and CanQueueLoads allows it. Opening registers the handle type by itself, so
 * it needs no earlier call. A failed open gives 0, a failed read or measurement -1.
 */
#include "QzFile.h"

#include <algorithm>
#include <climits>

#include "QzASyncLoad.h"
#include "QzChar.h"
#include "QzHandle.h"
#include "QzLog.h"
#include "QzStream.h"
#include "QzSystem.h"

namespace qz {

namespace {

struct FileHandle : HandleHeader {
    static constexpr HandleType type = HandleType::File;
    // Null until the open has run, and still null when it failed.
    std::unique_ptr<DataStream> stream;
};

void DumpFileHandle(FileHandle& file) {
    // The position is taken before measuring and sought again afterwards, so that a dump doesn't
    // disturb the next read.
    const long long position = file.stream->Tell(), size = MeasureStream(*file.stream);
    file.stream->Seek(position, SeekOrigin::Start);
    AddLogFormatUtf16(u"Handle:0x%08x Type:Normal    FileSize:%lld CurrentPos:%lld", file.handle, size, position);
}

int OpenFileReadInto(FileHandle& file, const std::u16string& path, bool asynchronous) {
    file.stream = StreamOpen(path, {.asynchronous = asynchronous});
    return file.stream ? 0 : -1;
}

// A handle outlives its loads, so they may keep its record. One that can't be opened goes when its load ends.
int QueueOpen(FileHandle& file, const std::u16string& path, bool asynchronous) {
    // The full path is made now, since the current folder may have changed when the job runs.
    return AddAsyncLoadJob(file.handle, [&file, full = MakeFullPath(path), asynchronous] {
        const int result = OpenFileReadInto(file, full, asynchronous);
        file.deleteRequested = result < 0;
        return result;
    });
}

// Files can be read before the library's start and by loads, where nobody could wait for another load.
bool CanQueueLoads() { return IsMainThread() && !IsInsideAsyncLoad(); }

}  // namespace

int InitializeFileHandles() {
    constexpr int maximum = 32768;
    if (IsHandleTypeRegistered(HandleType::File)) return -1;
    AddLogTextUtf16(u"ファイルアクセス処理の初期化...");
    RegisterHandleType<FileHandle, DumpFileHandle>(maximum, u"File");
    return AddLogTextUtf16(u"成功\n");
}

int TerminateFileHandles() { return UnregisterHandleType(HandleType::File); }

int OpenFileRead(const char* path, bool asynchronous) {
    return OpenFileReadWide(NarrowToWide(path), asynchronous, GetUseAsyncLoadFlag());
}

int OpenFileReadWide(const std::u16string& path, bool asynchronous, bool onLoaderThreads) {
    InitializeFileHandles();
    const int handle = NewHandle(HandleType::File);
    auto* file = FindHandleRecord<FileHandle>(handle);
    if (!file) return 0;
    // A queued open reports a missing file through `deleteRequested`, not through this result.
    const auto open = onLoaderThreads && CanQueueLoads() ? QueueOpen : OpenFileReadInto;
    if (open(*file, path, asynchronous) >= 0) return handle;
    ReleaseHandle(handle);
    return 0;
}

int CloseFileRead(int handle) { return ReleaseHandle(handle); }

// Gives the bytes read, or 0 once a read is queued; the buffer must then last until that job has
// run. A negative size reads nothing.
int64_t ReadFileHandle(void* buffer, int64_t size, int handle) {
    const auto* file = FindLoadedRecord<FileHandle>(handle);
    if (!file || !file->stream) return -1;
    const auto read = [=] { return file->stream->Read(buffer, 1, static_cast<size_t>(std::max<int64_t>(size, 0))); };
    if (!GetUseAsyncLoadFlag() || !CanQueueLoads()) return static_cast<int64_t>(read());
    // A job's result is an int: a read of 3,000,000,000 bytes reports 2,147,483,647.
    return AddAsyncLoadJob(handle, [=] { return static_cast<int>(std::min<size_t>(read(), INT_MAX)); }) < 0 ? -1 : 0;
}

int64_t GetFileSizeByPath(const char* path) {
    // `onlyMeasured` spares a packed file in an archive from being decoded just for its size.
    const auto stream = StreamOpen(NarrowToWide(path), {.onlyMeasured = true});
    return stream ? static_cast<int64_t>(MeasureStream(*stream)) : -1;
}

}  // namespace qz
