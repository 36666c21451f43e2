/*
 * Exercises a heap that serves blocks from memory it is given or gets from a page provider, in two
 * modes, with its tags inside that memory or apart from it. Random use checks contents, alignment
 * and structure together, and small layouts with known addresses pin down placement, limits and
 * growth. The last test damages a heap in many ways and expects a particular log text and an abort
 * each time.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <thread>
#include <vector>

#include "QzChar.h"
#include "QzOwnHeap.h"
#include "TemporaryFolder.h"

namespace {

using namespace qz;

// Memory that a test can count and refuse.
struct CountedPages : PageProvider {
    // Notes the size before refusing, so that `asked` lists failed tries too. An empty span is the
    // refusal.
    std::span<std::byte> Allocate(size_t size) override {
        asked.push_back(size);
        if (refuses) return {};
        ++pieces;
        return osPages.Allocate(size);
    }
    void Free(std::span<std::byte> pages) override {
        --pieces;
        osPages.Free(pages);
    }
    std::vector<size_t> asked;
    bool refuses = false;
    int pieces = 0;
};

// A heap over 64 KB of the test's own.
struct World {
    World(HeapMode mode = HeapMode::SizeClasses, bool separate = false, size_t alignment = 0, size_t tagCount = 300)
        : tags(tagCount) {
        const HeapSettings settings = {mode, alignment, nullptr, 0, memory, separate, tags, memories};
        EXPECT_EQ(SetupHeap(heap, settings), 0);
    }
    // Runs before the members are destroyed, while the heap's memory and tags still exist.
    ~World() { ShutdownHeap(heap); }

    std::vector<std::byte> memory = std::vector<std::byte>(65536);
    std::vector<MemTag> tags;
    HeapMemory memories[3];
    LibHeap heap;
};

class Heap : public TemporaryFolder {};

// Each block is full of one byte value, which nobody else may change.
void UseManyBlocks(LibHeap& heap, size_t largest) {
    std::mt19937 random(1);
    MemTag* blocks[40] = {};
    for (int step = 0; step < 600; ++step) {
        const size_t i = random() % std::size(blocks), size = 1 + random() % largest;
        // Three requests in four state no alignment. The others ask for 16, 32, 64, 128 or 256, as
        // % binds before <<.
        const size_t alignment = random() % 4 ? 0 : 16 << random() % 5;
        MemTag*& block = blocks[i];
        // The bytes that a reallocation must preserve: 40 whether a block goes from 100 to 40 or
        // from 40 to 100, and 0 for a new one.
        const size_t kept = block ? std::min(size, GetAllocSize(block)) : 0;
        if (block && random() % 2) {
            FreeMemory(std::exchange(block, nullptr));
        } else {
            block = block ? ReallocMemory(block, size, alignment) : AllocateMemory(heap, size, {alignment, i % 2 == 0});
            ASSERT_TRUE(block);
            ASSERT_EQ(AddressOf(block->user) % std::max<size_t>(alignment, 1), 0u);
            ASSERT_EQ(std::memcmp(block->user, std::string(kept, char(i)).data(), kept), 0);
            std::memset(block->user, static_cast<int>(i), size);
        }
        if (step % 10 == 0) HeapErrorCheck(heap);
    }
    // Some slots can be null at this point, so FreeMemory has to accept null.
    for (MemTag* block : blocks) FreeMemory(block);
    HeapErrorCheck(heap);
}

TEST_F(Heap, ServesAnySequenceOfRequestsWithAnySettings) {
    for (const HeapMode mode : {HeapMode::List, HeapMode::SizeClasses}) {
        for (const bool separate : {false, true}) {
            for (const size_t alignment : {0, 40}) {
                SCOPED_TRACE(testing::Message() << int(mode) << separate << alignment);
                World world(mode, separate, alignment);
                UseManyBlocks(world.heap, 600);
                // A single free block means that all freed neighbours were merged.
                EXPECT_EQ(world.heap.free.count, 1);
                EXPECT_EQ(SubHeapMemory(world.heap, world.memory.data()), 0);
                EXPECT_FALSE(AllocateMemory(world.heap, 1));

                CountedPages pages;
                HeapMemory memories[20];
                SetupHeap(world.heap, {mode, alignment, &pages, 0, {}, separate, world.tags, memories});
                UseManyBlocks(world.heap, 100'000);
                EXPECT_GT(pages.asked.size(), 1u);
                // Pieces go back as soon as they are empty, so none is left although the heap
                // hasn't been shut down again.
                EXPECT_EQ(pages.pieces, 0);
            }
        }
    }
}

TEST_F(Heap, ServesSeveralThreads) {
    LibHeap heap;
    SetupHeap(heap, {.provider = &osPages});
    std::thread other([&heap] { UseManyBlocks(heap, 3000); });
    UseManyBlocks(heap, 2000);
    other.join();
    EXPECT_EQ(heap.used.count, 0);

    SetupHeap(heap, {.mode = static_cast<HeapMode>(2), .provider = &osPages});
    EXPECT_FALSE(AllocateMemory(heap, 1)) << "an unknown mode";
}

TEST_F(Heap, AListTakesTheFirstPlaceFromEitherEnd) {
    World world(HeapMode::List, true);
    const auto take = [&](size_t size, bool fromTop) { return AllocateMemory(world.heap, size, {.fromTop = fromTop}); };
    const auto place = [&](MemTag* block) { return block->user - world.memory.data(); };
    // Sizes round up to 16: wide takes 1008 bytes, wall 16, and snug 112 from 1024 on. The byte
    // taken next, at 1136, keeps snug apart from the rest.
    MemTag *wide = take(1000, false), *wall = take(1, false), *snug = take(100, false);
    EXPECT_EQ(place(wall), 1008);
    take(1, false);
    FreeMemory(wide);
    FreeMemory(snug);
    // The gap at 0 wins over the exact fit at 1024, as the first place that is large enough is
    // taken.
    EXPECT_EQ(place(take(100, false)), 0);
    EXPECT_EQ(place(take(100, true)), 65536 - 112);
    // More than is free, nothing at all, and a size that would overflow when rounded up.
    EXPECT_FALSE(take(65536, false) || take(0, false) || take(SIZE_MAX, true));
    EXPECT_EQ(world.memory, std::vector<std::byte>(65536)) << "separate tags leave the memory alone";
}

TEST_F(Heap, PutsABlockInThePlaceOfOneOfItsSizeThatWasJustFreed) {
    World world;
    constexpr size_t size = 9000;  // between the sizes at which classes begin
    MemTag* freed = AllocateMemory(world.heap, size);
    AllocateMemory(world.heap, size);  // keeps it apart from the rest
    FreeMemory(freed);
    // A class covers a range of sizes, so a search that began at the next larger class would pass
    // this block by.
    EXPECT_EQ(AllocateMemory(world.heap, size), freed);
}

TEST_F(Heap, RunsOutOfSeparateRecords) {
    World world(HeapMode::SizeClasses, true, 0, 2);
    alignas(16) std::byte more[64];
    MemTag* block = AllocateMemory(world.heap, 10);
    // Both records are in use, one for `block` and one for the free rest, so a split fails
    // although memory is left.
    EXPECT_FALSE(AllocateMemory(world.heap, 10));
    EXPECT_FALSE(ReallocMemory(block, 100'000) || ReallocMemory(block, 0) || ReallocMemory(nullptr, 1));
    // New memory needs a record for its free block. Freeing `block` merges it with the rest and
    // gives one back.
    EXPECT_EQ(InsertHeapMemory(world.heap, more), -1);
    FreeMemory(block);
    EXPECT_EQ(InsertHeapMemory(world.heap, more), 0);

    LibHeap other;
    EXPECT_EQ(SetupHeap(other, {.separateTags = true, .tags = world.tags}), -1);
}

TEST_F(Heap, MeasuresTheCallersMemoryAsBlocksStandInIt) {
    constexpr size_t smallest = sizeof(HeapMemory) + BlockSize(1);
    alignas(16) std::byte memory[smallest + 16];
    LibHeap heap;
    EXPECT_EQ(InsertHeapMemory(heap, {}), -1);
    // The start moves up from 1 to 16, and the end at smallest + 15 moves down to `smallest`,
    // which leaves smallest - 16 bytes. One more byte at the end makes it fit exactly.
    EXPECT_EQ(SetupHeap(heap, {.firstMemory = {memory + 1, smallest + 14}}), -1);
    EXPECT_THAT(Read("Log.txt"),
                testing::HasSubstr(CharFormat("( %dbyte )", smallest - 16) + "が小さすぎます、最低でも"));
    EXPECT_EQ(SetupHeap(heap, {.mode = HeapMode::List, .firstMemory = {memory + 1, smallest + 15}}), 0);

    // The tag keeps the low bits of both values: the time is logged as 7, and the id counts as 5.
    SetHeapTime(heap, 0x10007);
    heap.nextId = 0x1000005;
    MemTag* block = AllocateMemory(heap, 16, {}, true);
    DumpHeapInfo(heap);
    // The last argument above keeps the block out of the first dump. Reallocating without it
    // brings the block in with the next ID, 6, so the pattern below allows just one line after the
    // earlier message.
    EXPECT_EQ(ReallocMemory(block, 16), block);
    DumpHeapInfo(heap);
    EXPECT_THAT(Read("Log.txt"), testing::ContainsRegex("必要です\r\n[^\n]*time:00007  file:[^\n]*ID:6 [^\n]*\n$"));
    ShutdownHeap(heap);
}

TEST_F(Heap, GrowsByItsUnitAndGivesBackAtOnce) {
    CountedPages pages;
    LibHeap heap = {.provider = &pages, .growthUnit = 4 << 20};
    MemTag *first = TakeBlock(heap, 100), *second = TakeBlock(heap, 100);
    EXPECT_EQ(pages.asked, std::vector<size_t>{5'243'008});
    ReleaseBlock(first);
    EXPECT_EQ(pages.pieces, 1);
    ReleaseBlock(second);
    EXPECT_EQ(pages.pieces, 0);

    pages.refuses = true;
    EXPECT_FALSE(TakeBlock(heap, 100));
    // The first entry is the growth above. After a refusal the heap asks for 2,097,152 bytes less,
    // then for another 1,048,576 less, and then gives up.
    EXPECT_EQ(pages.asked, (std::vector<size_t>{5'243'008, 5'243'008, 3'145'856, 2'097'280}));
    pages.refuses = false;
    EXPECT_TRUE(TakeBlock(heap, 100));
    ShutdownHeap(heap);
    EXPECT_EQ(pages.pieces, 0);
}

// Blocks a, c and d are in use; b, and the rest behind d, are free.
struct Scene : World {
    // The four blocks are allocated before this body runs, so b is freed between two used blocks
    // and can't merge.
    Scene(HeapMode mode, bool separate) : World(mode, separate) { FreeMemory(b); }
    MemTag *a = AllocateMemory(heap, 500), *b = AllocateMemory(heap, 500), *c = AllocateMemory(heap, 500),
           *d = AllocateMemory(heap, 500);

    // Neighbours merge as they are freed, which leaves one free block under the tag of a.
    void Empty() {
        for (MemTag* block : {a, c, d}) FreeMemory(block);
    }
    void Remove() { SubHeapMemory(heap, memory.data()); }
    void SwapBAndC() {
        a->next = c;
        c->next = b;
        b->next = d;
    }
};

TEST_F(Heap, StopsTheProcessForEachKindOfDamage) {
    enum Kind { inside, separate, list };
    // The numbers follow from the scene. With separate tags each block takes 512 bytes, so three
    // in use make 1536, and five of 300 tags are taken, which leaves 295. The free rest has 65536
    // - 2048 = 63488 bytes: its highest bit is 15 and its second level (63488 - 32768) / 1024 =
    // 30.
    const struct {
        Kind kind;
        void (*damage)(Scene& s);
        const char* text;
    } cases[] = {
        {inside, [](Scene& s) { s.c->magic = 0; }, "HeapErrorCheck Error : メモリタグの MagicID が不正です"},
        {separate, [](Scene& s) { s.c->user += 65536; }, "タグが確保したヒープメモリの範囲にありません.* = TRUE"},
        {inside, [](Scene& s) { s.c->size += 65536; }, "タグが確保したヒープメモリの範囲にありません.* = FALSE"},
        {inside, [](Scene& s) { s.b->guard = 0; }, "HeapErrorCheck Error : デバッグ領域の破壊.*file:"},
        {separate, [](Scene& s) { ++s.c->user; }, "メモリタグのアラインが不正です.* = TRUE"},
        {inside, [](Scene& s) { s.c->next = reinterpret_cast<MemTag*>(s.c->user + 1); },
         "アラインが不正です.* = FALSE"},
        {separate, [](Scene& s) { s.c->size -= 16; }, "TotalSize:65520   \\( Heap->TotalUseSize .*:65536"},
        {separate, [](Scene& s) { s.c->size -= 16, s.heap.used.size -= 16; }, "TotalSize:65520   TotalSize2:65536"},
        {separate, [](Scene& s) { s.c->previous = s.a; }, "MemTag->Prev->AllocAddress \\+"},
        {separate, [](Scene& s) { s.SwapBAndC(); }, "MemTag->Next->AllocAddress:0x[^\n]*\n$"},
        {inside, [](Scene& s) { s.SwapBAndC(); }, "MemTag->Next:0x.*file:"},
        {inside, [](Scene& s) { s.c->isFree = true; }, "下位メモリアドレス方向"},
        {inside, [](Scene& s) { s.c->isFree = true, s.c->previous = nullptr; }, "上位メモリアドレス方向"},
        {separate, [](Scene& s) { ++s.heap.tagPool.taken; }, "未使用タグの数が一致しません  TagNum:295 .*:294"},
        {separate, [](Scene& s) { s.heap.memoryPool.unused = nullptr; }, "未使用情報の数.*HeapMemNum:0 .*:2"},
        {inside, [](Scene& s) { s.b->userSize = 1; }, "使用メモリタグのリストの中に空きメモリタグ"},
        {inside, [](Scene& s) { ++s.heap.used.count; }, "UseNum:3  Heap->UseTagNum:4"},
        {separate, [](Scene& s) { ++s.heap.used.size, --s.heap.free.size; }, "UseSize:1536  Heap->TotalUseSize:1537"},
        {list, [](Scene& s) { s.b->nextFree = s.c; }, "空きメモリタグのリストの中に使用メモリタグ"},
        {inside, [](Scene& s) { s.heap.secondLevel[9] |= 1u << 31; }, "カテゴリ２テーブルエラー"},
        {separate, [](Scene& s) { s.b->nextFree = s.d->next; }, "サイズエラー  MSB:15  i:9  SLI:30  j:0"},
        {separate, [](Scene& s) { s.b->sizeClass.second = 3; }, "MemTag->FLI:9  MSB:9  MemTag->SLI:3  SLI:0"},
        {inside, [](Scene& s) { s.b->nextFree = s.c, s.c->sizeClass = s.b->sizeClass; },
         "リストに使用メモリタグが含まれていました"},
        {inside, [](Scene& s) { s.heap.firstLevel |= 1 << 20; }, "カテゴリ１テーブルエラー"},
        {list, [](Scene& s) { s.b->nextFree = nullptr; }, "FreeNum:1  Heap->FreeTagNum:2"},
        {list, [](Scene& s) { s.b->nextFree = nullptr, --s.heap.free.count; }, "空きメモリのサイズが一致しません"},
        {inside, [](Scene& s) { s.heap.alignment = 4096; }, "指定されたアラインと異なります.*Aligned:0x00001000"},
        {separate, [](Scene& s) { s.d->userSize = 65536; }, "ユーザーメモリが確保した.* = TRUE"},
        {inside, [](Scene& s) { s.d->user += 16; }, "ユーザーメモリが確保した.* = FALSE"},

        {separate, [](Scene& s) { s.b->size = 16, AllocateMemory(s.heap, 100); }, "構造エラー 1  MemTag->Size 16"},
        {inside, [](Scene& s) { s.b->size = 16, AllocateMemory(s.heap, 100); }, "構造エラー 2  MemTag->Size 16"},
        {inside, [](Scene& s) { FreeMemory(s.b); },
         "FreeMemory Error : 解放済みのメモリに対して再度解放しようとしました"},
        {inside, [](Scene& s) { ReallocMemory(s.b, 1); },
         "ReallocMemory Error : 解放済みのメモリに対して再確保をしよう"},
        {inside, [](Scene& s) { s.a->magic = 0, FreeMemory(s.a); }, "FreeMemory Error : メモリタグの MagicID"},
        {inside, [](Scene& s) { s.a->magic = 0, ReallocMemory(s.a, 1); }, "ReallocMemory Error : メモリタグの MagicID"},

        {separate, [](Scene& s) { SubHeapMemory(s.heap, nullptr); }, "見つかりません  HeapAddress:0x0{16}"},
        {inside, [](Scene& s) { s.Remove(); }, "外そうとしました  HeapMemInfo->UseMemTagCount:3"},
        {inside, [](Scene& s) { s.Empty(), s.a->isFree = false, s.Remove(); }, "先頭タグが使用メモリタグでした"},
        {inside, [](Scene& s) { s.Empty(), s.a->memory = nullptr, s.Remove(); },
         "一致しません MemTag->UseHeapMem:0x0{16}"},
        {inside, [](Scene& s) { s.Empty(), s.a->next = s.b, s.Remove(); }, "二つ以上あります"},
    };
    for (const auto& c : cases) {
        Scene scene(c.kind == list ? HeapMode::List : HeapMode::SizeClasses, c.kind == separate);
        // Damage and abort happen in a child process, so the parent's scene stays whole for its
        // destructor. Some damage functions abort by themselves before HeapErrorCheck is reached.
        // The empty pattern accepts any stderr output, since the text goes to the log.
        EXPECT_EXIT((c.damage(scene), HeapErrorCheck(scene.heap)), testing::KilledBySignal(SIGABRT), "") << c.text;
        EXPECT_THAT(Read("Log.txt"), testing::ContainsRegex(c.text));
    }

    Scene scene(HeapMode::SizeClasses, false);
    // The address of a plus its size is that of b, not c. The text contains both addresses, which
    // belong to this scene, so it can't stand in the table.
    EXPECT_EXIT((scene.c->previous = scene.a, HeapErrorCheck(scene.heap)), testing::KilledBySignal(SIGABRT), "");
    EXPECT_THAT(Read("Log.txt"),
                testing::HasSubstr(
                    CharFormat("( MemTag->Prev + MemTag->Prev->Size ):0x%016llx  MemTag:0x%016llx", scene.b, scene.c)));
}

}  // namespace
