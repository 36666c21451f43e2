/*
 * Makes surfaces and textures, gives the program memory to lock, and moves pixels between that
 * memory and the card. Allocate decides whether a description is allowed and makes the card's
 * texture, which the surfaces of a flat or cube texture then share, each with its own level and
 * face. A lock hands out Texels, and the unlock uploads them if they were to be written. Managed
 * and system memory surfaces keep their texels between locks; others make them for the one lock
 * and read the card back. Once the card has drawn to a managed surface, PrepareToDraw makes it one
 * of the latter.
 */
#include "d3d9_surfaces.h"

#include <algorithm>

#include "d3d9_abilities.h"
#include "failures.h"
#include "gpu_draw.h"

namespace win::d3d9 {

namespace {

constexpr UINT cubeFaces = 6;
constexpr UINT longestSide = 1 << 15;  // also in system memory; sums of sizes stay far from overflowing

// What a surface or texture has on the card: null in system memory, and nothing when it can't be made.
std::optional<std::shared_ptr<gpu::Texture>> Allocate(const D3DSURFACE_DESC& top, gpu::Shape shape = gpu::Shape::Flat,
                                                      UINT levels = 1, UINT depth = 1) {
    // Sides go from 1 to 32768.
    for (const UINT side : {top.Width, top.Height, depth}) {
        if (side == 0 || side > longestSide) return {};
    }
    // Pools after system memory aren't supported. Testing the format here also lets later code
    // take CardFormat's result without a check.
    if (top.Pool > D3DPOOL_SYSTEMMEM || !Supports(top.Format, top.Usage, top.MultiSampleType)) return {};
    // What the card draws to can't have a copy in memory that is kept up to date, so such surfaces
    // must be in the default pool.
    if (top.Pool != D3DPOOL_DEFAULT && (top.Usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL))) return {};
    // A value that holds null, unlike the empty results above: the description is fine, but
    // nothing is needed on the card. It comes after the checks, so system memory obeys the same
    // rules.
    if (top.Pool == D3DPOOL_SYSTEMMEM) return nullptr;
    auto texture = gpu::Texture::Create({.format = *CardFormat(top.Format),
                                         .width = static_cast<int>(top.Width),
                                         .height = static_cast<int>(top.Height),
                                         .depth = static_cast<int>(depth),
                                         .shape = shape,
                                         .levels = static_cast<int>(levels),
                                         .samples = std::max<int>(top.MultiSampleType, 1),
                                         .missingChannelsAreOne = true});
    // Must be turned into the empty result. Returned as it is, null would pass for a surface in
    // system memory.
    if (!texture) return {};
    return texture;
}

// A flat texture or a cube: a surface for each level of each face.
template <class Interface, gpu::Shape shape>
class TextureOfSurfaces : public Object<Interface>, public BaseTexture {
public:
    TextureOfSurfaces(const D3DSURFACE_DESC& top, UINT levels, std::shared_ptr<gpu::Texture> onCard)
        : BaseTexture(std::move(onCard)), levels_(levels) {
        // Face by face, with the levels of a face together. At relies on this order.
        for (UINT face = 0; face < faces; ++face) {
            for (UINT level = 0; level < levels; ++level) {
                D3DSURFACE_DESC description = top;
                // Each level halves the sides, but none gets below 1: level 7 of 256 x 64 is 2 x
                // 1, where 64 >> 7 alone would give 0.
                description.Width = std::max(top.Width >> level, 1u);
                description.Height = std::max(top.Height >> level, 1u);
                const gpu::Surface part{OnCard(), {static_cast<int>(level), static_cast<int>(face)}};
                // Surfaces of render targets can't be locked.
                surfaces_.emplace_back(new Surface(description, part, !(top.Usage & D3DUSAGE_RENDERTARGET)));
            }
        }
    }

