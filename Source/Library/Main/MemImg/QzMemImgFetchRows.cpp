#include "QzMemImgFetch.h"

// The loops that gather source pixels for scaled and slanted copies.
namespace qz {

namespace {

template <class Pixel>
void FetchColumns(Pixel* to, const Pixel* row, const int* columns, int count) {
#pragma GCC unroll 8
    for (int i = 0; i < count; ++i) to[i] = row[columns[i]];
}

template <class Pixel>
void FetchTexels(Pixel* to, const uint8_t* pixels, ptrdiff_t pitch, TexelLine line, int count) {
    if (line.vStep == 0) {
        const auto* row = reinterpret_cast<const Pixel*>(pixels + (line.v >> texelShift) * pitch);
#pragma GCC unroll 8
        for (int i = 0; i < count; ++i) to[i] = row[(line.u + i * line.uStep) >> texelShift];
        return;
    }
#pragma GCC unroll 4
    for (int i = 0; i < count; ++i) {
        const auto* row = reinterpret_cast<const Pixel*>(pixels + (line.v >> texelShift) * pitch);
        to[i] = row[line.u >> texelShift];
        line.u += line.uStep;
        line.v += line.vStep;
    }
}

// Calls `function` with a pointer to pixels of that size.
void WithPixels(uint8_t* pixels, int pixelBytes, auto function) {
    switch (pixelBytes) {
        case 1:
            function(pixels);
            break;
        case 2:
            function(reinterpret_cast<uint16_t*>(pixels));
            break;
        case 4:
            function(reinterpret_cast<uint32_t*>(pixels));
            break;
    }
}

}  // namespace

void FetchColumns(uint8_t* to, int pixelBytes, const uint8_t* row, const int* columns, int count) {
    WithPixels(to, pixelBytes, [=](auto* pixels) {
        FetchColumns(pixels, reinterpret_cast<decltype(pixels)>(const_cast<uint8_t*>(row)), columns, count);
    });
}

void FetchTexels(uint8_t* to, int pixelBytes, const uint8_t* pixels, ptrdiff_t pitch, TexelLine line, int count) {
    WithPixels(to, pixelBytes, [=](auto* row) { FetchTexels(row, pixels, pitch, line, count); });
}

}  // namespace qz
