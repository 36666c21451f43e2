#pragma once

#include <utility>

#include "QzD3D11Device.h"

// Owning and counting the objects of the device.
namespace qz {

// How many of a kind the library holds. No restart resets it, so a leak shows in every later dump.
template <class Interface>
inline int d3d11ObjectCount = 0;

void D3D11_DumpObjectCounts();  // into the log

// The device's method that makes each kind.
template <class Interface>
inline constexpr auto d3d11Maker = nullptr;
#define D3D11_KIND(name) \
    template <>          \
    inline constexpr auto d3d11Maker<win::ID3D11##name> = &win::ID3D11Device::Create##name;
D3D11_KIND(Buffer)
D3D11_KIND(Texture2D)
D3D11_KIND(Texture3D)
D3D11_KIND(ShaderResourceView)
D3D11_KIND(RenderTargetView)
D3D11_KIND(DepthStencilView)
D3D11_KIND(InputLayout)
D3D11_KIND(VertexShader)
D3D11_KIND(GeometryShader)
D3D11_KIND(PixelShader)
D3D11_KIND(BlendState)
D3D11_KIND(DepthStencilState)
D3D11_KIND(RasterizerState)
D3D11_KIND(SamplerState)
#undef D3D11_KIND

// An object of the device, counted while it is held and released at the end.
template <class Interface>
class D3D11Ptr {
public:
    D3D11Ptr() = default;
    explicit D3D11Ptr(Interface* object) : object_(object) {  // takes over the caller's reference
        if (object_) ++d3d11ObjectCount<Interface>;
    }
    D3D11Ptr(D3D11Ptr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    D3D11Ptr& operator=(D3D11Ptr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~D3D11Ptr() {
        if (!object_) return;
        --d3d11ObjectCount<Interface>;
        object_->Release();
    }

    Interface* Get() const { return object_; }
    operator Interface*() const { return object_; }
    Interface* operator->() const { return object_; }

    // Has the device make a new object; the arguments are those of its Create method, without the last. On failure it
    // gives false and holds null.
    template <class... Arguments>
    bool Create(const Arguments&... arguments) {
        Interface* made = nullptr;
        const bool isMade =
            d3d11.device && (d3d11.device.Get()->*d3d11Maker<Interface>)(arguments..., &made) == win::S_OK;
        *this = D3D11Ptr(isMade ? made : nullptr);
        return isMade;
    }

private:
    Interface* object_ = nullptr;
};

// A texture with the views that drawing needs of it, borrowed from its owner. The views that it doesn't have are null.
struct D3D11Surface {
    win::ID3D11Texture2D* texture = nullptr;
    win::ID3D11ShaderResourceView* view = nullptr;
    win::ID3D11RenderTargetView* target = nullptr;
    int mipLevel = 0;  // that `target` draws on

    win::D3D11_TEXTURE2D_DESC Describe() const;  // with the size of that level; all 0 without a texture
    RECT Area() const;
    bool operator==(const D3D11Surface&) const = default;
};

// The owner of such a texture, of one level.
struct D3D11OwnedSurface {
    D3D11Ptr<win::ID3D11Texture2D> texture;
    D3D11Ptr<win::ID3D11ShaderResourceView> view;
    D3D11Ptr<win::ID3D11RenderTargetView> target;

    D3D11Surface Borrow() const { return {texture, view, target}; }
};

}  // namespace qz
