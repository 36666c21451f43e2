#pragma once

#include <string>
#include <string_view>

// Text of this layer (UTF-16) and of the system under it (UTF-8). What isn't well-formed becomes U+FFFD.
namespace win {

std::string Utf16ToUtf8(std::u16string_view text);
std::u16string Utf8ToUtf16(std::string_view text);

}  // namespace win
