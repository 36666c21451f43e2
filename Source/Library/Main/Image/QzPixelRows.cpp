#include "QzPixelRows.h"

#include <algorithm>
#include <cstring>

namespace qz {

namespace {

template <int bytes>
uint32_t Load(const uint8_t* pixel) {
    if constexpr (bytes == 3) return pixel[0] | pixel[1] << 8 | pixel[2] << 16;
    uint32_t code = 0;
    std::memcpy(&code, pixel, bytes);
    return code;
}

template <int bytes>
void Store(uint8_t* pixel, uint32_t code) {
    if constexpr (bytes == 3) {
        pixel[0] = static_cast<uint8_t>(code);
        pixel[1] = static_cast<uint8_t>(code >> 8);
        pixel[2] = static_cast<uint8_t>(code >> 16);
    } else {
        std::memcpy(pixel, &code, bytes);
    }
}

template <int outBytes, int inBytes>
void MoveBits(const BitMoves& m, uint8_t* out, const uint8_t* in, int width) {
    const auto [move0, move1, move2, move3] = m.moves;
    const uint32_t set = m.set, keyMask = m.keyMask, key = m.key, alpha = m.alpha;
    for (int x = 0; x < width; ++x) {
        const uint32_t pixel = Load<inBytes>(in + x * inBytes);
        uint32_t code = set;
        code |= (pixel & move0.mask) << move0.left >> move0.right;
        code |= (pixel & move1.mask) << move1.left >> move1.right;
        code |= (pixel & move2.mask) << move2.left >> move2.right;
        code |= (pixel & move3.mask) << move3.left >> move3.right;
        code |= (pixel & keyMask) == key ? 0 : alpha;
        Store<outBytes>(out + x * outBytes, code);
    }
}

template <int outBytes>
void MapIndices(const uint32_t* codes, uint8_t* out, const uint8_t* in, int width) {
    for (int x = 0; x < width; ++x) Store<outBytes>(out + x * outBytes, codes[in[x]]);
}

}  // namespace

void MoveBitsRow(const BitMoves& moves, uint8_t* out, int outBytes, const uint8_t* in, int inBytes, int width) {
    constexpr decltype(&MoveBits<2, 2>) rows[3][3] = {{MoveBits<2, 2>, MoveBits<2, 3>, MoveBits<2, 4>},
                                                      {MoveBits<3, 2>, MoveBits<3, 3>, MoveBits<3, 4>},
                                                      {MoveBits<4, 2>, MoveBits<4, 3>, MoveBits<4, 4>}};
    rows[outBytes - 2][inBytes - 2](moves, out, in, width);
}

void MapIndexRow(const uint32_t (&codes)[256], uint8_t* out, int outBytes, const uint8_t* in, int width) {
    constexpr decltype(&MapIndices<2>) rows[] = {MapIndices<2>, MapIndices<3>, MapIndices<4>};
    rows[outBytes - 2](codes, out, in, width);
}

}  // namespace qz
