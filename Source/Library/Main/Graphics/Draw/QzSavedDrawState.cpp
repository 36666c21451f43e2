/*
 * Copies the draw settings and the camera as plain values, but puts them back through the setters,
 * so that the back end and the software renderer follow. RestoreDrawState covers only part of the
 * copy: it makes no call for the blend graph, fog or shaders.
 */
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsLight.h"
#include "QzGraphicsState.h"

// All draw settings at once: their defaults, and a copy to come back to.
namespace qz {

DrawStateSnapshot SaveDrawState() { return {drawState, GetCameraState()}; }

int RestoreDrawState(const DrawStateSnapshot& snapshot) {
    const DrawState& saved = snapshot.draw;
    SetBackgroundColor(saved.background);
    ChangeDrawBlendMode(saved.blendMode, saved.blendParameter);
    SetBrightColor(saved.brightColor >> 16, saved.brightColor >> 8 & 0xFF, saved.brightColor & 0xFF);
    SetAddColor(saved.addColor[0], saved.addColor[1], saved.addColor[2]);
    SetSamplingFilter(saved.filter);
    for (size_t i = 0; i < saved.textureAddress.size(); ++i) {
        SetTextureAddressMode(saved.textureAddress[i].u, saved.textureAddress[i].v, static_cast<int>(i));
    }
    SetCullMode(saved.cull);
    SetMaxAnisotropy(saved.maximumAnisotropy);

    // The target goes before the area and camera, which depend on it and would otherwise be set
    // for the previous one.
    const int result = SetRenderTargetSlot(0, saved.targets[0]);
    SetDrawClipRect(saved.area.left, saved.area.top, saved.area.right, saved.area.bottom);
    SetCameraState(snapshot.camera);
    return result;
}

int ResetDrawState() {
    ClearDrawState();
    // ClearDrawState fills in the record, so the defaults still have to be sent on from here.
    MemImgSetBlendMode(drawState.blendMode, drawState.blendParameter);
    backEnd->SetBlendMode();
    backEnd->SetAddColor();
    backEnd->SetFog();
    SetTextureTransform({});
    SelectDrawTarget(frontScreen);
    return StartLights();
}

}  // namespace qz
