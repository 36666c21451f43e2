#include "Strings.h"

#include <algorithm>

#include "Numbers.h"

std::string ReplaceAll(std::string_view text, std::string_view search, std::string_view replacement) {
    std::string result;
    for (size_t found; !search.empty() && (found = text.find(search)) != text.npos;) {
        result.append(text.substr(0, found)).append(replacement);
        text.remove_prefix(found + search.size());
    }
    return result.append(text);
}

std::vector<std::string_view> SplitLines(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        lines.push_back(line);
    }
    return lines;
}

int LeadingNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    constexpr int64_t beyondInt = int64_t{1} << 32;
    int64_t value = 0;
    for (const char digit : text.substr(0, text.find_first_not_of("0123456789"))) {
        value = std::min(value * 10 + (digit - '0'), beyondInt);
    }
    return ClampToInt(negative ? -value : value);
}

std::string_view CutToBytes(std::string_view text, size_t bytes) {
    const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    while (bytes > 0 && bytes < text.size() && continuesCharacter(text[bytes])) --bytes;
    return text.substr(0, bytes);
}

std::string AsciiLowerCase(std::string_view text) {
    std::string lower(text);
    for (char& letter : lower) {
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    }
    return lower;
}
