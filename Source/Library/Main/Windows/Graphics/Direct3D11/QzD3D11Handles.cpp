/*
 * Keeps the device's side of shader and buffer handles: objects that the front end's records own.
 * An object is built apart and moved into its record only once the device has accepted it, so a
 * failure leaves the record unchanged. Its destructor takes it out of the bound state before the
 * device's object is released. Lookups go from handle to record to object, and give null or -1
 * where a link is missing.
 */
#include "QzD3D11Handles.h"

#include "QzGraphicsState.h"
#include "QzLog.h"

namespace qz {

using namespace win;

namespace {

template <class Shader>
int Create(D3D11Ptr<Shader>& shader, const std::vector<uint8_t>& code, const char16_t* kind) {
    if (shader.Create(code.data(), code.size())) return 0;
    // The logger's result is passed on, and has to differ from 0, which CreateShader takes for
    // success.
    return AddErrorLogFormatUtf16(u"%sシェーダーの作成に失敗しました", kind);
}

}  // namespace

D3D11ShaderObject::~D3D11ShaderObject() {
    const D3D11StateCache::Bindings& bound = d3d11State.bound;
    // Two of the three members are empty, and without the null tests they would match an empty
    // binding.
    if (vertex && bound.vertexShader == vertex) D3D11State_SetVertexShader(nullptr);
    if (pixel && bound.pixelShader == pixel) D3D11State_SetPixelShader(nullptr);
    if (geometry && bound.geometryShader == geometry) D3D11State_ClearGeometryShader();
}

D3D11BufferObject::~D3D11BufferObject() {
    if (!buffer) return;
    // Vertices waiting in the batch are drawn before the bindings change beneath them.
    d3d11BackEnd.FlushDrawBatch();
    if (d3d11State.bound.vertexBuffer == buffer) D3D11State_SetVertexBuffer(nullptr, 0);
    if (d3d11State.bound.indexBuffer == buffer) D3D11State_SetIndexBuffer(nullptr, DXGI_FORMAT_R16_UINT);
}

const D3D11ShaderObject* D3D11_FindShaderObject(int shader) {
    const ShaderRecord* record = LookupShader(shader);
    return record ? static_cast<const D3D11ShaderObject*>(record->object.get()) : nullptr;
}

int D3D11State_SetVertexShaderHandle(int shader) {
    const D3D11ShaderObject* object = D3D11_FindShaderObject(shader);
    // A handle of another kind has an object, but its vertex member is null.
    return object && object->vertex ? D3D11State_SetVertexShader(object->vertex) : -1;
}

int D3D11State_SetPixelShaderHandle(int shader) {
    const D3D11ShaderObject* object = D3D11_FindShaderObject(shader);
    return object && object->pixel ? D3D11State_SetPixelShader(object->pixel) : -1;
}

int D3D11State_SetGeometryShaderHandle(int shader) {
    const D3D11ShaderObject* object = D3D11_FindShaderObject(shader);
    return object && object->geometry ? D3D11State_SetGeometryShader(object->geometry) : -1;
}

int D3D11BackEnd::CreateShader(ShaderRecord& shader) {
    auto object = std::make_unique<D3D11ShaderObject>();
    const int result = shader.kind == ShaderKind::Vertex  ? Create(object->vertex, shader.code, u"頂点")
                       : shader.kind == ShaderKind::Pixel ? Create(object->pixel, shader.code, u"ピクセル")
                                                          : Create(object->geometry, shader.code, u"ジオメトリ");
    if (result == 0) shader.object = std::move(object);
    return result;
}

int D3D11BackEnd::CreateBuffer(DeviceBufferRecord& record) {
    const bool holdsIndices = record.HoldsIndices();
    // The buffer starts without data; its contents come through UploadBuffer, which default usage
    // allows.
    const D3D11_BUFFER_DESC description{static_cast<UINT>(record.elements.size()), D3D11_USAGE_DEFAULT,
                                        holdsIndices ? D3D11_BIND_INDEX_BUFFER : D3D11_BIND_VERTEX_BUFFER};
    auto object = std::make_unique<D3D11BufferObject>();
    if (!object->buffer.Create(&description, nullptr)) {
        const char16_t* kind = holdsIndices ? u"インデックス" : u"頂点";
        return AddErrorLogFormatUtf16(u"%sバッファハンドル用の%sバッファの作成に失敗しました", kind, kind);
    }
    record.object = std::move(object);
    return 0;
}

int D3D11BackEnd::UploadBuffer(DeviceBufferRecord& record, int start, int count) {
    ID3D11Buffer* buffer = D3D11_BufferOf(record);
    if (!buffer) return -1;
    const auto size = static_cast<UINT>(record.elementSize);
    // For a buffer the box counts bytes: with elements of 32 bytes, start 10 and count 5 give 320
    // to 480. The caller keeps the range within the record.
    const D3D11_BOX box{.left = start * size, .right = (start + count) * size};
    // With a count of 0 the start may lie at the very end, where there is no element to point to.
    if (count > 0) d3d11.context->UpdateSubresource(buffer, 0, &box, &record.elements[box.left], 0, 0);
    return 0;
}

}  // namespace qz
