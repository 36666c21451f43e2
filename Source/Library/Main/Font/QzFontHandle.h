#pragma once

#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "QzBaseImage.h"
#include "QzFont.h"
#include "QzHandle.h"

// The record behind a font handle, and how the library itself makes one.
namespace qz {

// The bits of a font type.
inline constexpr int edgeTypeBit = 1, smoothTypeBit = 2;
constexpr bool HasEdge(int fontType) { return fontType & edgeTypeBit; }
constexpr bool IsSmooth(int fontType) { return fontType & smoothTypeBit; }
// How many times as large the outlines are drawn: 1, 4, 8 or 16.
constexpr int SupersamplingOf(int fontType) {
    const int step = fontType >> 4 & 3;
    return IsSmooth(fontType) && step != 0 ? 2 << step : 1;
}

struct FontCreateParams {
    bool memoryCacheOnly = false;  // no texture, even on a graphics device
    bool textureOf16Bits = false;  // also for smooth types
    int wantedGlyphCount = 0;      // below 1: as many as suit the size
    int largestGlyphCount = 0;     // above 0: a full cache grows up to this, and measuring a text takes no cell
    bool premultiplied = false;    // a texture holds the coverage in every channel, not in alpha alone
    bool keepHeight = false;       // the size is that of a line, not of the em square
};

struct TextCharacter {
    char32_t code = 0;
    char32_t variant = 0;  // the variation selector that follows it

    bool operator==(const TextCharacter&) const = default;
};
using TextCharacters = std::span<const TextCharacter>;

// As PackScreenColor gives them.
struct TextColors {
    uint32_t body = 0, edge = 0;

    bool operator==(const TextColors&) const = default;
};

// Coloured copies of a glyph in a memory cache, ready to be drawn. The last two pairs of colours are kept, for text and
// its shadow.
struct GlyphPictures {
    static constexpr int count = 2;
    LibBuffer<uint32_t> pixels;  // one picture after the other; null when there was no memory for them
    TextColors colors[count];
    uint8_t painted = 0;  // how many
    uint8_t lastUsed = 0;
};

// A glyph in a cell of the cache, or an image glyph, which is drawn as a graph.
struct FontCacheGlyph {
    TextCharacter character;
    int x = 0, y = 0;  // from the pen and the top of the line
    int advance = 0;
    int width = 0, height = 0;  // with the edge
    POINT cell;                 // its top left in the cache
    int graph = -1;
    bool isImageGlyph = false;
    bool inUse = false;
    GlyphPictures pictures;
};

// Square cells that are filled in turn, column by column. A texture holds white glyphs whose alpha is their coverage,
// and for types with an edge the edges in a right half. Memory holds one column of cells with a byte a pixel.
struct FontGlyphCache {
    int cell = 0;               // the side of one
    int width = 0, height = 0;  // without the right half
    std::vector<FontCacheGlyph> slots;
    size_t nextSlot = 0;
    LibBuffer<uint16_t> codeIndex;         // 1 + the slot of each code of 16 bits without a variant, or 0
    std::vector<FontCacheGlyph*> farList;  // all others, the oldest first
    LibBuffer<uint8_t> work;               // two cells of levels: body and edge

    FontCreateParams params;                                // with which its cells were set up
    std::unordered_map<uint64_t, FontCacheGlyph> measured;  // of a cache that grows: glyphs with an advance alone

    LibBuffer<uint8_t> memory;

    bool inTexture = false;
    bool premultiplied = false;
    int colorBits = 16;
    BaseImage image;  // what the texture holds
    RECT changed;     // of the image, since it was last copied there
    int graph = -1, edgeGraph = -1;
    int graphLost = 0;  // 1 when it has to be made again
    SIZE textureSize;
};

struct KerningPair {
    char32_t first = 0, second = 0;
    int amount = 0;
};

// A fallback for the characters that a font lacks, and the offset at which its glyphs are drawn.
struct SubstituteFont {
    int font = -1;
    POINT offset;
};

struct FontWinState;  // see QzFontPlatform.h
struct FontWinStateDeleter {
    void operator()(FontWinState* state) const;
};
struct FontImage;  // see QzFontImage.h

struct FontHandle : HandleHeader {
    static constexpr HandleType type = HandleType::Font;
    FontHandle();
    ~FontHandle();

    int Type() const { return description.fontType; }
    int Edge() const { return description.edgeSize; }

    FontDescription description;  // with its defaults filled in
    int codePage = -1;            // of its character set, if it has one
    int charCodeOverride = -1;

    int height = 0;         // with the edge once the cache is set up, and even
    int baseLineShift = 0;  // what the height grew by to give the em square the size asked for
    int widestGlyph = 0;
    int ascent = 0;
    int space = 0;
    std::optional<int> lineSpace;
    std::vector<KerningPair> kerning;  // by first, then second

    // Its glyphs come from one of these.
    std::unique_ptr<FontWinState, FontWinStateDeleter> platform;
    std::unique_ptr<FontImage> image;

    std::vector<FontCacheGlyph> imageGlyphs;
    std::vector<SubstituteFont> substitutes;
    FontGlyphCache cache;
    std::vector<uint8_t> edgeBrush;  // a square of 2 x edge + 1 bytes, not 0 where its middle pixel casts an edge

    int* lostFlag = nullptr;
};

// Null for a bad handle. It takes `defaultFont` too.
inline FontHandle* GetFontHandleRecord(int font) {
    return FindLoadedRecord<FontHandle>(font == defaultFont ? ResolveDefaultFontHandle() : font);
}
int CharCodeOf(const FontHandle& font);

FontCreateParams GetFontCreateParams();
FontDescription WithDefaults(FontDescription description);  // replaces negative values by their defaults

// The handle, or -1. `init` fills the record and gives 0 or -1; with `asynchronous` it runs on a loader thread.
int CreateFontHandle(int wantedHandle, bool asynchronous, std::function<int(FontHandle&)> init);
int CreateFontToHandleW(const FontCreateParams& params, const FontDescription& description, int wantedHandle = -1,
                        bool asynchronous = false);

void SortKerningPairs(std::vector<KerningPair>& pairs);  // a stable sort
int FindKerning(const FontHandle& font, char32_t first, char32_t second);

int RemoveSubstituteFont(int font, int substitute);  // -1 when it isn't one
int DumpFontHandleInfo(const FontHandle& font);      // a line in the log

}  // namespace qz
