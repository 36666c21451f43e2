/*
 * Checks what a program sets through Direct3D 9, keeps it, and turns it into the card's own state.
 * Targets, viewport, textures, samplers, shaders and constants go into state_ as they are set,
 * while render states, texture stages, matrices, material and lights wait in settings_ until
 * Translate reads them. The draw methods here hand Draw a small function; Draw checks the type and
 * format, calls Translate, and then lets that function pass state_ and the vertices to the card.
 * Where no shader is set, Translate has the fixed stages work on state_ from settings_. Render
 * target 0 must be set before depth is used, because UsableDepthSurface compares with it.
 */
#include "d3d9_pipeline.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace win::d3d9 {

namespace {

constexpr D3DMATRIX identity{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// The render states of a new device that aren't 0.
constexpr std::pair<D3DRENDERSTATETYPE, DWORD> firstRenderStates[] = {
    {D3DRS_FILLMODE, D3DFILL_SOLID},
    {D3DRS_SHADEMODE, D3DSHADE_GOURAUD},
    {D3DRS_ZWRITEENABLE, 1},
    {D3DRS_SRCBLEND, D3DBLEND_ONE},
    {D3DRS_DESTBLEND, D3DBLEND_ZERO},
    {D3DRS_CULLMODE, D3DCULL_CCW},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
    {D3DRS_FOGEND, std::bit_cast<DWORD>(1.0F)},
    {D3DRS_FOGDENSITY, std::bit_cast<DWORD>(1.0F)},
    {D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
    {D3DRS_LIGHTING, 1},
    {D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_COLOR1},
    {D3DRS_SPECULARMATERIALSOURCE, D3DMCS_COLOR2},
    {D3DRS_BLENDOP, D3DBLENDOP_ADD},
    {D3DRS_SRCBLENDALPHA, D3DBLEND_ONE},
    {D3DRS_DESTBLENDALPHA, D3DBLEND_ZERO},
    {D3DRS_BLENDOPALPHA, D3DBLENDOP_ADD},
};

// The banks of registers, as slots of constants.
enum Bank { floats, ints, bools };
// The bytes of one register, indexed by Bank: a float or int register holds four numbers of 4
// bytes, a bool register a single BOOL. With the counts below, the vertex floats take 256 * 16 =
// 4096 bytes, the pixel floats 224 * 16 = 3584, the ints 256 and the bools 64.
constexpr size_t registerBytes[] = {16, 16, 4};
constexpr size_t vertexFloatRegisters = 256, pixelFloatRegisters = 224, otherRegisters = 16;
using Banks = decltype(gpu::State::vertexConstants);

// The program's three banks and the layer's own constants share one array, each in its slot. The
// size of a buffer made here is also the limit that WriteRegisters checks against, so no count of
// registers is kept elsewhere.
Banks MakeBanks(size_t floatRegisters, std::shared_ptr<gpu::Buffer> layerConstants) {
    Banks banks;
    for (const Bank bank : {floats, ints, bools}) {
        banks[bank] = gpu::Buffer::Create((bank == floats ? floatRegisters : otherRegisters) * registerBytes[bank]);
    }
    banks[layerConstantSlot] = std::move(layerConstants);
    return banks;
}

// Refuses a range that runs past the end of its bank and then writes nothing at all. For the
// vertex floats, 6 registers from 250 end at 4000 + 96 = 4096 and fit; 7 end at 4112 and fail.
HRESULT WriteRegisters(Banks& banks, Bank bank, UINT first, const void* values, UINT registers) {
    const size_t offset = first * registerBytes[bank], size = registers * registerBytes[bank];
    if (offset + size > banks[bank]->Bytes().size()) return D3DERR_INVALIDCALL;
    banks[bank]->Write(offset, values, size);
    return D3D_OK;
}

// Vertex shaders read no textures, so what is set for them is dropped.
HRESULT SetForVertices(DWORD sampler) { return Checked(sampler - D3DVERTEXTEXTURESAMPLER0 < 4); }

// For enumerations of Direct3D whose first valid number is 1, so that 0 is refused too.
constexpr bool IsFromOneTo(DWORD value, DWORD last) { return value >= 1 && value <= last; }

// Builds the whole sampler from the raw states, as one field of it can depend on several of them:
// the anisotropy counts only with the matching filter for shrinking. The address modes are cast
// unchecked, so the states must have passed SetSamplerState or come from the constructor.
gpu::Sampler ToSampler(std::span<const DWORD> states, DWORD mostAnisotropy) {
    // Anisotropic is numbered above linear, so the comparisons below count it as linear too. The
    // filter between mip levels knows nothing above linear and is cut off there. SetSamplerState
    // lets any number through for the anisotropy, hence the clamp: with a limit of 16, a 0 becomes
    // 1 and 64 becomes 16.
    const bool isAnisotropic = states[D3DSAMP_MINFILTER] == D3DTEXF_ANISOTROPIC;
    return {.shrinksLinear = states[D3DSAMP_MINFILTER] >= D3DTEXF_LINEAR,
            .enlargesLinear = states[D3DSAMP_MAGFILTER] >= D3DTEXF_LINEAR,
            .mipFilter = static_cast<gpu::MipFilter>(std::min(states[D3DSAMP_MIPFILTER], D3DTEXF_LINEAR)),
            .u = static_cast<gpu::Address>(states[D3DSAMP_ADDRESSU]),
            .v = static_cast<gpu::Address>(states[D3DSAMP_ADDRESSV]),
            .w = static_cast<gpu::Address>(states[D3DSAMP_ADDRESSW]),
            .anisotropy = isAnisotropic ? std::clamp<int>(states[D3DSAMP_MAXANISOTROPY], 1, mostAnisotropy) : 1};
}

// The casts rely on Allows, which has let through only factors and operations in the known range.
gpu::Blend ToBlend(std::span<const DWORD> render) {
    if (!render[D3DRS_ALPHABLENDENABLE]) return {};
    const auto equation = [&](DWORD source, DWORD target, DWORD operation) {
        return gpu::Equation{static_cast<gpu::Factor>(render[source]), static_cast<gpu::Factor>(render[target]),
                             static_cast<gpu::Operation>(render[operation])};
    };
    const gpu::Equation color = equation(D3DRS_SRCBLEND, D3DRS_DESTBLEND, D3DRS_BLENDOP);
    // Without separate blending, alpha follows the color's equation, whatever the states for alpha
    // hold. They stay stored and count again once the state is switched on.
    if (!render[D3DRS_SEPARATEALPHABLENDENABLE]) return {true, color, color};
    return {true, color, equation(D3DRS_SRCBLENDALPHA, D3DRS_DESTBLENDALPHA, D3DRS_BLENDOPALPHA)};
}

// How many steps lie between the depths 0 and 1.
float DepthSteps(const gpu::Surface& surface) {
    // Turns a bias given as a fraction of the depth range into steps of the surface at hand. A
    // bias of 1/65536 is 1 step with 16 bits, but 256 steps with 24.
    return surface.texture->Description().format == gpu::Format::Depth16 ? 1 << 16 : 1 << 24;
}

// Direct3D 9 has a pixel's middle at whole coordinates, where the card has its corner. Texels need exactly half a
// pixel. But the edges of a box then run through the middles of pixels, where drivers differ; a little less puts them
// inside. Lines that end between two pixels need a little more for that.
float PixelShift(gpu::Topology topology, const VertexFormat& format) {
    // 17/32 is 1/32 more than half a pixel, and the 7/16 below is 1/16 less.
    if (topology == gpu::Topology::Lines || topology == gpu::Topology::LineStrip) return 17.0F / 32;
    // The comparison needs the topologies of triangles to be numbered after those of points and
    // lines. Triangles without a first set of texture coordinates get the smaller shift, since
    // they have no texels to hit; points and textured triangles get exactly half.
    return topology >= gpu::Topology::Triangles && format.coordinateSizes[0] == 0 ? 7.0F / 16 : 0.5F;
}

// How many vertices, or indices, the primitives use up. In a strip or fan each triangle after the
// first adds just one, so 10 triangles take 30 in a list and 12 in a strip. The default stands for
// strips and fans alike; other types are turned away by Draw.
size_t CountVertices(DWORD type, size_t primitives) {
    switch (type) {
        case D3DPT_POINTLIST:
            return primitives;
        case D3DPT_LINELIST:
            return 2 * primitives;
        case D3DPT_LINESTRIP:
            return primitives + 1;
        case D3DPT_TRIANGLELIST:
            return 3 * primitives;
        default:
            return primitives + 2;
    }
}

// Describes memory of the program's as count elements, each stride bytes after the last. The size
// follows from the arguments alone, so the caller must really own count * stride bytes there.
gpu::Elements InMemory(const void* first, size_t count, size_t stride) {
    return {{static_cast<const uint8_t*>(first), count * stride}, stride};
}

}  // namespace

// The state of a new device. Stage 0 multiplies its texture with the current color and takes alpha
// from the texture; the later stages are disabled. Each stage reads the texture coordinates of its
// own number.
Settings::Settings() : world(identity), view(identity), projection(identity) {
    for (const auto& [state, value] : firstRenderStates) render[state] = value;
    textureMatrices.fill(identity);
    for (DWORD i = 0; i < stageCount; ++i) {
        auto& stage = stages[i];
        stage[D3DTSS_COLOROP] = i == 0 ? D3DTOP_MODULATE : D3DTOP_DISABLE;
        stage[D3DTSS_ALPHAOP] = i == 0 ? D3DTOP_SELECTARG1 : D3DTOP_DISABLE;
        stage[D3DTSS_COLORARG1] = stage[D3DTSS_ALPHAARG1] = D3DTA_TEXTURE;
        stage[D3DTSS_COLORARG2] = stage[D3DTSS_ALPHAARG2] = stage[D3DTSS_RESULTARG] = D3DTA_CURRENT;
        stage[D3DTSS_TEXCOORDINDEX] = i;
    }
}

// The three banks must exist before the first constant is set, because WriteRegisters asks the
// bank for its size.
Pipeline::Pipeline() {
    state_.vertexConstants = MakeBanks(vertexFloatRegisters, MakeVertexConstants());
    state_.pixelConstants = MakeBanks(pixelFloatRegisters, MakePixelConstants());
    for (auto& sampler : samplers_) {
        sampler[D3DSAMP_ADDRESSU] = sampler[D3DSAMP_ADDRESSV] = sampler[D3DSAMP_ADDRESSW] = D3DTADDRESS_WRAP;
        sampler[D3DSAMP_MAGFILTER] = sampler[D3DSAMP_MINFILTER] = D3DTEXF_POINT;
    }
    // At this point all samplers hold the same states, so the first one speaks for all. The limit
    // of 1 changes nothing, as point filtering uses no anisotropy.
    state_.samplers.fill(ToSampler(samplers_[0], 1));
}

// Targets

HRESULT Pipeline::SetRenderTarget(DWORD slot, IDirect3DSurface9* surface) {
    // Null empties a slot, except for slot 0, which must keep a target: the viewport and the depth
    // surface are measured against it.
    const auto* target = static_cast<Surface*>(surface);
    const bool isValid = target ? target->Description().Usage & D3DUSAGE_RENDERTARGET : slot != 0;
    if (slot >= gpu::targetSlots || !isValid) return D3DERR_INVALIDCALL;
    state_.targets[slot] = target ? target->OnCard() : gpu::Surface();
    // A new main target brings a viewport that covers it whole, so a program that wants a smaller
    // one must set it after the target. The target can't be null here, since null was refused for
    // slot 0.
    if (slot == 0) state_.viewport = {target->Area()};
    return D3D_OK;
}

// Accepts a surface of any size; whether it suits the target is asked at each use, so target and
// depth surface may be set in either order.
HRESULT Pipeline::SetDepthStencilSurface(IDirect3DSurface9* surface) {
    auto* depthSurface = static_cast<Surface*>(surface);
    if (surface && !(depthSurface->Description().Usage & D3DUSAGE_DEPTHSTENCIL)) return D3DERR_INVALIDCALL;
    depthSurface_ = Share(depthSurface);
    // Translate fills this in again for the next draw. Emptying it keeps the state from holding on
    // to the previous surface until then.
    state_.depthSurface = {};
    return D3D_OK;
}

// Shares the surface once more, so the caller gets a reference of its own to release. Without a
// depth surface the result is null and the call fails with D3DERR_NOTFOUND.
HRESULT Pipeline::GetDepthStencilSurface(IDirect3DSurface9** surface) {
    return Give(Share(depthSurface_.get()), surface, D3DERR_NOTFOUND);
}

// The depth surface if it can go with render target 0, otherwise null, and callers then do without
// depth. It needs as many samples as the target and must cover it: for a target of 1280 x 720, a
// depth surface of 1280 x 1024 will do, one of 1024 x 768 won't. The pointer leads into the bound
// surface, so it should be used before another one is set.
const gpu::Surface* Pipeline::UsableDepthSurface() const {
    if (!depthSurface_) return nullptr;
    const gpu::Surface &target = state_.targets[0], &depth = depthSurface_->OnCard();
    const bool hasSameSamples = target.texture->Description().samples == depth.texture->Description().samples;
    return hasSameSamples && gpu::LiesWithin(target.Area(), depth.Area()) ? &depth : nullptr;
}

HRESULT Pipeline::SetViewport(const D3DVIEWPORT9* viewport) {
    const auto [x, y, width, height, nearDepth, farDepth] = *viewport;
    const RECT target = state_.targets[0].Area();
    // Added in 64 bits, because the sums could wrap in 32: x = 0xFFFFFFFF with a width of 2 would
    // come out as 1 and pass.
    if (int64_t{x} + width > target.right || int64_t{y} + height > target.bottom) return D3DERR_INVALIDCALL;
    if (MustFail("IDirect3DDevice9::SetViewport")) return D3DERR_INVALIDCALL;
    const RECT area{static_cast<LONG>(x), static_cast<LONG>(y), static_cast<LONG>(x + width),
                    static_cast<LONG>(y + height)};
    state_.viewport = {area, nearDepth, farDepth};
    return D3D_OK;
}

// Clears the given rectangles, or the whole viewport when there are none, and cuts each to the
// viewport. A lost device reports success without touching anything.
HRESULT Pipeline::Clear(DWORD count, const RECT* rectangles, DWORD flags, D3DCOLOR color, float depth, DWORD) {
    if (IsLost()) return D3D_OK;
    const RECT& viewport = state_.viewport.area;
    // A depth surface that doesn't suit the target is passed over silently, and the colors are
    // still cleared.
    const gpu::Surface* depthSurface = flags & D3DCLEAR_ZBUFFER ? UsableDepthSurface() : nullptr;
    for (const RECT& rectangle : count > 0 && rectangles ? std::span(rectangles, count) : std::span(&viewport, 1)) {
        const RECT area = gpu::Overlap(rectangle, viewport);
        if (gpu::IsEmpty(area)) continue;
        // One color goes to all the slots that have a target, not just to the first.
        for (const gpu::Surface& target : state_.targets) {
            if (target.texture && (flags & D3DCLEAR_TARGET)) gpu::Clear(target, area, ToColor(color));
        }
        if (depthSurface) gpu::ClearDepth(*depthSurface, area, depth);
    }
    return D3D_OK;
}

// The flag is set whatever it was before, so a second BeginScene fails but leaves the scene open,
// and a second EndScene fails and leaves it closed. Draws don't look at it.
HRESULT Pipeline::BeginScene() { return Checked(!std::exchange(isInScene_, true)); }
HRESULT Pipeline::EndScene() { return Checked(std::exchange(isInScene_, false)); }

// States

// The numbers that go to the card as they are must be ones that it knows.
bool Pipeline::Allows(D3DRENDERSTATETYPE state, DWORD value) const {
    const DWORD abilities = capabilities_.PrimitiveMiscCaps;
    switch (state) {
        case D3DRS_FILLMODE:
            return IsFromOneTo(value, D3DFILL_SOLID);
        case D3DRS_CULLMODE:
            return IsFromOneTo(value, D3DCULL_CCW);
        case D3DRS_ZFUNC:
        case D3DRS_ALPHAFUNC:
            return IsFromOneTo(value, D3DCMP_ALWAYS);
        case D3DRS_SRCBLEND:
        case D3DRS_DESTBLEND:
        case D3DRS_SRCBLENDALPHA:
        case D3DRS_DESTBLENDALPHA:
            return IsFromOneTo(value, D3DBLEND_SRCALPHASAT);
        case D3DRS_BLENDOP:
        case D3DRS_BLENDOPALPHA:
            // Without the ability for blend operations, adding is the one operation left.
            return IsFromOneTo(value, abilities & D3DPMISCCAPS_BLENDOP ? D3DBLENDOP_MAX : D3DBLENDOP_ADD);
        case D3DRS_SEPARATEALPHABLENDENABLE:
            // Switching it off works on each card; switching it on needs the ability.
            return !value || (abilities & D3DPMISCCAPS_SEPARATEALPHABLEND);
        case D3DRS_FOGVERTEXMODE:
            // Here 0 is a valid mode, unlike in the enumerations above.
            return value <= D3DFOG_LINEAR;
        default:
            // The state is an index into the array of render states, so larger numbers must be
            // refused. The value itself isn't checked, and code that reads such a state has to
            // cope with whatever it finds.
            return state < settings_.render.size();
    }
}

HRESULT Pipeline::SetRenderState(D3DRENDERSTATETYPE state, DWORD value) {
    if (!Allows(state, value)) return D3DERR_INVALIDCALL;
    settings_.render[state] = value;
    return D3D_OK;
}

HRESULT Pipeline::SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value) {
    // Numbers from D3DVERTEXTEXTURESAMPLER0 on, 257 to 260, belong to vertex shaders and succeed
    // without effect. Others fail: below 257 the unsigned difference wraps to a huge number.
    if (sampler >= gpu::textureSlots) return SetForVertices(sampler);
    if (state >= samplers_[sampler].size()) return D3DERR_INVALIDCALL;
    // ToSampler casts the address modes straight to the card's, so they must be in range before
    // they are stored.
    if (state <= D3DSAMP_ADDRESSW && !IsFromOneTo(value, D3DTADDRESS_MIRRORONCE)) return D3DERR_INVALIDCALL;
    samplers_[sampler][state] = value;
    // Translated at once rather than at the draw, as a sampler depends on nothing but its own
    // states and the card's limit.
    state_.samplers[sampler] = ToSampler(samplers_[sampler], capabilities_.MaxAnisotropy);
    return D3D_OK;
}

HRESULT Pipeline::SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) {
    if (sampler >= gpu::textureSlots) return SetForVertices(sampler);
    // Keeps the texture on the card, not the Direct3D object. A texture in system memory has none
    // there, so setting it is like setting null.
    state_.textures[sampler] = texture ? BaseTexture::Of(texture)->OnCard() : nullptr;
    return D3D_OK;
}

