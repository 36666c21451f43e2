#include "QzTextLayout.h"

#include "QzChar.h"
#include "QzCodePage.h"
#include "QzRect.h"

namespace qz {

namespace {

constexpr char32_t lastCode = 0x10FFFF;

std::vector<TextCharacter> decoded = [] {
    constexpr size_t usualLength = 1024;
    std::vector<TextCharacter> room;
    room.reserve(usualLength);
    return room;
}();

bool IsVariationSelector(char32_t code) { return code >= 0xE0100 && code <= 0xE01EF; }
bool IsHighSurrogate(char32_t code) { return code >= 0xD800 && code < 0xDC00; }

// What has no code, or only the first half of one, is left out.
void Append(char32_t code) {
    if (IsVariationSelector(code) && !decoded.empty() && decoded.back().variant == 0) {
        decoded.back().variant = code;
    } else if (code != 0 && code <= lastCode && !IsHighSurrogate(code)) {
        decoded.push_back({code});
    }
}

template <class ToUnicode>
void Decode(const uint8_t* text, size_t bytesLeft, int code, bool ofBytes, ToUnicode toUnicode) {
    while (bytesLeft > 0 && !(ofBytes && *text == 0)) {
        const Character character = ReadCharCode(code, text, bytesLeft);
        if (character.value == 0) return;
        Append(toUnicode(character.value));
        text += character.bytes;
        bytesLeft -= character.bytes;
    }
}

}  // namespace

TextCharacters DecodeText(const void* text, int length, int code) {
    decoded.clear();
    const int unit = code == charCode::utf8 ? 1 : GetCharCodeUnitSize(code);
    if (!text || unit < 0) return {};
    const auto* bytes = static_cast<const uint8_t*>(text);
    const size_t size = length < 0 ? SIZE_MAX : static_cast<size_t>(length) * unit;
    if (code == charCode::utf8) {
        Decode(bytes, size, code, true, std::identity());
    } else {
        Decode(bytes, size, code, unit == 1, CharCodeMap(code, charCode::utf32le));
    }
    return decoded;
}

TextBounds FindTextBounds(FontHandle& font, TextCharacters text, bool vertical) {
    const TextPlacement place{.vertical = vertical};
    TextBounds bounds;
    const TextExtent extent = LayoutFontText(font, text, place, [&](const PlacedCharacter& placed) {
        if (placed.HasInk()) bounds.all = UniteRects(bounds.all, InkOf(placed, place));
    });
    const auto [width, height] = extent.Size(vertical);
    const int left = vertical ? LineHeightOf(font) - width : 0;
    bounds.lines = {left, 0, left + width, height};
    bounds.all = UniteRects(bounds.all, bounds.lines);
    return bounds;
}

std::vector<CharacterRecord> ListCharacterRecords(FontHandle& font, TextCharacters text, const TextPlacement& place) {
    std::vector<CharacterRecord> records;
    const auto pitch = static_cast<float>(LinePitchOf(font) * place.ScaleAcross());
    LayoutFontText(font, text, place, [&](const PlacedCharacter& placed) {
        const char32_t codes[] = {placed.character.code, placed.character.variant, 0};
        char narrow[16];
        const int bytes =
            ConvertCharCodeString(codes, -1, charCode::utf32le, narrow, sizeof narrow, GetNarrowCharCode());
        const auto pen = static_cast<float>(placed.pen), line = static_cast<float>(placed.line);
        const auto x = static_cast<float>(place.x), y = static_cast<float>(place.y);
        const auto advance = static_cast<float>(placed.advance);
        std::string own(narrow, std::max(bytes, 1) - 1);
        records.push_back(place.vertical ? CharacterRecord{std::move(own), x - line, y + pen, pitch, advance}
                                         : CharacterRecord{std::move(own), x + pen, y + line, advance, pitch});
    });
    return records;
}

}  // namespace qz
