#pragma once

#include "com.h"

// The interfaces of the system's picture decoder. No class behind them exists yet, so nobody gets a factory.
namespace win {

inline constexpr GUID CLSID_WICImagingFactory{
    0xCACAF262, 0x9370, 0x4615, {0xA1, 0x3B, 0x9F, 0x55, 0x39, 0xDA, 0x4C, 0x0A}};
inline constexpr GUID IID_IWICImagingFactory{
    0xEC5EC8A9, 0xC395, 0x4314, {0x9C, 0x77, 0x54, 0xD7, 0xA9, 0x35, 0xFF, 0x70}};

inline constexpr GUID GUID_WICPixelFormat24bppBGR{
    0x6FDDC324, 0x4E03, 0x4BFE, {0xB1, 0x85, 0x3D, 0x77, 0x76, 0x8D, 0xC9, 0x0C}};
inline constexpr GUID GUID_WICPixelFormat24bppRGB{
    0x6FDDC324, 0x4E03, 0x4BFE, {0xB1, 0x85, 0x3D, 0x77, 0x76, 0x8D, 0xC9, 0x0D}};
inline constexpr GUID GUID_WICPixelFormat32bppBGR{
    0x6FDDC324, 0x4E03, 0x4BFE, {0xB1, 0x85, 0x3D, 0x77, 0x76, 0x8D, 0xC9, 0x0E}};
inline constexpr GUID GUID_WICPixelFormat32bppBGRA{
    0x6FDDC324, 0x4E03, 0x4BFE, {0xB1, 0x85, 0x3D, 0x77, 0x76, 0x8D, 0xC9, 0x0F}};
inline constexpr GUID GUID_WICPixelFormat32bppRGB{
    0xD98C6B95, 0x3EFE, 0x47D6, {0xBB, 0x25, 0xEB, 0x17, 0x48, 0xAB, 0x0C, 0xF1}};
inline constexpr GUID GUID_WICPixelFormat32bppRGBA{
    0xF5C7AD2D, 0x6A8D, 0x43DD, {0xA7, 0xA8, 0xA2, 0x99, 0x35, 0x26, 0x1A, 0xE9}};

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
