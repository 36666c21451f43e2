/*
 * Receives decoded video from a DirectShow graph and holds the newest frame until the main thread
 * fetches it. An accepted media type settles the size, the colours and whether frames are stored
 * as pixels or as YUV planes. Each sample is then copied or converted into that single store, over
 * the one before, and a flag marks it as not yet fetched. CreatePicture needs a media type to be
 * set, and makes a picture that fits what TakeNewFrame later hands over. One lock guards all that
 * the two threads share.
 */
#include "QzMovieRender.h"

#include <algorithm>
#include <utility>

namespace qz {

using namespace win;

// How one subtype of video is stored and shown. The default colours serve the YUV rows too: they
// are the format of frame_ when YUV has to be converted to pixels.
struct Q_CMovieRender::Format {
    GUID subtype;
    void (*setupColors)(ColorFormat&) = SetupColorFormatXRGB8;
    std::optional<YuvLayout> yuv = std::nullopt;
    SIZE sharingChroma{1, 1};  // this many pixels share a sample of chrominance
};

namespace {

constexpr GUID classId{0x71771540, 0x2017, 0x11CF, {0xAE, 0x26, 0x00, 0x20, 0xAF, 0xD7, 0x97, 0x67}};

const Q_CMovieRender::Format formats[] = {
    {MEDIASUBTYPE_RGB24, SetupColorFormatRGB8},
    {MEDIASUBTYPE_RGB32},
    {.subtype = FourCcSubtype("YV12"), .yuv = YuvLayout::Yv12, .sharingChroma = {2, 2}},
    {.subtype = FourCcSubtype("NV12"), .yuv = YuvLayout::Nv12, .sharingChroma = {2, 2}},
    {.subtype = FourCcSubtype("YUY2"), .yuv = YuvLayout::Yuy2, .sharingChroma = {2, 1}},
    {.subtype = FourCcSubtype("UYVY"), .yuv = YuvLayout::Uyvy, .sharingChroma = {2, 1}},
    {.subtype = FourCcSubtype("YVYU"), .yuv = YuvLayout::Yvyu, .sharingChroma = {2, 1}},
    {.subtype = FourCcSubtype("NV11"), .yuv = YuvLayout::Nv11, .sharingChroma = {4, 1}},
    {MEDIASUBTYPE_RGB565, SetupColorFormatR5G6B5},
    {MEDIASUBTYPE_RGB555, SetupColorFormatX1R5G5B5},
    {MEDIASUBTYPE_RGB8, SetupColorFormatPalette},
};

// The result points into the constant table, so format_ can keep it for good.
const Q_CMovieRender::Format* FindFormat(const GUID& subtype) {
    const auto* found = std::ranges::find(formats, subtype, &Q_CMovieRender::Format::subtype);
    return found == std::end(formats) ? nullptr : found;
}

using Palette = decltype(ColorFormat::palette);
// The palette lies directly behind the header in the format block.
std::optional<Palette> ReadPalette(const AM_MEDIA_TYPE& type) {
    return type.ReadFormat<Palette>(sizeof(VIDEOINFOHEADER));
}

}  // namespace

Q_CMovieRender::Q_CMovieRender() : CBaseVideoRenderer(classId) {}

Q_CMovieRender* NewMovieRender() { return new (std::nothrow) Q_CMovieRender; }

// Changes nothing, so the graph may try out types while another is in use.
HRESULT Q_CMovieRender::CheckMediaType(const AM_MEDIA_TYPE* type) {
    if (!type) return E_POINTER;
    if (type->formattype != FORMAT_VideoInfo) return E_INVALIDARG;
    const Format* format = FindFormat(type->subtype);
    if (type->majortype != MEDIATYPE_Video || !format) return E_FAIL;

    const auto info = type->ReadFormat<VIDEOINFOHEADER>();
    if (!info || (type->subtype == MEDIASUBTYPE_RGB8 && !ReadPalette(*type))) return E_INVALIDARG;
    // In 64 bits even the lowest 32-bit height has an absolute value.
    const int64_t width = info->bmiHeader.biWidth, height = info->bmiHeader.biHeight;
    // The width must hold at least one sample of chrominance: NV11 shares one among 4 pixels, so a
    // width of 3 would give chroma planes without columns.
    return IsMovieSize(width, std::abs(height)) && width >= format->sharingChroma.cx ? S_OK : E_INVALIDARG;
}

HRESULT Q_CMovieRender::SetMediaType(const AM_MEDIA_TYPE* type) {
    // The check makes sure that the header, the format and, for 8-bit colours, the palette exist;
    // they are used below without further tests.
    if (const HRESULT result = CheckMediaType(type); FAILED(result)) return result;
    const BITMAPINFOHEADER header = type->ReadFormat<VIDEOINFOHEADER>()->bmiHeader;
    const LibLockGuard guard(lock_);
    format_ = FindFormat(type->subtype);
    size_ = {header.biWidth, std::abs(header.biHeight)};
    // An odd remainder is dropped: 101 x 51 pixels of YV12 have 50 x 25 samples of chrominance.
    chromaSize_ = {size_.cx / format_->sharingChroma.cx, size_.cy / format_->sharingChroma.cy};
    // In a Windows bitmap header, a positive height means that the bottom row comes first.
    bottomUp_ = header.biHeight > 0;
    wantsPlanes_ = format_->yuv && CanShowPlanes(size_.cx, size_.cy);
    format_->setupColors(colors_);
    if (colors_.HasPalette()) {
        colors_.palette = *ReadPalette(*type);
        // The fourth byte of a file's palette entry is reserved and tells no opacity, so each
        // colour is made opaque.
        for (PaletteEntry& entry : colors_.palette) entry.alpha = 255;
    }
    // AllocateBuffers keeps any buffer that it finds, so those of the former type must go first,
    // and their unfetched frame with them.
    frame_ = {};
    planes_.reset();
    hasNewFrame_ = false;
    // The result may be ignored: DoRenderSample tries again with each sample while there is no
    // buffer.
    AllocateBuffers();
    return S_OK;
}

// What is left over of an odd side of YUV is never written, so the frame begins black.
bool Q_CMovieRender::AllocateBuffers() {
    if (frame_.pixels || planes_) return true;
    if (wantsPlanes_) {
        planes_ = AllocLibBuffer<uint8_t>(PackedPlanesBytes(size_, chromaSize_));
        return planes_ != nullptr;
    }
    if (CreateBaseImageWithFormat(size_.cx, size_.cy, colors_, frame_) < 0) return false;
    return ClearBaseImageRect(frame_, 0, 0, size_.cx, size_.cy) == 0;
}

HRESULT Q_CMovieRender::DoRenderSample(IMediaSample* sample) {
    BYTE* data = nullptr;
    if (!sample || FAILED(sample->GetPointer(&data))) return E_POINTER;
    const std::span<const uint8_t> bytes(data, sample->GetActualDataLength());
    const LibLockGuard guard(lock_);
    // Without a type or memory the sample is dropped, but reported as rendered, so that the graph
    // doesn't stop for it.
    if (!format_ || !AllocateBuffers()) return S_OK;
    // A sample that fails leaves hasNewFrame_ alone, so an earlier frame that is still unfetched
    // stays announced.
    if (!(format_->yuv ? ConvertYuv(bytes) : CopyColors(bytes))) return E_INVALIDARG;
    hasNewFrame_ = true;
    return S_OK;
}

// The rows of a sample are padded to 4 bytes, as those of the frame are.
bool Q_CMovieRender::CopyColors(std::span<const uint8_t> sample) {
    // Tested before any row is written. With 24-bit colours and a width of 101, a row has 303
    // bytes and is padded to 304, so 50 rows need 15,200.
    if (std::ssize(sample) < frame_.pitch * size_.cy) return false;
    for (int y = 0; y < size_.cy; ++y) {
        std::copy_n(&sample[y * frame_.pitch], frame_.pitch, frame_.Row(bottomUp_ ? size_.cy - 1 - y : y));
    }
    return true;
}

// The top row of YUV always comes first, whatever the sign of the height.
bool Q_CMovieRender::ConvertYuv(std::span<const uint8_t> sample) {
    // Without planes the pixels are computed here, on the graph's thread.
    if (!planes_) return YuvFrameToImage(*format_->yuv, sample, size_.cx, size_.cy, frame_, YuvRange::Video) == 0;
    const auto picture = FindYuvPicture(*format_->yuv, sample, size_.cx, size_.cy);
    // The picture found only points into the sample, which goes back to the graph after this call,
    // so its planes are copied.
    if (picture) PackPlanes(*picture, planes_.get());
    return picture.has_value();
}

bool Q_CMovieRender::CreatePicture(MoviePicture& picture, const MovieLoadParams& params) {
    const LibLockGuard guard(lock_);
    if (!format_) return false;
    if (wantsPlanes_) return picture.CreateForYuv(size_, chromaSize_, !params.convertsOnProcessor);
    // Only this copy gains an alpha channel; frame_ keeps its format. Both have 4 bytes per pixel,
    // and the fourth then counts as opacity in the picture.
    ColorFormat colors = colors_;
    if (format_->subtype == MEDIASUBTYPE_RGB32 && params.alphaOf32Bits) SetupColorFormatARGB8(colors);
    return picture.CreateForColors(size_, colors);
}

// The lock is held while the picture takes the frame, so the graph's thread can't overwrite it
// halfway. Without a new frame the picture stays untouched.
void Q_CMovieRender::TakeNewFrame(MoviePicture& picture) {
    const LibLockGuard guard(lock_);
    if (!std::exchange(hasNewFrame_, false)) return;
    planes_ ? picture.Take(ViewPackedPlanes(planes_.get(), size_, chromaSize_)) : picture.Take(frame_);
}

}  // namespace qz
