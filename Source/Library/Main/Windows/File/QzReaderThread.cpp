/*
 * Reads a file on a thread of its own, and can fill a cache ahead while nobody asks for anything.
 * ThreadedStream hands over one request at a time through request_, which lock_ guards and
 * changed_ announces. Serve passes it to CachedFile, which takes what the cache holds and reads
 * the rest from the file. A request stays in its place until it is served, so an empty place means
 * idle. An asynchronous Read returns before its bytes arrive, so the buffer must stay alive and
 * untouched until IdleCheck gives true.
 */
#include "QzReaderThread.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>

#include "QzLog.h"
#include "QzMemory.h"
#include "QzThread.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

constexpr size_t cacheSize = 128 << 10;
constexpr std::chrono::milliseconds idleBeforeReadingAhead(100);

// A file, and perhaps the bytes that follow the last ones asked for.
class CachedFile {
public:
    CachedFile(std::unique_ptr<DataStream> file, LibBuffer<uint8_t> cache)
        : file_(std::move(file)), cache_(std::move(cache)) {}

    bool CanReadAhead() const { return cache_ && !readAhead_; }

    void ReadAhead() {
        // Only the free end is filled. When 1000 bytes of a full cache have been used, 130072
        // remain and 1000 are read behind them.
        filled_ += ReadFile(start_ + filled_, {cache_.get() + filled_, cacheSize - filled_});
        // Set even after a short read; otherwise the thread would try again and again at the end
        // of the file.
        readAhead_ = true;
    }

    // Gives the number of bytes read. An empty read only says where the next one will begin.
    size_t Read(uint64_t position, std::span<uint8_t> to) {
        MoveTo(position);
        // The cache now begins at the wanted position. From a full cache, a read of 300000 bytes
        // takes 131072 here and 168928 from the file. Without a cache filled_ stays 0, and
        // everything comes from the file.
        size_t read = std::min(filled_, to.size());
        std::copy_n(cache_.get(), read, to.data());
        read += ReadFile(position + read, to.subspan(read));
        MoveTo(position + read);
        return read;
    }

private:
    size_t ReadFile(uint64_t position, std::span<uint8_t> to) {
        if (to.empty()) return 0;
        file_->Seek(static_cast<int64_t>(position), SeekOrigin::Start);
        return file_->Read(to.data(), 1, to.size());
    }

    // Lets the cache begin at `position`, and keeps what it holds from there on.
    void MoveTo(uint64_t position) {
        if (position == start_) return;
        const uint64_t end = start_ + filled_;
        // A jump backwards, or to the end of the cached bytes or beyond, drops them all.
        filled_ = position > start_ && position < end ? end - position : 0;
        // The two ranges can overlap, which memmove allows.
        if (filled_ > 0) std::memmove(cache_.get(), cache_.get() + (position - start_), filled_);
        start_ = position;
        readAhead_ = false;
    }

    const std::unique_ptr<DataStream> file_;
    const LibBuffer<uint8_t> cache_;
    uint64_t start_ = 0;  // the place in the file of the cache's first byte
    size_t filled_ = 0;
    bool readAhead_ = false;  // the cache holds all that it can get
};

class ThreadedStream final : public SizedStream {
public:
    ThreadedStream(std::unique_ptr<CachedFile> file, uint64_t size, bool asynchronous)
        : SizedStream(size), file_(std::move(file)), asynchronous_(asynchronous) {}

    bool Start() {
        const auto run = [](LibThread&, void* self) { return static_cast<ThreadedStream*>(self)->Serve(); };
        // The thread gets the address of this object, so the stream must be complete before Start
        // and must not move afterwards.
        if (StartLibThread(thread_, run, this) < 0) return false;
        ResumeLibThread(thread_);
        SetLibThreadPriority(thread_, LibThreadPriority::Lowest);
        return true;
    }

    ~ThreadedStream() override {
        if (!IsLibThreadValid(thread_)) return;
        // Post first waits for the request under way, so an asynchronous read still finishes. The
        // thread uses the members of this object, so they may go only after it has ended.
        Post({.ends = true});
        WinApi().WaitForSingleObject(thread_.handle, win::INFINITE);
        CloseLibThread(thread_);
    }

