#pragma once

#include <vector>

#include "QzD3D11Formats.h"
#include "QzD3D11State.h"

// The textures of graphs, shadow maps and the mask screen.
namespace qz {

struct D3D11TextureRecord : DeviceTexture {
    explicit D3D11TextureRecord(const win::D3D11_TEXTURE2D_DESC& description);  // without any of its objects yet
    ~D3D11TextureRecord() override;

    win::UINT Subresource(int face, int mipLevel) const { return face * mipLevels + mipLevel; }
    // Draws go to `multisampled` where there is one; shaders see `texture`.
    D3D11Surface Borrow(int face = 0, int mipLevel = 0) const;
    D3D11DepthTarget BorrowDepth(int mipLevel) const;  // empty without a depth buffer of its own

    const win::DXGI_FORMAT format;
    const int mipLevels;
    D3D11Ptr<win::ID3D11Texture2D> texture, multisampled;
    D3D11Ptr<win::ID3D11ShaderResourceView> view;
    std::vector<D3D11Ptr<win::ID3D11RenderTargetView>> targets;  // one for each subresource of a render target

    D3D11Ptr<win::ID3D11Texture2D> depthTexture;
    std::vector<D3D11Ptr<win::ID3D11DepthStencilView>> depthViews;  // one for each level
    D3D11Ptr<win::ID3D11ShaderResourceView> depthShaderView;        // where the format allows one
};

inline const D3D11TextureRecord& D3D11_RecordOf(const DeviceTexture& texture) {
    return static_cast<const D3D11TextureRecord&>(texture);
}
inline win::ID3D11ShaderResourceView* D3D11_ViewOf(const DeviceTexture* texture) {
    return texture ? D3D11_RecordOf(*texture).view.Get() : nullptr;
}

inline win::D3D11_BOX D3D11_BoxOf(const RECT& area) {
    const auto at = [](int position) { return static_cast<win::UINT>(position); };
    return {at(area.left), at(area.top), 0, at(area.right), at(area.bottom), 1};
}

// Makes a texture of the caller's, of the same size and format, the only texture of an image, which holds a reference
// to it. It can be drawn but not drawn on, and a restore replaces it. 0, or -1 and no change.
int D3D11_UseOutsideTexture(GraphSource& source, win::ID3D11Texture2D& texture);

// Of one level, one face and one sample.
win::D3D11_TEXTURE2D_DESC D3D11_DescribeTexture(int width, int height, win::DXGI_FORMAT format, win::UINT uses);
// A view of one level of a depth texture, which is cleared through it. Null on failure.
D3D11Ptr<win::ID3D11DepthStencilView> D3D11_CreateDepthView(win::ID3D11Texture2D* texture,
                                                            const D3D11DepthFormat& format, int mipLevel);
// Logs that `what` could not be made, with the texture's format and size. -1.
int D3D11_LogTextureFailure(const char16_t* what, const win::D3D11_TEXTURE2D_DESC& description);

}  // namespace qz
