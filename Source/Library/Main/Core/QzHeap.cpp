/*
 * Hands out blocks from lists of free ones sorted by size and asks the page provider for more
 * memory when no list has a fit. Allocate takes a block out of its list and cuts off the surplus;
 * Free joins a block with its free neighbours and lists the result. Two levels of bitmaps mirror
 * the lists. A block's size decides its list, so it must leave the list before its size changes.
 */
#include "QzHeap.h"

#include <algorithm>
#include <bit>
#include <new>

#include "QzHeapAccess.h"

namespace qz {

namespace {

constexpr size_t largestBlock = size_t{1} << 46;
constexpr size_t smallestGrowth = 1 << 20;

MemTag* MakeTag(std::byte* place, size_t blockSize, MemTag* previous, HeapMemory* memory) {
    AllowAccess(place, sizeof(MemTag));
    return new (place) MemTag{.size = blockSize, .previous = previous, .memory = memory};
}

// Makes one block of this one and the next.
void JoinNext(MemTag* tag) {
    tag->size += tag->Next()->size;
    // Next() is by now the block behind the swallowed one. The swallowed block's end guard serves
    // the joined block.
    tag->Next()->previous = tag;
}

}  // namespace

LibHeap::SizeClass LibHeap::ClassOf(size_t blockSize) {
    const int first = std::bit_width(blockSize) - 1;
    // The top bit gives the first level, the five bits below it the second. For 1600 that is 10
    // and 1600 >> 5 = 50, 50 % 32 = 18, the class from 1600 to 1631.
    return {first, static_cast<int>((blockSize >> (first - 5)) % secondLevels)};
}

MemTag* LibHeap::FindFree(size_t blockSize) const {
    // Rounded up to the next class, so that every block of the class found is large enough.
    const size_t classWidth = std::bit_floor(blockSize) / secondLevels;
    // A request of 1616 is looked up as 1647, in class 19, which starts at 1632; class 18 may hold
    // blocks of only 1600.
    auto [first, second] = ClassOf(blockSize + classWidth - 1);
    uint32_t seconds = secondLevel_[first] & (~uint32_t{0} << second);
    if (!seconds) {
        const uint64_t firsts = firstLevel_ & (~uint64_t{1} << first);
        if (!firsts) return nullptr;
        first = std::countr_zero(firsts);
        seconds = secondLevel_[first];
    }
    return free_[first][std::countr_zero(seconds)];
}

void LibHeap::LinkFree(MemTag* tag) {
    const auto [first, second] = ClassOf(tag->size);
    MemTag*& head = free_[first][second];
    tag->isFree = true;
    tag->previousFree = nullptr;
    tag->nextFree = head;
    if (head) head->previousFree = tag;
    head = tag;
    firstLevel_ |= uint64_t{1} << first;
    secondLevel_[first] |= uint32_t{1} << second;
}

void LibHeap::UnlinkFree(MemTag* tag) {
    tag->isFree = false;
    if (tag->nextFree) tag->nextFree->previousFree = tag->previousFree;
    if (tag->previousFree) {
        // Not the head, so the list keeps a block and its bits stay set.
        tag->previousFree->nextFree = tag->nextFree;
        return;
    }
    const auto [first, second] = ClassOf(tag->size);
    free_[first][second] = tag->nextFree;
    if (tag->nextFree) return;
    secondLevel_[first] &= ~(uint32_t{1} << second);
    if (!secondLevel_[first]) firstLevel_ &= ~(uint64_t{1} << first);
}

// Makes a free block of what this one has too much, unless that is too small for one.
void LibHeap::Cut(MemTag* tag, size_t blockSize) {
    const size_t rest = tag->size - blockSize;
    // The block keeps a rest that has no room for a tag, 16 bytes and the end guard.
    if (rest < BlockSize(1)) return;
    MemTag* next = tag->Next();
    next->previous = MakeTag(tag->Start() + blockSize, rest, tag, tag->memory);
    LinkFree(next->previous);
    tag->size = blockSize;
    tag->SetEndGuard();
}

MemTag* LibHeap::Allocate(size_t blockSize) {
    if (blockSize > largestBlock) return nullptr;
    MemTag* tag = FindFree(blockSize);
    // Asks for less spare room after each refusal: a unit of 4 MiB gives tries with 4, 2 and 1 MiB
    // beyond the block.
    for (size_t unit = growthUnit_; !tag && unit >= smallestGrowth; unit /= 2) tag = AddMemory(blockSize + unit);
    if (!tag) return nullptr;
    UnlinkFree(tag);
    Cut(tag, blockSize);
    ++tag->memory->usedBlocks;
    if (tag->memory == empty_) empty_ = nullptr;
    return tag;
}

void LibHeap::Free(MemTag* tag) {
    HeapMemory* memory = tag->memory;
    if (tag->Next()->isFree) {
        UnlinkFree(tag->Next());
        JoinNext(tag);
    }
    if (tag->previous && tag->previous->isFree) {
        tag = tag->previous;
        UnlinkFree(tag);
        JoinNext(tag);
    }
    LinkFree(tag);
    if (--memory->usedBlocks > 0) return;
    // This is another piece than `memory`, since Allocate clears empty_ once a block of that piece
    // is used.
    if (empty_) RemoveMemory(empty_);
    empty_ = memory;
    emptyIsIdle_ = false;
}

bool LibHeap::Resize(MemTag* tag, size_t blockSize) {
    const bool nextIsFree = tag->Next()->isFree;
    if (blockSize > tag->size + (nextIsFree ? tag->Next()->size : 0)) return false;
    // Joined even when the block shrinks, so that the rest left by Cut does not border on another
    // free block.
    if (nextIsFree) {
        UnlinkFree(tag->Next());
        JoinNext(tag);
    }
    Cut(tag, blockSize);
    return true;
}

// The free block that fills the new memory, or null.
MemTag* LibHeap::AddMemory(size_t size) {
    const std::span<std::byte> pages = pages_.Allocate(sizeof(HeapMemory) + size + sizeof(MemTag));
    if (pages.empty()) {
        AddLogTextUtf16(u"ヒープ用メモリの確保に失敗しました\n");
        return nullptr;
    }
    AddLeakRoots(pages);
    ForbidAccess(pages.data(), pages.size());
    AllowAccess(pages.data(), sizeof(HeapMemory));
    memories_ = new (pages.data()) HeapMemory{.heap = this, .pages = pages, .next = memories_};
    const size_t room = (pages.size() - sizeof(HeapMemory) - sizeof(MemTag)) & ~size_t{15};
    MemTag* first = MakeTag(pages.data() + sizeof(HeapMemory), room, nullptr, memories_);
    first->SetEndGuard();
    MakeTag(first->Start() + room, 0, first, memories_);
    LinkFree(first);
    return first;
}

void LibHeap::RemoveMemory(HeapMemory* memory) {
    MemTag* first = memory->First();
    if (!first->isFree) {
        StopForDamage(first, u"SubHeapMemory Error : ヒープメモリを使用している先頭タグが使用メモリタグでした");
    }
    if (first->Next()->size != 0) {
        StopForDamage(first, u"SubHeapMemory Error : ヒープメモリを使用している使用メモリタグが二つ以上あります");
    }
    // Otherwise FindFree could still hand out a block in memory that has gone back.
    UnlinkFree(first);
    HeapMemory** link = &memories_;
    while (*link != memory) link = &(*link)->next;
    *link = memory->next;
    ReturnPages(memory->pages);
}

void LibHeap::ReturnPages(std::span<std::byte> pages) {
    AllowAccess(pages.data(), pages.size());
    RemoveLeakRoots(pages);
    pages_.Free(pages);
}

// The first call after a piece runs empty only marks it, the next one returns it. If the piece is
// used in between, Free resets the mark.
void LibHeap::ReleaseIdleMemory() {
    if (empty_ && emptyIsIdle_) {
        RemoveMemory(empty_);
        empty_ = nullptr;
    }
    emptyIsIdle_ = true;
}

void LibHeap::Shutdown() {
    while (memories_) {
        // The record lies within the pages it describes, so both fields are read before these go
        // back.
        const std::span<std::byte> pages = memories_->pages;
        memories_ = memories_->next;
        ReturnPages(pages);
    }
    empty_ = nullptr;
    firstLevel_ = 0;
    std::ranges::fill(secondLevel_, 0);
    for (auto& lists : free_) std::ranges::fill(lists, nullptr);
}

// `visit` must not free or resize the block, because the step to the next one reads its tag
// afterwards.
void LibHeap::ForEachBlock(const std::function<void(MemTag&)>& visit) const {
    for (HeapMemory* memory = memories_; memory; memory = memory->next) {
        for (MemTag* tag = memory->First(); tag->size; tag = tag->Next()) visit(*tag);
    }
}

}  // namespace qz
