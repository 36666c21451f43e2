#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "gpu_buffer.h"
#include "gpu_shader.h"
#include "gpu_texture.h"

// All that a draw depends on, as one plain record. Its owner only stores into it; a draw sends what differs from the
// draw before. Enums that begin with 1 have the numbers of both Direct3Ds.
namespace win::gpu {

inline constexpr int textureSlots = 16, constantSlots = 8, targetSlots = 8;

using Color = std::array<float, 4>;  // red, green, blue and alpha

enum class Factor : uint8_t {
    Zero = 1,
    One,
    SourceColor,
    InverseSourceColor,
    SourceAlpha,
    InverseSourceAlpha,
    TargetAlpha,
    InverseTargetAlpha,
    TargetColor,
    InverseTargetColor,
    SaturatedSourceAlpha,
};
enum class Operation : uint8_t { Add = 1, Subtract, ReverseSubtract, Minimum, Maximum };

struct Equation {
    Factor source = Factor::One, target = Factor::Zero;
    Operation operation = Operation::Add;
    bool operator==(const Equation&) const = default;
};

inline constexpr uint8_t allChannels = 0xF;

struct Blend {
    bool enabled = false;
    Equation color, alpha;            // for alpha, a factor of colours means its alpha
    uint8_t writeMask = allChannels;  // red is bit 0, alpha bit 3
    bool operator==(const Blend&) const = default;
};

enum class Comparison : uint8_t { Never = 1, Less, Equal, LessOrEqual, Greater, NotEqual, GreaterOrEqual, Always };

// Without the test, or without a depth surface, nothing is written either.
struct DepthTest {
    bool enabled = false, writes = false;
    Comparison comparison = Comparison::LessOrEqual;
    bool operator==(const DepthTest&) const = default;
};

enum class Fill : uint8_t { Points = 1, Lines, Solid };
enum class Cull : uint8_t { None = 1, Clockwise, CounterClockwise };  // as the corners run in the picture

struct Raster {
    Fill fill = Fill::Solid;
    Cull cull = Cull::None;
    bool clipsDepth = true;
    float depthBias = 0;  // in the smallest steps of the depth surface
    float slopeBias = 0;
    bool operator==(const Raster&) const = default;
};

enum class Address : uint8_t { Wrap = 1, Mirror, Clamp, Border, MirrorOnce };
enum class MipFilter : uint8_t { None, Nearest, Linear };

struct Sampler {
    bool shrinksLinear = false, enlargesLinear = false;
    MipFilter mipFilter = MipFilter::None;
    Address u = Address::Clamp, v = Address::Clamp, w = Address::Clamp;
    int anisotropy = 1;
    float levelBias = 0, firstLevel = 0, lastLevel = 1000;
    Color border = {};
    bool operator==(const Sampler&) const = default;
};

// Nothing is drawn outside it.
struct Viewport {
    RECT area;
    float nearDepth = 0, farDepth = 1;
    bool operator==(const Viewport&) const = default;
};

enum class ElementType : uint8_t {
    Float1,
    Float2,
    Float3,
    Float4,
    ColorRgba,  // four bytes, read from 0 to 1
    ColorBgra,
    Bytes4,  // four bytes, read from 0 to 255
};

struct Element {
    std::string name;  // the shader's, as "TEXCOORD0"
    ElementType type;
    size_t offset;
};
using VertexLayout = std::vector<Element>;

struct State {
    std::shared_ptr<Shader> vertexShader, geometryShader, pixelShader;  // only the geometry shader may be null
    std::shared_ptr<const VertexLayout> layout;
    std::array<std::shared_ptr<Buffer>, constantSlots> vertexConstants, pixelConstants;
    std::array<std::shared_ptr<Texture>, textureSlots> textures;
    std::array<Sampler, textureSlots> samplers;

    std::array<Surface, targetSlots> targets;
    Surface depthSurface;  // may be larger than the targets
    Viewport viewport;
    Blend blend;
    DepthTest depthTest;
    Raster raster;

    bool flatColors = false;  // a primitive has the vColor0 and vColor1 of its first vertex all over
    float pixelShift = 0;     // moves every vertex right and down by so many pixels
};

}  // namespace win::gpu
