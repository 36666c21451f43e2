/*
 * Builds font data images byte by byte and turns what a font draws, uploads or logs into short
 * texts that a test can compare. MadeFont::Bytes writes its tables with Put and Pack, while
 * PixelsOf turns drawn rows into bits. GlyphDevice takes the place of the graphics device through
 * the global graphicsSystem for as long as it lives. Its overrides that draw glyphs end in
 * NoteDraw, and Calls hands out the notes and empties the list. TakeScreen and TakeLog also use up
 * what they return, so a second call shows only what came since.
 */
#include "FontTest.h"

#include <cmath>

#include "QzRect.h"

using namespace qz;

namespace {

using Bytes = std::vector<uint8_t>;

// The low byte comes first. The values are int64_t, so a negative one keeps its sign bits: -2 in
// two bytes is FE FF.
void Put(Bytes& bytes, int size, std::initializer_list<int64_t> values) {
    for (const int64_t value : values) {
        for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
    }
}
void Pad(Bytes& bytes, int count) { bytes.resize(bytes.size() + count); }
void Append(Bytes& bytes, const Bytes& more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

// Packs the bytes as they are, without looking for repetitions.
Bytes Pack(const Bytes& plain) {
    // A plain byte that equals the escape is doubled, so that it can't be taken for the start of a
    // repetition. The 9 bytes of header are the plain size, the packed size with the header
    // included, and the escape: 01 EE gives the tokens 01 EE EE and the sizes 2 and 12.
    constexpr uint8_t escape = 0xEE;
    Bytes tokens, packed;
    for (const uint8_t byte : plain) tokens.insert(tokens.end(), byte == escape ? 2 : 1, byte);
    Put(packed, 4, {std::ssize(plain), std::ssize(tokens) + 9});
    packed.push_back(escape);
    Append(packed, tokens);
    return packed;
}

Bytes PixelsOf(const Rows& rows, int bits, int pitch) {
    Bytes pixels(rows.size() * pitch);
    for (size_t y = 0; y < rows.size(); ++y) {
        for (int x = 0; const char pixel : rows[y]) {
            const int level = pixel == '#' ? 15 : pixel == '.' ? 0 : pixel - '0';
            // Scales a level of 15 to the depth and puts the leftmost pixel into the highest bits.
            // With 8 bits, level 8 becomes 8 * 255 / 15 = 136; with 1 bit only full ink survives
            // the division; with 4 bits the second pixel is shifted by 8 - 4 - 4 = 0.
            pixels[y * pitch + x * bits / 8] |= level * ((1 << bits) - 1) / 15 << (8 - bits - x * bits % 8);
            ++x;
        }
    }
    return pixels;
}

std::string TextOf(PointF point) {
    // Adding 0.0 makes a negative zero positive, which %g would print as "-0".
    const auto rounded = [](float value) { return std::round(value * 10) / 10 + 0.0; };
    char text[64];
    std::snprintf(text, sizeof text, "%g,%g", rounded(point.x), rounded(point.y));
    return text;
}

PointF CornerOf(const DrawnGraph& drawn) { return {drawn.graph.exact.left, drawn.graph.exact.top}; }

}  // namespace

Bytes MadeFont::Bytes() const {
    constexpr int unpackRoom = 64;
    const int bits = depthCode == 1 ? 4 : depthCode == 2 ? 8 : 1;
    ::Bytes info, bitmaps, image;
    // Four characters of two bytes and the padding make a name field of 256 bytes.
    Put(info, 2, {'M', 'a', 'd', 'e'});
    Pad(info, 248);
    Put(info, 2, {4, 5, height, baseLineShift, 0, widest, charSet::utf8, codePage, 4, 0});
    if (version > 0) Put(info, 4, {std::ssize(kerning), 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    Put(info, 4, {depthCode});
    Pad(info, 64);
    for (const Glyph& glyph : glyphs) {
        const int width = glyph.rows.empty() ? 0 : glyph.rows[0].size(), pitch = (width * bits + 7) / 8;
        Put(info, 4, {glyph.code});
        Put(info, 2, {glyph.packed, glyph.x, glyph.y, glyph.advance, width, std::ssize(glyph.rows)});
        // The offset counts from the start of the bitmaps, so it is taken before the pixels of
        // this glyph are appended.
        Put(info, 4, {std::ssize(bitmaps), pitch, 0, 0});
        const ::Bytes pixels = PixelsOf(glyph.rows, bits, pitch);
        Append(bitmaps, glyph.packed ? Pack(pixels) : pixels);
    }
    for (const KerningPair& pair : kerning) Put(info, 4, {pair.first, pair.second, pair.amount, 0});
    // Packed before the header is written, since the header tells where the bitmaps begin: its own
    // 24 bytes plus the packed size.
    info = Pack(info);
    Put(image, 4, {0x46544E46, version, 24 + std::ssize(info), unpackRoom, std::ssize(glyphs), 0});
    Append(image, info);
    Append(image, bitmaps);
    return image;
}

MadeFont SmallFont() {
    return {.glyphs = {{'L', {"#..", "#..", "###"}, 0, 1},
                       {'T', {"###", ".#.", ".#."}, 0, 1, 4, true},
                       {' ', {}, 0, 0, 2},
                       {U'𠮷', {"#"}, 1, 2, 3}},
            .kerning = {{'T', 'L', 1}, {'L', 'T', -2}}};
}

GlyphDevice::GlyphDevice(int largestTexture) {
    graphicsSystem.api = Api();
    graphicsSystem.device.maximumTextureSize = largestTexture;
}

GlyphDevice::~GlyphDevice() {
    // The fonts go first, while the device that holds their textures is still in place.
    ReleaseHandlesOfType(HandleType::Font);
    graphicsSystem.api = GraphicsApi::Software;
    graphicsSystem.device = {};
}

int GlyphDevice::Note(std::string call) {
    calls_.push_back(std::move(call));
    return 0;
}

int GlyphDevice::FlushDrawBatch() {
    drawsWait_ = false;
    return 0;
}

int GlyphDevice::UploadImage(GraphSource&, int, int, const BaseImage&, const BaseImage*, const RECT& area, bool) {
    // A queued draw would show the new content of the texture, so FlushDrawBatch has to come
    // between a draw and the next upload.
    EXPECT_FALSE(drawsWait_) << "a texture changes under draws that wait";
    return Note(CharFormat("upload %dx%d at %d,%d", Width(area), Height(area), area.left, area.top));
}

int GlyphDevice::NoteDraw(PointF texel, PointF topLeft, PointF bottomRight) {
    EXPECT_TRUE(drawState.drawingText);
    drawsWait_ = true;
    return Note(CharFormat("%06X ", drawState.brightColor) + TextOf(texel) + " on " + TextOf(topLeft) + " to " +
                TextOf(bottomRight));
}

// Only what the draw area lets through.
int GlyphDevice::DrawGraph(int x, int y, const DrawnGraph& drawn) {
    const auto at = [](int across, int down) { return PointF{static_cast<float>(across), static_cast<float>(down)}; };
    const RECT& area = drawState.area;
    // The texel moves along with the clip: for a part at 10 in its texture, drawn at x = 50 into
    // an area that begins at 52, the note says texel 12 on 52.
    return NoteDraw(at(drawn.graph.x + area.left - x, drawn.graph.y + area.top - y), at(area.left, area.top),
                    at(area.right, area.bottom));
}

int GlyphDevice::DrawGraphStretched(const RectF& area, const DrawnGraph& drawn) {
    return NoteDraw(CornerOf(drawn), {area.left, area.top}, {area.right, area.bottom});
}

int GlyphDevice::DrawGraphQuad(const QuadF& corners, const DrawnGraph& drawn, bool) {
    NoteDraw(CornerOf(drawn), corners.topLeft, corners.bottomRight);
    const RECT& area = drawState.area;
    if (Width(area) == drawState.targetWidth) return 0;
    // Extends the line that NoteDraw has just put at the back. An area as wide as the target
    // counts as no clip.
    calls_.back() += CharFormat(" within %d,%d to %d,%d", area.left, area.top, area.right, area.bottom);
    return 0;
}

int GlyphDevice::DrawGraphQuadBatch(std::span<const GraphQuad> quads, const DrawnGraph& drawn) {
    // Only the first quad is noted, so there must be at least one. Its u and v are fractions of
    // the texture: 0.5 of 256 is texel 128.
    const auto &first = quads[0].topLeft, &last = quads[0].bottomRight;
    const TexturePart& texture = drawn.graph.source->parts[0];
    return NoteDraw({first.u * texture.textureWidth, first.v * texture.textureHeight}, {first.x, first.y},
                    {last.x, last.y});
}

Rows FontTest::TakeScreen(int width, int height) {
    Rows rows(height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const uint32_t pixel = PixelAt(x, y);
            rows[y] += pixel == white ? '#' : pixel == red ? 'o' : pixel == 0 ? '.' : '+';
        }
    }
    ClearDrawTarget();
    return rows;
}

std::string FontTest::TakeLog() {
    std::string log = Read("Log.txt");
    // Cuts off what earlier calls returned. The length is stored before the carriage returns are
    // dropped, because it has to match the file.
    log.erase(0, std::exchange(logTaken_, log.size()));
    std::erase(log, '\r');
    return log;
}
