/*
 * Wraps a stream in one that passes its calls on, and keeps a count of the wrappers alive.
 * CountOpenStream raises the count and the wrapper's destructor lowers it, so a place is freed
 * when the wrapper is deleted.
 */
#include "QzStreamLimit.h"

#include <atomic>

#include "QzLog.h"
#include "QzMemory.h"

namespace qz {

namespace {

std::atomic<int> openStreams = 0;

// Lives in the library's memory, so that the log lists a stream that nobody has closed by the end.
class CountedStream final : public DataStream {
public:
    explicit CountedStream(std::unique_ptr<DataStream> stream) : stream_(std::move(stream)) {}
    ~CountedStream() override { --openStreams; }
    // Being noexcept, a null from here makes the new expression give null without running the
    // constructor; CountOpenStream tests for that.
    static void* operator new(size_t size) noexcept { return AllocLibMemory(size); }
    static void operator delete(void* block) { FreeLibMemory(block); }

    int64_t Tell() override { return stream_->Tell(); }
    int Seek(int64_t offset, SeekOrigin origin) override { return stream_->Seek(offset, origin); }
    size_t Read(void* buffer, size_t size, size_t count) override { return stream_->Read(buffer, size, count); }
    bool Eof() override { return stream_->Eof(); }
    bool IdleCheck() override { return stream_->IdleCheck(); }
    bool IsInArchive() override { return stream_->IsInArchive(); }

private:
    const std::unique_ptr<DataStream> stream_;
};

}  // namespace

std::unique_ptr<DataStream> CountOpenStream(std::unique_ptr<DataStream> stream) {
    if (!stream) return nullptr;
    // Raising and testing in one atomic step keeps two threads from both taking the last place.
    const bool hasRoom = ++openStreams <= mostOpenStreams;
    std::unique_ptr<DataStream> counted(hasRoom ? new CountedStream(std::move(stream)) : nullptr);
    if (!counted) {
        // No wrapper exists, so no destructor will lower the count.
        --openStreams;
        AddLogTextUtf16(hasRoom ? u"ファイルの情報を格納するメモリの確保に失敗しました\n"
                                : u"同時に開けるファイルの数が限界を超えました\n");
    }
    return counted;
}

}  // namespace qz
