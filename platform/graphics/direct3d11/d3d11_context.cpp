/*
 * Keeps the bindings of a Direct3D 11 device context as plain gpu values and hands them over when
 * something is drawn. The setters unwrap the COM objects that they get into `state_`, `vertices_`,
 * `indices_` and `topology_`, with an empty value or that of Unbound() in the place of null, and
 * Draw and DrawIndexed pass on what stands there at that moment. Clears, copies, updates and maps
 * don't look at the bindings: they work on the view or resource in their arguments. Resources are
 * told apart with dynamic_cast, and one of the wrong kind ends in gpu::ReportError or, for Map, in
 * a failed HRESULT.
 */
#include "d3d11_context.h"

#include <cmath>

#include "d3d11_resources.h"
#include "d3d11_states.h"
#include "gpu_draw.h"

namespace win::d3d11 {

namespace {

// The state that holds while no object is bound.
const gpu::State& Unbound() {
    static const gpu::State state = [] {
        // Translate gives an optional that is read here without a check, so the default
        // descriptions must stay translatable. The blend state isn't set and keeps the default of
        // gpu::State.
        gpu::State made = {.depthTest = *Translate(D3D11_DEPTH_STENCIL_DESC{}),
                           .raster = *Translate(D3D11_RASTERIZER_DESC{})};
        made.samplers.fill(*Translate(D3D11_SAMPLER_DESC{}));
        return made;
    }();
    return state;
}

// A bound buffer of vertices or indices.
struct Source {
    Source() = default;
    // Without an object `buffer` stays empty and Elements() gives an empty value, whatever the
    // offset and stride. The shared pointer keeps the memory alive after the caller releases the
    // COM object.
    Source(ID3D11Buffer* object, UINT offset, UINT stride) : offset(offset), stride(stride) {
        if (!object) return;
        buffer = static_cast<Buffer*>(object)->buffer;
        isDynamic = static_cast<Buffer*>(object)->isDynamic;
    }

    // The card keeps no copy of a dynamic buffer: each draw sends the range that it reads.
    gpu::Elements Elements() const {
        if (!buffer) return {};
        gpu::Elements elements = gpu::Elements::Of(*buffer, offset, stride);
        if (isDynamic) elements.buffer = nullptr;
        return elements;
    }

    std::shared_ptr<gpu::Buffer> buffer;
    bool isDynamic = false;
    UINT offset = 0, stride = 0;
};

// Stores the value of each object into its slot. What lies behind the slots that shaders can read is left out.
template <class Slots, class Interface, class Look>
void Bind(Slots& slots, UINT first, UINT count, Interface* const* objects, Look valueOf) {
    // Null `objects` empties the named slots. With 8 slots, `first` 6 and `count` 4, two values
    // are stored and the loop stops.
    for (size_t i = 0; i < count && first + i < slots.size(); ++i)
        slots[first + i] = valueOf(objects ? objects[i] : nullptr);
}

std::shared_ptr<gpu::Buffer> ConstantsOf(ID3D11Buffer* object) {
    return object ? static_cast<Buffer*>(object)->buffer : nullptr;
}

LONG ToPixel(float position) {
    constexpr float farthest = 32768;
    // NaN passes through clamp unchanged, so it is caught first. The clamp comes before the
    // rounding so that the result fits a LONG: 1e9 becomes 32768.
    return std::isnan(position) ? 0 : static_cast<LONG>(std::lround(std::clamp(position, -farthest, farthest)));
}

gpu::Color ColorOf(const float color[4]) { return {color[0], color[1], color[2], color[3]}; }

class Context final : public Object<ID3D11DeviceContext> {
public:
    void IASetInputLayout(ID3D11InputLayout* layout) override { state_.layout = InputLayout::ValueOf(layout, nullptr); }

    void IASetVertexBuffers(UINT firstSlot, UINT count, ID3D11Buffer* const* buffers, const UINT* strides,
                            const UINT* offsets) override {
        // Only slot 0 is kept, so a call that starts at a later slot changes nothing. With null
        // `buffers` the offsets and strides aren't read.
        if (firstSlot == 0 && count > 0) vertices_ = buffers ? Source(buffers[0], offsets[0], strides[0]) : Source();
    }

    void IASetIndexBuffer(ID3D11Buffer* buffer, DXGI_FORMAT format, UINT offset) override {
        // The stride is the size of one index in bytes, or 0 for a format that isn't an index
        // format.
        indices_ = Source(buffer, offset, format == DXGI_FORMAT_R16_UINT ? 2 : format == DXGI_FORMAT_R32_UINT ? 4 : 0);
    }

    void IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY topology) override {
        // The cast needs gpu::Topology to number its values as Direct3D does, up to the triangle
        // strip. What lies above, such as the lists with adjacency, becomes the value zero.
        topology_ =
            topology <= D3D11_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP ? static_cast<gpu::Topology>(topology) : gpu::Topology{};
    }

