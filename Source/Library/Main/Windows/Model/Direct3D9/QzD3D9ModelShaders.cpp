/*
 * Turns the lights, fog, shadow maps, material and bones of a draw into numeric keys, and the keys
 * into shaders that it binds. D3D9_RefreshModelShaderIndex starts the keys from the state in
 * force, and D3D9_AddMaterialDigits and D3D9_AddBoneDigits then write to both pairs, since the
 * pair is chosen only on decoding. D3D9_SetupModelShaders decodes the keys to variants and gets
 * their code through GetCode, which keeps what it has made.
 */
#include "QzD3D9ModelShaders.h"

#include <algorithm>
#include <map>

#include "QzD3D9Constants.h"
#include "QzD3D9Lights.h"
#include "QzD3D9Shaders.h"
#include "QzD3D9State.h"
#include "QzShadowMap.h"

namespace qz {

namespace {

constexpr int mostVertexLights = 3, mostPixelLights = 6;

// A place in a number of mixed radix: its weight is the product of the radixes below it, so places
// don't overlap. With fog at {40, 4}, key 47 gives 47 / 40 % 4 = 1; setting 3 adds 2 * 40 and
// makes 127, and the 7 below stays. A value must lie from 0 to radix - 1, or it carries into the
// next digit.
struct Digit {
    int weight, radix;

