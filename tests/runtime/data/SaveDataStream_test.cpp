#include "SaveDataStream.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

using Bytes = std::vector<uint8_t>;

struct Lantern {
    int x = 0;
    double height = 0;
    std::string name;
    std::vector<int32_t> colors;
    bool operator==(const Lantern&) const = default;
};

void Fields(SaveDataStream& stream, Lantern& lantern) {
    stream.Int16(lantern.x);
    stream.Int32(lantern.height);
    stream.Text16(lantern.name);
    stream.Int32List(lantern.colors);
}

Bytes Written(Lantern lantern) {
    SaveDataStream writer = SaveDataStream::Writer(), measurer = SaveDataStream::Measurer();
    Fields(writer, lantern);
    Fields(measurer, lantern);
    EXPECT_EQ(measurer.Position(), writer.Position());
    return writer.TakeBytes();
}

std::optional<Lantern> ReadBack(std::span<const uint8_t> bytes, bool utf8 = true) {
    SaveDataStream reader = SaveDataStream::Reader(bytes);
    reader.utf8 = utf8;
    Lantern lantern;
    Fields(reader, lantern);
    return reader.Good() ? std::optional(lantern) : std::nullopt;
}

TEST(SaveDataStream, WritesMeasuresAndReadsOneListOfFields) {
    const Bytes bytes = Written({-2, 258.9, "ab", {7}});
    EXPECT_EQ(bytes, (Bytes{0xFE, 0xFF, 2, 1, 0, 0, 3, 0, 'a', 'b', 0, 1, 0, 0, 0, 7, 0, 0, 0}));
    EXPECT_EQ(ReadBack(bytes), (Lantern{-2, 258, "ab", {7}}));
    for (size_t length = 0; length < bytes.size(); ++length) EXPECT_FALSE(ReadBack(std::span(bytes).first(length)));
}

TEST(SaveDataStream, RefusesCountsThatTheDataCannotHold) {
    EXPECT_FALSE(ReadBack(Bytes{0, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0, 0, 0, 0}));
    EXPECT_FALSE(ReadBack(Bytes{0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0x7F, 0, 0, 0, 0}));
}

TEST(SaveDataStream, CutsLongTextsBetweenCharactersAndConvertsOldOnes) {
    const std::string fits(32'765, 'a');
    EXPECT_EQ(ReadBack(Written({.name = fits + "あ"}))->name, fits);
    EXPECT_EQ(ReadBack(Written({.name = "\x82\xA0"}), false)->name, "あ");
}

}  // namespace
