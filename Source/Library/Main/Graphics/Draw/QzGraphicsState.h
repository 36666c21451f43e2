#pragma once

#include <cstdint>
#include <span>

#include "QzGraphicsCamera.h"
#include "QzGraphicsTypes.h"

// Draw settings that only the library itself changes. Each function returns 0, or -1 for what it refuses.
namespace qz {

int ResetDrawState();   // when the graphics start
void ClearDrawState();  // to the defaults, without a target or an area to draw on

// These only store. The callers check the values and tell the back end.
void StoreDrawArea(const RECT& area);  // for the software renderer too
void StoreRequestedArea(const RECT& area);
void StoreRenderTarget(int slot, const RenderTarget& target);
void StoreTargetSize(SIZE size);
void StoreDepthGraph(int graph);
void StoreShadowMapSlot(int slot, int shadowMap);
void MarkDrawStateChanged();  // for settings that are kept elsewhere
void MarkDrawStateApplied();  // by the back end

int FlushDrawBatchNow();                   // sends all that waits to the device
int ReapplyDrawAreaAndCamera();            // as after a change of the draw target
int RestoreDrawTargetDepthBuffer();        // binds the depth buffer that belongs to the draw target
int SelectShadowMapTarget(int shadowMap);  // a step of BeginShadowMapDraw

// Saves and restores, around an unrelated draw: blend mode, colours, filter, texture addressing, culling, target, area
// and camera.
struct DrawStateSnapshot {
    DrawState draw;
    CameraState camera;
};
DrawStateSnapshot SaveDrawState();
int RestoreDrawState(const DrawStateSnapshot& snapshot);

int SetAddColor(int red, int green, int blue);  // added to whatever is drawn; devices only
int GetAddColor(int* red, int* green, int* blue);
void SetBackgroundColor(const ColorRGBA& color);  // of ClearDrawTarget
void SetDrawingText(bool drawing);
int SetAlphaTestMode(int mode, int reference);
int SetTextureAddressMode(TextureAddress u, TextureAddress v, int stage);  // -1: all stages

int SetMaxAnisotropy(int anisotropy);

int SetGraphFilterSwitch(bool on);  // only stores it; nothing depends on it

// These count for 3D draws.
int SetCullMode(CullMode mode);
int EnableZBuffer3D(bool enable);
int EnableFog(bool enable);
int SetFog(const Fog& fog);
int FlushFogEnable();  // sends the fog's switch, for a draw that sets the device itself

// The blend image of the following draws: its pixels above the border show, fading in over the range. A `graph` below 1
// selects none.
int SelectBlendGraph(int graph, int borderPosition = 0, int borderRange = 0);
int SetBlendGraphState(BlendGraphSetting setting);  // of either kind

// The slots after the first are for devices that draw on several targets at once. Slot 0 is the draw target.
int SetRenderTargetSlot(int slot, const RenderTarget& target);

// Makes a shader and gives its handle; fails without a device. The code is not needed afterwards. With `asynchronous` a
// load job makes it.
int CreateShaderFromBytes(ShaderKind kind, std::span<const uint8_t> code, bool asynchronous = false);
// The same for a pixel shader, asynchronously while GetUseAsyncLoadFlag says so.
int CreatePixelShaderFromBytes(std::span<const uint8_t> code);
inline ShaderRecord* LookupShader(int shader) { return FindLoadedRecord<ShaderRecord>(shader); }

// Shaders for the following draws; 0 or less clears them. The slots take graphs, shadow maps, or -1.
int UsePixelShader(int shader);
int UseVertexShader(int shader);
int UseGeometryShader(int shader);
int BindShaderTexture(int slot, int graph);
int RegisterShaderType();
int UnregisterShaderType();

}  // namespace qz
