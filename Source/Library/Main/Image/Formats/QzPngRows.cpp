/*
 * Undoes the five filters of PNG rows, with SSE2 for those that depend on the pixel to the left.
 * UnfilterPngRow picks the code made for the pixel's size, and Unfilter picks the filter. A pixel
 * there needs the finished one before it, so the loops go pixel by pixel and keep the last result
 * in a register.
 */
#include "QzPngRows.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>
#include <functional>

namespace qz {

namespace {

// A pixel of up to 8 bytes in the low half of a register. Loads and stores are of 4 or 8 bytes: what they touch beyond
// the pixel is the next one's, which is written later.
template <int pixelBytes>
__m128i LoadPixelBytes(const uint8_t* pixel) {
    if constexpr (pixelBytes > 4) return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixel));
    int32_t value;
    std::memcpy(&value, pixel, 4);
    return _mm_cvtsi32_si128(value);
}
template <int pixelBytes>
void StorePixelBytes(uint8_t* pixel, __m128i value) {
    if constexpr (pixelBytes > 4) {
        _mm_storel_epi64(reinterpret_cast<__m128i*>(pixel), value);
    } else {
        const int32_t bytes = _mm_cvtsi128_si32(value);
        std::memcpy(pixel, &bytes, 4);
    }
}

template <int pixelBytes>
void Sub(uint8_t* out, const uint8_t* in, size_t bytes) {
    // There is no pixel left of the first one, and the filters count it as zero. Bytes are added
    // without carrying into each other, so whatever was loaded beyond the pixel can't disturb it.
    __m128i left = _mm_setzero_si128();
    for (size_t i = 0; i < bytes; i += pixelBytes) {
        left = _mm_add_epi8(left, LoadPixelBytes<pixelBytes>(in + i));
        StorePixelBytes<pixelBytes>(out + i, left);
    }
}

template <int pixelBytes>
void Average(uint8_t* out, const uint8_t* in, const uint8_t* above, size_t bytes) {
    const __m128i one = _mm_set1_epi8(1);
    __m128i left = _mm_setzero_si128();
    for (size_t i = 0; i < bytes; i += pixelBytes) {
        const __m128i up = LoadPixelBytes<pixelBytes>(above + i);
        // The instruction rounds up; this takes it back where the sum is odd.
        const __m128i odd = _mm_and_si128(_mm_xor_si128(left, up), one);
        // For left 3 and up 4 the instruction gives 4, `odd` is 1, and the average is 3, as the
        // filter wants it.
        const __m128i average = _mm_sub_epi8(_mm_avg_epu8(left, up), odd);
        left = _mm_add_epi8(average, LoadPixelBytes<pixelBytes>(in + i));
        StorePixelBytes<pixelBytes>(out + i, left);
    }
}

__m128i Absolute16(__m128i value) { return _mm_max_epi16(value, _mm_sub_epi16(_mm_setzero_si128(), value)); }
__m128i Choose(__m128i mask, __m128i yes, __m128i no) {
    return _mm_or_si128(_mm_and_si128(mask, yes), _mm_andnot_si128(mask, no));
}

// Works on 16-bit lanes.
template <int pixelBytes>
void Paeth(uint8_t* out, const uint8_t* in, const uint8_t* above, size_t bytes) {
    const __m128i zero = _mm_setzero_si128();
    __m128i left = zero, upperLeft = zero;
    for (size_t i = 0; i < bytes; i += pixelBytes) {
        const __m128i up = _mm_unpacklo_epi8(LoadPixelBytes<pixelBytes>(above + i), zero);
        // The filter's guess is left + up - upperLeft, so its distance to left is |up - upperLeft|
        // and its distance to up is |left - upperLeft|. The differences run from -255 to 255, and
        // their sum twice as far, which is why bytes won't do.
        const __m128i toUp = _mm_sub_epi16(up, upperLeft), toLeft = _mm_sub_epi16(left, upperLeft);
        const __m128i leftDistance = Absolute16(toUp), upDistance = Absolute16(toLeft);
        const __m128i upperLeftDistance = Absolute16(_mm_add_epi16(toUp, toLeft));
        const __m128i least = _mm_min_epi16(upperLeftDistance, _mm_min_epi16(leftDistance, upDistance));
        // The order matters when distances are equal: left goes before up, and up before
        // upperLeft. For left 10, up 20 and upperLeft 12 the distances are 8, 2 and 6, so up is
        // taken.
        const __m128i nearest = Choose(_mm_cmpeq_epi16(least, leftDistance), left,
                                       Choose(_mm_cmpeq_epi16(least, upDistance), up, upperLeft));
        const __m128i stored = _mm_unpacklo_epi8(LoadPixelBytes<pixelBytes>(in + i), zero);
        upperLeft = up;
        // Sums wrap at 256: 20 + 250 becomes 14. Without the mask, the packing below would make it
        // 255.
        left = _mm_and_si128(_mm_add_epi16(nearest, stored), _mm_set1_epi16(0xFF));
        StorePixelBytes<pixelBytes>(out + i, _mm_packus_epi16(left, left));
    }
}

template <int pixelBytes>
bool Unfilter(int filter, uint8_t* out, const uint8_t* in, const uint8_t* above, size_t bytes) {
    switch (filter) {
        case 0:
            std::memcpy(out, in, bytes);
            return true;
        case 1:
            Sub<pixelBytes>(out, in, bytes);
            return true;
        case 2:
            // Needs nothing from its own row, so the size of a pixel doesn't matter here.
            std::transform(in, in + bytes, above, out, std::plus<uint8_t>());
            return true;
        case 3:
            Average<pixelBytes>(out, in, above, bytes);
            return true;
        case 4:
            Paeth<pixelBytes>(out, in, above, bytes);
            return true;
        default:
            return false;
    }
}

}  // namespace

bool UnfilterPngRow(int filter, uint8_t* out, const uint8_t* in, const uint8_t* above, size_t bytes, int pixelBytes) {
    // The place in the table is the pixel's size less one. PNG has no pixels of 5 or 7 bytes, and
    // `pixelBytes` must be one of the other sizes.
    constexpr decltype(&Unfilter<1>) unfilters[] = {Unfilter<1>, Unfilter<2>, Unfilter<3>, Unfilter<4>,
                                                    nullptr,     Unfilter<6>, nullptr,     Unfilter<8>};
    return unfilters[pixelBytes - 1](filter, out, in, above, bytes);
}

}  // namespace qz
