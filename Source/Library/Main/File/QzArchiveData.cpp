#include "QzArchiveData.h"

namespace qz {

ByteBlock AllocByteBlock(uint64_t size) { return {.data = AllocLibBuffer<uint8_t>(size), .size = size}; }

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
    ByteBlock output = AllocByteBlock(size);
    if (!output || !packing.decode(packed.Bytes(), output.Bytes())) return {};
    return output;
}

}  // namespace qz
