#include "QzD3D11Targets.h"

#include <algorithm>

#include "QzD3D11Screen.h"
#include "QzD3D11StretchCopy.h"
#include "QzD3D11Textures.h"
#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

namespace {

constexpr int boundScreen = -6;  // as a target: whatever its slot holds on the device

// The texture through which pixels are read back. It is kept as long as the next read fits into it.
struct Staging {
    D3D11Ptr<ID3D11Texture2D> texture;
    bool isMapped = false;
} staging;

void UnmapStaging() {
    if (std::exchange(staging.isMapped, false)) d3d11.context->Unmap(staging.texture, 0);
}

bool ProvideStaging(int width, int height, DXGI_FORMAT format) {
    UnmapStaging();
    const D3D11Surface old{staging.texture};
    if (old.Describe().Format == format && IsWithin(RECT{0, 0, width, height}, old.Area())) return true;
    D3D11_TEXTURE2D_DESC description = D3D11_DescribeTexture(width, height, format, 0);
    description.Usage = D3D11_USAGE_STAGING;
    description.CPUAccessFlags = D3D11_CPU_ACCESS_READ;
    return staging.texture.Create(&description, nullptr);
}

int D3D11_MapTextureForRead(ID3D11Texture2D* texture, UINT subresource, const RECT& area, BaseImage& view) {
    D3D11_TEXTURE2D_DESC description = D3D11Surface{texture}.Describe();
    const ColorFormat* format = D3D11_GetDxgiColorFormat(description.Format);
    if (!format) return -1;

    D3D11Ptr<ID3D11Texture2D> resolved;
    if (description.SampleDesc.Count > 1) {
        description.SampleDesc = {};
        if (!resolved.Create(&description, nullptr)) {
            return AddErrorLogTextUtf16(u"ダウンサンプリング用テクスチャの作成に失敗しました\n");
        }
        d3d11.context->ResolveSubresource(resolved, subresource, texture, subresource, description.Format);
        texture = resolved;
    }
    if (!ProvideStaging(Width(area), Height(area), description.Format)) {
        return AddErrorLogTextUtf16(u"描画対象バッファ読み取り用のテクスチャの作成に失敗しました\n");
    }
    const D3D11_BOX box = D3D11_BoxOf(area);
    d3d11.context->CopySubresourceRegion(staging.texture, 0, 0, 0, 0, texture, subresource, &box);
    D3D11_MAPPED_SUBRESOURCE mapped;
    if (FAILED(d3d11.context->Map(staging.texture, 0, D3D11_MAP_READ, 0, &mapped))) {
        return AddErrorLogTextUtf16(u"描画対象バッファ読み取り用のテクスチャのマッピングに失敗しました\n");
    }
    staging.isMapped = true;
    view = {*format, Width(area), Height(area), static_cast<int>(mapped.RowPitch),
            BorrowPixels(static_cast<uint8_t*>(mapped.pData))};
    return 0;
}

// Compressed blocks have no pixels to be read. This draws them into a texture that has.
bool ExpandBlocks(const D3D11Surface& source, const RECT& area, D3D11OwnedSurface& expanded) {
    const D3D11_TEXTURE2D_DESC description =
        D3D11_DescribeTexture(Width(area), Height(area), DXGI_FORMAT_R8G8B8A8_UNORM, D3D11_BIND_RENDER_TARGET);
    return expanded.texture.Create(&description, nullptr) && expanded.target.Create(expanded.texture, nullptr) &&
           D3D11_StretchCopy({source, area, expanded.Borrow()}) == 0;
}

// The depth graph's buffer where that is large enough, else the target's own, else the screen's.
D3D11DepthTarget ChooseDepthTarget() {
    const RenderTarget& drawTarget = drawState.targets[0];
    const Surface target = FindSurface(drawTarget);
    const DeviceTexture* lender =
        LookupShadowMap(drawTarget.graph) ? nullptr : FindSurface({drawState.depthGraph}).texture;
    const D3D11DepthTarget screen = D3D11_GetScreenDepthBuffer();
    if (!target.texture) {
        const bool fits = lender && lender->width == screenSettings.width && lender->height == screenSettings.height;
        return fits ? D3D11_RecordOf(*lender).BorrowDepth(0) : screen;
    }
    if (lender && lender->width >= target.texture->width && lender->height >= target.texture->height) {
        return D3D11_RecordOf(*lender).BorrowDepth(target.mipLevel);
    }
    const D3D11DepthTarget own = D3D11_RecordOf(*target.texture).BorrowDepth(target.mipLevel);
    const bool isLikeScreen = D3D11_FindSurface(target).Area() == D3D11Surface{screen.texture}.Area();
    return !own.view && isLikeScreen ? screen : own;
}

}  // namespace

