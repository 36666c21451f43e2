#include "QzLog.h"
#include "QzSoftwareBackEnd.h"

namespace qz {

int SoftwareBackEnd::CreateGraphImage(GraphSource& source) {
    const GraphFormat& format = source.format;
    MemImgOptions options{.colorType = MemImgColorType::Channel8};
    if (!format.isBlendImage) {
        // Palettes hold colours of the screen's depth.
        const int bits = format.hasPalette ? GetScreenColorBits() : format.colorBits;
        options.colorType = bits == 16 ? MemImgColorType::RGB16 : MemImgColorType::RGB32;
        options.palette = format.hasPalette;
        options.alpha = format.hasAlpha;
        const uint32_t color = source.transparentColor;
        const ColorFormat& pixels = MemImgGetColorFormat(*options.colorType, false, false);
        options.transparentColor =
            format.hasPalette ? 0xFFFF
                              : PackColorForFormat(pixels, color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF, 0) &
                                    ~pixels.unused.mask;
    }
    if (MemImgCreate(source.image, source.width, source.height, options) < 0) {
        return AddErrorLogTextUtf16(format.isBlendImage ? u"ブレンド画像用メモリイメージの作成に失敗しました\n"
                                                        : u"メモリイメージの作成に失敗しました\n");
    }
    MemImgFill(source.image, nullptr, 0);
    return 0;
}

int SoftwareBackEnd::LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) {
    const MemImg& image = GetSoftwareImage(target.graph);
    if (!image.base) return -1;
    view.format = *image.base->format;
    view.width = area.right - area.left;
    view.height = area.bottom - area.top;
    view.pitch = image.base->pitch;
    view.pixels = BorrowPixels(image.Row(area.top) + area.left * view.format.bytesPerPixel);
    return 0;
}

}  // namespace qz
