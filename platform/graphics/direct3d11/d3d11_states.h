#pragma once

#include <optional>
#include <span>

#include "d3d11.h"
#include "d3d11_object.h"
#include "gpu_state.h"

// Shaders, layouts and state objects: each holds one value of the card's state.
namespace win::d3d11 {

template <class Interface, class Value>
struct Holder final : Object<Interface> {
    explicit Holder(Value value) : value(std::move(value)) {}

    // Null gives `otherwise`.
    static const Value& ValueOf(Interface* object, const Value& otherwise) {
        return object ? static_cast<Holder*>(object)->value : otherwise;
    }

    const Value value;
};

template <class Interface>
using Shader = Holder<Interface, std::shared_ptr<gpu::Shader>>;
using InputLayout = Holder<ID3D11InputLayout, std::shared_ptr<const gpu::VertexLayout>>;
using BlendState = Holder<ID3D11BlendState, gpu::Blend>;
using DepthStencilState = Holder<ID3D11DepthStencilState, gpu::DepthTest>;
using RasterizerState = Holder<ID3D11RasterizerState, gpu::Raster>;
using SamplerState = Holder<ID3D11SamplerState, gpu::Sampler>;

// Each gives nothing for a description with a number that has no meaning.
std::optional<gpu::Blend> Translate(const D3D11_BLEND_DESC& description);
std::optional<gpu::DepthTest> Translate(const D3D11_DEPTH_STENCIL_DESC& description);
std::optional<gpu::Raster> Translate(const D3D11_RASTERIZER_DESC& description);
std::optional<gpu::Sampler> Translate(const D3D11_SAMPLER_DESC& description);
std::shared_ptr<const gpu::VertexLayout> Translate(std::span<const D3D11_INPUT_ELEMENT_DESC> elements);

}  // namespace win::d3d11
