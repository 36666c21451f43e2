/*
 * Creates shaders from compiled bytes as handles, and takes them out of use when their records
 * end. The record gets its own copy of the code before loading starts, and the back end's part
 * runs on the main thread.
 */
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsState.h"
#include "QzHandleLoad.h"
#include "QzSystem.h"

// The handles of shaders.
namespace qz {

namespace {
constexpr int maximumShaders = 4096;
}

// Unselects the shader wherever it is in use before releasing it, so the draw state never names a
// released one.
ShaderRecord::~ShaderRecord() {
    if (drawState.vertexShader == handle) UseVertexShader(0);
    if (drawState.pixelShader == handle) UsePixelShader(0);
    if (drawState.geometryShader == handle) UseGeometryShader(0);
    backEnd->ReleaseShader(*this);
}

int CreateShaderFromBytes(ShaderKind kind, std::span<const uint8_t> code, bool asynchronous) {
    if (!graphicsSystem.running || !graphicsSystem.device.shaders || !backEnd->IsDeviceCreated()) return -1;
    ShaderRecord* shader = LookupShader(NewHandle(HandleType::Shader));
    if (!shader) return -1;
    shader->kind = kind;
    // Copied because an asynchronous load may run after the caller's bytes are gone.
    shader->code.assign(code.begin(), code.end());
    return LoadNewHandle(shader->handle, asynchronous,
                         [shader] { return RunOnMainThread([shader] { return backEnd->CreateShader(*shader); }); });
}

int CreatePixelShaderFromBytes(std::span<const uint8_t> code) {
    return CreateShaderFromBytes(ShaderKind::Pixel, code, GetUseAsyncLoadFlag());
}

int RegisterShaderType() { return RegisterHandleType<ShaderRecord>(maximumShaders, u"Shader"); }
int UnregisterShaderType() { return UnregisterHandleType(HandleType::Shader); }

}  // namespace qz
