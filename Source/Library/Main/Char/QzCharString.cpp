#include "QzCharString.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>

#include "QzChar.h"

namespace qz {

namespace {

uint8_t* AddBytes(void* text, size_t bytes) { return static_cast<uint8_t*>(text) + bytes; }
const uint8_t* AddBytes(const void* text, size_t bytes) { return static_cast<const uint8_t*>(text) + bytes; }

// Calls the function with a 0 of the type that the units of the code have.
template <class Function>
auto WithUnit(int code, Function function) -> decltype(function(uint8_t{})) {
    switch (GetCharCodeUnitSize(code)) {
        case 1:
            return function(uint8_t{});
        case 2:
            return function(char16_t{});
        case 4:
            return function(char32_t{});
        default:
            return {};
    }
}

template <class Unit>
size_t CountBytes(const void* text, size_t limit) {
    for (size_t count = 0;; count += sizeof(Unit)) {
        Unit unit;
        if (count >= limit) return count;
        std::memcpy(&unit, AddBytes(text, count), sizeof unit);
        if (unit == 0) return count;
    }
}

template <class Unit, class Other>
int CompareUnits(const Unit* a, const Other* b, int count) {
    for (; count > 0; ++a, ++b, --count) {
        if (*a != *b) return *a < *b ? -1 : 1;
        if (*a == 0) return 0;
    }
    return 0;
}

uint32_t ToUpper(uint32_t character) {
    return character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character;
}
uint32_t ToLower(uint32_t character) {
    return character >= 'A' && character <= 'Z' ? character - 'A' + 'a' : character;
}

// Calls `visit` with each character and where it stands, until that says true. A byte that starts none counts as a
// character of value 0.
template <class Visit>
void VisitCharacters(int code, const void* text, Visit visit) {
    const int unit = GetCharCodeUnitSize(code);
    if (unit < 0) return;
    const uint8_t* at = AddBytes(text, 0);
    const uint8_t* const end = at + CountTextBytes(text, unit);
    while (at < end) {
        const Character character = ReadCharCode(code, at);
        if (visit(character.value, at)) return;
        at += std::max(character.bytes, unit);
    }
}

void* ChangeCase(int code, void* text, uint32_t (*change)(uint32_t)) {
    VisitCharacters(code, text, [&](uint32_t character, const uint8_t* at) {
        const uint32_t changed = change(character);
        if (changed != character) WriteCharCode(code, changed, AddBytes(text, at - AddBytes(text, 0)));
        return false;
    });
    return text;
}

struct Decimal {
    bool negative = false;
    std::string digits;
};

Decimal ReadDecimal(int code, const void* text) {
    Decimal decimal;
    if (!text) return decimal;
    const std::u32string characters = ReadCharCodeString(code, text);
    const char32_t* next = characters.c_str();
    while (*next == ' ' || (*next >= '\t' && *next <= '\r')) ++next;
    decimal.negative = *next == '-';
    if (*next == '-' || *next == '+') ++next;
    for (; *next >= '0' && *next <= '9'; ++next) decimal.digits += static_cast<char>(*next);
    return decimal;
}

}  // namespace

size_t CountTextBytes(const void* text, int unitSize, size_t limit) {
    if (unitSize == 1) return strnlen(static_cast<const char*>(text), limit);
    return unitSize == 2 ? CountBytes<char16_t>(text, limit) : CountBytes<char32_t>(text, limit);
}

int CharCodeStrLen(int code, const void* text) {
    const int unit = GetCharCodeUnitSize(code);
    return unit < 0 ? 0 : static_cast<int>(CountTextBytes(text, unit) / unit);
}

void CharCodeStrCpy(int code, void* destination, const void* source) {
    CharCodeStrCpyS(code, destination, SIZE_MAX, source);
}

void CharCodeStrCpyS(int code, void* destination, size_t size, const void* source) {
    const int unit = GetCharCodeUnitSize(code);
    if (unit < 0 || size < static_cast<size_t>(unit)) return;
    const size_t bytes = CountTextBytes(source, unit, (size - unit) / unit * unit);
    std::memmove(destination, source, bytes);
    std::memset(AddBytes(destination, bytes), 0, unit);
}

void CharCodeStrNCpy(int code, void* destination, const void* source, int count) {
    CharCodeStrNCpyS(code, destination, SIZE_MAX, source, count);
}

void CharCodeStrNCpyS(int code, void* destination, size_t size, const void* source, int count) {
    const int unit = GetCharCodeUnitSize(code);
    if (unit < 0 || count <= 0) return;
    const size_t room = std::min<size_t>(count, size / unit) * unit;
    const size_t bytes = CountTextBytes(source, unit, room);
    std::memmove(destination, source, bytes);
    std::memset(AddBytes(destination, bytes), 0, room - bytes);
}

void CharCodeStrCat(int code, void* destination, const void* source) {
    CharCodeStrCatS(code, destination, SIZE_MAX, source);
}

void CharCodeStrCatS(int code, void* destination, size_t size, const void* source) {
    const int unit = GetCharCodeUnitSize(code);
    if (unit < 0) return;
    const size_t bytes = CountTextBytes(destination, unit, size / unit * unit);
    if (bytes + unit < size) CharCodeStrCpyS(code, AddBytes(destination, bytes), size - bytes, source);
}

int CharCodeStrCmp(int code, const void* a, const void* b) { return CharCodeStrNCmp(code, a, b, INT_MAX); }

int CharCodeStrNCmp(int code, const void* a, const void* b, int count) {
    return WithUnit(code, [&]<class Unit>(Unit) {
        return CompareUnits(static_cast<const Unit*>(a), static_cast<const Unit*>(b), count);
    });
}

int CharCodeStrCmpAscii(int code, const void* text, const char* ascii) {
    return WithUnit(code, [&]<class Unit>(Unit) {
        return CompareUnits(static_cast<const Unit*>(text), reinterpret_cast<const uint8_t*>(ascii), INT_MAX);
    });
}

int CharCodeStrCmpI(int code, const void* a, const void* b) {
    if (GetCharCodeUnitSize(code) < 0) return 0;
    for (size_t offset = 0;;) {
        const Character x = ReadCharCode(code, AddBytes(a, offset)), y = ReadCharCode(code, AddBytes(b, offset));
        if (x.bytes != y.bytes) return x.bytes > y.bytes ? 1 : -1;
        if (ToUpper(x.value) != ToUpper(y.value)) return ToUpper(x.value) < ToUpper(y.value) ? -1 : 1;
        if (x.value == 0) return 0;
        offset += x.bytes;
    }
}

const void* CharCodeStrChr(int code, const void* text, uint32_t character) {
    const void* found = nullptr;
    if (character == 0) return found;
    VisitCharacters(code, text, [&](uint32_t value, const uint8_t* at) {
        if (value == character) found = at;
        return found != nullptr;
    });
    return found;
}

const void* CharCodeStrStr(int code, const void* text, const void* pattern) {
    const size_t unit = std::max(GetCharCodeUnitSize(code), 0);
    if (unit == 0) return nullptr;
    const size_t length = CountTextBytes(text, unit), patternLength = CountTextBytes(pattern, unit);
    for (size_t at = 0; at < length && patternLength <= length - at; at += unit) {
        if (std::memcmp(AddBytes(text, at), pattern, patternLength) == 0) return AddBytes(text, at);
    }
    return nullptr;
}

void* CharCodeStrLwr(int code, void* text) { return ChangeCase(code, text, ToLower); }
void* CharCodeStrUpr(int code, void* text) { return ChangeCase(code, text, ToUpper); }

int CharCodeAtoI(int code, const void* text) {
    const Decimal decimal = ReadDecimal(code, text);
    const int64_t limit = decimal.negative ? -int64_t{INT_MIN} : INT_MAX;
    int64_t value = 0;
    for (const char digit : decimal.digits) value = std::min(value * 10 + (digit - '0'), limit);
    return static_cast<int>(decimal.negative ? -value : value);
}

int64_t CharCodeAtoI64(int code, const void* text) {
    const Decimal decimal = ReadDecimal(code, text);
    constexpr size_t mostDigits = 255;
    if (decimal.digits.size() > mostDigits) return -1;
    uint64_t value = 0;
    for (const char digit : decimal.digits) value = value * 10 + (digit - '0');
    return static_cast<int64_t>(decimal.negative ? 0 - value : value);
}

void* CharCodeItoA(int code, int value, void* buffer, int radix) {
    char digits[1 + 32 + 1] = {};  // a sign, the digits in radix 2 and the terminator
    std::to_chars(digits, std::end(digits), value, radix);
    size_t bytes = 0;
    for (const char digit : digits) {
        bytes += WriteCharCode(code, digit, AddBytes(buffer, bytes));
        if (digit == 0) break;
    }
    return buffer;
}

std::u32string ReadCharCodeString(int code, const void* text) {
    std::u32string characters;
    VisitCharacters(code, text, [&](uint32_t value, const uint8_t*) {
        if (value != 0) characters += value;
        return value == 0;
    });
    return characters;
}

int CharCodeStrCharCount(int code, const void* text) { return static_cast<int>(ReadCharCodeString(code, text).size()); }

const void* CharCodeStrPointerAt(int code, const void* text, int index) {
    size_t bytes = 0;
    for (; index > 0; --index) {
        const Character character = ReadCharCode(code, AddBytes(text, bytes));
        if (character.value == 0) return nullptr;
        bytes += character.bytes;
    }
    return AddBytes(text, bytes);
}

}  // namespace qz
