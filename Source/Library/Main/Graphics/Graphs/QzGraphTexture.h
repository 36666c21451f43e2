#pragma once

#include <optional>
#include <vector>

#include "QzGraphicsTypes.h"

// How images lie in the textures of a device.
namespace qz {

// The textures that one side of an image takes, from the left or the top. `maximum` 0: what the device allows.
std::vector<int> SplitTextureSizes(int size, int maximum, bool blocks);

// Chooses format and textures of an image, which the back end then makes. False when a render target, which must be one
// texture, or an image of more than 256 would come out.
bool SplitIntoTextures(GraphSource& source, const GraphCreateSettings& settings);

// What of each texture a part of the image shows.
std::vector<GraphTile> MakeGraphTiles(const GraphSource& source, const RectF& part);

// What a copy of a picture to an image leaves in one of its textures.
struct TextureBlit {
    RECT source;       // in the picture
    RECT destination;  // in the texture
};
// Nothing when the copy of `area` to (x, y) of the image misses the texture. Blocks are copied whole.
std::optional<TextureBlit> ComputeBlitRects(const TexturePart& part, const RECT& area, int x, int y, bool blocks);

}  // namespace qz