    int Of(int key) const { return key / weight % radix; }
    void Set(int& key, int value) const { key += (value - Of(key)) * weight; }
};

namespace vertexKey {
constexpr Digit specular{1, 2}, lights{2, 20}, fog{40, 4}, bump{160, 2}, bones{320, 3}, shadows{960, 2};
constexpr Digit intoShadowMap{1'920, 2}, use{3'840, 3};
enum Use { unlit, lit, outline };
}  // namespace vertexKey

namespace perPixelVertexKey {
constexpr Digit fog{1, 4}, bump{4, 2}, bones{8, 3}, shadows{24, 2};
}

// The digits that both pixel keys have, each at places of its own.
struct PixelDigits {
    Digit specular, lights, bump, specularMap, highlightAdds, gradationMultiplies, sphere;
    Digit sphereToon, toon, secondTexture, shadows;
};
constexpr PixelDigits pixelKey{{1, 2},   {2, 10},  {20, 2},    {40, 2},    {80, 2},    {160, 2},
                               {320, 3}, {960, 2}, {1'920, 2}, {3'840, 5}, {38'400, 2}};
// The weights give the places, not the order of the members: toon lies above shadows here, at
// 80'640 * 2 = 161'280.
constexpr PixelDigits perPixelKey{{1, 2},     {2, 84},    {168, 2},     {336, 2},    {672, 2},   {1'344, 2},
                                  {2'688, 3}, {8'064, 2}, {161'280, 2}, {16'128, 5}, {80'640, 2}};
// Digits that only `pixelKey` has.
constexpr Digit pixelsAreLit{19'200, 2}, pixelsIntoShadowMap{76'800, 3}, unlitType{230'400, 9};

// The fog digits have four values, so a mode out of range becomes 0, as fog that is off does, and
// can't spill into the bump digit above.
int GetFogDigit() {
    const Fog& fog = d3d9Lights.fog;
    return fog.enabled && fog.mode >= FogMode::None && fog.mode <= FogMode::Linear ? static_cast<int>(fog.mode) : 0;
}

// Sends the types of the lights before the first that is off, and gives their number.
int SendLightTypes() {
    // Two registers of four floats; the entries from `count` on stay 0. With lights 0 and 1 on, 2
    // off and 3 on, the count is 2.
    std::array<float, 8> types{};
    int count = 0;
    for (; count < mostPixelLights; ++count) {
        const auto& [parameters, enabled] = d3d9Lights.lights[count];
        if (!enabled || !parameters) break;
        types[count] = static_cast<float>(parameters->type);
    }
    D3D9_SetModelConstants(D3D9ConstantBank::VertexFloat, d3d9Register::vertexLightTypes, types);
    D3D9_SetModelConstants(D3D9ConstantBank::PixelFloat, d3d9Register::pixelLightTypes, types);
    return count;
}

void AddPixelDigits(int& key, const PixelDigits& digits, const ModelMaterial& surface, bool specular) {
    const ModelBaseMaterial& base = *surface.base;
    // With no lights in its pixel key the pair for light by the pixels doesn't count, so an unlit
    // material falls back to the other pair.
    if (base.IsUnlit()) digits.lights.Set(key, 0);
    digits.toon.Set(key, base.IsToon());
    if (base.type == MaterialType::Toon) {
        digits.gradationMultiplies.Set(key, surface.diffuseGradationBlend == LayerBlend::Multiply);
        digits.highlightAdds.Set(key, specular && surface.specularGradationBlend == LayerBlend::Add);
    } else if (base.type == MaterialType::SphereToon) {
        digits.sphereToon.Set(key, 1);
        // Without a sphere map the digit is 0, whatever sphereBlend holds.
        const LayerBlend blend = surface.sphereMap >= 0 ? surface.sphereBlend : LayerBlend::Alpha;
        digits.sphere.Set(key, blend == LayerBlend::Multiply ? 1 : blend == LayerBlend::Add ? 2 : 0);
    }
    digits.secondTexture.Set(key, surface.SecondTextureKey());
    digits.bump.Set(key, base.HasBump());
    digits.specular.Set(key, specular);
    digits.specularMap.Set(key, surface.specularMap >= 0);
}

bool LightsPixels(const D3D9ModelShaderKeys& keys) { return perPixelKey.lights.Of(keys.perPixelPixel) > 0; }

// The device knows its shaders by where their codes lie, so the codes stay. Empty when the pack can't be opened.
template <class Variant>
std::span<const uint8_t> GetCode(const Variant& variant) {
    // One map for vertex variants and one for pixel variants, as each instance of the template has
    // its own. Entries are never erased and a filled one isn't written again, so the spans stay
    // valid. A failure leaves an empty entry, and the next call tries again.
    static std::map<Variant, std::vector<uint8_t>> codes;
    std::vector<uint8_t>& code = codes[variant];
    if (!code.empty()) return code;
    const auto sources = ShaderTable::Unpack(shaderPack::d3d9Model, 2);
    if (!sources) return {};
    // The pack has the vertex source at 0 and the pixel source at 1.
    const auto source = (*sources)[std::is_same_v<Variant, ModelPixelVariant>];
    const std::string text = MakeModelShaderCode(std::string(source.begin(), source.end()), variant);
    code.assign(text.begin(), text.end());
    return code;
}

}  // namespace

D3D9ModelShaderKeys D3D9_RefreshModelShaderIndex() {
    D3D9ModelShaderKeys keys;
    if (!D3D9_UsesShaders()) return keys;
    // Drawing into a shadow map needs depth only, so fog, lights and shadows stay out of the keys
    // and no light types are sent.
    if (IsDrawingShadowMap()) {
        vertexKey::intoShadowMap.Set(keys.vertex, 1);
        pixelsIntoShadowMap.Set(keys.pixel, 1);
        return keys;
    }
    vertexKey::fog.Set(keys.vertex, GetFogDigit());
    perPixelVertexKey::fog.Set(keys.perPixelVertex, GetFogDigit());
    if (!IsLightingEnabled()) return keys;

    const int lights = SendLightTypes();
    vertexKey::use.Set(keys.vertex, vertexKey::lit);
    pixelsAreLit.Set(keys.pixel, 1);
    // The first pair takes at most three lights, even when more are on, for the materials that end
    // up using it.
    vertexKey::lights.Set(keys.vertex, std::min(lights, mostVertexLights));
    pixelKey.lights.Set(keys.pixel, std::min(lights, mostVertexLights));
    // Five lights give 3 in the first pair and 5 here, which selects light by the pixels. Two
    // lights do so only with the setting on, and no lights never do.
    if (lights > mostVertexLights || modelSettings.perPixelLighting) perPixelKey.lights.Set(keys.perPixelPixel, lights);

    const bool shadows = std::ranges::any_of(drawState.shadowMaps, [](int map) { return map > 0; });
    vertexKey::shadows.Set(keys.vertex, shadows);
    perPixelVertexKey::shadows.Set(keys.perPixelVertex, shadows);
    pixelKey.shadows.Set(keys.pixel, shadows);
    perPixelKey.shadows.Set(keys.perPixelPixel, shadows);
    return keys;
}

// Start each material from a fresh copy of the refreshed keys: an unlit one clears digits and sets
// unlitType, and a lit one that follows doesn't put them back.
void D3D9_AddMaterialDigits(D3D9ModelShaderKeys& keys, const ModelMaterial& surface, bool specular) {
    const ModelBaseMaterial& base = *surface.base;
    if (base.IsUnlit()) {
        for (const Digit& digit : {vertexKey::use, vertexKey::lights, vertexKey::fog}) digit.Set(keys.vertex, 0);
        unlitType.Set(keys.pixel, static_cast<int>(base.type));
    }
    vertexKey::specular.Set(keys.vertex, specular);
    vertexKey::bump.Set(keys.vertex, base.HasBump());
    perPixelVertexKey::bump.Set(keys.perPixelVertex, base.HasBump());
    AddPixelDigits(keys.pixel, pixelKey, surface, specular);
    AddPixelDigits(keys.perPixelPixel, perPixelKey, surface, specular);
}

// `weightSets` may be 0 to 2. A 3 would add 3 * 320 = 960 to the vertex key, which is its shadows
// digit.
void D3D9_AddBoneDigits(D3D9ModelShaderKeys& keys, int weightSets) {
    vertexKey::bones.Set(keys.vertex, weightSets);
    perPixelVertexKey::bones.Set(keys.perPixelVertex, weightSets);
}

// The pixel keys stay 0, which decodes to a pixel variant without light, and selects the first
// pair for the vertices too.
D3D9ModelShaderKeys D3D9_GetOutlineShaderKeys(const ModelBaseMaterial& surface) {
    D3D9ModelShaderKeys keys;
    vertexKey::use.Set(keys.vertex, vertexKey::outline);
    vertexKey::fog.Set(keys.vertex, GetFogDigit());
    vertexKey::bump.Set(keys.vertex, surface.HasBump());
    return keys;
}

// This and D3D9_DecodePixelKeys ignore digits that make no difference, so that fewer variants are compiled.
ModelVertexVariant D3D9_DecodeVertexKeys(const D3D9ModelShaderKeys& keys) {
    if (LightsPixels(keys)) {
        using namespace perPixelVertexKey;
        const int key = keys.perPixelVertex;
        return {.boneGroups = bones.Of(key),
                .bump = bump.Of(key) != 0,
                .lighting = ModelLighting::ByPixels,
                .fogMode = fog.Of(key),
                .shadows = shadows.Of(key) != 0};
    }
    using namespace vertexKey;
    // Key 4'165 is 3'840 + 320 + 4 + 1: use 4'165 / 3'840 % 3 = 1 (lit), bones 4'165 / 320 % 3 =
    // 1, lights 4'165 / 2 % 20 = 2, and the specular digit, which isn't read.
    const int key = keys.vertex;
    ModelVertexVariant variant{.boneGroups = bones.Of(key), .outline = use.Of(key) == outline, .fogMode = fog.Of(key)};
    if (use.Of(key) != lit) return variant;
    variant.bump = bump.Of(key);
    variant.lighting = ModelLighting::ByVertices;
    variant.lights = lights.Of(key);
    variant.shadows = shadows.Of(key);
    return variant;
}

ModelPixelVariant D3D9_DecodePixelKeys(const D3D9ModelShaderKeys& keys) {
    using Variant = ModelPixelVariant;
    // Tested first, since a depth variant takes nothing from the material.
    if (pixelsIntoShadowMap.Of(keys.pixel)) return {.output = Variant::Output::Depth};
    const bool byPixels = LightsPixels(keys);
    const PixelDigits& digits = byPixels ? perPixelKey : pixelKey;
    const int key = byPixels ? keys.perPixelPixel : keys.pixel;

    Variant variant;
    variant.toon = digits.toon.Of(key) + digits.sphereToon.Of(key);
    // 0 without highlights, 1 with them and 2 when a map shapes them; a map alone counts for
    // nothing.
    variant.highlights = static_cast<Variant::Highlights>(digits.specular.Of(key) * (1 + digits.specularMap.Of(key)));
    variant.secondTexture = variant.toon == 0 ? digits.secondTexture.Of(key) : 0;
    variant.gradationMultiplies = digits.gradationMultiplies.Of(key);
    // These two digits exist only in `pixel`, so they are read there even when the rest comes from
    // the other key.
    if (!pixelsAreLit.Of(keys.pixel) || unlitType.Of(keys.pixel) != 0) return variant;
    variant.lighting = byPixels ? ModelLighting::ByPixels : ModelLighting::ByVertices;
    variant.lights = digits.lights.Of(key);
    variant.shadows = digits.shadows.Of(key);
    variant.bump = digits.bump.Of(key) && !digits.sphereToon.Of(key);
    variant.highlightAdds = digits.highlightAdds.Of(key);
    variant.sphere = static_cast<Variant::Sphere>(digits.sphere.Of(key));
    return variant;
}

// When the pixel step fails, the vertex shader just set stays on the device.
bool D3D9_SetupModelShaders(const D3D9ModelShaderKeys& keys) {
    if (!D3D9_UsesShaders()) return false;
    // Put keepBound in after the digits: Digit::Set on -1 makes another key of it, as setting
    // specular to 0 gives 0. The vertex choice still reads perPixelPixel when the pixel shader is
    // kept.
    if (keys.vertex != keys.keepBound) {
        auto* shader = D3D9_GetVertexShader(GetCode(D3D9_DecodeVertexKeys(keys)));
        if (!shader || D3D9State_SetVertexShader(shader) != 0) return false;
    }
    if (keys.pixel == keys.keepBound) return true;
    auto* shader = D3D9_GetPixelShader(GetCode(D3D9_DecodePixelKeys(keys)));
    return shader && D3D9State_SetPixelShader(shader) == 0;
}

}  // namespace qz
