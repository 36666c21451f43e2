#include <algorithm>
#include <array>
#include <bit>

#include "QzGlyphLevels.h"

// The pixel loops behind QzGlyphLevels.h.
namespace qz {

namespace {

using LevelTable = std::array<uint8_t, 257>;

constexpr auto bitCounts = [] {
    std::array<uint8_t, 256> counts{};
    for (unsigned i = 0; i < counts.size(); ++i) counts[i] = static_cast<uint8_t>(std::popcount(i));
    return counts;
}();

int HighestValueOf(GlyphBitmapType type) {
    switch (type) {
        case GlyphBitmapType::Nibbles:
            return 15;
        case GlyphBitmapType::Levels16:
            return 16;
        case GlyphBitmapType::Levels64:
            return 64;
        case GlyphBitmapType::Levels255:
            return 255;
        default:
            return SupersamplingOf(type) * SupersamplingOf(type);
    }
}

// The level for each value of a bitmap, or for each count of ink in a square.
LevelTable MakeLevelTable(GlyphBitmapType type, int full) {
    const int highest = HighestValueOf(type);
    LevelTable table{};
    for (int value = 1; value < std::ssize(table); ++value) {
        const int kept = std::min(value, highest);
        // Between scales that differ by one, values stay as they are or move up by one.
        const int level = highest == full + 1   ? std::min(kept, full)
                          : highest == full - 1 ? kept + 1
                                                : kept * full / highest;
        table[value] = static_cast<uint8_t>(level);
    }
    return table;
}

// How much ink a row of bits has in the group `x` of `side` of them.
template <int side>
int CountInk(const uint8_t* row, int x, size_t rowBytes) {
    if constexpr (side == 1) return row[x / 8] >> (7 - x % 8) & 1;
    if constexpr (side == 4) return bitCounts[row[x / 2] & (x % 2 ? 0x0F : 0xF0)];
    if constexpr (side == 8) return bitCounts[row[x]];
    const size_t first = 2 * static_cast<size_t>(x);
    return bitCounts[row[first]] + (first + 1 < rowBytes ? bitCounts[row[first + 1]] : 0);
}

template <int side>
void ReadSquares(const GlyphBitmap& bitmap, int rowsAbove, const LevelTable& table, const GlyphLevels& levels) {
    const size_t rowBytes = RowBytesOf(bitmap);
    for (int y = 0; y < levels.height; ++y) {
        const int top = std::max(y * side - rowsAbove, 0), bottom = std::min((y + 1) * side - rowsAbove, bitmap.height);
        for (int x = 0; x < levels.width; ++x) {
            int ink = 0;
            for (int row = top; row < bottom; ++row) {
                ink += CountInk<side>(bitmap.pixels + row * bitmap.pitch, x, rowBytes);
            }
            levels.Row(y)[x] = table[ink];
        }
    }
}

void ReadValues(const GlyphBitmap& bitmap, const LevelTable& table, const GlyphLevels& levels) {
    const bool ofNibbles = bitmap.type == GlyphBitmapType::Nibbles;
    for (int y = 0; y < levels.height; ++y) {
        const uint8_t* row = bitmap.pixels + y * bitmap.pitch;
        for (int x = 0; x < levels.width; ++x) {
            levels.Row(y)[x] = table[ofNibbles ? row[x / 2] >> (x % 2 ? 0 : 4) & 15 : row[x]];
        }
    }
}

template <class Meet>
void Stamp(const GlyphLevels& body, std::span<const uint8_t> brush, const GlyphLevels& edge, Meet meet) {
    const int side = edge.width - body.width + 1, width = body.width;
    // From the brush's end to its start, which gives each pixel of the edge its stamps in the order of the body.
    for (int down = side - 1; down >= 0; --down) {
        for (int across = side - 1; across >= 0; --across) {
            if (!brush[down * side + across]) continue;
            for (int y = 0; y < body.height; ++y) {
                const uint8_t* __restrict from = body.Row(y);
                uint8_t* __restrict to = edge.Row(y + down) + across;
                for (int x = 0; x < width; ++x) to[x] = meet(to[x], from[x]);
            }
        }
    }
}

}  // namespace

int SupersamplingOf(GlyphBitmapType type) {
    return type == GlyphBitmapType::Bits4x4     ? 4
           : type == GlyphBitmapType::Bits8x8   ? 8
           : type == GlyphBitmapType::Bits16x16 ? 16
                                                : 1;
}

size_t RowBytesOf(const GlyphBitmap& bitmap) {
    const int bits = bitmap.type < GlyphBitmapType::Nibbles ? 1 : bitmap.type == GlyphBitmapType::Nibbles ? 4 : 8;
    return (static_cast<size_t>(bitmap.width) * bits + 7) / 8;
}

void ReadGlyphLevels(const GlyphBitmap& bitmap, int rowsAbove, const GlyphLevels& levels) {
    const LevelTable table = MakeLevelTable(bitmap.type, levels.full);
    switch (bitmap.type) {
        case GlyphBitmapType::Bits:
            return ReadSquares<1>(bitmap, rowsAbove, table, levels);
        case GlyphBitmapType::Bits4x4:
            return ReadSquares<4>(bitmap, rowsAbove, table, levels);
        case GlyphBitmapType::Bits8x8:
            return ReadSquares<8>(bitmap, rowsAbove, table, levels);
        case GlyphBitmapType::Bits16x16:
            return ReadSquares<16>(bitmap, rowsAbove, table, levels);
        default:
            return ReadValues(bitmap, table, levels);
    }
}

void GrowGlyphEdge(const GlyphLevels& body, std::span<const uint8_t> brush, EdgeMeeting meeting,
                   const GlyphLevels& edge) {
    if (meeting == EdgeMeeting::Largest) {
        return Stamp(body, brush, edge, [](uint8_t had, uint8_t level) { return std::max(had, level); });
    }
    const int full = body.full, shift = std::bit_width(static_cast<unsigned>(full - 1));
    Stamp(body, brush, edge,
          [=](uint8_t had, uint8_t level) { return static_cast<uint8_t>(had + ((full - had) * level >> shift)); });
}

}  // namespace qz
