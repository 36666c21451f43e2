#pragma once

#include <optional>

#include "QzArchiveCodec.h"
#include "QzMemory.h"
#include "QzStream.h"

// Reading, decrypting and unpacking an archive's stored data.
namespace qz {

// Bytes in the library's memory, which the log never shows. A block is false when memory ran out or its data couldn't
// be read.
struct ByteBlock {
    LibBuffer<uint8_t> data;
    size_t size = 0;
    explicit operator bool() const { return data != nullptr; }
    std::span<uint8_t> Bytes() const { return {data.get(), size}; }
};
ByteBlock AllocByteBlock(uint64_t size);
// For what packed data unpacks to. Empty above 1 GB, since a small file can claim any size.
ByteBlock AllocUnpacked(uint64_t size);

// Reads `size` bytes and decrypts them. `keyPosition` is the offset into the key of the first byte.
ByteBlock ReadStoredData(DataStream& archive, uint64_t position, uint64_t size, const std::optional<ArchiveKey>& key,
                         uint64_t keyPosition);

struct Packing {
    bool (*decode)(std::span<const uint8_t> packed, std::span<uint8_t> output);
    // The most that one packed byte can stand for. A size that claims more is refused before any memory is allocated.
    uint64_t maximumRatio;
    bool (*addsUp)(std::span<const uint8_t> packed, uint64_t size) = nullptr;  // an exact check, for a large ratio
    bool CanHold(uint64_t packedSize, uint64_t size) const { return size <= packedSize * maximumRatio; }
};
inline constexpr Packing lzPacking = {.decode = DecodeLzData, .maximumRatio = 2049, .addsUp = DoesLzDataAddUp};
inline constexpr Packing huffmanPacking = {.decode = DecodeHuffmanData, .maximumRatio = 8};

ByteBlock Unpack(const ByteBlock& packed, uint64_t size, const Packing& packing);

}  // namespace qz
