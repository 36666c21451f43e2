#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <source_location>
#include <span>

#include "QzHeapAccess.h"
#include "QzLog.h"
#include "QzThread.h"

// The heaps under the library's memory. A heap takes big pieces of memory and cuts them into blocks. Free blocks wait
// in lists by size, 32 for each power of two, so that finding, splitting and merging blocks takes the same few steps
// however many there are. The functions on single blocks take no lock: their caller holds one. QzOwnHeap.h offers heaps
// with other settings, which any thread may use.
namespace qz {

// Where heaps take their memory from.
class PageProvider {
public:
    virtual std::span<std::byte> Allocate(size_t size) = 0;  // at least `size` bytes; nothing when they are refused
    virtual void Free(std::span<std::byte> pages) = 0;

protected:
    ~PageProvider() = default;
};

class OsPages final : public PageProvider {
public:
    std::span<std::byte> Allocate(size_t size) override;
    void Free(std::span<std::byte> pages) override;
};
inline constinit OsPages osPages;

inline constexpr size_t blockAlignment = 16;  // every block begins at a multiple of it
inline constexpr size_t largestBlock = size_t{1} << 46;
inline constexpr uint32_t blockIdEnd = 1 << 24;  // where the ids of blocks wrap around

constexpr size_t RoundUp(size_t size, size_t unit) { return (size + unit - 1) / unit * unit; }
inline uintptr_t AddressOf(const void* place) { return reinterpret_cast<uintptr_t>(place); }

struct LibHeap;
struct MemTag;

// Describes one piece of a heap's memory, and stands at its start unless the heap keeps its tags apart.
struct alignas(blockAlignment) HeapMemory {
    LibHeap* heap = nullptr;
    std::span<std::byte> pages;  // as the heap got them
    std::span<std::byte> room;   // the part of them that the blocks cover
    MemTag* first = nullptr;
    HeapMemory* next = nullptr;  // the next older one
    int usedBlocks = 0;
    bool isProvided = false;  // it goes back to the provider with its last block

    bool Holds(const std::byte* start, size_t size) const {
        const size_t offset = AddressOf(start) - AddressOf(room.data());
        return offset < room.size() && size <= room.size() - offset;
    }
};

// Names a free list by the highest bit of a size and the five bits below it.
struct SizeClass {
    static constexpr int firstLevels = 48, secondBits = 5, secondLevels = 1 << secondBits;
    uint8_t first = 0, second = 0;
    bool operator==(const SizeClass&) const = default;
};
SizeClass ClassOf(size_t blockSize);

// The header of every block, used or free; it stands at the block's start unless the heap keeps its tags apart. A write
// out of bounds damages the guard at the end of this tag or the one at the end of the block.
struct MemTag {
    static constexpr uint32_t magicId = 'Q' | 'M' << 8 | 'E' << 16 | 'M' << 24;
    static constexpr uint64_t guardBytes = 0xAAAAAAAAAAAAAAAA;

    // The heap writes these.
    uint32_t magic = magicId;
    bool isFree = false;
    bool isSeparate = false;     // the block has neither this tag nor guards in it
    SizeClass sizeClass;         // names the list that a free block waits in
    size_t size = 0;             // of the whole block
    std::byte* user = nullptr;   // where the bytes for its user begin
    MemTag* previous = nullptr;  // the block before it in its memory; null for the first
    MemTag* next = nullptr;      // the block behind it; null for the last
    HeapMemory* memory = nullptr;
    MemTag* previousFree = nullptr;
    MemTag* nextFree = nullptr;

    // The thread that has the block writes these. Others read them only for the log.
    std::atomic<size_t> userSize = 0;  // the requested size; 0 while nobody uses the block
    std::atomic<std::source_location> caller = std::source_location();
    std::atomic<uint32_t> id = 0;
    std::atomic<uint16_t> time = 0;
    std::atomic<bool> noDump = false;  // the log never shows this block

