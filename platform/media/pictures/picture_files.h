#pragma once

#include <optional>
#include <span>
#include <vector>

#include "libav.h"
#include "types.h"

// The kinds of pictures that the system's decoder takes. Each function gives nothing for a file of another kind, which
// it tells by the first bytes, for a damaged one, and for one of too many pixels.
namespace win {

inline constexpr int64_t mostPicturePixels = 1 << 26;

// The first frame of a GIF, a BMP with the header of 12 bytes, a DDS with the extended header, or a still WebP.
av::Owned<AVFrame> DecodePictureByCodec(std::span<const BYTE> file);

struct RgbaPicture {
    SIZE size;
    std::vector<uint32_t> pixels;  // red is the first byte; colours aren't multiplied by alpha
};
std::optional<RgbaPicture> DecodeTiledTiff(std::span<const BYTE> file);

}  // namespace win
