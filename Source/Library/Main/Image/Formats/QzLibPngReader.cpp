/*
 * Reads a PNG through libpng into an image whose format DescribePng chooses. LoadPngImage checks
 * the signature, then ReadSamples sets up libpng, turns its header and colour tables into a
 * PngFormat, and unpacks the whole picture into one buffer with a byte for each sample. After
 * that, the samples are scaled if need be and converted in a single call. Decoder holds everything
 * these steps share, so that an error jumping out of libpng leaves its destructor to free it all.
 */
#include <png.h>

#include <cstring>
#include <vector>

#include "QzImageReaders.h"
#include "QzPixelRows.h"
#include "QzPngFormat.h"

// PNGs that the library's own decoder leaves alone: interlaced ones above all.
namespace qz {

namespace {

struct Decoder {
    std::span<const uint8_t> rest;
    png_structp png = nullptr;
    png_infop info = nullptr;
    std::optional<PngFormat> format;
    int pitch = 0;
    LibBuffer<uint8_t> samples;
    std::vector<png_bytep> rows;

    explicit Decoder(std::span<const uint8_t> file) : rest(file) {
        const auto stop = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
        const auto ignore = [](png_structp, png_const_charp) {};
        png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, stop, ignore);
        if (png) info = png_create_info_struct(png);
    }
    ~Decoder() { png_destroy_read_struct(&png, &info, nullptr); }
    Decoder(const Decoder&) = delete;
    Decoder& operator=(const Decoder&) = delete;
};

// libpng's source of bytes: it copies from the front of `rest` and moves `rest` on. png_error does
// not return, so a short read ends the decoding before anything is copied.
void ReadBytes(png_structp png, png_bytep bytes, size_t count) {
    auto& rest = static_cast<Decoder*>(png_get_io_ptr(png))->rest;
    if (count > rest.size()) png_error(png, "Read Error");
    std::memcpy(bytes, rest.data(), count);
    rest = rest.subspan(count);
}

std::optional<PngFormat> FormatOf(png_structp png, png_infop info) {
    png_colorp colors = nullptr;
    png_bytep alphas = nullptr;
    png_color_16p key = nullptr;
    int colorCount = 0, alphaCount = 0;
    png_get_PLTE(png, info, &colors, &colorCount);
    png_get_tRNS(png, info, &alphas, &alphaCount, &key);
    const int colorType = png_get_color_type(png, info);
    const std::span palette(reinterpret_cast<const uint8_t*>(colors), static_cast<size_t>(colorCount) * 3);
    std::span<const uint8_t> transparency(alphas, static_cast<size_t>(alphaCount));

    uint8_t samples[6];  // a key as the file stores it
    // libpng can set `key` for a palette picture too, where the alphas are what counts. For grey,
    // the last two of the three samples are filler, as DescribePng then looks at the first sample
    // alone.
    if (key && colorType != PNG_COLOR_TYPE_PALETTE) {
        const bool grey = colorType == PNG_COLOR_TYPE_GRAY;
        size_t size = 0;
        for (const int sample : {grey ? key->gray : key->red, key->green, key->blue}) {
            samples[size++] = static_cast<uint8_t>(sample >> 8);
            samples[size++] = static_cast<uint8_t>(sample);
        }
        transparency = samples;
    }
    return DescribePng(colorType, png_get_bit_depth(png, info), palette, transparency);
}

// libpng's errors jump to the start of this function, so whatever has a destructor belongs to the decoder.
bool ReadSamples(Decoder& decoder) {
    const png_structp png = decoder.png;
    const png_infop info = decoder.info;
    // `info` is null as well when `png` could not be made, so this one test covers both.
    if (!info || setjmp(png_jmpbuf(png))) return false;
    png_set_read_fn(png, &decoder, ReadBytes);
    // libpng would take as much memory as a text or another extra chunk claims, before it reads any of it.
    constexpr int allExtraChunks = -1;
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, allExtraChunks);
    png_read_info(png, info);
    decoder.format = FormatOf(png, info);
    if (!decoder.format) return false;
    const auto bytes = CheckedImageBytes(png_get_image_width(png, info), png_get_image_height(png, info),
                                         decoder.format->samplesPerPixel);
    // `bytes` counts a byte for each sample, but samples of one bit lie eight to a byte in the
    // file. Without the division, a valid black and white picture could be refused.
    constexpr int mostPixelsInByte = 8;
    if (!bytes || !MayUnpackTo(decoder.rest.size(), bytes->size / mostPixelsInByte)) return false;
    decoder.pitch = bytes->pitch;
    decoder.samples = AllocLibBufferZeroed<uint8_t>(bytes->size);
    if (!decoder.samples) return false;
    // All rows need their place at once, because the passes of an interlaced picture come back to
    // the same rows.
    decoder.rows.resize(png_get_image_height(png, info));
    for (size_t y = 0; y < decoder.rows.size(); ++y) decoder.rows[y] = &decoder.samples[y * decoder.pitch];

    // Samples of 16 bits lose their low byte and smaller ones get a byte each, but their values
    // stay as they are: a white sample of 2 bits is still 3 here.
    png_set_strip_16(png);
    png_set_packing(png);
    png_read_image(png, decoder.rows.data());
    png_read_end(png, nullptr);
    return true;
}

}  // namespace

std::optional<BaseImage> LoadPngImage(std::span<const uint8_t> file) {
    if (file.size() < 8 || png_sig_cmp(file.data(), 0, 8) != 0) return std::nullopt;
    Decoder decoder(file);
    if (!ReadSamples(decoder)) return std::nullopt;
    const PngFormat& png = *decoder.format;
    const int width = decoder.pitch / png.samplesPerPixel, height = static_cast<int>(decoder.rows.size());
    auto image = NewImage(png.image, width, height);
    if (!image) return std::nullopt;
    // Brings small grey samples up to the full range, in place; their 8 bits are those libpng has
    // unpacked them to.
    if (png.scale > 1) {
        for (uint8_t* row : decoder.rows) UnpackPixelBits(row, row, width, 8, png.scale);
    }
    ConvertPixelFormatRect(*image, 0, 0, {decoder.samples.get(), decoder.pitch, png.stored}, {0, 0, width, height},
                           png.options);
    return image;
}

}  // namespace qz
