/*
 * Remembers what the Direct3D 11 context is set to and passes on what differs. Settings that take
 * a state object or belong to the constants are written into a copy and flagged dirty, to be
 * applied before the next draw. Shaders, buffers, views, targets and the viewport go to the
 * context at once, through helpers that compare with the cache first. While
 * `d3d11BackEnd.reapplying` is set, those helpers send unchanged values too. The last two
 * functions replay the cache, for when the context can no longer be assumed to match it.
 */
#include "QzD3D11State.h"

#include <algorithm>

#include "QzRect.h"

namespace qz {

using namespace win;

D3D11StateCache d3d11State;

namespace {

D3D11StateCache& state = d3d11State;
D3D11StateCache::Bindings& bound = d3d11State.bound;
using PixelBase = D3D11PixelBaseConstants;

// Value is deduced from the field alone, because type_identity_t takes the argument out of
// deduction. So a bool converts to the BOOL of DepthEnable, where two differing deductions
// wouldn't compile.
template <class Description, class Object, class Value>
int Describe(D3D11StateObject<Description, Object>& group, Value Description::*field,
             const std::type_identity_t<Value>& value) {
    return D3D11State_Change(group.description.*field, value, group.dirty);
}

template <class Value>
int DescribeSamplers(int sampler, Value D3D11_SAMPLER_DESC::*field, const std::type_identity_t<Value>& value) {
    // There is no lower bound to check, since a negative number selects all 16 samplers.
    if (!D3D11Dev_Exists() || sampler >= d3d11SamplerCount) return -1;
    // subspan(0) changes nothing but the type: it turns the fixed extent into a dynamic one, so
    // that both arms of the conditional have the same type.
    for (auto& one :
         sampler < 0 ? std::span(state.samplers).subspan(0) : std::span(state.samplers).subspan(sampler, 1)) {
        // Slots that already have the value aren't flagged and keep their object.
        // `anySamplerDirty` spares the pass before each draw from looking through the slots when
        // none has changed.
        if (d3d11BackEnd.ChangeState(one.description.*field, value)) one.dirty = state.anySamplerDirty = true;
    }
    return 0;
}

// Stores what is to be bound, and calls `send` when that has changed.
template <class Value, class Send>
int Bind(Value& cached, const std::type_identity_t<Value>& value, Send send) {
    if (cached == value && !d3d11BackEnd.reapplying) return 0;
    if (!D3D11Dev_Exists()) return -1;
    // Stored before `send` runs, because senders such as SendVertexBuffer take no argument and
    // read the value from the cache.
    cached = value;
    send();
    return 0;
}

// Sends the slots from the first to the last that changes.
template <class Object, size_t count>
int BindRange(std::array<Object*, count>& cached, size_t firstSlot, std::span<Object* const> objects,
              void (ID3D11DeviceContext::*send)(UINT, UINT, Object* const*)) {
    // Refuses the whole range when its end lies beyond the last slot, before anything is stored.
    if (!D3D11Dev_Exists() || firstSlot + objects.size() > count) return -1;
    // An empty range to begin with: if no slot changes, `from` stays above `to` and nothing is
    // sent. If slots 2 to 5 are given and 3 and 5 differ, it ends as 3 and 6, and three slots are
    // sent, the unchanged 4 among them.
    size_t from = count, to = 0;
    for (size_t slot = firstSlot; Object * object : objects) {
        // The exchange has to stand first in the condition, so that the slot is stored even when
        // `reapplying` alone would decide.
        if (std::exchange(cached[slot], object) != object || d3d11BackEnd.reapplying) {
            from = std::min(from, slot);
            to = slot + 1;
        }
        ++slot;
    }
    if (from < to) (d3d11.context.Get()->*send)(static_cast<UINT>(from), static_cast<UINT>(to - from), &cached[from]);
    return 0;
}

// The context takes buffer and stride in one call, so a change of either sends both.
void SendVertexBuffer() {
    const UINT offset = 0;
    d3d11.context->IASetVertexBuffers(0, 1, &bound.vertexBuffer, &bound.vertexStride, &offset);
}

// Formats aren't compared, since Direct3D 11 lets targets bound together differ in format.
bool AreAlike(const D3D11_TEXTURE2D_DESC& a, const D3D11_TEXTURE2D_DESC& b) {
    return a.Width == b.Width && a.Height == b.Height && a.SampleDesc.Count == b.SampleDesc.Count;
}

// False when the targets don't go together.
bool D3D11State_BindRenderTargets() {
    // Slots without a target stay null here, which unbinds whatever the context had in them.
    std::array<ID3D11RenderTargetView*, renderTargetSlots> views{};
    std::optional<D3D11_TEXTURE2D_DESC> first;
    for (size_t slot = 0; slot < views.size(); ++slot) {
        const D3D11Surface& target = bound.targets[slot];
        if (!target.texture) continue;
        if (!first) first = target.Describe();
        // Returns before the context is touched, while the cache already holds the new target.
        // When several targets change size one after another, the call that makes the last one fit
        // binds them all.
        if (!AreAlike(*first, target.Describe())) return false;
        views[slot] = target.target;
    }
    // A depth target has no Describe of its own, so its texture and mip level are put into a
    // surface, to be measured like the colour targets.
    const D3D11Surface depth{.texture = bound.depth.texture, .mipLevel = bound.depth.mipLevel};
    // With no colour target there is nothing to measure against, and the depth view is left out as
    // well.
    const bool depthFits = first && AreAlike(*first, depth.Describe());
    d3d11.context->OMSetRenderTargets(renderTargetSlots, views.data(), depthFits ? bound.depth.view : nullptr);
    return true;
}

}  // namespace

// Stores the setting alone. The description and the object are worked out from it in
// D3D11State_ApplyBlendObject, so several changes between two draws cost one lookup.
int D3D11State_SetBlendState(const D3D11BlendSetting& setting) {
    return D3D11State_Change(state.blendSetting, setting, state.blend.dirty);
}

// As long as FrontCounterClockwise is false, clockwise triangles are the front ones. Culling the
// counterclockwise ones therefore means culling back faces.
int D3D11State_SetCull(CullMode mode) {
    return Describe(state.rasterizer, &D3D11_RASTERIZER_DESC::CullMode,
                    mode == CullMode::CounterClockwise ? D3D11_CULL_BACK
                    : mode == CullMode::Clockwise      ? D3D11_CULL_FRONT
                                                       : D3D11_CULL_NONE);
}

int D3D11State_SetFillMode(FillMode mode) {
    return Describe(state.rasterizer, &D3D11_RASTERIZER_DESC::FillMode, static_cast<D3D11_FILL_MODE>(mode));
}

int D3D11State_SetDepthBias(int bias) { return Describe(state.rasterizer, &D3D11_RASTERIZER_DESC::DepthBias, bias); }

int D3D11State_SetDepthEnable(bool enable) {
    return Describe(state.depthStencil, &D3D11_DEPTH_STENCIL_DESC::DepthEnable, enable);
}

int D3D11State_SetDepthWrite(bool write) {
    return Describe(state.depthStencil, &D3D11_DEPTH_STENCIL_DESC::DepthWriteMask,
                    write ? D3D11_DEPTH_WRITE_MASK_ALL : D3D11_DEPTH_WRITE_MASK_ZERO);
}

// `comparison` is cast unchecked and must be a number of D3D11_COMPARISON_FUNC, from 1 (never) to
// 8 (always).
int D3D11State_SetDepthFunc(int comparison) {
    return Describe(state.depthStencil, &D3D11_DEPTH_STENCIL_DESC::DepthFunc,
                    static_cast<D3D11_COMPARISON_FUNC>(comparison));
}

int D3D11State_SetSamplerFilter(D3D11_FILTER filter, int sampler) {
    if (!D3D11Dev_Exists()) return -1;
    // One sampler may now differ from the others, so the common mode is forgotten, even if the
    // filter was the same. The next D3D11State_SetDrawMode then goes through all slots instead of
    // returning early.
    if (DescribeSamplers(sampler, &D3D11_SAMPLER_DESC::Filter, filter) == 0) state.drawMode.reset();
    return 0;
}

int D3D11State_SetDrawMode(SamplingFilter mode) {
    constexpr std::array filters = {D3D11_FILTER_MIN_MAG_MIP_POINT, D3D11_FILTER_MIN_MAG_MIP_LINEAR,
                                    D3D11_FILTER_ANISOTROPIC};
    // The cast to size_t turns a negative mode into a huge number, so one comparison covers both
    // ends. The modes index `filters`, so their values must run from 0 in the order of that array.
    if (!D3D11Dev_Exists() || static_cast<size_t>(mode) >= filters.size()) return -1;
    if (state.drawMode == mode && !d3d11BackEnd.reapplying) return 0;
    D3D11State_SetSamplerFilter(filters[static_cast<size_t>(mode)], -1);
    // Has to follow the call above, which empties `drawMode`.
    state.drawMode = mode;
    return 0;
}

int D3D11State_SetAnisotropy(int maximum, int sampler) {
    if (!D3D11Dev_Exists()) return -1;
    // Clamped before the comparison, so that 32 counts as unchanged when 16 is cached.
    maximum = std::clamp(maximum, 1, 16);
    // The cached number speaks for all samplers together. A call for a single one can't be skipped
    // by it and goes on to compare that slot.
    if (state.anisotropy == maximum && sampler < 0 && !d3d11BackEnd.reapplying) return 0;
    if (DescribeSamplers(sampler, &D3D11_SAMPLER_DESC::MaxAnisotropy, maximum) == 0) {
        // After a call for one sampler no number holds for all, so the next call for all compares
        // each slot.
        state.anisotropy = sampler < 0 ? std::optional(maximum) : std::nullopt;
    }
    return 0;
}

int D3D11State_SetAddressU(TextureAddress mode, int sampler) {
    return DescribeSamplers(sampler, &D3D11_SAMPLER_DESC::AddressU, static_cast<D3D11_TEXTURE_ADDRESS_MODE>(mode));
}

int D3D11State_SetAddressV(TextureAddress mode, int sampler) {
    return DescribeSamplers(sampler, &D3D11_SAMPLER_DESC::AddressV, static_cast<D3D11_TEXTURE_ADDRESS_MODE>(mode));
}

int D3D11State_SetAddressW(TextureAddress mode, int sampler) {
    return DescribeSamplers(sampler, &D3D11_SAMPLER_DESC::AddressW, static_cast<D3D11_TEXTURE_ADDRESS_MODE>(mode));
}

int D3D11State_SetAddress(TextureAddress u, TextureAddress v, TextureAddress w, int sampler) {
    // The operator | evaluates all three calls, where || would stop at the first failure. As each
    // gives 0 or -1, the result is -1 if one of them failed.
    return D3D11State_SetAddressU(u, sampler) | D3D11State_SetAddressV(v, sampler) | D3D11State_SetAddressW(w, sampler);
}

int D3D11State_SetAddressUVW(TextureAddress mode, int sampler) {
    return D3D11State_SetAddress(mode, mode, mode, sampler);
}

int D3D11State_SetViewport(const D3D11_VIEWPORT& viewport) {
    if (!D3D11Dev_Exists()) return -1;
    D3D11_VIEWPORT place = viewport;
    // The copy takes over the cached depth range, so that the comparison sees position and size
    // alone.
    place.MinDepth = state.viewport.MinDepth;
    place.MaxDepth = state.viewport.MaxDepth;
    if (!d3d11BackEnd.ChangeState(state.viewport, place)) return 0;
    // ChangeState has stored `place` with the old depth range, so the full viewport is put in its
    // stead. From a cached 0 to 1, a range of 0 to 0.5 is thus taken when the width changes too,
    // but ignored when it comes alone.
    state.viewport = viewport;
    d3d11.context->RSSetViewports(1, &viewport);
    return 0;
}

int D3D11State_SetViewportRect(const RECT& area) {
    return D3D11State_SetViewport({static_cast<float>(area.left), static_cast<float>(area.top),
                                   static_cast<float>(Width(area)), static_cast<float>(Height(area)), 0, 1});
}

int D3D11State_SetRenderTarget(const D3D11Surface& target, int slot) {
    if (!D3D11Dev_Exists() || slot < 0 || slot >= renderTargetSlots) return -1;
    if (!d3d11BackEnd.ChangeState(bound.targets[slot], target)) return 0;
    D3D11State_BindRenderTargets();
    // Binding a target doesn't move the viewport in Direct3D 11. A lower mip level is smaller than
    // its texture, so the viewport is fitted to it; for level 0 it stays as the caller set it.
    return slot == 0 && target.mipLevel > 0 ? D3D11State_SetViewportRect(target.Area()) : 0;
}

int D3D11State_SetDepthTarget(const D3D11DepthTarget& depth) {
    if (!D3D11Dev_Exists()) return -1;
    if (d3d11BackEnd.ChangeState(bound.depth, depth)) D3D11State_BindRenderTargets();
    return 0;
}

int D3D11State_UnbindTexture(ID3D11Texture2D* texture) {
    // Without this, null would match the empty slots.
    if (!texture) return -1;
    if (bound.depth.texture == texture) D3D11State_SetDepthTarget({});
    int first = -1;
    // Runs downwards, so that `first` ends as the lowest slot: a texture in slots 1 and 3 gives 1.
    // One that was bound as depth alone gives -1.
    for (int slot = renderTargetSlots - 1; slot >= 0; --slot) {
        if (bound.targets[slot].texture == texture) D3D11State_SetRenderTarget({}, first = slot);
    }
    return first;
}

void D3D11State_UnbindView(ID3D11ShaderResourceView* view) {
    if (!view || std::ranges::count(bound.resources, view) == 0) return;
    // D3D11State_SetPSResources doesn't draw the batch, and the waiting batch may still sample
    // this view.
    d3d11BackEnd.FlushDrawBatch();
    // Works on a copy, because BindRange finds changes by comparing with the cache. Nulls written
    // straight into `bound.resources` would look unchanged and never reach the context.
    auto resources = bound.resources;
    std::ranges::replace(resources, view, nullptr);
    D3D11State_SetPSResources(0, resources);
    d3d11BackEnd.MarkStateChanged();
}

int D3D11State_SetVertexShader(ID3D11VertexShader* shader, bool isLibraryShader) {
    return Bind(bound.vertexShader, shader, [&] {
        d3d11.context->VSSetShader(shader);
        // Read by D3D11State_ClearLibraryShaders. Clearing the shader passes null with the default
        // false, which resets it.
        bound.isLibraryVertexShader = isLibraryShader;
        if (!isLibraryShader) d3d11BackEnd.MarkStateChanged();
    });
}

int D3D11State_SetPixelShader(ID3D11PixelShader* shader, bool isLibraryShader) {
    return Bind(bound.pixelShader, shader, [&] {
        d3d11.context->PSSetShader(shader);
        if (!isLibraryShader) d3d11BackEnd.MarkStateChanged();
    });
}

int D3D11State_SetGeometryShader(ID3D11GeometryShader* shader) {
    return Bind(bound.geometryShader, shader, [&] {
        d3d11.context->GSSetShader(shader);
        d3d11BackEnd.MarkStateChanged();
    });
}

int D3D11State_ClearGeometryShader() { return D3D11State_SetGeometryShader(nullptr); }

int D3D11State_ClearLibraryShaders(bool keepOwn) {
    // With `keepOwn` a bound library shader stays, along with its layout. Otherwise both are
    // cleared, whoever set them.
    if (keepOwn && bound.isLibraryVertexShader) return 0;
    return D3D11State_SetVertexShader(nullptr) | D3D11State_SetInputLayout(nullptr);
}

int D3D11State_SetInputLayout(ID3D11InputLayout* layout) {
    return Bind(bound.inputLayout, layout, [&] { d3d11.context->IASetInputLayout(layout); });
}

int D3D11State_SetTopology(D3D11_PRIMITIVE_TOPOLOGY topology) {
    return Bind(state.topology, topology, [&] { d3d11.context->IASetPrimitiveTopology(topology); });
}

int D3D11State_SetVertexBuffer(ID3D11Buffer* buffer, UINT stride) {
    // Up to two sends, because each Bind compares its own half. The later one carries both new
    // values.
    return Bind(bound.vertexStride, stride, SendVertexBuffer) | Bind(bound.vertexBuffer, buffer, SendVertexBuffer);
}

int D3D11State_SetIndexBuffer(ID3D11Buffer* buffer, DXGI_FORMAT format) {
    const auto send = [] { d3d11.context->IASetIndexBuffer(bound.indexBuffer, bound.indexFormat, 0); };
    return Bind(bound.indexFormat, format, send) | Bind(bound.indexBuffer, buffer, send);
}

int D3D11State_SetVSConstantBuffers(size_t firstSlot, std::span<ID3D11Buffer* const> buffers) {
    return BindRange(bound.vertexConstants, firstSlot, buffers, &ID3D11DeviceContext::VSSetConstantBuffers);
}

int D3D11State_SetPSConstantBuffers(size_t firstSlot, std::span<ID3D11Buffer* const> buffers) {
    return BindRange(bound.pixelConstants, firstSlot, buffers, &ID3D11DeviceContext::PSSetConstantBuffers);
}

int D3D11State_SetPSConstantBufferObjects(size_t firstSlot, std::span<D3D11ConstantBuffer* const> constants) {
    // Collects the raw buffers in a local array, which is enough because BindRange copies the
    // pointers. The objects themselves must not be null, as each is dereferenced.
    std::array<ID3D11Buffer*, d3d11ConstantSlots> buffers{};
    if (constants.size() > buffers.size()) return -1;
    std::ranges::transform(constants, buffers.begin(), [](D3D11ConstantBuffer* one) { return one->buffer.Get(); });
    return D3D11State_SetPSConstantBuffers(firstSlot, std::span(buffers).first(constants.size()));
}

int D3D11State_SetPSResources(size_t firstSlot, std::span<ID3D11ShaderResourceView* const> views) {
    return BindRange(bound.resources, firstSlot, views, &ID3D11DeviceContext::PSSetShaderResources);
}

// This setter and those below write to the processor's copy of the pixel constants and mark it
// dirty; the upload waits for D3D11State_ApplyPending.
int D3D11State_SetBlendFactorColor(const ColorF& color) {
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::factor, color);
}

