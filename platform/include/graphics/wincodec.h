#pragma once

#include "com.h"

// The system's picture decoder. It takes what the library's own readers leave: the first frame of a GIF, BMP with the
// header of 12 bytes, DDS with the extended header, still WebP, and TIFF in tiles. Any thread may use it.
namespace win {

// The ids are this layer's own.
inline constexpr GUID CLSID_WICImagingFactory{0x31C00001}, IID_IWICImagingFactory{0x31C00002};
inline constexpr GUID GUID_WICPixelFormat24bppBGR{0x31C00011}, GUID_WICPixelFormat24bppRGB{0x31C00012},
    GUID_WICPixelFormat32bppBGR{0x31C00013}, GUID_WICPixelFormat32bppBGRA{0x31C00014},
    GUID_WICPixelFormat32bppRGB{0x31C00015}, GUID_WICPixelFormat32bppRGBA{0x31C00016};

struct IWICBitmapSource : IUnknown {
    virtual HRESULT GetSize(UINT* width, UINT* height) = 0;
    virtual HRESULT GetPixelFormat(GUID* format) = 0;
    virtual HRESULT CopyPixels(const RECT* area, UINT pitch, UINT size, BYTE* pixels) = 0;  // null: the whole picture
};

constexpr int WICBitmapDitherTypeErrorDiffusion = 8, WICBitmapPaletteTypeMedianCut = 1;
struct IWICFormatConverter : IWICBitmapSource {
    virtual HRESULT CanConvert(const GUID& from, const GUID& to, BOOL* can) = 0;
    virtual HRESULT Initialize(IWICBitmapSource* source, const GUID& format, int dither, IUnknown* palette,
                               double alphaThreshold, int paletteType) = 0;
};

struct IWICBitmapDecoder : IUnknown {
    virtual HRESULT GetFrame(UINT index, IWICBitmapSource** frame) = 0;
};

struct IWICStream : IUnknown {
    virtual HRESULT InitializeFromMemory(const BYTE* data, DWORD size) = 0;  // the data stays the caller's
};

constexpr int WICDecodeMetadataCacheOnDemand = 0;
struct IWICImagingFactory : IUnknown {
    virtual HRESULT CreateStream(IWICStream** stream) = 0;
    virtual HRESULT CreateDecoderFromStream(IWICStream* stream, const GUID* vendor, int cacheOption,
                                            IWICBitmapDecoder** decoder) = 0;
    virtual HRESULT CreateFormatConverter(IWICFormatConverter** converter) = 0;
};

}  // namespace win
