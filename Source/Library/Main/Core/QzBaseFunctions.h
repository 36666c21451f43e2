#pragma once

#include <array>
#include <cstring>

#include "QzMath.h"

// Small functions on bytes and numbers whose rules differ from those of the standard library.
namespace qz {

// Like memcmp with the opposite sign: -1 when the first byte that differs is greater in `a`, 1 when it is smaller.
inline int CompareBytes(const void* a, const void* b, size_t count) {
    const int order = count == 0 ? 0 : std::memcmp(a, b, count);
    return (order < 0) - (order > 0);
}

// The two steps of MultiplyDivide. The quotient is truncated to 64 bits; a divisor of 0 gives 0.
using Uint128 = unsigned __int128;
constexpr Uint128 Multiply64To128(uint64_t a, uint64_t b) { return Uint128{a} * b; }
constexpr uint64_t Divide128By64(Uint128 dividend, uint64_t divisor) {
    return divisor == 0 ? 0 : static_cast<uint64_t>(dividend / divisor);
}

// Convert each value as TruncateToInt does.
constexpr std::array<int, 4> DoublesToInts4(const std::array<double, 4>& values) {
    return {TruncateToInt(values[0]), TruncateToInt(values[1]), TruncateToInt(values[2]), TruncateToInt(values[3])};
}
constexpr std::array<int, 4> FloatsToInts4(const std::array<float, 4>& values) {
    return DoublesToInts4({values[0], values[1], values[2], values[3]});
}

}  // namespace qz
