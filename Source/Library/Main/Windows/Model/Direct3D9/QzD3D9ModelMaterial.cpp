#include "QzD3D9ModelMaterial.h"

#include "QzD3D9Constants.h"
#include "QzD3D9Device.h"
#include "QzD3D9Lights.h"
#include "QzD3D9Shaders.h"
#include "QzD3D9Start.h"
#include "QzD3D9Textures.h"
#include "QzD3D9ToonLight.h"
#include "QzModelTextures.h"

namespace qz {

using namespace win;
using enum D3D9ConstantBank;

namespace {

constexpr D3DCOLOR opaqueWhite = 0xFFFFFFFF;
constexpr int transformedStages = 4;

BlendRow Blended(const BlendEquation& equation) { return {.enabled = true, .color = equation, .alpha = equation}; }

BlendRow GetBlendingOnDevice() {
    const auto state = [](D3DRENDERSTATETYPE which, auto unset) {
        return static_cast<decltype(unset)>(d3d9State.render[which].value_or(static_cast<DWORD>(unset)));
    };
    if (!state(D3DRS_ALPHABLENDENABLE, false)) return {};
    return Blended({state(D3DRS_SRCBLEND, BlendFactor::One), state(D3DRS_DESTBLEND, BlendFactor::Zero),
                    state(D3DRS_BLENDOP, BlendOperation::Add)});
}

BlendRow ChooseBlending(BlendMode mode, bool premultiplied) {
    using enum BlendFactor;
    const BlendFactor source = premultiplied ? One : SourceAlpha;
    switch (mode) {
        case BlendMode::None:
            return {};
        case BlendMode::Alpha:
            return Blended({source, InverseSourceAlpha});
        case BlendMode::Add:
            return Blended({source, One});
        case BlendMode::Subtract:
            return Blended({source, One, BlendOperation::ReverseSubtract});
        case BlendMode::Multiply:
        case BlendMode::MultiplyByParameter:
            return Blended({Zero, SourceColor});
        case BlendMode::InvertedAlpha:
            return Blended({SourceAlpha, InverseSourceAlpha});
        case BlendMode::Replace:
            return Blended({One, Zero});
        default:
            return GetBlendingOnDevice();
    }
}

// Sends what the main pass and the pass for the outline take from their look.
D3D9BlendStageInfo SetupLook(const ModelMesh& mesh, const MeshLook& look) {
    D3D9State_SetMaterial(look.material);
    D3D9State_SetCull(look.cull);
    const bool premultiplied = mesh.frame->model->multipliesAlpha;
    const auto [red, green, blue] = drawState.addColor;
    D3D9_SetModelConstants(PixelFloat, d3d9Register::addColor,
                           std::array{premultiplied ? 1.0f : 0.0f, red / 255.0f, green / 255.0f, blue / 255.0f});

    const ModelMaterial& surface = *mesh.material;
    return {.alphaTest = surface.testsAlpha ? AlphaTest{surface.alphaFunction, surface.alphaReference} : AlphaTest{},
            .blend = ChooseBlending(look.blendMode, premultiplied),
            .factor = static_cast<D3DCOLOR>(look.strength) << 24 | 0xFFFFFF};
}

// Sets the sampler of a stage, and gives the texture for it.
IDirect3DBaseTexture9* SetUpSampler(int stage, const MeshTexture& texture) {
    D3D9State_SetTextureAddressUVW(texture.address, stage);
    const bool anisotropic = texture.filter == ModelFilter::Anisotropic;
    const DWORD plain = texture.filter == ModelFilter::Point ? D3DTEXF_POINT : D3DTEXF_LINEAR;
    D3D9State_SetSamplerFilter(stage, D3DSAMP_MINFILTER, anisotropic ? D3DTEXF_ANISOTROPIC : plain);
    D3D9State_SetSamplerFilter(stage, D3DSAMP_MAGFILTER, plain);
    D3D9State_SetSamplerFilter(stage, D3DSAMP_MIPFILTER, anisotropic ? D3DTEXF_LINEAR : D3DTEXF_NONE);
    return D3D9_ObjectOf(FindSurface({.graph = texture.handle}).texture);
}

MeshTexture Plain(int graph) { return {.handle = graph, .address = {}}; }

void SetUpShaderStages(D3D9BlendStageInfo& info, const ModelMesh& mesh) {
    const Matrix columns = TransposeMatrix(GetMeshTextureTransform(mesh).matrix);
    D3D9_SetShaderConstants(d3d9Constants, VertexFloat, d3d9ModelConstants, d3d9Register::textureTransform, &columns,
                            2);

    const MeshTextures textures = ChooseMeshTextures(mesh, modelSettings.useUserShaders);
    info.stageCount = textures.count;
    for (int stage = 0; stage < textures.count; ++stage) {
        if (textures.slots[stage].handle > 0) info.stages[stage].texture = SetUpSampler(stage, textures.slots[stage]);
    }

    const ModelMaterial& surface = *mesh.material;
    if (surface.base->IsToon()) {
        const float inverse = surface.outlineWidth != 0 ? 1 / surface.outlineWidth : 0;
        D3D9_SetModelConstants(PixelFloat, d3d9Register::outlineColor,
                               std::array{surface.outlineColor, ColorF{inverse, inverse, inverse, inverse}});
    }
    IDirect3DBaseTexture9*& brightness = info.stages[modelSlot::brightness].texture;
    if (surface.base->type == MaterialType::Toon && !brightness) {
        SetUpSampler(modelSlot::brightness, Plain(-1));
        brightness = D3D9_GetBrightnessVolume();
    }
    D3D9State_SetBlendStageInfo(info, true);
    D3D9State_ResetTexCoordIndices();
}

// Adds stages of the fixed pipeline, one after the other.
class FixedStages {
public:
    static constexpr D3D9StageOperation passOn{D3DTOP_SELECTARG1, D3DTA_CURRENT};

