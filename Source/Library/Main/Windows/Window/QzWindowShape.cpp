#include "QzWindowShape.h"

#include <algorithm>
#include <utility>

#include "QzChar.h"
#include "QzPixelChange.h"
#include "QzSystemInfo.h"
#include "QzWindowState.h"
#include "QzWindowsBitmap.h"

namespace qz {

namespace {

win::HRGN region = nullptr;

// What a layered window is shown from.
win::HBITMAP layerBitmap = nullptr;
BaseImage layerPixels;

void ReplaceRegion(win::HRGN next) {
    if (!region && !next) return;
    WinApi().DeleteObject(std::exchange(region, next));
    if (mainWindow.handle) WinApi().SetWindowRgn(mainWindow.handle, region, true);
}

void ReleaseLayer() {
    if (layerBitmap) WinApi().DeleteObject(std::exchange(layerBitmap, nullptr));
    layerPixels = {};
}

bool PrepareLayer(SIZE size) {
    if (layerBitmap && size == SIZE{layerPixels.width, layerPixels.height}) return true;
    ReleaseLayer();
    const win::BITMAPINFO info = {{.biWidth = size.cx, .biHeight = -size.cy, .biBitCount = 32}};
    void* pixels = nullptr;
    layerBitmap = WinApi().CreateDIBSection(nullptr, &info, win::DIB_RGB_COLORS, &pixels, nullptr, 0);
    if (!layerBitmap) return false;
    layerPixels = {{}, size.cx, size.cy, size.cx * 4, BorrowPixels(static_cast<uint8_t*>(pixels))};
    SetupColorFormatARGB8(layerPixels.format);
    return true;
}

template <class Change>
void ChangeLayerPixels(Change change) {
    auto* first = reinterpret_cast<uint32_t*>(layerPixels.pixels.get());
    std::transform(first, first + ptrdiff_t{layerPixels.width} * layerPixels.height, first, change);
}

void ShowLayer(win::HDC source, SIZE size, bool blends) {
    const uint32_t key = newGraphSettings.transparentColor;
    POINT position;
    GetMainWindowPosition(&position.x, &position.y);
    const POINT corner;
    const win::BLENDFUNCTION blend = {.SourceConstantAlpha = 255, .AlphaFormat = win::AC_SRC_ALPHA};
    WinApi().UpdateLayeredWindow(mainWindow.handle, nullptr, &position, &size, source, &corner,
                                 win::RGB(key >> 16, key >> 8, key), &blend,
                                 blends ? win::ULW_ALPHA : win::ULW_COLORKEY);
}

}  // namespace

int SetWindowRegionImage(const char* fileName) {
    return SetWindowRegionImageW(fileName ? NarrowToWide(fileName).c_str() : nullptr);
}

int SetWindowRegionImageW(const char16_t* fileName) {
    if (!fileName) {
        ReplaceRegion(nullptr);
        return 0;
    }
    const win::HBITMAP bitmap = LoadDIBGraphFile(fileName);
    if (!bitmap) return -1;
    win::BITMAP picture;
    WinGetObject(bitmap, sizeof picture, &picture);
    ReplaceRegion(BuildRegionFromImage(picture.bmWidth, picture.bmHeight, static_cast<const uint8_t*>(picture.bmBits),
                                       picture.bmWidthBytes, picture.bmBitsPixel / 8));
    WinApi().DeleteObject(bitmap);
    return 0;
}

win::HRGN BuildRegionFromImage(int width, int height, const uint8_t* pixels, int pitch, int bytesPerPixel) {
    const win::HRGN built = WinApi().CreateRectRgn(0, 0, 0, 0);
    for (int y = 0; y < height; ++y) {
        const auto isKept = [&](ptrdiff_t x) {
            const uint8_t* pixel = pixels + ptrdiff_t{y} * pitch + x * bytesPerPixel;
            return std::count(pixel, pixel + bytesPerPixel, 0) < bytesPerPixel;
        };
        for (int x = 0; x < width; ++x) {
            const int left = x;
            while (x < width && isKept(x)) ++x;
            if (x == left) continue;
            const win::HRGN run = WinApi().CreateRectRgn(left, y, x, y + 1);
            WinApi().CombineRgn(built, built, run, win::RGN_OR);
            WinApi().DeleteObject(run);
        }
    }
    return built;
}

bool HasWindowRegion() { return region; }

void ApplyWindowRegion(win::HWND newWindow) {
    if (region) WinApi().SetWindowRgn(newWindow, region, false);
}

void ReleaseWindowShape() {
    ReplaceRegion(nullptr);
    ReleaseLayer();
}

int UpdateLayeredWindowFromBackBuffer(const BaseImage& image, const RECT* part, win::HDC source, bool hasAlpha,
                                      bool premultiplied) {
    if (source) {
        ShowLayer(source, GetScreenSizeSetting(), true);
        return 0;
    }
    BaseImage view;
    if (part && DeriveBaseImage(image, part->left, part->top, part->right, part->bottom, view) != 0) return -1;
    const BaseImage& shown = part ? view : image;
    const int frameTop = -AddFrame({}, GetFrameStyle(windowSettings.windowed)).top;
    const SIZE size = {shown.width, shown.height + frameTop};
    if (!PrepareLayer(size)) return -1;

    const uint32_t key = newGraphSettings.transparentColor;
    const PixelConversion options = {.transparentColorToAlpha = !hasAlpha, .transparentColor = key};
    ColorFormat format = shown.format;
    if (!hasAlpha) format.alpha = {};  // the colour alone decides then
    const PixelSource pixels = {shown.pixels.get(), shown.pitch, format};
    if (ConvertPixelFormatRect(layerPixels, 0, frameTop, pixels, {0, 0, shown.width, shown.height}, options) < 0) {
        return -1;
    }
    const bool blends = hasAlpha || GetOsVersionCode() >= osVersion::vista;
    if (!hasAlpha) {
        ChangeLayerPixels([clear = blends ? 0 : key](uint32_t pixel) { return pixel >> 24 ? pixel : clear; });
    } else if (!premultiplied) {
        ChangeLayerPixels(PremultiplyPixel);
    }

    const win::HDC context = WinApi().CreateCompatibleDC(nullptr);
    WinApi().SelectObject(context, layerBitmap);
    ShowLayer(context, size, blends);
    return WinApi().DeleteDC(context) ? 0 : -1;
}

}  // namespace qz