HRESULT Pipeline::SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) {
    // The states kept end with D3DTSS_RESULTARG, and later ones are refused. The stage is held to
    // what the card reports.
    if (stage >= capabilities_.MaxTextureBlendStages || state > D3DTSS_RESULTARG) return D3DERR_INVALIDCALL;
    // Sending a stage's result to the temporary register needs an ability of its own.
    if (state == D3DTSS_RESULTARG && !(capabilities_.PrimitiveMiscCaps & D3DPMISCCAPS_TSSARGTEMP))
        return D3DERR_INVALIDCALL;
    settings_.stages[stage][state] = value;
    return D3D_OK;
}

HRESULT Pipeline::SetTransform(DWORD which, const D3DMATRIX* matrix) {
    if (which == D3DTS_WORLD) {
        settings_.world = *matrix;
    } else if (which == D3DTS_VIEW) {
        settings_.view = *matrix;
    } else if (which == D3DTS_PROJECTION) {
        settings_.projection = *matrix;
    } else if (which - D3DTS_TEXTURE0 < stageCount) {
        settings_.textureMatrices[which - D3DTS_TEXTURE0] = *matrix;
    } else {
        return D3DERR_INVALIDCALL;
    }
    return D3D_OK;
}

HRESULT Pipeline::SetMaterial(const D3DMATERIAL9* material) {
    settings_.material = *material;
    return D3D_OK;
}

