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
// That of a plain texture.
const ColorFormat& GetTextureColorFormat(bool alphaChannel, bool alphaTest, int colorBits, bool renderTarget);

}  // namespace qz