    // Copies all levels that this texture has; the source may have more. The cast lets through
    // only a source of the same kind, flat or cube. Formats and pools are checked for each surface
    // by UpdateSurface, and the copying stops at the first one that refuses.
    bool UpdateTexture(BaseTexture& source) override {
        const auto* same = dynamic_cast<TextureOfSurfaces*>(&source);
        if (!same || same->levels_ < levels_ || same->At(0, 0)->Area() != At(0, 0)->Area()) return false;
        for (UINT face = 0; face < faces; ++face) {
            for (UINT level = 0; level < levels_; ++level) {
                Surface& surface = *At(face, level);
                if (!surface.UpdateSurface(*same->At(face, level), surface.Area(), {})) return false;
            }
        }
        return true;
    }

protected:
    // Null for a face or level that doesn't exist, which the callers turn into a failed call.
    Surface* At(UINT face, UINT level) const {
        return face < faces && level < levels_ ? surfaces_[face * levels_ + level].get() : nullptr;
    }
    HRESULT Lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) {
        *locked = {};
        return At(face, level) ? At(face, level)->LockRect(locked, rectangle, flags) : D3DERR_INVALIDCALL;
    }
    HRESULT Unlock(UINT face, UINT level) {
        return At(face, level) ? At(face, level)->UnlockRect() : D3DERR_INVALIDCALL;
    }

private:
    static constexpr UINT faces = shape == gpu::Shape::Cube ? cubeFaces : 1;
    const UINT levels_;
    std::vector<Reference<Surface>> surfaces_;
};

class FlatTexture final : public TextureOfSurfaces<IDirect3DTexture9, gpu::Shape::Flat> {
public:
    using TextureOfSurfaces::TextureOfSurfaces;

    HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) override {
        // A level out of range arrives at Give as null, so it fails like any other invalid call.
        // The caller receives a reference of its own.
        return Give(Share(MustFail("IDirect3DTexture9::GetSurfaceLevel") ? nullptr : At(0, level)), surface);
    }
    HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) override {
        return Lock(0, level, locked, rectangle, flags);
    }
    HRESULT UnlockRect(UINT level) override { return Unlock(0, level); }
};

class CubeTexture final : public TextureOfSurfaces<IDirect3DCubeTexture9, gpu::Shape::Cube> {
public:
    using TextureOfSurfaces::TextureOfSurfaces;

    HRESULT GetCubeMapSurface(UINT face, UINT level, IDirect3DSurface9** surface) override {
        return Give(Share(MustFail("IDirect3DCubeTexture9::GetCubeMapSurface") ? nullptr : At(face, level)), surface);
    }
    HRESULT LockRect(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) override {
        return Lock(face, level, locked, rectangle, flags);
    }
    HRESULT UnlockRect(UINT face, UINT level) override { return Unlock(face, level); }
};

template <class Class>
Class* NewTextureOfSurfaces(const D3DSURFACE_DESC& top, gpu::Shape shape, UINT levels) {
    // The longest side is tested before the size goes on to the other functions.
    if (std::max(top.Width, top.Height) > longestSide || !IsTextureSize(top.Width, top.Height)) return nullptr;
    const UINT allLevels = gpu::CountLevels(top.Width, top.Height);
    if (levels > allLevels) return nullptr;
    // Asking for 0 levels means the full chain down to the smallest.
    if (levels == 0) levels = allLevels;
    const auto onCard = Allocate(top, shape, levels);
    // The test is whether Allocate has succeeded, not whether there is a texture: for system
    // memory the pointer inside is null, and the object is still made.
    return onCard ? new Class(top, levels, *onCard) : nullptr;
}

// Its slices lie below each other in memory. A lock shows what locks have written, not what the card has.
class VolumeTexture final : public Object<IDirect3DVolumeTexture9>, public BaseTexture {
public:
    VolumeTexture(const D3DSURFACE_DESC& top, UINT depth, std::shared_ptr<gpu::Texture> onCard)
        : BaseTexture(std::move(onCard)),
          format_(*CardFormat(top.Format)),
          slice_{0, 0, static_cast<LONG>(top.Width), static_cast<LONG>(top.Height)},
          depth_(static_cast<LONG>(depth)) {}

