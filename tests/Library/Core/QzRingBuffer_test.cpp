/*
 * Writes and reads a ring buffer so that its contents run over the end and then have to move into
 * a larger buffer, and compares the bytes with their source. The second test covers refused
 * lengths and a failed allocation. Sizes and stored bytes are read straight from the struct, so
 * the numbers below depend on the order of the calls.
 */
#include "QzRingBuffer.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "testing.h"

namespace {

using namespace qz;

std::vector<uint8_t> Read(RingBuffer& ring, int64_t length, bool peek = false) {
    std::vector<uint8_t> bytes(length);
    EXPECT_EQ(ReadRingBuffer(ring, bytes.data(), length, peek), 0);
    return bytes;
}

TEST(RingBuffer, GivesBytesBackInOrderAcrossItsEndAndItsGrowth) {
    std::vector<uint8_t> bytes(1500);
    std::iota(bytes.begin(), bytes.end(), 0);
    const auto part = [&](int from, int to) { return std::vector(bytes.begin() + from, bytes.begin() + to); };

    RingBuffer ring;
    // Reserving adds 1000 bytes to what was asked for.
    EXPECT_EQ(ReserveRingBuffer(ring, 10), 0);
    EXPECT_EQ(ring.size, 1010);

    EXPECT_EQ(WriteRingBuffer(ring, bytes.data(), 1000), 0);
    EXPECT_EQ(Read(ring, 900), part(0, 900));
    // Writing goes on at 1000 of 1010: 10 bytes go to the end and 190 to the front.
    EXPECT_EQ(WriteRingBuffer(ring, &bytes[1000], 200), 0);
    EXPECT_EQ(ring.size, 1010) << "there was room";
    // A peek leaves the bytes in place, so they are read again below.
    EXPECT_EQ(Read(ring, 300, true), part(900, 1200));

    EXPECT_EQ(WriteRingBuffer(ring, &bytes[1200], 300), 0);
    // 600 bytes are stored, and 1000 more don't fit in 1010. The buffer must grow while its
    // contents are split over its end, and keep their order.
    EXPECT_EQ(WriteRingBuffer(ring, bytes.data(), 1000), 0);
    EXPECT_GT(ring.size, 1010);
    EXPECT_EQ(Read(ring, 600), part(900, 1500));
    EXPECT_EQ(Read(ring, 1000), part(0, 1000));
    EXPECT_EQ(ring.storedBytes, 0);
}

TEST(RingBuffer, RefusesWhatItCannotGive) {
    RingBuffer ring;
    uint8_t bytes[4] = {1, 2, 3, 4};
    EXPECT_EQ(WriteRingBuffer(ring, bytes, -1), -1);
    EXPECT_EQ(WriteRingBuffer(ring, bytes, 4), 0);
    EXPECT_EQ(ReadRingBuffer(ring, bytes, 5), -1);
    EXPECT_EQ(ReadRingBuffer(ring, bytes, -1), -1);
    // The refused calls have taken nothing out.
    EXPECT_EQ(ring.storedBytes, 4);

    win::testing::FailCall("VirtualAlloc", 1, 100);
    EXPECT_EQ(ReserveRingBuffer(ring, 100'000'000), -1);
    EXPECT_EQ(ring.size, 0) << "its bytes are lost";
}

}  // namespace
