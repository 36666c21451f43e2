#pragma once

#include <cstdint>

namespace qz {

// The formats that a DDS file names by a Direct3D number: of masks, or of channels when a count is given.
struct NumberedFormat {
    uint32_t number;
    int colorBits;
    uint32_t red, green, blue, alpha;
    int channelCount = 0, channelBits = 0;
    bool floats = false;
};

inline constexpr NumberedFormat numberedFormats[] = {
    {20, 24, 0xFF0000, 0xFF00, 0xFF, 0},
    {21, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000},
    {22, 32, 0xFF0000, 0xFF00, 0xFF, 0},
    {23, 16, 0xF800, 0x7E0, 0x1F, 0},
    {24, 16, 0x7C00, 0x3E0, 0x1F, 0},
    {25, 16, 0x7C00, 0x3E0, 0x1F, 0x8000},
    {26, 16, 0xF00, 0xF0, 0xF, 0xF000},
    {27, 8, 0xE0, 0x1C, 0x3, 0},
    {29, 16, 0xE0, 0x1C, 0x3, 0xFF00},
    {30, 16, 0xF00, 0xF0, 0xF, 0},
    {31, 32, 0x3FF, 0xFFC00, 0x3FF00000, 0xC0000000},
    {32, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000},
    {33, 32, 0xFF, 0xFF00, 0xFF0000, 0},
    {34, 0, 0, 0, 0, 0, 2, 16},
    {35, 32, 0x3FF00000, 0xFFC00, 0x3FF, 0xC0000000},
    {36, 0, 0, 0, 0, 0, 4, 16},
    {81, 0, 0, 0, 0, 0, 1, 16},
    {111, 0, 0, 0, 0, 0, 1, 16, true},
    {112, 0, 0, 0, 0, 0, 2, 16, true},
    {113, 0, 0, 0, 0, 0, 4, 16, true},
    {114, 0, 0, 0, 0, 0, 1, 32, true},
    {115, 0, 0, 0, 0, 0, 2, 32, true},
    {116, 0, 0, 0, 0, 0, 4, 32, true},
};

// Flags of the header and of its format.
namespace dds {
inline constexpr uint32_t hasPitch = 8, hasLevels = 0x20000;
inline constexpr uint32_t formatHasAlpha = 1, formatHasFourCC = 4, formatHasColors = 0x40;
inline constexpr uint32_t complexWithLevels = 0x400008, cubeWithAllFaces = 0xFE00;
}  // namespace dds

}  // namespace qz
