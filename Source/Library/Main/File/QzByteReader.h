#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

namespace qz {

// The little-endian number at an address of any alignment.
template <class Number>
Number LoadNumber(const uint8_t* bytes) {
    static_assert(std::endian::native == std::endian::little);
    Number number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
}

// Takes little-endian values off the front of outside data. Past the end every value is 0, every span is empty and
// Good() stays false, so a reader may ask once, at its end.
class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> data) : rest_(data) {}

    bool Good() const { return good_; }
    std::span<const uint8_t> Rest() const { return rest_; }

    // That many bytes, or none when fewer are left.
    std::span<const uint8_t> Take(uint64_t count) {
        if (count > rest_.size()) {
            good_ = false;
            rest_ = {};
            return {};
        }
        const auto taken = rest_.first(count);
        rest_ = rest_.subspan(count);
        return taken;
    }
    void Skip(uint64_t count) { Take(count); }

    uint8_t U8() { return static_cast<uint8_t>(Number(1)); }
    uint16_t U16() { return static_cast<uint16_t>(Number(2)); }
    uint32_t U32() { return static_cast<uint32_t>(Number(4)); }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    uint64_t U64() { return Number(8); }

private:
    uint64_t Number(int bytes) {
        uint64_t value = 0;
        int shift = 0;
        for (const uint8_t byte : Take(bytes)) {
            value |= uint64_t{byte} << shift;
            shift += 8;
        }
        return value;
    }

    std::span<const uint8_t> rest_;
    bool good_ = true;
};

}  // namespace qz
