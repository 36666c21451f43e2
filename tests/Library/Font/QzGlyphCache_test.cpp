/*
 * Checks the glyph cache of a font handle: how cell size, image size and slot count come about,
 * what each bitmap type turns into, how edges grow around ink, and in which order cells are taken
 * again. Start comes first in each test. A GlyphDevice that is alive when the font is created lets
 * the cache be a texture, and without one it lies in memory. Some tests then convert a bitmap
 * straight into slot 0 and read the raw texels or bytes, while others draw text and compare the
 * screen.
 */
#include "QzGlyphCache.h"

#include <cstring>

#include "FontTest.h"

namespace {

using namespace qz;
using Type = GlyphBitmapType;
using GlyphCacheTest = FontTest;

// The first cell takes a bitmap whose rows are all the same.
FontCacheGlyph& Convert(FontHandle& font, Type type, std::vector<uint8_t> row, int width, int height, int y = 0) {
    // Slot 0 is used whatever the cache would take next, so a second call on the same font
    // overwrites the first glyph. It is always stored as 'x', the code to look it up by.
    FontCacheGlyph& glyph = font.cache.slots[0];
    // The first 0 after the size lets one row of bytes serve for the whole height. The last
    // argument is the advance, in the same samples as the width.
    ConvertGlyphToCacheCell(font, glyph, {'x'}, {type, row.data(), width, height, 0, 0, y, width});
    return glyph;
}

// The texel starts at 0 because a 16-bit format copies only two bytes, and the upper half has to
// compare as 0.
uint32_t TexelAt(const FontHandle& font, int x, int y) {
    uint32_t texel = 0;
    std::memcpy(&texel, font.cache.image.Pixel(x, y), font.cache.image.format.bytesPerPixel);
    return texel;
}

// A cache in memory is a single column of cells, so a row is as long as a cell is wide.
int ByteAt(const FontHandle& font, int x, int y) { return font.cache.memory[y * font.cache.cell + x]; }

TEST_F(GlyphCacheTest, IsSizedByItsCellsAndTheWantedCount) {
    Start(800, 600);
    const struct {
        int widest, height, edge, wanted, largestTexture;  // the last is 0 for software
        // The cell must hold the larger side plus two edges, rounded up: 19 + 2 * 2 = 23 becomes
        // 24. A texture of 512 x 256 then has 21 * 10 = 210 slots. The count ends at 2024, even
        // where 64 * 32 = 2048 cells of 16 would fit.
        int cell, width, textureHeight, slots;
    } cases[] = {
        {16, 16, 0, 0, 8192, 16, 1024, 512, 2024},
        {24, 20, 0, 170, 8192, 24, 512, 256, 210},
        {17, 19, 2, 500, 512, 24, 256, 512, 210},  // the edges take half of the widest texture
        {32, 30, 0, 0, 0, 32, 32, 32 * 320, 320},
        {8, 199, 0, 0, 0, 200, 200, 200 * 20, 20},
        {8, 8, 0, 5000, 0, 8, 8, 8 * 2024, 2024},
        {200, 8, 0, 3, 128, 200, 200, 600, 3},  // no texture holds a cell, so memory does
    };
    for (const auto& c : cases) {
        std::optional<GlyphDevice> device;
        // The device has to exist before the font is created, and it ends with its case so that
        // the next one can run in software.
        if (c.largestTexture > 0) device.emplace(c.largestTexture);
        const MadeFont made{.height = c.height, .widest = c.widest};
        const FontGlyphCache& cache = Record(made.Create(c.edge, {.wantedGlyphCount = c.wanted})).cache;
        EXPECT_EQ(std::tuple(cache.cell, cache.width, cache.height, std::ssize(cache.slots)),
                  std::tuple(c.cell, c.width, c.textureHeight, c.slots));
    }
    EXPECT_EQ((MadeFont{.height = 0xFFFF}.Create()), -1);
    EXPECT_EQ(SmallFont().Create(INT32_MAX), -1);
}

TEST_F(GlyphCacheTest, TurnsEachKindOfBitmapIntoThePixelsOfEachKindOfCache) {
    Start();
    const struct {
        Type type;
        // The converted height equals the supersampling, so the row is repeated until it fills
        // exactly one pixel. Of 0x8F only the first four bits count for Bits4x4: one set sample in
        // each of four rows is 4 of 16, a quarter, hence alpha 0x3F with an edge and 0x40 when
        // premultiplied.
        std::vector<uint8_t> row;  // of one pixel of the glyph
        int inMemory;
        uint32_t straight, premultiplied, straight16, withEdge;
    } cases[] = {
        {Type::Bits4x4, {0xF0}, 15, 0xFCFFFFFF, 0xFFFFFFFF, 0xFFFF, 0xFFFFFFFF},
        {Type::Bits4x4, {0x8F}, 3, 0x3CFFFFFF, 0x40404040, 0x3FFF, 0x3FFFFFFF},
        {Type::Bits8x8, {0xE0}, 5, 0x5CFFFFFF, 0x60606060, 0x5FFF, 0x5FFFFFFF},
        {Type::Bits16x16, {0xFF, 0xFF}, 15, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFF, 0xFFFFFFFF},
        {Type::Bits16x16, {0xFF, 0x01}, 8, 0x90FFFFFF, 0x90909090, 0x8FFF, 0x90FFFFFF},
        {Type::Nibbles, {0x4F}, 4, 0x40FFFFFF, 0x44444444, 0x4FFF, 0x43FFFFFF},
        {Type::Levels16, {9}, 8, 0x8FFFFFFF, 0x90909090, 0x8FFF, 0x8FFFFFFF},
        {Type::Levels64, {11}, 1, 0x28FFFFFF, 0x2C2C2C2C, 0x2FFF, 0x2BFFFFFF},
        {Type::Levels64, {200}, 15, 0xFCFFFFFF, 0xFFFFFFFF, 0xFFFF, 0xFFFFFFFF},  // beyond its scale
        {Type::Levels255, {128}, 7, 0x80FFFFFF, 0x80808080, 0x8FFF, 0x80FFFFFF},
        {Type::Levels255, {0}, 0, 0x00FFFFFF, 0, 0x0FFF, 0x00FFFFFF},
    };
    const GlyphDevice device;
    const MadeFont made{.depthCode = 2};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto converted = [&](int edge, const FontCreateParams& params) -> FontHandle& {
            FontHandle& font = Record(made.Create(edge, params));
            Convert(font, c.type, c.row, SupersamplingOf(c.type), SupersamplingOf(c.type));
            return font;
        };
        EXPECT_EQ(ByteAt(converted(0, {.memoryCacheOnly = true}), 0, 0), c.inMemory);
        // In a texture the body starts one texel inside its cell, and an edge of 1 moves it on to
        // 2,2. In memory it starts at 0,0.
        EXPECT_EQ(TexelAt(converted(0, {}), 1, 1), c.straight);
        EXPECT_EQ(TexelAt(converted(0, {.premultiplied = true}), 1, 1), c.premultiplied);
        EXPECT_EQ(TexelAt(converted(0, {.textureOf16Bits = true}), 1, 1), c.straight16);
        EXPECT_EQ(TexelAt(converted(1, {}), 2, 2), c.withEdge);
    }
    FontHandle& plain = Record(MadeFont().Create());
    // Here the texel has a single alpha bit: any ink sets it, as 7 does, and an empty pixel keeps
    // its white with the bit clear.
    Convert(plain, Type::InkBytes, {7, 0}, 2, 1);
    EXPECT_EQ(std::pair(TexelAt(plain, 1, 1), TexelAt(plain, 2, 1)), std::pair(0xFFFFu, 0x7FFFu));
}