HRESULT Pipeline::GetMaterial(D3DMATERIAL9* material) {
    *material = settings_.material;
    return D3D_OK;
}

// A type outside the three known ones is refused before anything is stored. An index that hasn't
// been used gets a new entry; for a known one the light is replaced, and whether it is on stays as
// it was.
HRESULT Pipeline::SetLight(DWORD index, const D3DLIGHT9* light) {
    if (!IsFromOneTo(light->Type, D3DLIGHT_DIRECTIONAL)) return D3DERR_INVALIDCALL;
    settings_.lights[index].light = *light;
    return D3D_OK;
}

HRESULT Pipeline::LightEnable(DWORD index, BOOL enable) {
    // Switching on an unknown light makes an entry for it. Switching one off doesn't, so the map
    // doesn't grow from programs that turn off lights they never set.
    if (enable || settings_.lights.contains(index)) settings_.lights[index].enabled = enable;
    return D3D_OK;
}

// Shaders

HRESULT Pipeline::SetVertexShader(IDirect3DVertexShader9* shader) {
    // The choice is kept apart from state_, since Translate hands state_ to the fixed stage when
    // this is null. The code is shared, so it lives on here after the program has released the
    // shader object.
    vertexShader_ = shader ? static_cast<VertexShader*>(shader)->code : nullptr;
    state_.vertexShader = vertexShader_;
    return D3D_OK;
}

