/*
 * Sets up the cells in which a font's glyphs are kept, and empties, enlarges and frees them.
 * SetupFontGlyphCache derives the side of a cell from the font's measures, and SetupCells places
 * the cells in a texture on a graphics device or, failing that, in memory. MakeRoomForGlyphs goes
 * through SetupCells again with a larger count, and CreateFontCacheGraph makes a lost texture
 * anew. Either way the cache ends up empty, so glyph pointers taken before no longer lead to their
 * glyphs.
 */
#include "QzGlyphCache.h"

#include <algorithm>
#include <cstring>

#include "QzASyncLoad.h"
#include "QzFontPlatform.h"
#include "QzGraph.h"
#include "QzLog.h"
#include "QzTextureFormat.h"

namespace qz {

namespace {

// codeIndex keeps 1 + the slot in 16 bits, so neither limit may go beyond 65535.
constexpr int mostFixedSlots = 2024, mostGrownSlots = 8192;
constexpr int growthFactor = 4;
constexpr int largestCell = 4096;

// Without a wanted count a texture covers most of the screen, and memory is of a fixed size.
constexpr int firstTextureSide = 8, longestTextureSide = 8192, screenPercentage = 85, fewestTextureSlots = 10;
constexpr int usualMemoryPixels = 0x50000, fewestMemorySlots = 20;

int HalvesOf(const FontHandle& font) { return HasEdge(font.Type()) ? 2 : 1; }

int MostSlotsOf(const FontGlyphCache& cache) { return Grows(cache) ? mostGrownSlots : mostFixedSlots; }

int64_t RoundUp(int64_t value, int unit) { return (value + unit - 1) / unit * unit; }

// With a height of 33, a widest glyph of 40 and an edge of 2, the height becomes 38 and the cell
// 48. The edge is added to font.height for good, so this may run only once for a font.
bool ChooseCellSize(FontHandle& font) {
    const int64_t edges = 2 * int64_t{font.Edge()};
    const int64_t height = RoundUp(font.height + edges, 2);
    const int64_t cell = std::max(RoundUp(font.widestGlyph + edges, 8), height);
    if (cell < 1 || cell > largestCell) return false;
    font.height = static_cast<int>(height);
    font.cache.cell = static_cast<int>(cell);
    return true;
}

// Gives the number of slots, 0 when no texture can hold a cell.
int ChooseTextureSize(int wantedCount, FontHandle& font) {
    // Doubles the sides in turn, width first, until there is enough. Without a wanted count, a 640
    // x 480 screen asks for 261120 pixels; cells of 32 then get 512 x 512 and 256 slots, if the
    // device allows that size.
    FontGlyphCache& cache = font.cache;
    const int largest = graphicsSystem.device.maximumTextureSize;
    // With an edge the image is twice as wide as the cache, and must still fit the device.
    const int widest = std::min(largest / HalvesOf(font), longestTextureSide);
    const int highest = std::min(largest, longestTextureSide);
    const int64_t wantedArea = int64_t{screenSettings.width} * screenSettings.height * screenPercentage / 100;
    const int mostSlots = MostSlotsOf(cache);
    int &width = cache.width, &height = cache.height;
    for (width = height = firstTextureSide;;) {
        const int count = (width / cache.cell) * (height / cache.cell);
        const bool enough =
            wantedCount > 0 ? count >= wantedCount : width * height >= wantedArea && count >= fewestTextureSlots;
        const bool canWiden = width < widest, canRise = height < highest;
        if (enough || count >= mostSlots || !(canWiden || canRise)) return std::min(count, mostSlots);
        (canRise && (!canWiden || height < width) ? height : width) *= 2;
    }
}

int CreateCacheImage(FontHandle& font) {
    FontGlyphCache& cache = font.cache;
    const bool smooth = IsSmooth(font.Type());
    const ColorFormat& format = GetTextureColorFormat(smooth, !smooth, cache.colorBits, false);
    if (CreateBaseImageWithFormat(cache.width * HalvesOf(font), cache.height, format, cache.image) < 0) {
        return AddErrorLogTextUtf16(u"文字キャッシュ基本イメージ用のメモリの確保に失敗しました\n");
    }
    // Empty pixels have alpha 0 in both cases. Premultiplied colour channels hold coverage too and
    // start at 0; otherwise they are white like the glyphs, so only alpha tells ink from no ink.
    const int shade = cache.premultiplied ? 0 : 255;
    FillBaseImage(cache.image, shade, shade, shade, 0);
    return 0;
}

// Gives the number of slots: 0 when the cache has to lie in memory after all, -1 on failure.
int SetupTexture(const FontCreateParams& params, FontHandle& font) {
    FontGlyphCache& cache = font.cache;
    cache.colorBits = IsSmooth(font.Type()) && !params.textureOf16Bits ? 32 : 16;
    cache.premultiplied = params.premultiplied;
    const int count = ChooseTextureSize(params.wantedGlyphCount, font);
    // Without memory for the image the whole setup fails; only a texture that is too small or
    // can't be made leads to a cache in memory.
    if (count > 0 && CreateCacheImage(font) < 0) return -1;

    const auto create = [&] { return CreateFontCacheGraph(font); };
    // CreateFontCacheGraph does nothing unless the flag is 1. On failure it is cleared below, or a
    // later call would make a texture for a cache in memory.
    cache.graphLost = 1;
    cache.inTexture = count > 0 && (IsInsideAsyncLoad() ? RequestMainThreadCall(create) : create()) == 0;
    if (cache.inTexture) return count;
    AddLogTextUtf16(u"テクスチャ文字キャッシュの作成に失敗しました\n");
    cache.graphLost = 0;
    cache.colorBits = 16;
    FreeBaseImage(cache.image);
    return 0;
}

// Gives the number of slots, or -1.
int SetupMemory(int wantedCount, FontGlyphCache& cache) {
    // Cells of 32 get 327680 / 1024 = 320 slots; cells of 200 would get 8 and are raised to 20.
    const int usualCount = std::max(usualMemoryPixels / (cache.cell * cache.cell), fewestMemorySlots);
    const int count = std::min(wantedCount > 0 ? wantedCount : usualCount, MostSlotsOf(cache));
    cache.width = cache.cell;
    cache.height = cache.cell * count;
    if (const auto bytes = CheckedImageBytes(cache.width, cache.height, 1)) {
        cache.memory = AllocLibBuffer<uint8_t>(bytes->size);
    }
    return cache.memory
               ? count
               : AddErrorLogTextUtf16(u"フォントのキャッシュ用メモリの確保に失敗しました in CreateFontToHandle");
}

// Gives the font empty cells, in a texture if it can. Without any on failure.
int SetupCells(FontCreateParams params, FontHandle& font) {
    FontGlyphCache& cache = font.cache;
    DeleteFontCacheGraph(cache);
    FreeBaseImage(cache.image);
    cache.memory = {};
    cache.inTexture = false;
    // Has to precede the setup below, as MostSlotsOf takes its limit from these.
    cache.params = params;
    int count = IsHardwareDrawing() && !params.memoryCacheOnly ? SetupTexture(params, font) : 0;
    if (count == 0) count = SetupMemory(params.wantedGlyphCount, cache);
    cache.slots.resize(std::max(count, 0));
    // Needed for a texture too: its own reset ran before the slots had their new number.
    ResetFontGlyphCache(cache);
    return count < 0 ? -1 : 0;
}

std::vector<uint8_t> MakeBrush(std::initializer_list<const char*> rows) {
    std::vector<uint8_t> brush;
    for (const std::string_view row : rows) {
        for (const char pixel : row) brush.push_back(pixel == 'X');
    }
    return brush;
}

// Empty on failure.
std::vector<uint8_t> MakeDisc(int radius) {
    const int side = 2 * radius + 1;
    BaseImage image;
    if (CreateBaseImagePal8(side, side, image, false) < 0) return {};
    image.format.palette = {PaletteEntry{}, PaletteEntry{255, 255, 255, 0}};
    ClearBaseImageRect(image, 0, 0, side, side);
    DrawCircleOnBaseImage(image, radius, radius, radius, 255, 255, 255, 0, true);
    std::vector<uint8_t> brush;
    for (int y = 0; y < side; ++y) brush.insert(brush.end(), image.Row(y), image.Row(y) + side);
    return brush;
}

std::vector<uint8_t> MakeEdgeBrush(int edgeSize, bool inTexture) {
    switch (edgeSize) {
        case 0:
            // A single 0 and not an empty brush, which would count as a failure.
            return MakeBrush({"."});
        case 1:
            return inTexture ? MakeBrush({"XXX", "X.X", "XXX"}) : MakeBrush({".X.", "X.X", ".X."});
        case 2:
            return MakeBrush({".XXX.", "XXXXX", "XXXXX", "XXXXX", ".XXX."});
        case 3:
            return MakeBrush({"...X...", ".XXXXX.", ".XXXXX.", "XXXXXXX", ".XXXXX.", ".XXXXX.", "...X..."});
        case 4:
            return MakeBrush({"..XXXXX..", ".XXXXXXX.", "XXXXXXXXX", "XXXXXXXXX", "XXXXXXXXX", "XXXXXXXXX", "XXXXXXXXX",
                              ".XXXXXXX.", "..XXXXX.."});
        default:
            return MakeDisc(edgeSize);
    }
}

}  // namespace

int SetupFontGlyphCache(const FontCreateParams& params, FontHandle& font) {
    FontGlyphCache& cache = font.cache;
    if (ChooseCellSize(font)) {
        cache.work = AllocLibBuffer<uint8_t>(2 * cache.cell * cache.cell);
        cache.codeIndex = AllocLibBuffer<uint16_t>(indexedCodes);
    }
    if (!cache.work || !cache.codeIndex) return AddErrorLogTextUtf16(u"フォントの作業用バッファの作成に失敗しました\n");

    if (SetupCells(params, font) < 0) return -1;
    // After the cells, because an edge of 1 has a different shape in a texture and in memory.
    font.edgeBrush = MakeEdgeBrush(font.Edge(), cache.inTexture);
    if (font.edgeBrush.empty()) return -1;
    return font.platform ? SetupPlatformTextSurface(font) : 0;
}

void MakeRoomForGlyphs(FontHandle& font, size_t count) {
    FontGlyphCache& cache = font.cache;
    const int cells = static_cast<int>(cache.slots.size());
    // With 100 cells, 90 used and 20 to come, the cache asks for 400 cells, or for its limit if
    // that is smaller. A fixed cache has the limit 0 and returns here.
    if (cache.nextSlot + count < cache.slots.size() || cells >= cache.params.largestGlyphCount) return;
    const bool wasInTexture = cache.inTexture;
    FontCreateParams larger = cache.params, same = cache.params;
    larger.wantedGlyphCount = std::min(cells * growthFactor, larger.largestGlyphCount);
    same.largestGlyphCount = cells;
    // A switch between texture and memory is not accepted, as edgeBrush was made for the kind in
    // use.
    const bool grew =
        SetupCells(larger, font) == 0 && cache.inTexture == wasInTexture && std::ssize(cache.slots) > cells;
    // The limit is now the former number of cells, so later calls return early instead of trying
    // to grow again.
    if (!grew) SetupCells(same, font);
}

int CreateFontCacheGraph(FontHandle& font) {
    FontGlyphCache& cache = font.cache;
    if (cache.graphLost != 1) return 0;
    DeleteFontCacheGraph(cache);
    const bool smooth = IsSmooth(font.Type());
    cache.graph = MakeGraphWithSettings({.colorBits = cache.colorBits,
                                         .alphaChannel = smooth,
                                         .alphaTest = !smooth,
                                         .isInternal = true,
                                         .isProtected = true},
                                        cache.image.width, cache.height);
    if (cache.graph < 0) return -1;
    if (HasEdge(font.Type())) {
        cache.edgeGraph = CreateDerivedGraph(cache.width, 0, cache.width, cache.height, cache.graph);
        SetGraphLibraryOwned(cache.edgeGraph, true);
    }
    SetGraphLibraryOwned(cache.graph, true);
    // The graph is given the address of graphLost, so the cache must not move while the graph
    // exists.
    SetGraphDeletedFlag(cache.graph, &cache.graphLost);
    QueryGraphTextureSize(cache.graph, &cache.textureSize.cx, &cache.textureSize.cy);
    ResetFontGlyphCache(cache);
    return 0;
}

void DeleteFontCacheGraph(FontGlyphCache& cache) {
    for (int* graph : {&cache.edgeGraph, &cache.graph}) {
        if (*graph >= 0) DeleteGraphHandle(*graph);
        *graph = -1;
    }
}

void ResetFontGlyphCache(FontGlyphCache& cache) {
    const int rows = cache.height / cache.cell;
    for (int slot = 0; slot < std::ssize(cache.slots); ++slot) {
        // With 4 rows and cells of 32, slot 5 lies at (32, 32). In memory there are as many rows
        // as slots, so x stays 0.
        cache.slots[slot] = {.cell = {slot / rows * cache.cell, slot % rows * cache.cell}};
    }
    std::memset(cache.codeIndex.get(), 0, indexedCodes * sizeof cache.codeIndex[0]);
    cache.farList.clear();
    cache.nextSlot = 0;
    cache.changed = {};
}

}  // namespace qz
