#pragma once

#include <cstdint>
#include <cstdlib>
#include <optional>
#include <vector>

#include "d3d9_object.h"
#include "gpu_area.h"
#include "gpu_state.h"

namespace win::d3d9 {

gpu::Color ToColor(D3DCOLOR color);

// The texels of an area in plain memory. They begin as zeros, and cost memory only where they are touched.
class Texels {
public:
    Texels() = default;
    Texels(gpu::Layout layout, const RECT& area);
    explicit operator bool() const { return bytes_ != nullptr; }  // false too when there was no memory

    uint8_t* At(LONG x, LONG y) const;
    size_t Pitch() const { return layout_.RowBytes(gpu::Width(area_)); }
    void Write(const RECT& area, const uint8_t* pixels, size_t pitch);

private:
    struct Freer {
        void operator()(uint8_t* bytes) const { std::free(bytes); }
    };
    gpu::Layout layout_{1};
    RECT area_;
    std::unique_ptr<uint8_t, Freer> bytes_;
};

// In system memory, on the card, or in the managed pool in both places.
class Surface final : public Object<IDirect3DSurface9> {
public:
    // A surface of its own. Null when the card lacks the format, the size or the memory.
    static Reference<Surface> Create(const D3DSURFACE_DESC& description, bool lockable);
    // A part of a texture, which has nothing on the card when it is in system memory.
    Surface(const D3DSURFACE_DESC& description, gpu::Surface onCard, bool lockable);

    HRESULT GetDesc(D3DSURFACE_DESC* description) override;
    HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* rectangle, DWORD flags) override;
    HRESULT UnlockRect() override;

    const D3DSURFACE_DESC& Description() const { return description_; }
    RECT Area() const;
    const gpu::Surface& OnCard() const { return onCard_; }

    // The device's methods of these names, with this surface as their destination. False for an invalid call.
    bool UpdateSurface(Surface& source, const RECT& from, POINT to);
    bool GetRenderTargetData(const Surface& target);
    bool StretchRect(const Surface& source, const RECT& from, const RECT& to, bool linear);
    bool ColorFill(const RECT& area, D3DCOLOR color);

private:
    bool IsInSystemMemory() const { return !onCard_.texture; }
    bool HasWholeBlocks(const RECT& area) const;
    bool MakeTexels();
    void Upload(const RECT& area, const uint8_t* pixels, size_t pitch);
    bool PrepareToDraw(const RECT& area);

    const D3DSURFACE_DESC description_;
    const gpu::Format format_;
    const gpu::Surface onCard_;
    const bool lockable_;
    bool keepsTexels_;  // all of them, and up to date; else `texels_` has only those of the lock
    Texels texels_;
    struct Lock {
        RECT area;
        bool writes;
    };
    std::optional<Lock> lock_;
};

// What the three kinds of textures have in common.
class BaseTexture {
public:
    static BaseTexture* Of(IDirect3DBaseTexture9* texture) { return dynamic_cast<BaseTexture*>(texture); }

    // Null for one in system memory.
    const std::shared_ptr<gpu::Texture>& OnCard() const { return onCard_; }
    // Copies a texture in system memory that has the same kind, format and size. False for any other.
    virtual bool UpdateTexture(BaseTexture& source) = 0;

protected:
    explicit BaseTexture(std::shared_ptr<gpu::Texture> onCard) : onCard_(std::move(onCard)) {}
    ~BaseTexture() = default;

private:
    const std::shared_ptr<gpu::Texture> onCard_;
};

// `top` describes level 0. Each is null when the card lacks the format, the size or the memory.
Reference<IDirect3DTexture9> MakeTexture(const D3DSURFACE_DESC& top, UINT levels);
Reference<IDirect3DCubeTexture9> MakeCubeTexture(const D3DSURFACE_DESC& top, UINT levels);
Reference<IDirect3DVolumeTexture9> MakeVolumeTexture(const D3DSURFACE_DESC& top, UINT depth);

}  // namespace win::d3d9
