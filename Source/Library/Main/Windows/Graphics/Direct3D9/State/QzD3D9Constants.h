#pragma once

#include <array>
#include <bitset>
#include <cstdint>

#include "QzColorRecords.h"

// The constant registers of Direct3D 9's shaders. Several writers share them, each through an area of its own. A mask
// says which areas are in force, and of those that have set a register, the highest owns it. Only what is owned
// reaches the device.
namespace qz {

enum class D3D9ConstantBank { VertexFloat, VertexInt, VertexBool, PixelFloat, PixelInt, PixelBool };
inline constexpr int d3d9ConstantBankCount = 6, d3d9ConstantAreaCount = 4, d3d9MostRegisters = 256;

// The areas, and the masks that put them in force.
inline constexpr int d3d9OwnConstants = 0, d3d9FilterConstants = 1, d3d9ModelConstants = 2, d3d9UserConstants = 3;
inline constexpr unsigned d3d9OwnConstantsMask = 1 << d3d9OwnConstants;
inline constexpr unsigned d3d9FilterConstantsMask = d3d9OwnConstantsMask | 1 << d3d9FilterConstants;
inline constexpr unsigned d3d9ModelConstantsMask = d3d9OwnConstantsMask | 1 << d3d9ModelConstants;
inline constexpr unsigned d3d9UserConstantsMask = d3d9OwnConstantsMask | 1 << d3d9UserConstants;

// Where the back end's own values stand: the first register of each.
namespace d3d9Register {
// Vertex floats.
inline constexpr int vertexNumbers = 0, vertexAmbient = 1, projection = 2, view = 6, fog = 10, vertexMaterial = 11;
inline constexpr int vertexLights = 14;  // seven for each of four
inline constexpr int colorSources = 43, shadowMatrices = 44, world = 94;
// Vertex bools.
inline constexpr int fogSwitches = 0;    // linear; exponential; squared; on
inline constexpr int lightSwitches = 4;  // three for each of four: on; has a position; is a spot
// Pixel floats.
inline constexpr int pixelNumbers = 0, pixelAmbient = 1, pixelMaterial = 2, factor = 5, fogColor = 8;
inline constexpr int lightColors = 9;  // three for each of three
inline constexpr int shadowParameters = 18, addColor = 22;
inline constexpr int pixelLights = 32;  // seven for each of six
// In the area of models. There the matrices of a list begin at `world`, three registers each.
inline constexpr int outlineWidth = 42, vertexLightTypes = 56, textureTransform = 88;  // vertex floats
inline constexpr int outlineColor = 6, pixelLightTypes = 23;                           // pixel floats
}  // namespace d3d9Register

struct D3D9ShaderConstantSet {
    // A register of floats or ints takes four words, a bool one.
    using Words = std::array<uint32_t, 4 * d3d9MostRegisters>;
    struct Area {
        std::bitset<d3d9MostRegisters> isSet;
        Words values{};
    };
    struct Bank {
        std::array<Area, d3d9ConstantAreaCount> areas;
        std::array<int8_t, d3d9MostRegisters> owners{};  // the area of each register; -1: none
        Words sent{};
    };
    std::array<Bank, d3d9ConstantBankCount> banks;
    unsigned useMask = 0;

    // Takes a run of registers to where the shaders read them.
    void (*send)(D3D9ConstantBank bank, int first, const uint32_t* words, int count) = nullptr;
};
extern D3D9ShaderConstantSet d3d9Constants;  // it outlives a restore of the device

// Empties the set and ties it to the device. No area is in force afterwards. 0.
int D3D9_InitShaderConstantSet(D3D9ShaderConstantSet& set);

// Stores `count` registers in an area, and sends them if it is in force. -1 for registers that the bank doesn't have.
int D3D9_SetShaderConstants(D3D9ShaderConstantSet& set, D3D9ConstantBank bank, int area, int first, const void* values,
                            int count);

// Clears an area's values. Its registers fall to the next lower area that has set them. -1 as above.
int D3D9_ResetShaderConstants(D3D9ShaderConstantSet& set, D3D9ConstantBank bank, int area, int first, int count);

// Bit n puts area n in force. Sends the registers that get another owner. -1 without a device.
int D3D9_SetShaderConstantUseMask(D3D9ShaderConstantSet& set, unsigned mask);

// Sends a new device all the values that the old one had.
void D3D9_ResendShaderConstants(D3D9ShaderConstantSet& set);

constexpr int D3D9_WordsOfRegister(D3D9ConstantBank bank) {
    return bank == D3D9ConstantBank::VertexBool || bank == D3D9ConstantBank::PixelBool ? 1 : 4;
}

constexpr ColorF D3D9_ColorToFloats(uint32_t argb) {
    const auto channel = [&](int shift) { return (argb >> shift & 0xFF) / 255.0f; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// Sets as many of the back end's own registers as the record fills.
template <class Record>
void D3D9_SetOwnConstants(D3D9ConstantBank bank, int first, const Record& values) {
    const int count = static_cast<int>(sizeof values / sizeof(uint32_t)) / D3D9_WordsOfRegister(bank);
    D3D9_SetShaderConstants(d3d9Constants, bank, d3d9OwnConstants, first, &values, count);
}

// The same in the area of models, which has only floats.
template <class Record>
void D3D9_SetModelConstants(D3D9ConstantBank bank, int first, const Record& values) {
    D3D9_SetShaderConstants(d3d9Constants, bank, d3d9ModelConstants, first, &values, sizeof values / sizeof(ColorF));
}

}  // namespace qz
