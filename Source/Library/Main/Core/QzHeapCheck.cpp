/*
 * Examines a heap for damage and describes blocks in the log. Check walks each piece of memory
 * from tag to tag, then CheckFreeLists compares the free lists with their bitmaps, and the two
 * counts of free blocks must agree. The first mismatch is logged and aborts the process, so later
 * tests can build on what earlier ones have established.
 */
#include <algorithm>
#include <cstdlib>
#include <string>

#include "QzChar.h"
#include "QzHeap.h"

namespace qz {

namespace {

unsigned long long Address(const void* place) { return reinterpret_cast<uintptr_t>(place); }

// Another thread may be writing to its block, or giving it back, while the log shows what is in it.
[[gnu::no_sanitize("address", "thread")]] int ReadByte(const std::byte* place) { return std::to_integer<int>(*place); }

}  // namespace

void LogMemoryTagInfo(MemTag& tag) {
    constexpr size_t longestName = 17;
    constexpr size_t mostDataBytes = 16;
    // Read once, so that the line agrees with itself even if the owning thread changes the value
    // meanwhile.
    const size_t userSize = tag.userSize;
    const std::source_location caller = tag.caller;
    std::string_view name = caller.file_name();
    if (name.empty()) name = tag.isFree ? "Free" : "NoName";
    // Keeps the last 17 characters: "Source/Library/Main/Core/QzHeap.cpp" becomes
    // "n/Core/QzHeap.cpp". Only the front is cut, so data() still ends in the terminator that %s
    // needs.
    name.remove_prefix(name.size() - std::min(name.size(), longestName));

    std::string line = CharFormat(
        "\tsize:%10lld(%10.3fkb)  user size:%10lld(%10.3fkb)  time:%05d  file:%-26s  line:%-6d  ID:%-5d  addr:%08llx"
        "  data:[",
        static_cast<long long>(tag.size), Kilobytes(tag.size), static_cast<long long>(userSize), Kilobytes(userSize),
        tag.time.load(), name.data(), caller.line(), tag.id.load(), Address(tag.User()));
    // An unused block has a user size of 0 and shows no data; one of 20 bytes shows its first 16.
    for (size_t i = 0; i < std::min(userSize, mostDataBytes); ++i) {
        line += CharFormat(i == 0 ? "%02x" : " %02x", ReadByte(tag.User() + i));
    }
    AddLogText(line + "]\n");
}

void StopForDamage(MemTag* tag) {
    if (tag) LogMemoryTagInfo(*tag);
    std::abort();
}

void LibHeap::Check() const {
    int freeBlocks = 0;
    for (HeapMemory* memory = memories_; memory; memory = memory->next) {
        const std::byte* end = memory->pages.data() + memory->pages.size() - sizeof(MemTag);
        int usedBlocks = 0;
        MemTag* previous = nullptr;
        // The first tag is examined even if its size reads 0, because a piece starts with a block,
        // not with its end tag.
        for (MemTag* tag = memory->First(); tag->size || !previous; previous = tag, tag = tag->Next()) {
            // Comes before the other fields are used. With a wrong id none of them can be relied
            // on, so the tag itself is not logged.
            if (tag->magic != MemTag::magicId) {
                StopForDamage(nullptr,
                              u"HeapErrorCheck Error : メモリタグの MagicID が不正です、"
                              u"誤ったメモリアドレスが渡されたか、メモリが破壊されています");
            }
            // The size must be known to stay inside the piece before the end guard and the next
            // tag are located with it.
            if (tag->memory != memory || tag->size > static_cast<size_t>(end - tag->Start())) {
                StopForDamage(tag,
                              u"HeapErrorCheck Error : メモリタグが確保したヒープメモリの範囲にありません  "
                              u"Heap->UseSeparateInfo = FALSE");
            }
            if (tag->previous != previous) {
                StopForDamage(tag,
                              u"HeapErrorCheck Error : メモリタグの連結情報が不正です  "
                              u"( MemTag->Prev + MemTag->Prev->Size ):0x%016llx  MemTag:0x%016llx",
                              Address(tag->previous), Address(tag));
            }
            if (!tag->AreGuardsIntact()) {
                StopForDamage(tag,
                              u"HeapErrorCheck Error : デバッグ領域の破壊を確認しました、"
                              u"メモリの不正なアクセスが発生したことが考えられます");
            }
            // Free joins a block with free neighbours on both sides, so two in a row cannot come
            // about in normal use.
            if (tag->isFree && previous && previous->isFree) {
                StopForDamage(tag, u"HeapErrorCheck Error : 空きメモリタグが下位メモリアドレス方向に連続しています");
            }
            ++(tag->isFree ? freeBlocks : usedBlocks);
        }
        if (usedBlocks != memory->usedBlocks) {
            StopForDamage(nullptr,
                          u"HeapErrorCheck Error : 使用メモリタグの数が一致しません  UseNum:%d  Heap->UseTagNum:%d",
                          usedBlocks, memory->usedBlocks);
        }
    }
    // Fewer blocks here than in the walk means that a free block is in no list and would not be
    // found again.
    const int listed = CheckFreeLists();
    if (listed != freeBlocks) {
        StopForDamage(nullptr,
                      u"HeapErrorCheck Error : 空きメモリタグの数が一致しません  FreeNum:%d  Heap->FreeTagNum:%d",
                      listed, freeBlocks);
    }
}

// The number of blocks in the lists.
int LibHeap::CheckFreeLists() const {
    int blocks = 0;
    for (int first = 0; first < firstLevels; ++first) {
        // FindFree relies on this: a set bit over an empty second level would make it count 32
        // zeros and index past the last list. A missing bit would hide free blocks.
        if ((firstLevel_ >> first & 1) != (secondLevel_[first] != 0)) {
            StopForDamage(nullptr, u"HeapErrorCheck Error : TLSFエラー　　カテゴリ１テーブルエラー");
        }
        for (int second = 0; second < secondLevels; ++second) {
            if ((secondLevel_[first] >> second & 1) != (free_[first][second] != nullptr)) {
                StopForDamage(nullptr, u"HeapErrorCheck Error : TLSFエラー　　カテゴリ２テーブルエラー");
            }
            for (MemTag* tag = free_[first][second]; tag; tag = tag->nextFree) {
                // A size that changed while the block was listed shows up here; UnlinkFree would
                // then update the wrong list.
                const auto [tagFirst, tagSecond] = ClassOf(tag->size);
                if (tagFirst != first || tagSecond != second) {
                    StopForDamage(nullptr,
                                  u"HeapErrorCheck Error : TLSFエラー　　空きメモリタグサイズエラー  "
                                  u"MSB:%d  i:%d  SLI:%d  j:%d",
                                  tagFirst, first, tagSecond, second);
                }
                if (!tag->isFree) {
                    StopForDamage(tag,
                                  u"HeapErrorCheck Error : TLSFエラー　　"
                                  u"空きメモリタグリストに使用メモリタグが含まれていました");
                }
                ++blocks;
            }
        }
    }
    return blocks;
}

}  // namespace qz
