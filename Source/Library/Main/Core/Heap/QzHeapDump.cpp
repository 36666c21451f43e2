// How the log shows the blocks of a heap.
#include <algorithm>
#include <cstdlib>
#include <string>

#include "QzChar.h"
#include "QzHeap.h"

namespace qz {

namespace {

// Another thread may be writing to its block, or giving it back, while the log shows what is in it.
[[gnu::no_sanitize("address", "thread")]] int ReadByte(const std::byte* place) { return std::to_integer<int>(*place); }

}  // namespace

void LogMemoryTagInfo(MemTag& tag) {
    if (tag.noDump) return;
    constexpr size_t longestName = 17;
    constexpr size_t mostDataBytes = 16;
    const size_t userSize = tag.userSize;
    const std::source_location caller = tag.caller;
    std::string_view name = caller.file_name();
    if (name.empty()) name = tag.isFree ? "Free" : "NoName";
    name.remove_prefix(name.size() - std::min(name.size(), longestName));

    std::string line = CharFormat(
        "\tsize:%10lld(%10.3fkb)  user size:%10lld(%10.3fkb)  time:%05d  file:%-26s  line:%-6d  ID:%-5d  addr:%08llx"
        "  data:[",
        tag.size, Kilobytes(tag.size), userSize, Kilobytes(userSize), tag.time.load(), name.data(), caller.line(),
        tag.id.load(), AddressOf(tag.user));
    const size_t shown = std::min(userSize, mostDataBytes);
    const bool canBeRead = tag.memory && tag.memory->Holds(tag.user, shown);  // a damaged tag may point anywhere
    for (size_t i = 0; canBeRead && i < shown; ++i) {
        line += CharFormat(i == 0 ? "%02x" : " %02x", ReadByte(tag.user + i));
    }
    AddLogText(line + "]\n");
}

int DumpHeapInfo(const LibHeap& heap) {
    const LibLockGuard guard(heap.lock);
    ForEachBlock(heap, [](MemTag& tag) {
        if (tag.userSize > 0) LogMemoryTagInfo(tag);
    });
    return 0;
}

void StopForDamage(MemTag* tag) {
    if (tag) LogMemoryTagInfo(*tag);
    std::abort();
}

}  // namespace qz
