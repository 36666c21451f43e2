/*
 * Describes a frame by pointers, pitches and steps first, so that the code behind works on one
 * kind of picture instead of on six layouts. FindYuvPicture builds that description from
 * MapFrame's offsets and checks the length of the frame. For colours, ConvertPicture runs a
 * StripConverter in the loop for the processor at hand; it spreads a row of chroma over the pixels
 * of a strip and joins it with the luma rows that share it. For planes, luma rows are copied and
 * chroma is woven into pairs with U first, whatever its order in the frame.
 */
#include <algorithm>
#include <cstring>

#include "QzProcessorLoop.h"
#include "QzYuvFrame.h"

// Turns the YUV frames of movies into colours, or into planes for a device.
namespace qz {

namespace {

// Where the samples of a layout lie in its frame.
struct FrameMap {
    struct Place {
        ptrdiff_t start, pitch;
        int step;
    } y, u, v;
    int pixelsAcross, pixelsDown;  // that share their chroma
    ptrdiff_t size;
};

// Sides are halved before they are multiplied, so an odd column or row has no chroma of its own. A
// YV12 frame of 5 x 3 has 15 bytes of luma, then 2 of V from byte 15 and 2 of U from byte 17,
// which makes a size of 19.
FrameMap MapFrame(YuvLayout layout, ptrdiff_t width, ptrdiff_t height) {
    const ptrdiff_t pixels = width * height, row = 2 * width, half = width / 2, quarter = half * (height / 2);
    const FrameMap::Place luma{0, width, 1};
    const auto packed = [&](ptrdiff_t y, ptrdiff_t u, ptrdiff_t v) {
        return FrameMap{{y, row, 2}, {u, row, 4}, {v, row, 4}, 2, 1, row * height};
    };
    switch (layout) {
        case YuvLayout::Yuy2:
            return packed(0, 1, 3);
        case YuvLayout::Uyvy:
            return packed(1, 0, 2);
        case YuvLayout::Yvyu:
            return packed(0, 3, 1);
        case YuvLayout::Nv12:
            return {luma, {pixels, width, 2}, {pixels + 1, width, 2}, 2, 2, pixels + width * (height / 2)};
        case YuvLayout::Nv11:
            return {luma, {pixels, half, 2}, {pixels + 1, half, 2}, 4, 1, pixels + half * height};
        default:
            return {luma, {pixels + quarter, half, 1}, {pixels, half, 1}, 2, 2, pixels + 2 * quarter};
    }
}

// A picture is converted in strips of this width. The chroma terms of a strip's row are spread out, one for each pixel,
// which leaves loops that vectorise, and serve all rows that share them.
constexpr int stripWidth = 2048;
struct SpreadTerms {
    alignas(64) int red[stripWidth], green[stripWidth], blue[stripWidth];

    void Set(int x, const ChromaTerms& terms) { red[x] = terms.red, green[x] = terms.green, blue[x] = terms.blue; }
    ChromaTerms Get(int x) const { return {red[x], green[x], blue[x]}; }
};

template <YuvRange range>
struct StripConverter {
    // `fixedStep` is 0 for a step that only the running program knows.
    template <int pixels, int fixedStep>
    void Spread(const uint8_t* u, const uint8_t* v, int step, int count) {
        // A step known at compile time replaces the argument, so that these loops get constant
        // strides.
        if (fixedStep != 0) step = fixedStep;
        for (int i = 0; i < count; ++i) {
            const ChromaTerms sample = ChromaTermsOf(u[i * step], v[i * step], range);
            for (int pixel = 0; pixel < pixels; ++pixel) terms.Set(i * pixels + pixel, sample);
        }
    }

    // Fills the terms for `width` pixels from column `left` on. The strip width is a multiple of
    // 4, so a strip starts at a whole sample of chroma.
    void TakeChromaRow(const YuvPicture& picture, int row, int shift, int left, int width) {
        // An odd last column can be a strip by itself: at width 2049 with 1024 samples, `left`
        // 2048 asks for sample 1024 and the limit makes it 1023. The count is raised to 1 for the
        // same case.
        const int step = picture.u.step, first = std::min(left >> shift, picture.chromaWidth - 1);
        const int count = std::max(width >> shift, 1);
        const uint8_t *u = picture.u.Row(row) + first * step, *v = picture.v.Row(row) + first * step;
        if (shift == 1 && step == 1) {
            Spread<2, 1>(u, v, step, count);
        } else if (shift == 1 && step == 2) {
            Spread<2, 2>(u, v, step, count);
        } else if (shift == 1) {
            Spread<2, 0>(u, v, step, count);
        } else if (shift == 0) {
            Spread<1, 0>(u, v, step, count);
        } else {
            Spread<4, 0>(u, v, step, count);
        }
        // Pixels behind the last whole sample repeat their left neighbour: of 5 pixels at half
        // chroma, 2 samples fill 0 to 3, and pixel 4 copies pixel 3.
        for (int x = count << shift; x < width; ++x) terms.Set(x, terms.Get(x - 1));
    }

    template <int step>
    void ConvertRow(const uint8_t* __restrict luma, uint32_t* __restrict out, int width) const {
        for (int x = 0; x < width; ++x) out[x] = 0xFF000000 | YuvColor(LumaTermOf(luma[x * step], range), terms.Get(x));
    }