int D3D11State_SetMulAlphaColor(bool multiplies) {
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::multipliesAlpha, multiplies);
}

int D3D11State_SetAlphaTestRef(int reference) {
    // Brings 0 to 255 to the shader's 0 to 1: 128 becomes about 0.502, and -1 about -0.004, which
    // is below the lowest alpha.
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::alphaReference, reference / 255.0f);
}

int D3D11State_SetAlphaTestFunc(int comparison) {
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::alphaFunction, comparison);
}

int D3D11_SetAddColor(int red, int green, int blue) {
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::addColor,
                             {red / 255.0f, green / 255.0f, blue / 255.0f, 0});
}

int D3D11_SetDrawColorVariant(bool ignoresColor) {
    const float value = ignoresColor;
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::ignoresColor, {value, value, value});
}

int D3D11_SetDrawAlphaConstant(bool ignoresAlpha) {
    return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::ignoresAlpha, ignoresAlpha);
}

int D3D11_SetDrawFlagConstant(bool flag) { return D3D11State_Change(d3d11Constants.pixelBase, &PixelBase::flag, flag); }

// Compares nothing and leaves the cache as it is. The state objects are sent as last chosen; a
// group that is still dirty gets its new one at the next D3D11State_ApplyPending.
void D3D11State_SendBindings(int textureSlots) {
    ID3D11DeviceContext& context = *d3d11.context;
    SendVertexBuffer();
    context.IASetIndexBuffer(bound.indexBuffer, bound.indexFormat, 0);
    context.IASetInputLayout(bound.inputLayout);
    context.IASetPrimitiveTopology(state.topology);
    context.VSSetShader(bound.vertexShader);
    context.GSSetShader(bound.geometryShader);
    context.PSSetShader(bound.pixelShader);
    context.OMSetBlendState(state.blend.current, d3d11BlendFactor, d3d11SampleMask);
    context.OMSetDepthStencilState(state.depthStencil.current, 0);
    context.RSSetState(state.rasterizer.current);
    // One call for each slot, because every sampler pointer sits inside its own D3D11StateObject
    // and they don't form an array. `textureSlots` must not exceed the 16 samplers.
    for (int slot = 0; slot < textureSlots; ++slot) context.PSSetSamplers(slot, 1, &state.samplers[slot].current);
    context.PSSetShaderResources(0, textureSlots, bound.resources.data());
    // The context may still have the targets of the foreign draw. If the cached ones don't go
    // together, those are unbound rather than kept.
    if (!D3D11State_BindRenderTargets()) context.OMSetRenderTargets(0, nullptr, nullptr);
    context.RSSetViewports(1, &state.viewport);
}

