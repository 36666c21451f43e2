/*
 * Loads fonts whose glyphs were rendered beforehand from one block of bytes, and lets graphs stand
 * in for characters. Creation copies the block, reads its plain header, unpacks the info block
 * behind it into metrics, glyph records and kerning pairs, and sets up the glyph cache last.
 * Pixels stay in the block until ReadImageGlyph is asked for them. Packed ones go through one
 * buffer per font, so a bitmap has to be used up before the next is read.
 */
#include "QzFontImage.h"

#include <algorithm>

#include "QzArchiveCodec.h"
#include "QzByteReader.h"
#include "QzChar.h"
#include "QzGlyphCache.h"
#include "QzGraphics.h"
#include "QzTextLayout.h"

namespace qz {

namespace {

constexpr uint32_t magic = 0x46544E46;  // "FNTF"
constexpr int newestVersion = 1;
// 64 MiB, the limit for sizes that the image itself states, checked before memory is taken for
// them.
constexpr uint64_t mostUnpackedBytes = 1 << 26;
constexpr int faceNameUnits = 128, noCodePage = 0xFFFF;
constexpr size_t mostImageGlyphs = 256;

// By the image's code for the depth of its pixels.
constexpr struct {
    GlyphBitmapType bitmap;
    int fontType;
} depths[] = {
    {GlyphBitmapType::Bits, QZ_FONTTYPE_NORMAL},
    {GlyphBitmapType::Nibbles, QZ_FONTTYPE_ANTIALIASING_4X4},
    {GlyphBitmapType::Levels255, QZ_FONTTYPE_ANTIALIASING_8X8},
};

int ReadSigned16(ByteReader& reader) { return static_cast<int16_t>(reader.U16()); }

// Reads on past the terminator, as the metrics start after 128 units whatever the length of the
// name; c_str() then cuts it at the first zero.
std::u16string ReadFaceName(ByteReader& reader) {
    std::u16string name;
    for (int i = 0; i < faceNameUnits; ++i) name += reader.U16();
    return name.c_str();
}

// Gives the number of kerning pairs.
uint32_t ReadMetrics(ByteReader& reader, int version, FontHandle& font) {
    FontDescription& description = font.description;
    description.thickness = reader.U16();
    description.size = reader.U16();
    // The image keeps its own copy, because setting up the cache adds the edge to font.height.
    font.height = font.image->height = reader.U16();
    font.baseLineShift = reader.U16();
    description.italic = reader.U8() != 0;
    reader.Skip(1);
    font.widestGlyph = reader.U16();
    description.charSet = reader.U16();
    const int codePage = reader.U16();
    // In a code of wider units, narrow text would be read beyond its terminator.
    font.codePage = codePage == noCodePage || GetCharCodeUnitSize(codePage) > 1 ? -1 : codePage;
    font.ascent = ReadSigned16(reader);
    reader.Skip(2);
    // Version 0 has neither the count nor the 40 bytes after it; the pixel depth follows at once.
    if (version == 0) return 0;
    const uint32_t kerningPairs = reader.U32();
    reader.Skip(40);
    return kerningPairs;
}

// A later record with the same code replaces the earlier one. Offsets and sizes are taken as they
// are; ReadImageGlyph holds them against the bytes.
void ReadGlyph(ByteReader& reader, GlyphBitmapType type, uint32_t bitmapsAt, FontImage& image) {
    const char32_t code = reader.U32();
    FontImage::Glyph glyph{.bitmap = {.type = type}, .packed = reader.U8() != 0};
    reader.Skip(1);
    glyph.bitmap.x = ReadSigned16(reader);
    glyph.bitmap.y = ReadSigned16(reader);
    glyph.bitmap.advance = ReadSigned16(reader);
    glyph.bitmap.width = reader.U16();
    glyph.bitmap.height = reader.U16();
    // In 64 bits the sum of two 32-bit numbers can't wrap around to a place inside the image.
    glyph.offset = uint64_t{bitmapsAt} + reader.U32();
    glyph.bitmap.pitch = reader.U32();
    reader.Skip(8);
    image.glyphs[code] = glyph;
}

KerningPair ReadKerningPair(ByteReader& reader) {
    // Braces evaluate from left to right, which the order of the fields in the image relies on.
    const KerningPair pair{reader.U32(), reader.U32(), reader.I32()};
    reader.Skip(4);
    return pair;
}

std::optional<std::vector<uint8_t>> Unpack(std::span<const uint8_t> packed) {
    const auto size = GetLzDataSize(packed);
    if (!size || *size > mostUnpackedBytes) return std::nullopt;
    std::vector<uint8_t> bytes(*size);
    return DecodeLzData(packed, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

int InitFontHandleFromImage(const FontCreateParams& params, FontHandle& font, std::vector<uint8_t> bytes,
                            int edgeSize) {
    font.image = std::make_unique<FontImage>(std::move(bytes));
    ByteReader plain(font.image->bytes);
    const bool marked = plain.U32() == magic;
    const int version = plain.U16();
    plain.Skip(2);
    const uint32_t bitmapsAt = plain.U32(), unpackedBytes = plain.U32(), glyphCount = plain.U32();
    plain.Skip(4);
    if (!marked || version > newestVersion || unpackedBytes > mostUnpackedBytes) return -1;
    const auto infoBlock = Unpack(plain.Rest());
    if (!infoBlock) return -1;
    font.image->unpacked.resize(unpackedBytes);

    ByteReader info(*infoBlock);
    font.description.name = ReadFaceName(info);
    const uint32_t kerningPairs = ReadMetrics(info, version, font);
    const size_t depthCode = info.U8();
    const auto& depth = depths[depthCode < std::size(depths) ? depthCode : 0];
    info.Skip(67);
    // A reader that has run out ends the loops early, so a false count costs no more than the
    // bytes there are.
    for (uint32_t i = 0; i < glyphCount && info.Good(); ++i) ReadGlyph(info, depth.bitmap, bitmapsAt, *font.image);
    for (uint32_t i = 0; i < kerningPairs && info.Good(); ++i) font.kerning.push_back(ReadKerningPair(info));
    if (!info.Good()) return -1;
    SortKerningPairs(font.kerning);

    // A negative edge size counts as none: -1 gives size 0 and no edge bit.
    font.description.edgeSize = std::max(edgeSize, 0);
    font.description.fontType = depth.fontType | (edgeSize > 0 ? edgeTypeBit : 0);
    return SetupFontGlyphCache(params, font);
}

// Only the first character counts, and empty text stands for code 0. With 256 glyphs a known code
// can still be replaced, but a new one is refused.
int AddImageGlyph(FontHandle& font, TextCharacters text, int graph, POINT offset, int advance) {
    const char32_t code = text.empty() ? 0 : text.front().code;
    auto glyph = std::ranges::find(font.imageGlyphs, TextCharacter{code}, &FontCacheGlyph::character);
    if (glyph == font.imageGlyphs.end()) {
        if (font.imageGlyphs.size() == mostImageGlyphs) return -1;
        glyph = font.imageGlyphs.emplace(glyph);
    }
    *glyph = {.character = {code},
              .x = static_cast<int16_t>(offset.x),
              .y = static_cast<int16_t>(offset.y),
              .advance = static_cast<int16_t>(advance),
              .graph = graph,
              .isImageGlyph = true,
              .inUse = true};
    QueryGraphSize(graph, &glyph->width, &glyph->height);
    return 0;
}

}  // namespace

int CreateFontFromImage(const FontCreateParams& params, std::span<const uint8_t> image, int edgeSize, int wantedHandle,
                        bool asynchronous) {
    // The lambda owns its bytes, so a loader thread can read them after the caller's are gone.
    return CreateFontHandle(wantedHandle, asynchronous,
                            [=, bytes = std::vector(image.begin(), image.end())](FontHandle& font) {
                                return InitFontHandleFromImage(params, font, bytes, edgeSize);
                            });
}

std::optional<GlyphBitmap> ReadImageGlyph(FontImage& image, TextCharacter character) {
    const auto found = image.glyphs.find(character.code);
    if (character.variant != 0 || found == image.glyphs.end()) return std::nullopt;
    // A copy, so the stored record never points at pixels that the next glyph overwrites.
    auto [bitmap, offset, packed] = found->second;
    if (bitmap.width == 0 || bitmap.height == 0) return bitmap;
    if (offset > image.bytes.size()) return std::nullopt;

    std::span<const uint8_t> pixels = std::span(image.bytes).subspan(offset);
    if (packed) {
        const auto size = GetLzDataSize(pixels);
        if (!size || *size > image.unpacked.size()) return std::nullopt;
        const auto room = std::span(image.unpacked).first(*size);
        if (!DecodeLzData(pixels, room)) return std::nullopt;
        pixels = room;
    }
    // The last row needs no padding: 16 rows of 3 bytes at a pitch of 4 take 15 * 4 + 3 = 63
    // bytes.
    if ((bitmap.height - 1) * bitmap.pitch + RowBytesOf(bitmap) > pixels.size()) return std::nullopt;
    bitmap.pixels = pixels.data();
    return bitmap;
}

int AddImageGlyph(int font, const char* text, int graph, int x, int y, int advance) {
    FontHandle* record = GetFontHandleRecord(font);
    return record ? AddImageGlyph(*record, DecodeText(text, -1, CharCodeOf(*record)), graph, {x, y}, advance) : -1;
}

int AddImageGlyphW(int font, const char16_t* text, int graph, int x, int y, int advance) {
    FontHandle* record = GetFontHandleRecord(font);
    return record ? AddImageGlyph(*record, DecodeText(text, -1, charCode::wide), graph, {x, y}, advance) : -1;
}

}  // namespace qz
