#pragma once

#include <array>
#include <bit>
#include <map>
#include <memory>
#include <string_view>

#include "d3d9_vertices.h"
#include "gpu_state.h"

// The fixed pipeline: shaders that are written from a device's state, and their constants.
namespace win::d3d9 {

// The layer's own constants stand behind the three banks of registers.
inline constexpr int layerConstantSlot = 3;

// The state that a device's setters have stored. It begins with a new device's defaults.
struct Settings {
    Settings();

    std::array<DWORD, D3DRS_BLENDOPALPHA + 1> render = {};
    std::array<std::array<DWORD, D3DTSS_RESULTARG + 1>, stageCount> stages = {};
    D3DMATRIX world, view, projection;
    std::array<D3DMATRIX, stageCount> textureMatrices;
    D3DMATERIAL9 material;
    struct Light {
        D3DLIGHT9 light = {.Type = D3DLIGHT_DIRECTIONAL, .Diffuse = {1, 1, 1, 0}, .Direction = {0, 0, 1}};
        bool enabled = false;
    };
    std::map<DWORD, Light> lights;

    float RenderFloat(D3DRENDERSTATETYPE state) const { return std::bit_cast<float>(render[state]); }
};

// Transformation, light and fog for a device without a vertex shader.
class FixedVertices {
public:
    // Puts the shader and its constants into the state. With `feedsStages` vTexCoord<n> is what stage n asks for, and
    // for a pixel shader it is set n.
    void Apply(const Settings& settings, const VertexFormat& format, bool feedsStages, gpu::State& state);

    // All that the shader's text depends on.
    struct Key {
        bool isInPixels, isLit, hasNormal, normalizes, hasHighlights;
        std::array<bool, 2> hasColor;
        uint8_t diffuseSource, ambientSource, specularSource;  // D3DMCS_
        uint8_t fogMode;
        struct Output {
            uint8_t set, size;  // of the vertex's coordinates; none with a size of 0
            bool isTransformed;
            auto operator<=>(const Output&) const = default;
        };
        std::array<Output, stageCount> outputs;
        auto operator<=>(const Key&) const = default;
    };

private:
    std::map<Key, std::shared_ptr<gpu::Shader>> shaders_;
};

// The texture stages for a device without a pixel shader.
class FixedPixels {
public:
    // Puts the shader into the state, whose textures it looks at. After FixedVertices each stage has its own
    // coordinates.
    void Apply(const Settings& settings, bool afterFixedVertices, gpu::State& state);

    // All that the shader's text depends on. What doesn't count is 0.
    struct Key {
        struct Term {
            uint8_t operation, first, second;  // D3DTOP_ and D3DTA_
            auto operator<=>(const Term&) const = default;
        };
        struct Stage {
            Term color, alpha;
            bool readsTexture, writesTemp;
            uint8_t shape, coordinates;
            auto operator<=>(const Stage&) const = default;
        };
        std::array<Stage, stageCount> stages;
        bool addsSpecular;
        auto operator<=>(const Key&) const = default;
    };

private:
    std::map<Key, std::shared_ptr<gpu::Shader>> shaders_;
};

// A pixel shader that ends with the alpha test and the fog. Null as gpu::Shader::Create says.
std::shared_ptr<gpu::Shader> MakePixelShader(std::string_view code);

// The buffers for `layerConstantSlot`, and what every pixel shader reads there.
std::shared_ptr<gpu::Buffer> MakeVertexConstants();
std::shared_ptr<gpu::Buffer> MakePixelConstants();
void WritePixelConstants(const Settings& settings, gpu::Buffer& buffer);

}  // namespace win::d3d9
