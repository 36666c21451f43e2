#pragma once

#include "QzGraphicsTypes.h"

// The pixels that textures of graphs may have.
namespace qz {

enum class TextureFormat : int {
    R5G6B5,
    X8R8G8B8,
    A4R4G4B4,
    A8R8G8B8,
    A1R5G5B5,
    Dxt1,  // from here on in the order of BlockFormat
    Dxt2,
    Dxt3,
    Dxt4,
    Dxt5,
    Bc7,
    Bc7Srgb,
    Rgba16,  // channels of so many bits, one after another
    Rgba16F,
    Rgba32F,
    R8,
    R16,
    R16F,
    R32F,
    Rg8,
    Rg16,
    Rg16F,
    Rg32F,
    Count
};

TextureFormat ChooseTextureFormat(const GraphFormat& format);
const ColorFormat& GetTextureColorFormat(TextureFormat format);
// The pixels that a texture of plain colours gets with these settings.
const ColorFormat& GetTextureColorFormat(bool alphaChannel, bool alphaTest, int colorBits, bool renderTarget);

// The place of an image's format in the tables of the back ends, which have a row for each use of a format: 6 to 11
// colours, 12 to 18 blocks, 24 to 34 channels, 35 to 48 render targets.
int ChooseTextureColorFormatIndex(const GraphFormat& format);

// The formats without alpha that a device's screen may have: 0 to 4 are 5-6-5, 5-5-5-X, X-5-5-5, XBGR8 and XRGB8. Null
// for any other type.
const ColorFormat* GetStockColorFormat(int type);

}  // namespace qz
