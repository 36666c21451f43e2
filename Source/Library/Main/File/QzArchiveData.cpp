#include "QzArchiveData.h"

#include "QzLog.h"

namespace qz {

ByteBlock AllocByteBlock(uint64_t size) {
    constexpr bool noDump = true;
    return {.data = LibBuffer<uint8_t>(static_cast<uint8_t*>(AllocLibMemoryAligned(size, 0, noDump))), .size = size};
}

ByteBlock AllocUnpacked(uint64_t size) {
    constexpr uint64_t largest = 1 << 30;
    if (size <= largest) return AllocByteBlock(size);
    AddLogFormatUtf16(u"展開後のサイズが大きすぎます : %llu", static_cast<unsigned long long>(size));
    return {};
}

ByteBlock ReadStoredData(DataStream& archive, uint64_t position, uint64_t size, const std::optional<ArchiveKey>& key,
                         uint64_t keyPosition) {
    ByteBlock block = AllocByteBlock(size);
    if (!block) return {};
    archive.Seek(static_cast<int64_t>(position), SeekOrigin::Start);
    if (archive.Read(block.data.get(), 1, size) != size) return {};
    if (key) XorWithArchiveKey(block.Bytes(), keyPosition, *key);
    return block;
}

ByteBlock Unpack(const ByteBlock& packed, uint64_t size, const Packing& packing) {
    if (!packed || !packing.CanHold(packed.size, size)) return {};
    constexpr uint64_t largestTrustedRatio = 32;
    const bool isDoubtful = packing.addsUp && size > packed.size * largestTrustedRatio;
    if (isDoubtful && !packing.addsUp(packed.Bytes(), size)) return {};
    ByteBlock output = AllocUnpacked(size);
    if (!output || !packing.decode(packed.Bytes(), output.Bytes())) return {};
    return output;
}

}  // namespace qz