    HRESULT LockBox(UINT level, D3DLOCKED_BOX* locked, const void* box, DWORD) override {
        *locked = {};
        // Just the whole of level 0 can be locked. The memory is made at the first lock and kept,
        // so later locks show what was written before.
        if (level != 0 || box || MustFail("IDirect3DVolumeTexture9::LockBox") || !MakeTexels())
            return D3DERR_INVALIDCALL;
        *locked = {static_cast<int>(texels_.Pitch()), static_cast<int>(SlicePitch()), texels_.At(0, 0)};
        return D3D_OK;
    }

    HRESULT UnlockBox(UINT level) override {
        if (level != 0 || !texels_) return D3DERR_INVALIDCALL;
        // Sends the whole volume, since a lock covers all of it. In system memory there is nothing
        // to send to.
        if (OnCard()) Upload(*this);
        return D3D_OK;
    }

    bool UpdateTexture(BaseTexture& source) override {
        auto* same = dynamic_cast<VolumeTexture*>(&source);
        // The cast leaves null for textures of another kind. Format, size and depth must agree, as
        // the slices are copied without conversion.
        if (!same || same->format_ != format_ || same->slice_ != slice_ || same->depth_ != depth_) return false;
        // The way leads from system memory to the card only. A source that was never locked gets
        // its memory here, filled with zeros.
        if (!OnCard() || same->OnCard() || !same->MakeTexels()) return false;
        Upload(*same);
        return true;
    }

private:
    // Needs the texels to exist. With a pitch of 64 bytes and 16 rows, a slice takes 1024 bytes
    // and slice 2 starts at byte 2048.
    size_t SlicePitch() const { return texels_.Pitch() * slice_.bottom; }
    bool MakeTexels() {
        // One tall area holds all slices: 16 rows and 8 slices make 128 rows. With sides of at
        // most 1 << 15 the product is at most 1 << 30 and fits a LONG.
        if (!texels_) texels_ = Texels(gpu::LayoutOf(format_), {0, 0, slice_.right, slice_.bottom * depth_});
        return static_cast<bool>(texels_);
    }
    // The source is this texture after a lock, or another one for UpdateTexture. Its texels must
    // have been made.
    void Upload(const VolumeTexture& source) {
        OnCard()->WriteSlices(0, slice_, 0, depth_, source.texels_.At(0, 0), source.texels_.Pitch(),
                              source.SlicePitch());
    }

    const gpu::Format format_;
    const RECT slice_;
    const LONG depth_;
    Texels texels_;
};

}  // namespace

