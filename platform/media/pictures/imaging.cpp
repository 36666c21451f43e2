// The objects of the system's picture decoder.
#include <algorithm>

#include "failures.h"
#include "picture_files.h"
#include "pixel_converter.h"
#include "single_interface.h"
#include "wincodec.h"

namespace win {

namespace {

// The formats that callers know by name.
struct PixelFormat {
    GUID id;
    AVPixelFormat decoded;
    int bytes;
};
// Each row pairs a name with the libav format of the same byte order, so copying needs no
// conversion. Pictures decoded to something else, such as a palette, have no name here and must go
// through the converter.
constexpr PixelFormat formats[] = {
    {GUID_WICPixelFormat32bppBGRA, AV_PIX_FMT_BGRA, 4}, {GUID_WICPixelFormat32bppRGBA, AV_PIX_FMT_RGBA, 4},
    {GUID_WICPixelFormat32bppBGR, AV_PIX_FMT_BGR0, 4},  {GUID_WICPixelFormat32bppRGB, AV_PIX_FMT_RGB0, 4},
    {GUID_WICPixelFormat24bppBGR, AV_PIX_FMT_BGR24, 3}, {GUID_WICPixelFormat24bppRGB, AV_PIX_FMT_RGB24, 3},
};

// A source of pixels that somebody else keeps.
template <class Interface>
class Bitmap : public SingleInterface<Interface> {
public:
    HRESULT GetSize(UINT* width, UINT* height) override {
        *width = pixels.width;
        *height = pixels.height;
        return S_OK;
    }

    // A format outside the table gives a GUID of zeros, and the call still succeeds.
    HRESULT GetPixelFormat(GUID* format) override {
        *format = Format() ? Format()->id : GUID{};
        return S_OK;
    }

    HRESULT CopyPixels(const RECT* area, UINT pitch, UINT size, BYTE* to) override {
        // Copies whole pictures: an area, even one of full size, is refused.
        if (area || !Format() || MustFail("IWICBitmapSource::CopyPixels")) return E_NOTIMPL;
        const LONG rowBytes = pixels.width * Format()->bytes;
        // A picture of 5 by 10 pixels at 3 bytes has rows of 15. With a pitch of 16 the buffer
        // must hold 160 bytes. The product is taken in 64 bits, so a large pitch can't wrap round
        // to a small size.
        if (int64_t{pitch} < rowBytes || size < uint64_t{pitch} * pixels.height) return E_INVALIDARG;
        CopyPlane(pixels, 0, {rowBytes, pixels.height}, to, pitch);
        return S_OK;
    }

    // Until a frame is put here its format matches no row of the table, so nothing can be copied.
    AVFrame pixels{.format = AV_PIX_FMT_NONE};

private:
    const PixelFormat* Format() const {
        const auto* found =
            std::ranges::find(formats, static_cast<AVPixelFormat>(pixels.format), &PixelFormat::decoded);
        return found == std::end(formats) ? nullptr : found;
    }
};

class Frame : public Bitmap<IWICBitmapSource> {
public:
    bool Decode(std::span<const BYTE> file) {
        if ((decoded_ = DecodePictureByCodec(file))) {
            // Copies the pointers and not the pixels, which decoded_ owns for as long as this
            // frame lives.
            pixels = *decoded_;
        } else if ((tiff_ = DecodeTiledTiff(file))) {
            pixels.data[0] = reinterpret_cast<BYTE*>(tiff_->pixels.data());
            // Four bytes to a pixel and no padding: 100 pixels make a row of 400.
            pixels.linesize[0] = 4 * tiff_->size.cx;
            pixels.width = tiff_->size.cx;
            pixels.height = tiff_->size.cy;
            pixels.format = AV_PIX_FMT_RGBA;
        }
        return decoded_ || tiff_;
    }

private:
    av::Owned<AVFrame> decoded_;
    std::optional<RgbaPicture> tiff_;
};

// Converts the decoder's frames to 32 bits with alpha.
class FormatConverter : public Bitmap<IWICFormatConverter> {
public:
    ~FormatConverter() override {
        if (source_) source_->Release();
    }

    HRESULT CanConvert(const GUID&, const GUID& to, BOOL* can) override {
        *can = to == GUID_WICPixelFormat32bppBGRA;
        return S_OK;
    }

    HRESULT Initialize(IWICBitmapSource* source, const GUID& format, int, IUnknown*, double, int) override {
        // Works once: source_ stays set even when the conversion fails, so a second call is
        // refused.
        if (source_ || format != GUID_WICPixelFormat32bppBGRA) return E_INVALIDARG;
        // The cast needs a frame from this decoder; another converter can't be the source.
        source_ = static_cast<Frame*>(source);
        source_->AddRef();
        const AVFrame& from = source_->pixels;
        const AVFrame* converted = converter_.Convert(from, AV_PIX_FMT_BGRA, {from.width, from.height});
        if (converted) pixels = *converted;
        return converted ? S_OK : E_FAIL;
    }

private:
    Frame* source_ = nullptr;
    PixelConverter converter_;
};

struct Stream : SingleInterface<IWICStream> {
    HRESULT InitializeFromMemory(const BYTE* data, DWORD size) override {
        // The bytes are not copied. They must last until CreateDecoderFromStream returns, which
        // decodes at once and keeps nothing of them.
        bytes = {data, size};
        return S_OK;
    }

    std::span<const BYTE> bytes;
};

// Gives only the first frame of a picture.
struct Decoder : SingleInterface<IWICBitmapDecoder> {
    // Frames handed out have their own references, and may outlive the decoder.
    ~Decoder() override { first->Release(); }

    HRESULT GetFrame(UINT index, IWICBitmapSource** frame) override {
        *frame = index == 0 ? first : nullptr;
        if (*frame) first->AddRef();
        return *frame ? S_OK : E_INVALIDARG;
    }

    Frame* const first = new Frame;
};

struct Factory : SingleInterface<IWICImagingFactory, IID_IWICImagingFactory> {
    HRESULT CreateStream(IWICStream** stream) override {
        *stream = new Stream;
        return S_OK;
    }

    HRESULT CreateDecoderFromStream(IWICStream* stream, const GUID*, int, IWICBitmapDecoder** decoder) override {
        // Decoding happens here and not in GetFrame, so a picture that can't be decoded fails at
        // this call.
        auto* made = new Decoder;
        *decoder = made->first->Decode(static_cast<Stream*>(stream)->bytes) ? made : nullptr;
        if (!*decoder) made->Release();
        return *decoder ? S_OK : E_FAIL;
    }

    HRESULT CreateFormatConverter(IWICFormatConverter** converter) override {
        *converter = new FormatConverter;
        return S_OK;
    }
};

}  // namespace

extern const ComClass imagingFactoryClass{CLSID_WICImagingFactory, []() -> IUnknown* { return new Factory; }};

}  // namespace win
