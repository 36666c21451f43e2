#pragma once

#include "QzBaseImage.h"
#include "gdi.h"

// Between base images and the bitmaps of Windows: a description, and rows that are a multiple of 4 bytes long.
namespace qz {

// Makes a bitmap with the top row first: of 8 bits for an image with a palette unless `force24Bits`, else of 24. 1 when
// `bits` is a copy, 0 when it borrows the image's own pixels, -1 on failure and for an image of blocks.
int ConvertBaseImageToBitmap(const BaseImage& image, win::BITMAPINFO& info, PixelMemory& bits, bool copy,
                             bool force24Bits);

// Bitmaps of 16 to 32 bits with the top row first keep their format, all others become RGB8. 1 when the image has
// pixels of its own, 0 when it borrows `bits`, -1 on failure and for 32 bits without masks, top row first.
int ConvertBitmapToBaseImage(const win::BITMAPINFO& info, std::span<uint8_t> bits, BaseImage& image, bool copy);

// Any picture that the readers know, as a bitmap that owns its bits. 0 or -1.
int LoadImageToBitmap(const ImageSource& source, win::BITMAPINFO& info, PixelMemory& bits, bool mirror = false);

// A DIB section with the top row first, for DeleteObject: of 8 bits and the same palette for a bitmap of 8 bits, else
// of 24. Null on failure.
win::HBITMAP CreateDIBGraph(const win::BITMAPINFO& info, std::span<const uint8_t> bits);
win::HBITMAP LoadDIBGraphFile(const std::u16string& fileName);

}  // namespace qz
