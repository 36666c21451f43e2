/*
 * Turns the settings of a draw into a D3D9BlendStageInfo and puts that on the device through the
 * cached state. An ordinary draw either gets a pixel shader, with its textures in the record, or a
 * stage program whose steps are copied and then adjusted for cross-fades, wipes and ignored graph
 * colours. Both ways, and callers with a record of their own, end in Apply. With a shader Apply
 * leaves the stage operations alone, so the shader has to be set separately.
 */
#include "QzD3D9BlendStages.h"

#include <cstdlib>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"

namespace qz {

using namespace win;

namespace {

// Bits of alpha above the lowest eight are shifted out, so it should be 0 to 255: 128 gives
// 0x80FFFFFF.
constexpr D3DCOLOR WhiteWithAlpha(int alpha) { return static_cast<D3DCOLOR>(alpha) << 24 | 0xFFFFFF; }

void SetEquation(const BlendEquation& equation, D3DRENDERSTATETYPE source, D3DRENDERSTATETYPE destination,
                 D3DRENDERSTATETYPE operation) {
    D3D9State_SetRenderState(source, static_cast<DWORD>(equation.source));
    D3D9State_SetRenderState(destination, static_cast<DWORD>(equation.destination));
    // A device without this capability just adds, whatever the equation says.
    if (D3D9_Can(D3DPMISCCAPS_BLENDOP)) D3D9State_SetRenderState(operation, static_cast<DWORD>(equation.operation));
}

void SetBlending(const BlendRow& blend) {
    D3D9State_SetRenderState(D3DRS_ALPHABLENDENABLE, blend.enabled);
    // Factors and operations have no effect while blending is off, so they keep their old values
    // and save state changes.
    if (!blend.enabled) return;
    SetEquation(blend.color, D3DRS_SRCBLEND, D3DRS_DESTBLEND, D3DRS_BLENDOP);
    // Without separate alpha blending the device blends alpha with the colour's factors.
    if (!D3D9_Can(D3DPMISCCAPS_SEPARATEALPHABLEND)) return;
    D3D9State_SetRenderState(D3DRS_SEPARATEALPHABLENDENABLE, blend.separateAlpha);
    if (blend.separateAlpha) SetEquation(blend.alpha, D3DRS_SRCBLENDALPHA, D3DRS_DESTBLENDALPHA, D3DRS_BLENDOPALPHA);
}

void SetAlphaTest(const AlphaTest& test) {
    // Mode -1 is the one value that isn't a Direct3D comparison; the others go to the device as
    // they are.
    D3D9State_SetRenderState(D3DRS_ALPHATESTENABLE, test.mode != -1);
    if (test.mode == -1) return;
    D3D9State_SetRenderState(D3DRS_ALPHAFUNC, test.mode);
    D3D9State_SetRenderState(D3DRS_ALPHAREF, test.reference);
}

// The factor lives in two places: the render state for the fixed stages and a constant for the
// pixel shaders. The early return looks at the render state alone, so whoever changes that state
// elsewhere without the constant leaves the shaders with an old factor.
void SetFactor(D3DCOLOR factor) {
    if (d3d9State.render[D3DRS_TEXTUREFACTOR] == factor) return;
    D3D9State_SetRenderState(D3DRS_TEXTUREFACTOR, factor);
    D3D9_SetOwnConstants(D3D9ConstantBank::PixelFloat, d3d9Register::factor,
                         D3D9_ColorToFloats(SwapRedAndBlue(factor)));
}

// A stage program uses d3d9Leave for a state that has no bearing on its result; the device then
// keeps what it had.
void SetUnlessLeft(int stage, D3DTEXTURESTAGESTATETYPE state, int value) {
    if (value != d3d9Leave) D3D9State_SetStageState(stage, state, value);
}

void SetOperations(int stage, const D3D9StageRecord& record) {
    // The coordinate set goes unused here because Apply sets it, for draws with shaders too.
    const auto& [color, alpha, coordinateSet] = record.step;
    SetUnlessLeft(stage, D3DTSS_COLOROP, color.operation);
    SetUnlessLeft(stage, D3DTSS_COLORARG1, color.first);
    SetUnlessLeft(stage, D3DTSS_COLORARG2, color.second);
    SetUnlessLeft(stage, D3DTSS_ALPHAOP, alpha.operation);
    SetUnlessLeft(stage, D3DTSS_ALPHAARG1, alpha.first);
    SetUnlessLeft(stage, D3DTSS_ALPHAARG2, alpha.second);
    // Devices without the temporary register have no such state, and resultToTemp is ignored
    // there.
    if (!D3D9_Can(D3DPMISCCAPS_TSSARGTEMP)) return;
    D3D9State_SetStageState(stage, D3DTSS_RESULTARG, record.resultToTemp ? D3DTA_TEMP : D3DTA_CURRENT);
}

// With `texturesOnly` the caller answers for the pixel shader; otherwise the fixed stages take
// over.
void Apply(const D3D9BlendStageInfo& info, bool texturesOnly) {
    SetAlphaTest(info.alphaTest);
    SetBlending(info.blend);
    SetFactor(info.factor);
    for (int stage = 0; stage < info.stageCount; ++stage) {
        const D3D9StageRecord& record = info.stages[stage];
        D3D9State_SetTexture(stage, record.texture);
        SetUnlessLeft(stage, D3DTSS_TEXCOORDINDEX, record.step.coordinateSet);
        if (!texturesOnly) SetOperations(stage, record);
    }
    D3D9State_ClearTextures(info.stageCount);
    if (texturesOnly) return;
    // A pixel shader that stayed on the device would override the stages just set.
    D3D9State_ClearPixelShader(false);
    // A disabled colour operation ends the chain, so what an earlier draw left in higher stages
    // doesn't matter.
    D3D9State_SetStageState(info.stageCount, D3DTSS_COLOROP, D3DTOP_DISABLE);
    D3D9State_SetStageState(info.stageCount, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
}

// Gives the stage operations alone; SetUpStages fills in the textures. Without a texture the kind
// of blending decides by itself.
const D3D9StageProgram& ChooseProgram(const DrawSettings& settings) {
    const int kind = static_cast<int>(settings.blend.kind);
    if (!settings.texture) return D3D9_GetUntexturedStageProgram(kind);
    using enum D3D9AlphaSource;
    // Slot 0 stands for no blend graph, so the kinds are moved up by one. For the alpha, blending
    // by it goes before ignoring it, and testing is what remains.
    return D3D9_GetStageProgram(
        {.colorKind = kind,
         .blendGraphSlot = settings.blendTexture ? static_cast<int>(settings.blendGraphKind) + 1 : 0,
         .modulatesColor = settings.modulatesColor,
         .modulatesAlpha = settings.modulatesAlpha,
         .alphaSource = settings.blendsByAlpha ? Blended : (settings.ignoreTextureAlpha ? None : Tested)});
}

// The stage takes another colour where it took its texture's, or that colour's complement.
void ReplaceTextureColor(D3D9StageOperation& color, DWORD replacement) {
    // The complement is a flag beside the source. A complemented texture (0x12) passes this test
    // and with D3DTA_TFACTOR becomes 0x13, still complemented; arguments from other sources stay.
    if ((color.first & ~D3DTA_COMPLEMENT) != D3DTA_TEXTURE) return;
    color.first = static_cast<int16_t>(replacement | (color.first & D3DTA_COMPLEMENT));
}

// Stage 0 reads the blend graph and stage 1 the graph itself, with the ratio in the factor's
// alpha: 128 is about one half. Stage 3 gets the graph too, which counts only for a program of
// more than three stages, since Apply stops at stageCount.
void SetUpCrossFade(D3D9BlendStageInfo& info, const DrawSettings& settings) {
    info.stages[0].texture = D3D9_ObjectOf(settings.blendTexture);
    info.stages[1].texture = info.stages[3].texture = D3D9_ObjectOf(settings.texture);
    info.factor = WhiteWithAlpha(settings.blendRatio);
    if (!settings.ignoreGraphColor) return;
    // The vertex colour enters at stage 0 and the next stages hand it on. Only colour operations
    // change; the alpha still follows the program.
    info.stages[0].step.color = {D3DTOP_SELECTARG1, D3DTA_DIFFUSE};
    info.stages[1].step.color = {D3DTOP_SELECTARG1, D3DTA_CURRENT};
    if (info.stageCount == 3) info.stages[2].step.color = info.stages[1].step.color;
}

// The first stage moves the rule image's alpha by the border, and the second makes it steeper.
void SetUpWipe(D3D9BlendStageInfo& info, const DrawSettings& settings) {
    // When blending by alpha, the program has one more stage ahead of the graph's.
    D3D9StageRecord& graph = info.stages[settings.blendsByAlpha ? 2 : 1];
    info.stages[0].texture = D3D9_ObjectOf(settings.blendTexture);
    graph.texture = D3D9_ObjectOf(settings.texture);
    const auto [gain, offset] = settings.wipe;
    // A colour can't hold a negative number, so the factor takes the size of the offset and the
    // operation its sign: -64 gives 0x40FFFFFF and a subtraction.
    info.factor = WhiteWithAlpha(std::abs(offset));
    if (offset < 0) info.stages[0].step.alpha.operation = D3DTOP_SUBTRACT;
    // The stages can only multiply by 1, 2 or 4. A gain of 4 takes the last, others above 1
    // double, and the rest keep the program's operation.
    if (gain > 1) info.stages[1].step.alpha.operation = gain == 4 ? D3DTOP_MODULATE4X : D3DTOP_MODULATE2X;
    if (!settings.ignoreGraphColor) return;
    D3D9StageOperation& color = graph.step.color;
    // A stage that just selects the texture now selects what came before. One that combines the
    // texture with its second argument drops the texture and keeps that argument.
    if (color.operation == D3DTOP_SELECTARG1) {
        ReplaceTextureColor(color, D3DTA_CURRENT);
    } else if (color.first == D3DTA_TEXTURE) {
        color.operation = D3DTOP_SELECTARG2;
    }
}

// The program is copied into the record because the set-up functions change single steps, and the
// shared program must stay as it is.
void SetUpStages(D3D9BlendStageInfo& info, const DrawSettings& settings) {
    const D3D9StageProgram& program = ChooseProgram(settings);
    info.stageCount = program.count;
    for (int stage = 0; stage < program.count; ++stage) info.stages[stage].step = program.stages[stage];
    if (settings.blendTexture && settings.blendGraphKind == BlendGraphKind::Ratio)
        return SetUpCrossFade(info, settings);
    if (settings.blendTexture && settings.blendGraphKind == BlendGraphKind::Border) return SetUpWipe(info, settings);

    info.stages[0].texture = D3D9_ObjectOf(settings.texture);
    info.stages[1].texture = D3D9_ObjectOf(settings.blendTexture);
    if (settings.texture && settings.ignoreGraphColor) {
        // The factor is still the record's white on this path, so a product of texture and vertex
        // colour leaves the vertex colour.
        ReplaceTextureColor(info.stages[0].step.color, settings.blendTexture ? D3DTA_DIFFUSE : D3DTA_TFACTOR);
    }
}

// Only shaders can read shadow maps.
void AddShadowMaps(D3D9BlendStageInfo& info, const DrawSettings& settings) {
    // Slots rise, so stageCount ends one past the last map in use: a map in slot 1 goes to sampler
    // 9 and makes it 10. Apply then also visits the empty stages between, and takes old textures
    // off them.
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        if (!settings.shadowMaps[slot]) continue;
        const int sampler = d3d9FirstShadowMapSampler + slot;
        info.stages[sampler].texture = D3D9_ObjectOf(settings.shadowMaps[slot]);
        info.stageCount = sampler + 1;
        D3D9State_SetTextureAddress(TextureAddress::Clamp, sampler);
        for (const auto which : {D3DSAMP_MINFILTER, D3DSAMP_MAGFILTER, D3DSAMP_MIPFILTER}) {
            D3D9State_SetSamplerFilter(sampler, which, D3DTEXF_LINEAR);
        }
    }
}

}  // namespace

// Doesn't flush the batch, unlike D3D9State_SetBlendStageInfo.
int D3D9_ApplyBlendStages(const DrawSettings& settings, bool allowShader) {
    if (!D3D9Dev_Exists()) return -1;
    D3D9BlendStageInfo info{.alphaTest = settings.alphaTest, .blend = settings.blend};
    // A null shader isn't an error: the draw falls back to the fixed stages.
    IDirect3DPixelShader9* shader = allowShader && !settings.blendTexture ? D3D9_GetBasePixelShader(settings) : nullptr;
    if (shader) {
        info.stageCount = 1;
        info.stages[0] = {D3D9_ObjectOf(settings.texture), {.coordinateSet = 0}};
        AddShadowMaps(info, settings);
        D3D9State_SetPixelShader(shader, true);
    } else {
        SetUpStages(info, settings);
    }
    // The pointer serves as `texturesOnly`: with a shader, Apply must neither clear it nor set
    // operations.
    Apply(info, shader);
    return 0;
}

int D3D9State_SetBlendStageInfo(const D3D9BlendStageInfo& info, bool texturesOnly) {
    if (!D3D9Dev_Exists()) return -1;
    // Vertices still in the batch belong to the old state, so they have to be drawn before it
    // changes.
    d3d9BackEnd.FlushDrawBatch();
    Apply(info, texturesOnly);
    d3d9BackEnd.MarkStateChanged();
    return 0;
}

}  // namespace qz
