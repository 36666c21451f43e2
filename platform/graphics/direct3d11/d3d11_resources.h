#pragma once

#include <optional>
#include <vector>

#include "d3d11.h"
#include "d3d11_object.h"
#include "gpu_buffer.h"
#include "gpu_texture.h"

// Buffers, textures and their views. A function that makes one gives none for a description that makes no sense, and
// when the card lacks what it asks for.
namespace win::d3d11 {

struct Buffer final : Object<ID3D11Buffer> {
    static Reference<Buffer> Create(const D3D11_BUFFER_DESC& description, const D3D11_SUBRESOURCE_DATA* data);

    void Update(const D3D11_BOX* box, const void* data);

    std::shared_ptr<gpu::Buffer> buffer;
    bool isDynamic = false;
};

class Texture2D final : public Object<ID3D11Texture2D, IID_ID3D11Texture2D> {
public:
    static Reference<Texture2D> Create(const D3D11_TEXTURE2D_DESC& description, const D3D11_SUBRESOURCE_DATA* data);

    void GetDesc(D3D11_TEXTURE2D_DESC* result) override { *result = description; }

    UINT CountSubresources() const { return description.MipLevels * description.ArraySize; }
    RECT Area(UINT subresource) const;
    gpu::Surface SurfaceOf(UINT subresource) const;

    // Nothing unless it is a staging texture that the processor may use in that way.
    std::optional<D3D11_MAPPED_SUBRESOURCE> Map(UINT subresource, D3D11_MAP kind);
    void Update(UINT subresource, const D3D11_BOX* box, const void* data, UINT pitch);
    void CopyFrom(Texture2D& source, UINT sourceSubresource, const D3D11_BOX* box, UINT subresource, POINT to);

    D3D11_TEXTURE2D_DESC description;
    std::shared_ptr<gpu::Texture> texture;  // a staging texture has none

private:
    bool Has(UINT subresource, const RECT& area) const;
    size_t PitchOf(UINT subresource) const { return layout_.RowBytes(Area(subresource).right); }
    uint8_t* MemoryAt(UINT subresource, const RECT& area);
    void Write(UINT subresource, const RECT& area, const void* data, size_t pitch);

    gpu::Layout layout_ = {1};
    std::vector<std::vector<uint8_t>> memory_;  // of a staging texture, by subresource
};

struct Texture3D final : Object<ID3D11Texture3D> {
    static Reference<Texture3D> Create(const D3D11_TEXTURE3D_DESC& description, const D3D11_SUBRESOURCE_DATA* data);

    void Update(UINT level, const D3D11_BOX* box, const void* data, UINT pitch, UINT slicePitch);

    D3D11_TEXTURE3D_DESC description;
    std::shared_ptr<gpu::Texture> texture;
};

template <class Interface>
class View final : public Object<Interface> {
public:
    View(ID3D11Resource* resource, gpu::Surface surface) : surface(std::move(surface)), resource_(Share(resource)) {}

    void GetResource(ID3D11Resource** resource) override { *resource = Share(resource_.get()).release(); }

    const gpu::Surface surface;

private:
    const Reference<ID3D11Resource> resource_;
};

// What a view shows. For a null view, a surface without a texture.
template <class Interface>
const gpu::Surface& SurfaceOf(Interface* view) {
    static const gpu::Surface none;
    return view ? static_cast<View<Interface>*>(view)->surface : none;
}

Reference<ID3D11ShaderResourceView> CreateView(ID3D11Resource* resource, const D3D11_SHADER_RESOURCE_VIEW_DESC* wanted);
Reference<ID3D11RenderTargetView> CreateView(ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* wanted);
Reference<ID3D11DepthStencilView> CreateView(ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* wanted);

}  // namespace win::d3d11
