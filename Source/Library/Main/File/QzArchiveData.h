#pragma once

#include <optional>

#include "QzArchiveCodec.h"
#include "QzMemory.h"
#include "QzStream.h"

// The way from an archive's stored bytes to what they hold.
namespace qz {

// Bytes in the library's memory, which the log never shows; false when there was none left or they couldn't be had.
struct ByteBlock {
    LibBuffer<uint8_t> data;
    size_t size = 0;
    explicit operator bool() const { return data != nullptr; }
    std::span<uint8_t> Bytes() const { return {data.get(), size}; }
};
ByteBlock AllocByteBlock(uint64_t size);

// Reads `size` bytes and takes the key off them, which began at `keyPosition`.
ByteBlock ReadStoredData(DataStream& archive, uint64_t position, uint64_t size, const std::optional<ArchiveKey>& key,
                         uint64_t keyPosition);

struct Packing {
    bool (*decode)(std::span<const uint8_t> packed, std::span<uint8_t> output);
    // The most that one packed byte can stand for. Sizes that promise more are lies, found before memory is asked for.
    uint64_t maximumRatio;
    bool (*addsUp)(std::span<const uint8_t> packed, uint64_t size) = nullptr;  // the closer look at a large ratio
    bool CanHold(uint64_t packedSize, uint64_t size) const { return size <= packedSize * maximumRatio; }
};
inline constexpr Packing lzPacking = {.decode = DecodeLzData, .maximumRatio = 2049, .addsUp = DoesLzDataAddUp};
inline constexpr Packing huffmanPacking = {.decode = DecodeHuffmanData, .maximumRatio = 8};

ByteBlock Unpack(const ByteBlock& packed, uint64_t size, const Packing& packing);

}  // namespace qz
