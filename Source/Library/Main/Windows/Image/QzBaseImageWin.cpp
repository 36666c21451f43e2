/*
 * Decodes pictures through the Windows Imaging Component into base images. CreateWicFactory has to
 * run first, on a thread where COM is initialized, and ReleaseWicFactory before COM ends. Between
 * the two DecodeImageWic can be used; without a factory it gives nothing.
 */
#include <algorithm>
#include <utility>

#include "QzComPtr.h"
#include "QzImageReaders.h"
#include "wincodec.h"

// Pictures that no reader of the library takes, decoded by the system.
namespace qz {

namespace {

win::IWICImagingFactory* factory = nullptr;

// The formats that are taken as they are.
std::optional<ColorFormat> DirectFormat(const win::GUID& wanted) {
    using Setup = void (*)(ColorFormat&);
    constexpr auto xbgr = [](ColorFormat& format) { SetupColorFormatFromMasks(format, 32, 0xFF, 0xFF00, 0xFF0000, 0); };
    // WIC names channels in the order of their bytes in memory, the library from the highest bits
    // down, so BGRA pairs with ARGB8 on a little-endian machine.
    const std::pair<win::GUID, Setup> formats[] = {
        {win::GUID_WICPixelFormat32bppBGRA, SetupColorFormatARGB8},
        {win::GUID_WICPixelFormat32bppRGBA, SetupColorFormatABGR8},
        {win::GUID_WICPixelFormat32bppBGR, SetupColorFormatXRGB8},
        {win::GUID_WICPixelFormat32bppRGB, xbgr},
        {win::GUID_WICPixelFormat24bppBGR, SetupColorFormatRGB8},
        {win::GUID_WICPixelFormat24bppRGB, SetupColorFormatBGR8},
    };
    const auto found = std::ranges::find(formats, wanted, &std::pair<win::GUID, Setup>::first);
    if (found == std::end(formats)) return std::nullopt;
    ColorFormat format;
    found->second(format);
    return format;
}

// The picture with 32 bits a pixel and alpha.
bool Convert(win::IWICBitmapSource* frame, const win::GUID& format, win::IWICFormatConverter* converter) {
    const win::GUID& target = win::GUID_WICPixelFormat32bppBGRA;
    // The call can succeed and still answer no, so both its result and this value are tested.
    win::BOOL can = 0;
    return !win::FAILED(converter->CanConvert(format, target, &can)) && can &&
           !win::FAILED(converter->Initialize(frame, target, win::WICBitmapDitherTypeErrorDiffusion, nullptr, 0.0,
                                              win::WICBitmapPaletteTypeMedianCut));
}

}  // namespace

void CreateWicFactory() {
    if (!WinApi().CoCreateInstance) return;
    void* object = nullptr;
    // The result needs no test: on failure the pointer stays null, and so does the factory.
    WinApi().CoCreateInstance(win::CLSID_WICImagingFactory, nullptr, win::CLSCTX_INPROC_SERVER,
                              win::IID_IWICImagingFactory, &object);
    factory = static_cast<win::IWICImagingFactory*>(object);
}

void ReleaseWicFactory() {
    if (factory) factory->Release();
    factory = nullptr;
}

std::optional<BaseImage> DecodeImageWic(std::span<const uint8_t> file) {
    // The stream takes a 32-bit length, so a longer file would be cut by the cast below.
    if (!factory || file.size() > UINT32_MAX) return std::nullopt;
    ComPtr<win::IWICStream> stream;
    ComPtr<win::IWICBitmapDecoder> decoder;
    ComPtr<win::IWICBitmapSource> frame;
    ComPtr<win::IWICFormatConverter> converter;
    win::UINT width = 0, height = 0;
    win::GUID pixelFormat;
    // Each step needs the object of the one before, and || stops at the first failure. The stream
    // reads the caller's memory without copying it, so the file must stay until the pixels are
    // copied. Only frame 0 is taken: an animation gives its first picture.
    if (win::FAILED(factory->CreateStream(stream.Receive())) ||
        win::FAILED(stream->InitializeFromMemory(file.data(), static_cast<win::DWORD>(file.size()))) ||
        win::FAILED(factory->CreateDecoderFromStream(stream, nullptr, win::WICDecodeMetadataCacheOnDemand,
                                                     decoder.Receive())) ||
        win::FAILED(decoder->GetFrame(0, frame.Receive())) || win::FAILED(frame->GetSize(&width, &height)) ||
        win::FAILED(frame->GetPixelFormat(&pixelFormat))) {
        return std::nullopt;
    }

    // A known format is copied unchanged. Others go through a converter to 32-bit BGRA, which
    // DirectFormat knows, so the format is set in both cases.
    auto format = DirectFormat(pixelFormat);
    win::IWICBitmapSource* source = frame;
    if (!format) {
        if (win::FAILED(factory->CreateFormatConverter(converter.Receive())) ||
            !Convert(frame, pixelFormat, converter)) {
            return std::nullopt;
        }
        format = DirectFormat(win::GUID_WICPixelFormat32bppBGRA);
        source = converter;
    }
    auto image = NewImage(*format, width, height);
    if (!image) return std::nullopt;
    const auto size = static_cast<win::UINT>(image->pitch) * height;
    // A null rectangle means the whole picture. At 100 x 50 with a pitch of 400, the size is 20000
    // bytes.
    if (win::FAILED(source->CopyPixels(nullptr, image->pitch, size, image->pixels.get()))) return std::nullopt;
    return image;
}

}  // namespace qz
