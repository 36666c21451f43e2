#include "class_ids.h"

#include <string_view>

#include "modules.h"

namespace win {

HRESULT CLSIDFromString(const char16_t* text, GUID* id) {
    constexpr std::u16string_view shape = u"{00000000-0000-0000-0000-000000000000}";
    constexpr std::u16string_view digits = u"0123456789abcdef0123456789ABCDEF";
    __uint128_t number = 0;
    for (const char16_t expected : shape) {
        const size_t digit = digits.find(*text);
        if (expected == u'0' ? digit == digits.npos : *text != expected) return E_INVALIDARG;
        if (expected == u'0') number = number << 4 | digit % 16;
        ++text;
    }
    if (*text) return E_INVALIDARG;
    *id = {static_cast<uint32_t>(number >> 96), static_cast<uint16_t>(number >> 80),
           static_cast<uint16_t>(number >> 64)};
    for (int i = 0; i < 8; ++i) id->Data4[i] = static_cast<uint8_t>(number >> (56 - 8 * i));
    return S_OK;
}

static const Export exports[] = {{"CLSIDFromString", CLSIDFromString}};
extern const ExportTable classIdExports{"ole32.dll", exports};

}  // namespace win
