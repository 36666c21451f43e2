/*
 * Starts and ends Live2D support around one global state. Starting registers the handle type, sets
 * up the JSON statics and the id table, then loads the core and unpacks the shaders for the API in
 * use. A failure in those last two steps runs the full teardown, so that has to cope with a
 * half-started state.
 */
#include "QzLive2DCubism4.h"

#include "QzCubismCore.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsTypes.h"

namespace qz {

Live2DSystem live2DSystem;

namespace {

constexpr int mostLive2DModels = 32768;

int SetupCubismShaderPack(std::string_view pack) {
    live2DSystem.shaders = ShaderArchive::Unpack(pack);
    return live2DSystem.shaders ? 0 : -1;
}

int InitializeCubismPlatform() {
    // A core that lacks an entry point fails here too, but stays loaded until TerminateLive2D
    // unloads it.
    if (LoadCubismCoreLibrary() < 0) return -1;
    if (graphicsSystem.api == GraphicsApi::Direct3D9) return SetupCubismShaderPack(shaderPack::d3d9Cubism);
    if (graphicsSystem.api == GraphicsApi::Direct3D11) return SetupCubismShaderPack(shaderPack::d3d11Cubism);
    return -1;
}

void EndCubismRenderer() {
    live2DSystem.savedDeviceStates.reset();
    live2DSystem.sharedByRenderers.reset();
}

}  // namespace

int InitializeLive2D() {
    if (live2DSystem.started) return 0;
    RegisterHandleType<Live2DModel>(mostLive2DModels, u"Live2DModel");
    StartCubismFramework();
    live2DSystem.ids = std::make_unique<CubismIdTable>();
    live2DSystem.started = InitializeCubismPlatform() == 0;
    if (live2DSystem.started) return 0;
    TerminateLive2D();
    return -1;
}

int TerminateLive2D() {
    // Goes before the core is unloaded, because models own objects that the core has made.
    UnregisterHandleType(HandleType::Live2DModel);
    UnloadCubismCoreLibrary();
    ReleaseJsonStatics();
    EndCubismRenderer();
    live2DSystem = {};
    return 0;
}

int DeleteAllLive2DModels() { return ReleaseHandlesOfType(HandleType::Live2DModel); }

}  // namespace qz
