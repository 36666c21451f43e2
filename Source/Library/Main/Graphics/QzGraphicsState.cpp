/*
 * Keeps the settings of following draws in drawState and passes changes on to the back end. A
 * setter compares the new value with the stored one, returns early when they are equal, and
 * otherwise stores it before calling the back end, which takes no value in most of these calls and
 * so relies on that order. The transparent colour and colour key go into newGraphSettings instead,
 * and concern graphs made later.
 */
#include "QzGraphicsState.h"

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzPixelMath.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// Stores a setting for the following draws; false when it stays as it was.
template <class Setting>
bool Change(Setting& setting, const Setting& value) {
    // Equal values leave `changed` alone, so repeating a setting costs the back end nothing.
    if (setting == value) return false;
    setting = value;
    drawState.changed = true;
    return true;
}

}  // namespace

int ChangeDrawBlendMode(BlendMode mode, int parameter) {
    parameter = ClampByte(parameter);
    // Compared after clamping, and before the wait, so a repeated call returns at once.
    if (mode == drawState.blendMode && parameter == drawState.blendParameter) return 0;
    WaitWhileInactive();
    Change(drawState.blendMode, mode);
    drawState.blendParameter = parameter;
    // The software image routines hold a blend mode of their own, which has to follow this one.
    MemImgSetBlendMode(mode, parameter);
    return backEnd->SetBlendMode();
}

int GetBlendModeState(BlendMode* mode, int* parameter) {
    if (mode) *mode = drawState.blendMode;
    if (parameter) *parameter = drawState.blendParameter;
    return 0;
}

int SetBrightColor(int red, int green, int blue) {
    // Packed as 0xRRGGBB: 255, 128, 0 becomes 0xFF8000.
    const uint32_t color = ClampByte(red) << 16 | ClampByte(green) << 8 | ClampByte(blue);
    if (Change(drawState.brightColor, color)) backEnd->SetBlendMode();
    return 0;
}

int GetBrightColor(int* red, int* green, int* blue) {
    *red = drawState.brightColor >> 16;
    *green = drawState.brightColor >> 8 & 0xFF;
    *blue = drawState.brightColor & 0xFF;
    return 0;
}

int SetAddColor(int red, int green, int blue) {
    // Stored unclamped, so values below 0 or above 255 reach the back end as given.
    if (Change(drawState.addColor, {red, green, blue})) backEnd->SetAddColor();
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

int SetTextureAddressMode(TextureAddress u, TextureAddress v, int stage) {
    // `w` takes its default, Clamp, so a stage with another `w` counts as different and loses it.
    const TextureAddressUV address{u, v};
    for (int i = 0; i < static_cast<int>(drawState.textureAddress.size()); ++i) {
        // A negative stage means all of them; one past the last matches none and still gives 0.
        if ((stage >= 0 && stage != i) || address == drawState.textureAddress[i]) continue;
        // Draws still waiting in the batch were made under the old addressing and must go out
        // before it changes.
        backEnd->FlushDrawBatch();
        Change(drawState.textureAddress[i], address);
        backEnd->SetTextureAddressMode(i);
    }
    return 0;
}

int SelectBlendGraph(int graph, int borderPosition, int borderRange) {
    const GraphRecord* record = graph > 0 ? LookupGraph(graph) : nullptr;
    if (graph > 0 && !record) return -1;
    // The fields not named here return to their defaults, so a graph selected with another kind or
    // ratio goes back to Border and 0.
    const BlendGraphSetting setting{record ? graph : -1, ClampByte(borderPosition), ClampByte(borderRange)};
    if (setting == drawState.blendGraph) return 0;
    WaitWhileInactive();
    Change(drawState.blendGraph, setting);
    return backEnd->SetBlendGraph(record);
}

int SetTransparentColor(int red, int green, int blue) {
    if (GetScreenColorBits() == 8) return 0;
    // Masked, not clamped: 300 becomes 44.
    newGraphSettings.transparentColor = (red & 0xFF) << 16 | (green & 0xFF) << 8 | (blue & 0xFF);
    return 0;
}

int QueryTransparentColor(int* red, int* green, int* blue) {
    // With 8-bit colour the outputs stay untouched; otherwise each pointer may be null.
    if (GetScreenColorBits() == 8) return -1;
    const uint32_t color = newGraphSettings.transparentColor;
    if (red) *red = color >> 16;
    if (green) *green = color >> 8 & 0xFF;
    if (blue) *blue = color & 0xFF;
    return 0;
}

int EnableColorKeyTransparency(bool enable) {
    newGraphSettings.colorKeyTransparency = enable;
    return 0;
}

}  // namespace qz
