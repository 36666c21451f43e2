#include "QzLoopText.h"

#include <algorithm>
#include <string_view>

#include "QzChar.h"
#include "QzStream.h"

namespace qz {

namespace {

constexpr size_t maxTextUnits = 240;

struct ByteOrderMark {
    std::string_view bytes;
    int code;
};
constexpr ByteOrderMark marks[] = {{"\xFF\xFE", charCode::utf16le},
                                   {"\xFE\xFF", charCode::utf16be},
                                   {"\xEF\xBB\xBF", charCode::utf8},
                                   {"", charCode::shiftJis}};

std::u16string ReadText(DataStream& file) {
    std::string bytes(4 * maxTextUnits, '\0');
    bytes.resize(file.Read(bytes.data(), 1, bytes.size()));
    const auto& mark = *std::ranges::find_if(marks, [&](auto& mark) { return bytes.starts_with(mark.bytes); });
    bytes.erase(0, mark.bytes.size());
    char16_t text[maxTextUnits + 1] = {};
    ConvertCharCodeString(bytes.data(), std::ssize(bytes) / GetCharCodeUnitSize(mark.code), mark.code, text,
                          sizeof text, charCode::wide);
    return text;
}

void SkipTo(std::u16string_view& text, std::u16string_view anyOf) {
    text.remove_prefix(std::min(text.find_first_of(anyOf), text.size()));
}

// The first number behind the next "=".
std::optional<int64_t> TakeValue(std::u16string_view& text) {
    SkipTo(text, u"=");
    SkipTo(text, u"0123456789");
    if (text.empty()) return std::nullopt;
    int64_t value = 0;
    for (; !text.empty() && text[0] >= u'0' && text[0] <= u'9'; text.remove_prefix(1)) {
        value = value * 10 + (text[0] - u'0');
        if (value > INT32_MAX) return std::nullopt;
    }
    return value;
}

std::optional<LoopArea> ParseLoopText(std::u16string_view text) {
    SkipTo(text, u"L");
    if (!text.starts_with(u"LOOPSTART")) return std::nullopt;
    const auto start = TakeValue(text);
    if (!start || text.empty()) return std::nullopt;
    text.remove_prefix(1);  // what ends the number
    SkipTo(text, u"L");
    const bool isLength = text.starts_with(u"LOOPLENGTH");
    const auto value = isLength || text.starts_with(u"LOOPEND") ? TakeValue(text) : std::nullopt;
    if (!value) return std::nullopt;
    const int64_t end = isLength ? *start + *value : *value;
    return *start < end && end <= INT32_MAX ? std::optional(LoopArea{*start, end}) : std::nullopt;
}

}  // namespace

std::u16string MakeLoopTextFileName(const std::u16string& soundPath) {
    return soundPath.substr(0, soundPath.rfind(u'.')) + u"_loop.txt";
}

std::optional<LoopArea> ReadLoopTextFile(const std::u16string& path) {
    const auto file = StreamOpen(path);
    return file ? ParseLoopText(ReadText(*file)) : std::nullopt;
}

}  // namespace qz
