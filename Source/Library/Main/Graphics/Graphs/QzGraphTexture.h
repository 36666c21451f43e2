#pragma once

#include <optional>
#include <vector>

#include "QzGraphicsTypes.h"

// How images lie in the textures of a device.
namespace qz {

// The sizes of the textures that one side of an image is split into, from the left or the top. `maximum` 0: what the
// device allows.
std::vector<int> SplitTextureSizes(int size, int maximum, bool blocks);

// Whether an image of blocks would fill its textures. Those that it doesn't fill take no blocks.
bool FillsTexturesOfBlocks(int width, int height);

// Chooses format and textures of an image, which the back end then makes. False when a render target would need more
// than one texture, or another image more than 256.
bool SplitIntoTextures(GraphSource& source, const GraphCreateSettings& settings);

// The tiles of a part of the image: what it shows of each texture.
std::vector<GraphTile> MakeGraphTiles(const GraphSource& source, const RectF& part);

// The share of a copy, from a picture to an image, that falls into one of the image's textures.
struct TextureBlit {
    RECT source;       // in the picture
    RECT destination;  // in the texture
};
// Nothing when the copy of `area` to (x, y) of the image misses the texture. Blocks are copied whole.
std::optional<TextureBlit> ComputeBlitRects(const TexturePart& part, const RECT& area, int x, int y, bool blocks);

}  // namespace qz
