/*
 * Puts the library's heap through random use, odd sizes, failing system calls and deliberate
 * misuse. Results are seen in three ways: in the returned pointers, in the heap's own figures
 * (block count, total size, CheckLibMemory) and in the text it writes to Log.txt, which Count
 * searches. The heap is one shared state for the whole process, so a test that expects exact
 * figures relies on nothing being left over from before. Memory from LibBuffer goes back by
 * itself, while the rest must be freed by hand.
 */
#include "QzMemory.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <random>
#include <thread>
#include <vector>

#include "QzLogSystem.h"
#include "QzMemoryDebug.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace {

using namespace qz;

class Memory : public TemporaryFolder {
protected:
    // Counts hits in the whole log so far, so that numbers add up over a test unless the log is
    // begun anew. The search goes on behind each hit, and hits never overlap.
    static int Count(const std::string& text) {
        const std::string log = Read("Log.txt");
        int count = 0;
        for (size_t at = 0; (at = log.find(text, at)) != log.npos; at += text.size()) ++count;
        return count;
    }
};

// A block full of one byte value, which nobody else may change.
struct Filled {
    uint8_t* data = nullptr;
    size_t size = 0;
    uint8_t value = 0;

    // Grows or shrinks the block and proves that the bytes both sizes share came along. With no
    // block yet, data is null, and the call allocates the first one.
    void Resize(size_t newSize) {
        auto* resized = static_cast<uint8_t*>(ReallocLibMemory(data, newSize));
        // On failure this leaves the method before a field is changed, so data still points to the
        // old block.
        ASSERT_TRUE(resized);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(resized) % 16, 0u);
        EXPECT_TRUE(
            std::all_of(resized, resized + std::min(size, newSize), [&](uint8_t byte) { return byte == value; }));
        data = resized;
        size = newSize;
        // The next value replaces the old one everywhere, so bytes of another block or of an
        // earlier fill stand out at the next check.
        std::memset(data, ++value, size);
    }
};

// Makes 3000 random steps on 100 slots. About one in three frees a slot, the others resize it,
// mostly below 3 KB and one time in ten up to 200,000 bytes. The seed makes a failing sequence
// repeatable.
void UseManyBlocks(unsigned seed) {
    std::mt19937 random(seed);
    std::vector<Filled> blocks(100);
    for (int i = 0; i < 3000; ++i) {
        Filled& block = blocks[random() % blocks.size()];
        if (random() % 3 == 0) {
            // The slot may be empty, and null must then do nothing.
            FreeLibMemory(block.data);
            block = {};
        } else {
            block.Resize(1 + random() % (random() % 10 == 0 ? 200'000 : 3'000));
        }
    }
    for (const Filled& block : blocks) FreeLibMemory(block.data);
}

TEST_F(Memory, ServesAnySequenceOfRequests) {
    UseManyBlocks(1);
    EXPECT_EQ(CheckLibMemory(), 0);
    EXPECT_EQ(GetLibMemoryBlockCount(), 0);
}

TEST_F(Memory, ServesManyThreadsAtOnce) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) threads.emplace_back(UseManyBlocks, i);
    // Walks the heap while the eight threads change it; the results can't be foretold here, so
    // only the final ones below are compared.
    for (int i = 0; i < 100; ++i) {
        CheckLibMemory();
        GetLibMemoryTotalSize();
    }
    // Joins the threads, without which blocks could still be in use at the check.
    threads.clear();
    EXPECT_EQ(CheckLibMemory(), 0);
    EXPECT_EQ(GetLibMemoryBlockCount(), 0);
}

TEST_F(Memory, TakesOddRequests) {
    FreeLibMemory(nullptr);
    void* block = AllocLibMemory(0);
    ASSERT_TRUE(block);
    // A request for nothing takes a block of one byte, so that the pointer isn't null.
    EXPECT_EQ(GetLibMemoryTotalSize(), 1u);
    // A new size of 0 gives null but doesn't free: the block still counts and stays the caller's
    // to free.
    EXPECT_FALSE(ReallocLibMemory(block, 0));
    EXPECT_EQ(GetLibMemoryBlockCount(), 1);
    FreeLibMemory(block);
    EXPECT_FALSE(AllocLibMemory(SIZE_MAX));
    // Sizes this near the limit could wrap round to small ones once the heap adds its own bytes.
    EXPECT_FALSE(AllocLibMemory(SIZE_MAX - 100));
    // The count fits in size_t, but not the count times the size of an int.
    EXPECT_FALSE(AllocLibBuffer<int>(SIZE_MAX / 2));
    const auto zeros = AllocLibBufferZeroed<int>(100);
    EXPECT_EQ(std::count(zeros.get(), zeros.get() + 100, 0), 100);
}

