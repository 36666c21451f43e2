/*
 * Before a draw, looks up or creates the Direct3D object for each description flagged dirty and
 * sets it on the context. Common descriptions share objects kept in one table for each kind of
 * state, while a rare one is owned by its group and dropped at the next choice. The groups borrow
 * what the tables own, so releasing clears the groups before the tables. When creation fails, the
 * context keeps the state it had.
 */
#include <algorithm>
#include <vector>

#include "QzD3D11State.h"
#include "QzLog.h"

// The objects that the descriptions in the state cache become.
namespace qz {

using namespace win;

namespace {

D3D11StateCache& state = d3d11State;

// The objects of common descriptions are kept as long as the device. A program uses a handful.
template <class Description, class Object>
class ObjectTable {
public:
    // Keeps the pointer alone, so the name must outlive the table, as a string literal does.
    constexpr explicit ObjectTable(const char16_t* name) : name_(name) {}

    // Gives the group its object. Without one it logs the failure, naming `place` for a description that isn't common.
    bool Choose(D3D11StateObject<Description, Object>& group, const Description& description, bool isCommon,
                const char16_t* place = u"１") {
        // Also clears `dirty`, so a failed creation isn't tried again before each draw, but when
        // the group is next marked. `description` may refer to the group's own, which Forget
        // therefore has to leave intact.
        Forget(group);
        if (isCommon) {
            group.current = FindOrMake(description);
        } else if (group.oneOff.Create(&description)) {
            group.current = group.oneOff;
        }
        if (!group.current) AddErrorLogFormatUtf16(u"%s の作成に失敗しました　箇所%s", name_, isCommon ? u"２" : place);
        return group.current != nullptr;
    }

    static void Forget(D3D11StateObject<Description, Object>& group) {
        group.dirty = false;
        group.current = nullptr;
        group.oneOff = {};
    }

    void Clear() { objects_.clear(); }

private:
    using Entry = std::pair<Description, D3D11Ptr<Object>>;

    Object* FindOrMake(const Description& description) {
        // Compares whole descriptions one after another, which is quick enough for a handful.
        const auto found = std::ranges::find(objects_, description, &Entry::first);
        if (found != objects_.end()) return found->second;
        D3D11Ptr<Object> object;
        // The pointer given out stays valid when the vector grows, because it leads to the object
        // and not to the entry. A failure adds no entry.
        return object.Create(&description) ? objects_.emplace_back(description, std::move(object)).second.Get()
                                           : nullptr;
    }

