#include <tiffio.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "QzImageReaders.h"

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

}  // namespace

std::optional<BaseImage> LoadTiffImage(std::span<const uint8_t> data) {
    if (data.size() < 2 || data[0] != data[1] || (data[0] != 'I' && data[0] != 'M')) return std::nullopt;
    File file{data};
    const Tiff tiff = Open(file);
    if (!tiff) return std::nullopt;
    uint32_t width = 0, height = 0, stripHeight = 0;
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
    // Fax coding needs a single bit for an empty row.
    if (!MayUnpackTo(data.size(), size_t{width} * height / 64)) return std::nullopt;
    if (!TIFFGetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, &stripHeight)) stripHeight = height;
    stripHeight = std::clamp<uint32_t>(stripHeight, 1, std::max<uint32_t>(height, 1));

    ColorFormat format, stripFormat;
    SetupColorFormatARGB8(format);
    SetupColorFormatABGR8(stripFormat);
    auto image = NewImage(format, width, height);
    if (!image) return std::nullopt;
    const auto strip = AllocLibBuffer<uint32_t>(size_t{width} * stripHeight);
    if (!strip) return std::nullopt;
    for (uint32_t top = 0; top < height; top += stripHeight) {
        if (!TIFFReadRGBAStrip(tiff.get(), top, strip.get())) return std::nullopt;
        // The last row comes first.
        const auto rows = static_cast<int>(std::min(stripHeight, height - top));
        const PixelSource source(&strip[size_t{width} * (rows - 1)], -image->pitch, stripFormat);
        ConvertPixelFormatRect(*image, 0, static_cast<int>(top), source, {0, 0, image->width, rows});
    }
    return image;
}

}  // namespace qz