    int Seek(int64_t offset, SeekOrigin origin) override {
        if (SizedStream::Seek(offset, origin) < 0) return -1;
        // The empty request moves the cache to the new place, so that reading ahead can begin
        // there before the first Read.
        Post({.position = static_cast<uint64_t>(Tell())});
        return 0;
    }

    size_t Read(void* buffer, size_t elementSize, size_t count) override {
        WaitUntilIdle();
        return SizedStream::Read(buffer, elementSize, count);
    }

    bool IdleCheck() override {
        const std::lock_guard guard(lock_);
        return !request_;
    }

protected:
    size_t ReadAt(uint64_t position, void* buffer, size_t size) override {
        Post({.position = position, .to = {static_cast<uint8_t*>(buffer), size}});
        // The full size is promised before anything has been read. Serve fills what the file
        // doesn't deliver with zeros.
        if (asynchronous_) return size;
        WaitUntilIdle();
        return lastRead_;
    }

private:
    struct Request {
        uint64_t position = 0;
        std::span<uint8_t> to;
        bool ends = false;
    };

    std::unique_lock<std::mutex> WaitUntilIdle() {
        std::unique_lock lock(lock_);
        changed_.wait(lock, [this] { return !request_; });
        // The lock is handed over still held, so that no other caller can post between the wait
        // and the new request in Post.
        return lock;
    }

    void Post(const Request& request) {
        const auto lock = WaitUntilIdle();
        request_ = request;
        changed_.notify_all();
    }

    Request WaitForRequest() {
        const auto isPosted = [this] { return request_.has_value(); };
        std::unique_lock lock(lock_);
        // The wait gives false when 100 milliseconds pass without a request. Only then is the disk
        // used for reading ahead.
        if (file_->CanReadAhead() && !changed_.wait_for(lock, idleBeforeReadingAhead, isPosted)) {
            // Callers can post during the slow read, because the lock is open. The wait below
            // checks the condition first, so it doesn't miss a request announced in the meantime.
            lock.unlock();
            file_->ReadAhead();
            lock.lock();
        }
        changed_.wait(lock, isPosted);
        // This is a copy; request_ itself stays set, so that callers still see the stream as busy.
        return *request_;
    }

    int Serve() {
        for (Request request; !(request = WaitForRequest()).ends;) {
            const size_t read = file_->Read(request.position, request.to);
            // The caller has been told that all of it comes, so he must not find what stood there before.
            if (asynchronous_) std::ranges::fill(request.to.subspan(read), 0);
            const std::lock_guard guard(lock_);
            // Stored under the same lock that clears the request, so a ReadAt that wakes up finds
            // the count of its own read.
            lastRead_ = read;
            request_.reset();
            changed_.notify_all();
        }
        return 0;
    }

    const std::unique_ptr<CachedFile> file_;  // only the thread touches it
    const bool asynchronous_;
    LibThread thread_;
    std::mutex lock_;
    std::condition_variable changed_;
    std::optional<Request> request_;  // stays until it has been served
    size_t lastRead_ = 0;
};

// A nullptr_t turns into any unique_ptr, so a failure can be logged and returned in one statement.
std::nullptr_t Refuse(std::u16string_view reason) {
    AddLogTextUtf16(reason);
    return nullptr;
}

}  // namespace

std::unique_ptr<DataStream> ReadOnThread(std::unique_ptr<DataStream> file, OpenFlags flags) {
    auto cache = flags.cached ? AllocLibBuffer<uint8_t>(cacheSize) : nullptr;
    if (flags.cached && !cache) return Refuse(u"ファイル読み込みキャッシュ用メモリの確保に失敗しました\n");
    // Measured before the thread exists, because from then on the file belongs to the thread
    // alone.
    const uint64_t size = MeasureStream(*file);
    auto stream = std::make_unique<ThreadedStream>(std::make_unique<CachedFile>(std::move(file), std::move(cache)),
                                                   size, flags.asynchronous);
    // On failure the stream is destroyed here together with the file, and its destructor skips the
    // thread that never started.
    if (!stream->Start()) return Refuse(u"ファイルアクセス専用スレッドの作成に失敗しました\n");
    return stream;
}

}  // namespace qz