TEST_F(GlyphCacheTest, MeasuresLargeBitmapsInWholePixels) {
    Start();
    FontHandle& font = Record(MadeFont{.depthCode = 1, .widest = 16}.Create());
    FontCacheGlyph& glyph = Convert(font, Type::Bits4x4, {0xFF, 0xFF, 0xFF, 0xFF, 0x80}, 33, 40, 6);
    // Squares of 4 x 4 samples are counted as soon as they are touched. 33 samples need 9 columns,
    // and rows 6 to 45 touch squares 1 to 11, while the advance is rounded down, 33 / 4 = 8.
    EXPECT_EQ(std::tuple(glyph.width, glyph.y, glyph.height, glyph.advance), std::tuple(9, 1, 11, 8));
    // The bitmap begins in the middle of a row of squares, and so ends in one.
    EXPECT_EQ(std::tuple(ByteAt(font, 0, 0), ByteAt(font, 0, 1), ByteAt(font, 0, 10), ByteAt(font, 8, 1)),
              std::tuple(7, 15, 7, 3));
    // A negative offset rounds down, so -1 / 4 gives -1 and not the 0 of an integer division.
    EXPECT_EQ(Convert(font, Type::Bits4x4, {0xF0}, 4, 4, -1).y, -1);

    Convert(font, Type::Bits, {0x80}, 1, 1);
    EXPECT_EQ(FindCachedGlyph(font, {'x'}), nullptr) << "a smooth cache can't hold it";
}

