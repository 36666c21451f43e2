#pragma once

#include <cstring>
#include <string>
#include <string_view>
#include <vector>

// Small things done to UTF-8 texts.

// Like text.find(search), but in linear time whatever the two hold.
inline size_t FindText(std::string_view text, std::string_view search) {
    if (search.empty() || text.empty()) return text.find(search);
    const void* found = memmem(text.data(), text.size(), search.data(), search.size());
    return found ? static_cast<const char*>(found) - text.data() : text.npos;
}

// The text with every occurrence of `search` replaced. An empty `search` is found nowhere.
std::string ReplaceAll(std::string_view text, std::string_view search, std::string_view replacement);

// The lines, without line feeds and carriage returns. A line feed at the very end begins no further line.
std::vector<std::string_view> SplitLines(std::string_view text);

// The number that the text begins with, after blanks, as far as an int can hold it; 0 when there is none.
int LeadingNumber(std::string_view text);

// At most so many bytes of the text, never half a character.
std::string_view CutToBytes(std::string_view text, size_t bytes);

std::string AsciiLowerCase(std::string_view text);
