#pragma once

#include "QzComPtr.h"
#include "QzDeviceBuffers.h"
#include "d3d9.h"

// The buffers of vertices and indices on a Direct3D 9 device. Each function that returns an int returns 0, or -1 with
// the reason in the log.
namespace qz {

struct D3D9BufferObject : DeviceObject {
    ~D3D9BufferObject() override;

    // One of the two.
    ComPtr<win::IDirect3DVertexBuffer9> vertices;
    ComPtr<win::IDirect3DIndexBuffer9> indices;
};

bool D3D9_UsesVertexBuffers();  // only a device with vertex shaders does

// Without contents. A device that uses none gets no object, which is no failure.
int D3D9_CreateBufferObject(DeviceBufferRecord& buffer);
int D3D9_SetBufferData(const DeviceBufferRecord& buffer, int start, int count);  // from its elements

}  // namespace qz
