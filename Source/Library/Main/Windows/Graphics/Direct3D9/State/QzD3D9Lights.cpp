/*
 * Records lights, material, ambient colour, view matrix and fog in one cache and passes changes on
 * twice: to the fixed pipeline through the device, and to the constant registers of the shaders. A
 * setter updates the cache before it writes constants derived from it, because the functions that
 * write them read the cache and not their arguments. Light constants depend on the view and the
 * material too, so a change of either recomputes them. D3D9State_ResetLights starts again from
 * defaults, while D3D9State_ResendLights repeats to a device what the cache holds.
 */
#include "QzD3D9Lights.h"

#include <algorithm>
#include <bit>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"
#include "QzLightTerms.h"

namespace qz {

using namespace win;
using enum D3D9ConstantBank;

D3D9LightCache d3d9Lights;

namespace {

// A reference and not a copy: the assignment in D3D9State_ResetLights replaces the contents of
// d3d9Lights itself.
D3D9LightCache& cache = d3d9Lights;

using Register = std::array<float, 4>;

// How many lights each kind of shader sees.
constexpr int vertexShaderLights = 4, pixelShaderLights = 6;

// One light as the shaders find it, in seven registers of four floats. The order and size of the
// fields are the register layout, so a field added here also moves the lights that follow.
struct LightBlock {
    Register position, direction;
    // Grouped so that the three colours can also go out without the rest, to the pixel registers
    // at lightColors.
    struct Colors {
        ColorF diffuse, specular, ambient;
    } colors;
    Register reach, cone;
};
// With these sizes light 2 begins 14 registers after light 0, and its separate colours 6 registers
// after those of light 0.
constexpr int lightBlockRegisters = sizeof(LightBlock) / sizeof(Register);
constexpr int lightColorRegisters = sizeof(LightBlock::Colors) / sizeof(Register);

// Called before a change, so that the batch is still drawn with the old value.
void BeginChange() {
    d3d9BackEnd.FlushDrawBatch();
    d3d9BackEnd.MarkStateChanged();
}

// Sets a render state. False, with nothing done, when it has that value.
bool ChangeRenderState(D3DRENDERSTATETYPE state, DWORD value) {
    // Callers use the false result to skip the shader constants that go with the state.
    if (d3d9State.render[state] == value) return false;
    D3D9State_SetRenderState(state, value);
    return true;
}

// The registers take the transposed matrix, the device the matrix as it is. Without a device the
// constants are still set and the result is 0.
int SetTransform(DWORD which, int firstRegister, const Matrix& matrix) {
    d3d9BackEnd.FlushDrawBatch();
    D3D9_SetOwnConstants(VertexFloat, firstRegister, TransposeMatrix(matrix));
    const auto sent = std::bit_cast<D3DMATRIX>(matrix);
    return D3D9Dev_Exists() ? D3D9_ResultOf(d3d9.device->SetTransform(which, &sent)) : 0;
}

// Writes what the shaders know of one light, from the cache. Indices from 6 on are ignored, 4 and
// 5 reach pixel shaders alone, and 0 to 3 reach both kinds. The index must not be negative; the
// setters check that first.
void WriteLightConstants(int index) {
    if (index >= pixelShaderLights) return;
    const auto& [parameters, enabled] = cache.lights[index];
    if (index < vertexShaderLights) {
        // A light that was enabled before it got parameters counts as directional, which is also
        // what Direct3D makes of it. An enabled spot light 1 writes {1, 1, 1} at the fourth
        // switch, since each light has three.
        const LightType type = parameters ? parameters->type : LightType::Directional;
        const std::array<BOOL, 3> switches = {enabled, type != LightType::Directional, type == LightType::Spot};
        D3D9_SetOwnConstants(VertexBool, d3d9Register::lightSwitches + index * std::ssize(switches), switches);
    }
    // Without parameters there is nothing to compute, so just the switches above have been
    // written.
    if (!parameters) return;
    const LightParam& light = *parameters;
    const auto [position, direction, rangeSquared, outerCosine, coneScale] = ComputeLightTerms(light, cache.view);
    // The ambient part depends on the material and on whether the light is on, so
    // D3D9State_SetLightEnable has to rewrite the whole block and not the switches alone.
    const LightBlock block{
        .position = {position.x, position.y, position.z, 1},
        .direction = {direction.x, direction.y, direction.z, 0},
        .colors = {light.diffuse, light.specular,
                   enabled ? MultiplyColors(light.ambient, cache.material.parameters.ambient) : light.ambient},
        .reach = {rangeSquared, light.falloff, light.attenuation0, light.attenuation1},
        .cone = {light.attenuation2, outerCosine, coneScale, 0}};
    D3D9_SetOwnConstants(PixelFloat, d3d9Register::pixelLights + index * lightBlockRegisters, block);
    if (index >= vertexShaderLights) return;
    D3D9_SetOwnConstants(VertexFloat, d3d9Register::vertexLights + index * lightBlockRegisters, block);
    // The colours of a fourth light would lie on the parameters of the shadow maps.
    const int colors = d3d9Register::lightColors + index * lightColorRegisters;
    if (colors < d3d9Register::shadowParameters) D3D9_SetOwnConstants(PixelFloat, colors, block.colors);
}

// Called after a change of the view, the material or the ambient colour.
void D3D9State_UpdateLightColorConstants() {
    // Going through the six pixel lights covers the vertex shaders as well, whose four are the
    // first of them.
    for (int index = 0; index < pixelShaderLights; ++index) WriteLightConstants(index);
    const ColorF ambient = ComputeAmbientTerm(cache.ambient, cache.material.parameters);
    D3D9_SetOwnConstants(VertexFloat, d3d9Register::vertexAmbient, ambient);
    D3D9_SetOwnConstants(PixelFloat, d3d9Register::pixelAmbient, ambient);
}

// The power and the three words of the extension share the last register of the block. The
// extension goes to the shaders alone, as D3DMATERIAL9 has no place for it.
int SendMaterial() {
    const auto& [parameters, extension] = cache.material;
    const struct {
        ColorF diffuse, specular;
        float power;
        int words[3];
    } block{parameters.diffuse, parameters.specular, parameters.power, {extension[0], extension[1], extension[2]}};
    D3D9_SetOwnConstants(VertexFloat, d3d9Register::vertexMaterial, block);
    D3D9_SetOwnConstants(PixelFloat, d3d9Register::pixelMaterial, block);
    // The ambient terms of the lights are products with this material, so they are out of date
    // now.
    D3D9State_UpdateLightColorConstants();
    const auto sent = std::bit_cast<D3DMATERIAL9>(parameters);
    return D3D9Dev_Exists() ? D3D9_ResultOf(d3d9.device->SetMaterial(&sent)) : 0;
}

// The cast compiles only while LightParam has the size of D3DLIGHT9. The order of the fields must
// match as well, because the bytes go over unchanged.
int SendLight(int index, const LightParam& light) {
    const auto sent = std::bit_cast<D3DLIGHT9>(light);
    return D3D9Dev_Exists() ? D3D9_ResultOf(d3d9.device->SetLight(index, &sent)) : 0;
}

// `cached` must refer to one of the two flags in the cache: it is set before `sources` reads both.
// They share a register, so both are written whichever changed; diffuse from the vertex and
// specular from the material gives {1, 0, 0, 0}.
int SetColorSource(bool& cached, bool fromVertex, D3DRENDERSTATETYPE state, DWORD vertexColor) {
    if (!ChangeRenderState(state, fromVertex ? vertexColor : D3DMCS_MATERIAL)) return 0;
    cached = fromVertex;
    const Register sources = {cache.diffuseFromVertex ? 1.0f : 0, cache.specularFromVertex ? 1.0f : 0, 0, 0};
    D3D9_SetOwnConstants(VertexFloat, d3d9Register::colorSources, sources);
    return 0;
}

void WriteFogTerms() {
    const Fog& fog = cache.fog;
    D3D9_SetOwnConstants(VertexFloat, d3d9Register::fog, ComputeFogTerms(fog.start, fog.end, fog.density));
}

// At most one of the first three is set, and the last tells whether there is fog at all. Linear
// fog gives {1, 0, 0, 1} while enabled and {1, 0, 0, 0} while not.
void WriteFogSwitches() {
    const FogMode mode = cache.fog.mode;
    const std::array<BOOL, 4> switches = {mode == FogMode::Linear, mode == FogMode::Exponential,
                                          mode == FogMode::ExponentialSquared,
                                          cache.fog.enabled && mode != FogMode::None};
    D3D9_SetOwnConstants(VertexBool, d3d9Register::fogSwitches, switches);
}

}  // namespace

// No light term uses the world or the projection matrix, so unlike the view they need no update of
// the lights.
int D3D9State_SetWorldMatrix(const Matrix& matrix) { return SetTransform(D3DTS_WORLD, d3d9Register::world, matrix); }

int D3D9State_SetViewMatrix(const Matrix& matrix) {
    const int result = SetTransform(D3DTS_VIEW, d3d9Register::view, matrix);
    // The exchange stores the new view and returns the old one for the comparison, so the update
    // already works with the new view.
    if (std::exchange(cache.view, matrix) != matrix) D3D9State_UpdateLightColorConstants();
    return result;
}

int D3D9_ApplyProjectionMatrix(const Matrix& matrix) {
    return SetTransform(D3DTS_PROJECTION, d3d9Register::projection, matrix);
}

int D3D9State_SetLighting(bool on) {
    cache.lighting = on;
    return D3D9State_SetRenderState(D3DRS_LIGHTING, on);
}

// Unlike D3D9State_SetMaterial this doesn't compare with the cache, so the batch is flushed even
// when the light stays the same.
int D3D9State_SetLight(int index, const LightParam& light) {
    if (index < 0) return -1;
    BeginChange();
    if (index < d3d9CachedLights) cache.lights[index].parameters = light;
    WriteLightConstants(index);
    return SendLight(index, light);
}

int D3D9State_SetLightEnable(int index, bool on) {
    if (index < 0) return -1;
    BeginChange();
    if (index < d3d9CachedLights) cache.lights[index].enabled = on;
    WriteLightConstants(index);
    return D3D9Dev_Exists() ? D3D9_ResultOf(d3d9.device->LightEnable(index, on)) : 0;
}

int D3D9State_SetAmbient(uint32_t color) {
    if (!ChangeRenderState(D3DRS_AMBIENT, color)) return 0;
    // Must come before the update, which computes the ambient term from the cache.
    cache.ambient = D3D9_ColorToFloats(color);
    D3D9State_UpdateLightColorConstants();
    return 0;
}

int D3D9State_SetMaterial(const Material& wanted) {
    // Both parts are compared, because a new extension alone still changes the registers.
    if (wanted.parameters == cache.material.parameters && wanted.extension == cache.material.extension) return 0;
    BeginChange();
    cache.material = wanted;
    return SendMaterial();
}

int D3D9State_SetDiffuseFromVertex(bool fromVertex) {
    return SetColorSource(cache.diffuseFromVertex, fromVertex, D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_COLOR1);
}

int D3D9State_SetSpecularFromVertex(bool fromVertex) {
    return SetColorSource(cache.specularFromVertex, fromVertex, D3DRS_SPECULARMATERIALSOURCE, D3DMCS_COLOR2);
}

int D3D9State_SetFogEnable(bool on) {
    cache.fog.enabled = on;
    if (ChangeRenderState(D3DRS_FOGENABLE, on)) WriteFogSwitches();
    return 0;
}

int D3D9State_SetFogVertexMode(FogMode mode) {
    cache.fog.mode = mode;
    if (ChangeRenderState(D3DRS_FOGVERTEXMODE, static_cast<DWORD>(mode))) WriteFogSwitches();
    return 0;
}

int D3D9State_SetFogColor(uint32_t color) {
    cache.fog.color = color;
    if (!ChangeRenderState(D3DRS_FOGCOLOR, color)) return 0;
    // Shaders get the colour with full alpha: 0x00804020 becomes 0xFF804020. The device keeps the
    // value as it was given.
    D3D9_SetOwnConstants(PixelFloat, d3d9Register::fogColor, D3D9_ColorToFloats(color | 0xFF000000));
    return 0;
}

int D3D9State_SetFogStartEnd(float start, float end) {
    cache.fog.start = start;
    cache.fog.end = end;
    // Direct3D takes these floats as their bit patterns in a DWORD, so 1.0 is sent as 0x3F800000.
    const bool newStart = ChangeRenderState(D3DRS_FOGSTART, std::bit_cast<DWORD>(start));
    // The change of the end stands to the left of || so that it is made even when the start was
    // new; the other way round it would be skipped.
    if (ChangeRenderState(D3DRS_FOGEND, std::bit_cast<DWORD>(end)) || newStart) WriteFogTerms();
    return 0;
}

int D3D9State_SetFogDensity(float density) {
    cache.fog.density = density;
    if (ChangeRenderState(D3DRS_FOGDENSITY, std::bit_cast<DWORD>(density))) WriteFogTerms();
    return 0;
}

int D3D9_SetFog(const Fog& fog) {
    D3D9State_SetFogVertexMode(fog.mode);
    D3D9State_SetFogColor(fog.color);
    D3D9State_SetFogStartEnd(fog.start, fog.end);
    return D3D9State_SetFogDensity(fog.density);
}

int D3D9_SetShadowMapParams() {
    std::array<float, 16> numbers{};  // five for each slot
    auto next = numbers.begin();
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        const ShadowTerms terms = ComputeShadowTerms(slot);
        *next++ = terms.depthAdjustment;
        *next++ = terms.fadeWidth;
        // The values run on without padding, so the second slot begins at float 5, the second
        // component of the second register.
        next = std::ranges::copy(terms.shadedLights, next).out;
    }
    D3D9_SetOwnConstants(PixelFloat, d3d9Register::shadowParameters, numbers);
    return 0;
}

