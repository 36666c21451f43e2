/*
 * Builds, at compile time, the table that turns a premultiplied channel and its alpha back into
 * the plain channel.
 */
#include "QzPixelMath.h"

namespace qz {

constexpr std::array<std::array<uint8_t, 256>, 256> unpremultiplyTable = [] {
    std::array<std::array<uint8_t, 256>, 256> table{};
    for (int alpha = 1; alpha < 256; ++alpha) {
        for (int value = 0; value < 256; ++value) {
            table[alpha][value] = static_cast<uint8_t>(std::min(255, 255 * value / alpha));
        }
    }
    return table;
}();

}  // namespace qz