    // The first stage is the texture times the colour of the vertices.
    FixedStages(D3D9BlendStageInfo& info, const MeshTexture& diffuse) : info_(info) {
        constexpr D3D9StageOperation tinted{D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_DIFFUSE};
        AddTextured(diffuse, {tinted, tinted, 0});
    }

    void Add(const D3D9StageOperation& color, const D3D9StageOperation& alpha = passOn) {
        info_.stages[info_.stageCount++].step = {color, alpha};
    }
    void AddTextured(const MeshTexture& texture, const D3D9StageStep& step) {
        info_.stages[info_.stageCount] = {SetUpSampler(info_.stageCount, texture), step};
        ++info_.stageCount;
    }
    void AddLayer(const MeshTexture& texture, int set, LayerBlend blend) {
        constexpr int16_t operations[] = {D3DTOP_BLENDTEXTUREALPHA, D3DTOP_ADD, D3DTOP_MODULATE, D3DTOP_MODULATE2X};
        AddTextured(texture, {{operations[static_cast<int>(blend)], D3DTA_TEXTURE, D3DTA_CURRENT}, passOn, set});
    }
    void KeepResultAside() { info_.stages[info_.stageCount - 1].resultToTemp = true; }

    // Adds a last stage for the factor where there is one, and sends all stages.
    void Apply(BlendMode mode) {
        if (info_.factor != opaqueWhite && mode == BlendMode::MultiplyByParameter) {
            Add({D3DTOP_BLENDFACTORALPHA, D3DTA_CURRENT, D3DTA_TFACTOR});
        } else if (info_.factor != opaqueWhite) {
            Add(passOn, {D3DTOP_MODULATE, D3DTA_CURRENT, D3DTA_TFACTOR});
        }
        D3D9State_SetBlendStageInfo(info_, false);
    }

private:
    D3D9BlendStageInfo& info_;
};

// The highlight has the colour of its light only where the colour so far can be kept aside.
void AddToonHighlight(FixedStages& stages, const MeshTexture& gradation, LayerBlend blend) {
    if (!D3D9_Can(D3DPMISCCAPS_TSSARGTEMP)) return stages.AddLayer(gradation, toonHighlightSet, blend);
    constexpr D3D9StageOperation tinted{D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_SPECULAR};
    stages.KeepResultAside();
    stages.AddTextured(gradation, {tinted, tinted, toonHighlightSet});
    stages.Add(blend == LayerBlend::Add ? D3D9StageOperation{D3DTOP_ADD, D3DTA_TEMP, D3DTA_CURRENT}
                                        : D3D9StageOperation{D3DTOP_BLENDCURRENTALPHA, D3DTA_CURRENT, D3DTA_TEMP},
               {D3DTOP_SELECTARG1, D3DTA_TEMP});
}

// A layer whose blend a toon doesn't know is left out.
void AddToonStages(FixedStages& stages, const ModelMaterial& surface, const MeshTextures& textures) {
    using enum LayerBlend;
    const auto clamped = [&](int slot) {
        MeshTexture texture = textures.slots[slot];
        texture.address = {};
        return texture;
    };
    const bool isSphereToon = surface.base->type == MaterialType::SphereToon;
    if (isSphereToon && surface.sphereMap >= 0 && (surface.sphereBlend == Add || surface.sphereBlend == Multiply)) {
        stages.AddLayer(clamped(modelSlot::sphere), toonSphereSet, surface.sphereBlend);
    }
    if (const LayerBlend blend = surface.diffuseGradationBlend; blend == Alpha || blend == Multiply) {
        const int number = surface.diffuseGradation;
        stages.AddLayer(number < 0 ? Plain(GetDefaultToonTexture(number)) : clamped(modelSlot::diffuseGradation),
                        toonShadeSet, blend);
    }
    if (isSphereToon) {
        stages.Add({D3DTOP_ADD, D3DTA_SPECULAR, D3DTA_CURRENT});
    } else if (const LayerBlend blend = surface.specularGradationBlend; blend == Alpha || blend == Add) {
        AddToonHighlight(stages, clamped(modelSlot::specularGradation), blend);
    }
}

void SetUpFixedStages(D3D9BlendStageInfo& info, const ModelMesh& mesh, BlendMode mode) {
    const ModelMaterial& surface = *mesh.material;
    const bool isToon = surface.base->IsToon();
    // A toon's later stages take their coordinates from the light, and those must not move.
    const auto [used, matrix] = GetMeshTextureTransform(mesh);
    for (int stage = 0; stage < transformedStages; ++stage) {
        SetTextureMatrix(used && (stage == 0 || !isToon), matrix, stage);
    }

    const MeshTextures textures = ChooseMeshTextures(mesh, false);
    FixedStages stages(info, textures.slots[modelSlot::diffuse]);
    if (isToon) {
        AddToonStages(stages, surface, textures);
    } else if (const int key = surface.SecondTextureKey()) {
        stages.AddLayer(textures.slots[modelSlot::second], 1, static_cast<LayerBlend>(key - 1));
    }
    stages.Apply(mode);
}

}  // namespace

D3D9BlendStageInfo SetupModelMaterialD3D9(const ModelMesh& mesh, const MeshLook& look) {
    const ModelBaseMaterial& base = *mesh.material->base;
    const bool isLitByProcessor = base.IsToon() && !D3D9_UsesShaders();
    D3D9State_SetDiffuseFromVertex(isLitByProcessor || mesh.base->usesVertexDiffuse);
    D3D9State_SetSpecularFromVertex(isLitByProcessor || mesh.base->usesVertexSpecular);
    D3D9State_SetLighting(IsLightingEnabled() && !base.IsToon() && !base.IsUnlit());
    return SetupLook(mesh, look);
}

void SetupModelTextureStagesD3D9(D3D9BlendStageInfo info, const ModelMesh& mesh, const MeshLook& look, bool shaders) {
    D3D9State_SetSpecular(look.specular && (shaders || !mesh.material->base->IsToon()));
    if (shaders) {
        SetUpShaderStages(info, mesh);
    } else {
        SetUpFixedStages(info, mesh, look.blendMode);
    }
}

D3D9BlendStageInfo SetupOutlineMaterialD3D9(const ModelMesh& mesh, const MeshLook& look, float width) {
    D3D9_SetModelConstants(VertexFloat, d3d9Register::outlineWidth, std::array{width, width, width, width});
    D3D9State_SetSpecular(false);
    D3D9State_SetLighting(false);
    return SetupLook(mesh, look);
}

void SetupOutlineTextureStagesD3D9(D3D9BlendStageInfo info, const MeshLook& look, bool shaders) {
    FixedStages stages(info, Plain(GetWhiteModelTexture()));
    if (shaders) {
        D3D9State_SetBlendStageInfo(info, true);
    } else {
        stages.Apply(look.blendMode);
    }
}

}  // namespace qz