    void VSSetShader(ID3D11VertexShader* shader) override { state_.vertexShader = ShaderOf(shader); }
    void GSSetShader(ID3D11GeometryShader* shader) override { state_.geometryShader = ShaderOf(shader); }
    void PSSetShader(ID3D11PixelShader* shader) override { state_.pixelShader = ShaderOf(shader); }
    // These three take nothing but nullptr, so there is never a shader to store.
    void HSSetShader(std::nullptr_t) override {}
    void DSSetShader(std::nullptr_t) override {}
    void CSSetShader(std::nullptr_t) override {}

    void VSSetConstantBuffers(UINT firstSlot, UINT count, ID3D11Buffer* const* buffers) override {
        Bind(state_.vertexConstants, firstSlot, count, buffers, ConstantsOf);
    }

    void PSSetConstantBuffers(UINT firstSlot, UINT count, ID3D11Buffer* const* buffers) override {
        Bind(state_.pixelConstants, firstSlot, count, buffers, ConstantsOf);
    }

    void PSSetShaderResources(UINT firstSlot, UINT count, ID3D11ShaderResourceView* const* views) override {
        // The level and face of the view's surface are dropped here: the state holds the whole
        // texture.
        Bind(state_.textures, firstSlot, count, views, [](auto* view) { return SurfaceOf(view).texture; });
    }

    void PSSetSamplers(UINT firstSlot, UINT count, ID3D11SamplerState* const* samplers) override {
        Bind(state_.samplers, firstSlot, count, samplers,
             [](auto* sampler) { return SamplerState::ValueOf(sampler, Unbound().samplers[0]); });
    }

    void RSSetState(ID3D11RasterizerState* state) override {
        state_.raster = RasterizerState::ValueOf(state, Unbound().raster);
    }

    void RSSetViewports(UINT count, const D3D11_VIEWPORT* viewports) override {
        // Further viewports are ignored, and a count of 0 sets a default one without reading the
        // pointer.
        const auto [x, y, width, height, nearDepth, farDepth] = count > 0 ? viewports[0] : D3D11_VIEWPORT{};
        // The far edges are rounded after the addition, so that neighbours meet without a gap.
        // With x 0.4 and width 10.2 the right edge is 10.6, thus 11, which is also where a
        // viewport that starts at 10.6 begins.
        state_.viewport = {{ToPixel(x), ToPixel(y), ToPixel(x + width), ToPixel(y + height)}, nearDepth, farDepth};
    }

    void OMSetRenderTargets(UINT count, ID3D11RenderTargetView* const* targets,
                            ID3D11DepthStencilView* depth) override {
        // All slots are written, so targets from an earlier call don't linger behind `count`.
        for (UINT slot = 0; slot < state_.targets.size(); ++slot) {
            state_.targets[slot] = SurfaceOf(targets && slot < count ? targets[slot] : nullptr);
        }
        state_.depthSurface = SurfaceOf(depth);
    }

    // The blend factor and the sample mask have no effect.
    void OMSetBlendState(ID3D11BlendState* state, const float[4], UINT) override {
        state_.blend = BlendState::ValueOf(state, Unbound().blend);
    }

    void OMSetDepthStencilState(ID3D11DepthStencilState* state, UINT) override {
        state_.depthTest = DepthStencilState::ValueOf(state, Unbound().depthTest);
    }

    void ClearState() override {
        state_ = Unbound();
        vertices_ = indices_ = {};
        topology_ = {};
    }

    void Draw(UINT vertexCount, UINT firstVertex) override {
        gpu::Draw(state_, topology_, vertices_.Elements(), firstVertex, vertexCount);
    }

    void DrawIndexed(UINT indexCount, UINT firstIndex, int32_t baseVertex) override {
        gpu::DrawIndexed(state_, topology_, vertices_.Elements(), indices_.Elements(), firstIndex, indexCount,
                         baseVertex);
    }

    void Flush() override { gpu::Flush(); }

    void ClearRenderTargetView(ID3D11RenderTargetView* view, const float color[4]) override {
        gpu::Clear(SurfaceOf(view), AreaOf(view), ColorOf(color));
    }

    void ClearView(ID3D11RenderTargetView* view, const float color[4], const RECT* areas, UINT count) override {
        // Null `areas` means the whole view, while a list with a count of 0 clears nothing.
        if (!areas) return ClearRenderTargetView(view, color);
        for (const RECT& area : std::span(areas, count)) gpu::Clear(SurfaceOf(view), area, ColorOf(color));
    }

    void ClearView(ID3D11DepthStencilView* view, const float color[4], const RECT* areas, UINT count) override {
        // A depth view takes its depth from the first component of the color.
        if (!areas) return ClearDepthStencilView(view, D3D11_CLEAR_DEPTH, *color, 0);
        for (const RECT& area : std::span(areas, count)) gpu::ClearDepth(SurfaceOf(view), area, *color);
    }

