#include "QzD3D11StretchCopy.h"

#include <algorithm>

#include "QzD3D11Draw.h"
#include "QzD3D11Layouts.h"
#include "QzLog.h"

namespace qz {

using namespace win;

namespace {

constexpr int textureSlots = 3;
constexpr BYTE colorChannels = 0x07;

struct CopyStates {
    std::array<D3D11Ptr<ID3D11BlendState>, 3> blends;  // by D3D11CopyBlend
    D3D11Ptr<ID3D11SamplerState> point, linear, pointWrap;
    D3D11Ptr<ID3D11RasterizerState> rasterizer;
    D3D11Ptr<ID3D11DepthStencilState> depthStencil;
} states;

struct PlainCorner {
    PointF position, source, second;
};

// The area in fractions of its surface.
RectF ToFractions(const std::optional<RECT>& area, const D3D11Surface& surface) {
    if (!surface.texture) return {};
    if (!area) return {0, 0, 1, 1};
    const D3D11_TEXTURE2D_DESC size = surface.Describe();
    const auto width = static_cast<float>(size.Width), height = static_cast<float>(size.Height);
    return {area->left / width, area->top / height, area->right / width, area->bottom / height};
}

PointF ToClipSpace(PointF fraction) { return {fraction.x * 2 - 1, 1 - fraction.y * 2}; }

ID3D11Buffer* FillCorners(const D3D11Copy& copy, const D3D11_VIEWPORT& whole) {
    if (copy.corners) {
        std::array<D3D11CopyCorner, 4> corners = *copy.corners;
        for (auto& [position, coordinates] : corners) {
            position = ToClipSpace({position.x / whole.Width, position.y / whole.Height});
        }
        return D3D11_FillGeneralVertexBuffer(corners.data(), sizeof corners);
    }
    const RectF to = ToFractions(copy.destinationArea, copy.destination);
    const RectF from = ToFractions(copy.sourceArea, copy.source), second = ToFractions(copy.secondArea, copy.second);
    PlainCorner corners[4];
    for (int i = 0; i < 4; ++i) {
        const auto of = [&](const RectF& area) {
            return PointF{i % 2 ? area.right : area.left, i / 2 ? area.bottom : area.top};
        };
        corners[i] = {ToClipSpace(of(to)), of(from), of(second)};
    }
    return D3D11_FillGeneralVertexBuffer(corners, sizeof corners);
}

D3D11_BLEND_DESC DescribeBlend(D3D11_BLEND source, D3D11_BLEND destination,
                               BYTE channels = D3D11_COLOR_WRITE_ENABLE_ALL) {
    D3D11_BLEND_DESC description;
    // Without blending, a copy is exact also for floats that aren't finite.
    const bool blends = destination != D3D11_BLEND_ZERO;
    std::ranges::fill(description.RenderTarget,
                      D3D11_RENDER_TARGET_BLEND_DESC{blends, source, destination, D3D11_BLEND_OP_ADD, source,
                                                     destination, D3D11_BLEND_OP_ADD, channels});
    return description;
}

D3D11_SAMPLER_DESC DescribeSampler(D3D11_FILTER filter, D3D11_TEXTURE_ADDRESS_MODE address) {
    return {.Filter = filter, .AddressU = address, .AddressV = address, .AddressW = address, .MaxAnisotropy = 16};
}

template <class Object, class Description>
bool Make(D3D11Ptr<Object>& object, const Description& description, const char16_t* use, const char16_t* kind) {
    if (object || object.Create(&description)) return true;
    AddErrorLogFormatUtf16(u"%s転送用の ID3D11%sState の作成に失敗しました", use, kind);
    return false;
}

}  // namespace

int D3D11_StretchCopy(const D3D11Copy& copy) {
    if (!D3D11Dev_Exists()) return -1;
    d3d11BackEnd.FlushDrawBatch();
    const D3D11_TEXTURE2D_DESC size = copy.destination.Describe();
    const D3D11_VIEWPORT whole{0, 0, static_cast<float>(size.Width), static_cast<float>(size.Height), 0, 1};
    ID3D11Buffer* const vertices = FillCorners(copy, whole);
    if (!vertices) return -1;

    const D3D11VertexForm& form = D3D11_GetCopyVertexForm(copy.corners != nullptr);
    ID3D11SamplerState* const sampler = copy.linear ? states.linear : states.point;
    ID3D11SamplerState* const samplers[textureSlots] = {sampler, sampler, copy.wrapsThird ? states.pointWrap : sampler};
    ID3D11ShaderResourceView* const views[textureSlots] = {copy.source.view, copy.second.view, copy.third.view};
    const UINT offset = 0;

    ID3D11DeviceContext& context = *d3d11.context;
    context.OMSetRenderTargets(1, &copy.destination.target, nullptr);
    context.PSSetShaderResources(0, textureSlots, views);
    context.PSSetSamplers(0, textureSlots, samplers);
    context.RSSetViewports(1, &whole);
    context.RSSetState(states.rasterizer);
    context.OMSetDepthStencilState(states.depthStencil, 0);
    context.OMSetBlendState(states.blends[static_cast<size_t>(copy.blend)], d3d11BlendFactor, d3d11SampleMask);
    context.IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP);
    context.IASetInputLayout(form.layout);
    context.IASetVertexBuffers(0, 1, &vertices, &form.stride, &offset);
    context.VSSetShader(copy.vertexShader ? copy.vertexShader : form.shader);
    context.GSSetShader(nullptr);
    context.PSSetShader(copy.pixelShader ? copy.pixelShader : d3d11BaseShaders.PixelShader(d3d11BaseSlot::copyPixels));
    context.Draw(4, 0);
    ++presentState.drawCalls;

