#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "QzMemory.h"

// Samples as every part of the sound engine hands them on.
namespace qz {

// Integer samples, little-endian, the channels of a frame side by side. Those of 8 bits are unsigned.
struct PcmFormat {
    static constexpr int maxChannels = 32, minRate = 100, maxRate = 768'000;

    int channels = 0;
    int rate = 0;  // frames a second
    int bits = 0;

    int BlockAlign() const { return channels * bits / 8; }  // the bytes of a frame
    int64_t BytesPerSecond() const { return int64_t{rate} * BlockAlign(); }
    int64_t WholeBlocks(int64_t bytes) const { return bytes - bytes % BlockAlign(); }

    // Every format that comes out of a file passes this test before anything is computed from it.
    bool IsPlayable() const {
        return channels >= 1 && channels <= maxChannels && rate >= minRate && rate <= maxRate &&
               (bits == 8 || bits == 16 || bits == 24 || bits == 32);
    }
    bool operator==(const PcmFormat&) const = default;
};

// Play goes back to `start` when it reaches `end`.
struct LoopArea {
    int64_t start = 0;
    int64_t end = 0;

    bool IsSet() const { return start != end; }
    bool operator==(const LoopArea&) const = default;
};

// The samples of a sound or of a ring buffer. Duplicates share one block.
struct WaveDataBlock {
    LibBuffer<uint8_t> data;
    int64_t size = 0;
    LibBuffer<uint8_t> stereoCopy;  // of mono samples, where an output plays that instead

    std::span<uint8_t> Bytes() const { return {data.get(), static_cast<size_t>(size)}; }
};

// A block of zeros; null for a size below 0 or from 2 GiB on, and when memory runs out.
inline std::shared_ptr<WaveDataBlock> AllocWaveDataBlock(int64_t size) {
    auto data = size >= 0 && size <= INT32_MAX ? AllocLibBufferZeroed<uint8_t>(size) : nullptr;
    return data ? std::make_shared<WaveDataBlock>(WaveDataBlock{std::move(data), size}) : nullptr;
}

}  // namespace qz