int D3D11State_ApplyAll() {
    // Comes first because it draws the waiting batch and chooses the state objects that
    // D3D11State_SendBindings then sends.
    if (D3D11State_ApplyBaseState() < 0) return -1;
    D3D11State_SendBindings(d3d11SamplerCount);

    D3D11ShaderConstants& all = d3d11Constants;
    for (D3D11ConstantBuffer* constants : all.All()) {
        // Forces the upload of values that haven't changed.
        constants->dirty = true;
        D3D11_FlushConstantBuffer(*constants);
    }
    // The position in each list is the constant slot, 0 to 3, and must agree with the registers
    // that the shaders declare.
    ID3D11Buffer* const ofVertices[] = {all.common.buffer, all.vertexBase.buffer, all.vertexShadow.buffer,
                                        all.localMatrices.buffer};
    D3D11ConstantBuffer* const ofPixels[] = {&all.common, &all.pixelBase, &all.pixelShadow, &all.filter};
    // The cache already names these buffers, so without the flag BindRange would send nothing. The
    // former value is restored afterwards, since the caller may itself be reapplying.
    const bool wasReapplying = std::exchange(d3d11BackEnd.reapplying, true);
    D3D11State_SetVSConstantBuffers(0, ofVertices);
    D3D11State_SetPSConstantBufferObjects(0, ofPixels);
    d3d11BackEnd.reapplying = wasReapplying;
    d3d11BackEnd.MarkStateChanged();
    return 0;
}

}  // namespace qz
