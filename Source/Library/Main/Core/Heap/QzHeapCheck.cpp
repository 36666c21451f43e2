// The check of a whole heap. Each step relies on those before it, and the first fault ends the process.
#include "QzHeap.h"

namespace qz {

namespace {

// `shown` is the block that the log shows behind the text, or null.
template <class... Arguments>
void Require(bool sound, MemTag* shown, const char16_t* fault, Arguments... arguments) {
    // The arguments are worked out before the call, even when `sound` holds, so each of them must
    // be readable in a healthy heap too.
    if (sound) return;
    AddLogTextUtf16(u"HeapErrorCheck Error : ");
    StopForDamage(shown, fault, arguments...);
}

const char16_t* Truth(bool value) { return value ? u"TRUE" : u"FALSE"; }

uintptr_t StartOf(MemTag* tag) { return AddressOf(tag->Start()); }
uintptr_t EndOf(MemTag* tag) { return StartOf(tag) + tag->size; }

// Tests each tag before following its `next`, so the walk ends at a damaged one. The later steps
// read these tags without such tests.
void CheckTags(const HeapMemory& memory) {
    const char16_t* const separate = Truth(memory.heap->separateTags);
    constexpr const char16_t* misaligned = u"メモリタグのアラインが不正です  Heap->UseSeparateInfo = %s";
    for (MemTag* tag = memory.first; tag; tag = tag->next) {
        // A tag in such a place can't even be read.
        Require(memory.heap->separateTags || AddressOf(tag) % blockAlignment == 0, nullptr, misaligned, separate);
        RequireTag(tag, u"HeapErrorCheck");
        // The tag must name the memory in whose chain it stands, and its block must lie in that
        // memory's room. Only then are the guards looked at.
        Require(tag->memory == &memory && memory.Holds(tag->Start(), tag->size), tag,
                u"メモリタグが確保したヒープメモリの範囲にありません  Heap->UseSeparateInfo = %s", separate);
        RequireGuards(tag, u"HeapErrorCheck");
        Require(StartOf(tag) % blockAlignment == 0, tag, misaligned, separate);
    }
}

// Three sums must agree: the sizes of all blocks, the heap's own used and free totals, and the
// rooms of its memories. Rooms of 4096 and 8192 bytes, for example, need blocks of 12288 bytes in
// all. A HeapMemory record at the start of the pages is not part of the room, as no block covers
// it.
void CheckWholeSize(const LibHeap& heap) {
    size_t blocks = 0, memories = 0;
    ForEachBlock(heap, [&](MemTag& tag) { blocks += tag.size; });
    for (const HeapMemory* memory = heap.memories; memory; memory = memory->next) memories += memory->room.size();
    const size_t counted = heap.used.size + heap.free.size;
    Require(blocks == counted, nullptr,
            u"総メモリサイズが一致しません  TotalSize:%lld   ( Heap->TotalUseSize + Heap->TotalFreeSize ):%lld", blocks,
            counted);
    Require(blocks == memories, nullptr, u"総メモリサイズが一致しません  TotalSize:%lld   TotalSize2:%lld", blocks,
            memories);
}

// Blocks fill their memory without gaps or overlaps, so a block at 0x1000 with size 0x40 must have
// its next one at 0x1040. At either end of a memory the link is null and nothing is compared.
void CheckLinks(MemTag& tag) {
    const char16_t* const field = tag.isSeparate ? u"->AllocAddress" : u"";
    if (tag.previous) {
        Require(
            EndOf(tag.previous) == StartOf(&tag), &tag,
            u"メモリタグの連結情報が不正です  ( MemTag->Prev%s + MemTag->Prev->Size ):0x%016llx  MemTag%s:0x%016llx",
            field, EndOf(tag.previous), field, StartOf(&tag));
    }
    if (tag.next) {
        Require(StartOf(tag.next) == EndOf(&tag), tag.isSeparate ? nullptr : &tag,
                u"メモリタグの連結情報が不正です  MemTag->Next%s:0x%016llx  ( MemTag%s + MemTag->Size ):0x%016llx",
                field, StartOf(tag.next), field, EndOf(&tag));
    }
}

// Free blocks may not stand side by side. RemoveHeapMemory needs this too, since it expects an
// unused memory to be one single free block. The second pass finds a pair that only `next` shows.
void CheckFreeNeighbours(const LibHeap& heap) {
    ForEachBlock(heap, [](MemTag& tag) {
        Require(!(tag.isFree && tag.previous && tag.previous->isFree), &tag,
                u"空きメモリタグが下位メモリアドレス方向に連続しています");
    });
    ForEachBlock(heap, [](MemTag& tag) {
        Require(!(tag.isFree && tag.next && tag.next->isFree), &tag,
                u"空きメモリタグが上位メモリアドレス方向に連続しています");
    });
}

template <class Record>
void CheckPool(const HeapPool<Record>& pool, const char16_t* fault) {
    // The limit ends the count even if damage has closed the list into a ring. With a length of 8
    // and 3 taken, 5 records must be unused; a ring stops the loop at 9, which can't match.
    int unused = 0;
    for (const Record* record = pool.unused; record && unused <= pool.length; record = record->next) ++unused;
    Require(unused == pool.length - pool.taken, nullptr, fault, unused, pool.length - pool.taken);
}

void CheckUsedBlocks(const LibHeap& heap) {
    BlockTotals used;
    ForEachBlock(heap, [&](MemTag& tag) {
        // DumpHeapInfo and CountUsedBlocks take a user size above 0 as the sign of use, so a free
        // block must not have one. A used block with a user size of 0 passes.
        Require(!(tag.isFree && tag.userSize > 0), &tag, u"使用メモリタグのリストの中に空きメモリタグがありました");
        if (!tag.isFree) used.Add(tag);
    });
    Require(used.count == heap.used.count, nullptr, u"使用メモリタグの数が一致しません  UseNum:%d  Heap->UseTagNum:%d",
            used.count, heap.used.count);
    Require(used.size == heap.used.size, nullptr,
            u"使用メモリのサイズが一致しません  TotalUseSize:%lld  Heap->TotalUseSize:%lld", used.size, heap.used.size);
}

// The class is worked out afresh from the size, so a size that changed while the block was listed
// shows up here.
void CheckListedBySize(MemTag& tag, int first, int second) {
    const SizeClass real = ClassOf(tag.size);
    Require(real.first == first && real.second == second, nullptr,
            u"TLSFエラー　　空きメモリタグサイズエラー  MSB:%d  i:%d  SLI:%d  j:%d", real.first, first, real.second,
            second);
    Require(tag.sizeClass == real, nullptr,
            u"TLSFエラー　　空きメモリタグカテゴリ情報エラー  MemTag->FLI:%d  MSB:%d  MemTag->SLI:%d  SLI:%d",
            tag.sizeClass.first, first, tag.sizeClass.second, second);
    Require(tag.isFree, &tag, u"TLSFエラー　　空きメモリタグリストに使用メモリタグが含まれていました");
}

// The maps must agree with the lists in both directions. If list 5 is the only filled one of level
// 3, secondLevel[3] is 1 << 5, or 32, and bit 3 of firstLevel is set. An empty level needs a zero
// map and a clear bit.
void CheckFreeLevel(const LibHeap& heap, int first, BlockTotals& listed) {
    for (int second = 0; second < SizeClass::secondLevels; ++second) {
        MemTag* tag = heap.freeLists[first][second];
        Require((heap.secondLevel[first] >> second & 1) == (tag != nullptr), nullptr,
                u"TLSFエラー　　カテゴリ２テーブルエラー");
        for (; tag; tag = tag->nextFree) {
            // In list mode the free blocks share freeLists[0][0] whatever their size.
            if (heap.mode == HeapMode::SizeClasses) CheckListedBySize(*tag, first, second);
            Require(tag->isFree, tag, u"空きメモリタグのリストの中に使用メモリタグがありました");
            listed.Add(*tag);
        }
    }
    Require((heap.firstLevel >> first & 1) == (heap.secondLevel[first] != 0), nullptr,
            u"TLSFエラー　　カテゴリ１テーブルエラー");
}

void CheckFreeBlocks(const LibHeap& heap) {
    BlockTotals listed;
    for (int first = 0; first < SizeClass::firstLevels; ++first) CheckFreeLevel(heap, first, listed);
    // A free block that is missing from the lists is noticed here.
    Require(listed.count == heap.free.count, nullptr,
            u"空きメモリタグの数が一致しません  FreeNum:%d  Heap->FreeTagNum:%d", listed.count, heap.free.count);
    Require(listed.size == heap.free.size, nullptr,
            u"空きメモリのサイズが一致しません  TotalFreeSize:%lld  Heap->TotalFreeSize:%lld", listed.size,
            heap.free.size);
}

void CheckUserBytes(MemTag& tag) {
    if (tag.isFree) return;
    const size_t alignment = tag.memory->heap->alignment;
    Require(AddressOf(tag.user) % alignment == 0, &tag,
            u"ユーザーメモリのアラインが指定されたアラインと異なります  "
            u"MemTag->UserAddress:0x%016llx  Heap->Aligned:0x%08x",
            AddressOf(tag.user), static_cast<unsigned>(alignment));
    // An inline tag must stand directly before the user's bytes, because TagOf steps back one tag
    // from the user's pointer. With a separate tag the bytes only have to lie in the memory's
    // room.
    const bool inPlace =
        tag.isSeparate ? tag.memory->Holds(tag.user, tag.userSize) : tag.user == tag.Start() + sizeof tag;
    Require(inPlace, &tag, u"ユーザーメモリが確保したヒープメモリの範囲にありません  Heap->UseSeparateInfo = %s",
            Truth(tag.isSeparate));
}

}  // namespace

int HeapErrorCheck(const LibHeap& heap) {
    const LibLockGuard guard(heap.lock);
    for (const HeapMemory* memory = heap.memories; memory; memory = memory->next) CheckTags(*memory);
    CheckWholeSize(heap);
    ForEachBlock(heap, CheckLinks);
    CheckFreeNeighbours(heap);
    CheckPool(heap.tagPool,
              u"タグ配列分離タイプの未使用タグの数が一致しません  "
              u"TagNum:%d  ( Heap->SepTagArrayLength - Heap->SepTagArrayUseNum ):%d");
    CheckPool(heap.memoryPool,
              u"ヒープメモリ情報分離タイプの未使用情報の数が一致しません  "
              u"HeapMemNum:%d  ( Heap->SepHeapMemArrayLength - Heap->SepHeapMemArrayUseNum ):%d");
    CheckUsedBlocks(heap);
    CheckFreeBlocks(heap);
    ForEachBlock(heap, CheckUserBytes);
    return 0;
}

}  // namespace qz
