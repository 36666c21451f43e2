/*
 * Turns bytes into a new, packed vector in two independent ways: PackLz replaces repeats by
 * references to earlier data, and PackHuffman gives frequent bytes shorter codes. A caller may
 * feed the result of the first into the second. Append and Patch write whole numbers, lowest byte
 * first, in the width of the argument's type, while BitWriter adds single bits.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <span>
#include <vector>

// Packs data as archives hold it. Plain and slow, and written apart from the readers, so that the two check each other.
namespace packer {

using Bytes = std::vector<uint8_t>;

template <class Number>
void Append(Bytes& bytes, Number value) {
    for (size_t i = 0; i < sizeof value; ++i) bytes.push_back(static_cast<uint8_t>(uint64_t(value) >> 8 * i));
}

template <class Number>
void Patch(Bytes& bytes, size_t at, Number value) {
    for (size_t i = 0; i < sizeof value; ++i) bytes.at(at + i) = static_cast<uint8_t>(uint64_t(value) >> 8 * i);
}

inline Bytes PackLz(std::span<const uint8_t> data) {
    std::array<size_t, 256> counts{};
    for (const uint8_t byte : data) ++counts[byte];
    // The rarest byte costs least as the escape, since each one left in the data takes two bytes.
    const auto escape = static_cast<uint8_t>(std::ranges::min_element(counts) - counts.begin());

    Bytes packed;
    Append(packed, static_cast<uint32_t>(data.size()));
    Append(packed, uint32_t{0});
    packed.push_back(escape);
    std::vector<size_t> lastSeen(1 << 16, SIZE_MAX);  // where four bytes with this hash stood last
    for (size_t at = 0; at < data.size();) {
        size_t length = 0, distance = 0;
        if (data.size() - at >= 4) {
            uint32_t next;
            std::memcpy(&next, &data[at], 4);
            size_t& seen = lastSeen[next * 2654435761u >> 16];
            // Different bytes may share a hash, so the place found is only a hint, and the length
            // is counted from zero.
            if (seen != SIZE_MAX && at - seen <= 1 << 24) {
                distance = at - seen;
                const size_t longest = std::min<size_t>(data.size() - at, 4 + 255 * 32 + 31);
                while (length < longest && data[at + length] == data[seen + length]) ++length;
            }
            seen = at;
        }
        const size_t distanceBytes = distance <= 1 << 8 ? 1 : distance <= 1 << 16 ? 2 : 3;
        const bool longer = length > 4 + 31;
        // A reference must be shorter than what it replaces: four bytes at a distance of 300 would
        // take four, so they stay as they are.
        if (length < 4 || length <= 2 + longer + distanceBytes) {
            packed.push_back(data[at]);
            if (data[at] == escape) packed.push_back(escape);
            ++at;
            continue;
        }
        // Length 40 at distance 300 gives 4 << 3 | 4 | 1 = 37, then a byte of 1 for the further
        // 32, then 299 in two bytes.
        auto code = static_cast<uint8_t>((length - 4) % 32 << 3 | (longer ? 4 : 0) | (distanceBytes - 1));
        // No code equals the escape, so an escape twice can only mean the byte itself. The highest
        // code is 254, so this can't overflow.
        if (code >= escape) ++code;
        packed.push_back(escape);
        packed.push_back(code);
        if (longer) packed.push_back(static_cast<uint8_t>((length - 4) / 32));
        for (size_t i = 0; i < distanceBytes; ++i) packed.push_back(static_cast<uint8_t>((distance - 1) >> 8 * i));
        at += length;
    }
    Patch(packed, 4, static_cast<uint32_t>(packed.size()));
    return packed;
}

// Appends bits: the header's from the top bit of each byte on, the codes' from the lowest.
class BitWriter {
public:
    explicit BitWriter(Bytes& bytes) : bytes_(bytes) {}
    void Add(bool bit, bool fromTop) {
        if (used_ % 8 == 0) bytes_.push_back(0);
        bytes_.back() |= static_cast<uint8_t>(bit << (fromTop ? 7 - used_ % 8 : used_ % 8));
        ++used_;
    }
    void Number(uint64_t value, int bits) {
        for (int i = bits - 1; i >= 0; --i) Add(value >> i & 1, true);
    }

private:
    Bytes& bytes_;
    size_t used_ = 0;
};

inline Bytes PackHuffman(std::span<const uint8_t> data) {
    std::array<uint64_t, 256> counts{};
    for (const uint8_t byte : data) ++counts[byte];
    const uint64_t most = std::max<uint64_t>(std::ranges::max(counts), 1);
    std::array<uint16_t, 256> weights;
    for (size_t i = 0; i < 256; ++i) {
        weights[i] = static_cast<uint16_t>(most < 0x10000 ? counts[i] : (counts[i] * 0xFFFF + most - 1) / most);
    }

    Bytes packed;
    BitWriter header(packed);
    for (int i = 0; i < 2; ++i) {
        header.Number(32 - 1, 6);
        header.Number(data.size(), 32);
    }
    for (int i = 0, before = 0; i < 256; before = weights[i++]) {
        const int change = std::abs(weights[i] - before);
        // The change takes (width + 1) * 2 bits: a step from 0 to 300 needs width 4, thus ten
        // bits. The largest, 65535, needs width 7, which still fits into three bits.
        int width = 0;
        while (change >> (width + 1) * 2) ++width;
        header.Number(width, 3);
        header.Add(weights[i] < before, true);
        header.Number(change, (width + 1) * 2);
    }

    struct Node {
        uint32_t weight = 0;
        int parent = -1;
        bool bit = false;
    };
    // All 256 leaves take part, even with weight 0, which makes 511 nodes in the end. So data of
    // one repeated byte still gets a code, of one bit.
    std::vector<Node> nodes;
    for (const uint16_t weight : weights) nodes.push_back({.weight = weight});
    while (nodes.size() < 511) {
        Node sum;
        for (const bool bit : {false, true}) {
            Node* lightest = nullptr;
            for (Node& node : nodes) {
                // Among equal weights the first node wins. The header holds the weights but no
                // codes, so a reader has to break ties in the same way.
                if (node.parent < 0 && (!lightest || node.weight < lightest->weight)) lightest = &node;
            }
            lightest->parent = static_cast<int>(nodes.size());
            lightest->bit = bit;
            sum.weight += lightest->weight;
        }
        nodes.push_back(sum);
    }

    // A new writer starts a new byte. The header must be complete by now, because Add changes the
    // last byte of the vector.
    BitWriter codes(packed);
    for (const uint8_t byte : data) {
        std::vector<bool> code;
        for (int node = byte; nodes[node].parent >= 0; node = nodes[node].parent) code.push_back(nodes[node].bit);
        // The walk from leaf to root finds the last bit first, so the code is written backwards.
        for (size_t i = code.size(); i-- > 0;) codes.Add(code[i], false);
    }
    return packed;
}

}  // namespace packer
