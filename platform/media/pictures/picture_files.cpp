/*
 * Decodes a whole picture file held in memory, in one of two ways. The first picks a libav codec
 * by the marks near the start of the file and sends the file through it as one packet. The second
 * reads tiled TIFFs through libtiff, with callbacks that treat the span as a file. Both limit the
 * pixels before decoding and give nothing for files they don't know or can't decode, so a caller
 * can try one after the other.
 */
#include "picture_files.h"

#include <tiffio.h>

#include <algorithm>
#include <string_view>

namespace win {

namespace {

using namespace std::string_view_literals;

bool HasAt(std::span<const BYTE> file, size_t place, std::string_view mark) {
    return file.size() >= place + mark.size() && std::ranges::equal(file.subspan(place, mark.size()), mark);
}

AVCodecID CodecOf(std::span<const BYTE> file) {
    if (HasAt(file, 0, "GIF87a") || HasAt(file, 0, "GIF89a")) return AV_CODEC_ID_GIF;
    // The sv keeps the zeros: as a plain literal the mark would end after its first byte. A bitmap
    // whose header size isn't 12 gets no codec.
    if (HasAt(file, 0, "BM") && HasAt(file, 14, "\x0C\0\0\0"sv)) return AV_CODEC_ID_BMP;
    if (HasAt(file, 0, "DDS ") && HasAt(file, 84, "DX10")) return AV_CODEC_ID_DDS;
    if (HasAt(file, 0, "RIFF") && HasAt(file, 8, "WEBP")) return AV_CODEC_ID_WEBP;
    return AV_CODEC_ID_NONE;
}

// A file in memory, as libtiff reads it.
struct TiffBytes {
    std::span<const BYTE> all;
    uint64_t position = 0;

    static TiffBytes& Of(thandle_t self) { return *static_cast<TiffBytes*>(self); }

    static tmsize_t Read(thandle_t self, void* buffer, tmsize_t size) {
        auto& [all, position] = Of(self);
        // A seek may have gone past the end, where nothing is left to read. In a file of 100
        // bytes, 20 asked for at 90 give 10.
        const auto left = all.subspan(std::min<uint64_t>(position, all.size()));
        size = std::clamp<tmsize_t>(size, 0, std::ssize(left));
        std::copy_n(left.begin(), size, static_cast<BYTE*>(buffer));
        position += size;
        return size;
    }
    static toff_t Seek(thandle_t self, toff_t offset, int origin) {
        auto& [all, position] = Of(self);
        // Offsets are unsigned, so a step back arrives as a huge number, and the sum wraps to the
        // right place: 8 before the end of 100 bytes gives 92.
        return position = offset + (origin == SEEK_SET ? 0 : origin == SEEK_CUR ? position : all.size());
    }
    static toff_t Size(thandle_t self) { return Of(self).all.size(); }
};

// The two sides that these tags tell; nothing when they make no sense.
std::optional<SIZE> ReadSides(TIFF* tiff, uint32_t widthTag, uint32_t heightTag) {
    uint32_t width = 0, height = 0;
    TIFFGetField(tiff, widthTag, &width);
    TIFFGetField(tiff, heightTag, &height);
    // A missing tag leaves its zero. The product is taken in 64 bits, since 65,536 by 65,536 would
    // be 0 in 32.
    if (width == 0 || height == 0 || uint64_t{width} * height > mostPicturePixels) return std::nullopt;
    return SIZE{static_cast<LONG>(width), static_cast<LONG>(height)};
}

// libtiff multiplies colours by an alpha that stands apart, unless it is told that this has happened already. True when
// it really has.
bool KeepColorsAsStored(TIFF* tiff) {
    uint16_t count = 0, *kinds = nullptr;
    if (!TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds) || count == 0) return false;
    const uint16_t kind = kinds[0];
    // The pointer leads to libtiff's own copy of the tag, so this write changes what the RGBA
    // reader does later.
    if (kind == EXTRASAMPLE_UNASSALPHA) kinds[0] = EXTRASAMPLE_ASSOCALPHA;
    return kind == EXTRASAMPLE_ASSOCALPHA;
}

uint32_t DivideByAlpha(uint32_t pixel) {
    const uint32_t alpha = TIFFGetA(pixel);
    // With alpha 128 a stored 64 becomes 127. The max avoids dividing by a zero alpha, and the min
    // holds colours above their alpha to 255.
    const auto divide = [&](uint32_t value) { return std::min(value * 255 / std::max(alpha, 1u), 255u); };
    return alpha << 24 | divide(TIFFGetB(pixel)) << 16 | divide(TIFFGetG(pixel)) << 8 | divide(TIFFGetR(pixel));
}

}  // namespace

