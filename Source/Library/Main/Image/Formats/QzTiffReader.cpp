#include <tiffio.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "QzImageReaders.h"
#include "QzPixelChange.h"

// Reads TIFF files in strips, through libtiff.
namespace qz {

namespace {

struct File {
    std::span<const uint8_t> data;
    uint64_t position = 0;
};

tmsize_t ReadBytes(thandle_t handle, void* buffer, tmsize_t size) {
    auto& file = *static_cast<File*>(handle);
    if (size <= 0 || file.position >= file.data.size()) return 0;
    const size_t count = std::min<size_t>(size, file.data.size() - file.position);
    std::memcpy(buffer, &file.data[file.position], count);
    file.position += count;
    return static_cast<tmsize_t>(count);
}

toff_t Seek(thandle_t handle, toff_t offset, int origin) {
    auto& file = *static_cast<File*>(handle);
    file.position = offset + (origin == SEEK_CUR ? file.position : origin == SEEK_END ? file.data.size() : 0);
    return file.position;
}

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

Tiff Open(File& file) {
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    const auto write = [](thandle_t, void*, tmsize_t size) { return size; };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t handle) -> toff_t { return static_cast<File*>(handle)->data.size(); };
    const auto map = [](thandle_t, void**, toff_t*) { return 0; };
    const auto unmap = [](thandle_t, void*, toff_t) {};
    return {TIFFClientOpen("Read", "r", &file, ReadBytes, write, Seek, close, size, map, unmap), TIFFClose};
}

uint16_t GetShortField(const Tiff& tiff, uint32_t tag) {
    uint16_t value = 0;
    TIFFGetFieldDefaulted(tiff.get(), tag, &value);
    return value;
}

bool MayHoldPixels(const Tiff& tiff, size_t fileSize, size_t pixels) {
    constexpr int faxAllowance = 64;  // fax coding needs a single bit for an empty row
    constexpr int lzwAllowance = 2;   // LZW packs a little tighter than deflate can
    const int bits = std::clamp<int>(GetShortField(tiff, TIFFTAG_BITSPERSAMPLE), 1, 8);
    return MayUnpackTo(fileSize, pixels / (bits == 1 ? faxAllowance : lzwAllowance * 8 / bits));
}

// Whether the file's colours are multiplied by their alpha. If they aren't, libtiff is kept from doing it: it hands
// over as they stand those that it takes for multiplied.
bool TakeAlphaAsStored(const Tiff& tiff) {
    uint16_t count = 0;
    const uint16_t* stored = nullptr;
    if (!TIFFGetField(tiff.get(), TIFFTAG_EXTRASAMPLES, &count, &stored) || count == 0) return false;
    if (stored[0] != EXTRASAMPLE_UNASSALPHA) return stored[0] == EXTRASAMPLE_ASSOCALPHA;
    std::vector<uint16_t> kinds(stored, stored + count);
    kinds[0] = EXTRASAMPLE_ASSOCALPHA;
    TIFFSetField(tiff.get(), TIFFTAG_EXTRASAMPLES, count, kinds.data());
    return false;
}

bool IsBottomUp(const Tiff& tiff) {
    const uint16_t corner = GetShortField(tiff, TIFFTAG_ORIENTATION);
    return corner == ORIENTATION_BOTLEFT || corner == ORIENTATION_BOTRIGHT || corner == ORIENTATION_LEFTBOT ||
           corner == ORIENTATION_RIGHTBOT;
}

}  // namespace

std::optional<BaseImage> LoadTiffImage(std::span<const uint8_t> data) {
    if (data.size() < 2 || data[0] != data[1] || (data[0] != 'I' && data[0] != 'M')) return std::nullopt;
    File file{data};
    const Tiff tiff = Open(file);
    if (!tiff) return std::nullopt;
    uint32_t width = 0, height = 0, stripHeight = 0;
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
    if (!MayHoldPixels(tiff, data.size(), size_t{width} * height)) return std::nullopt;
    if (!TIFFGetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, &stripHeight)) stripHeight = height;
    stripHeight = std::clamp<uint32_t>(stripHeight, 1, std::max<uint32_t>(height, 1));

    ColorFormat format, stripFormat;
    SetupColorFormatARGB8(format);
    SetupColorFormatABGR8(stripFormat);
    auto image = NewImage(format, width, height);
    if (!image) return std::nullopt;
    const auto strip = AllocLibBuffer<uint32_t>(size_t{width} * stripHeight);
    if (!strip) return std::nullopt;
    const bool premultiplied = TakeAlphaAsStored(tiff), bottomUp = IsBottomUp(tiff);
    for (uint32_t first = 0; first < height; first += stripHeight) {
        constexpr int stopOnError = 1;
        if (!TIFFReadRGBAStripExt(tiff.get(), first, strip.get(), stopOnError)) return std::nullopt;
        const auto rows = static_cast<int>(std::min(stripHeight, height - first));
        const uint32_t top = bottomUp ? height - first - rows : first;
        // In the strip the lowest row comes first.
        const PixelSource source(&strip[size_t{width} * (rows - 1)], -image->pitch, stripFormat);
        ConvertPixelFormatRect(*image, 0, static_cast<int>(top), source, {0, 0, image->width, rows});
    }
    for (int y = 0; premultiplied && y < image->height; ++y)
        ChangeRow(PixelRow(*image, y), image->width, UnpremultiplyPixel);
    return image;
}

}  // namespace qz
