#pragma once

#include <array>
#include <optional>

#include "d3d9_abilities.h"
#include "d3d9_object.h"
#include "failures.h"
#include "gpu_state.h"

namespace win::d3d9 {

// What a vertex holds.
struct VertexFormat {
    std::shared_ptr<const gpu::VertexLayout> layout;
    bool isInPixels = false;  // its position needs no transformation
    bool hasNormal = false;
    std::array<bool, 2> hasColor = {};                     // diffuse and specular
    std::array<uint8_t, stageCount> coordinateSizes = {};  // the floats of each set; 0 for one that it lacks

    // Nothing for parts and types that the layer doesn't have.
    static std::optional<VertexFormat> OfFvf(DWORD fvf);
    static std::optional<VertexFormat> OfElements(const D3DVERTEXELEMENT9* elements);
};

struct VertexDeclaration final : Object<IDirect3DVertexDeclaration9> {
    explicit VertexDeclaration(VertexFormat format) : format(std::move(format)) {}
    const VertexFormat format;
};

template <class Interface>
struct Buffer final : Object<Interface> {
    Buffer(std::shared_ptr<gpu::Buffer> contents, size_t indexSize)
        : contents(std::move(contents)), indexSize(indexSize) {}

    HRESULT Lock(UINT offset, UINT size, void** bytes, DWORD) override {
        *bytes = nullptr;
        const size_t whole = contents->Bytes().size();
        if (offset >= whole || size > whole - offset || MustFail("IDirect3DBuffer9::Lock")) return D3DERR_INVALIDCALL;
        *bytes = contents->Edit(offset, size ? size : whole - offset).data();
        return D3D_OK;
    }
    HRESULT Unlock() override { return D3D_OK; }

    const std::shared_ptr<gpu::Buffer> contents;
    const size_t indexSize;  // 0 for vertices
};
using VertexBuffer = Buffer<IDirect3DVertexBuffer9>;
using IndexBuffer = Buffer<IDirect3DIndexBuffer9>;

// In bytes; 0 for a format that isn't one of indices.
constexpr size_t IndexSize(D3DFORMAT format) { return format == D3DFMT_INDEX16 ? 2 : format == D3DFMT_INDEX32 ? 4 : 0; }

}  // namespace win::d3d9
