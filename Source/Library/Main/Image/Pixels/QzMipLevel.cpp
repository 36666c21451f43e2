/*
 * Shrinks a picture to half its width and height, making each new pixel from a block of up to four
 * old ones. HalveImageRect checks its rectangle first, while MakeNextMipLevel takes a picture from
 * its first pixel on without checks. Both hand pointers and pitches to Halve, which walks the
 * blocks and leaves the arithmetic on colours to AveragePixels.
 */
#include <algorithm>
#include <array>

#include "QzBaseImage.h"
#include "QzPixelAccess.h"

// Pictures of half the size, for the mip levels of textures.
namespace qz {

namespace {

// Four neighbours; a side of 1 has the same pixel twice.
using Neighbours = std::array<const uint8_t*, 4>;

// Averages one channel at a time, so that no carry reaches the next one, and rounds down: 10, 11,
// 11 and 11 give 43 / 4 = 10.
void AveragePixels(const ColorFormat& format, uint8_t* out, const Neighbours& pixels) {
    if (format.channelCount == 0) {
        uint32_t average = 0;
        for (const ColorChannel* channel : {&format.red, &format.green, &format.blue, &format.alpha}) {
            uint64_t sum = 0;
            for (const uint8_t* pixel : pixels) sum += channel->Of(LoadPixel(pixel, format.bytesPerPixel));
            average |= static_cast<uint32_t>(sum / 4) << channel->shift;
        }
        StorePixel(out, format.bytesPerPixel, average);
        return;
    }
    for (int i = 0; i < format.channelCount; ++i) {
        if (format.floatChannels) {
            float sum = 0;
            for (const uint8_t* pixel : pixels) sum += LoadFloatChannel(format, pixel, i);
            StoreFloatChannel(format, out, i, sum / 4);
        } else {
            const int bytes = format.channelBits / 8;
            uint32_t sum = 0;
            for (const uint8_t* pixel : pixels) sum += LoadPixel(pixel + i * bytes, bytes);
            StorePixel(out + i * bytes, bytes, sum / 4);
        }
    }
}

void Halve(const ColorFormat& format, uint8_t* out, int outPitch, const uint8_t* in, int inPitch, int width,
           int height) {
    const int bytes = format.bytesPerPixel;
    // An offset of 0 stands in for the neighbour that a side of 1 lacks, so nothing beyond the
    // picture is read.
    const int right = width > 1 ? bytes : 0, down = height > 1 ? inPitch : 0;
    // An odd side above 1 loses its last row or column: a width of 5 gives 2 pixels, from columns
    // 0 to 3.
    for (int y = 0; y < std::max(height / 2, 1); ++y, out += outPitch, in += 2 * static_cast<ptrdiff_t>(inPitch)) {
        for (int x = 0; x < std::max(width / 2, 1); ++x) {
            const uint8_t* pixel = in + 2 * static_cast<ptrdiff_t>(x) * bytes;
            if (right == 0 && down == 0) {
                std::memcpy(out, pixel, bytes);  // unused bits too
            } else if (format.HasPalette()) {
                out[x] = *pixel;  // indices have no average
            } else {
                AveragePixels(format, out + x * bytes, {pixel, pixel + right, pixel + down, pixel + right + down});
            }
        }
    }
}

}  // namespace

// Gives -1 for odd sides other than 1 and for pixels that aren't 16 or 32 bits, but 0 for a single
// pixel of such a format, with nothing written. Only the source's format is looked at, so the
// destination must share it.
int HalveImageRect(const PixelTarget& destination, int x, int y, const PixelSource& source, int sourceX, int sourceY,
                   int width, int height) {
    const ColorFormat& format = *source.format;
    const bool known = format.colorBits == 16 || format.colorBits == 32;
    if (width == 1 && height == 1 && !known) return 0;
    if (!known || (width != 1 && width % 2 != 0) || (height != 1 && height % 2 != 0)) return -1;
    Halve(format, destination.pixels + static_cast<ptrdiff_t>(y) * destination.pitch + x * format.bytesPerPixel,
          destination.pitch,
          source.pixels + static_cast<ptrdiff_t>(sourceY) * source.pitch + sourceX * format.bytesPerPixel, source.pitch,
          width, height);
    return 0;
}

void MakeNextMipLevel(const PixelTarget& destination, const PixelSource& source, int width, int height) {
    Halve(*source.format, destination.pixels, destination.pitch, source.pixels, source.pitch, width, height);
}

}  // namespace qz
