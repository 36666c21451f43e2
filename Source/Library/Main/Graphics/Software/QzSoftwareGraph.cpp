#include <algorithm>

#include "QzLog.h"
#include "QzPixelAccess.h"
#include "QzRect.h"
#include "QzSoftwareBackEnd.h"

// The software renderer's images of graphs: made, filled, copied and read.
namespace qz {

namespace {

constexpr uint32_t noIndex = 0xFFFF;  // while no picture has brought its palette

uint32_t PackPixel(MemImgColorType colorType, uint32_t color) {
    const ColorFormat& format = MemImgGetColorFormat(colorType, false, false);
    return PackColorForFormat(format, color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF, 0);
}

}  // namespace

int SoftwareBackEnd::CreateGraphImage(GraphSource& source) {
    const GraphFormat& format = source.format;
    MemImgOptions options{.colorType = MemImgColorType::Channel8};
    if (!format.isBlendImage) {
        // Palettes hold colours of the screen's depth.
        const int bits = format.hasPalette ? GetScreenColorBits() : format.colorBits;
        options.colorType = bits == 16 ? MemImgColorType::RGB16 : MemImgColorType::RGB32;
        options.palette = format.hasPalette;
        options.alpha = format.hasAlpha;
        options.transparentColor = format.hasPalette ? noIndex : PackPixel(*options.colorType, source.transparentColor);
    }
    if (MemImgCreate(source.image, source.width, source.height, options) < 0) {
        return AddErrorLogTextUtf16(format.isBlendImage ? u"ブレンド画像用メモリイメージの作成に失敗しました\n"
                                                        : u"メモリイメージの作成に失敗しました\n");
    }
    if (!format.hasAlpha) source.image.base->usesTransparentColor = false;  // until a picture with one is loaded
    MemImgFill(source.image, nullptr, 0);
    return 0;
}

int SoftwareBackEnd::UploadImage(GraphSource& destination, int x, int y, const BaseImage& image,
                                 const BaseImage* alphaImage, const RECT& area, bool colorKeyTransparency) {
    const int result = MemImgCopyFromBaseImage(image, alphaImage, destination.image, area.left, area.top, Width(area),
                                               Height(area), x, y, colorKeyTransparency);
    if (result < 0) return -1;
    MemImgBase& base = *destination.image.base;
    if (base.hasPalette && colorKeyTransparency) {
        const uint32_t colorBits = ~MemImgGetColorFormat(base.colorType, false, false).unused.mask;
        const uint32_t color = PackPixel(base.colorType, destination.transparentColor) & colorBits;
        const auto entry = std::ranges::find(base.palette, color);
        base.transparentColor = entry == base.palette.end() ? 0 : entry - base.palette.begin();
    }
    return 0;
}

bool SoftwareBackEnd::FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) {
    MemImgFill(graph.image, &area, MemImgPackPixel(graph.image, color));
    return true;
}

int SoftwareBackEnd::CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y,
                                   const GraphRecord& destination) {
    return MemImgCopy(destination.image, GetSoftwareImage(source.graph), &area, x, y) < 0 ? -1 : 0;
}

int SoftwareBackEnd::ClearDrawTarget(const RECT* area) {
    const MemImg& image = GetSoftwareImage(drawState.targets[0].graph);
    if (!image.base) return -1;
    MemImgFill(image, area, MemImgPackPixel(image, drawState.background));
    return 0;
}

int SoftwareBackEnd::ReadPixel(int x, int y) {
    const MemImg& image = GetSoftwareImage(drawState.targets[0].graph);
    if (x < 0 || y < 0 || x >= image.width || y >= image.height) return -1;
    const int bytes = image.base->format->bytesPerPixel;
    return static_cast<int>(LoadPixel(image.Row(y) + x * bytes, bytes));
}

int SoftwareBackEnd::LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) {
    const MemImg& image = GetSoftwareImage(target.graph);
    if (!image.base) return -1;
    view.format = MemImgGetPixelFormat(image);
    view.width = Width(area);
    view.height = Height(area);
    view.pitch = image.base->pitch;
    view.pixels = BorrowPixels(image.Row(area.top) + area.left * view.format.bytesPerPixel);
    return 0;
}

}  // namespace qz
