#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

// How archives pack and hide their data. The decoders take whatever a file holds: they fill the whole output or give
// false, and never touch a byte outside of what they were handed.
namespace qz {

// The decoded size that packed data announces; nothing when its header is broken.
std::optional<uint64_t> GetLzDataSize(std::span<const uint8_t> packed);
std::optional<uint64_t> GetHuffmanDataSize(std::span<const uint8_t> packed);

// Whether the tokens of LZ data add up to this size, found without any room for the output.
bool DoesLzDataAddUp(std::span<const uint8_t> packed, uint64_t size);

bool DecodeLzData(std::span<const uint8_t> packed, std::span<uint8_t> output);
bool DecodeHuffmanData(std::span<const uint8_t> packed, std::span<uint8_t> output);

// A key of seven bytes that repeats. It keeps data from being read in passing and protects nothing.
using ArchiveKey = std::array<uint8_t, 7>;
inline constexpr std::string_view defaultArchiveKeyString = "QZBQZARC";
ArchiveKey MakeArchiveKey(std::string_view keyString);

// Hides data, or shows it again. `position` is where in the key the data begins.
void XorWithArchiveKey(std::span<uint8_t> data, uint64_t position, const ArchiveKey& key);

uint32_t ComputeCrc32(std::span<const uint8_t> data);

// Resources kept as text: base64 behind the six characters of their length.
std::vector<uint8_t> DecodeBase64Text(std::string_view text);

}  // namespace qz
