#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "QzDeviceVertices.h"
#include "QzGraphicsTypes.h"

// What a device must be set to for a draw, worked out from the draw state. It is the same for every API.
namespace qz {

// A texture of a graph, a shadow map or the mask screen. Each back end derives its record from this. Its destructor
// calls DeviceBackEnd::ForgetTexture first, and then takes the texture out of the back end's own state.
struct DeviceTexture : DeviceObject {
    int width = 0, height = 0;
};
inline DeviceTexture* TextureOf(const TexturePart& part) { return static_cast<DeviceTexture*>(part.texture.get()); }

// The flags that describe a draw. A setting of the draw state that has a flag here applies only to draws with that
// flag.
using PrepareDrawFlags = uint32_t;
namespace drawFlag {
enum : PrepareDrawFlags {
    transparent = 0x1,  // the graph's transparency counts
    pixelExact = 0x2,   // texels meet pixels one to one
    gouraud = 0x8,
    vertexColor = 0x20,  // the vertices have colours of their own
    vertexAlpha = 0x40,
    fog = 0x80,
    keepDrawSettings = 0x100,  // textures, blending and the alpha test are the caller's business
    lighting = 0x200,
    specular = 0x400,
    depth3D = 0x800,  // the depth settings for 3D instead of those for 2D
    addressing = 0x1000,
    keepShaders = 0x2000,
    cull = 0x4000,
    graph = 0x8000,
    graphHasAlpha = 0x10000,
    graphHasAlphaTest = 0x20000,
    screenSpace = 0x40000,  // positions are pixels
};
}  // namespace drawFlag

// The flags that describe a graph's image.
inline PrepareDrawFlags DrawFlagsOf(const GraphSource& source) {
    return drawFlag::graph | (source.format.hasAlpha ? drawFlag::graphHasAlpha : PrepareDrawFlags{}) |
           (source.format.hasAlphaTest ? drawFlag::graphHasAlphaTest : PrepareDrawFlags{});
}

// Factors and operations have the numbers of Direct3D, which are the same in 9 and 11.
enum class BlendFactor : uint8_t {
    Zero = 1,
    One,
    SourceColor,
    InverseSourceColor,
    SourceAlpha,
    InverseSourceAlpha,
    DestinationAlpha,
    InverseDestinationAlpha,
    DestinationColor,
    InverseDestinationColor,
    SaturatedSourceAlpha,
};
enum class BlendOperation : uint8_t { Add = 1, Subtract, ReverseSubtract, Minimum, Maximum };

struct BlendEquation {
    BlendFactor source = BlendFactor::One, destination = BlendFactor::Zero;
    BlendOperation operation = BlendOperation::Add;
    bool operator==(const BlendEquation&) const = default;
};

// What becomes of a pixel's colour before it is blended.
enum class ColorKind : uint8_t {
    Plain,
    FadedToWhite,  // by its alpha
    Inverted,
    Quadrupled,
    Premultiplied,  // these three are Plain, Inverted and Quadrupled times the alpha of the vertex
    InvertedPremultiplied,
    QuadrupledPremultiplied,
};
inline constexpr int colorKindCount = 7;

struct BlendRow {
    ColorKind kind = ColorKind::Plain;
    bool enabled = false;
    BlendEquation color, alpha;  // the equation for alpha uses only alpha factors
    bool separateAlpha = false;  // alpha needs its own equation and can't share that of the colours
    bool testsAlpha = false;     // pixels without alpha are left out
    bool operator==(const BlendRow&) const = default;
};
inline constexpr int blendRowCount = 33;
inline constexpr int customBlendRow = 32;

// A row of the table as it stands; that of the custom blend holds plain alpha blending. `row` must be in the table.
const BlendRow& GetBlendRow(int row);
// The row with a custom blend's factors, and with the target's alpha left alone if that is asked for. Nothing for a row
// outside the table and for a custom factor or operation that doesn't exist.
std::optional<BlendRow> MakeBlendRow(int row, const CustomBlend& custom, bool keepDestinationAlpha);

// The soft border of a wipe: a pixel's alpha is multiplied by (the blend graph's alpha + offset / 255) x gain.
struct WipeFactor {
    int gain = 1;    // 1, 2 or 4
    int offset = 0;  // -255 to 255
    bool operator==(const WipeFactor&) const = default;
};
WipeFactor ComputeWipeFactor(int borderPosition, int borderRange);

// What decides the pixel shader, or the texture stages, and the blending.
struct DrawSettings {
    const DeviceTexture* texture = nullptr;
    const DeviceTexture* blendTexture = nullptr;  // only beside a texture
    std::array<const DeviceTexture*, shadowMapSlots> shadowMaps{};

    // What was asked for.
    BlendMode blendMode = BlendMode::None;
    CustomBlend customBlend;
    bool keepDestinationAlpha = false;
    bool ignoreGraphColor = false;
    bool blendsByAlpha = false;  // the texture's alpha is blended,
    bool testsColorKey = false;  // or it only tells which pixels are there
    bool modulatesColor = true;  // false: the colour of the vertices is white
    bool modulatesAlpha = true;  // false: they are opaque
    AlphaTest requestedAlphaTest;
    BlendGraphKind blendGraphKind = BlendGraphKind::Ratio;  // this and the next two only with a blend texture
    int blendRatio = 0;
    bool hardWipe = false;  // a border without a range: the alpha test decides

    // What follows from it.
    VertexType vertexType = VertexType::Shape;
    int row = 0;
    BlendRow blend;
    AlphaTest alphaTest;              // mode -1: off
    WipeFactor wipe;                  // for a blend texture of the kind Border
    bool ignoreTextureAlpha = false;  // the alpha of the vertices alone counts
    bool drawsNothing = false;        // the shared class drops such draws

    bool operator==(const DrawSettings&) const = default;
};

struct DrawSetup {
    bool lighting = false, specular = false, fog = false;
    bool vertexDiffuse = true, vertexSpecular = true;  // the vertices' colours replace those of the material
    bool gouraud = false;
    bool depth3D = false;
    DepthSettings depth;  // without `enabled`, nothing is written either
    FillMode fill = FillMode::Solid;
    CullMode cull = CullMode::None;
    SamplingFilter filter = SamplingFilter::Nearest;
    int maximumAnisotropy = 1;
    bool addressing = false;  // the samplers take `drawState.textureAddress`; else the first four clamp
    bool keepShaders = false;
    bool keepDrawSettings = false;  // `settings` are those of the draw before, and aren't to be applied
    DrawSettings settings;

    bool operator==(const DrawSetup&) const = default;
};

// What a draw is made with, beside its flags and the draw state.
struct DrawInputs {
    const DeviceTexture* texture = nullptr;
    const DeviceTexture* blendTexture = nullptr;
    bool targetHasAlpha = false;
    bool alwaysModulates = true;  // multiplying by white costs the device nothing
};

// Nothing when the draw state holds a custom blend that doesn't exist. With drawFlag::keepDrawSettings the settings are
// left at their defaults.
std::optional<DrawSetup> MakeDrawSetup(PrepareDrawFlags flags, const DrawInputs& inputs);

}  // namespace qz