av::Owned<AVFrame> DecodePictureByCodec(std::span<const BYTE> file) {
    const AVCodecID codec = CodecOf(file);
    const auto decoder = codec == AV_CODEC_ID_NONE || file.size() > INT32_MAX / 2 ? nullptr : av::MakeDecoder(codec);
    if (!decoder) return nullptr;
    // A few bytes of a GIF can claim any canvas.
    constexpr int64_t mostGifPixels = 1 << 24;
    decoder->max_pixels = codec == AV_CODEC_ID_GIF ? mostGifPixels : mostPicturePixels;
    const av::Owned<AVPacket> packet(av::av_packet_alloc());
    av::Owned<AVFrame> frame(av::av_frame_alloc());
    if (!packet || !frame || av::av_new_packet(packet.get(), static_cast<int>(file.size())) < 0) return nullptr;
    // libav wants padding after the data, which the packet's own memory has and the caller's span
    // may lack.
    std::ranges::copy(file, packet->data);
    const bool isDecoded = av::avcodec_open2(decoder.get(), nullptr, nullptr) == 0 &&
                           av::avcodec_send_packet(decoder.get(), packet.get()) == 0 &&
                           av::avcodec_receive_frame(decoder.get(), frame.get()) == 0;
    return isDecoded ? std::move(frame) : nullptr;
}

std::optional<RgbaPicture> DecodeTiledTiff(std::span<const BYTE> file) {
    if (!HasAt(file, 0, "II") && !HasAt(file, 0, "MM")) return std::nullopt;
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    // Declared before the TIFF that points to it, so it is destroyed after TIFFClose has run.
    TiffBytes bytes{file};
    const auto close = [](thandle_t) { return 0; };
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(
        TIFFClientOpen("", "rm", &bytes, TiffBytes::Read, TiffBytes::Read, TiffBytes::Seek, close, TiffBytes::Size,
                       nullptr, nullptr),
        TIFFClose);
    if (!tiff || !TIFFIsTiled(tiff.get())) return std::nullopt;
    const auto size = ReadSides(tiff.get(), TIFFTAG_IMAGEWIDTH, TIFFTAG_IMAGELENGTH);
    // A small picture can have huge tiles, and libtiff takes memory for a whole one.
    const bool tileFits = ReadSides(tiff.get(), TIFFTAG_TILEWIDTH, TIFFTAG_TILELENGTH) &&
                          TIFFTileSize64(tiff.get()) <= 4 * mostPicturePixels;
    if (!size || !tileFits) return std::nullopt;

    constexpr int stopOnError = 1;
    const bool isMultiplied = KeepColorsAsStored(tiff.get());
    RgbaPicture picture{*size, std::vector<uint32_t>(size->cx * size->cy)};
    if (!TIFFReadRGBAImageOriented(tiff.get(), size->cx, size->cy, picture.pixels.data(), ORIENTATION_TOPLEFT,
                                   stopOnError)) {
        return std::nullopt;
    }
    if (isMultiplied) std::ranges::transform(picture.pixels, picture.pixels.begin(), DivideByAlpha);
    return picture;
}

}  // namespace win
