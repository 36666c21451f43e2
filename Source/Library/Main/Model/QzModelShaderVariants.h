#pragma once

#include <string>
#include <string_view>

// The variants of Shaders/Model/Model.vert and Model.frag. Each field is the macro of its name. The packer, which makes
// Direct3D 11's variants ahead, includes this too.
namespace qz {

enum class ModelLighting { Off, ByVertices, ByPixels };

struct ModelVertexVariant {
    int boneGroups = 0;    // 0 to 2, each of four bones; 0 takes the world matrix
    bool bump = false;     // the vertex has a tangent and a binormal
    bool outline = false;  // it moves along its normal by the outline's width, and has the material's colour
    ModelLighting lighting = ModelLighting::Off;
    int lights = 0;        // 0 to 3, for light by the vertices; their types are constants
    int fogMode = 0;       // a FogMode
    bool shadows = false;  // shadow maps are in use

    auto operator<=>(const ModelVertexVariant&) const = default;
};

struct ModelPixelVariant {
    enum class Output { Color, Depth, Normal };  // the last two for a shadow map and for the special pass
    enum class Highlights { None, Plain, Mapped };
    enum class Sphere { None, Multiplies, Adds };

    Output output = Output::Color;
    int toon = 0;  // the material's type if that is 1 or 2
    ModelLighting lighting = ModelLighting::Off;
    int lights = 0;  // up to 3 by the vertices, 6 by the pixels
    bool shadows = false;
    bool bump = false;                           // a normal map turns the normal; never for toon 2
    Highlights highlights = Highlights::Mapped;  // Direct3D 11 always binds a specular map
    int secondTexture = 0;                       // 1 + its blend kind; not for toons
    bool gradationMultiplies = false;            // toon 1: else it covers by its alpha
    bool highlightAdds = false;                  // likewise
    Sphere sphere = Sphere::None;                // toon 2
    bool anyAlphaTest = false;                   // Direct3D 11: the function is not "greater"

    auto operator<=>(const ModelPixelVariant&) const = default;
};

inline std::string WriteShaderMacro(const char* name, auto value) {
    return std::string("#define ") + name + ' ' + std::to_string(static_cast<int>(value)) + '\n';
}

inline std::string WriteShaderMacros(const ModelVertexVariant& variant) {
    return WriteShaderMacro("BONE_GROUPS", variant.boneGroups) + WriteShaderMacro("BUMP", variant.bump) +
           WriteShaderMacro("OUTLINE", variant.outline) + WriteShaderMacro("LIGHTING", variant.lighting) +
           WriteShaderMacro("LIGHTS", variant.lights) + WriteShaderMacro("FOG_MODE", variant.fogMode) +
           WriteShaderMacro("SHADOWS", variant.shadows);
}

inline std::string WriteShaderMacros(const ModelPixelVariant& variant) {
    return WriteShaderMacro("OUTPUT", variant.output) + WriteShaderMacro("TOON", variant.toon) +
           WriteShaderMacro("LIGHTING", variant.lighting) + WriteShaderMacro("LIGHTS", variant.lights) +
           WriteShaderMacro("SHADOWS", variant.shadows) + WriteShaderMacro("BUMP", variant.bump) +
           WriteShaderMacro("HIGHLIGHTS", variant.highlights) +
           WriteShaderMacro("SECOND_TEXTURE", variant.secondTexture) +
           WriteShaderMacro("GRADATION_MULTIPLIES", variant.gradationMultiplies) +
           WriteShaderMacro("HIGHLIGHT_ADDS", variant.highlightAdds) + WriteShaderMacro("SPHERE", variant.sphere) +
           WriteShaderMacro("ANY_ALPHA_TEST", variant.anyAlphaTest);
}

// The code of a variant, from its source's code without any. The first line, which names the stage, stays first.
std::string MakeModelShaderCode(std::string_view source, const auto& variant) {
    return std::string(source).insert(source.find('\n') + 1, WriteShaderMacros(variant));
}

}  // namespace qz
