/*
 * Implements buffers, 2D and 3D textures and the views on them. A Texture2D lives in one of two
 * places: a staging texture has its bytes in `memory_` and a null `texture`, any other has a gpu
 * texture and an empty `memory_`. Create settles this, and Map, Write and CopyFrom branch on it.
 * Sizes and positions pass through Limited before they become int, and updates and copies are
 * checked against the texture before data moves. A creation that can't be met gives an empty
 * Reference, while a bad update or copy is reported and skipped.
 */
#include "d3d11_resources.h"

#include "d3d11_formats.h"
#include "gpu_area.h"
#include "gpu_draw.h"

namespace win::d3d11 {

namespace {

// A number too large for an int becomes one that is too large for every texture.
int Limited(UINT number) { return static_cast<int>(std::min<UINT>(number, 1 << 29)); }

// Leaves out `front` and `back`, which Texture3D::Update reads itself.
RECT AreaOf(const D3D11_BOX& box) {
    return {Limited(box.left), Limited(box.top), Limited(box.right), Limited(box.bottom)};
}

// The part of the description that both kinds of texture have. Nothing when the format doesn't serve those bindings.
template <class Description>
std::optional<gpu::TextureDescription> Translate(const Description& wanted, UINT depth) {
    UINT needed = D3D11_FORMAT_SUPPORT_TEXTURE2D;
    if (wanted.BindFlags & D3D11_BIND_RENDER_TARGET) needed |= D3D11_FORMAT_SUPPORT_RENDER_TARGET;
    if (wanted.BindFlags & D3D11_BIND_DEPTH_STENCIL) needed |= D3D11_FORMAT_SUPPORT_DEPTH_STENCIL;
    // All needed bits must be there, not just one. A format that passes has a row in the table, so
    // the optional below can be read unchecked.
    if ((SupportOf(wanted.Format) & needed) != needed) return std::nullopt;
    gpu::TextureDescription result = {*TextureFormatOf(wanted.Format), Limited(wanted.Width), Limited(wanted.Height),
                                      Limited(depth)};
    // A count of 0 asks for the full chain of levels.
    result.levels =
        wanted.MipLevels ? Limited(wanted.MipLevels) : gpu::CountLevels(result.width, result.height, result.depth);
    return result;
}

// Staging textures don't go through gpu::Texture::Create, so their limits are checked here, before
// memory is set aside. They can't have several samples or a side of 0.
bool FitsInMemory(const gpu::TextureDescription& wanted) {
    return wanted.samples == 1 && std::min(wanted.width, wanted.height) > 0 &&
           std::max(wanted.width, wanted.height) <= gpu::LargestTexture(wanted.shape) &&
           wanted.levels <= gpu::CountLevels(wanted.width, wanted.height);
}

template <class Interface, class Texture>
Reference<Interface> ViewOf(Texture* owner, UINT binding, DXGI_FORMAT format, UINT level = 0, UINT face = 0) {
    const gpu::Subresource part = {Limited(level), Limited(face)};
    // The order matters. The owner is null when a cast failed, and a staging texture has no gpu
    // texture for Has. Create refuses staging textures with bind flags, so the binding test turns
    // them away before that pointer is used.
    if (!owner || !(owner->description.BindFlags & binding) || !CanView(owner->description.Format, format) ||
        !owner->texture->Has(part)) {
        return nullptr;
    }
    return Make<View<Interface>>(owner, gpu::Surface{owner->texture, part});
}

}  // namespace

Reference<Buffer> Buffer::Create(const D3D11_BUFFER_DESC& description, const D3D11_SUBRESOURCE_DATA* data) {
    auto created = Make<Buffer>();
    created->buffer = gpu::Buffer::Create(description.ByteWidth);
    created->isDynamic = description.Usage == D3D11_USAGE_DYNAMIC;
    // Must come before Update, which writes through this pointer.
    if (!created->buffer) return nullptr;
    if (data) created->Update(nullptr, data->pSysMem);
    return created;
}

void Buffer::Update(const D3D11_BOX* box, const void* data) {
    if (!box) return buffer->Write(0, data, buffer->Bytes().size());
    // Only `left` and `right` count, as byte offsets: 16 and 48 write 32 bytes at offset 16. The
    // test also keeps the unsigned subtraction from wrapping when the box is reversed.
    if (box->left < box->right) buffer->Write(box->left, data, box->right - box->left);
}

Reference<Texture2D> Texture2D::Create(const D3D11_TEXTURE2D_DESC& description, const D3D11_SUBRESOURCE_DATA* data) {
    auto wanted = Translate(description, 1);
    // Arrays of other sizes aren't supported, and 6 slices are taken as the faces of a cube.
    if (!wanted || (description.ArraySize != 1 && description.ArraySize != 6)) return nullptr;
    wanted->shape = description.ArraySize == 6 ? gpu::Shape::Cube : gpu::Shape::Flat;
    wanted->samples = Limited(description.SampleDesc.Count);

    auto created = Make<Texture2D>();
    created->description = description;
    // The count must be the real one, never the 0 of the request, because Area and SurfaceOf
    // divide by it.
    created->description.MipLevels = wanted->levels;
    created->layout_ = gpu::LayoutOf(wanted->format);
    if (description.Usage != D3D11_USAGE_STAGING) {
        created->texture = gpu::Texture::Create(*wanted);
        if (!created->texture) return nullptr;
    } else {
        if (description.BindFlags || !FitsInMemory(*wanted)) return nullptr;
        for (UINT i = 0; i < created->CountSubresources(); ++i) {
            // The size is the bytes in a row of blocks times the number of such rows. It relies on
            // `description` and `layout_`, which are set above.
            created->memory_.emplace_back(created->PitchOf(i) * created->layout_.Blocks(created->Area(i).bottom));
        }
    }
    // `data` has one entry per subresource: the levels of the first face, then those of the next.
    for (UINT i = 0; data && i < created->CountSubresources(); ++i) {
        created->Update(i, nullptr, data[i].pSysMem, data[i].SysMemPitch);
    }
    return created;
}

RECT Texture2D::Area(UINT subresource) const {
    // Subresources count through the levels of one face before the next. In a cube of side 64 with
    // 7 levels, number 9 is level 2 of face 1, and its area is 16 by 16. Small levels stop at a
    // side of 1.
    const UINT level = subresource % description.MipLevels;
    return {0, 0, std::max(Limited(description.Width) >> level, 1), std::max(Limited(description.Height) >> level, 1)};
}

gpu::Surface Texture2D::SurfaceOf(UINT subresource) const {
    return {texture, {Limited(subresource % description.MipLevels), Limited(subresource / description.MipLevels)}};
}

bool Texture2D::Has(UINT subresource, const RECT& area) const {
    // The number is tested first because Area would wrap one that is too large to a valid level.
    // Compressed formats are stored in whole blocks, so an area has to start at a block's corner.
    return subresource < CountSubresources() && gpu::LiesWithin(area, Area(subresource)) &&
           area.left % layout_.blockSide == 0 && area.top % layout_.blockSide == 0;
}

uint8_t* Texture2D::MemoryAt(UINT subresource, const RECT& area) {
    // For staging textures only, with a subresource and area that have passed Has.
    return &memory_[subresource][layout_.OffsetOf(area.left, area.top, PitchOf(subresource))];
}

std::optional<D3D11_MAPPED_SUBRESOURCE> Texture2D::Map(UINT subresource, D3D11_MAP kind) {
    const UINT access = kind == D3D11_MAP_READ ? D3D11_CPU_ACCESS_READ : D3D11_CPU_ACCESS_WRITE;
    // `memory_` is empty unless the texture is a staging one, so the size test refuses the others
    // too.
    if (subresource >= memory_.size() || !(description.CPUAccessFlags & access)) return std::nullopt;
    return D3D11_MAPPED_SUBRESOURCE{memory_[subresource].data(), static_cast<UINT>(PitchOf(subresource)),
                                    static_cast<UINT>(memory_[subresource].size())};
}

void Texture2D::Write(UINT subresource, const RECT& area, const void* data, size_t pitch) {
    // `data` points to the first block of the area, not of the whole level.
    if (texture) return texture->Write(SurfaceOf(subresource).part, area, data, pitch);
    layout_.CopyRows(gpu::Width(area), gpu::Height(area), data, pitch, MemoryAt(subresource, area),
                     PitchOf(subresource));
}

void Texture2D::Update(UINT subresource, const D3D11_BOX* box, const void* data, UINT pitch) {
    const RECT all = Area(subresource);
    RECT area = box ? AreaOf(*box) : all;
    // An empty box is no error and does nothing.
    if (gpu::IsEmpty(area)) return;
    // A box may end with the last block of a level that doesn't fill it.
    if (area.right == layout_.Blocks(all.right) * layout_.blockSide) area.right = all.right;
    // On a 2 by 2 level with blocks of side 4, a box that ends at 4 is cut back to 2 in both
    // directions. Without this Has would refuse it, as it reaches beyond the level.
    if (area.bottom == layout_.Blocks(all.bottom) * layout_.blockSide) area.bottom = all.bottom;
    if (!Has(subresource, area)) return gpu::ReportError("UpdateSubresource doesn't fit its texture");
    Write(subresource, area, data, pitch);
}

void Texture2D::CopyFrom(Texture2D& source, UINT sourceSubresource, const D3D11_BOX* box, UINT subresource, POINT to) {
    const RECT from = box ? AreaOf(*box) : source.Area(sourceSubresource);
    if (gpu::IsEmpty(from)) return;
    // Limited takes an unsigned number, so a negative position becomes 1 << 29 and Has refuses it.
    // Adding a size of at most 1 << 29 still fits an int.
    const RECT area = gpu::MovedTo(from, {Limited(to.x), Limited(to.y)});
    // The gpu formats are compared, not the names, so R24G8_TYPELESS and D24_UNORM_S8_UINT can be
    // copied to each other.
    if (TextureFormatOf(source.description.Format) != TextureFormatOf(description.Format) ||
        !source.Has(sourceSubresource, from) || !Has(subresource, area)) {
        return gpu::ReportError("A copy doesn't fit its textures");
    }
    const gpu::Surface read = source.SurfaceOf(sourceSubresource);
    // Write serves both kinds of destination, so a staging source needs one branch. From the card,
    // the data is either read back into memory or copied there directly.
    if (!read.texture) {
        Write(subresource, area, source.MemoryAt(sourceSubresource, from), source.PitchOf(sourceSubresource));
    } else if (!texture) {
        read.texture->Read(read.part, from, MemoryAt(subresource, area), PitchOf(subresource));
    } else {
        gpu::Copy(read, from, SurfaceOf(subresource), to);
    }
}

Reference<Texture3D> Texture3D::Create(const D3D11_TEXTURE3D_DESC& description, const D3D11_SUBRESOURCE_DATA* data) {
    auto wanted = Translate(description, description.Depth);
    if (!wanted) return nullptr;
    wanted->shape = gpu::Shape::Volume;
    auto created = Make<Texture3D>();
    created->description = description;
    created->texture = gpu::Texture::Create(*wanted);
    if (!created->texture) return nullptr;
    // Here `data` has one entry per level, with a pitch for the rows and one for the slices.
    for (int level = 0; data && level < wanted->levels; ++level) {
        created->Update(level, nullptr, data[level].pSysMem, data[level].SysMemPitch, data[level].SysMemSlicePitch);
    }
    return created;
}

void Texture3D::Update(UINT subresource, const D3D11_BOX* box, const void* data, UINT pitch, UINT slicePitch) {
    const int level = Limited(subresource);
    if (!texture->Has({level})) return gpu::ReportError("UpdateSubresource doesn't fit its volume");
    // Depth shrinks with the level like the other sides: 32 slices become 4 at level 3. Without a
    // box all of them are written.
    const int slices = std::max(texture->Description().depth >> level, 1);
    texture->WriteSlices(level, box ? AreaOf(*box) : texture->Area(level), box ? Limited(box->front) : 0,
                         box ? Limited(box->back) : slices, data, pitch, slicePitch);
}

Reference<ID3D11ShaderResourceView> CreateView(ID3D11Resource* resource,
                                               const D3D11_SHADER_RESOURCE_VIEW_DESC* wanted) {
    // Only the format is taken from the description, so the view's surface is level 0, face 0.
    const auto viewOf = [&](auto* texture) {
        return ViewOf<ID3D11ShaderResourceView>(texture, D3D11_BIND_SHADER_RESOURCE,
                                                wanted ? wanted->Format : DXGI_FORMAT_UNKNOWN);
    };
    auto* volume = dynamic_cast<Texture3D*>(resource);
    // A resource that is neither kind, or null, reaches ViewOf as a null owner and gives no view.
    return volume ? viewOf(volume) : viewOf(dynamic_cast<Texture2D*>(resource));
}

Reference<ID3D11RenderTargetView> CreateView(ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* wanted) {
    const auto view = wanted ? *wanted : D3D11_RENDER_TARGET_VIEW_DESC{};
    // The slice counts only if the description says that it views an array. With FirstArraySlice 3
    // and MipSlice 1 the view shows level 1 of face 3 of a cube.
    const UINT face = view.ViewDimension == D3D11_RTV_DIMENSION_TEXTURE2DARRAY ? view.FirstArraySlice : 0;
    return ViewOf<ID3D11RenderTargetView>(dynamic_cast<Texture2D*>(resource), D3D11_BIND_RENDER_TARGET, view.Format,
                                          view.MipSlice, face);
}

Reference<ID3D11DepthStencilView> CreateView(ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* wanted) {
    const auto view = wanted ? *wanted : D3D11_DEPTH_STENCIL_VIEW_DESC{};
    // Takes a level but no slice, so a depth view is always on face 0.
    return ViewOf<ID3D11DepthStencilView>(dynamic_cast<Texture2D*>(resource), D3D11_BIND_DEPTH_STENCIL, view.Format,
                                          view.MipSlice);
}

}  // namespace win::d3d11