    void Convert(const YuvPicture& picture, BaseImage& image) {
        const int across = ChromaShift(picture.width, picture.chromaWidth);
        const int down = ChromaShift(picture.height, picture.chromaHeight);
        for (int left = 0; left < picture.width; left += stripWidth) {
            const int width = std::min(stripWidth, picture.width - left);
            // The -1 makes the first row of a strip take its chroma anew, since the terms are
            // still unset or those of the strip before. After that, rows with the same chroma row
            // reuse them.
            for (int y = 0, takenRow = -1; y < picture.height; ++y) {
                // With 5 rows and 2 of chroma, row 4 would ask for chroma row 2 and gets row 1.
                const int row = std::min(y >> down, picture.chromaHeight - 1);
                if (row != takenRow) TakeChromaRow(picture, takenRow = row, across, left, width);
                const uint8_t* luma = picture.y.Row(y) + left * picture.y.step;
                auto* out = reinterpret_cast<uint32_t*>(image.Pixel(left, y));
                // Luma lies 1 or 2 bytes apart in the layouts of MapFrame; a step other than 1 is
                // read as 2.
                picture.y.step == 1 ? ConvertRow<1>(luma, out, width) : ConvertRow<2>(luma, out, width);
            }
        }
    }

    SpreadTerms terms;
};

template <YuvRange range>
void ConvertPicture(const YuvPicture& picture, BaseImage& image) {
    // The converter is made inside the loop, so its 24 KB of terms lie on the stack.
    RunLoop([picture, &image] {
        StripConverter<range> converter;
        converter.Convert(picture, image);
    });
}

void CopyLuma(const uint8_t* __restrict from, int step, uint8_t* __restrict to, int count) {
    if (step == 1) {
        std::memcpy(to, from, count);
    } else {
        for (int x = 0; x < count; ++x) to[x] = from[x * step];
    }
}

void PairChroma(const uint8_t* u, const uint8_t* v, int step, uint8_t* __restrict pairs, int count) {
    const auto pair = [&](int step) {
        for (int i = 0; i < count; ++i) pairs[2 * i] = u[i * step], pairs[2 * i + 1] = v[i * step];
    };
    step == 1 ? pair(1) : pair(step);  // the first vectorises
}

}  // namespace

void YuvPictureToImage(const YuvPicture& picture, YuvRange range, BaseImage& image) {
    // Without a sample of chroma the limits in StripConverter would give index -1, so such a
    // picture leaves the image as it was.
    if (picture.chromaWidth < 1 || picture.chromaHeight < 1) return;
    (range == YuvRange::Video ? ConvertPicture<YuvRange::Video> : ConvertPicture<YuvRange::Full>)(picture, image);
}

void YuvPictureToPlanes(const YuvPicture& picture, uint8_t* luma, uint8_t* chroma, ptrdiff_t chromaPitch) {
    for (int row = 0; row < picture.height; ++row, luma += picture.width) {
        CopyLuma(picture.y.Row(row), picture.y.step, luma, picture.width);
    }
    // Writes 2 * chromaWidth bytes a row; what remains of `chromaPitch` stays untouched.
    for (int row = 0; row < picture.chromaHeight; ++row, chroma += chromaPitch) {
        PairChroma(picture.u.Row(row), picture.v.Row(row), picture.u.step, chroma, picture.chromaWidth);
    }
}

std::optional<YuvPicture> FindYuvPicture(YuvLayout layout, std::span<const uint8_t> frame, int width, int height) {
    const FrameMap map = MapFrame(layout, width, height);
    // A longer frame is accepted, and the bytes behind the mapped size are ignored.
    if (width < 1 || height < 1 || std::ssize(frame) < map.size) return std::nullopt;
    const auto at = [&](const FrameMap::Place& place) {
        return YuvSamples{frame.data() + place.start, place.pitch, place.step};
    };
    return YuvPicture{
        at(map.y), at(map.u), at(map.v), width, height, width / map.pixelsAcross, height / map.pixelsDown};
}

int YuvFrameToImage(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, BaseImage& image,
                    YuvRange range) {
    auto picture = FindYuvPicture(layout, frame, width, height);
    if (!picture || image.format.bytesPerPixel != 4 || image.width < width || image.height < height) return -1;
    const FrameMap map = MapFrame(layout, width, height);
    // Cuts the picture to whole samples of chroma: 7 pixels across become 6 in NV12 and 4 in NV11.
    // The image was tested against the uncut sides. When a side is cut to 0, nothing is written
    // and the result is still 0.
    picture->width = picture->chromaWidth * map.pixelsAcross;
    picture->height = picture->chromaHeight * map.pixelsDown;
    YuvPictureToImage(*picture, range, image);
    return 0;
}

int YuvFrameToPlanes(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, uint8_t* luma,
                     uint8_t* chroma) {
    const auto picture = FindYuvPicture(layout, frame, width, height);
    if (!picture) return -1;
    // A pair takes 2 bytes for `pixelsAcross` pixels: a width of 8 gives rows of 8 bytes for NV12
    // and of 4 for NV11.
    YuvPictureToPlanes(*picture, luma, chroma, width * 2 / MapFrame(layout, width, height).pixelsAcross);
    return 0;
}

}  // namespace qz
