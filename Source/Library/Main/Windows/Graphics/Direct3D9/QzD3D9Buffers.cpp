/*
 * Makes and fills the vertex and index buffers of a Direct3D 9 device. D3D9_CreateBufferObject
 * hangs a D3D9BufferObject on the record, and D3D9_SetBufferData copies a range of the record's
 * elements into it. On a device that uses no buffers the record stays without an object, and both
 * functions succeed without doing anything.
 */
#include "QzD3D9Buffers.h"

#include <cstring>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Declarations.h"
#include "QzLog.h"

namespace qz {

using namespace win;

namespace {

int LogFailure(const DeviceBufferRecord& buffer, const char16_t* step) {
    return AddErrorLogFormatUtf16(u"%sバッファの%sに失敗しました", buffer.HoldsIndices() ? u"インデックス" : u"頂点",
                                  step);
}

}  // namespace

// The members are released only after this body, so the pointers can still be compared here. A
// buffer that is still bound is unbound first; otherwise d3d9State would go on naming one that is
// gone.
D3D9BufferObject::~D3D9BufferObject() {
    if (vertices && d3d9State.vertexBuffer == vertices) D3D9State_SetVertexBuffer(nullptr, 0);
    if (indices && d3d9State.indexBuffer == indices) D3D9State_SetIndexBuffer(nullptr);
}

// The low 16 bits hold the shader version as major and minor bytes, so 0x200 is version 2.0.
bool D3D9_UsesVertexBuffers() { return d3d9.hardwareVertices || (d3d9.caps.VertexShaderVersion & 0xFFFF) >= 0x200; }

int D3D9_CreateBufferObject(DeviceBufferRecord& buffer) {
    if (!D3D9_UsesVertexBuffers()) return 0;
    const UINT bytes = static_cast<UINT>(buffer.elementSize) * buffer.elementCount;
    auto object = std::make_unique<D3D9BufferObject>();
    HRESULT result;
    if (buffer.HoldsIndices()) {
        const D3DFORMAT format = buffer.elementType == 1 ? D3DFMT_INDEX32 : D3DFMT_INDEX16;
        result = d3d9.device->CreateIndexBuffer(bytes, D3DUSAGE_WRITEONLY, format, D3DPOOL_DEFAULT,
                                                object->indices.Receive(), nullptr);
    } else {
        // Only element type 0 gets a fixed vertex format; 0 makes a buffer that isn't tied to one.
        const DWORD format = buffer.elementType == 0 ? D3D9_GetVertexFormat(D3D9VertexCode::SpaceLit) : 0;
        result = d3d9.device->CreateVertexBuffer(bytes, D3DUSAGE_WRITEONLY, format, D3DPOOL_DEFAULT,
                                                 object->vertices.Receive(), nullptr);
    }
    if (FAILED(result)) return LogFailure(buffer, u"作成");
    // The record takes the object only once the buffer exists, so after a failure it keeps what it
    // had.
    buffer.object = std::move(object);
    return 0;
}

int D3D9_SetBufferData(const DeviceBufferRecord& buffer, int start, int count) {
    const auto* object = static_cast<const D3D9BufferObject*>(buffer.object.get());
    // A count of 0 must not get to Lock, where an offset and a size of 0 mean the whole buffer.
    if (!object || count == 0) return 0;
    IDirect3DBuffer9& target = object->indices ? static_cast<IDirect3DBuffer9&>(*object->indices) : *object->vertices;
    // Start and count are in elements, Lock and the copy work in bytes: with elements of 2 bytes,
    // start 10 and count 4 give offset 20 and 8 bytes.
    const UINT size = buffer.elementSize, offset = start * size, bytes = count * size;
    void* locked = nullptr;
    if (FAILED(target.Lock(offset, bytes, &locked, 0))) return LogFailure(buffer, u"ロック");
    std::memcpy(locked, &buffer.elements[offset], bytes);
    return D3D9_ResultOf(target.Unlock());
}

}  // namespace qz