TEST_F(GlyphCacheTest, GrowsAnEdgeOfEachSizeAroundAPixel) {
    Start();
    const MadeFont dot{.glyphs = {{'.', {"#"}, 0, 0, 1}}};
    const Rows edges[] = {
        {".o.", "o#o", ".o."},
        {".ooo.", "ooooo", "oo#oo", "ooooo", ".ooo."},
        {"...o...", ".ooooo.", ".ooooo.", "ooo#ooo", ".ooooo.", ".ooooo.", "...o..."},
        {"..ooooo..", ".ooooooo.", "ooooooooo", "ooooooooo", "oooo#oooo", "ooooooooo", "ooooooooo", ".ooooooo.",
         "..ooooo.."},
    };
    for (int edge = 1; edge <= 5; ++edge) {
        // One pixel of ink with the edge on both sides: an edge of 3 gives 2 * 3 + 1 = 7.
        const int font = dot.Create(edge), side = 2 * edge + 1;
        DrawTextByFont(0, 0, ".", white, font, red);
        EXPECT_EQ(MeasureTextByFont(".", -1, font), side);
        const Rows drawn = TakeScreen(side, side);
        if (edge < 5) {
            EXPECT_EQ(drawn, edges[edge - 1]);
        } else {
            // For the largest size a few places stand for the picture: the middle row, a cut
            // corner, the top of the circle and a point on its diagonal.
            EXPECT_EQ(std::tuple(drawn[5], drawn[0][0], drawn[0][5], drawn[2][2]),
                      std::tuple("ooooo#ooooo", '.', 'o', 'o'));
        }
    }
}

TEST_F(GlyphCacheTest, LetsEdgesMeetByTheLargestInMemoryAndAddUpInTextures) {
    Start();
    const GlyphDevice device;
    const MadeFont made{.depthCode = 1};
    FontHandle& memory = Record(made.Create(1, {.memoryCacheOnly = true}));
    Convert(memory, Type::Levels16, {9, 16, 5}, 3, 1);
    // The low half of the byte is the body, 15, and the high half the edge. That is 8, from the
    // neighbour of 9 / 16, and neither the sum with the weaker one nor the pixel's own full ink.
    EXPECT_EQ(ByteAt(memory, 2, 1), 0x8F);

    FontHandle& texture = Record(made.Create(1));
    // The edges lie in the right half of the image, cache.width further on, and the alpha is the
    // top byte.
    const auto edgeAt = [&](int x, int y) { return TexelAt(texture, texture.cache.width + 1 + x, 1 + y) >> 24; };
    Convert(texture, Type::Levels64, {32, 0, 32, 64}, 4, 1);
    EXPECT_EQ(edgeAt(0, 0), 4 * 32 - 1) << "a corner, which memory leaves out";
    // Two neighbours of 32 / 64 cover 32 + 32 - 32 * 32 / 64 = 48 together, where a plain sum
    // would already be full.
    EXPECT_EQ(edgeAt(2, 1), 4 * 48 - 1);
    EXPECT_EQ(edgeAt(4, 1), 0) << "hidden under a full body";
    Convert(texture, Type::Levels255, {255, 255}, 2, 1);
    EXPECT_EQ(edgeAt(1, 1), 254);
}

