#pragma once

#include "QzD3D11State.h"
#include "QzDeviceBuffers.h"

// What the handles of shaders and buffers have on the device.
namespace qz {

// Only the shader of its record's kind is set.
struct D3D11ShaderObject : DeviceObject {
    ~D3D11ShaderObject() override;

    D3D11Ptr<win::ID3D11VertexShader> vertex;
    D3D11Ptr<win::ID3D11PixelShader> pixel;
    D3D11Ptr<win::ID3D11GeometryShader> geometry;
};
// Waits for the handle's load. Null for a handle that isn't valid, or that has nothing on the device.
const D3D11ShaderObject* D3D11_FindShaderObject(int shader);

// Bind the shader of a handle. -1 also when it is of another kind.
int D3D11State_SetVertexShaderHandle(int shader);
int D3D11State_SetPixelShaderHandle(int shader);
int D3D11State_SetGeometryShaderHandle(int shader);

struct D3D11BufferObject : DeviceObject {
    ~D3D11BufferObject() override;

    D3D11Ptr<win::ID3D11Buffer> buffer;
};
// Null when the record has nothing on the device.
inline win::ID3D11Buffer* D3D11_BufferOf(const DeviceBufferRecord& record) {
    return record.object ? static_cast<const D3D11BufferObject&>(*record.object).buffer.Get() : nullptr;
}

}  // namespace qz
