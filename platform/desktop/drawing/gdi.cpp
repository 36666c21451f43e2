#include "gdi.h"

#include "desktop.h"
#include "failures.h"
#include "gdi_objects.h"
#include "modules.h"
#include "testing.h"

namespace win {

namespace {

struct Brush : GdiObject {
    explicit Brush(SDL_Color color) : color(color) {}
    SDL_Color color;
};

Brush blackBrush{{0, 0, 0, SDL_ALPHA_OPAQUE}}, nullBrush{{0, 0, 0, SDL_ALPHA_TRANSPARENT}};

SDL_PixelFormatEnum FormatOf(const BITMAPINFO& info) {
    const DWORD* masks = info.bmiColors;
    const int bits = info.bmiHeader.biBitCount;
    if (info.bmiHeader.biCompression == BI_BITFIELDS) {
        return static_cast<SDL_PixelFormatEnum>(SDL_MasksToPixelFormatEnum(bits, masks[0], masks[1], masks[2], 0));
    }
    return bits == 16 ? SDL_PIXELFORMAT_XRGB1555 : bits == 32 ? SDL_PIXELFORMAT_XRGB8888 : SDL_PIXELFORMAT_UNKNOWN;
}

}  // namespace

HDC GetDC(HWND window) {
    if (MustFail("GetDC") || (window ? !IsOwn(window) : Monitors().empty())) return nullptr;
    return new DeviceContext{window, window ? u"" : Monitors().front()->name};
}

BOOL DeleteDC(HDC context) {
    delete context;
    return context != nullptr;
}

BOOL ReleaseDC(HWND window, HDC context) {
    if (context && IsOwn(window)) window->ClientCanvas().Show();
    return DeleteDC(context);
}

HDC CreateDCW(const char16_t* driver, const char16_t* device, const char16_t*, const void*) {
    const std::u16string_view name = device ? device : driver;
    const Monitor* monitor = MonitorByName(name == u"DISPLAY" ? nullptr : name.data());
    if (!monitor || MustFail("CreateDCW")) return nullptr;
    return new DeviceContext{nullptr, monitor->name};
}

int GetDeviceCaps(HDC context, int index) {
    if (!context) return 0;
    const Monitor* monitor = MonitorByName(context->window ? nullptr : context->monitor.c_str());
    if (!monitor) return 0;
    const DEVMODEW& mode = monitor->Mode();
    switch (index) {
        case HORZRES:
        case DESKTOPHORZRES:
            return static_cast<int>(mode.dmPelsWidth);
        case VERTRES:
        case DESKTOPVERTRES:
            return static_cast<int>(mode.dmPelsHeight);
        case BITSPIXEL:
            return static_cast<int>(mode.dmBitsPerPel);
        case PLANES:
            return 1;
        case LOGPIXELSX:
        case LOGPIXELSY:
            return monitor->dpi;
        case VREFRESH:
            return static_cast<int>(mode.dmDisplayFrequency);
        default:
            return 0;
    }
}

HGDIOBJ GetStockObject(int index) {
    return index == BLACK_BRUSH ? &blackBrush : index == NULL_BRUSH ? &nullBrush : nullptr;
}

HBRUSH CreateSolidBrush(COLORREF color) {
    if (MustFail("CreateSolidBrush")) return nullptr;
    const auto part = [&](int shift) { return static_cast<Uint8>(color >> shift); };
    return new Brush{{part(0), part(8), part(16), SDL_ALPHA_OPAQUE}};
}

BOOL DeleteObject(HGDIOBJ object) {
    if (object != &blackBrush && object != &nullBrush) delete object;
    return object != nullptr;
}

int FillRect(HDC context, const RECT* area, HBRUSH object) {
    const auto* brush = dynamic_cast<const Brush*>(object);
    if (!context || !IsOwn(context->window) || !brush) return 0;
    if (brush->color.a != SDL_ALPHA_TRANSPARENT) context->window->ClientCanvas().Fill(*area, brush->color);
    return 1;
}

int StretchDIBits(HDC context, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* pixels, const BITMAPINFO* info, UINT, DWORD) {
    const BITMAPINFOHEADER& header = info->bmiHeader;
    const bool inside = sourceX >= 0 && sourceY >= 0 && sourceWidth > 0 && sourceHeight > 0 &&
                        sourceWidth <= header.biWidth - sourceX && sourceHeight <= -header.biHeight - sourceY;
    const SDL_PixelFormatEnum format = FormatOf(*info);
    if (!context || !IsOwn(context->window) || !inside || format == SDL_PIXELFORMAT_UNKNOWN) return 0;
    const int pixelSize = header.biBitCount / 8, pitch = (header.biWidth * pixelSize + 3) & ~3;
    const auto* first = static_cast<const uint8_t*>(pixels) + size_t{1} * sourceY * pitch + sourceX * pixelSize;
    const Bitmap bitmap{first, sourceWidth, sourceHeight, pitch, format};
    return context->window->ClientCanvas().Draw({x, y, x + width, y + height}, bitmap) ? sourceHeight : 0;
}

testing::Picture testing::ReadWindow(HWND window) {
    Picture picture;
    picture.pixels = window->ClientCanvas().Read(picture.size);
    return picture;
}

static const Export user32[] = {
    {"FillRect", FillRect},
    {"GetDC", GetDC},
    {"ReleaseDC", ReleaseDC},
};
extern const ExportTable deviceContextExports{"user32.dll", user32};

static const Export gdi32[] = {
    {"CreateDCW", CreateDCW},         {"CreateSolidBrush", CreateSolidBrush}, {"DeleteDC", DeleteDC},
    {"DeleteObject", DeleteObject},   {"GetDeviceCaps", GetDeviceCaps},       {"GetStockObject", GetStockObject},
    {"StretchDIBits", StretchDIBits},
};
extern const ExportTable gdiExports{"gdi32.dll", gdi32};

}  // namespace win
