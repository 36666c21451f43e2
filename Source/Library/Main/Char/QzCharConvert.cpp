// Characters and whole texts from one char code into another.
#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "QzChar.h"
#include "QzCharString.h"
#include "QzCodePage.h"

namespace qz {

namespace {

// Converts single characters through CharCodeMap and whole texts through ConvertCharCodeString,
// which the two string helpers at the end call with buffers of their own. A text is measured first
// and then copied as it stands when both codes agree; otherwise a loop reads, maps and writes one
// character at a time. Between UTF-8 and UTF-16LE that loop first lets a vectorized function take
// a run of simple characters and resumes from the Progress it returns. Without a destination the
// same loop only adds up the bytes needed.
bool IsUnicode(int code) {
    return code == charCode::utf8 || code == charCode::utf16le || code == charCode::utf16be ||
           code == charCode::utf32le || code == charCode::utf32be;
}

// Whether a conversion between these codes leaves out a character that doesn't fit and goes on with the next one. Only
// the pairs that the library converts all the time do; the others stop there.
bool GoesOnWithoutRoom(int from, int to) {
    const auto isCommon = [](int code) { return IsUnicode(code) || code == charCode::shiftJis; };
    return isCommon(from) && (isCommon(to) || to == charCode::ascii);
}

// What is left of a text, and of the room for its conversion.
struct Progress {
    const uint8_t* text;
    const uint8_t* textEnd;
    uint8_t* out;
    uint8_t* outEnd;
};

// The two functions below convert the plain characters that the rest begins with, many at a time. They leave what
// needs a closer look: surrogates, characters without room and the last few.
Progress ConvertPlainUtf8(Progress at) {
    constexpr int step = 16;
    // Sixteen bytes give at most sixteen units, so 32 bytes of room cover a whole round without a
    // check per character. While only measuring, the room is 0 and this loop is not entered.
    while (at.textEnd - at.text >= step && at.outEnd - at.out >= 2 * step) {
        const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(at.text));
        if (_mm_movemask_epi8(bytes) == 0) {
            auto* out = reinterpret_cast<__m128i*>(at.out);
            // Interleaving with zero bytes widens ASCII to UTF-16LE: 0x41 becomes 41 00.
            _mm_storeu_si128(out, _mm_unpacklo_epi8(bytes, _mm_setzero_si128()));
            _mm_storeu_si128(out + 1, _mm_unpackhi_epi8(bytes, _mm_setzero_si128()));
            at.text += step;
            at.out += 2 * step;
            continue;
        }
        // A character may start at offset 13 at the latest, so the two bytes read behind its lead
        // still lie within the 16 known to exist.
        for (const uint8_t* const last = at.text + step - 3; at.text <= last; at.out += 2) {
            const int lead = *at.text;
            int value = lead, length = 1;
            if (lead >= 0xE0 && lead < 0xF0) {
                value = (lead & 0xF) << 12 | (at.text[1] & 0x3F) << 6 | (at.text[2] & 0x3F);
                length = 3;
            } else if (lead >= 0xC0 && lead < 0xE0) {
                value = (lead & 0x1F) << 6 | (at.text[1] & 0x3F);
                length = 2;
            }
            // Zero, stray continuation bytes and leads from 0xF0 are left to the caller's
            // one-by-one path. What was converted before them is kept in `at`.
            if (value == 0 || (length == 1 && lead >= 0x80)) return at;
            at.text += length;
            const auto unit = static_cast<char16_t>(value);
            std::memcpy(at.out, &unit, sizeof unit);
        }
    }
    return at;
}

Progress ConvertPlainUtf16(Progress at) {
    constexpr int step = 8;
    // Eight units of at most three bytes each need 24 bytes of room.
    while (at.textEnd - at.text >= 2 * step && at.outEnd - at.out >= 3 * step) {
        const __m128i units = _mm_loadu_si128(reinterpret_cast<const __m128i*>(at.text));
        const __m128i high = _mm_and_si128(units, _mm_set1_epi16(static_cast<short>(0xFF80)));
        if (_mm_movemask_epi8(_mm_cmpeq_epi16(high, _mm_setzero_si128())) == 0xFFFF) {
            // All eight units are below 0x80 here, so the saturating pack changes none of them,
            // and only its lower eight bytes are stored.
            _mm_storel_epi64(reinterpret_cast<__m128i*>(at.out), _mm_packus_epi16(units, units));
            at.text += 2 * step;
            at.out += step;
            continue;
        }
        for (const uint8_t* const end = at.text + 2 * step; at.text < end; at.text += 2) {
            // The unit is put together low byte first. 0x3042, for example, takes the last branch
            // and becomes E3 81 82.
            const int unit = at.text[0] | at.text[1] << 8;
            if (unit < 0x80) {
                *at.out++ = static_cast<uint8_t>(unit);
            } else if (unit < 0x800) {
                *at.out++ = static_cast<uint8_t>(0xC0 | unit >> 6);
                *at.out++ = static_cast<uint8_t>(0x80 | (unit & 0x3F));
            } else if (unit >= 0xD800 && unit < 0xDC00) {
                // A pair of surrogates makes one four-byte character, which the caller reads as a
                // whole.
                return at;
            } else {
                *at.out++ = static_cast<uint8_t>(0xE0 | unit >> 12);
                *at.out++ = static_cast<uint8_t>(0x80 | (unit >> 6 & 0x3F));
                *at.out++ = static_cast<uint8_t>(0x80 | (unit & 0x3F));
            }
        }
    }
    return at;
}

// For two texts in the same code: copies whole units, without a look at their characters.
int CopyText(const uint8_t* text, size_t bytes, uint8_t* destination, size_t room, int unitSize) {
    if (destination) {
        // Rounds the room down to whole units: 5 bytes of room for 2-byte units take 4.
        bytes = std::min(bytes, room / unitSize * unitSize);
        std::memcpy(destination, text, bytes);
        std::memset(destination + bytes, 0, unitSize);
    }
    return static_cast<int>(bytes) + unitSize;
}

}  // namespace

