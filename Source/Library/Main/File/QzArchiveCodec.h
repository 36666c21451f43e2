#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

// How archives compress and encrypt their data. The decoders accept untrusted input: they fill the whole output or give
// false, and never touch a byte outside of what they were handed.
namespace qz {

// The decoded size that packed data announces; nothing when its header is broken.
std::optional<uint64_t> GetLzDataSize(std::span<const uint8_t> packed);
std::optional<uint64_t> GetHuffmanDataSize(std::span<const uint8_t> packed);

// Whether the tokens of LZ data add up to this size, checked without decoding them.
bool DoesLzDataAddUp(std::span<const uint8_t> packed, uint64_t size);

bool DecodeLzData(std::span<const uint8_t> packed, std::span<uint8_t> output);
bool DecodeHuffmanData(std::span<const uint8_t> packed, std::span<uint8_t> output);

// A key of seven bytes that repeats. It only deters casual reading, and is no real protection.
using ArchiveKey = std::array<uint8_t, 7>;
inline constexpr std::string_view defaultArchiveKeyString = "QZBQZARC";
ArchiveKey MakeArchiveKey(std::string_view keyString);

// Encrypts or decrypts data in place. `position` is the offset into the repeating key of the first byte.
void XorWithArchiveKey(std::span<uint8_t> data, uint64_t position, const ArchiveKey& key);

uint32_t ComputeCrc32(std::span<const uint8_t> data);

// Decodes a resource that is kept as text: six characters of its length, then base64.
std::vector<uint8_t> DecodeBase64Text(std::string_view text);

}  // namespace qz
