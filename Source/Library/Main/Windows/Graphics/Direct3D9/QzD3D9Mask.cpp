/*
 * Creates the two textures of the mask screen, fills one of them from the mask bytes, and draws
 * the other through it onto a destination. The formats come from d3d9Formats, so that table must
 * be filled first. Updates turn bytes of maskScreen into texels with all bits set or none. The
 * final draw puts the drawn picture in stage 0 and the mask in stage 1, and uses a pixel shader
 * or, when there is none, two blended passes.
 */
#include "QzD3D9Mask.h"

#include <algorithm>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Formats.h"
#include "QzLog.h"
#include "QzRect.h"

namespace qz {

using namespace win;

namespace {

std::nullopt_t Fail(const char16_t* reason) {
    AddErrorLogFormatUtf16(reason);
    return std::nullopt;
}

template <class Texel>
void WriteTexels(const D3DLOCKED_RECT& locked, const RECT& area) {
    for (ptrdiff_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* bytes = maskScreen.pixels.get() + y * maskScreen.width + area.left;
        // pBits points at the locked rectangle's own corner, so rows count from area.top: with a
        // top of 10, row 10 goes to offset 0.
        auto* texels = reinterpret_cast<Texel*>(static_cast<uint8_t*>(locked.pBits) + (y - area.top) * locked.Pitch);
        // A byte of 1 gives 0xFFFFFFFF or 0xFFFF. With all bits alike, alpha is full or empty
        // wherever the format keeps it.
        std::transform(bytes, bytes + Width(area), texels,
                       [](uint8_t byte) { return static_cast<Texel>(byte ? ~0 : 0); });
    }
}

int DrawWith(const D3D9BlendStageInfo& info, const MaskedCopy& copy, IDirect3DPixelShader9* shader = nullptr) {
    return D3D9_DrawCopy(
        {.info = info,
         .pixelShader = shader,
         .source = copy.area,
         .textureSizes = {SIZE{copy.drawn.width, copy.drawn.height}, {copy.mask.width, copy.mask.height}},
         .destination = copy.area});
}

// Stages can't both test the mask's alpha and hand on that of the drawn pixel. So a first pass wipes the pixels that
// are open, and a second adds what was drawn there. Of a graph they can take only the alpha as a mask.
int DrawWithStages(D3D9BlendStageInfo info, const MaskedCopy& copy) {
    // The weight of the drawn picture. Unreversed it is 1 minus the mask's alpha, so a mask byte
    // of 0 lets the picture through and any other keeps the destination.
    const int16_t open = D3DTA_TEXTURE | D3DTA_ALPHAREPLICATE | (copy.reversed ? 0 : D3DTA_COMPLEMENT);
    const auto pass = [&](const D3D9StageOperation& withMask, const BlendEquation& equation) {
        const D3D9StageOperation drawn{D3DTOP_SELECTARG1, D3DTA_TEXTURE};
        info.stages[0].step = {drawn, drawn, 0};
        info.stages[1].step = {withMask, withMask, 1};
        info.blend = {.enabled = true, .color = equation, .alpha = equation};
        return DrawWith(info, copy);
    };
    // The first pass multiplies the destination by 1 minus the weight, and the second adds the
    // picture times the weight. The other order would wipe what was just added, and without the
    // wipe the sum would be too bright.
    if (pass({D3DTOP_SELECTARG1, open}, {BlendFactor::Zero, BlendFactor::InverseSourceAlpha}) != 0) return -1;
    return pass({D3DTOP_MODULATE, open, D3DTA_CURRENT}, {BlendFactor::One, BlendFactor::One});
}

}  // namespace

std::optional<MaskSurfaces> D3D9_CreateMaskSurfaces(int width, int height) {
    // What is drawn through the mask keeps its alpha, where the device can do that at full depth.
    const D3DFORMAT withAlpha = d3d9Formats.byIndex[D3D9FormatTable::targetWithAlpha];
    const D3DFORMAT screenFormat =
        withAlpha == D3DFMT_A8R8G8B8 ? withAlpha : d3d9Formats.byIndex[D3D9FormatTable::screenTarget];
    const D3DFORMAT imageFormat = d3d9Formats.byIndex[D3D9FormatTable::maskImage];
    if (screenFormat == D3DFMT_UNKNOWN) {
        return Fail(u"マスク描画用カラーバッファで使用できるテクスチャフォーマットがありませんでした");
    }
    if (imageFormat == D3DFMT_UNKNOWN) {
        return Fail(u"マスク描画用アルファチャンネルバッファで使用できるテクスチャフォーマットがありませんでした");
    }
    const SIZE size = D3D9_RoundUpToPowersOfTwo({width, height});
    MaskSurfaces surfaces;
    surfaces.image = D3D9_CreateTexture({.size = size, .format = imageFormat, .isDynamic = true});
    if (!surfaces.image) return Fail(u"マスク用イメージテクスチャの作成に失敗しました");
    surfaces.screen = D3D9_CreateTexture({.size = size, .format = screenFormat, .isRenderTarget = true});
    if (!surfaces.screen) return Fail(u"マスク用スクリーンテクスチャの作成に失敗しました");
    return surfaces;
}

int D3D9_UpdateMaskImageTexture(const DeviceTexture& image, const RECT& area) {
    if (IsEmptyRect(area)) return 0;
    const D3D9TextureRecord& texture = *D3D9_RecordOf(&image);
    IDirect3DSurface9& surface = *texture.Picture(0, 0);
    D3DLOCKED_RECT locked;
    if (FAILED(surface.LockRect(&locked, &area, 0))) return -1;
    // Any format but this one is written with two bytes per texel, so the table's mask format must
    // be one of these two sizes.
    texture.description.format == D3DFMT_A8R8G8B8 ? WriteTexels<uint32_t>(locked, area)
                                                  : WriteTexels<uint16_t>(locked, area);
    return D3D9_ResultOf(surface.UnlockRect());
}

int D3D9_MaskEndDraw(const MaskedCopy& copy) {
    if (D3D9_SetRenderTargetSlot(0, &copy.destination) != 0) return -1;
    D3D9BlendStageInfo info{.stageCount = 2};
    // DrawWithStages reads the mask as the second stage's texture and the picture as
    // D3DTA_CURRENT, and textureSizes has the same order, so the three must change together.
    info.stages[0].texture = D3D9_ObjectOf(&copy.drawn);
    info.stages[1].texture = D3D9_ObjectOf(&copy.mask);
    IDirect3DPixelShader9* shader = D3D9_GetMaskShader(copy.channel, copy.reversed);
    return shader ? DrawWith(info, copy, shader) : DrawWithStages(info, copy);
}

}  // namespace qz
