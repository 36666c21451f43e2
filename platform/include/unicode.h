#pragma once

#include <string>
#include <string_view>

// Whole strings between this layer's UTF-16 and a code page. What the other side lacks or what isn't well-formed
// becomes a replacement character; an unknown code page gives an empty string.
namespace win {

std::u16string DecodeText(std::string_view text, unsigned codePage);
std::string EncodeText(std::u16string_view text, unsigned codePage);

// The system under this layer speaks UTF-8.
inline std::u16string Utf8ToUtf16(std::string_view text) { return DecodeText(text, 65001); }
inline std::string Utf16ToUtf8(std::u16string_view text) { return EncodeText(text, 65001); }

}  // namespace win
