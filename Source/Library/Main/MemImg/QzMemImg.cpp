#include "QzMemImg.h"

#include <algorithm>

#include "QzBaseImage.h"
#include "QzMemImgTransStream.h"
#include "QzPixelRows.h"
#include "QzRect.h"

namespace qz {

namespace {

// For images of either kind.
bool Contains(const auto& image, int64_t x, int64_t y, int64_t width, int64_t height) {
    return x >= 0 && y >= 0 && width >= 0 && height >= 0 && x + width <= image.width && y + height <= image.height;
}

PixelTarget TargetOf(const MemImg& image) { return {image.pixels, image.base->pitch, *image.base->format}; }

void TakePalette(MemImgBase& base, const ColorFormat& format) {
    for (size_t i = 0; i < base.palette.size(); ++i) {
        const PaletteEntry& entry = format.palette[i];
        base.palette[i] = base.colorType == MemImgColorType::RGB32
                              ? entry.red << 16 | entry.green << 8 | entry.blue
                              : entry.red >> 3 << 11 | entry.green >> 2 << 5 | entry.blue >> 3;
    }
}

// Pictures bring anything in the bits that no channel uses, but the transparent colour is compared with whole pixels.
void SetUnusedBits(const MemImg& image, int x, int y, int width, int height) {
    const ColorFormat& format = *image.base->format;
    const uint32_t unused = format.unused.mask;
    if (unused == 0) return;
    for (int row = y; row < y + height; ++row) {
        uint8_t* pixels = image.Pixel(x, row);
        MoveBitsRow({.moves = {{.mask = ~unused}}, .set = unused}, pixels, format.bytesPerPixel, pixels,
                    format.bytesPerPixel, width);
    }
}

// Settles the pitch and gives the first row: in the caller's memory or in new one. Null when either can't be.
uint8_t* ProvidePixels(MemImgBase& base, const MemImgOptions& options) {
    constexpr int rowUnit = 16;
    constexpr size_t alignment = 64;  // the widest registers read fastest from such addresses
    const auto bytes = options.pitch == 0 ? CheckedImageBytes(base.width, base.height, base.pixelBytes, rowUnit)
                                          : CheckedImageBytes(options.pitch, base.height, 1);
    if (!bytes || base.width < 1 || base.width > bytes->pitch / base.pixelBytes) return nullptr;
    if ((bytes->pitch | reinterpret_cast<uintptr_t>(options.pixels)) % base.pixelBytes != 0) return nullptr;
    base.pitch = bytes->pitch;
    if (options.pixels) return options.pixels;
    base.memory = AllocLibBuffer<uint8_t>(bytes->size + alignment);
    if (!base.memory) return nullptr;
    return base.memory.get() + (-reinterpret_cast<uintptr_t>(base.memory.get()) & (alignment - 1));
}

}  // namespace

const ColorFormat& MemImgGetColorFormat(MemImgColorType colorType, bool alpha, bool palette) {
    // By colour type, palette and alpha.
    static const auto formats = [] {
        std::array<std::array<std::array<ColorFormat, 2>, 2>, 4> all;
        for (const uint32_t withAlpha : {0, 1}) {
            const uint32_t alpha16 = withAlpha * 0xFF0000, alpha32 = withAlpha * 0xFF000000;
            SetupColorFormatFromMasks(all[0][false][withAlpha], withAlpha ? 32 : 16, 0xF800, 0x07E0, 0x001F, alpha16);
            SetupColorFormatFromMasks(all[0][true][withAlpha], 8, 0xF800, 0x07E0, 0x001F, alpha16);
            SetupColorFormatFromMasks(all[1][false][withAlpha], 32, 0xFF0000, 0xFF00, 0xFF, alpha32);
            SetupColorFormatFromMasks(all[1][true][withAlpha], 8, 0xFF0000, 0xFF00, 0xFF, alpha32);
        }
        // One channel that is all of them.
        SetupColorFormatFromMasks(all[2][false][false], 8, 0xFF, 0xFF, 0xFF, 0xFF);
        SetupColorFormatFromMasks(all[3][false][false], 16, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF);
        return all;
    }();
    const bool hasColors = HasColors(colorType);
    return formats[static_cast<int>(colorType)][hasColors && palette][hasColors && alpha];
}

ColorFormat MemImgGetPixelFormat(const MemImg& image) {
    const MemImgBase& base = *image.base;
    if (!base.hasPalette) return *base.format;
    ColorFormat format;
    SetupColorFormatPalette(format);
    const ColorFormat& colors = MemImgGetColorFormat(base.colorType, false, false);
    std::ranges::transform(base.palette, format.palette.begin(), [&](uint32_t entry) {
        const ColorRGBA color = UnpackColorForFormat(colors, entry);
        return PaletteEntry{.blue = static_cast<uint8_t>(color.blue),
                            .green = static_cast<uint8_t>(color.green),
                            .red = static_cast<uint8_t>(color.red)};
    });
    return format;
}

uint32_t MemImgPackPixel(const MemImg& image, const ColorRGBA& color) {
    const MemImgBase& base = *image.base;
    if (!HasColors(base.colorType)) return color.red * (base.pixelBytes == 2 ? 0x101 : 1);
    const auto pack = [&](const ColorFormat& format) {
        return PackColorForFormat(format, color.red, color.green, color.blue, color.alpha);
    };
    return base.hasPalette ? pack(MemImgGetPixelFormat(image)) : pack(*base.format);
}

int MemImgCreate(MemImg& image, int width, int height, const MemImgOptions& options) {
    if (image.base) return -1;
    auto base = std::make_shared<MemImgBase>();
    base->colorType = options.colorType.value_or(MemImgGetDrawState().defaultColorType);
    base->hasPalette = options.palette && HasColors(base->colorType);
    base->hasAlpha = options.alpha && !options.palette && HasColors(base->colorType);
    base->format = &MemImgGetColorFormat(base->colorType, base->hasAlpha, base->hasPalette);
    base->transparentColor = options.transparentColor;

    base->pixelBytes = base->format->bytesPerPixel;
    base->width = width;
    base->height = height;
    uint8_t* pixels = ProvidePixels(*base, options);
    if (!pixels || (options.transStream && !AllocateTransStream(*base))) return -1;

    image.width = width;
    image.height = height;
    image.pixels = pixels;
    image.base = std::move(base);
    return 0;
}

int MemImgCreateSimple(MemImg& image, int width, int height, std::optional<MemImgColorType> colorType) {
    image = {};
    return MemImgCreate(image, width, height, {.colorType = colorType});
}

void MemImgMakeView(MemImg& view, const MemImg& image, int x, int y, int width, int height) {
    if (!Contains(image, x, y, width, height)) return;
    view = {width, height, image.Pixel(x, y), image.base};
}

void MemImgRelease(MemImg& image) { image = {}; }

bool MemImgIsValid(const MemImg& image) { return image.base != nullptr; }

void MemImgFill(const MemImg& image, const RECT* rect, uint32_t pixel) {
    const RECT whole{0, 0, image.width, image.height};
    RECT filled = rect ? *rect : whole;
    ClipRectToBounds(filled, whole);
    if (!image.base || filled.left >= filled.right || filled.top >= filled.bottom) return;
    MemImgBase& base = *image.base;
    base.transStreamValid = false;
    FillRows(image.Row(filled.top) + filled.left * base.pixelBytes, base.pitch, base.pixelBytes,
             filled.right - filled.left, filled.bottom - filled.top, pixel);
}

int MemImgCopy(const MemImg& destination, const MemImg& source, const RECT* rect, int x, int y) {
    const RECT copied = rect ? *rect : RECT{0, 0, source.width, source.height};
    const int64_t width = int64_t{copied.right} - copied.left, height = int64_t{copied.bottom} - copied.top;
    if (!Contains(source, copied.left, copied.top, width, height) || !Contains(destination, x, y, width, height)) {
        return -1;
    }
    destination.base->transStreamValid = false;
    if (source.base->hasPalette || destination.base->hasPalette) {
        const ColorFormat from = MemImgGetPixelFormat(source), to = MemImgGetPixelFormat(destination);
        return ConvertPixelFormatRect({destination.pixels, destination.base->pitch, to}, x, y,
                                      {source.pixels, source.base->pitch, from}, copied, {.remapPalette = true});
    }
    return ConvertPixelFormatRect(TargetOf(destination), x, y,
                                  {source.pixels, source.base->pitch, *source.base->format}, copied);
}

int MemImgCopyFromBaseImage(const BaseImage& source, const BaseImage* alphaImage, const MemImg& destination,
                            int sourceX, int sourceY, int width, int height, int x, int y, bool transparent) {
    if (!Contains(source, sourceX, sourceY, width, height) || !Contains(destination, x, y, width, height)) return -1;
    if (alphaImage && !Contains(*alphaImage, sourceX, sourceY, width, height)) return -1;
    MemImgBase& base = *destination.base;
    base.transStreamValid = false;
    const RECT rect{sourceX, sourceY, sourceX + width, sourceY + height};
    if (base.hasPalette && !source.format.HasPalette()) {
        const ColorFormat format = MemImgGetPixelFormat(destination);
        const int result = ConvertPixelFormatRect({destination.pixels, base.pitch, format}, x, y, source, rect);
        if (result >= 0) base.usesTransparentColor = transparent;
        return result;
    }
    const bool hasColors = HasColors(base.colorType);
    PixelConversion options;
    if (hasColors) {
        if (alphaImage) options.alphaImage = *alphaImage;
        options.transparentColorToAlpha = transparent;
        options.transparentColor = base.transparentColor;
    } else {
        options.alphaOnly = options.alphaFromRed = true;
    }
    const int highestIndex = ConvertPixelFormatRect(TargetOf(destination), x, y, source, rect, options);
    if (highestIndex < 0) return -1;
    if (base.hasPalette) {
        base.paletteEntriesUsed = highestIndex + 1;
        TakePalette(base, source.format);
    }
    if (hasColors && !base.hasAlpha) {
        base.usesTransparentColor = transparent;
        if (transparent) SetUnusedBits(destination, x, y, width, height);
    }
    if (base.transStream && width == base.width && height == base.height) BuildTransStream(destination);
    return 0;
}

}  // namespace qz
