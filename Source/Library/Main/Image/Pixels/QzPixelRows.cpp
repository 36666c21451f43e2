/*
 * Converts rows of pixels by shifting bits, shuffling bytes or looking up indices. The loops are
 * templates on the bytes of a pixel, so that their loads and stores have fixed sizes. MoveBitsRow
 * lets ShuffleBytes do as many pixels as it can, and MoveBits finishes the row. Pixel sizes given
 * to MoveBitsRow, and the output size given to MapIndexRow, must be 2 to 4 bytes, since they index
 * the tables of functions directly.
 */
#include "QzPixelRows.h"

#include <tmmintrin.h>

#include <algorithm>
#include <cstring>
#include <type_traits>

#include "QzProcessorLoop.h"

namespace qz {

namespace {

template <int bytes>
uint32_t Load(const uint8_t* pixel) {
    // Byte by byte, because a 4-byte load would read past the last pixel of a row.
    if constexpr (bytes == 3) return pixel[0] | pixel[1] << 8 | pixel[2] << 16;
    std::conditional_t<bytes == 2, uint16_t, uint32_t> code;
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
        const auto value = static_cast<std::conditional_t<bytes == 2, uint16_t, uint32_t>>(code);
        std::memcpy(pixel, &value, bytes);
    }
}

// Applies the moves alone, without `set`, key or alpha, so that ShuffleBytes can trace where bytes
// go.
uint32_t MovePixel(const BitMoves& moves, uint32_t pixel) {
    uint32_t code = 0;
    for (const auto& move : moves.moves) code |= (pixel & move.mask) << move.left >> move.right;
    return code;
}

template <int outBytes, int inBytes>
void MoveBits(const BitMoves& moves, uint8_t* out, const uint8_t* in, int width) {
    RunLoop([=] {
        const auto [move0, move1, move2, move3] = moves.moves;
        for (int x = 0; x < width; ++x) {
            const uint32_t pixel = Load<inBytes>(in + x * inBytes);
            uint32_t code = moves.set;
            code |= (pixel & move0.mask) << move0.left >> move0.right;
            code |= (pixel & move1.mask) << move1.left >> move1.right;
            code |= (pixel & move2.mask) << move2.left >> move2.right;
            code |= (pixel & move3.mask) << move3.left >> move3.right;
            // Pixels that match the key get no alpha. With a keyMask of 0 the left side is 0, so a
            // key other than 0 gives alpha to every pixel.
            code |= (pixel & moves.keyMask) == moves.key ? 0 : moves.alpha;
            Store<outBytes>(out + x * outBytes, code);
        }
    });
}

// Whether the moves only bring whole bytes to other places, without a key.
bool OnlyShuffleBytes(const BitMoves& moves) {
    return moves.keyMask == 0 && std::ranges::all_of(moves.moves, [](const BitMoves::Move& move) {
               // A mask of whole bytes equals its lowest bits times 0xFF: 0x00FF00FF passes, while
               // 0xF800 has none of these bits and fails. The union of both shifts is a multiple
               // of 8 only if each of them is.
               const uint32_t lowBits = move.mask & 0x01010101;
               return lowBits * 0xFF == move.mask && (move.left | move.right) % 8 == 0;
           });
}

// Four pixels at a time. Gives the number of pixels done: loads and stores of 16 bytes stay within the rows.
__attribute__((target("ssse3"))) int ShuffleBytes(const BitMoves& moves, uint8_t* out, int outBytes, const uint8_t* in,
                                                  int inBytes, int width) {
    // Swapping the outer two of three bytes gives 0x010203: place 0 takes byte 3. A 0 means that
    // no byte arrives.
    const uint32_t order = MovePixel(moves, 0x04030201);  // which byte goes where, counted from 1
    const uint32_t set = moves.set | moves.alpha;
    alignas(16) uint8_t from[16], bits[16];
    for (int i = 0; i < 16; ++i) {
        const int pixel = i / outBytes, shift = i % outBytes * 8;
        const int byte = order >> shift & 0xFF;
        // 0x80 makes the shuffle write 0. With 3 bytes a pixel, places 12 to 15 lie beyond the
        // four pixels. Byte 3 of the second such pixel is found at 1 * 3 + 3 - 1 = 5.
        from[i] = static_cast<uint8_t>(byte && pixel < 4 ? pixel * inBytes + byte - 1 : 0x80);
        bits[i] = static_cast<uint8_t>(set >> shift);
    }
    const __m128i shuffle = _mm_load_si128(reinterpret_cast<const __m128i*>(from));
    const __m128i add = _mm_load_si128(reinterpret_cast<const __m128i*>(bits));
    int x = 0;
    // 16 bytes reach into a sixth pixel of 3 bytes, hence 6 and not 4. The pixels that follow
    // overwrite the surplus bytes of a store: a width of 10 does 8 here and leaves 2 to MoveBits.
    for (; x + 6 <= width; x += 4) {
        const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(in + x * inBytes));
        const __m128i codes = _mm_or_si128(_mm_shuffle_epi8(pixels, shuffle), add);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(out + x * outBytes), codes);
    }
    return x;
}