HRESULT Pipeline::SetPixelShader(IDirect3DPixelShader9* shader) {
    pixelShader_ = shader ? static_cast<PixelShader*>(shader)->code : nullptr;
    state_.pixelShader = pixelShader_;
    return D3D_OK;
}

// These six write straight into the buffers that state_ holds, so Translate has nothing to do for
// them. first and registers count whole registers, not numbers: 2 float registers are 8 floats.
HRESULT Pipeline::SetVertexShaderConstantF(UINT first, const float* values, UINT registers) {
    return WriteRegisters(state_.vertexConstants, floats, first, values, registers);
}
HRESULT Pipeline::SetVertexShaderConstantI(UINT first, const int* values, UINT registers) {
    return WriteRegisters(state_.vertexConstants, ints, first, values, registers);
}
HRESULT Pipeline::SetVertexShaderConstantB(UINT first, const BOOL* values, UINT registers) {
    return WriteRegisters(state_.vertexConstants, bools, first, values, registers);
}
HRESULT Pipeline::SetPixelShaderConstantF(UINT first, const float* values, UINT registers) {
    return WriteRegisters(state_.pixelConstants, floats, first, values, registers);
}
HRESULT Pipeline::SetPixelShaderConstantI(UINT first, const int* values, UINT registers) {
    return WriteRegisters(state_.pixelConstants, ints, first, values, registers);
}
HRESULT Pipeline::SetPixelShaderConstantB(UINT first, const BOOL* values, UINT registers) {
    return WriteRegisters(state_.pixelConstants, bools, first, values, registers);
}

