/*
 * Takes vertices and indices from memory to the device through three dynamic buffers: the batch,
 * which is written in place, and two general ones that receive copies of the caller's data. A user
 * draw copies its data first, then BeginDraw binds everything through the state cache, and the
 * draw call comes last. OpenBatch leaves the batch buffer mapped until DrawBatch unmaps it, so the
 * vertices have to be written between the two.
 */
#include "QzD3D11Draw.h"

#include <cstring>

#include "QzD3D11Layouts.h"
#include "QzD3D11Lit.h"
#include "QzLog.h"

namespace qz {

using namespace win;

namespace {

constexpr size_t batchBytes = 65536;
constexpr size_t spareBytes = 16384;  // that a general buffer gets beyond what is asked for

// A buffer whose contents are written anew for each draw.
struct DynamicBuffer {
    D3D11Ptr<ID3D11Buffer> buffer;
    size_t size = 0;
    uint8_t* mapped = nullptr;

    // Release resets the whole struct first, so after a failure the size is 0 and the buffer null.
    // The limit is tested before the device sees the description, whose size field has just 32
    // bits.
    bool Create(size_t bytes, UINT use) {
        Release();
        const D3D11_BUFFER_DESC description{static_cast<UINT>(bytes), D3D11_USAGE_DYNAMIC, use, D3D11_CPU_ACCESS_WRITE};
        if (bytes <= INT32_MAX && buffer.Create(&description, nullptr)) size = bytes;
        return size > 0;
    }

    void Release() {
        if (!buffer) return;
        Unmap();
        // A buffer that is still bound is unbound here, or the state cache would go on naming one
        // that is gone.
        if (d3d11State.bound.vertexBuffer == buffer) D3D11State_SetVertexBuffer(nullptr, 0);
        if (d3d11State.bound.indexBuffer == buffer) D3D11State_SetIndexBuffer(nullptr, DXGI_FORMAT_R16_UINT);
        *this = {};
    }

    // Null on failure.
    uint8_t* Map() {
        D3D11_MAPPED_SUBRESOURCE memory;
        // Discarding hands out fresh memory while the device may still read the contents of
        // earlier draws, so nothing written before can be relied on. A buffer that is already
        // mapped gives its pointer again.
        if (buffer && !mapped && !FAILED(d3d11.context->Map(buffer, 0, D3D11_MAP_WRITE_DISCARD, 0, &memory))) {
            mapped = static_cast<uint8_t*>(memory.pData);
        }
        return mapped;
    }