    D3D11State_SendBindings(textureSlots);
    return 0;
}

int D3D11_InitStretchCopy() {
    AddLogTextUtf16(u"画像の単純転送処理の初期化... ");
    constexpr D3D11_FILTER point = D3D11_FILTER_MIN_MAG_MIP_POINT, linear = D3D11_FILTER_MIN_MAG_MIP_LINEAR;
    constexpr D3D11_TEXTURE_ADDRESS_MODE clamp = D3D11_TEXTURE_ADDRESS_CLAMP, wrap = D3D11_TEXTURE_ADDRESS_WRAP;
    constexpr D3D11_DEPTH_STENCIL_DESC noDepth{false, D3D11_DEPTH_WRITE_MASK_ZERO, D3D11_COMPARISON_ALWAYS};
    auto& [replace, alpha, keepAlpha] = states.blends;
    const bool areMade =
        Make(replace, DescribeBlend(D3D11_BLEND_ONE, D3D11_BLEND_ZERO), u"単純", u"Blend") &&
        Make(alpha, DescribeBlend(D3D11_BLEND_SRC_ALPHA, D3D11_BLEND_INV_SRC_ALPHA), u"単純アルファブレンド",
             u"Blend") &&
        Make(keepAlpha, DescribeBlend(D3D11_BLEND_ONE, D3D11_BLEND_ZERO, colorChannels), u"単純", u"Blend") &&
        Make(states.point, DescribeSampler(point, clamp), u"最近点サンプリング単純", u"Sampler") &&
        Make(states.linear, DescribeSampler(linear, clamp), u"バイリニア補間単純", u"Sampler") &&
        Make(states.pointWrap, DescribeSampler(point, wrap), u"最近点サンプリング及びWRAP単純", u"Sampler") &&
        Make(states.rasterizer, D3D11_RASTERIZER_DESC(), u"単純", u"Rasterizer") &&
        Make(states.depthStencil, noDepth, u"単純", u"DepthStencil");
    return areMade && D3D11_LogOutcome(true) ? 0 : -1;
}

int D3D11_TermStretchCopy() {
    states = {};
    return 0;
}

}  // namespace qz
