/*
 * Stores bytes in a circle, so that reading moves a position instead of the data. Writing first
 * reserves room and then copies in up to two pieces, and reading does the same in reverse. There
 * is no lock, so callers must keep threads apart.
 */
#include "QzRingBuffer.h"

#include <algorithm>

#include "QzLog.h"

namespace qz {

// Where the byte stands that is `distance` behind the oldest one.
static int64_t PositionAfter(const RingBuffer& ring, int64_t distance) {
    // One subtraction is enough, as neither the read position nor the distance exceeds the size: 8
    // + 5 in a buffer of 10 is position 3.
    const int64_t position = ring.readPosition + distance;
    return position < ring.size ? position : position - ring.size;
}

int ReserveRingBuffer(RingBuffer& ring, int64_t length) {
    if (length < 0) return -1;
    if (ring.size - ring.storedBytes >= length) return 0;

    constexpr int64_t spareBytes = 1000;
    RingBuffer larger;
    // With 3000 bytes stored and 500 to come, this makes 4500 + 500 + 1000 = 6000.
    larger.size = ring.storedBytes * 3 / 2 + length + spareBytes;
    larger.data = AllocLibBuffer<uint8_t>(larger.size);
    if (!larger.data) {
        ring = {};
        return AddErrorLogFormatUtf16(u"リングバッファの再確保に失敗しました(確保しようとしたサイズ %lld byte)",
                                      static_cast<long long>(larger.size));
    }
    larger.storedBytes = ring.storedBytes;
    // Reading also straightens the bytes, so the new buffer starts at position 0.
    ReadRingBuffer(ring, larger.data.get(), ring.storedBytes);
    ring = std::move(larger);
    return 0;
}

int WriteRingBuffer(RingBuffer& ring, const void* source, int64_t length) {
    if (ReserveRingBuffer(ring, length) < 0) return -1;
    const auto* bytes = static_cast<const uint8_t*>(source);
    const int64_t start = PositionAfter(ring, ring.storedBytes);
    // With size 10, start 8 and length 5, two bytes go to the end and three to the front.
    const int64_t toEnd = std::min(length, ring.size - start);
    std::copy_n(bytes, toEnd, ring.data.get() + start);
    std::copy_n(bytes + toEnd, length - toEnd, ring.data.get());
    ring.storedBytes += length;
    return 0;
}

int ReadRingBuffer(RingBuffer& ring, void* destination, int64_t length, bool peek) {
    if (length < 0 || length > ring.storedBytes) return -1;
    auto* bytes = static_cast<uint8_t*>(destination);
    const int64_t toEnd = std::min(length, ring.size - ring.readPosition);
    std::copy_n(ring.data.get() + ring.readPosition, toEnd, bytes);
    std::copy_n(ring.data.get(), length - toEnd, bytes + toEnd);
    if (!peek) {
        ring.readPosition = PositionAfter(ring, length);
        ring.storedBytes -= length;
    }
    return 0;
}

}  // namespace qz