// Vertices

HRESULT Pipeline::SetFVF(DWORD fvf) {
    if (fvf == 0) return D3D_OK;  // names no format, and leaves a declaration in force
    // Each code is worked out once. One that names no usable format is remembered as empty, so it
    // fails again without another attempt, and the format set before stays in force.
    const auto [place, isNew] = formatsByFvf_.try_emplace(fvf);
    if (isNew) place->second = VertexFormat::OfFvf(fvf);
    if (place->second) vertexFormat_ = *place->second;
    return Checked(place->second.has_value());
}

HRESULT Pipeline::SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) {
    vertexFormat_ = declaration ? static_cast<VertexDeclaration*>(declaration)->format : VertexFormat();
    return D3D_OK;
}

// Only stream 0 exists here. Offset and stride are stored unchecked; DrawIndexedPrimitive compares
// them with the size of the buffer when it draws.
HRESULT Pipeline::SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) {
    if (stream != 0) return D3DERR_INVALIDCALL;
    vertices_ = {buffer ? static_cast<VertexBuffer*>(buffer)->contents : nullptr, offset, stride};
    return D3D_OK;
}

HRESULT Pipeline::SetIndices(IDirect3DIndexBuffer9* buffer) {
    const auto* indices = static_cast<IndexBuffer*>(buffer);
    // The size of an index takes the place of the stride, so one check serves both streams in
    // DrawIndexedPrimitive.
    indices_ = indices ? Stream{indices->contents, 0, indices->indexSize} : Stream();
    return D3D_OK;
}

