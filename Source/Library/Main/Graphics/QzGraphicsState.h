#pragma once

#include <cstdint>
#include <span>

#include "QzGraphicsCamera.h"
#include "QzGraphicsTypes.h"

// Draw settings that only the library itself changes. Each function returns 0, or -1 for what it refuses.
namespace qz {

int ResetDrawState();  // when the graphics start

// To draw something else and come back: blend mode, colours, filter, texture addressing, target, area and camera.
struct DrawStateSnapshot {
    DrawState draw;
    CameraState camera;
};
DrawStateSnapshot SaveDrawState();
int RestoreDrawState(const DrawStateSnapshot& snapshot);

int SetAddColor(int red, int green, int blue);  // added to whatever is drawn; devices only
int SetAlphaTestMode(int mode, int reference);
int SetTextureAddressMode(TextureAddress u, TextureAddress v, int stage);  // -1: all stages

// The blend image of the following draws: its pixels above the border show, fading in over the range. Below 1: none.
int SelectBlendGraph(int graph, int borderPosition = 0, int borderRange = 0);

// The slots after the first are for devices that draw on several targets at once. Slot 0 is the draw target.
int SetRenderTargetSlot(int slot, const RenderTarget& target);

// Shaders of the library's own for the following draws; 0 or less clears them. The slots take graphs, or -1.
int CreateShaderFromBytes(ShaderKind kind, std::span<const uint8_t> code);  // a handle; only with a device
int UsePixelShader(int shader);
int UseVertexShader(int shader);
int BindShaderTexture(int slot, int graph);
int RegisterShaderType();
int UnregisterShaderType();

}  // namespace qz
