/*
 * Manages the constant buffers of the shaders, each a buffer on the device paired with a copy in
 * memory. Writers change the copy and set `dirty`, and a flush uploads it whole. Releasing drops
 * the device's buffer but keeps the copy, so that creating it again on a new device brings the old
 * values back.
 */
#include "QzD3D11Constants.h"

#include <algorithm>

#include "QzD3D11State.h"
#include "QzLog.h"

namespace qz {

using namespace win;

// The sizes have to match the rows that the shaders declare. Here six lights of 7 rows and 6 rows
// after them make 48 rows of 16 bytes, which is 768.
static_assert(sizeof(D3D11CommonConstants) == 768);
static_assert(sizeof(D3D11VertexBaseConstants) == 256);
static_assert(sizeof(D3D11VertexShadowConstants) == 288);
static_assert(sizeof(D3D11LocalMatrixConstants) == 2592);
static_assert(sizeof(D3D11PixelBaseConstants) == 80);
static_assert(sizeof(D3D11PixelShadowConstants) == 96);
static_assert(sizeof(D3D11FilterConstants) == 1280);

D3D11ShaderConstants d3d11Constants;

namespace {

template <class Layout>
bool Create(D3D11Constants<Layout>& constants) {
    return D3D11_CreateConstantBuffer(constants, sizeof(Layout)) == 0;
}

}  // namespace

D3D11ConstantBuffer::~D3D11ConstantBuffer() { D3D11_ReleaseConstantBuffer(*this); }

int D3D11_CreateConstantBuffer(D3D11ConstantBuffer& constants, size_t size) {
    if (size % sizeof(ConstantRow) != 0) {
        return AddErrorLogTextUtf16(u"定数バッファのサイズは１６の倍数である必要があります\n");
    }
    // An existing copy is kept with its values, and `dirty` below makes the next flush send them
    // to the new buffer.
    if (!constants.data) constants.data = AllocLibBufferZeroed<uint8_t>(size);
    if (!constants.data) return AddErrorLogTextUtf16(u"定数バッファ情報を格納するメモリ領域の確保に失敗しました\n");
    const D3D11_BUFFER_DESC description{static_cast<UINT>(size), D3D11_USAGE_DEFAULT, D3D11_BIND_CONSTANT_BUFFER};
    if (!constants.buffer.Create(&description, nullptr)) {
        return AddErrorLogTextUtf16(u"定数バッファ用の ID3D11Buffer の作成に失敗しました\n");
    }
    constants.dirty = true;
    return 0;
}

int D3D11_ReleaseConstantBuffer(D3D11ConstantBuffer& constants) {
    // The cache must not keep the address of a buffer that is gone. For a buffer that was never
    // made this replaces null with null, so releasing twice does no harm.
    std::ranges::replace(d3d11State.bound.vertexConstants, constants.buffer.Get(), nullptr);
    std::ranges::replace(d3d11State.bound.pixelConstants, constants.buffer.Get(), nullptr);
    constants.buffer = {};
    return 0;
}

int D3D11_FlushConstantBuffer(D3D11ConstantBuffer& constants) {
    if (std::exchange(constants.dirty, false)) {
        d3d11.context->UpdateSubresource(constants.buffer, 0, nullptr, constants.data.get(), 0, 0);
    }
    return 0;
}

int D3D11_CreateShaderConstantBuffers() {
    AddLogTextUtf16(u"各種シェーダー用定数バッファの作成.... ");
    D3D11ShaderConstants& all = d3d11Constants;
    // The chain stops at the first failure, and the release below then drops the buffers made
    // before it.
    if (D3D11_LogOutcome(Create(all.common) && Create(all.vertexBase) && Create(all.vertexShadow) &&
                         Create(all.localMatrices) && Create(all.pixelBase) && Create(all.pixelShadow) &&
                         Create(all.filter))) {
        return 0;
    }
    D3D11_ReleaseShaderConstantBuffers();
    return -1;
}

int D3D11_ReleaseShaderConstantBuffers() {
    for (D3D11ConstantBuffer* constants : d3d11Constants.All()) D3D11_ReleaseConstantBuffer(*constants);
    return 0;
}

void D3D11_FreeShaderConstants() {
    // Values() and Write() go through this memory, so neither may be called again until the
    // buffers are created anew.
    for (D3D11ConstantBuffer* constants : d3d11Constants.All()) constants->data.reset();
}

}  // namespace qz
