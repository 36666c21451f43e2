/*
 * Keeps lights, material, fog and transforms, and works out from them the constants that the
 * shaders read. A setter stores its value in the shared lighting state and, when it has changed,
 * rewrites the constants that depend on it in the buffers' memory copies, to be uploaded later.
 * Some constants depend on several values: a light's row takes in the view matrix and the
 * material's ambient, so a change of either rewrites the lights. The volume texture at the end is
 * made empty and filled when it is first asked for.
 */
#include "QzD3D11Lighting.h"

#include <algorithm>

#include "QzLightTerms.h"
#include "QzLog.h"

namespace qz {

using namespace win;

D3D11LightingState d3d11Lighting;

namespace {

D3D11LightingState& state = d3d11Lighting;
using VertexBase = D3D11VertexBaseConstants;

constexpr float leastPower = 1e-11f;  // instead of 0: cards disagree on 0 to the power of 0

// Stores a value that constants are worked out from. `write` works them out again when it has changed.
template <class Value, class Write>
int Change(Value& cached, const std::type_identity_t<Value>& value, Write write) {
    // Without a device nothing is stored, so the cached value and the constants stay in step.
    if (!D3D11Dev_Exists()) return -1;
    // `write` reads the new value from the state and not from an argument, so ChangeState has to
    // have stored it by then. Settings without constants of their own pass an empty function.
    if (d3d11BackEnd.ChangeState(cached, value)) write();
    return 0;
}

// Writes the matrix even when it is equal to the last one. The field's type decides how many
// columns are kept: four for the draw area and the projection, three for the view and the world.
template <size_t count>
int WriteMatrix(MatrixColumns<count> VertexBase::*field, const Matrix& matrix) {
    if (!D3D11Dev_Exists()) return -1;
    d3d11Constants.vertexBase.Write().*field = matrix;
    return 0;
}

void D3D11State_UploadLightColors() {
    D3D11CommonConstants& common = d3d11Constants.common.Write();
    const MaterialParam& material = state.material.parameters;
    for (int slot = 0; slot < d3d11LightCount; ++slot) {
        // The shaders get the product of light and material, so 0.5 and 0.4 arrive as 0.2. It has
        // to be worked out again whenever the material changes, for disabled lights too.
        common.lights[slot].ambient = MultiplyColors(state.lights[slot].ambient, material.ambient);
    }
    common.ambientAndEmissive = ComputeAmbientTerm(state.globalAmbient, material);
}

void WriteLight(int slot) {
    const LightParam& light = state.lights[slot];
    // Position and direction are turned into the space of the view here, which ties the result to
    // state.view at this moment.
    const LightTerms terms = ComputeLightTerms(light, state.view);
    // The whole row is replaced: fields that are not named, such as `unused` and the last number
    // of the attenuation, become 0.
    d3d11Constants.common.Write().lights[slot] = {
        .type = static_cast<int32_t>(light.type),
        .position = terms.position,
        .rangeSquared = terms.rangeSquared,
        .direction = terms.direction,
        .falloff = light.falloff,
        .diffuse = {light.diffuse.red, light.diffuse.green, light.diffuse.blue},
        .outerCosine = terms.outerCosine,
        .specular = {light.specular.red, light.specular.green, light.specular.blue},
        .spotFactor = terms.coneScale,
        .ambient = MultiplyColors(light.ambient, state.material.parameters.ambient),
        .attenuation = {light.attenuation0, light.attenuation1, light.attenuation2},
    };
}

void WriteMaterial() {
    D3D11CommonConstants& common = d3d11Constants.common.Write();
    const MaterialParam& material = state.material.parameters;
    common.materialDiffuse = material.diffuse;
    common.materialSpecular = material.specular;
    // A power of 0 is raised to 1e-11, and so is a negative one.
    common.power = std::max(leastPower, material.power);
    // The count comes from the constants, so the material's extension must hold at least three
    // values.
    std::copy_n(state.material.extension.begin(), std::size(common.materialExtension), common.materialExtension);
    D3D11State_UploadLightColors();
}

void D3D11State_UploadFogParams() {
    // From a start of 100 and an end of 300 come 300 / 200 = 1.5 and -1 / 200 = -0.005, so at a
    // distance of 200 the linear fog gives 1.5 - 1 = 0.5.
    d3d11Constants.common.Write().fog = ComputeFogTerms(state.fogStart, state.fogEnd, state.fogDensity);
}

constexpr UINT volumeSide = brightnessVolumeSide;
struct BrightnessVolume {
    D3D11Ptr<ID3D11Texture3D> texture;
    D3D11Ptr<ID3D11ShaderResourceView> view;
    bool isFilled = false;
} volume;

bool FillVolume() {
    // Four bytes a texel, with no padding. A side of 32 would give rows of 128 bytes, slices of
    // 4096 and 131072 bytes in all.
    constexpr UINT rowPitch = volumeSide * 4, slicePitch = volumeSide * rowPitch;
    const auto texels = AllocLibBuffer<uint8_t>(volumeSide * slicePitch);
    // Without memory the texture is left unfilled, and the caller gives the volume up.
    if (!texels) return false;
    FillBrightnessVolume(texels.get(), rowPitch, slicePitch);
    d3d11.context->UpdateSubresource(volume.texture, 0, nullptr, texels.get(), rowPitch, slicePitch);
    return true;
}

}  // namespace

void D3D11State_ResetLighting() {
    // Clearing the state does not touch the constants, so those worked out from it are written
    // again below, whether or not the values differ.
    state = {};
    d3d11Constants.vertexShadow.Write().textureTransform = identityMatrix;
    for (int slot = 0; slot < d3d11LightCount; ++slot) WriteLight(slot);
    WriteMaterial();
    D3D11State_SetUseVertexDiffuse(true);
    D3D11State_SetUseVertexSpecular(true);
    D3D11State_SetSpecular(true);
    D3D11State_SetFogColor(0);
    D3D11State_UploadFogParams();
}

int D3D11State_SetDrawAreaMatrix(const Matrix& matrix) { return WriteMatrix(&VertexBase::drawArea, matrix); }
int D3D11State_SetProjectionMatrix(const Matrix& matrix) { return WriteMatrix(&VertexBase::projection, matrix); }
int D3D11State_SetWorldMatrix(const Matrix& matrix) { return WriteMatrix(&VertexBase::world, matrix); }

int D3D11State_SetViewMatrix(const Matrix& matrix) {
    if (WriteMatrix(&VertexBase::view, matrix) < 0) return -1;
    // Stores the new matrix and compares the old one with it. The lights stand in the space of the
    // view, so they are worked out again, but not for a view that is set twice.
    if (std::exchange(state.view, matrix) == matrix) return 0;
    for (int slot = 0; slot < d3d11LightCount; ++slot) WriteLight(slot);
    return 0;
}

int D3D11State_SetModelScalar(float value) {
    return D3D11State_Change(d3d11Constants.vertexBase, &VertexBase::modelScalar, {value, value, value, value});
}

int D3D11State_SetTextureTransform(bool used, const Matrix& matrix) {
    if (!D3D11Dev_Exists()) return -1;
    // Most calls find the transform off and leave it off, and returning here spares them a flush.
    // While the state is being reapplied the constants are written all the same.
    if (!used && !state.transformsTextures && !d3d11BackEnd.reapplying) return 0;
    // Draws collected so far were meant for the old transform and must go out before it changes.
    d3d11BackEnd.FlushDrawBatch();
    state.transformsTextures = used;
    // Turning the transform off writes the identity, which leaves texture coordinates as they are.
    d3d11Constants.vertexShadow.Write().textureTransform = used ? matrix : identityMatrix;
    return 0;
}

int D3D11State_SetLighting(bool enable) {
    return Change(state.lighting, enable, [] {});
}

int D3D11State_SetLight(int slot, const LightParam& light) {
    // Slots 0 to 5 exist. Others give -1 before the array is touched.
    return slot < 0 || slot >= d3d11LightCount ? -1 : Change(state.lights[slot], light, [&] { WriteLight(slot); });
}

int D3D11State_SetLightEnable(int slot, bool enable) {
    return slot < 0 || slot >= d3d11LightCount ? -1 : Change(state.enabled[slot], enable, [] {});
}

int D3D11State_SetMaterial(const Material& material) {
    // When both parts change, WriteMaterial runs twice. The order of the two is open, but the
    // later run sees both new values, so the constants end up right.
    return Change(state.material.parameters, material.parameters, WriteMaterial) |
           Change(state.material.extension, material.extension, WriteMaterial);
}

int D3D11State_SetSpecular(bool enable) {
    return D3D11State_Change(d3d11Constants.vertexBase, &VertexBase::hasSpecular, enable);
}

int D3D11State_SetUseVertexDiffuse(bool use) {
    return D3D11State_Change(d3d11Constants.vertexBase, &VertexBase::usesVertexDiffuse, use);
}

int D3D11State_SetUseVertexSpecular(bool use) {
    return D3D11State_Change(d3d11Constants.vertexBase, &VertexBase::usesVertexSpecular, use);
}

int D3D11State_SetFogEnable(bool enable) {
    return Change(state.fog, enable, [] {});
}

int D3D11State_SetFogMode(FogMode mode) {
    return Change(state.fogMode, mode, [] {});
}

int D3D11State_SetFogColor(uint32_t color) {
    // The colour is read as 0xRRGGBB, and bits above that are ignored: 0xFF8000 gives 1, 0.502 and
    // 0. The alpha is always 1.
    const auto channel = [&](int shift) { return static_cast<float>(color >> shift & 0xFF) / 255; };
    return D3D11State_Change(d3d11Constants.common, &D3D11CommonConstants::fogColor,
                             {channel(16), channel(8), channel(0), 1});
}

int D3D11State_SetFogRange(float start, float end) {
    // Both ends go into the same terms. If both change, the terms are worked out twice, and the
    // second time they hold the new start and end.
    return Change(state.fogStart, start, D3D11State_UploadFogParams) |
           Change(state.fogEnd, end, D3D11State_UploadFogParams);
}

int D3D11State_SetFogDensity(float density) { return Change(state.fogDensity, density, D3D11State_UploadFogParams); }

int D3D11_CreateMaxBrightnessVolume() {
    if (!D3D11Dev_Exists()) return -1;
    const D3D11_TEXTURE3D_DESC description{volumeSide,
                                           volumeSide,
                                           volumeSide,
                                           1,
                                           DXGI_FORMAT_R8G8B8A8_UNORM,
                                           D3D11_USAGE_DEFAULT,
                                           D3D11_BIND_SHADER_RESOURCE};
    const D3D11_SHADER_RESOURCE_VIEW_DESC view{description.Format, D3D11_SRV_DIMENSION_TEXTURE3D};
    // Made aside, so that a failure leaves an earlier volume in place. The new one arrives with
    // isFilled false and gets its texels at the next request.
    BrightnessVolume made;
    if (!made.texture.Create(&description, nullptr)) {
        return AddErrorLogTextUtf16(
            u"RGBカラーを輝度を最大にしたRGB値に変換するためのボリュームテクスチャの作成に失敗しました\n");
    }
    if (!made.view.Create(made.texture, &view)) {
        return AddErrorLogTextUtf16(
            u"RGBカラーを輝度を最大にしたRGB値に変換する為のボリュームテクスチャ用シェーダーリソースビューの作成に失敗"
            u"しました");
    }
    volume = std::move(made);
    return 0;
}

void D3D11_ReleaseMaxBrightnessVolume() {
    // The view leaves the state cache before it is released, so the cache is not left with a dead
    // pointer.
    D3D11State_UnbindView(volume.view);
    volume = {};
}

ID3D11ShaderResourceView* D3D11_GetMaxBrightnessVolume() {
    // The flag is set before the filling is tried, and without a view it is not touched. If the
    // filling fails, the volume is released and this returns null, as do later calls until the
    // volume is created again.
    if (volume.view && !std::exchange(volume.isFilled, true) && !FillVolume()) {
        AddErrorLogTextUtf16(u"RGBカラーを輝度を最大にしたRGB値に変換するための転送元用メモリの確保に失敗しました\n");
        D3D11_ReleaseMaxBrightnessVolume();
    }
    return volume.view;
}

}  // namespace qz
