#include "gdi_objects.h"

#include <algorithm>
#include <utility>

#include "failures.h"
#include "modules.h"

namespace win {

namespace {

template <HGDIOBJ DeviceContext::*place>
struct Nothing : GdiObject {
    HGDIOBJ* PlaceIn(DeviceContext& context) override { return &(context.*place); }
};
Nothing<&DeviceContext::font> nothingForFont;
Nothing<&DeviceContext::bitmap> nothingForBitmap;

constexpr int longestBitmapSide = 0x7FFF;

}  // namespace

const HGDIOBJ noFont = &nothingForFont, noBitmap = &nothingForBitmap;

HGDIOBJ* DibSection::PlaceIn(DeviceContext& context) { return &context.bitmap; }

int DibSection::Describe(int size, void* out) const {
    const BITMAP description = {width, height, pitch, static_cast<WORD>(bits), const_cast<uint8_t*>(pixels.data())};
    return CopyDescription(description, size, out);
}

HDC CreateCompatibleDC(HDC) { return MustFail("CreateCompatibleDC") ? nullptr : new DeviceContext; }

HGDIOBJ SelectObject(HDC context, HGDIOBJ object) {
    HGDIOBJ* place = context && object && !MustFail("SelectObject") ? object->PlaceIn(*context) : nullptr;
    return place ? std::exchange(*place, object) : nullptr;
}

int GetObjectW(HGDIOBJ object, int size, void* description) { return object ? object->Describe(size, description) : 0; }

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT, void** pixels, HANDLE, DWORD) {
    const BITMAPINFOHEADER& header = info->bmiHeader;
    const bool fits = header.biWidth > 0 && header.biWidth <= longestBitmapSide && header.biHeight < 0 &&
                      header.biHeight >= -longestBitmapSide;
    const int bits = header.biBitCount;
    if (!fits || (bits != 8 && bits != 24 && bits != 32) || MustFail("CreateDIBSection")) return nullptr;
    auto* bitmap = new DibSection;
    bitmap->width = header.biWidth;
    bitmap->height = -header.biHeight;
    bitmap->pitch = (bitmap->width * bits / 8 + 3) & ~3;
    bitmap->bits = bits;
    if (bits == 8) bitmap->palette.assign(std::begin(info->bmiColors), std::end(info->bmiColors));
    bitmap->pixels.resize(static_cast<size_t>(bitmap->pitch) * bitmap->height);
    *pixels = bitmap->pixels.data();
    return bitmap;
}

UINT GetDIBColorTable(HDC context, UINT first, UINT count, DWORD* colors) {
    const auto* bitmap = context ? dynamic_cast<const DibSection*>(context->bitmap) : nullptr;
    if (!bitmap || first >= bitmap->palette.size()) return 0;
    count = std::min(count, static_cast<UINT>(bitmap->palette.size()) - first);
    std::copy_n(&bitmap->palette[first], count, colors);
    return count;
}

static const Export gdi32[] = {
    {"CreateCompatibleDC", CreateCompatibleDC},
    {"CreateDIBSection", CreateDIBSection},
    {"GetObjectW", GetObjectW},
    {"SelectObject", SelectObject},
};
extern const ExportTable gdiObjectExports{"gdi32.dll", gdi32};

}  // namespace win
