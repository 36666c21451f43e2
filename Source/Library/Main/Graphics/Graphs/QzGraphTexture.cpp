/*
 * Works out how an image lies in the device's textures. SplitIntoTextures builds the list of parts
 * when an image is made, with SplitTextureSizes dividing each side. MakeGraphTiles later reads
 * that list to find what to draw, and ComputeBlitRects takes one part of it to find what to copy.
 */
#include "QzGraphTexture.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "QzRect.h"
#include "QzTextureFormat.h"

namespace qz {

namespace {

constexpr int blockSize = 4;
constexpr size_t maximumParts = 256;

// The next multiple of 4: 5 becomes 8, and 8 stays 8.
int RoundUpToBlock(int size) { return (size + blockSize - 1) / blockSize * blockSize; }

// Halves the longer side down to 1: 256x64 has 9 levels, from 256 to 1.
int CountMipLevels(int width, int height) {
    int levels = 1;
    for (int size = std::max(width, height); size > 1; size /= 2) ++levels;
    return levels;
}

// Textures of one size for what of the image lies in `area`.
void AddParts(GraphSource& source, RECT area, SIZE size) {
    // Textures may reach beyond the image. A part's width and height give the share in use, its
    // textureWidth and textureHeight the full size: 100 pixels in a texture of 128 give 100 and
    // 128.
    ClipRectToBounds(area, {0, 0, source.width, source.height});
    for (int y = area.top; y < area.bottom; y += size.cy) {
        for (int x = area.left; x < area.right; x += size.cx) {
            source.parts.push_back({.x = x,
                                    .y = y,
                                    .width = std::min(size.cx, area.right - x),
                                    .height = std::min(size.cy, area.bottom - y),
                                    .textureWidth = size.cx,
                                    .textureHeight = size.cy});
        }
    }
}

}  // namespace

// Unless the device takes any size, the results are powers of two if `maximum` is one. Their sum
// is at least `size` and can exceed it, so callers must clip the last part.
std::vector<int> SplitTextureSizes(int size, int maximum, bool blocks) {
    const int minimum = blocks ? blockSize : 1;
    if (maximum <= 0) maximum = graphicsSystem.device.maximumTextureSize;
    if (graphicsSystem.device.anyTextureSize && size <= maximum) return {blocks ? RoundUpToBlock(size) : size};
    if (size <= minimum) return {minimum};

    const auto halveTo = [&](int part, int rest) {
        while (part > minimum && part > rest) part /= 2;
        return part;
    };
    int part = halveTo(maximum, size);
    // One texture is enough: for size 100 and maximum 256, `part` is 64 and the result is {128}. A
    // size of exactly 64 gives {64}.
    if (2 * part <= maximum) return {part < size ? 2 * part : part};

    std::vector<int> parts;
    for (int rest = size;;) {
        parts.push_back(part);
        rest -= part;
        if (rest <= 0) break;
        // When the rest would fill more than three quarters of another such part, doubling the
        // last one saves small textures. With maximum 256, size 500 takes 256, then 128 with 116
        // left, and 116 > 96 makes it {256, 256}. Size 300 never gets there and ends as {256, 32,
        // 8, 4}.
        if (rest > 3 * part / 4 && part < maximum) {
            parts.back() *= 2;
            break;
        }
        part = halveTo(part, rest);
    }
    const size_t count = parts.size();
    // Two equal parts at the end arise at the minimum size, where halving stops. With blocks and
    // maximum 256, size 263 gives {256, 4, 4}, which becomes {256, 8}.
    if (count > 1 && parts[count - 1] == parts[count - 2] && 2 * parts[count - 1] <= maximum) {
        parts.pop_back();
        parts.back() *= 2;
    }
    return parts;
}

// With powers of two up to 256, a side of 260 splits into 256 and 4 and is filled, but a side of
// 100 gets a texture of 128 and isn't.
bool FillsTexturesOfBlocks(int width, int height) {
    const auto fills = [](int side) {
        const std::vector<int> parts = SplitTextureSizes(side, 0, true);
        return std::accumulate(parts.begin(), parts.end(), 0) == RoundUpToBlock(side);
    };
    return fills(width) && fills(height);
}

bool SplitIntoTextures(GraphSource& source, const GraphCreateSettings& settings) {
    source.textureFormat = ChooseTextureFormat(source.format);
    // A negative count asks for the full chain down to one pixel.
    if (source.format.mipLevels < 0) source.format.mipLevels = CountMipLevels(source.width, source.height);

    std::vector<int> widths{source.width}, heights{source.height};
    if (!settings.undivided) {
        const bool blocks = source.format.block != BlockFormat::None;
        widths = SplitTextureSizes(source.width, settings.maximumTextureSize, blocks);
        heights = SplitTextureSizes(source.height, settings.maximumTextureSize, blocks);
    }
    const size_t count = widths.size() * heights.size();
    if (count > (source.format.isRenderTarget ? 1 : maximumParts)) return false;

    source.parts.reserve(count);
    int y = 0;
    for (const int height : heights) {
        int x = 0;
        for (const int width : widths) {
            // A device that takes only squares gets several for a strip; for a render target, one around it.
            const int side = source.format.isRenderTarget ? std::max(width, height) : std::min(width, height);
            const bool squares = graphicsSystem.device.squareTextures && !settings.undivided;
            // On a device that takes only squares, a cell of 256x64 becomes four textures of
            // 64x64, or a single one of 256x256 for a render target.
            AddParts(source, {x, y, x + width, y + height}, squares ? SIZE{side, side} : SIZE{width, height});
            x += width;
        }
        y += height;
    }
    return true;
}

// Corners are measured from the part's own corner, and u and v are fractions of the full texture,
// including what the image doesn't use. With a texture border at 256, a part from 250 to 262 gives
// one tile from x 0 to 6 starting at u 250/256, and one from 6 to 12 starting at u 0. Tiles point
// into source.parts, so that list must not change while they are in use.
std::vector<GraphTile> MakeGraphTiles(const GraphSource& source, const RectF& part) {
    const float width = part.right - part.left, height = part.bottom - part.top;
    // A part that ends within a pixel shows all of that pixel.
    const auto wholePixels = [](float size) { return size - std::floor(size) > 0.01f ? std::ceil(size) : size; };

    std::vector<GraphTile> tiles;
    for (const TexturePart& texture : source.parts) {
        const float left = std::max<float>(part.left, texture.x), top = std::max<float>(part.top, texture.y);
        const float right = std::min<float>(part.right, texture.x + texture.width);
        const float bottom = std::min<float>(part.bottom, texture.y + texture.height);
        if (left >= right || top >= bottom) continue;

        const float textureX = left - texture.x, textureY = top - texture.y;
        // Rounding up must not reach past the texture's used share, where there is nothing of the
        // image.
        const float tileWidth = std::min(wholePixels(right - left), texture.width - textureX);
        const float tileHeight = std::min(wholePixels(bottom - top), texture.height - textureY);
        const auto corner = [&](float x, float y) {
            GraphTile::Corner corner{.x = left - part.left + x,
                                     .y = top - part.top + y,
                                     .u = (textureX + x) / texture.textureWidth,
                                     .v = (textureY + y) / texture.textureHeight};
            // Tells on which side of the diagonal from top right to bottom left the corner lies.
            // The sum is 0 at the part's top left, 1 on the diagonal and 2 at the bottom right.
            corner.upperLeft = corner.x / width + corner.y / height <= 1;
            return corner;
        };
        tiles.push_back({.topLeft = corner(0, 0),
                         .topRight = corner(tileWidth, 0),
                         .bottomLeft = corner(0, tileHeight),
                         .bottomRight = corner(tileWidth, tileHeight),
                         .part = &texture});
    }
    return tiles;
}

// Clips in image coordinates, then shifts the result into the picture and into the texture.
// Columns 10 to 50 of a picture put at x 240 cover 240 to 280; a texture that starts at 256 and
// reaches that far gets columns 26 to 50, at its own 0 to 24.
std::optional<TextureBlit> ComputeBlitRects(const TexturePart& part, const RECT& area, int x, int y, bool blocks) {
    RECT copied{x, y, x + Width(area), y + Height(area)};  // in the image
    ClipRectToBounds(copied, {part.x, part.y, part.x + part.width, part.y + part.height});
    if (IsEmptyRect(copied)) return std::nullopt;

    const auto moved = [&](int left, int top) {
        const int width = Width(copied), height = Height(copied);
        // A block can't be copied in part, so a width of 10 counts as 12.
        return RECT{left, top, left + (blocks ? RoundUpToBlock(width) : width),
                    top + (blocks ? RoundUpToBlock(height) : height)};
    };
    return TextureBlit{.source = moved(area.left + copied.left - x, area.top + copied.top - y),
                       .destination = moved(copied.left - part.x, copied.top - part.y)};
}

}  // namespace qz