CharCodeMap::CharCodeMap(int from, int to) {
    if (from == to || from == charCode::ascii) {
        highest_ = UINT32_MAX;
        return;
    }
    from_ = GetCodePageTables(from);
    to_ = GetCodePageTables(to);
    const bool known = (from_ || IsUnicode(from)) && (to_ || IsUnicode(to));
    // ASCII is neither Unicode nor dependent on a table of its own here, so it is settled before
    // `known` counts. Values up to 0xFF pass.
    if (to == charCode::ascii && (from_ || IsUnicode(from))) {
        from_ = nullptr;
        highest_ = 0xFF;
    } else if (known) {
        // A table on either side limits the map to 16-bit values; between two Unicode codes the
        // full range stays open.
        highest_ = from_ || to_ ? 0xFFFF : UINT32_MAX;
    }
}

uint32_t ConvertCharCodeChar(uint32_t value, int from, int to) { return CharCodeMap(from, to)(value); }

int ConvertCharCodeString(const void* source, ptrdiff_t sourceUnits, int sourceCode, void* destination,
                          size_t destinationBytes, int destinationCode) {
    const int sourceUnit = GetCharCodeUnitSize(sourceCode), unit = GetCharCodeUnitSize(destinationCode);
    if (unit < 0) return sourceCode == destinationCode ? -1 : 0;
    // Not even the terminator would fit, so nothing is written.
    if (destination && destinationBytes < static_cast<size_t>(unit)) return 0;

    const auto* const text = static_cast<const uint8_t*>(source);
    auto* const begin = static_cast<uint8_t*>(destination);
    // One unit is held back, so the terminator fits however the loop ends.
    const size_t room = begin ? destinationBytes - unit : 0;
    size_t bytes = 0;
    // A negative count sets no limit, and the text must then have a terminator. A source code
    // without a unit size leaves 0 bytes and gives an empty text.
    if (sourceUnit > 0) bytes = CountTextBytes(text, sourceUnit, sourceUnits < 0 ? SIZE_MAX : sourceUnits * sourceUnit);
    if (sourceCode == destinationCode) return CopyText(text, bytes, begin, room, unit);

    const bool goesOn = GoesOnWithoutRoom(sourceCode, destinationCode);
    // The common codes go to ASCII by way of Unicode, even Shift-JIS.
    const bool toAscii = goesOn && destinationCode == charCode::ascii;
    const CharCodeMap map(sourceCode, toAscii ? charCode::utf32le : destinationCode);
    Progress at{text, text + bytes, begin, begin + room};
    int measured = 0;
    while (at.text < at.textEnd) {
        if (sourceCode == charCode::utf8 && destinationCode == charCode::utf16le) at = ConvertPlainUtf8(at);
        if (sourceCode == charCode::utf16le && destinationCode == charCode::utf8) at = ConvertPlainUtf16(at);
        if (at.text == at.textEnd) break;

        const Character character = ReadCharCode(sourceCode, at.text, at.textEnd - at.text);
        if (character.value == 0) break;
        at.text += character.bytes;
        const uint32_t value = map(character.value);
        // Characters without a counterpart are dropped, not replaced.
        if (value == 0 || (toAscii && value > 0xFF)) continue;
        uint8_t written[longestCharacter];
        // Writing to a local buffer first keeps a character that doesn't fit from being stored in
        // part.
        const int length = WriteCharCode(destinationCode, value, written);
        if (!begin) {
            measured += length;
        } else if (length <= at.outEnd - at.out) {
            at.out = std::copy_n(written, length, at.out);
        } else if (!goesOn) {
            break;
        }
    }
    if (begin) std::memset(at.out, 0, unit);
    // One of the first two terms is 0: `measured` when writing, the distance when measuring. The
    // result counts the terminator.
    return measured + static_cast<int>(at.out - begin) + unit;
}

std::u16string NarrowToWide(std::string_view text) {
    std::u16string wide(text.size() + 1, u'\0');
    const int bytes = ConvertCharCodeString(text.data(), static_cast<ptrdiff_t>(text.size()), GetNarrowCharCode(),
                                            wide.data(), 2 * wide.size(), charCode::wide);
    // The result includes the terminator: 12 bytes are 6 units, so 5 remain. The lower bound of 1
    // keeps a failed conversion, which returns 0, from wrapping the size.
    wide.resize(std::max(bytes / 2, 1) - 1);
    return wide;
}

std::string WideToNarrow(std::u16string_view text) {
    // Three bytes per unit are enough for UTF-8: a surrogate pair takes 4 of its 6.
    std::string narrow(3 * text.size() + 1, '\0');
    const int bytes = ConvertCharCodeString(text.data(), static_cast<ptrdiff_t>(text.size()), charCode::wide,
                                            narrow.data(), narrow.size(), GetNarrowCharCode());
    narrow.resize(std::max(bytes, 1) - 1);
    return narrow;
}

}  // namespace qz