// Draws

void Pipeline::Translate(gpu::Topology topology) {
    const auto& render = settings_.render;
    state_.layout = vertexFormat_.layout;
    state_.pixelShift = PixelShift(topology, vertexFormat_);
    state_.flatColors = render[D3DRS_SHADEMODE] == D3DSHADE_FLAT;
    state_.blend = ToBlend(render);

    // Null when depth is switched off or the surface doesn't suit the target. The draw then goes
    // ahead with no depth surface, test or bias.
    const gpu::Surface* depthSurface = render[D3DRS_ZENABLE] ? UsableDepthSurface() : nullptr;
    state_.depthSurface = depthSurface ? *depthSurface : gpu::Surface();
    state_.depthTest = {depthSurface != nullptr, render[D3DRS_ZWRITEENABLE] != 0,
                        static_cast<gpu::Comparison>(render[D3DRS_ZFUNC])};
    state_.raster = {
        .fill = static_cast<gpu::Fill>(render[D3DRS_FILLMODE]),
        .cull = static_cast<gpu::Cull>(render[D3DRS_CULLMODE]),
        .depthBias = depthSurface ? settings_.RenderFloat(D3DRS_DEPTHBIAS) * DepthSteps(*depthSurface) : 0};

    // Each fixed stage is told whether the other one is fixed as well. When the program has set
    // both shaders, neither is called.
    if (!vertexShader_) fixedVertices_.Apply(settings_, vertexFormat_, !pixelShader_, state_);
    if (!pixelShader_) fixedPixels_.Apply(settings_, !vertexShader_, state_);
    // Written for a program's own pixel shader too, not only for the fixed one.
    WritePixelConstants(settings_, *state_.pixelConstants[layerConstantSlot]);
}

