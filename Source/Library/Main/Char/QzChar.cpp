#include "QzChar.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>

#include "QzCodePage.h"
#include "QzString.h"

namespace qz {

namespace {

std::atomic<int> narrowCharCode = 0;
std::atomic<int> charSetIndex = 0;  // 0 until a narrow code is set

// The char code of each character set. Their indexes begin at 1.
constexpr int charSetCodes[] = {charCode::shiftJis,    charCode::uhc,        charCode::big5, charCode::gb2312,
                                charCode::windows1252, charCode::iso8859_15, charCode::utf8};

bool IsLeadByte(int code, uint8_t byte) {
    if (code == charCode::shiftJis) return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
    return byte >= 0x80 && (code == charCode::gb2312 || code == charCode::uhc || code == charCode::big5);
}

Character ReadUtf8(const uint8_t* text, size_t bytesLeft) {
    const int length = std::countl_one(*text);
    if (length == 0) return {*text, 1};
    if (length == 1 || length > longestCharacter || static_cast<size_t>(length) > bytesLeft) return {};
    uint32_t value = *text & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if (text[i] == 0) return {};
        value = value << 6 | (text[i] & 0x3F);
    }
    return {value, length};
}

int WriteUtf8(uint32_t value, uint8_t* out) {
    if (value < 0x80) {
        *out = static_cast<uint8_t>(value);
        return 1;
    }
    if (value >> 31) return 0;
    // Two bytes hold 11 bits, and each further one 5 more.
    const int length = value < 0x800 ? 2 : (std::bit_width(value) + 3) / 5;
    for (int i = length - 1; i > 0; --i, value >>= 6) out[i] = static_cast<uint8_t>(0x80 | (value & 0x3F));
    *out = static_cast<uint8_t>(0xFF00 >> length | value);
    return length;
}

uint32_t ReadUnit(const uint8_t* text, int size, bool bigEndian) {
    uint32_t unit = 0;
    for (int i = 0; i < size; ++i) unit |= uint32_t{text[i]} << 8 * (bigEndian ? size - 1 - i : i);
    return unit;
}

int WriteUnit(uint32_t unit, uint8_t* out, int size, bool bigEndian) {
    for (int i = 0; i < size; ++i) out[i] = static_cast<uint8_t>(unit >> 8 * (bigEndian ? size - 1 - i : i));
    return size;
}

Character ReadUtf16(const uint8_t* text, size_t bytesLeft, bool bigEndian) {
    const uint32_t first = ReadUnit(text, 2, bigEndian);
    if ((first & 0xFC00) != 0xD800 || bytesLeft < 4) return {first, 2};
    const uint32_t second = ReadUnit(text + 2, 2, bigEndian);
    if (second == 0) return {first, 2};
    return {((first & 0x3FF) << 10 | (second & 0x3FF)) + 0x10000, 4};
}

int WriteUtf16(uint32_t value, uint8_t* out, bool bigEndian) {
    if (value < 0x10000) return WriteUnit(value, out, 2, bigEndian);
    if (value > 0x10FFFF) return 0;
    return WriteUnit(0xD7C0 + (value >> 10), out, 2, bigEndian) +
           WriteUnit(0xDC00 + (value & 0x3FF), out + 2, 2, bigEndian);
}

// `out` has room for the longest character.
int WriteCharacter(int code, uint32_t value, uint8_t* out) {
    switch (code) {
        case charCode::utf8:
            return WriteUtf8(value, out);
        case charCode::utf16le:
        case charCode::utf16be:
            return WriteUtf16(value, out, code == charCode::utf16be);
        case charCode::utf32le:
        case charCode::utf32be:
            return WriteUnit(value, out, 4, code == charCode::utf32be);
        case charCode::shiftJis:
        case charCode::gb2312:
        case charCode::uhc:
        case charCode::big5:
            return WriteUnit(value, out, value < 0x100 ? 1 : 2, true);
        case charCode::windows1252:
        case charCode::iso8859_15:
        case charCode::ascii:
            return WriteUnit(value, out, 1, true);
        default:
            return 0;
    }
}

}  // namespace

int SetCharCode(int code) {
    const auto* charSet = std::ranges::find(charSetCodes, code);
    narrowCharCode = code;
    if (charSet != std::end(charSetCodes)) {
        charSetIndex = static_cast<int>(charSet - charSetCodes) + 1;
    } else if (charSetIndex == 0) {
        charSetIndex = 1;
    }
    return 0;
}

int GetNarrowCharCode() {
    if (narrowCharCode == 0 && charSetIndex == 0) SetCharCode(GetSystemCharCode());
    return narrowCharCode;
}

int GetCharSetIndex() {
    GetNarrowCharCode();
    return charSetIndex;
}

int SetCharSetIndex(int index) {
    GetNarrowCharCode();  // or else its default would overwrite the index later
    charSetIndex = index;
    return 0;
}

int SetWideCharCode(int code) { return code == charCode::wide ? 0 : -1; }

int GetCharCodeUnitSize(int code) {
    switch (code) {
        case charCode::utf16le:
        case charCode::utf16be:
            return 2;
        case charCode::utf32le:
        case charCode::utf32be:
            return 4;
        case charCode::ascii:
            return 1;
        default:
            return std::ranges::find(charSetCodes, code) != std::end(charSetCodes) ? 1 : -1;
    }
}

int GetCharByteLength(int code, const void* text) {
    const int bytes = ReadCharCode(code, text).bytes;
    return bytes > 0 ? bytes : -1;
}

Character ReadCharCode(int code, const void* text, size_t bytesLeft) {
    const auto* bytes = static_cast<const uint8_t*>(text);
    if (code == charCode::utf8) return ReadUtf8(bytes, bytesLeft);
    switch (GetCharCodeUnitSize(code)) {
        case 1:
            if (!IsLeadByte(code, *bytes) || bytesLeft < 2 || bytes[1] == 0) return {*bytes, 1};
            return {ReadUnit(bytes, 2, true), 2};
        case 2:
            return ReadUtf16(bytes, bytesLeft, code == charCode::utf16be);
        case 4:
            return {ReadUnit(bytes, 4, code == charCode::utf32be), 4};
        default:
            return {};
    }
}

int WriteCharCode(int code, uint32_t value, void* buffer, size_t limit) {
    uint8_t bytes[longestCharacter];
    const int length = WriteCharacter(code, value, bytes);
    if (static_cast<size_t>(length) > limit) return 0;
    if (buffer) std::memcpy(buffer, bytes, length);
    return length;
}

}  // namespace qz