template <class Pixel>
void Fill(uint8_t* out, ptrdiff_t pitch, int width, int height, uint32_t code) {
    RunLoop([=] {
        for (int y = 0; y < height; ++y) {
            std::fill_n(reinterpret_cast<Pixel*>(out + y * pitch), width, static_cast<Pixel>(code));
        }
    });
}

template <int outBytes>
void MapIndices(const uint32_t* codes, uint8_t* out, const uint8_t* in, int width) {
    int x = 0;
    if constexpr (outBytes == 4) {
        x = width / 8 * 8;
        RunLoop([=] {
            // Eight indices in one load, because loads are what this waits for.
            for (int i = 0; i < x; i += 8) {
                uint64_t indices;
                std::memcpy(&indices, in + i, sizeof indices);
                const auto code = [&](int place) { return static_cast<int>(codes[indices >> 8 * place & 0xFF]); };
                auto* pixels = reinterpret_cast<__m128i*>(out + i * 4);
                _mm_storeu_si128(pixels, _mm_setr_epi32(code(0), code(1), code(2), code(3)));
                _mm_storeu_si128(pixels + 1, _mm_setr_epi32(code(4), code(5), code(6), code(7)));
            }
        });
    }
    for (; x < width; ++x) Store<outBytes>(out + x * outBytes, codes[in[x]]);
}

}  // namespace

void MoveBitsRow(const BitMoves& moves, uint8_t* out, int outBytes, const uint8_t* in, int inBytes, int width) {
    constexpr decltype(&MoveBits<2, 2>) rows[3][3] = {{MoveBits<2, 2>, MoveBits<2, 3>, MoveBits<2, 4>},
                                                      {MoveBits<3, 2>, MoveBits<3, 3>, MoveBits<3, 4>},
                                                      {MoveBits<4, 2>, MoveBits<4, 3>, MoveBits<4, 4>}};
    int done = 0;
    // ShuffleBytes is built for SSSE3, so the processor must be asked before the call.
    if (outBytes > 2 && inBytes > 2 && __builtin_cpu_supports("ssse3") && OnlyShuffleBytes(moves)) {
        done = ShuffleBytes(moves, out, outBytes, in, inBytes, width);
    }
    rows[outBytes - 2][inBytes - 2](moves, out + done * outBytes, in + done * inBytes, width - done);
}

void Widen565Row(uint8_t* out, const uint8_t* in, int width) {
    RunLoop([=] {
        // In 16 bits, so that a register holds twice as many.
        const auto scaled = [](uint16_t value, uint16_t highest) -> uint16_t {
            // `highest` is both mask and divisor. 63 * 255 = 16065 still fits into 16 bits, and 16
            // of 31 becomes 4080 / 31 = 131.
            return static_cast<uint16_t>((value & highest) * 255) / highest;
        };
        for (int x = 0; x < width; ++x) {
            const auto pixel = static_cast<uint16_t>(Load<2>(in + x * 2));
            Store<2>(out + x * 4, scaled(pixel >> 5, 63) << 8 | scaled(pixel, 31));
            Store<2>(out + x * 4 + 2, 0xFF00 | scaled(pixel >> 11, 31));
        }
    });
}

// Other sizes, 3 bytes among them, write nothing.
void FillRows(uint8_t* out, ptrdiff_t pitch, int outBytes, int width, int height, uint32_t code) {
    if (outBytes == 1) Fill<uint8_t>(out, pitch, width, height, code);
    if (outBytes == 2) Fill<uint16_t>(out, pitch, width, height, code);
    if (outBytes == 4) Fill<uint32_t>(out, pitch, width, height, code);
}

void MapIndexRow(const uint32_t (&codes)[256], uint8_t* out, int outBytes, const uint8_t* in, int width) {
    constexpr decltype(&MapIndices<2>) rows[] = {MapIndices<2>, MapIndices<3>, MapIndices<4>};
    rows[outBytes - 2](codes, out, in, width);
}

uint8_t HighestIndex(const uint8_t* row, int width) {
    uint8_t highest = 0;
    for (int x = 0; x < width; ++x) highest = std::max(highest, row[x]);
    return highest;
}

// The high byte is the first one, as in big-endian samples. Reads never fall behind writes, so
// `out` may equal `in`.
void KeepHighBytes(uint8_t* out, const uint8_t* in, size_t samples) {
    for (size_t i = 0; i < samples; ++i) out[i] = in[2 * i];
}

void UnpackPixelBits(uint8_t* out, const uint8_t* in, int width, int bits, int scale) {
    for (int64_t x = 0; x < width; ++x) {
        // `end` is the bit after the pixel. For 2 bits and x = 1 it is 4, so byte 0 is shifted
        // right by -4 & 7 = 4. A pixel never crosses bytes, since its bits divide 8.
        const int64_t end = (x + 1) * bits;
        out[x] = static_cast<uint8_t>((in[(end - 1) / 8] >> (-end & 7) & ((1 << bits) - 1)) * scale);
    }
}

}  // namespace qz
