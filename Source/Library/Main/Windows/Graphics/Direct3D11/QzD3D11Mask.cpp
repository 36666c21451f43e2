/*
 * Makes the mask screen's two textures, uploads the mask's pixels into one and draws pictures
 * through it. WriteMaskImage copies part of the mask from memory, and CopyThroughMask runs a
 * stretch copy whose pixel shader reads the picture and the mask together.
 */
#include "QzD3D11Shaders.h"
#include "QzD3D11StretchCopy.h"
#include "QzD3D11Targets.h"
#include "QzD3D11Textures.h"
#include "QzLog.h"
#include "QzMaskScreen.h"

// The mask screen on the device.
namespace qz {

using namespace win;

namespace {

std::nullopt_t Fail(std::u16string_view reason) {
    AddErrorLogTextUtf16(reason);
    return std::nullopt;
}

size_t FindMaskShader(const MaskedCopy& copy) {
    using namespace d3d11BaseSlot;
    if (!copy.channel) return copy.reversed ? reversedMask : mask;
    // The channel's number is added to the first slot of its group, so the shaders of a group must
    // follow the order of the channels.
    return (copy.reversed ? reversedGraphMask : graphMask) + static_cast<size_t>(*copy.channel);
}

}  // namespace

std::optional<MaskSurfaces> D3D11BackEnd::CreateMaskSurfaces(int width, int height) {
    const DXGI_FORMAT maskFormat = d3d11Formats.byCode[D3D11TextureTableFormats::maskCode];
    D3D11_TEXTURE2D_DESC description = D3D11_DescribeTexture(width, height, maskFormat, D3D11_BIND_SHADER_RESOURCE);
    auto image = std::make_unique<D3D11TextureRecord>(description);
    if (!image->texture.Create(&description, nullptr)) return Fail(u"マスクイメージ用テクスチャの作成に失敗しました");
    if (!image->view.Create(image->texture, nullptr)) {
        return Fail(u"マスクイメージテクスチャ用シェーダーリソースビューの作成に失敗しました");
    }

    // The description is reused: the screen keeps the size and the shader binding, but takes the
    // screen's format and can also be drawn to. The image's record was built before this change.
    description.Format = d3d11ScreenFormat;
    description.BindFlags |= D3D11_BIND_RENDER_TARGET;
    auto screen = std::make_unique<D3D11TextureRecord>(description);
    if (!screen->texture.Create(&description, nullptr))
        return Fail(u"マスク用スクリーンテクスチャの作成に失敗しました\n");
    if (!screen->view.Create(screen->texture, nullptr)) {
        return Fail(u"マスクスクリーンテクスチャ用シェーダーリソースビューの作成に失敗しました");
    }
    if (!screen->targets.emplace_back().Create(screen->texture, nullptr)) {
        return Fail(u"マスクスクリーンテクスチャ用レンダーターゲットビューの作成に失敗しました");
    }
    // Both textures are handed over together; on an earlier return the unique pointers release
    // whatever was made.
    return MaskSurfaces{std::move(image), std::move(screen)};
}

int D3D11BackEnd::WriteMaskImage(DeviceTexture& image, const RECT& area) {
    const D3D11_BOX box = D3D11_BoxOf(area);
    // Points at the area's top left pixel, one byte each: with a width of 640, left 10 and top 2
    // give 1290. The full width is the pitch that leads to the next row.
    const uint8_t* first = &maskScreen.pixels[static_cast<size_t>(area.top) * maskScreen.width + area.left];
    d3d11.context->UpdateSubresource(D3D11_RecordOf(image).texture, 0, &box, first, maskScreen.width, 0);
    return 0;
}

int D3D11BackEnd::CopyThroughMask(const MaskedCopy& copy) {
    // All three areas are the same, so each pixel meets the mask's pixel at its own position.
    return D3D11_StretchCopy({.source = D3D11_RecordOf(copy.drawn).Borrow(),
                              .sourceArea = copy.area,
                              .destination = D3D11_FindSurface(copy.destination),
                              .destinationArea = copy.area,
                              .pixelShader = d3d11BaseShaders.PixelShader(FindMaskShader(copy)),
                              .second = D3D11_RecordOf(copy.mask).Borrow(),
                              .secondArea = copy.area});
}

}  // namespace qz
