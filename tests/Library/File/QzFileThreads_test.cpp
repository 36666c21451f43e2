/*
 * Checks that file streams served by a worker thread deliver the same bytes as the file on disk,
 * whether they read ahead, read asynchronously or both. The fixture writes repeatable random
 * bytes, and the tests compare what arrives with the matching part of them. Where timing matters,
 * a watched stream is put under the thread to block it or make it fail. An asynchronous buffer may
 * be compared only once the stream is idle.
 */
#include <algorithm>
#include <random>

#include "QzASyncLoad.h"
#include "QzHandle.h"
#include "QzReaderThread.h"
#include "QzStream.h"
#include "QzSystem.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace {

using namespace qz;
using Bytes = std::vector<uint8_t>;

class FileThreads : public TemporaryFolder {
protected:
    FileThreads() {
        std::ranges::generate(data, std::mt19937(1));
        Write("a.bin", data);
    }
    static void WaitUntilIdle(DataStream& stream) {
        while (!stream.IdleCheck()) SleepLibThread(0);
    }
    Bytes Part(size_t start, size_t size) const { return {data.begin() + start, data.begin() + start + size}; }

    Bytes data = Bytes(200'000);
};

// A file that reads only while the test lets it, and tells how far it has been read.
struct WatchedFile : MemoryStream {
    using MemoryStream::MemoryStream;
    size_t ReadAt(uint64_t position, void* buffer, size_t size) override {
        // Blocks the reading thread while held is true; clearing held has to be followed by
        // notify_all, or the thread may sleep on.
        held.wait(true);
        const size_t read = fails ? 0 : MemoryStream::ReadAt(position, buffer, size);
        // Set after the bytes are copied, so a test that sees this position knows the read behind
        // it is done.
        reached = position + read;
        return read;
    }
    std::atomic<bool> held = false, fails = false;
    std::atomic<uint64_t> reached = 0;
};

TEST_F(FileThreads, ReadsTheSameInEveryMode) {
    for (const OpenFlags flags : {OpenFlags{true, false}, {false, true}, {true, true}}) {
        const auto stream = StreamOpen(u"a.bin", flags);
        std::mt19937 random(2);
        for (int i = 0; i < 20; ++i) {
            if (i % 2) stream->Seek(random() % data.size(), SeekOrigin::Start);
            const size_t start = stream->Tell();
            Bytes read(random() % 50'000);
            // Shrinking a vector does not move its storage, so a read still under way keeps a
            // valid target.
            read.resize(stream->Read(read.data(), 1, read.size()));
            WaitUntilIdle(*stream);
            ASSERT_EQ(read, Part(start, read.size()));
        }
        uint8_t last[8];
        stream->Seek(-6, SeekOrigin::End);
        // Six bytes hold one whole element of four; the two left over count as none and end the
        // file.
        EXPECT_EQ(stream->Read(last, 4, 2), 1u);
        EXPECT_EQ(stream->Read(last, 4, 2), 0u);
        EXPECT_TRUE(stream->Eof());
    }
}

TEST_F(FileThreads, ReadsAheadAndCountsOnlyWhatItGot) {
    auto* file = new WatchedFile(data);
    const auto stream = ReadOnThread(std::unique_ptr<DataStream>(file), {.cached = true});
    stream->Seek(1000, SeekOrigin::Start);
    constexpr size_t ahead = 128 << 10;
    while (file->reached != 1000 + ahead) SleepLibThread(5);
    file->fails = true;
    Bytes read(150'000);
    EXPECT_EQ(stream->Read(read.data(), 1, 10), 10u);
    // Asks for 149,990 bytes and gets the 131,062 still cached: with the first 10 that makes
    // 131,072, the 128 KiB read ahead before the failure.
    read.resize(10 + stream->Read(&read[10], 1, read.size() - 10));
    EXPECT_EQ(read, Part(1000, ahead));
}

TEST_F(FileThreads, AnAsynchronousReadReturnsBeforeItsBytes) {
    auto* file = new WatchedFile(data);
    const auto stream = ReadOnThread(std::unique_ptr<DataStream>(file), {.asynchronous = true});
    file->held = true;
    Bytes read(100);
    EXPECT_EQ(stream->Read(read.data(), 1, 100), 100u);
    EXPECT_FALSE(stream->IdleCheck());
    file->held = false;
    file->held.notify_all();
    WaitUntilIdle(*stream);
    EXPECT_EQ(read, Part(0, 100));

    file->fails = true;
    // The count is given before the read happens, so a failure shows only in the buffer, whose old
    // bytes are replaced by zeros.
    EXPECT_EQ(stream->Read(read.data(), 1, 100), 100u);
    WaitUntilIdle(*stream);
    EXPECT_EQ(read, Bytes(100));
}

TEST_F(FileThreads, SaysWhyAStreamCannotBeOpened) {
    const std::pair<const char*, const char*> cases[] = {
        {"VirtualAlloc", "ファイル読み込みキャッシュ用メモリの確保に失敗しました\r\n"},
        {"CreateThread", "ファイルアクセス専用スレッドの作成に失敗しました\r\n"},
    };
    for (const auto& [function, text] : cases) {
        win::testing::Reset();
        win::testing::FailCall(function, 1, 100);
        EXPECT_FALSE(plainStreamFunctions.Open(u"a.bin", {.cached = true}));
        EXPECT_TRUE(Read("Log.txt").ends_with(text)) << text;
    }
    win::testing::Reset();
    const std::string log = Read("Log.txt");
    EXPECT_FALSE(plainStreamFunctions.Open(u"missing.bin", {.cached = true}));
    EXPECT_EQ(Read("Log.txt"), log) << "an archive may still have the file";
}

TEST_F(FileThreads, OpensAndReadsAsLoads) {
    SetUseAsyncLoadFlag(true);
    Bytes read(100);
    const int early = OpenFileRead("a.bin");
    EXPECT_EQ(ReadFileHandle(read.data(), 100, early), 100) << "at once while there are no loader threads";

    SetupAsyncLoad(GetCurrentLibThreadId(), [] { return 0; });
    const int file = OpenFileRead("a.bin"), missing = OpenFileReadWide(u"none", false, true);
    EXPECT_EQ(IsHandleAsyncLoading(file), 1);
    EXPECT_EQ(IsHandleAsyncLoading(missing), 1);
    // The names were given relative to the old folder, so loading works only if they were resolved
    // by the open calls. No loader thread runs before this point, which keeps both handles in the
    // loading state until here.
    std::filesystem::current_path("..");
    StartAsyncLoadThreads(2);
    EXPECT_EQ(ReadFileHandle(read.data(), 1, missing), -1);
    EXPECT_EQ(CloseFileRead(missing), -1);

    read.assign(100, 0);
    EXPECT_EQ(ReadFileHandle(read.data(), 40, file), 0);
    EXPECT_EQ(ReadFileHandle(&read[40], 60, file), 0);
    WaitHandleAsyncLoad(file);
    // Queued reads return 0; the byte count of the last one, 60, is kept in the handle's record.
    EXPECT_EQ(FindHandleRecord(file)->loadResult, 60);
    EXPECT_EQ(read, Part(0, 100));
    StopAsyncLoadThreads();
}

}  // namespace
