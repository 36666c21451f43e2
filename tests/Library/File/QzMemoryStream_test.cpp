/*
 * Pins down how a stream over bytes in memory counts elements, reports its end and limits seeks.
 */
#include <gtest/gtest.h>

#include "QzStream.h"

namespace {

using qz::SeekOrigin;

TEST(MemoryStream, ReadsWholeElementsAndThenTheRest) {
    const uint8_t data[10] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    qz::MemoryStream stream(data);
    uint8_t buffer[12] = {};
    EXPECT_EQ(stream.Read(buffer, 4, 3), 2u);
    EXPECT_EQ(stream.Tell(), 8);
    // The last two bytes, fewer than an element, still count as one; Eof waits for a read that
    // gets nothing.
    EXPECT_EQ(stream.Read(buffer, 4, 3), 1u);
    EXPECT_EQ(buffer[1], 9);
    EXPECT_FALSE(stream.Eof());
    EXPECT_EQ(stream.Read(buffer, 4, 3), 0u);
    EXPECT_TRUE(stream.Eof());
}

TEST(MemoryStream, SeeksWithinTheImage) {
    const uint8_t data[3] = {};
    qz::MemoryStream stream(data);
    const struct {
        int64_t offset;
        SeekOrigin origin;
        int64_t position;
    } cases[] = {
        {2, SeekOrigin::Start, 2},
        {-1, SeekOrigin::Current, 1},
        {-5, SeekOrigin::End, 0},
        {5, SeekOrigin::End, 3},
        {INT64_MAX, SeekOrigin::Current, 3},
        {INT64_MIN, SeekOrigin::Current, 0},
        {-1, SeekOrigin::Start, 0},
        {2, SeekOrigin{3}, 0},
    };
    // Each seek starts where the last one ended, and the position is held within 0 to 3, even
    // where the sum would overflow.
    for (const auto& c : cases) {
        EXPECT_EQ(stream.Seek(c.offset, c.origin), 0);
        EXPECT_EQ(stream.Tell(), c.position) << c.offset;
    }
}

}  // namespace