template <class Function>
HRESULT Pipeline::Draw(DWORD type, UINT primitives, Function draw) {
    // Must come first: the type is cast to a topology below, and CountVertices would take an
    // unknown one for a strip.
    if (!IsFromOneTo(type, D3DPT_TRIANGLEFAN)) return D3DERR_INVALIDCALL;
    // Nothing to draw counts as success, even when no vertex format is set.
    if (primitives == 0 || IsLost() || gpu::IsEmpty(state_.viewport.area)) return D3D_OK;
    if (!vertexFormat_.layout) {
        gpu::ReportError("Direct3D 9 is to draw vertices without knowing their format.");
        return D3DERR_INVALIDCALL;
    }
    const auto topology = static_cast<gpu::Topology>(type);
    Translate(topology);
    draw(topology, CountVertices(type, primitives));
    return D3D_OK;
}

HRESULT Pipeline::DrawPrimitiveUP(DWORD type, UINT primitives, const void* vertices, UINT stride) {
    // The lambda is called before Draw returns, so it may refer to the arguments.
    return Draw(type, primitives, [&](gpu::Topology topology, size_t count) {
        gpu::Draw(state_, topology, InMemory(vertices, count, stride), 0, count);
    });
}

HRESULT Pipeline::DrawIndexedPrimitiveUP(DWORD type, UINT lowestIndex, UINT vertexCount, UINT primitives,
                                         const void* indices, D3DFORMAT indexFormat, const void* vertices,
                                         UINT stride) {
    // Size 0 marks a format that isn't one for indices. Going on would describe elements of no
    // bytes.
    if (IndexSize(indexFormat) == 0) return D3DERR_INVALIDCALL;
    return Draw(type, primitives, [&](gpu::Topology topology, size_t count) {
        // Indices count from the start of the vertices, not from lowestIndex, so the memory
        // described must reach to the end of the range: with a lowest index of 4 and 8 vertices it
        // holds 12.
        gpu::DrawIndexed(state_, topology, InMemory(vertices, size_t{lowestIndex} + vertexCount, stride),
                         InMemory(indices, count, IndexSize(indexFormat)), 0, count);
    });
}

HRESULT Pipeline::DrawIndexedPrimitive(DWORD type, int baseVertex, UINT lowestIndex, UINT vertexCount, UINT firstIndex,
                                       UINT primitives) {
    // Leaves before the buffers are checked, so an empty draw succeeds without any.
    if (primitives == 0) return D3D_OK;
    // Whether a stream has a buffer, and the buffer reaches to the end of count elements. With an
    // offset of 32 and a stride of 16, 10 elements need 32 + 160 = 192 bytes.
    const auto holds = [](const Stream& stream, int64_t count) {
        return stream.buffer && count >= 0 && stream.offset + count * stream.stride <= stream.buffer->Bytes().size();
    };
    // The sum is made in 64 bits with a sign, as the base may be negative: -4 + 4 + 8 still asks
    // for 8 vertices, while a sum below 0 fails.
    if (!holds(vertices_, int64_t{baseVertex} + lowestIndex + vertexCount)) return D3DERR_INVALIDCALL;
    // An unknown type is counted like a strip here; if it passes, Draw refuses it.
    if (!holds(indices_, firstIndex + CountVertices(type, primitives))) return D3DERR_INVALIDCALL;
    return Draw(type, primitives, [&](gpu::Topology topology, size_t count) {
        gpu::DrawIndexed(state_, topology, gpu::Elements::Of(*vertices_.buffer, vertices_.offset, vertices_.stride),
                         gpu::Elements::Of(*indices_.buffer, 0, indices_.stride), firstIndex, count, baseVertex);
    });
}

}  // namespace win::d3d9
