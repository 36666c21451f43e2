/*
 * Holds the draw settings in one shared record, drawState, and passes changes on to the back end.
 * A typical setter brings its input into range, compares it with what is stored, and leaves early
 * when nothing differs. Otherwise it stores the value through Change and then calls the back end,
 * often without arguments, so the store has to come before that call. The Store functions leave
 * the device alone and only keep what their callers have settled.
 */
#include "QzGraphicsState.h"

#include <algorithm>

#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzPixelMath.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

DrawState drawState;

namespace {

// Stores a setting for the following draws; false when it stays as it was.
template <class Setting>
bool Change(Setting& setting, const Setting& value) {
    // A repeated setting ends here, so it neither draws the waiting model nor marks the state as
    // changed.
    if (setting == value) return false;
    // This has to run before the assignment, so that the waiting model is still drawn under the
    // old setting.
    DrawPendingModel();
    setting = value;
    drawState.changed = true;
    return true;
}

int UseShader(int& slot, int shader, ShaderKind kind) {
    // Every negative handle becomes 0, which leaves one value for "no shader": with 0 in the slot,
    // -5 counts as unchanged.
    shader = std::max(shader, 0);
    if (shader == slot) return 0;
    const ShaderRecord* record = LookupShader(shader);
    // Handle 0 needs no record. A handle that is unknown or of another kind is refused, and the
    // slot keeps its shader.
    if (shader > 0 && (!record || record->kind != kind)) return -1;
    Change(slot, shader);
    return 0;
}

}  // namespace

void ClearDrawState() {
    drawState = {};
    MemImgSetDrawArea(drawState.area);
}

void MarkDrawStateChanged() { drawState.changed = true; }

void MarkDrawStateApplied() { drawState.changed = false; }

int FlushDrawBatchNow() { return backEnd->FlushDrawBatch(); }

// The empty flag and the software renderer's area both follow from this rectangle. Writing
// drawState.area alone would leave those two behind.
void StoreDrawArea(const RECT& area) {
    drawState.area = area;
    drawState.areaEmpty = IsEmptyRect(area);
    MemImgSetDrawArea(area);
}

void StoreRequestedArea(const RECT& area) { drawState.requestedArea = area; }
void StoreDepthGraph(int graph) { drawState.depthGraph = graph; }
void StoreShadowMapSlot(int slot, int shadowMap) { Change(drawState.shadowMaps[slot], shadowMap); }
void StoreRenderTarget(int slot, const RenderTarget& target) { drawState.targets[slot] = target; }

void StoreTargetSize(SIZE size) {
    drawState.targetWidth = size.cx;
    drawState.targetHeight = size.cy;
}

void SetBackgroundColor(const ColorRGBA& color) { drawState.background = color; }
void SetDrawingText(bool drawing) { Change(drawState.drawingText, drawing); }

int ChangeDrawBlendMode(BlendMode mode, int parameter) {
    // Clamped before the comparison, so asking for 300 while 255 is stored counts as no change.
    parameter = ClampByte(parameter);
    if (mode == drawState.blendMode && parameter == drawState.blendParameter) return 0;
    WaitWhileInactive();
    Change(drawState.blendMode, mode);
    drawState.blendParameter = parameter;
    // The software renderer is given the mode and parameter directly, apart from the back end's
    // call below.
    MemImgSetBlendMode(mode, parameter);
    return backEnd->SetBlendMode();
}

int GetBlendModeState(BlendMode* mode, int* parameter) {
    if (mode) *mode = drawState.blendMode;
    if (parameter) *parameter = drawState.blendParameter;
    return 0;
}

int SetBrightColor(int red, int green, int blue) {
    // One number holds all three parts, red highest: 255, 128, 0 becomes 0xFF8000. Clamping first
    // keeps a part from spilling into its neighbour.
    const uint32_t color = ClampByte(red) << 16 | ClampByte(green) << 8 | ClampByte(blue);
    if (Change(drawState.brightColor, color)) backEnd->SetBlendMode();
    return 0;
}

// All three pointers must be given here, while GetAddColor accepts null for parts that are not
// wanted.
int GetBrightColor(int* red, int* green, int* blue) {
    *red = drawState.brightColor >> 16;
    *green = drawState.brightColor >> 8 & 0xFF;
    *blue = drawState.brightColor & 0xFF;
    return 0;
}

int SetAddColor(int red, int green, int blue) {
    if (Change(drawState.addColor, {red, green, blue})) backEnd->SetAddColor();
    return 0;
}