    void Unmap() {
        // Clearing the pointer first makes a second call do nothing.
        if (std::exchange(mapped, nullptr)) d3d11.context->Unmap(buffer, 0);
    }
};
DynamicBuffer batch, generalVertices, generalIndices;

ID3D11Buffer* Fill(DynamicBuffer& general, UINT use, const void* data, size_t size) {
    // Rounds up to a multiple of 16 after adding the spare: 100 bytes become 16484, then 16496.
    // Later requests up to that size reuse the buffer.
    const size_t grown = (size + spareBytes + 15) / 16 * 16;
    // There is no return after the log, because a failed Create leaves no buffer and Map below
    // then gives null.
    if (general.size < size && !general.Create(grown, use)) {
        AddErrorLogFormatUtf16(u"汎用描画用の%sバッファの作成に失敗しました( サイズ %d byte )",
                               use == D3D11_BIND_INDEX_BUFFER ? u"インデックス" : u"頂点", static_cast<int>(grown));
    }
    if (!general.Map()) return nullptr;
    std::memcpy(general.mapped, data, size);
    general.Unmap();
    return general.buffer;
}

// Sends all that a draw of these vertices needs, and counts it. False when it can't be done.
bool BeginDraw(VertexType type, PrimitiveType primitive, ID3D11Buffer* vertices, bool setsShaders) {
    // Null stands for a fill that failed, so callers can pass its result straight in. Direct3D 11
    // has no topology for triangle fans.
    if (!vertices || primitive == PrimitiveType::TriangleFan) return false;
    const D3D11VertexForm& form = D3D11_GetVertexForm(type);
    // The cast needs PrimitiveType to have the same numbers as the device's topologies.
    D3D11State_SetTopology(static_cast<D3D11_PRIMITIVE_TOPOLOGY>(primitive));
    D3D11State_SetInputLayout(form.layout);
    // Vertices with normals get their shaders by lights, fog and shadow maps; the other types have
    // one fixed vertex shader each.
    if (setsShaders && type == VertexType::Lit3D) {
        if (!D3D11_SelectLit3DShaders()) return false;
    } else if (setsShaders) {
        D3D11State_SetVertexShader(form.shader, true);
        D3D11State_ClearGeometryShader();
    }
    D3D11State_SetVertexBuffer(vertices, form.stride);
    D3D11State_ApplyPending();
    ++presentState.drawCalls;
    return true;
}

ID3D11Buffer* FillVertices(VertexType type, const void* vertices, int count) {
    // Widened before the multiplication, so that a large count doesn't overflow an int.
    return D3D11_FillGeneralVertexBuffer(vertices, static_cast<size_t>(count) * StrideOf(type));
}

}  // namespace

int D3D11_CreateCommonVertexBuffer() {
    AddLogTextUtf16(u"標準描画用の頂点バッファの作成.... ");
    return D3D11_LogOutcome(batch.Create(batchBytes, D3D11_BIND_VERTEX_BUFFER)) ? 0 : -1;
}

void D3D11_ReleaseDrawBuffers() {
    for (DynamicBuffer* buffer : {&generalVertices, &generalIndices, &batch}) buffer->Release();
}

ID3D11Buffer* D3D11_FillGeneralVertexBuffer(const void* vertices, size_t size) {
    return Fill(generalVertices, D3D11_BIND_VERTEX_BUFFER, vertices, size);
}

int D3D11_DrawUserPrimitive(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                            bool setsShaders) {
    if (count < 1) return 0;
    if (!BeginDraw(type, primitive, FillVertices(type, vertices, count), setsShaders)) return -1;
    d3d11.context->Draw(count, 0);
    return 0;
}

int D3D11_DrawIndexedUserPrimitive(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                                   const void* indices, int indexCount, DXGI_FORMAT indexFormat, bool setsShaders) {
    if (count < 1 || indexCount < 1) return 0;
    // Every format but R32_UINT is taken as 16 bits.
    const size_t indexSize = indexFormat == DXGI_FORMAT_R32_UINT ? 4 : 2;
    // Indices and vertices go to separate buffers, so the second fill leaves the first intact. If
    // this one fails, the vertices aren't copied at all.
    ID3D11Buffer* indexBuffer = Fill(generalIndices, D3D11_BIND_INDEX_BUFFER, indices, indexCount * indexSize);
    if (!indexBuffer || !BeginDraw(type, primitive, FillVertices(type, vertices, count), setsShaders)) return -1;
    D3D11State_SetIndexBuffer(indexBuffer, indexFormat);
    d3d11.context->DrawIndexed(indexCount, 0, 0);
    return 0;
}

std::span<uint8_t> D3D11BackEnd::OpenBatch(VertexType) {
    // The span covers the whole buffer whatever the type, and is empty when mapping fails.
    return batch.Map() ? std::span(batch.mapped, batch.size) : std::span<uint8_t>();
}

int D3D11BackEnd::DrawBatch(VertexType type, PrimitiveType primitive, int count) {
    // The device can't draw from a mapped buffer. This comes before anything that can fail, so the
    // next OpenBatch maps anew even after a failed draw.
    batch.Unmap();
    if (!BeginDraw(type, primitive, batch.buffer, true)) return -1;
    d3d11.context->Draw(count, 0);
    return 0;
}

int D3D11BackEnd::DrawVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count) {
    return D3D11_DrawUserPrimitive(type, primitive, vertices, count);
}

int D3D11BackEnd::DrawIndexedVertices(VertexType type, PrimitiveType primitive, const void* vertices, int count,
                                      std::span<const uint16_t> indices) {
    return D3D11_DrawIndexedUserPrimitive(type, primitive, vertices, count, indices.data(),
                                          static_cast<int>(indices.size()), DXGI_FORMAT_R16_UINT);
}

}  // namespace qz
