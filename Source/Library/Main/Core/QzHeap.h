#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <source_location>
#include <span>

#include "QzLog.h"

// The heaps under the library's memory. A heap takes big pieces of memory and cuts them into blocks. Free blocks wait
// in lists by size, 32 for each power of two, so that finding, cutting and joining blocks takes the same few steps
// however many there are. A heap has no lock: its owner holds one.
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

class LibHeap;
struct MemTag;

// Stands at the start of each piece of memory. Its blocks follow, and behind them a tag of size 0.
struct alignas(16) HeapMemory {
    LibHeap* heap;
    std::span<std::byte> pages;
    HeapMemory* next;
    int usedBlocks = 0;

    MemTag* First();
};

// Stands before every block, used or free. Whoever writes beyond his block damages the guard that ends this tag or the
// one that ends the block.
struct MemTag {
    static constexpr uint32_t magicId = 'Q' | 'M' << 8 | 'E' << 16 | 'M' << 24;
    static constexpr uint64_t guardBytes = 0xAAAAAAAAAAAAAAAA;

    // The heap's part.
    uint32_t magic = magicId;
    bool isFree = false;
    size_t size;       // of the whole block, this tag included
    MemTag* previous;  // the block before this one in memory
    HeapMemory* memory;
    MemTag* previousFree = nullptr;
    MemTag* nextFree = nullptr;

    // The part of the thread that has the block. Others read it only for the log.
    std::atomic<size_t> userSize = 0;  // what was asked for; 0 while nobody uses the block
    std::atomic<std::source_location> caller = std::source_location();
    std::atomic<uint32_t> id = 0;
    std::atomic<uint32_t> time = 0;

    uint64_t guard = guardBytes;

    std::byte* Start() { return reinterpret_cast<std::byte*>(this); }
    std::byte* User() { return Start() + sizeof *this; }
    MemTag* Next() { return reinterpret_cast<MemTag*>(Start() + size); }
    uint64_t* EndGuard() { return reinterpret_cast<uint64_t*>(Start() + size) - 2; }

    [[gnu::no_sanitize_address]] void SetEndGuard() { EndGuard()[0] = EndGuard()[1] = guardBytes; }
    [[gnu::no_sanitize_address]] bool AreGuardsIntact() {
        return guard == guardBytes && EndGuard()[0] == guardBytes && EndGuard()[1] == guardBytes;
    }
};
static_assert(sizeof(MemTag) % 16 == 0);

inline MemTag* HeapMemory::First() { return reinterpret_cast<MemTag*>(this + 1); }

// The size of a block with room for so many bytes.
constexpr size_t BlockSize(size_t userSize) {
    return sizeof(MemTag) + ((userSize + 15) & ~size_t{15}) + 2 * sizeof MemTag::guardBytes;
}

class LibHeap {
public:
    constexpr LibHeap(PageProvider& pages, size_t growthUnit) : pages_(pages), growthUnit_(growthUnit) {}
    LibHeap(const LibHeap&) = delete;
    LibHeap& operator=(const LibHeap&) = delete;

    // A block of this size or somewhat more, or null when memory runs out. Sizes are those of BlockSize.
    MemTag* Allocate(size_t blockSize);
    void Free(MemTag* tag);
    bool Resize(MemTag* tag, size_t blockSize);  // where it stands; false when there is no room

    // Memory whose last block is freed goes back, but for one piece, which serves the next request. That one goes back
    // when it stands empty from one call of this to the next.
    void ReleaseIdleMemory();

    // Gives all memory back, blocks in use as well.
    void Shutdown();

    // Goes through all blocks, those in the newest piece of memory first.
    void ForEachBlock(const std::function<void(MemTag&)>& visit) const;

    // Stops the process when anything is damaged.
    void Check() const;

private:
    static constexpr int firstLevels = 48;
    static constexpr int secondLevels = 32;
    struct SizeClass {
        int first, second;
    };
    static SizeClass ClassOf(size_t blockSize);

    MemTag* FindFree(size_t blockSize) const;
    void LinkFree(MemTag* tag);
    void UnlinkFree(MemTag* tag);
    void Cut(MemTag* tag, size_t blockSize);
    MemTag* AddMemory(size_t size);
    void RemoveMemory(HeapMemory* memory);
    void ReturnPages(std::span<std::byte> pages);
    int CheckFreeLists() const;

    PageProvider& pages_;
    size_t growthUnit_;
    HeapMemory* memories_ = nullptr;  // the newest first
    HeapMemory* empty_ = nullptr;
    bool emptyIsIdle_ = false;
    uint64_t firstLevel_ = 0;  // a bit for each level that has free blocks
    uint32_t secondLevel_[firstLevels] = {};
    MemTag* free_[firstLevels][secondLevels] = {};
};

void LogMemoryTagInfo(MemTag& tag);
inline double Kilobytes(size_t size) { return static_cast<float>(size) / 1024; }

// Writes the tag, when there is one, into the log and ends the process where it stands.
[[noreturn]] void StopForDamage(MemTag* tag);

template <class... Arguments>
[[noreturn]] void StopForDamage(MemTag* tag, const char16_t* format, Arguments... arguments) {
    AddLogFormatUtf16(format, arguments...);
    StopForDamage(tag);
}

}  // namespace qz
