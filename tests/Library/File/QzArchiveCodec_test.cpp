#include "QzArchiveCodec.h"

#include <gtest/gtest.h>

#include <random>

#include "ArchivePacker.h"

namespace {

using packer::Bytes;

Bytes TextBytes(std::string_view text) { return {text.begin(), text.end()}; }

Bytes RandomBytes(size_t size, int values, unsigned seed = 1) {
    std::mt19937 random(seed);
    Bytes bytes(size);
    for (auto& byte : bytes) byte = static_cast<uint8_t>(random() % values);
    return bytes;
}

// Data of many natures: empty, tiny, all the same, repeating at every small distance, noise, skewed.
std::vector<Bytes> Samples() {
    std::vector<Bytes> samples = {{}, {7}, TextBytes("abc"), Bytes(100'000, 0), RandomBytes(70'000, 256)};
    for (size_t distance = 1; distance <= 20; ++distance) {
        Bytes repeating = RandomBytes(distance, 256, 5);
        while (repeating.size() < 3 * distance + 40) repeating.push_back(repeating[repeating.size() - distance]);
        samples.push_back(repeating);
    }
    Bytes mixed = RandomBytes(40'000, 3);
    for (size_t i = 0; i < mixed.size(); i += 97) mixed[i] = static_cast<uint8_t>(i * i);
    samples.push_back(mixed);
    // Weights that double make codes far longer than any look-up table.
    Bytes skewed;
    for (int i = 0; i < 18; ++i) skewed.insert(skewed.end(), size_t{1} << i, static_cast<uint8_t>(i * 13));
    std::ranges::shuffle(skewed, std::mt19937(3));
    samples.push_back(skewed);
    return samples;
}

TEST(ArchiveLz, ReadsTokensAsWritten) {
    // Escape byte 5. "A", an escaped 5, then repeats: of length 4 + 6 from distance 1 (code 6 << 3 = 0x30, kept as 0x31
    // because it lies above 5), and of length 4 + 1 + 32 from 2 back, with a second length byte and two of distance.
    const Bytes packed = {49, 0, 0, 0, 20, 0, 0, 0, 5, 'A', 5, 5, 5, 0x31, 0, 5, 0x0E, 1, 1, 0};
    Bytes expected = TextBytes("A");
    expected.resize(49, 5);
    Bytes output(49);
    EXPECT_EQ(qz::GetLzDataSize(packed), 49u);
    EXPECT_TRUE(qz::DecodeLzData(packed, output));
    EXPECT_EQ(output, expected);
}

TEST(ArchiveHuffman, ReadsBitsAsWritten) {
    // Sizes 3 in 2 bits each, then 256 equal weights of 1: the tree is balanced, and a byte's code is its own bits,
    // highest first, read from the lowest bit of each code byte on.
    Bytes packed;
    packer::BitWriter header(packed);
    for (int i = 0; i < 2; ++i) {
        header.Number(1, 6);
        header.Number(3, 2);
    }
    for (int i = 0; i < 256; ++i) {
        header.Number(0, 3);
        header.Number(i == 0 ? 0b101 : 0b000, 3);  // the first weight has no sign
    }
    for (const uint8_t code : {0x80, 0x40, 0xC1}) packed.push_back(code);
    Bytes output(3);
    EXPECT_EQ(qz::GetHuffmanDataSize(packed), 3u);
    EXPECT_TRUE(qz::DecodeHuffmanData(packed, output));
    EXPECT_EQ(output, (Bytes{0x01, 0x02, 0x83}));
}

TEST(ArchiveCodec, GivesBackWhatWasPacked) {
    for (const Bytes& data : Samples()) {
        Bytes output(data.size());
        EXPECT_TRUE(qz::DecodeLzData(packer::PackLz(data), output));
        EXPECT_EQ(output, data);
        std::ranges::fill(output, 0);
        EXPECT_TRUE(qz::DecodeHuffmanData(packer::PackHuffman(data), output));
        EXPECT_EQ(output, data);
    }
}

TEST(ArchiveLz, RefusesDamagedData) {
    const struct {
        const char* what;
        Bytes tokens;
        size_t size;
    } cases[] = {
        {"more literals than announced", {1, 2, 3}, 2},       {"fewer", {1, 2, 3}, 4},
        {"a repeat from before the start", {1, 0, 1, 1}, 5},  {"a repeat past the end", {1, 0, 1, 0}, 4},
        {"four bytes of distance", {1, 0, 4, 0, 0, 0, 0}, 5}, {"cut off at a code", {1, 0}, 5},
        {"cut off in a distance", {1, 0, 2, 0}, 5},           {"cut off in a length", {1, 0, 5}, 5},
    };
    for (const auto& c : cases) {
        Bytes packed;
        packer::Append(packed, static_cast<uint32_t>(c.size));
        packer::Append(packed, static_cast<uint32_t>(9 + c.tokens.size()));
        packed.push_back(0);
        packed.insert(packed.end(), c.tokens.begin(), c.tokens.end());
        Bytes output(c.size);
        EXPECT_FALSE(qz::DecodeLzData(packed, output)) << c.what;
    }
    EXPECT_EQ(qz::GetLzDataSize(Bytes{1, 0, 0, 0, 10, 0, 0, 0, 0}), std::nullopt) << "longer than the data";
    EXPECT_EQ(qz::GetLzDataSize(Bytes(8)), std::nullopt);
}

// Whatever a byte is changed to, and wherever the data ends, the decoders keep to their buffers and come to an end.
TEST(ArchiveCodec, SurvivesAnyDamage) {
    Bytes data = RandomBytes(600, 6);
    data.insert(data.end(), data.begin(), data.begin() + 500);
    Bytes output(data.size());
    std::mt19937 random(11);
    for (const Bytes& packed : {packer::PackLz(data), packer::PackHuffman(data)}) {
        for (size_t i = 0; i < packed.size(); ++i) {
            const Bytes cut(packed.begin(), packed.begin() + static_cast<ptrdiff_t>(i));
            EXPECT_FALSE(qz::DecodeLzData(cut, output) || qz::DecodeHuffmanData(cut, output)) << i;
            Bytes damaged = packed;
            damaged[i] = static_cast<uint8_t>(random());
            qz::DecodeLzData(damaged, output);
            qz::DecodeHuffmanData(damaged, output);
        }
    }
}

TEST(ArchiveKey, FollowsFromBothHalvesOfTheText) {
    // The check value of CRC-32 belongs to "123456789": here it stands in the even places, and in the odd ones.
    EXPECT_EQ(qz::ComputeCrc32(TextBytes("123456789")), 0xCBF43926u);
    EXPECT_EQ(qz::MakeArchiveKey("112233445566778899"), (qz::ArchiveKey{0x26, 0x39, 0xF4, 0xCB, 0x26, 0x39, 0xF4}));
    EXPECT_EQ(qz::MakeArchiveKey("abc"), qz::MakeArchiveKey("abcQZBQZARC"));
    EXPECT_EQ(qz::MakeArchiveKey(""), qz::MakeArchiveKey("QZBQZARC"));
}

TEST(ArchiveKey, AppliesByPosition) {
    const qz::ArchiveKey key = {1, 2, 3, 4, 5, 6, 7};
    Bytes whole(200);
    qz::XorWithArchiveKey(whole, 3, key);
    for (size_t i = 0; i < whole.size(); ++i) ASSERT_EQ(whole[i], key[(3 + i) % 7]);
    for (size_t at = 0; at < whole.size(); at += 61) {
        qz::XorWithArchiveKey(std::span(whole).subspan(at, std::min<size_t>(61, whole.size() - at)), 3 + at, key);
    }
    EXPECT_EQ(whole, Bytes(200));
}

TEST(Base64, BeginsWithItsLength) {
    const struct {
        const char* text;
        Bytes data;
    } cases[] = {
        {"AAAAAA", {}}, {"AQAAAA/w", {0xFF}}, {"BAAAAAAQID+w", {1, 2, 3, 0xFB}}, {"/////wAQID", {}},  // announces 4 GB
        {"", {}},
    };
    for (const auto& c : cases) EXPECT_EQ(qz::DecodeBase64Text(c.text), c.data) << c.text;
}

}  // namespace
