#include "QzD3D11Textures.h"

#include <algorithm>

#include "QzD3D11OutputWindows.h"
#include "QzD3D11StretchCopy.h"
#include "QzDeviceBuffers.h"
#include "QzLog.h"
#include "QzTextureFormat.h"

namespace qz {

using namespace win;

namespace {

constexpr int cubeFaces = 6;
constexpr int integerShadowCode = 42, floatShadowCode = 43;

int Fail(const char16_t* what) { return AddErrorLogFormatUtf16(u"%sの作成に失敗しました", what); }

DXGI_FORMAT FormatOf(const GraphSource& source) {
    return d3d11Formats.byCode[ChooseTextureColorFormatIndex(source.format)];
}

DXGI_SAMPLE_DESC ChooseSamples(const GraphFormat& format, DXGI_FORMAT pixels) {
    if (format.multisampleCount < 2 || !format.isRenderTarget || format.isCubeMap || format.mipLevels > 1 ||
        d3d11.featureLevel < D3D_FEATURE_LEVEL_10_0) {
        return {};
    }
    constexpr int mostSamples = 32;
    DXGI_SAMPLE_DESC samples{static_cast<UINT>(std::min(format.multisampleCount, mostSamples)),
                             static_cast<UINT>(format.multisampleQuality)};
    D3D11Dev_CheckMultiSampleParam(pixels, samples);
    return samples;
}

// A new texture holds zeros, so the targets need no clearing.
int CreateTargets(D3D11TextureRecord& record, const D3D11_TEXTURE2D_DESC& description) {
    const D3D11_RTV_DIMENSION dimension = description.ArraySize > 1 ? D3D11_RTV_DIMENSION_TEXTURE2DARRAY
                                          : record.multisampled     ? D3D11_RTV_DIMENSION_TEXTURE2DMS
                                                                    : D3D11_RTV_DIMENSION_TEXTURE2D;
    for (UINT face = 0; face < description.ArraySize; ++face) {
        for (UINT level = 0; level < description.MipLevels; ++level) {
            const D3D11_RENDER_TARGET_VIEW_DESC view{description.Format, dimension, level, face};
            if (!record.targets.emplace_back().Create(record.Borrow().texture, &view)) {
                return D3D11_LogTextureFailure(u"テクスチャ用レンダーターゲットビュー", description);
            }
        }
    }
    return 0;
}

// `description` is that of what is drawn on.
int CreateDepthBuffer(D3D11TextureRecord& record, D3D11_TEXTURE2D_DESC description, int bits) {
    const D3D11DepthFormat& format = d3d11Formats.Depth(bits);
    description.Format = format.texture;
    description.ArraySize = 1;
    description.MiscFlags = 0;
    description.BindFlags = D3D11_BIND_DEPTH_STENCIL | D3D11_BIND_SHADER_RESOURCE;
    if (format.texture != DXGI_FORMAT_D16_UNORM && description.SampleDesc.Count == 1 &&
        record.depthTexture.Create(&description, nullptr)) {
        const D3D11_SHADER_RESOURCE_VIEW_DESC view{.Format = format.shaderView, .MipLevels = description.MipLevels};
        record.depthShaderView.Create(record.depthTexture, &view);
    }
    description.BindFlags = D3D11_BIND_DEPTH_STENCIL;
    if (!record.depthTexture && !record.depthTexture.Create(&description, nullptr)) {
        return Fail(u"書き込み専用マルチサンプル深度テクスチャ");
    }
    for (int level = 0; level < record.mipLevels; ++level) {
        record.depthViews.push_back(D3D11_CreateDepthView(record.depthTexture, format, level));
        if (!record.depthViews.back()) return Fail(u"深度バッファ用深度ステンシルビュー");
    }
    return 0;
}

int D3D11_CreateSourceTextures(D3D11TextureRecord& record, const D3D11_TEXTURE2D_DESC& description,
                               const GraphFormat& format) {
    D3D11_TEXTURE2D_DESC drawnOn = description;
    drawnOn.SampleDesc = ChooseSamples(format, description.Format);
    const bool isMultisampled = drawnOn.SampleDesc.Count > 1;
    if (isMultisampled && !record.multisampled.Create(&drawnOn, nullptr)) return Fail(u"マルチサンプルテクスチャ");
    if (!record.texture.Create(&description, nullptr)) return Fail(u"テクスチャ");

    if (format.isRenderTarget) {
        if (CreateTargets(record, description) < 0) return -1;
        const bool fitsScreenDepth = isMultisampled == (d3d11Windows.samples.Count > 1);
        if ((format.depthBits > 0 || !fitsScreenDepth) && CreateDepthBuffer(record, drawnOn, format.depthBits) < 0) {
            return -1;
        }
    }
    const D3D11_SHADER_RESOURCE_VIEW_DESC view{
        description.Format, format.isCubeMap ? D3D11_SRV_DIMENSION_TEXTURECUBE : D3D11_SRV_DIMENSION_TEXTURE2D, 0,
        description.MipLevels};
    if (record.view.Create(record.texture, &view)) return 0;
    return D3D11_LogTextureFailure(u"テクスチャ用シェーダーリソースビュー", description);
}

int D3D11_CreateShadowMapTextures(D3D11TextureRecord& record, const D3D11_TEXTURE2D_DESC& description, int depthBits) {
    const D3D11DepthFormat& format = d3d11Formats.Depth(depthBits);
    const auto depth = D3D11_DescribeTexture(record.width, record.height, format.texture, D3D11_BIND_DEPTH_STENCIL);
    if (!record.depthTexture.Create(&depth, nullptr)) return Fail(u"シャドウマップ用深度バッファテクスチャ");
    record.depthViews.push_back(D3D11_CreateDepthView(record.depthTexture, format, 0));
    if (!record.depthViews.back()) return Fail(u"シャドウマップ用深度ステンシルビュー");
    if (!record.texture.Create(&description, nullptr)) return Fail(u"シャドウマップ用テクスチャ");
    if (!record.targets.emplace_back().Create(record.texture, nullptr)) {
        return D3D11_LogTextureFailure(u"シャドウマップ用レンダーターゲットビュー", description);
    }
    if (record.view.Create(record.texture, nullptr)) return 0;
    return D3D11_LogTextureFailure(u"シャドウマップ用シェーダーリソースビュー", description);
}

}  // namespace

D3D11TextureRecord::D3D11TextureRecord(const D3D11_TEXTURE2D_DESC& description)
    : format(description.Format), mipLevels(static_cast<int>(description.MipLevels)) {
    width = static_cast<int>(description.Width);
    height = static_cast<int>(description.Height);
}

D3D11TextureRecord::~D3D11TextureRecord() {
    d3d11BackEnd.ForgetTexture(*this);
    D3D11State_UnbindView(view);
    D3D11State_UnbindView(depthShaderView);
    D3D11State_UnbindTexture(Borrow().texture);
    D3D11State_UnbindTexture(depthTexture);
}

D3D11Surface D3D11TextureRecord::Borrow(int face, int mipLevel) const {
    const UINT index = Subresource(face, mipLevel);
    const bool isTarget = mipLevel < mipLevels && index < targets.size();
    return {multisampled ? multisampled : texture, view, isTarget ? targets[index].Get() : nullptr, mipLevel};
}

D3D11DepthTarget D3D11TextureRecord::BorrowDepth(int mipLevel) const {
    return mipLevel < std::ssize(depthViews) ? D3D11DepthTarget{depthTexture, depthViews[mipLevel], mipLevel}
                                             : D3D11DepthTarget{};
}

D3D11_TEXTURE2D_DESC D3D11_DescribeTexture(int width, int height, DXGI_FORMAT format, UINT uses) {
    return {
        .Width = static_cast<UINT>(width), .Height = static_cast<UINT>(height), .Format = format, .BindFlags = uses};
}

D3D11Ptr<ID3D11DepthStencilView> D3D11_CreateDepthView(ID3D11Texture2D* texture, const D3D11DepthFormat& format,
                                                       int mipLevel) {
    const bool isMultisampled = D3D11Surface{texture}.Describe().SampleDesc.Count > 1;
    const D3D11_DEPTH_STENCIL_VIEW_DESC description{
        format.depthView, isMultisampled ? D3D11_DSV_DIMENSION_TEXTURE2DMS : D3D11_DSV_DIMENSION_TEXTURE2D,
        static_cast<UINT>(mipLevel)};
    D3D11Ptr<ID3D11DepthStencilView> view;
    if (view.Create(texture, &description)) d3d11.context->ClearDepthStencilView(view, D3D11_CLEAR_DEPTH, 1, 0);
    return view;
}

int D3D11_LogTextureFailure(const char16_t* what, const D3D11_TEXTURE2D_DESC& description) {
    return AddErrorLogFormatUtf16(u"%sの作成に失敗しました  Format:%d  SizeX:%d  SizeY:%d ", what, description.Format,
                                  description.Width, description.Height);
}

std::unique_ptr<DeviceTexture> D3D11BackEnd::CreateTexture(const GraphSource& source, const TexturePart& part) {
    const GraphFormat& format = source.format;
    D3D11_TEXTURE2D_DESC description =
        D3D11_DescribeTexture(part.textureWidth, part.textureHeight, FormatOf(source),
                              D3D11_BIND_SHADER_RESOURCE | (format.isRenderTarget ? D3D11_BIND_RENDER_TARGET : 0));
    if (description.Format == DXGI_FORMAT_UNKNOWN) {
        AddErrorLogTextUtf16(u"指定のフォーマットで作成できるテクスチャフォーマットがありませんでした\n");
        return nullptr;
    }
    description.MipLevels = std::max(format.mipLevels, 1);
    if (format.isCubeMap) {
        description.ArraySize = cubeFaces;
        description.MiscFlags = D3D11_RESOURCE_MISC_TEXTURECUBE;
    }
    auto record = std::make_unique<D3D11TextureRecord>(description);
    return D3D11_CreateSourceTextures(*record, description, format) == 0 ? std::move(record) : nullptr;
}

int D3D11_UseOutsideTexture(GraphSource& source, ID3D11Texture2D& texture) {
    if (source.parts.size() != 1) return -1;
    TexturePart& part = source.parts.front();
    const D3D11Surface outside{&texture};
    const D3D11_TEXTURE2D_DESC description = outside.Describe();
    const bool fitsFormat = FormatOf(source) == description.Format || FormatOf(source) == DXGI_FORMAT_UNKNOWN;
    if (!fitsFormat || outside.Area() != RECT{0, 0, part.textureWidth, part.textureHeight}) return -1;

    auto record = std::make_unique<D3D11TextureRecord>(description);
    texture.AddRef();
    record->texture = D3D11Ptr(&texture);
    if (!record->view.Create(record->texture, nullptr)) {
        return D3D11_LogTextureFailure(u"テクスチャ用シェーダーリソースビュー", description);
    }
    d3d11BackEnd.FlushDrawBatch();
    part.texture = std::move(record);
    return 0;
}

const ColorFormat* D3D11BackEnd::TextureColorFormat(const GraphSource& source) const {
    const DXGI_FORMAT format = FormatOf(source);
    if (format == DXGI_FORMAT_UNKNOWN) return nullptr;
    const ColorFormat* pixels = D3D11_GetDxgiColorFormat(format);
    return pixels ? pixels : &GetTextureColorFormat(source.textureFormat);  // the blocks that were asked for
}

int D3D11BackEnd::WriteTexture(DeviceTexture& texture, const TextureWrite& write) {
    const D3D11TextureRecord& record = D3D11_RecordOf(texture);
    const D3D11_BOX box = D3D11_BoxOf(write.area);
    const bool areBlocks = !D3D11_GetDxgiColorFormat(record.format);
    d3d11.context->UpdateSubresource(record.texture, record.Subresource(write.face, write.mipLevel),
                                     areBlocks ? nullptr : &box, write.pixels, write.pitch, 0);
    // The samples get the pixels too, or the next resolve would undo the write.
    return record.multisampled ? D3D11_StretchCopy({record.Borrow(), write.area, record.Borrow(), write.area}) : 0;
}

int D3D11BackEnd::CreateShadowMap(ShadowMapRecord& shadowMap) {
    const DXGI_FORMAT format = d3d11Formats.byCode[shadowMap.floatDepths ? floatShadowCode : integerShadowCode];
    if (format == DXGI_FORMAT_UNKNOWN) {
        return AddErrorLogTextUtf16(
            u"シャドウマップデータ用のフォーマットで作成できるテクスチャフォーマットがありませんでした\n");
    }
    const D3D11_TEXTURE2D_DESC description = D3D11_DescribeTexture(
        shadowMap.width, shadowMap.height, format, D3D11_BIND_SHADER_RESOURCE | D3D11_BIND_RENDER_TARGET);
    auto record = std::make_unique<D3D11TextureRecord>(description);
    if (D3D11_CreateShadowMapTextures(*record, description, shadowMap.depthBits) < 0) return -1;
    shadowMap.object = std::move(record);
    return 0;
}

}  // namespace qz