TEST_F(GlyphCacheTest, KeepsAGlyphThatIsTooLargeWithinItsCell) {
    Start();
    const GlyphDevice device;
    FontHandle& font = Record(MadeFont().Create(1, {.wantedGlyphCount = 4}));
    const int cell = font.cache.cell;
    FontCacheGlyph& glyph = Convert(font, Type::InkBytes, std::vector<uint8_t>(500, 1), 500, 500);
    // The picture is cut to leave one free texel on each side of the cell, but the advance stays
    // whole, 500 + 2 * 1, so that the following text keeps its place.
    EXPECT_EQ(std::tuple(glyph.width, glyph.height, glyph.advance), std::tuple(cell - 2, cell - 2, 502));
    for (int y = 0; y < font.cache.image.height; ++y) {
        for (int x = 0; x < font.cache.image.width; ++x) {
            // The remainder treats the body half and the edge half alike.
            const int inHalf = x % font.cache.width;
            if (inHalf > 0 && inHalf < cell - 1 && y > 0 && y < cell - 1) continue;
            ASSERT_EQ(TexelAt(font, x, y) >> 15, 0) << x << "," << y;
        }
    }
}

TEST_F(GlyphCacheTest, TakesItsCellsInTurn) {
    Start();
    const int font = SmallFont().Create(0, {.wantedGlyphCount = 2});
    // With two cells, L takes that of the first T, and the second T then takes that of 𠮷. Each
    // glyph must be drawn before its cell is taken again.
    DrawTextByFont(0, 0, "T𠮷LT", white, font);
    EXPECT_EQ(TakeScreen(12, 4), (Rows{"............", "###....#.###", ".#...#.#..#.", ".#.....####."}));
    EXPECT_EQ(FindCachedGlyph(Record(font), {U'𠮷'}), nullptr);
    EXPECT_TRUE(Record(font).cache.farList.empty());
}

TEST_F(GlyphCacheTest, ForgetsTheOldestOfTooManyFarCharacters) {
    Start();
    MadeFont made;
    // These are 1025 codes, one more than are remembered, so the first one is forgotten.
    for (char32_t code = 0x10000; code <= 0x10400; ++code) made.glyphs.push_back({code, {"#"}});
    FontHandle& font = Record(made.Create());
    for (const auto& glyph : made.glyphs) ASSERT_TRUE(FindGlyphEntry(font, {glyph.code}).glyph);
    EXPECT_EQ(FindCachedGlyph(font, {0x10000}), nullptr);
    EXPECT_NE(FindCachedGlyph(font, {0x10001}), nullptr);
    // Slots 0 to 1024 are in use, so the forgotten character gets the next in turn, not its old
    // cell.
    EXPECT_EQ(FindGlyphEntry(font, {0x10000}).glyph, &font.cache.slots[1025]);
}

TEST_F(GlyphCacheTest, AsksSubstitutesAndDropsDeletedOnes) {
    Start();
    const int font = SmallFont().Create(), gone = SmallFont().Create();
    const int other = MadeFont{.glyphs = {{'-', {"##"}}}}.Create();
    // The deleted font is asked first and must not stop the search. The second one moves its
    // glyphs by 1,2, which puts the dash at x = 4 + 1 and in row 2.
    Record(font).substitutes = {{gone}, {other, {1, 2}}};
    DeleteGraphHandle(gone);
    DrawTextByFont(0, 0, "L-L", white, font);
    EXPECT_EQ(TakeScreen(11, 4), (Rows{"...........", "#.......#..", "#....##.#..", "###.....###"}));
    EXPECT_EQ(RemoveSubstituteFont(font, gone), -1);
    EXPECT_EQ(RemoveSubstituteFont(font, other), 0);
    EXPECT_EQ(FindGlyphEntry(Record(font), {'-'}, true, true).glyph, nullptr);
    EXPECT_THAT(TakeLog(), testing::EndsWith("テキストキャッシュの追加に失敗しました\n"));
}

}  // namespace
