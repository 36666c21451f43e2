#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "QzGraphicsTypes.h"
#include "QzMath.h"

// The handles of what only devices hold: buffers of vertices, indices and constants, and shadow maps. Their objects on
// the device are released with their records.
namespace qz {

struct DeviceBufferRecord : HandleHeader {
    int elementType = 0;  // vertices: 0 lit ones, 1 those for shaders; indices: 0 of 16 bits, 1 of 32
    int elementSize = 0, elementCount = 0;
    std::vector<uint8_t> elements;  // all of them, for the next device when this one is lost
    std::unique_ptr<DeviceObject> object;

    bool HoldsIndices() const {
        return (handle & handleTypeMask) >> handleTypeShift == static_cast<int>(HandleType::IndexBuffer);
    }
};
struct VertexBufferRecord : DeviceBufferRecord {
    static constexpr HandleType type = HandleType::VertexBuffer;
};
struct IndexBufferRecord : DeviceBufferRecord {
    static constexpr HandleType type = HandleType::IndexBuffer;
};

struct ConstantBufferRecord : HandleHeader {
    static constexpr HandleType type = HandleType::ShaderConstantBuffer;
    std::unique_ptr<DeviceObject> object;
};

// What a light sees of an area of space: the depth of each point, from 0 to 1. See QzShadowMap.h.
struct ShadowMapRecord : HandleHeader {
    static constexpr HandleType type = HandleType::ShadowMap;
    ShadowMapRecord();
    ~ShadowMapRecord();

    int width = -1, height = -1;  // -1 until it has a texture
    bool floatDepths = false;     // in its texture, instead of integers
    int depthBits = 16;           // of its depth buffer
    std::unique_ptr<DeviceObject> object;

    Vector areaMinimum{-1, -1, -1}, areaMaximum{1, 1, 1};
    Vector direction{0, -1, 0};  // of the light
    Matrix view, projection;     // derived from the area and the direction

    float depthAdjustment = 0.002f;   // how far behind the stored depth a shadow begins,
    float fadeWidth = 0.0007f;        // and over what depth it fades in
    int blur = 0;                     // the strength of a Gauss filter after each draw into it
    std::vector<int> excludedLights;  // handles of lights that shine into its shadows
    int* lostFlag = nullptr;          // becomes 1 when it is deleted
};
inline ShadowMapRecord* LookupShadowMap(int shadowMap) { return FindLoadedRecord<ShadowMapRecord>(shadowMap); }

// Replace `count` elements from `start` on. 0, or -1 when they aren't all in the buffer or the device refuses.
int UploadVertexBufferData(int start, const void* data, int count, int buffer);
int UploadIndexBufferData(int start, const void* data, int count, int buffer);

void RegisterDeviceBufferTypes();
void UnregisterDeviceBufferTypes();  // with all their handles

}  // namespace qz
