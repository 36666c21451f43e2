// The tables of the code pages, made by asking the system for every character.
#include <algorithm>
#include <mutex>

#include "QzChar.h"
#include "QzCodePage.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

struct CodePage {
    int code;
    unsigned systemCode;
    CodePageTables* tables;
    std::once_flag built{};
};

// The tables stand apart from the records, so that they take no room in the program file.
CodePageTables tables[6];
CodePage codePages[] = {
    {charCode::shiftJis, 932, &tables[0]},     {charCode::gb2312, 936, &tables[1]},
    {charCode::uhc, 949, &tables[2]},          {charCode::big5, 950, &tables[3]},
    {charCode::windows1252, 1252, &tables[4]}, {charCode::iso8859_15, 1252, &tables[5]},
};

// Where ISO-8859-15 differs from Windows-1252.
constexpr struct {
    uint8_t code;
    uint16_t unicode;
} iso8859_15Changes[] = {
    {0xA4, 0x20AC}, {0xA6, 0x0160}, {0xA8, 0x0161}, {0xB4, 0x017D},
    {0xB8, 0x017E}, {0xBC, 0x0152}, {0xBD, 0x0153}, {0xBE, 0x0178},
};

void BuildCodePageTables(const CodePage& page) {
    const auto& api = WinApi();
    if (!api.MultiByteToWideChar) return;
    const auto map = [&](int code, int unicode) {
        page.tables->toUnicode[code] = static_cast<uint16_t>(unicode);
        page.tables->fromUnicode[unicode] = static_cast<uint16_t>(code);
    };
    // In ascending order: the highest of several codes is the one that a character goes back to.
    for (int code = 0; code < 0x10000; ++code) {
        const char bytes[3] = {static_cast<char>(code >> 8), static_cast<char>(code), 0};
        const char* text = code < 0x100 ? bytes + 1 : bytes;
        if (code >= 0x100 && (GetCharByteLength(page.code, text) != 2)) continue;
        char16_t wide[8];
        const int units = api.MultiByteToWideChar(page.systemCode, win::MB_ERR_INVALID_CHARS, text, -1, wide, 8);
        // One character and the terminator make two units. More mean that the first byte is a character by itself.
        if (units == 2 || (units == 1 && code == 0)) map(code, wide[0]);
    }
    if (page.code == charCode::iso8859_15) {
        for (const auto& change : iso8859_15Changes) map(change.code, change.unicode);
    }
}

}  // namespace

const CodePageTables* GetCodePageTables(int code) {
    const auto page = std::ranges::find(codePages, code, &CodePage::code);
    if (page == std::end(codePages)) return nullptr;
    std::call_once(page->built, BuildCodePageTables, *page);
    return page->tables;
}

int GetSystemCharCode() {
    const auto& api = WinApi();
    const int systemCode = api.GetOEMCP ? static_cast<int>(api.GetOEMCP()) : 0;
    const bool known = std::ranges::find(codePages, systemCode, &CodePage::code) != std::end(codePages);
    return known ? systemCode : charCode::shiftJis;
}

}  // namespace qz
