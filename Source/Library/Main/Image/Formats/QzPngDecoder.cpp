/*
 * Decodes a PNG that is not interlaced, straight from memory. FindChunks notes where the header,
 * colour tables and compressed pieces lie in the file, DescribePng turns the header into formats,
 * and Inflate unpacks the joined pieces into one buffer of filtered rows. ConvertRows then works
 * through that buffer in strips, undoing filters and converting into the image. The chunks are
 * views of the file, so the file's bytes must outlive them.
 */
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "QzImageReaders.h"
#include "QzPixelRows.h"
#include "QzPngFormat.h"
#include "QzPngRows.h"

// The library's own PNG decoder: one inflate for the whole picture, then its rows go straight into the image. It leaves
// whatever is rare or damaged to libpng.
namespace qz {

namespace {

using Bytes = std::span<const uint8_t>;

uint32_t BigEndian32(const uint8_t* bytes) {
    return uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

struct Chunks {
    Bytes header, palette, transparency;
    std::vector<Bytes> data;
};

std::optional<Chunks> FindChunks(Bytes file) {
    constexpr uint8_t signature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    if (file.size() < 8 || !std::ranges::equal(file.first(8), signature)) return std::nullopt;
    Chunks chunks;
    // A chunk is 4 bytes of size, 4 of type, the body, and 4 of checksum, hence 12 bytes besides
    // the body. As `rest` has at least 12 here, the subtraction below can't wrap, however large a
    // size the file claims.
    for (Bytes rest = file.subspan(8); rest.size() >= 12;) {
        const uint32_t size = BigEndian32(rest.data());
        if (size > rest.size() - 12) return std::nullopt;
        const std::string_view type(reinterpret_cast<const char*>(&rest[4]), 4);
        const Bytes body = rest.subspan(8, size);
        rest = rest.subspan(12 + size_t{size});
        if (type == "IHDR" || type == "PLTE") {
            Bytes& only = type == "IHDR" ? chunks.header : chunks.palette;
            // A second header or palette makes the file damaged, while a later tRNS simply
            // replaces the one before.
            if (!only.empty()) return std::nullopt;
            only = body;
        } else if (type == "tRNS") {
            chunks.transparency = body;
        } else if (type == "IDAT") {
            chunks.data.push_back(body);
        } else if (type == "IEND") {
            return chunks;
        }
    }
    // The data ran out before IEND, so the file was cut short.
    return std::nullopt;
}

// The pieces one after another; `storage` keeps them when there are several.
Bytes Join(const std::vector<Bytes>& pieces, std::vector<uint8_t>& storage) {
    // With a single piece nothing is copied, and the result points into the file itself.
    if (pieces.size() == 1) return pieces.front();
    for (const Bytes piece : pieces) storage.insert(storage.end(), piece.begin(), piece.end());
    return storage;
}

// Exactly `size` bytes, or null. The whole stream goes in at once: then zlib writes straight to its target and keeps no
// window of its own.
LibBuffer<uint8_t> Inflate(Bytes compressed, size_t size) {
    if (!MayUnpackTo(compressed.size(), size) || compressed.size() > UINT32_MAX) return nullptr;
    // The slack is for UnfilterPngRow, which may read a little past the end of the last row. zlib
    // isn't told of it.
    auto inflated = AllocLibBuffer<uint8_t>(size + pngRowSlack);
    z_stream stream{};
    if (!inflated || inflateInit(&stream) != Z_OK) return nullptr;
    stream.next_in = const_cast<Bytef*>(compressed.data());
    stream.avail_in = static_cast<uInt>(compressed.size());
    stream.next_out = inflated.get();
    stream.avail_out = static_cast<uInt>(size);
    const int result = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    // Both tests are needed: a stream that is too short ends with room left over, and one that is
    // too long fills the room without reaching its end.
    return result == Z_STREAM_END && stream.avail_out == 0 ? std::move(inflated) : nullptr;
}

// Undoes the filters of a few rows at a time and converts them together, while they are still in the cache.
bool ConvertRows(const PngFormat& png, const uint8_t* filtered, size_t rowBytes, BaseImage& image) {
    constexpr int stripHeight = 16;
    // Filters work on whole bytes: RGB of 16 bits gives 6, and grey of 1 bit would give 0, so it
    // is raised to 1.
    const int pixelBytes = std::max(png.samplesPerPixel * png.depth / 8, 1);
    const size_t samplePitch = static_cast<size_t>(image.width) * png.samplesPerPixel;
    const size_t rowPitch = rowBytes + pngRowSlack;
    // Row 0 is the last one of the strip before.
    std::vector<uint8_t> rows((stripHeight + 1) * rowPitch), samples(png.depth == 8 ? 0 : stripHeight * samplePitch);

    for (int top = 0; top < image.height; top += stripHeight) {
        const int count = std::min(stripHeight, image.height - top);
        // A filtered row has its filter's number in front, hence the step of `rowBytes` + 1.
        for (int y = 0; y < count; ++y, filtered += rowBytes + 1) {
            uint8_t* above = &rows[y * rowPitch];
            uint8_t* row = above + rowPitch;
            if (!UnfilterPngRow(*filtered, row, filtered + 1, above, rowBytes, pixelBytes)) return false;
            if (png.depth == 16) {
                KeepHighBytes(&samples[y * samplePitch], row, samplePitch);
            } else if (png.depth < 8) {
                UnpackPixelBits(&samples[y * samplePitch], row, image.width, png.depth, png.scale);
            }
        }
        const PixelSource source = png.depth == 8
                                       ? PixelSource(&rows[rowPitch], static_cast<int>(rowPitch), png.stored)
                                       : PixelSource(samples.data(), static_cast<int>(samplePitch), png.stored);
        ConvertPixelFormatRect(image, 0, top, source, {0, 0, image.width, count}, png.options);
        // The next strip's first row may refer to this strip's last one, which is at `count` since
        // row 0 is taken.
        std::memcpy(rows.data(), &rows[count * rowPitch], rowBytes);
    }
    return true;
}

}  // namespace

std::optional<BaseImage> DecodePngFromMemory(std::span<const uint8_t> file) {
    const auto chunks = FindChunks(file);
    // The fields read below take 13 bytes: width and height of 4 each, then depth, colour type,
    // compression, filter and interlacing.
    if (!chunks || chunks->header.size() < 13 || chunks->data.empty()) return std::nullopt;
    const uint8_t* header = chunks->header.data();
    const uint32_t width = BigEndian32(header), height = BigEndian32(header + 4);
    const bool plain = header[10] == 0 && header[11] == 0 && header[12] == 0;  // compression, filter, interlacing
    const auto png = DescribePng(header[9], header[8], chunks->palette, chunks->transparency);
    if (!plain || !png) return std::nullopt;

    // Rows end on a whole byte: 10 grey pixels of 1 bit take (10 + 7) / 8 = 2 bytes. The sum is
    // done in 64 bits, as a damaged header may claim any width.
    const uint64_t rowBytes = (uint64_t{width} * png->samplesPerPixel * png->depth + 7) / 8;
    const auto filteredBytes = CheckedImageBytes(static_cast<int64_t>(rowBytes) + 1, height, 1);
    if (!filteredBytes) return std::nullopt;
    std::vector<uint8_t> joined;
    const auto filtered = Inflate(Join(chunks->data, joined), filteredBytes->size);
    // The image is made after the unpacking, so that a damaged stream costs no memory for it.
    auto image = filtered ? NewImage(png->image, width, height) : std::nullopt;
    if (!image || !ConvertRows(*png, filtered.get(), rowBytes, *image)) return std::nullopt;
    return image;
}

}  // namespace qz
