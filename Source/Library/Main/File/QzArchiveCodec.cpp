#include "QzArchiveCodec.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <string>

#include "QzByteReader.h"

namespace qz {

uint32_t ComputeCrc32(std::span<const uint8_t> data) {
    return static_cast<uint32_t>(crc32_z(0, data.data(), data.size()));
}

// The bytes at even places make the first four bytes of the key, those at odd places the rest.
ArchiveKey MakeArchiveKey(std::string_view keyString) {
    std::string text(keyString);
    constexpr size_t shortestKeyString = 4;
    if (text.size() < shortestKeyString) text += defaultArchiveKeyString;
    std::vector<uint8_t> halves[2];
    for (size_t i = 0; i < text.size(); ++i) halves[i % 2].push_back(static_cast<uint8_t>(text[i]));
    const uint64_t sums = ComputeCrc32(halves[0]) | uint64_t{ComputeCrc32(halves[1])} << 32;
    ArchiveKey key;
    for (size_t i = 0; i < key.size(); ++i) key[i] = static_cast<uint8_t>(sums >> 8 * i);
    return key;
}

void XorWithArchiveKey(std::span<uint8_t> data, uint64_t position, const ArchiveKey& key) {
    // After 7 words of 8 bytes the key begins anew.
    uint8_t pattern[56];
    for (size_t i = 0; i < sizeof pattern; ++i) pattern[i] = key[(position + i) % key.size()];
    uint64_t words[7];
    std::memcpy(words, pattern, sizeof words);
    size_t at = 0;
    for (; data.size() - at >= sizeof pattern; at += sizeof pattern) {
        uint64_t block[7];
        std::memcpy(block, &data[at], sizeof block);
        for (int i = 0; i < 7; ++i) block[i] ^= words[i];
        std::memcpy(&data[at], block, sizeof block);
    }
    for (size_t i = 0; at + i < data.size(); ++i) data[at + i] ^= pattern[i];
}

std::vector<uint8_t> DecodeBase64Text(std::string_view text) {
    constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    // Four characters hold three bytes, most significant bits first. What isn't of the alphabet counts as 0.
    const auto decode = [&](std::string_view characters, size_t size) {
        std::vector<uint8_t> bytes(size);
        for (size_t i = 0; i < size; ++i) {
            const auto value = [&](size_t at) {
                const size_t found = at < characters.size() ? alphabet.find(characters[at]) : 0;
                return found == alphabet.npos ? 0 : found;
            };
            const size_t at = i * 8 / 6, shift = i * 8 % 6;
            bytes[i] = static_cast<uint8_t>(value(at) << (2 + shift) | value(at + 1) >> (4 - shift));
        }
        return bytes;
    };
    constexpr size_t lengthCharacters = 6;
    const auto size = LoadNumber<uint32_t>(decode(text.substr(0, lengthCharacters), sizeof(uint32_t)).data());
    text.remove_prefix(std::min(text.size(), lengthCharacters));
    if (size > text.size() * 3 / 4) return {};
    return decode(text, size);
}

}  // namespace qz