TEST_F(Memory, ListsWhatIsStillInUse) {
    auto* block = static_cast<uint8_t*>(AllocLibMemory(3));
    std::copy_n("\1\2\3", 3, block);
    // 25,000 ints of 4 bytes and the 3 bytes above make the 100003 in the total, which is 97.659
    // KB.
    LibBuffer<int> other = AllocLibBuffer<int>(25'000);
    DumpLibMemory();
    const std::string log = Read("Log.txt");
    EXPECT_THAT(log,
                testing::ContainsRegex(
                    "Alloc memory dump\r\n"
                    "[0-9]+:\tsize: +[0-9]+\\( +0\\.[0-9]+kb\\)  user size:         3\\(     0\\.003kb\\)  time:0000.  "
                    "file:QzMemory_test\\.cpp +line:[0-9]+ +ID:[0-9]+ +addr:[0-9a-f]+  data:\\[01 02 03\\]\r\n"));
    EXPECT_THAT(log, testing::HasSubstr("\tTotal size:100003(97.659kb)  Alloc num:2\r\n"));
    FreeLibMemory(block);
}

// Only the thread sanitizer, in the preset "threads", can find a fault here.
TEST_F(Memory, ListsBlocksWhileOthersWriteToThem) {
    const auto block = AllocLibBufferZeroed<uint8_t>(1);
    std::atomic<bool> listed = false;
    // Declared after the block and the flag, so that it is joined before they are gone.
    const std::jthread writer([&] {
        do ++block[0];
        while (!listed);
    });
    DumpLibMemory();
    // Ends the writer's loop. Without it the join at the end of the test would wait forever.
    listed = true;
}

TEST_F(Memory, GrowsByLessWhenTheSystemHasLittle) {
    // The first two attempts fail, each leaves its message, and the third succeeds.
    win::testing::FailCall("VirtualAlloc", 1, 2);
    void* small = AllocLibMemory(100);
    EXPECT_TRUE(small);
    EXPECT_EQ(Count("ヒープ用メモリの確保に失敗しました"), 2);
    FreeLibMemory(small);

    // Now six attempts fail and the heap gives up: 2 + 6 messages and one dump. The same request
    // succeeds right after, so a failure leaves nothing behind that blocks later ones.
    win::testing::FailCall("VirtualAlloc", 1, 6);
    EXPECT_FALSE(AllocLibMemory(100'000));
    EXPECT_EQ(Count("ヒープ用メモリの確保に失敗しました"), 8);
    EXPECT_EQ(Count("Alloc memory dump"), 1);
    EXPECT_TRUE(LibBuffer<char>(static_cast<char*>(AllocLibMemory(100'000))));
}

TEST_F(Memory, StartsAnewAfterItsEnd) {
    // Never freed by hand: the end of the heap takes it back, and the pointer must not be used
    // after that.
    void* lost = AllocLibMemory(100);
    FreeLibMemory(AllocLibMemory(200));
    EXPECT_TRUE(lost);
    TerminateLibMemory();
    EXPECT_EQ(GetLibMemoryBlockCount(), 0);
    void* block = AllocLibMemory(200);
    std::memset(block, 1, 200);
    FreeLibMemory(block);
    EXPECT_EQ(CheckLibMemory(), 0);
}

// The address sanitizer must not report this write, as the heap's own check is what has to find
// it.
[[gnu::no_sanitize_address]] void Damage(uint8_t* place) { *place = 1; }

TEST_F(Memory, StopsTheProcessForMisuse) {
    // Each misuse gets a block of 100 bytes. Its guard begins at 112, which is 100 rounded up to a
    // multiple of 16, and another one ends right before the block.
    const struct {
        const char* what;
        void (*misuse)(uint8_t* block);
        const char* message;
    } cases[] = {
        {"freed twice",
         [](uint8_t* block) {
             FreeLibMemory(block);
             FreeLibMemory(block);
         },
         "解放済みのメモリに対して"},
        {"freed twice, a big one",
         [](uint8_t*) {
             void* block = AllocLibMemory(100'000);
             FreeLibMemory(block);
             FreeLibMemory(block);
         },
         "解放済みのメモリに対して"},
        {"not a block", [](uint8_t* block) { FreeLibMemory(block + 16); }, "MagicID が不正です"},
        {"written behind its end",
         [](uint8_t* block) {
             Damage(block + 112);
             FreeLibMemory(block);
         },
         "FreeMemory Error : デバッグ領域の破壊を確認しました"},
        {"written before its start",
         [](uint8_t* block) {
             Damage(block - 1);
             ReallocLibMemory(block, 10);
         },
         "ReallocMemory Error : デバッグ領域の破壊を確認しました"},
        {"found by the check in each call",
         [](uint8_t* block) {
             // With this set, an allocation that has nothing to do with the damaged block must
             // find the damage.
             SetLibMemoryDebug({.checkAll = true});
             Damage(block + 112);
             AllocLibMemory(1);
         },
         "HeapErrorCheck Error : デバッグ領域の破壊を確認しました"},
        {"found by the check",
         [](uint8_t* block) {
             Damage(block + 112);
             CheckLibMemory();
         },
         "HeapErrorCheck Error : デバッグ領域の破壊を確認しました"},
    };
    for (const auto& c : cases) {
        auto* block = static_cast<uint8_t*>(AllocLibMemory(100));
        // The misuse runs in a child process, so the parent's block stays whole and can be freed
        // below. The message is looked for in the log, not in the error output, hence the empty
        // pattern.
        EXPECT_EXIT(c.misuse(block), testing::KilledBySignal(SIGABRT), "") << c.what;
        // Some messages belong to two cases and are still found just once, as a child's log begins
        // anew.
        EXPECT_EQ(Count(c.message), 1) << c.what;
        FreeLibMemory(block);
    }
}

TEST_F(Memory, AlignsBlocksAsAsked) {
    for (const size_t alignment : {0, 8, 64, 48, 4096}) {
        for (const size_t size : {1, 100, 100'000}) {
            auto* block = static_cast<char*>(AllocLibMemoryAligned(size, alignment));
            // Below 16 the usual alignment holds; 48 shows that it needn't be a power of two.
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % std::max<size_t>(alignment, 16), 0u);
            std::memset(block, 'x', size);
            block = static_cast<char*>(ReallocLibMemoryAligned(block, 50, 1024));
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 1024, 0u);
            // The last byte that must survive: the first one for size 1, the one at 49 for the
            // larger sizes.
            EXPECT_EQ(block[std::min<size_t>(size, 50) - 1], 'x');
            EXPECT_EQ(CheckLibMemory(), 0);
            FreeLibMemory(block);
        }
    }
    EXPECT_FALSE(AllocLibMemoryAligned(1, SIZE_MAX));
    EXPECT_EQ(GetLibMemoryBlockCount(), 0);
}

TEST_F(Memory, CountsAHiddenBlockButNeverShowsIt) {
    // The third argument hides the block. It is missing from the list but its 30 bytes are in the
    // total, which both calls log.
    const LibBuffer<char> hidden(static_cast<char*>(AllocLibMemoryAligned(30, 0, true)));
    DumpLibMemory();
    LogLibMemoryTotal();
    EXPECT_EQ(Count("user size"), 0);
    EXPECT_EQ(Count("\tTotal size:30(0.029kb)  Alloc num:1\r\n"), 2);
}

TEST_F(Memory, LogsWhatItIsToldToWatch) {
    // The four numbers are the lines for alloc, realloc and free, and those with the total. One
    // run allocates 10 bytes, grows them to 5000 and frees them, so logSize = 5000 misses the
    // first call, while -1 catches any size. The total is written after each of the three calls.
    const struct {
        LibMemoryDebug settings;
        std::array<int, 4> lines;
    } cases[] = {
        {{}, {0, 0, 0, 0}},
        {{.logAll = true}, {1, 1, 1, 0}},
        {{.logSize = -1}, {1, 1, 1, 0}},
        {{.logSize = 5000}, {0, 1, 1, 0}},
        {{.logTotal = true}, {0, 0, 0, 3}},
    };
    for (const auto& c : cases) {
        // Reopening empties the log, so that the counts of one case don't run into the next.
        CloseLogFile();
        OpenLogFile();
        SetLibMemoryDebug(c.settings);
        FreeLibMemory(ReallocLibMemory(AllocLibMemory(10), 5000));
        EXPECT_EQ((std::array{Count("mem alloc  \tsize"), Count("mem realloc  \tsize"), Count("mem free  \tsize"),
                              Count("Total size")}),
                  c.lines);
    }
}

}  // namespace