    const char16_t* const name_;
    std::vector<Entry> objects_;
};

ObjectTable<D3D11_BLEND_DESC, ID3D11BlendState> blendObjects(u"ID3D11BlendState");
ObjectTable<D3D11_DEPTH_STENCIL_DESC, ID3D11DepthStencilState> depthStencilObjects(u"ID3D11DepthStencilState");
ObjectTable<D3D11_RASTERIZER_DESC, ID3D11RasterizerState> rasterizerObjects(u"ID3D11RasterizerState");
ObjectTable<D3D11_SAMPLER_DESC, ID3D11SamplerState> samplerObjects(u"ID3D11SamplerState");

D3D11_BLEND_DESC DescribeBlend(const BlendRow& row) {
    const auto factor = [](BlendFactor value) { return static_cast<D3D11_BLEND>(value); };
    const auto operation = [](BlendOperation value) { return static_cast<D3D11_BLEND_OP>(value); };
    D3D11_BLEND_DESC description;
    // All eight targets get the same blending, so it makes no difference whether they are blended
    // independently. The enums are cast, so their values must be those of Direct3D.
    std::ranges::fill(
        description.RenderTarget,
        D3D11_RENDER_TARGET_BLEND_DESC{row.enabled, factor(row.color.source), factor(row.color.destination),
                                       operation(row.color.operation), factor(row.alpha.source),
                                       factor(row.alpha.destination), operation(row.alpha.operation)});
    return description;
}

void D3D11State_ApplyBlendObject() {
    const auto& [index, custom, keepAlpha] = state.blendSetting;
    // No row means that the description in the cache is used as it stands.
    const std::optional<BlendRow> row = MakeBlendRow(index, custom, keepAlpha);
    // A custom blend can take many forms, so it becomes a one-off and doesn't make the table grow.
    const bool isChosen = row ? blendObjects.Choose(state.blend, DescribeBlend(*row), index != customBlendRow, u"３")
                              : blendObjects.Choose(state.blend, state.blend.description, false);
    if (isChosen) d3d11.context->OMSetBlendState(state.blend.current, d3d11BlendFactor, d3d11SampleMask);
}

void D3D11State_ApplyDepthStencilObject() {
    const D3D11_DEPTH_STENCIL_DESC& wanted = state.depthStencil.description;
    // Has the three depth fields and defaults for the rest. A description equal to it uses no
    // stencil and counts as common.
    const D3D11_DEPTH_STENCIL_DESC withoutStencil{wanted.DepthEnable, wanted.DepthWriteMask, wanted.DepthFunc};
    if (depthStencilObjects.Choose(state.depthStencil, wanted, wanted == withoutStencil)) {
        d3d11.context->OMSetDepthStencilState(state.depthStencil.current, 0);
    }
}

void D3D11State_ApplyRasterizerObject() {
    const D3D11_RASTERIZER_DESC& wanted = state.rasterizer.description;
    // Leaves out the depth bias among others. With a bias of 5 the description differs from this
    // one and gets a one-off, so that varying biases don't pile up in the table.
    const D3D11_RASTERIZER_DESC plain{.FillMode = wanted.FillMode,
                                      .CullMode = wanted.CullMode,
                                      .DepthClipEnable = wanted.DepthClipEnable,
                                      .MultisampleEnable = wanted.MultisampleEnable};
    if (rasterizerObjects.Choose(state.rasterizer, wanted, wanted == plain)) {
        d3d11.context->RSSetState(state.rasterizer.current);
    }
}

bool IsCommon(const D3D11_SAMPLER_DESC& wanted) {
    const UINT anisotropy = wanted.MaxAnisotropy;
    const D3D11_SAMPLER_DESC plain{wanted.Filter, wanted.AddressU, wanted.AddressV, wanted.AddressW, 0, anisotropy};
    // Keeps the table small: of the 16 possible degrees of anisotropy, three are kept. A sampler
    // with 4 gets an object of its own, as does one with a mip bias.
    return wanted == plain && (anisotropy == 1 || anisotropy == 2 || anisotropy == 16);
}

void D3D11State_ApplySamplerObjects() {
    state.anySamplerDirty = false;
    for (UINT slot = 0; auto& sampler : state.samplers) {
        // Choose clears the slot's flag. Slots with equal common descriptions end up sharing one
        // object.
        if (sampler.dirty && samplerObjects.Choose(sampler, sampler.description, IsCommon(sampler.description))) {
            d3d11.context->PSSetSamplers(slot, 1, &sampler.current);
        }
        ++slot;
    }
}

void ApplyDirtyObjects() {
    if (state.anySamplerDirty) D3D11State_ApplySamplerObjects();
    if (state.rasterizer.dirty) D3D11State_ApplyRasterizerObject();
    if (state.depthStencil.dirty) D3D11State_ApplyDepthStencilObject();
    if (state.blend.dirty) D3D11State_ApplyBlendObject();
}

}  // namespace

void D3D11State_ApplyPending() {
    ApplyDirtyObjects();
    for (D3D11ConstantBuffer* constants : d3d11Constants.All()) D3D11_FlushConstantBuffer(*constants);
}

int D3D11State_ApplyBaseState() {
    if (!D3D11Dev_Exists()) return -1;
    // The batch was collected under the present state, so it is drawn before anything here
    // changes.
    d3d11BackEnd.FlushDrawBatch();
    // The cache has no place for these three stages, so they are emptied. A hull shader left
    // behind by other code would make ordinary triangle draws invalid.
    d3d11.context->HSSetShader(nullptr);
    d3d11.context->DSSetShader(nullptr);
    d3d11.context->CSSetShader(nullptr);
    for (auto& sampler : state.samplers) sampler.dirty = true;
    // The samplers need both flags: this one opens the pass, and their own select the slots.
    // Common objects are found in the tables again, so this mostly resends them.
    state.anySamplerDirty = state.rasterizer.dirty = state.depthStencil.dirty = state.blend.dirty = true;
    ApplyDirtyObjects();
    return 0;
}

void D3D11State_ReleaseObjects() {
    // The groups go first, as their `current` would otherwise point to objects that the tables
    // have released. Their flags end up false, so D3D11State_ApplyBaseState has to run before
    // unchanged descriptions get objects again.
    for (auto& sampler : state.samplers) samplerObjects.Forget(sampler);
    rasterizerObjects.Forget(state.rasterizer);
    depthStencilObjects.Forget(state.depthStencil);
    blendObjects.Forget(state.blend);
    samplerObjects.Clear();
    rasterizerObjects.Clear();
    depthStencilObjects.Clear();
    blendObjects.Clear();
}

}  // namespace qz