    void ClearDepthStencilView(ID3D11DepthStencilView* view, UINT flags, float depth, BYTE) override {
        if (flags & D3D11_CLEAR_DEPTH) gpu::ClearDepth(SurfaceOf(view), AreaOf(view), depth);
    }

    HRESULT Map(ID3D11Resource* resource, UINT subresource, D3D11_MAP kind, UINT,
                D3D11_MAPPED_SUBRESOURCE* mapped) override {
        *mapped = {};
        if (MustFail("ID3D11DeviceContext::Map")) return E_FAIL;
        // A buffer can be mapped only when it is dynamic, and not for reading. It has no rows, so
        // both pitches are its full size.
        if (auto* object = dynamic_cast<Buffer*>(resource); object && object->isDynamic && kind != D3D11_MAP_READ) {
            const auto size = static_cast<UINT>(object->buffer->Bytes().size());
            *mapped = {object->buffer->Edit(0, size).data(), size, size};
        } else if (auto* texture = dynamic_cast<Texture2D*>(resource)) {
            *mapped = texture->Map(subresource, kind).value_or(*mapped);
        }
        // `mapped` was emptied at the start, so a null pointer here means that neither branch
        // could map the resource.
        return mapped->pData ? S_OK : E_INVALIDARG;
    }

    // Textures need nothing here, since Texture2D::Map hands out the texture's own memory.
    void Unmap(ID3D11Resource* resource, UINT) override {
        // A draw may have read the buffer while it was mapped.
        if (auto* object = dynamic_cast<Buffer*>(resource)) object->buffer->Edit(0, object->buffer->Bytes().size());
    }

    void UpdateSubresource(ID3D11Resource* resource, UINT subresource, const D3D11_BOX* box, const void* data,
                           UINT rowPitch, UINT depthPitch) override {
        // A null resource fails all three casts and ends in the error. Buffers have no use for the
        // pitches, and 2D textures none for the depth pitch.
        if (auto* buffer = dynamic_cast<Buffer*>(resource)) return buffer->Update(box, data);
        if (auto* texture = dynamic_cast<Texture2D*>(resource))
            return texture->Update(subresource, box, data, rowPitch);
        auto* volume = dynamic_cast<Texture3D*>(resource);
        if (!volume) return gpu::ReportError("UpdateSubresource has no resource");
        volume->Update(subresource, box, data, rowPitch, depthPitch);
    }

    void CopyResource(ID3D11Resource* destination, ID3D11Resource* source) override {
        auto *to = dynamic_cast<Texture2D*>(destination), *from = dynamic_cast<Texture2D*>(source);
        // The null tests come first because the others call into the textures. Formats aren't
        // compared here: CopyFrom does that for each subresource.
        if (!to || !from || to->Area(0) != from->Area(0) || to->CountSubresources() != from->CountSubresources()) {
            return gpu::ReportError("CopyResource needs two textures of one size");
        }
        for (UINT each = 0; each < to->CountSubresources(); ++each) to->CopyFrom(*from, each, nullptr, each, {});
    }

    void CopySubresourceRegion(ID3D11Resource* destination, UINT destinationSubresource, UINT x, UINT y, UINT,
                               ID3D11Resource* source, UINT sourceSubresource, const D3D11_BOX* box) override {
        auto *to = dynamic_cast<Texture2D*>(destination), *from = dynamic_cast<Texture2D*>(source);
        if (!to || !from) return gpu::ReportError("A copy needs two 2D textures");
        // An x above the range of LONG turns negative in this cast. CopyFrom makes it a huge
        // positive number again through Limited, so the copy is refused as out of bounds.
        to->CopyFrom(*from, sourceSubresource, box, destinationSubresource,
                     {static_cast<LONG>(x), static_cast<LONG>(y)});
    }

    void ResolveSubresource(ID3D11Resource* destination, UINT destinationSubresource, ID3D11Resource* source,
                            UINT sourceSubresource, DXGI_FORMAT) override {
        // Copies the whole subresource to the origin. The format argument goes unused, as CopyFrom
        // compares the formats of the textures themselves.
        CopySubresourceRegion(destination, destinationSubresource, 0, 0, 0, source, sourceSubresource, nullptr);
    }

private:
    template <class Interface>
    static std::shared_ptr<gpu::Shader> ShaderOf(Interface* shader) {
        return Shader<Interface>::ValueOf(shader, nullptr);
    }

    template <class Interface>
    static RECT AreaOf(Interface* view) {
        // A null view has an empty area, so the clears that use it are given nothing to cover.
        return view ? SurfaceOf(view).Area() : RECT{};
    }

    gpu::State state_ = Unbound();
    Source vertices_, indices_;
    gpu::Topology topology_ = {};
};

}  // namespace

Reference<ID3D11DeviceContext> MakeContext() { return Make<Context>(); }

}  // namespace win::d3d11
