#include "QzFile.h"

#include <algorithm>

#include "QzChar.h"
#include "QzHandle.h"
#include "QzLog.h"
#include "QzStream.h"

namespace qz {

namespace {

struct FileHandle : HandleHeader {
    static constexpr HandleType type = HandleType::File;
    std::unique_ptr<DataStream> stream;
};

}  // namespace

int InitializeFileHandles() {
    constexpr int maximum = 32768;
    if (IsHandleTypeRegistered(HandleType::File)) return -1;
    AddLogTextUtf16(u"ファイルアクセス処理の初期化...");
    RegisterHandleType<FileHandle>(maximum, u"File");
    return AddLogTextUtf16(u"成功\n");
}

int TerminateFileHandles() { return UnregisterHandleType(HandleType::File); }

int OpenFileRead(const char* path) {
    InitializeFileHandles();
    auto stream = StreamOpen(NarrowToWide(path));
    if (!stream) return 0;
    const int handle = NewHandle(HandleType::File);
    auto* file = FindLoadedRecord<FileHandle>(handle);
    if (!file) return 0;
    file->stream = std::move(stream);
    return handle;
}

int CloseFileRead(int handle) { return ReleaseHandle(handle); }

int64_t ReadFileHandle(void* buffer, int64_t size, int handle) {
    const auto* file = FindLoadedRecord<FileHandle>(handle);
    if (!file) return -1;
    return static_cast<int64_t>(file->stream->Read(buffer, 1, static_cast<size_t>(std::max<int64_t>(size, 0))));
}

int64_t GetFileSizeByPath(const char* path) {
    const auto stream = StreamOpen(NarrowToWide(path));
    if (!stream) return -1;
    stream->Seek(0, SeekOrigin::End);
    return stream->Tell();
}

std::vector<FileInfo> FindFileInfo(const char* pattern) {
    std::vector<FileInfo> files;
    for (const FindInfo& found : GetStreamFunctions().Find(NarrowToWide(pattern))) {
        files.push_back({.name = WideToNarrow(found.name),
                         .isDirectory = found.isDirectory,
                         .size = found.size,
                         .created = found.created,
                         .written = found.written});
    }
    return files;
}

}  // namespace qz
