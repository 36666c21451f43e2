#pragma once

#include <array>
#include <cstdint>

namespace qz {

inline constexpr int longestCharacter = 6;  // in bytes, in any char code

// A code page's mapping to Unicode and back; 0 for a character that the other side lacks.
struct CodePageTables {
    std::array<uint16_t, 0x10000> toUnicode, fromUnicode;
};

// Built when first asked for. Null for a char code that needs no tables.
const CodePageTables* GetCodePageTables(int code);

// Converts characters from one char code to another.
class CharCodeMap {
public:
    CharCodeMap(int from, int to);

    // 0 for a character that the other code lacks.
    uint32_t operator()(uint32_t value) const {
        if (value > highest_) return 0;
        if (from_) value = from_->toUnicode[value];
        return to_ ? to_->fromUnicode[value] : value;
    }

private:
    const CodePageTables* from_ = nullptr;
    const CodePageTables* to_ = nullptr;
    uint32_t highest_ = 0;
};

// The char code that the system's consoles use, when the library has it, else Shift-JIS.
int GetSystemCharCode();

}  // namespace qz
