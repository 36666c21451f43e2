#pragma once

#include <memory>
#include <optional>

#include "QzHandle.h"
#include "QzShaderPacks.h"
#include "QzUseCLibLive2DCubism4.h"

// The start and the end of the support for Live2D models, whose core is a library of other makers. Main thread only.
namespace qz {

// What the core or its renderer has made, and the library only keeps and deletes.
struct CubismObject {
    virtual ~CubismObject() = default;
};

struct Live2DModel : HandleHeader {
    static constexpr HandleType type = HandleType::Live2DModel;
    float x = 0, y = 0;
    float scaleX = 1, scaleY = 1;
    float angle = 0;
    int motion = -1;
    std::unique_ptr<CubismObject> model;
};

struct Live2DSystem {
    bool started = false;
    std::unique_ptr<CubismIdTable> ids;
    std::optional<ShaderArchive> shaders;  // of the renderer, for the API in use
    std::unique_ptr<CubismObject> savedDeviceStates, sharedByRenderers;
};
extern Live2DSystem live2DSystem;

// 0, also when it is started already. -1, with all undone, without the core or without a graphics device.
int InitializeLive2D();
int TerminateLive2D();  // 0, in any state

}  // namespace qz
