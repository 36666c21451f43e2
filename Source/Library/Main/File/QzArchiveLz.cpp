// LZ data: the decoded size, the packed size with this header (4 bytes each), an escape byte, then tokens. A byte that
// is not the escape byte stands for itself, and the escape byte twice for one of it. With another byte behind it, it
// repeats earlier output: that code holds the low bits of the length, whether more of them follow, and how many bytes
// of distance come last.
#include <algorithm>
#include <bit>
#include <cstring>

#include "QzArchiveCodec.h"
#include "QzByteReader.h"

namespace qz {

namespace {

constexpr size_t packedSizeAt = 4, escapeAt = 8, headerSize = 9;

// For data whose header is sound.
std::span<const uint8_t> TokensOf(std::span<const uint8_t> packed) {
    return packed.first(LoadNumber<uint32_t>(&packed[packedSizeAt])).subspan(headerSize);
}

struct Match {
    size_t length, distance;
    int tokenBytes;
};

// The match whose token begins at `token`, of which 8 bytes can be read. A distance of four bytes doesn't exist.
[[gnu::always_inline]] inline Match ReadMatch(const uint8_t* token, uint8_t escape) {
    const int code = token[1] - (token[1] > escape);
    const auto following = LoadNumber<uint64_t>(token) >> 16;
    const int longer = code >> 2 & 1, distanceBytes = (code & 3) + 1;
    const uint64_t longerLength = longer ? following & 0xFF : 0;
    const uint64_t distance = following >> 8 * longer & ((uint64_t{1} << 8 * distanceBytes) - 1);
    if (distanceBytes > 3) return {.length = 0, .distance = SIZE_MAX, .tokenBytes = 0};
    return {.length = static_cast<size_t>(code >> 3) + longerLength * 32 + 4,
            .distance = distance + 1,
            .tokenBytes = 2 + longer + distanceBytes};
}

// Copies in steps of up to 16 bytes, and so may write as many more than asked.
constexpr size_t overshoot = 16;
void CopyMatch(uint8_t* to, const Match& match) {
    uint8_t* const end = to + match.length;
    size_t distance = match.distance;
    // Each step doubles what repeats, until a step no longer reads what it writes.
    for (; distance < 8 && to < end; to += distance, distance *= 2) std::memmove(to, to - distance, 8);
    for (; to < end; to += 16) {
        std::memcpy(to, to - distance, 8);
        std::memcpy(to + 8, to + 8 - distance, 8);
    }
}

}  // namespace

std::optional<uint64_t> GetLzDataSize(std::span<const uint8_t> packed) {
    if (packed.size() < headerSize) return std::nullopt;
    const auto packedSize = LoadNumber<uint32_t>(&packed[packedSizeAt]);
    if (packedSize < headerSize || packedSize > packed.size()) return std::nullopt;
    return LoadNumber<uint32_t>(&packed[0]);
}

bool DoesLzDataAddUp(std::span<const uint8_t> packed, uint64_t size) {
    if (GetLzDataSize(packed) != size) return false;
    const uint8_t escape = packed[escapeAt];
    uint64_t sum = 0;
    for (auto rest = TokensOf(packed); !rest.empty();) {
        uint8_t token[8] = {};
        std::copy_n(rest.begin(), std::min(rest.size(), sizeof token), token);
        const int literalBytes = token[0] != escape ? 1 : token[1] == escape ? 2 : 0;
        const Match match = literalBytes ? Match{1, 0, literalBytes} : ReadMatch(token, escape);
        if (match.distance > sum || static_cast<size_t>(match.tokenBytes) > rest.size()) return false;
        sum += match.length;
        rest = rest.subspan(match.tokenBytes);
    }
    return sum == size;
}

bool DecodeLzData(std::span<const uint8_t> packed, std::span<uint8_t> output) {
    if (GetLzDataSize(packed) != output.size()) return false;
    const uint8_t escape = packed[escapeAt];
    const uint8_t* in = TokensOf(packed).data();
    const uint8_t* const inEnd = in + TokensOf(packed).size();
    uint8_t* out = output.data();
    uint8_t* const outEnd = out + output.size();
    constexpr uint64_t everyByte = 0x0101010101010101;
    const uint64_t escapes = everyByte * escape;

    while (in < inEnd) {
        if (inEnd - in >= 8 && outEnd - out >= 8) {
            // Copies eight bytes at once, and moves on by as many as stand before the next escape byte.
            const auto bytes = LoadNumber<uint64_t>(in);
            std::memcpy(out, &bytes, sizeof bytes);
            const uint64_t difference = bytes ^ escapes;
            const uint64_t found = (difference - everyByte) & ~difference & everyByte << 7;
            const int literals = std::countr_zero(found) / 8;
            in += literals;
            out += literals;
            if (!found) continue;
        } else if (*in != escape) {
            if (out == outEnd) return false;
            *out++ = *in++;
            continue;
        }
        const auto inLeft = inEnd - in;
        const auto outLeft = static_cast<size_t>(outEnd - out);
        uint8_t lastBytes[8] = {};
        if (inLeft < 8) std::memcpy(lastBytes, in, static_cast<size_t>(inLeft));
        const uint8_t* const token = inLeft < 8 ? lastBytes : in;
        if (token[1] == escape && inLeft > 1) {
            if (outLeft == 0) return false;
            *out++ = escape;
            in += 2;
            continue;
        }
        const Match match = ReadMatch(token, escape);
        if (match.tokenBytes > inLeft || match.length > outLeft ||
            match.distance > static_cast<size_t>(out - output.data())) {
            return false;
        }
        if (outLeft >= match.length + overshoot) {
            CopyMatch(out, match);
        } else {
            const uint8_t* const from = out - match.distance;
            for (size_t i = 0; i < match.length; ++i) out[i] = from[i];
        }
        in += match.tokenBytes;
        out += match.length;
    }
    return out == outEnd;
}

}  // namespace qz
