#pragma once

#include <cstdint>

// Colours as devices take them.
namespace qz {

struct ColorF {
    float red = 0, green = 0, blue = 0, alpha = 0;
    bool operator==(const ColorF&) const = default;
};
constexpr ColorF MakeColorF(float red, float green, float blue, float alpha) { return {red, green, blue, alpha}; }

// 0xAARRGGBB, from the low byte of each.
constexpr uint32_t MakeColorU8(int red, int green, int blue, int alpha) {
    return static_cast<uint32_t>(alpha) << 24 | (red & 0xFF) << 16 | (green & 0xFF) << 8 | (blue & 0xFF);
}

}  // namespace qz
