#include "unicode.h"

#include "text.h"

namespace win {

std::u16string DecodeText(std::string_view text, unsigned codePage) {
    std::u16string wide(text.size(), u'\0');  // no character has more units than bytes
    const int room = static_cast<int>(wide.size());
    wide.resize(room == 0 ? 0 : MultiByteToWideChar(codePage, 0, text.data(), room, wide.data(), room));
    return wide;
}

std::string EncodeText(std::u16string_view text, unsigned codePage) {
    std::string bytes(text.size() * 3, '\0');  // no unit takes more than three bytes
    const int length = static_cast<int>(text.size()), room = static_cast<int>(bytes.size());
    if (length == 0) return bytes;
    bytes.resize(WideCharToMultiByte(codePage, 0, text.data(), length, bytes.data(), room, nullptr, nullptr));
    return bytes;
}

}  // namespace win