int D3D9_SetShadowMapMatrices() {
    // Puts every point in front of all depths, where nothing can shade it.
    constexpr Matrix nowhere{{{0, 0, 0, -1}, {0, 0, 0, -1}, {0, 0, 0, -1}, {0, 0, 0, -1}}};
    std::array<Matrix, shadowMapSlots> matrices;
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        const auto worldToMap = ComputeShadowTerms(slot).worldToMap;
        // `nowhere` is not transposed, as it already has the layout of the registers: each row
        // times a point (x, y, z, 1) gives -1.
        matrices[slot] = worldToMap ? TransposeMatrix(*worldToMap) : nowhere;
    }
    D3D9_SetOwnConstants(VertexFloat, d3d9Register::shadowMatrices, matrices);
    return 0;
}

int D3D9_RefreshShadowMapUse() {
    BeginChange();
    D3D9_SetShadowMapParams();
    return D3D9_SetShadowMapMatrices();
}

void D3D9State_ResetLights() {
    // Needs a device, as its material is read next. The first SendMaterial then also switches the
    // vertex lights off, because the cleared cache has none enabled.
    cache = {};
    D3DMATERIAL9 own;
    d3d9.device->GetMaterial(&own);
    cache.material.parameters = std::bit_cast<MaterialParam>(own);
    SendMaterial();
    D3D9State_SetAmbient(0);
    D3D9State_SetLighting(true);
    D3D9State_SetDiffuseFromVertex(false);
    D3D9State_SetSpecularFromVertex(false);
    D3D9State_SetFogEnable(false);
    D3D9_SetFog({.mode = FogMode::None, .color = 0, .start = 0, .end = 1, .density = 0});
}

// Needs a device too. SendMaterial restores the constants of the lights the shaders see, and the
// loop restores the lights of the fixed pipeline.
void D3D9State_ResendLights() {
    SendMaterial();
    for (int index = 0; index < d3d9CachedLights; ++index) {
        const auto& [parameters, enabled] = cache.lights[index];
        if (!parameters) continue;
        SendLight(index, *parameters);
        d3d9.device->LightEnable(index, enabled);
    }
}

}  // namespace qz