D3D11Surface D3D11_FindSurface(const Surface& surface) {
    if (!surface.texture) return D3D11_GetScreenSurface();
    return D3D11_RecordOf(*surface.texture).Borrow(surface.face, surface.mipLevel);
}

void D3D11_ClearSurface(const D3D11Surface& surface, const ColorRGBA& color, const RECT* area) {
    if (!surface.target) return;
    const float channels[] = {color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f, color.alpha / 255.0f};
    if (area) {
        d3d11.context->ClearView(surface.target, channels, area, 1);
    } else {
        d3d11.context->ClearRenderTargetView(surface.target, channels);
    }
}

void D3D11_ReleaseStagingTexture() {
    UnmapStaging();
    staging = {};
}

int D3D11BackEnd::BindRenderTarget(int slot, const Surface* surface) {
    const D3D11Surface target = surface ? D3D11_FindSurface(*surface) : D3D11Surface();
    if (surface && !target.target) return -1;
    D3D11State_SetPSResources(0, decltype(d3d11State.bound.resources){});
    MarkStateChanged();
    return D3D11State_SetRenderTarget(target, slot);
}

int D3D11BackEnd::RestoreDrawTargetDepthBuffer() {
    return D3D11Dev_Exists() ? D3D11State_SetDepthTarget(ChooseDepthTarget()) : -1;
}

int D3D11BackEnd::ClearDrawTarget(const RECT* area) {
    if (!D3D11Dev_Exists() || IsDrawTargetLost()) return -1;
    FlushDrawBatch();
    for (int slot = 0; slot < graphicsSystem.device.renderTargets; ++slot) {
        const RenderTarget& target = drawState.targets[slot];
        const Surface surface = FindSurface(target);
        if (target.graph == boundScreen) {
            D3D11_ClearSurface(d3d11State.bound.targets[slot], drawState.background, area);
        } else if (slot == 0 || surface.texture) {
            D3D11_ClearSurface(D3D11_FindSurface(surface), drawState.background, area);
        }
    }
    if (const auto depth = d3d11State.bound.depth.view) {
        constexpr float farthest[4] = {1};
        d3d11.context->ClearView(depth, farthest, area, area ? 1 : 0);
    }
    return 0;
}

bool D3D11BackEnd::FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) {
    if (!D3D11Dev_Exists() || !graph.source->format.isRenderTarget) return false;
    const Surface surface{TextureOf(graph.source->parts.front())};
    if (!surface.texture) return false;
    FlushDrawBatch();
    D3D11_ClearSurface(D3D11_FindSurface(surface), color, &area);
    return ResolveSurface(surface) == 0;
}

int D3D11BackEnd::ResolveSurface(const Surface& surface) {
    const D3D11TextureRecord* record = surface.texture ? &D3D11_RecordOf(*surface.texture) : nullptr;
    if (!record || !record->multisampled) return 0;
    const UINT subresource = record->Subresource(surface.face, surface.mipLevel);
    d3d11.context->ResolveSubresource(record->texture, subresource, record->multisampled, subresource, record->format);
    return 0;
}

int D3D11BackEnd::ReadSurface(const Surface& surface, const RECT& area, BaseImage& view) {
    const UINT subresource =
        surface.texture ? D3D11_RecordOf(*surface.texture).Subresource(surface.face, surface.mipLevel) : 0;
    const D3D11Surface source = D3D11_FindSurface(surface);
    D3D11OwnedSurface expanded;
    const bool hasBlocks = !D3D11_GetDxgiColorFormat(source.Describe().Format) && ExpandBlocks(source, area, expanded);
    const int result = hasBlocks ? D3D11_MapTextureForRead(expanded.texture, 0, expanded.Borrow().Area(), view)
                                 : D3D11_MapTextureForRead(source.texture, subresource, area, view);
    if (result < 0) {
        return AddErrorLogTextUtf16(u"描画対象バッファのロックに失敗しました\n");
    }
    // Blending leaves anything in the screen's alpha. Only a window that lets the desktop through by it has a use for
    // it.
    if (!surface.texture && GetWindowLayering() != WindowLayering::Alpha) {
        view.format.alpha = {};
        UpdateColorFormatUnusedMask(view.format);
    }
    return 0;
}

void D3D11BackEnd::EndSurfaceRead() { UnmapStaging(); }

int D3D11BackEnd::CopySurface(const Surface& source, const RECT& area, const Surface& destination, int x, int y) {
    const RECT place{x, y, x + Width(area), y + Height(area)};
    D3D11Copy copy{D3D11_FindSurface(source), area, D3D11_FindSurface(destination), place};
    if (!copy.source.view || !copy.destination.target) return -1;
    if (!source.texture) {
        D3D11_ResolveScreen();
        D3D11_ClearSurface(copy.destination, {.alpha = 255}, &place);
        copy.blend = D3D11CopyBlend::KeepAlpha;
    }
    return D3D11_StretchCopy(copy);
}

}  // namespace qz
