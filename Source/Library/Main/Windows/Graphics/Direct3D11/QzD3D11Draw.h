#pragma once

#include <span>

#include "QzD3D11State.h"

// Vertices on their way to the device. Each function that returns an int returns 0, or -1 on failure.
namespace qz {

int D3D11_CreateCommonVertexBuffer();  // that of the batch
void D3D11_ReleaseDrawBuffers();       // that one, and those for the caller's vertices and indices

// Puts vertices into a buffer that grows as needed and holds them until the next call. Null on failure.
win::ID3D11Buffer* D3D11_FillGeneralVertexBuffer(const void* vertices, size_t size);

// These draw at once, with the state as it is; the batch must be empty. Without `setsShaders` the caller has bound a
// vertex shader.
int D3D11_DrawUserPrimitive(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                            bool setsShaders = true);
int D3D11_DrawIndexedUserPrimitive(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                                   const void* indices, int indexCount, win::DXGI_FORMAT indexFormat,
                                   bool setsShaders = true);

}  // namespace qz