int GetAddColor(int* red, int* green, int* blue) {
    if (red) *red = drawState.addColor[0];
    if (green) *green = drawState.addColor[1];
    if (blue) *blue = drawState.addColor[2];
    return 0;
}

int SetAlphaTestMode(int mode, int reference) {
    const AlphaTest test{mode, ClampByte(reference)};
    if (test == drawState.alphaTest) return 0;
    WaitWhileInactive();
    Change(drawState.alphaTest, test);
    return backEnd->SetBlendMode();
}

int SetSamplingFilter(SamplingFilter filter) {
    if (Change(drawState.filter, filter)) backEnd->SetSamplingFilter();
    return 0;
}

// A stage of -1 visits them all, and a stage past the end matches none and still gives 0.
int SetTextureAddressMode(TextureAddress u, TextureAddress v, int stage) {
    for (int i = 0; i < static_cast<int>(drawState.textureAddress.size()); ++i) {
        // The third direction, w, is carried over from the stage, since the caller only chooses u
        // and v.
        const TextureAddressUV address{u, v, drawState.textureAddress[i].w};
        if ((stage >= 0 && stage != i) || address == drawState.textureAddress[i]) continue;
        // What waits in the batch was meant for the old addressing, so it goes out before the
        // stage changes.
        backEnd->FlushDrawBatch();
        Change(drawState.textureAddress[i], address);
        backEnd->SetTextureAddressMode(i);
    }
    return 0;
}

int SetMaxAnisotropy(int anisotropy) {
    return Change(drawState.maximumAnisotropy, anisotropy) ? backEnd->SetMaxAnisotropy() : 0;
}

int SetCullMode(CullMode mode) {
    Change(drawState.cull, mode);
    return 0;
}

int EnableZBuffer3D(bool enable) {
    // Change does not send the batch, so it is flushed here first, and only when the switch really
    // turns.
    if (enable != drawState.depthSettings3D.enabled) backEnd->FlushDrawBatch();
    Change(drawState.depthSettings3D.enabled, enable);
    return 0;
}

int SetGraphFilterSwitch(bool on) {
    drawState.graphFilterSwitch = on;
    return 0;
}

int EnableFog(bool enable) {
    if (enable == drawState.fog.enabled) return 0;
    backEnd->FlushDrawBatch();
    Change(drawState.fog.enabled, enable);
    return FlushFogEnable();
}

int SetFog(const Fog& fog) {
    if (fog == drawState.fog) return 0;
    backEnd->FlushDrawBatch();
    Change(drawState.fog, fog);
    // Both calls run, because | does not stop at a failure, and -1 | 0 is still -1.
    return backEnd->SetFog() | FlushFogEnable();
}

int FlushFogEnable() { return backEnd->SetFogEnable(drawState.fog.enabled); }

int SelectBlendGraph(int graph, int borderPosition, int borderRange) {
    return SetBlendGraphState({graph, borderPosition, borderRange});
}

int SetBlendGraphState(BlendGraphSetting setting) {
    const GraphRecord* record = setting.graph > 0 ? LookupGraph(setting.graph) : nullptr;
    if (setting.graph > 0 && !record) return -1;
    // Handles of 0 and below all become -1, so clearing the blend graph twice compares as equal.
    // The record is then null, which is what the back end receives for "none".
    if (!record) setting.graph = -1;
    // The loop goes through pointers so that the clamped values land in `setting` itself, before
    // it is compared and stored.
    for (int* value : {&setting.borderPosition, &setting.borderRange, &setting.ratio}) *value = ClampByte(*value);
    if (setting == drawState.blendGraph) return 0;
    WaitWhileInactive();
    Change(drawState.blendGraph, setting);
    return backEnd->SetBlendGraph(record);
}

int UseVertexShader(int shader) { return UseShader(drawState.vertexShader, shader, ShaderKind::Vertex); }
int UsePixelShader(int shader) { return UseShader(drawState.pixelShader, shader, ShaderKind::Pixel); }
int UseGeometryShader(int shader) { return UseShader(drawState.geometryShader, shader, ShaderKind::Geometry); }

int BindShaderTexture(int slot, int graph) {
    if (slot < 0 || slot >= std::ssize(drawState.shaderTextures)) return -1;
    // Only -1 passes without a lookup, and it empties the slot. Any other handle must belong to a
    // graph or a shadow map.
    if (graph != -1 && !LookupGraph(graph) && !LookupShadowMap(graph)) return -1;
    Change(drawState.shaderTextures[slot], graph);
    return 0;
}

}  // namespace qz
