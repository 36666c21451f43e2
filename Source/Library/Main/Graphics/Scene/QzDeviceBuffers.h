#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "QzGraphicsTypes.h"

// The handles of what only devices hold: buffers of vertices, indices and constants, and shadow maps. Their objects on
// the device go with their records.
namespace qz {

struct DeviceBufferRecord : HandleHeader {
    int elementSize = 0, elementCount = 0;
    std::vector<uint8_t> elements;  // all of them, for the next device when this one is lost
    std::unique_ptr<DeviceObject> object;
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

struct ShadowMapRecord : HandleHeader {
    static constexpr HandleType type = HandleType::ShadowMap;
    int width = -1, height = -1;  // -1 until it has a texture
    std::unique_ptr<DeviceObject> object;
};
inline ShadowMapRecord* LookupShadowMap(int shadowMap) { return FindLoadedRecord<ShadowMapRecord>(shadowMap); }

// Replace `count` elements from `start` on. 0, or -1 when they aren't all in the buffer or the device refuses.
int UploadVertexBufferData(int start, const void* data, int count, int buffer);
int UploadIndexBufferData(int start, const void* data, int count, int buffer);

void RegisterDeviceBufferTypes();
void UnregisterDeviceBufferTypes();  // with all their handles

}  // namespace qz
