#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "QzFontHandle.h"
#include "QzGlyphLevels.h"

// Fonts whose glyphs are stored, already rendered, in a font data image. docs/fonts.md has its layout.
namespace qz {

struct FontImage {
    struct Glyph {
        GlyphBitmap bitmap;  // without its pixels
        uint64_t offset;     // of them in `bytes`
        bool packed;
    };

    std::vector<uint8_t> bytes;
    int height = 0;  // as the image says it
    std::unordered_map<char32_t, Glyph> glyphs;
    std::vector<uint8_t> unpacked;  // the last glyph's pixels; as large as the image allows them
};

// The handle, or -1 for a damaged image. The bytes are not needed afterwards.
int CreateFontFromImage(const FontCreateParams& params, std::span<const uint8_t> image, int edgeSize,
                        int wantedHandle = -1, bool asynchronous = false);

// Nothing for a character that the image lacks or holds damaged. The pixels stay until the next call.
std::optional<GlyphBitmap> ReadImageGlyph(FontImage& image, TextCharacter character);

}  // namespace qz
