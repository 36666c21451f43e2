/*
 * Turns Direct3D 11 descriptions of blending, depth test, rasterizer, sampler and vertex input
 * into the card's own state values. The overloads of Translate check raw numbers with the small
 * helpers above them, and one number out of range makes the whole result empty, so no
 * half-translated state gets out. A part that is switched off, such as blending or the depth test,
 * is not checked at all. Nothing is kept between calls.
 */
#include "d3d11_states.h"

namespace win::d3d11 {

namespace {

// For the enums that begin with 1 and have the same numbers here and on the card.
template <class Enum>
std::optional<Enum> UpTo(Enum last, UINT number) {
    // The check comes before the cast, so an unknown number never becomes an enum value. With a
    // last value of 3, the numbers 1 to 3 pass, while 0 and 4 give nothing.
    return number >= 1 && number <= static_cast<UINT>(last) ? std::optional(static_cast<Enum>(number)) : std::nullopt;
}

std::optional<gpu::Equation> EquationOf(D3D11_BLEND source, D3D11_BLEND target, D3D11_BLEND_OP operation) {
    // The range ends at the saturated source alpha, so the factors that Direct3D numbers higher,
    // the constant blend factor and those of a second source, give nothing.
    const auto first = UpTo(gpu::Factor::SaturatedSourceAlpha, source);
    const auto second = UpTo(gpu::Factor::SaturatedSourceAlpha, target);
    const auto how = UpTo(gpu::Operation::Maximum, operation);
    if (!first || !second || !how) return std::nullopt;
    return gpu::Equation{*first, *second, *how};
}

// Translate refuses these in the alpha equation, where Direct3D allows no factor made of colours.
bool IsOfColors(D3D11_BLEND factor) {
    return factor == D3D11_BLEND_SRC_COLOR || factor == D3D11_BLEND_INV_SRC_COLOR || factor == D3D11_BLEND_DEST_COLOR ||
           factor == D3D11_BLEND_INV_DEST_COLOR;
}

std::optional<gpu::ElementType> ElementTypeOf(DXGI_FORMAT format) {
    using enum gpu::ElementType;
    constexpr std::pair<DXGI_FORMAT, gpu::ElementType> types[] = {
        {DXGI_FORMAT_R32_FLOAT, Float1},         {DXGI_FORMAT_R32G32_FLOAT, Float2},
        {DXGI_FORMAT_R32G32B32_FLOAT, Float3},   {DXGI_FORMAT_R32G32B32A32_FLOAT, Float4},
        {DXGI_FORMAT_R8G8B8A8_UNORM, ColorRgba}, {DXGI_FORMAT_B8G8R8A8_UNORM, ColorBgra},
        {DXGI_FORMAT_R8G8B8A8_UINT, Bytes4},
    };
    for (const auto& [name, type] : types) {
        // A format that is not in the table ends as nothing, and the layout that uses it is then
        // refused.
        if (name == format) return type;
    }
    return std::nullopt;
}

}  // namespace

std::optional<gpu::Blend> Translate(const D3D11_BLEND_DESC& description) {
    // Only the first target is read; its blending stands for all of them.
    const D3D11_RENDER_TARGET_BLEND_DESC& first = description.RenderTarget[0];
    const auto writeMask = static_cast<uint8_t>(first.RenderTargetWriteMask & gpu::allChannels);
    // This must come before the factors are checked, since a description with blending off may
    // leave them at zero, which UpTo would refuse. The write mask counts even without blending.
    if (!first.BlendEnable) return gpu::Blend{.writeMask = writeMask};
    const auto color = EquationOf(first.SrcBlend, first.DestBlend, first.BlendOp);
    const auto alpha = EquationOf(first.SrcBlendAlpha, first.DestBlendAlpha, first.BlendOpAlpha);
    if (!color || !alpha || IsOfColors(first.SrcBlendAlpha) || IsOfColors(first.DestBlendAlpha)) return std::nullopt;
    return gpu::Blend{true, *color, *alpha, writeMask};
}

std::optional<gpu::DepthTest> Translate(const D3D11_DEPTH_STENCIL_DESC& description) {
    // With the test off, the comparison and the write mask are ignored, so a zero in DepthFunc
    // does no harm here.
    if (!description.DepthEnable) return gpu::DepthTest{};
    const auto comparison = UpTo(gpu::Comparison::Always, description.DepthFunc);
    if (!comparison) return std::nullopt;
    return gpu::DepthTest{true, description.DepthWriteMask == D3D11_DEPTH_WRITE_MASK_ALL, *comparison};
}

std::optional<gpu::Raster> Translate(const D3D11_RASTERIZER_DESC& description) {
    const auto fill = UpTo(gpu::Fill::Solid, description.FillMode);
    auto cull = UpTo(gpu::Cull::CounterClockwise, description.CullMode);  // right while the front runs clockwise
    // The number 1 is a fill of points on the card but has no meaning in Direct3D 11, so it passes
    // UpTo and has to be refused here.
    if (!fill || fill == gpu::Fill::Points || !cull) return std::nullopt;
    // The card culls by winding, Direct3D by front and back. D3D11_CULL_BACK means
    // counter-clockwise while the front is clockwise; once the front is counter-clockwise, the
    // back is clockwise and the two values change places.
    if (description.FrontCounterClockwise && cull != gpu::Cull::None) {
        cull = cull == gpu::Cull::Clockwise ? gpu::Cull::CounterClockwise : gpu::Cull::Clockwise;
    }
    return gpu::Raster{*fill, *cull, description.DepthClipEnable != 0, static_cast<float>(description.DepthBias),
                       description.SlopeScaledDepthBias};
}

std::optional<gpu::Sampler> Translate(const D3D11_SAMPLER_DESC& description) {
    // The filter number is a set of bits. 0x15 is linear in all three ways, and 0x14 is linear
    // within a level but takes the nearest level. 0x55 adds the anisotropic bit, and then a
    // MaxAnisotropy of 32 is cut to 16; without that bit the anisotropy is 1. Other bits are
    // ignored.
    constexpr UINT betweenLevels = 0x01, enlarging = 0x04, shrinking = 0x10, anisotropic = 0x40, mostAnisotropy = 16;
    const auto address = [](UINT mode) { return UpTo(gpu::Address::MirrorOnce, mode); };
    const auto u = address(description.AddressU), v = address(description.AddressV), w = address(description.AddressW);
    if (!u || !v || !w) return std::nullopt;
    const UINT filter = description.Filter;
    return gpu::Sampler{
        .shrinksLinear = (filter & shrinking) != 0,
        .enlargesLinear = (filter & enlarging) != 0,
        .mipFilter = filter & betweenLevels ? gpu::MipFilter::Linear : gpu::MipFilter::Nearest,
        .u = *u,
        .v = *v,
        .w = *w,
        .anisotropy = filter & anisotropic ? static_cast<int>(std::min(description.MaxAnisotropy, mostAnisotropy)) : 1,
        .levelBias = description.MipLODBias,
        .firstLevel = description.MinLOD,
        .lastLevel = description.MaxLOD,
        .border = std::to_array(description.BorderColor),
    };
}

std::shared_ptr<const gpu::VertexLayout> Translate(std::span<const D3D11_INPUT_ELEMENT_DESC> elements) {
    auto layout = std::make_shared<gpu::VertexLayout>();
    for (const D3D11_INPUT_ELEMENT_DESC& element : elements) {
        const auto type = ElementTypeOf(element.Format);
        // One unfit element refuses the whole layout. Only slot 0 is taken, as the card's layout
        // entry made below carries no slot.
        if (!type || !element.SemanticName || element.InputSlot != 0) return nullptr;
        // Name and index are joined into one name: "TEXCOORD" with index 1 becomes "TEXCOORD1".
        layout->push_back(
            {element.SemanticName + std::to_string(element.SemanticIndex), *type, element.AlignedByteOffset});
    }
    return layout;
}

}  // namespace win::d3d11