gpu::Color ToColor(D3DCOLOR color) {
    // A D3DCOLOR has alpha in its top byte, then red, green and blue. So 0x80FF0000 becomes red 1,
    // green 0, blue 0 and alpha 128 / 255, about 0.5.
    const auto channel = [&](int shift) { return static_cast<float>(color >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// The memory starts as zeros, and when there is none the object tests as false, which callers must
// check. Pitch() is already used while bytes_ is being made, so layout_ and area_ have to be set
// before it.
Texels::Texels(gpu::Layout layout, const RECT& area)
    : layout_(layout),
      area_(area),
      bytes_(static_cast<uint8_t*>(std::calloc(layout.Blocks(gpu::Height(area)), Pitch()))) {}

// Takes coordinates of the whole surface, though the memory may hold only a part. For texels that
// begin at x = 16, an x of 16 is the first column.
uint8_t* Texels::At(LONG x, LONG y) const {
    return bytes_.get() + layout_.OffsetOf(x - area_.left, y - area_.top, Pitch());
}

void Texels::Write(const RECT& area, const uint8_t* pixels, size_t pitch) {
    layout_.CopyRows(gpu::Width(area), gpu::Height(area), pixels, pitch, At(area.left, area.top), Pitch());
}

// An empty result means the description was refused or the card had no room. A null texture inside
// it is a surface in system memory.
Reference<Surface> Surface::Create(const D3DSURFACE_DESC& description, bool lockable) {
    const auto onCard = Allocate(description);
    return Reference<Surface>(onCard ? new Surface(description, {*onCard}, lockable) : nullptr);
}

// The format must have passed Allocate, as it is taken without a check. Surfaces with several
// samples per pixel can't be locked, whatever the caller asks for, and those of the default pool
// don't keep their texels.
Surface::Surface(const D3DSURFACE_DESC& description, gpu::Surface onCard, bool lockable)
    : description_(description),
      format_(*CardFormat(description.Format)),
      onCard_(std::move(onCard)),
      lockable_(lockable && description.MultiSampleType <= 1),
      keepsTexels_(description.Pool != D3DPOOL_DEFAULT) {}

RECT Surface::Area() const {
    return {0, 0, static_cast<LONG>(description_.Width), static_cast<LONG>(description_.Height)};
}

HRESULT Surface::GetDesc(D3DSURFACE_DESC* description) {
    *description = description_;
    return D3D_OK;
}

// Compressed formats can be copied just in whole blocks, except at the right and bottom edges,
// where a block may stick out. With blocks of 4 and a width of 10, an area may end at 4, 8 or 10,
// but not at 6.
bool Surface::HasWholeBlocks(const RECT& area) const {
    const int side = gpu::LayoutOf(format_).blockSide;
    const RECT whole = Area();
    return gpu::LiesWithin(area, whole) && area.left % side == 0 && area.top % side == 0 &&
           (area.right % side == 0 || area.right == whole.right) &&
           (area.bottom % side == 0 || area.bottom == whole.bottom);
}

bool Surface::MakeTexels() {
    // Made when first needed, so a surface that is never locked or updated costs no memory.
    if (!texels_) texels_ = Texels(gpu::LayoutOf(format_), Area());
    return static_cast<bool>(texels_);
}

HRESULT Surface::LockRect(D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) {
    *locked = {};
    const RECT area = rectangle ? *rectangle : Area();
    // One lock at a time: a second would replace the memory that the first handed out.
    if (!lockable_ || lock_ || !HasWholeBlocks(area) || MustFail("IDirect3DSurface9::LockRect"))
        return D3DERR_INVALIDCALL;
    // Covers just the locked area, as it is dropped again at the unlock.
    if (!keepsTexels_) texels_ = Texels(gpu::LayoutOf(format_), area);
    if (keepsTexels_ ? !MakeTexels() : !texels_) return E_FAIL;
    *locked = {static_cast<int>(texels_.Pitch()), texels_.At(area.left, area.top)};
    // This memory is new, so the card's pixels must be fetched unless the program says that it
    // doesn't need them. Kept texels already have their contents.
    if (!keepsTexels_ && !(flags & D3DLOCK_DISCARD))
        onCard_.texture->Read(onCard_.part, area, locked->pBits, texels_.Pitch());
    lock_ = {area, !(flags & D3DLOCK_READONLY)};
    return D3D_OK;
}

// The area refers into lock_, so the lock may be cleared only after the upload.
HRESULT Surface::UnlockRect() {
    if (!lock_) return D3DERR_INVALIDCALL;
    const RECT& area = lock_->area;
    // A lock for reading changes nothing on the card, and a surface in system memory has nothing
    // there.
    if (lock_->writes && !IsInSystemMemory()) Upload(area, texels_.At(area.left, area.top), texels_.Pitch());
    if (!keepsTexels_) texels_ = {};
    lock_.reset();
    return D3D_OK;
}

void Surface::Upload(const RECT& area, const uint8_t* pixels, size_t pitch) {
    if (description_.MultiSampleType <= 1) return onCard_.texture->Write(onCard_.part, area, pixels, pitch);
    // Samples can only be drawn.
    const gpu::Surface plain{
        gpu::Texture::Create({.format = format_, .width = gpu::Width(area), .height = gpu::Height(area)})};
    if (!plain.texture) return;
    plain.texture->Write({}, plain.Area(), pixels, pitch);
    // Draws the pixels from a plain texture of the same size as the area onto the samples.
    gpu::Stretch(plain, plain.Area(), onCard_, area);
}

// Copies from system memory to a surface on the card. Formats must match because the bytes are
// moved as they are.
bool Surface::UpdateSurface(Surface& source, const RECT& from, POINT to) {
    if (!source.IsInSystemMemory() || IsInSystemMemory() || source.format_ != format_ || lock_) return false;
    // Checking the target's corner first keeps the moved rectangle's numbers small. Its far edges
    // and a negative corner are left to HasWholeBlocks below.
    if (!source.HasWholeBlocks(from) || to.x >= Area().right || to.y >= Area().bottom) return false;
    const RECT area = gpu::MovedTo(from, to);
    if (!HasWholeBlocks(area) || !source.MakeTexels() || (keepsTexels_ && !MakeTexels())) return false;
    const uint8_t* pixels = source.texels_.At(from.left, from.top);
    // Locks of a managed surface read its texels and not the card, so both must get the new
    // pixels.
    if (keepsTexels_) texels_.Write(area, pixels, source.texels_.Pitch());
    Upload(area, pixels, source.texels_.Pitch());
    return true;
}

// The opposite way: the card's pixels go into a surface in system memory of the same size and
// format.
bool Surface::GetRenderTargetData(const Surface& target) {
    if (target.IsInSystemMemory() || !IsInSystemMemory() || target.format_ != format_) return false;
    if (target.Area() != Area() || !MakeTexels()) return false;
    target.onCard_.texture->Read(target.onCard_.part, Area(), texels_.At(0, 0), texels_.Pitch());
    return true;
}

// What the card draws, a managed surface doesn't have in memory. From then on its locks read back.
bool Surface::PrepareToDraw(const RECT& area) {
    // Refuses before anything is changed, so after a failed call the texels are still there. A
    // lock forbids drawing, since the unlock would upload older pixels over the result.
    if (IsInSystemMemory() || lock_ || !gpu::LiesWithin(area, Area()) || gpu::IsDepth(format_) ||
        !gpu::CanDrawTo(format_))
        return false;
    keepsTexels_ = false;
    texels_ = {};
    return true;
}

bool Surface::StretchRect(const Surface& source, const RECT& from, const RECT& to, bool linear) {
    if (source.IsInSystemMemory() || gpu::IsDepth(source.format_) || !gpu::LiesWithin(from, source.Area()))
        return false;
    // Comes after the checks of the source, because success throws away the texels of the target.
    if (!PrepareToDraw(to)) return false;
    gpu::Stretch(source.onCard_, from, onCard_, to, linear);
    return true;
}

bool Surface::ColorFill(const RECT& area, D3DCOLOR color) {
    if (!PrepareToDraw(area)) return false;
    gpu::Clear(onCard_, area, ToColor(color));
    return true;
}

Reference<IDirect3DTexture9> MakeTexture(const D3DSURFACE_DESC& top, UINT levels) {
    return Reference<IDirect3DTexture9>(NewTextureOfSurfaces<FlatTexture>(top, gpu::Shape::Flat, levels));
}

// The shape given here must be the one in the class, which asks the card's texture for six faces.
Reference<IDirect3DCubeTexture9> MakeCubeTexture(const D3DSURFACE_DESC& top, UINT levels) {
    return Reference<IDirect3DCubeTexture9>(NewTextureOfSurfaces<CubeTexture>(top, gpu::Shape::Cube, levels));
}

Reference<IDirect3DVolumeTexture9> MakeVolumeTexture(const D3DSURFACE_DESC& top, UINT depth) {
    const auto onCard = Allocate(top, gpu::Shape::Volume, 1, depth);
    // Slices are stored as plain rows below each other, which SlicePitch counts one by one.
    // Formats with larger blocks have fewer rows in memory than pixels in height, so they are
    // refused.
    if (!onCard || gpu::LayoutOf(*CardFormat(top.Format)).blockSide != 1) return nullptr;
    return Reference<IDirect3DVolumeTexture9>(new VolumeTexture(top, depth, *onCard));
}

}  // namespace win::d3d9
