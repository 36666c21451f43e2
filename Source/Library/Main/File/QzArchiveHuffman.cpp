// Huffman data: a header that is read from the top bit of each byte on, with the decoded size and the weight of every
// byte value, then the codes, which are read from the lowest bit on.
#include <algorithm>
#include <cstring>

#include "QzArchiveCodec.h"
#include "QzByteReader.h"

namespace qz {

namespace {

class HeaderReader {
public:
    explicit HeaderReader(std::span<const uint8_t> data) : data_(data) {}

    uint64_t Bits(int count) {
        uint64_t value = 0;
        for (; count > 0; --count, ++position_) {
            const bool bit = position_ / 8 < data_.size() && data_[position_ / 8] >> (7 - position_ % 8) & 1;
            value = value << 1 | bit;
        }
        return value;
    }
    // A number behind six bits that give its width.
    uint64_t SizedNumber() { return Bits(static_cast<int>(Bits(6)) + 1); }
    // The bytes behind the header; nothing when more was read than there is.
    std::optional<std::span<const uint8_t>> Rest() const {
        const size_t bytes = (position_ + 7) / 8;
        if (bytes > data_.size()) return std::nullopt;
        return data_.subspan(bytes);
    }

private:
    std::span<const uint8_t> data_;
    size_t position_ = 0;
};

using Weights = std::array<uint16_t, 256>;

struct Header {
    uint64_t decodedSize = 0;
    Weights weights{};
    std::span<const uint8_t> codes;
};

std::optional<Header> ReadHeader(std::span<const uint8_t> packed) {
    HeaderReader in(packed);
    Header header;
    header.decodedSize = in.SizedNumber();
    in.SizedNumber();  // a second size that decoding doesn't need
    uint16_t weight = 0;
    for (uint16_t& w : header.weights) {
        const int width = (static_cast<int>(in.Bits(3)) + 1) * 2;
        const bool falls = in.Bits(1);
        const auto change = static_cast<uint16_t>(in.Bits(width));
        const bool first = &w == header.weights.data();
        weight = static_cast<uint16_t>(falls && !first ? weight - change : weight + change);
        w = weight;
    }
    const auto codes = in.Rest();
    if (!codes) return std::nullopt;
    header.codes = *codes;
    return header;
}

// The codes follow from how the tree is built: the two lightest nodes, of equals the lower numbers, become child 0 and
// child 1 of a new one. Nodes below 256 are the byte values themselves.
constexpr int root = 510;
struct Tree {
    uint16_t children[root + 1][2] = {};

    explicit Tree(const Weights& weights) {
        std::array<uint32_t, 256> leaves;  // sorted by weight, then by number
        for (uint32_t i = 0; i < 256; ++i) leaves[i] = weights[i] << 8 | i;
        std::ranges::sort(leaves);
        uint32_t sums[root + 1] = {};
        // New nodes never are lighter than earlier ones, so they wait in the order of their making.
        int leaf = 0, made = 256;
        for (int node = 256; node <= root; ++node) {
            for (uint16_t& child : children[node]) {
                const bool takeLeaf = leaf < 256 && (made == node || leaves[leaf] >> 8 <= sums[made]);
                sums[node] += takeLeaf ? leaves[leaf] >> 8 : sums[made];
                child = static_cast<uint16_t>(takeLeaf ? leaves[leaf++] & 0xFF : made++);
            }
        }
    }
};

// What the next bits of the data say: one or two bytes at once, or nothing when the code is longer than a window.
struct Window {
    static constexpr int width = 11;
    uint16_t values = 0;
    uint8_t bytes = 0;
    uint8_t bits = 0;
};
using Windows = std::array<Window, 1 << Window::width>;

void FillWindows(const Tree& tree, uint16_t node, unsigned code, int length, Windows& windows) {
    if (node < 256) {
        const Window window{.values = node, .bytes = 1, .bits = static_cast<uint8_t>(length)};
        for (unsigned i = code; i < windows.size(); i += 1u << length) windows[i] = window;
    } else if (length < Window::width) {
        FillWindows(tree, tree.children[node][0], code, length + 1, windows);
        FillWindows(tree, tree.children[node][1], code | 1u << length, length + 1, windows);
    }
}

Windows MakeWindows(const Tree& tree) {
    Windows single{};
    FillWindows(tree, root, 0, 0, single);
    Windows windows = single;
    for (unsigned i = 0; i < windows.size(); ++i) {
        const Window& first = single[i];
        const Window& second = single[i >> first.bits];
        if (!first.bytes || !second.bytes || first.bits + second.bits > Window::width) continue;
        windows[i] = {.values = static_cast<uint16_t>(first.values | second.values << 8),
                      .bytes = 2,
                      .bits = static_cast<uint8_t>(first.bits + second.bits)};
    }
    return windows;
}

}  // namespace

std::optional<uint64_t> GetHuffmanDataSize(std::span<const uint8_t> packed) {
    const auto header = ReadHeader(packed);
    if (!header) return std::nullopt;
    return header->decodedSize;
}

bool DecodeHuffmanData(std::span<const uint8_t> packed, std::span<uint8_t> output) {
    const auto header = ReadHeader(packed);
    if (!header || header->decodedSize != output.size()) return false;
    if (output.empty()) return true;
    const Tree tree(header->weights);
    const Windows windows = MakeWindows(tree);

    const uint8_t* in = header->codes.data();
    const uint8_t* const inEnd = in + header->codes.size();
    uint8_t* out = output.data();
    uint8_t* const outEnd = out + output.size();
    uint64_t bits = 0;  // the next `count` bits of the data
    int count = 0;

    const auto takeBitByBit = [&](uint8_t& byte) {
        uint16_t node = root;
        while (node >= 256) {
            if (count == 0) {
                if (in == inEnd) return false;
                bits = *in++;
                count = 8;
            }
            node = tree.children[node][bits & 1];
            bits >>= 1;
            --count;
        }
        byte = static_cast<uint8_t>(node);
        return true;
    };

    for (;;) {
        Window window{.bytes = 1};
        while (window.bytes && inEnd - in >= 8 && outEnd - out >= 10) {
            // Takes as many whole bytes as fit, after which there are at least 56 bits.
            bits |= LoadNumber<uint64_t>(in) << count;
            in += (63 - count) / 8;
            count |= 56;
            // Five windows take at most 55 bits.
            for (int i = 0; i < 5; ++i) {
                window = windows[bits % windows.size()];
                std::memcpy(out, &window.values, sizeof window.values);
                out += window.bytes;
                bits >>= window.bits;
                count -= window.bits;
            }
        }
        if (out == outEnd) return true;
        if (!takeBitByBit(*out++)) return false;
    }
}

}  // namespace qz
