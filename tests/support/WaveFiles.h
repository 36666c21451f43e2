/*
 * Puts WAVE files together as strings in memory, so that tests can also make odd or damaged ones.
 * Everything goes through Chunk, and File nests a format chunk, the samples and any further chunks
 * in a RIFF chunk. Numbers are copied as they lie in memory, which suits the format on a
 * little-endian machine.
 */
#pragma once

#include <cstdint>
#include <numeric>
#include <optional>
#include <string>
#include <vector>

// WAVE files, put together from their chunks.
namespace wave {

template <class Number>
std::string Bytes(const std::vector<Number>& numbers) {
    return {reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(Number)};
}

// `claimedSize` stands in the header in place of the true one.
inline std::string Chunk(const std::string& name, const std::string& body, std::optional<uint32_t> claimedSize = {}) {
    // The size leaves out the padding: a body of 3 bytes says 3 and is followed by one zero.
    return name + Bytes<uint32_t>({claimedSize.value_or(body.size())}) + body + std::string(body.size() % 2, '\0');
}

struct Format {
    uint16_t tag = 1;
    uint16_t channels = 1;
    uint32_t rate = 8000;
    uint16_t bits = 16;
    // Follows from the fields above unless given: 2 channels of 16 bits make 4, and 32000 bytes a
    // second at 8000 frames.
    uint16_t blockAlign = channels * bits / 8;
    uint32_t bytesPerSecond = rate * blockAlign;
};
inline std::string FormatChunk(const Format& format = {}) {
    return Chunk("fmt ", Bytes<uint16_t>({format.tag, format.channels}) +
                             Bytes<uint32_t>({format.rate, format.bytesPerSecond}) +
                             Bytes<uint16_t>({format.blockAlign, format.bits}));
}

inline std::string LoopChunk(uint32_t start, uint32_t end, size_t size = 60) {
    // The loop's start is at byte 44 and its end at 48, of 60 in all. A smaller size cuts the
    // chunk short.
    return Chunk("smpl", (std::string(44, '\0') + Bytes<uint32_t>({start, end, 0, 0})).substr(0, size));
}

inline std::string Riff(const std::string& chunks, const std::string& kind = "RIFF") {
    return Chunk(kind, "WAVE" + chunks);
}

template <class Sample = int16_t>
std::string File(const std::vector<Sample>& samples, const Format& format = {}, const std::string& furtherChunks = {}) {
    // The format isn't taken from the sample type, so the caller must pass one that matches.
    return Riff(FormatChunk(format) + Chunk("data", Bytes(samples)) + furtherChunks);
}

// Samples that tell their place: the one at index i is i + 1.
inline std::vector<int16_t> Ramp(int from, int to) {
    std::vector<int16_t> samples(to - from);
    std::iota(samples.begin(), samples.end(), from + 1);
    return samples;
}

}  // namespace wave
