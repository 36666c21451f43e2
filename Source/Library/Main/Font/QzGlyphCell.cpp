#include <algorithm>
#include <array>
#include <cstring>

#include "QzGlyphCache.h"

// How the levels of a glyph become the pixels of its cell.
namespace qz {

namespace {

// Of the same size, the body in the middle of its edge.
struct GlyphLayers {
    GlyphLevels body, edge;
};

// The level of a covered pixel while the bitmap is worked on.
int ChooseFullLevel(GlyphBitmapType type, const FontGlyphCache& cache) {
    if (type == GlyphBitmapType::Bits || type == GlyphBitmapType::InkBytes) return 1;
    if (type == GlyphBitmapType::Levels16 || !cache.inTexture) return 16;
    if (type == GlyphBitmapType::Levels255) return 255;
    if (SupersamplingOf(type) > 1 && cache.colorBits == 16) return 16;
    return type == GlyphBitmapType::Bits16x16 ? 255 : 64;
}

GlyphLayers MakeLayers(FontHandle& font, const FontCacheGlyph& glyph, const GlyphBitmap& bitmap, int rowsAbove) {
    const int full = ChooseFullLevel(bitmap.type, font.cache), edge = font.Edge();
    const size_t size = static_cast<size_t>(glyph.width) * glyph.height;
    uint8_t* work = font.cache.work.get();
    std::memset(work, 0, 2 * size);
    const GlyphLayers layers{{work, glyph.width, glyph.height, glyph.width, full},
                             {work + size, glyph.width, glyph.height, glyph.width, full}};
    const GlyphLevels inner{layers.body.Row(edge) + edge, glyph.width - 2 * edge, glyph.height - 2 * edge, glyph.width,
                            full};
    ReadGlyphLevels(bitmap, rowsAbove, inner);
    GrowGlyphEdge(inner, font.edgeBrush, font.cache.inTexture ? EdgeMeeting::Union : EdgeMeeting::Largest, layers.edge);
    return layers;
}

uint8_t MemoryPixel(int body, int edge, bool smooth) {
    if (!smooth) return body ? bodyInk : edge ? edgeInk : 0;
    return static_cast<uint8_t>(std::max(edge - 1, 0) << 4 | std::max(body - 1, 0));
}

int WriteMemoryCell(FontHandle& font, POINT corner, const GlyphLayers& layers) {
    const auto& [body, edge] = layers;
    const size_t cell = font.cache.cell;
    uint8_t* pixels = font.cache.memory.get() + corner.y * cell;
    std::memset(pixels, 0, cell * cell);
    const bool smooth = IsSmooth(font.Type());
    if (smooth != (body.full > 1)) return -1;
    for (int y = 0; y < body.height; ++y) {
        for (int x = 0; x < body.width; ++x) pixels[y * cell + x] = MemoryPixel(body.Row(y)[x], edge.Row(y)[x], smooth);
    }
    return 0;
}

// From 0 to 255. Each kind of cache rounds in a way of its own.
int CoverageOf(int level, int full, bool premultiplied, bool hasEdge) {
    if (level == 0 || full == 255) return level;
    if (full == 1) return 255;
    const int step = 256 / full;
    if (full == 64 && hasEdge) return level * step - 1;
    if (premultiplied) return std::min(level * step, 255);
    return full == 16 ? level * step - 1 : (level - 1) * step;
}

using TexturePixels = std::array<uint32_t, 256>;  // by level

TexturePixels MakeTexturePixels(const FontHandle& font, int full) {
    const FontGlyphCache& cache = font.cache;
    TexturePixels pixels{};
    for (int level = 0; level <= full; ++level) {
        const int coverage = CoverageOf(level, full, cache.premultiplied, HasEdge(font.Type()));
        const int shade = cache.premultiplied ? coverage : 255;
        pixels[level] = PackColorForFormat(cache.image.format, shade, shade, shade, coverage);
    }
    return pixels;
}

void WriteTextureLayer(FontHandle& font, POINT corner, const GlyphLevels& levels, const TexturePixels& pixels) {
    BaseImage& image = font.cache.image;
    const int cell = font.cache.cell, shade = font.cache.premultiplied || HasEdge(font.Type()) ? 0 : 255;
    FillBaseImageRect(image, corner.x, corner.y, cell, cell, shade, shade, shade, 0);
    for (int y = 0; y < levels.height; ++y) {
        for (int x = 0; x < levels.width; ++x) {
            std::memcpy(image.Pixel(corner.x + textureRing + x, corner.y + textureRing + y), &pixels[levels.Row(y)[x]],
                        image.format.bytesPerPixel);
        }
    }
}

// Else it would shine through text that is drawn half transparent.
void HideEdgeUnderBody(const GlyphLayers& layers) {
    const auto& [body, edge] = layers;
    for (int y = 0; y < body.height; ++y) {
        for (int x = 0; x < body.width; ++x) {
            if (body.Row(y)[x] == body.full) edge.Row(y)[x] = 0;
        }
    }
}

}  // namespace

int WriteGlyphCell(FontHandle& font, const FontCacheGlyph& glyph, const GlyphBitmap& bitmap, int rowsAbove) {
    const GlyphLayers layers = MakeLayers(font, glyph, bitmap, rowsAbove);
    if (!font.cache.inTexture) return WriteMemoryCell(font, glyph.cell, layers);

    const TexturePixels pixels = MakeTexturePixels(font, layers.body.full);
    WriteTextureLayer(font, glyph.cell, layers.body, pixels);
    if (!HasEdge(font.Type())) return 0;
    if (layers.body.full != 255) HideEdgeUnderBody(layers);
    WriteTextureLayer(font, {glyph.cell.x + font.cache.width, glyph.cell.y}, layers.edge, pixels);
    return 0;
}

}  // namespace qz