    uint64_t guard = guardBytes;

    std::byte* Start() { return isSeparate ? user : reinterpret_cast<std::byte*>(this); }
    uint64_t* EndGuard() { return reinterpret_cast<uint64_t*>(reinterpret_cast<std::byte*>(this) + size) - 2; }

    // Both only for a tag that stands in its block.
    [[gnu::no_sanitize_address]] void SetEndGuard() { EndGuard()[0] = EndGuard()[1] = guardBytes; }
    [[gnu::no_sanitize_address]] bool AreGuardsIntact() {
        return guard == guardBytes && EndGuard()[0] == guardBytes && EndGuard()[1] == guardBytes;
    }
};
static_assert(sizeof(MemTag) % blockAlignment == 0);

// The size of a block with room for so many bytes.
constexpr size_t BlockSize(size_t userSize, bool separateTag = false) {
    return RoundUp(userSize, blockAlignment) + (separateTag ? 0 : sizeof(MemTag) + 2 * sizeof MemTag::guardBytes);
}

enum class HeapMode {
    List,         // all free blocks wait in the first list, by address, and the first that fits is taken
    SizeClasses,  // free blocks wait in the lists of their sizes
};

// A pool of records that the heap's owner provides, for a heap that must not write into the memory it manages.
template <class Record>
struct HeapPool {
    Record* unused = nullptr;  // chained by `next`
    int length = 0;
    int taken = 0;

    Record* Take() {
        Record* record = unused;
        unused = record->next;
        ++taken;
        return record;
    }
    void GiveBack(Record* record) {
        record->next = unused;
        unused = record;
        --taken;
    }
};

struct BlockTotals {
    int count = 0;
    size_t size = 0;

    void Add(const MemTag& tag) { ++count, size += tag.size; }
    void Remove(const MemTag& tag) { --count, size -= tag.size; }
};

// A heap keeps its lock when it is assigned new settings.
struct HeapLock : LibCriticalSection {
    HeapLock& operator=(const HeapLock&) { return *this; }
};

struct LibHeap {
    PageProvider* provider = nullptr;  // null for a heap that never grows
    size_t growthUnit = 0;             // what a new piece of memory has beyond the block that needs it
    HeapMode mode = HeapMode::SizeClasses;
    size_t alignment = blockAlignment;
    bool separateTags = false;
    HeapPool<MemTag> tagPool;
    HeapPool<HeapMemory> memoryPool;
    uint32_t nextId = 0;
    uint16_t time = 0;

    HeapMemory* memories = nullptr;  // the newest first
    BlockTotals used, free;
    uint64_t firstLevel = 0;                            // a bit for each level that has free blocks
    uint32_t secondLevel[SizeClass::firstLevels] = {};  // a bit for each list of that level that has some
    MemTag* freeLists[SizeClass::firstLevels][SizeClass::secondLevels] = {};

    mutable HeapLock lock;

