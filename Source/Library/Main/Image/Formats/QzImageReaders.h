#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "QzBaseImage.h"

// The readers of picture files. Each is given a whole file and gives the picture, or nothing when the file is of
// another format or damaged.
namespace qz {

using ImageReader = std::optional<BaseImage> (*)(std::span<const uint8_t> file);

std::optional<BaseImage> LoadBmpImage(std::span<const uint8_t> file);
std::optional<BaseImage> LoadJpegImage(std::span<const uint8_t> file);
std::optional<BaseImage> DecodePngFromMemory(std::span<const uint8_t> file);  // a fast path for the usual kinds of PNG
std::optional<BaseImage> LoadPngImage(std::span<const uint8_t> file);         // any other PNG
std::optional<BaseImage> LoadTgaImage(std::span<const uint8_t> file);
std::optional<BaseImage> LoadDdsImage(std::span<const uint8_t> file);
std::optional<BaseImage> LoadTiffImage(std::span<const uint8_t> file);
std::optional<BaseImage> LoadRawBgraImage(std::span<const uint8_t> file);
std::optional<BaseImage> LoadQbimImage(std::span<const uint8_t> file);
std::optional<BaseImage> DecodeImageWic(std::span<const uint8_t> file);  // whatever the system knows

// The system's decoder exists between these two, if the system has one.
void CreateWicFactory();
void ReleaseWicFactory();

// Whether packed data may grow to so many bytes, or pixels. Deflate never exceeds this ratio, and run lengths and JPEG
// stay below it: a file that claims more is damaged, and would cost time and memory for nothing.
constexpr bool MayUnpackTo(size_t packedSize, size_t size) { return size / 1032 <= packedSize; }

// An image for a reader to fill; nothing when the sides make no sense or memory runs out.
std::optional<BaseImage> NewImage(const ColorFormat& format, int64_t width, int64_t height, int rowUnit = 1);

// Fills an image that has everything but pixels with all its levels and faces from the front of `data`; nothing when
// `data` is too short.
std::optional<BaseImage> FilledImage(BaseImage image, std::span<const uint8_t> data);

}  // namespace qz
