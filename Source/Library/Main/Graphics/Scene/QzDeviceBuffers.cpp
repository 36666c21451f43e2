#include "QzDeviceBuffers.h"

#include <algorithm>

#include "QzGraphicsBackEnd.h"

namespace qz {

namespace {

constexpr int maximumConstantBuffers = 32768, maximumBuffers = 16384, maximumShadowMaps = 8192;

int Upload(int start, const void* data, int count, DeviceBufferRecord* buffer) {
    if (!buffer || start < 0 || count < 0 || count > buffer->elementCount - start) return -1;
    const ptrdiff_t size = buffer->elementSize;
    std::copy_n(static_cast<const uint8_t*>(data), count * size, buffer->elements.begin() + start * size);
    return backEnd->UploadBuffer(*buffer, start, count);
}

}  // namespace

int UploadVertexBufferData(int start, const void* data, int count, int buffer) {
    return Upload(start, data, count, FindLoadedRecord<VertexBufferRecord>(buffer));
}

int UploadIndexBufferData(int start, const void* data, int count, int buffer) {
    return Upload(start, data, count, FindLoadedRecord<IndexBufferRecord>(buffer));
}

void RegisterDeviceBufferTypes() {
    RegisterHandleType<ConstantBufferRecord>(maximumConstantBuffers, u"ShaderConstantBuffer");
    RegisterHandleType<VertexBufferRecord>(maximumBuffers, u"VertexBuffer");
    RegisterHandleType<IndexBufferRecord>(maximumBuffers, u"IndexBuffer");
    RegisterHandleType<ShadowMapRecord>(maximumShadowMaps, u"ShadowMap");
}

void UnregisterDeviceBufferTypes() {
    using enum HandleType;
    for (const HandleType type : {ShadowMap, VertexBuffer, IndexBuffer, ShaderConstantBuffer})
        UnregisterHandleType(type);
}

}  // namespace qz