    bool CanMakeTag() const { return !separateTags || tagPool.unused; }
};

// A block with room for `size` bytes, or null when memory runs out. This is the quick way for a heap whose mode,
// alignment and tags are the default ones; TakePlacedBlock serves every heap.
MemTag* TakeBlock(LibHeap& heap, size_t size);

struct Placement {
    size_t alignment = 0;  // of the user's bytes, on top of the heap's own
    bool fromTop = false;  // in list mode, the highest place that fits instead of the lowest
};
MemTag* TakePlacedBlock(LibHeap& heap, size_t size, Placement placement);

void ReleaseBlock(MemTag* tag);
// Resizes a block in place; false when it can't have that size or alignment there.
bool ResizeBlock(MemTag* tag, size_t size, size_t alignment);

// Adds memory to the heap; the caller keeps owning it. 0, or -1 when it is too small or a pool is empty.
int InsertHeapMemory(LibHeap& heap, std::span<std::byte> pages);

// Takes the memory at this address out again. 0; stops the process when the heap lacks it or uses any of it.
int SubHeapMemory(LibHeap& heap, const void* address);

// Gives the provider its memory back, blocks in use as well, and clears the heap with its settings. 0.
int ShutdownHeap(LibHeap& heap);

// 0; stops the process when anything is damaged.
int HeapErrorCheck(const LibHeap& heap);

// Goes through all blocks, those in the newest piece of memory first.
template <class Visit>
void ForEachBlock(const LibHeap& heap, Visit visit) {
    for (HeapMemory* memory = heap.memories; memory; memory = memory->next) {
        for (MemTag* tag = memory->first; tag; tag = tag->next) visit(*tag);
    }
}

// What the log says about a block in use.
struct BlockStamp {
    std::source_location caller;
    uint32_t id;
    uint16_t time;
    bool noDump = false;
};

inline void GiveToUser(MemTag* tag, size_t size, const BlockStamp& stamp) {
    tag->caller.store(stamp.caller, std::memory_order_relaxed);
    tag->id.store(stamp.id, std::memory_order_relaxed);
    tag->time.store(stamp.time, std::memory_order_relaxed);
    tag->noDump.store(stamp.noDump, std::memory_order_relaxed);
    tag->userSize.store(size, std::memory_order_relaxed);
    if (tag->isSeparate) return;
    ForbidAccess(tag->user, tag->size - sizeof *tag);
    AllowAccess(tag->user, size);
}

inline void TakeFromUser(MemTag* tag) {
    if (!tag->isSeparate) ForbidAccess(tag->user, tag->size - sizeof *tag);
    tag->userSize.store(0, std::memory_order_relaxed);
}

void LogMemoryTagInfo(MemTag& tag);     // a line, or nothing for a block that is kept out of the log
int DumpHeapInfo(const LibHeap& heap);  // the line of every block in use; 0
inline double Kilobytes(size_t size) { return static_cast<float>(size) / 1024; }

// Writes the tag, when there is one, into the log and ends the process at once.
[[noreturn]] void StopForDamage(MemTag* tag);

template <class... Arguments>
[[noreturn, gnu::cold]] void StopForDamage(MemTag* tag, const char16_t* format, Arguments... arguments) {
    AddLogFormatUtf16(format, arguments...);
    StopForDamage(tag);
}

[[noreturn]] inline void StopForBrokenGuards(MemTag* tag, const char16_t* operation) {
    StopForDamage(tag,
                  u"%s Error : デバッグ領域の破壊を確認しました、メモリの不正なアクセスが発生したことが考えられます",
                  operation);
}

// Each of these three checks the block, and on a fault stops the process with `operation` in the log.
inline void RequireTag(MemTag* tag, const char16_t* operation) {
    if (tag->magic == MemTag::magicId) return;
    StopForDamage(nullptr,
                  u"%s Error : メモリタグの MagicID が不正です、"
                  u"誤ったメモリアドレスが渡されたか、メモリが破壊されています",
                  operation);
}
inline void RequireGuards(MemTag* tag, const char16_t* operation) {
    if (!tag->isSeparate && !tag->AreGuardsIntact()) StopForBrokenGuards(tag, operation);
}
inline void RequireInUse(MemTag* tag, const char16_t* operation, const char16_t* attempt) {
    if (tag->userSize.load(std::memory_order_relaxed) > 0) return;
    StopForDamage(tag, u"%s Error : 解放済みのメモリに対して%sとしました", operation, attempt);
}

// The requested size of a block in use. An invalid or freed block stops the process.
inline size_t GetAllocSize(MemTag* tag) {
    RequireTag(tag, u"GetAllocSize");
    RequireInUse(tag, u"GetAllocSize", u"確保メモリサイズの取得を行おう");
    return tag->userSize.load(std::memory_order_relaxed);
}

}  // namespace qz
