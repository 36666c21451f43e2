#include <locale.h>
#include <wctype.h>

#include <span>

#include "modules.h"
#include "paths.h"
#include "text.h"

// Capital and small letters, the same in every language.
namespace win {

namespace {

// `first` is the letter A in the case that is replaced. Without the tables of Unicode, only letters of ASCII change.
void ChangeCase(std::span<char16_t> text, char16_t first, wint_t (*change)(wint_t, locale_t)) {
    static const locale_t letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    constexpr char16_t asciiEnd = 0x80, caseBit = u'a' ^ u'A', lastUnit = 0xFFFF;
    for (char16_t& c : text) {
        if (c < asciiEnd || !letters) {
            if (c >= first && c <= first + (u'z' - u'a')) c ^= caseBit;
        } else if (const wint_t changed = change(c, letters); changed <= lastUnit) {
            c = static_cast<char16_t>(changed);
        }
    }
}

}  // namespace

std::u16string FoldCase(std::u16string name) {
    ChangeCase(name, u'a', towupper_l);
    return name;
}

DWORD CharLowerBuffW(char16_t* text, DWORD length) {
    ChangeCase({text, length}, u'A', towlower_l);
    return length;
}

static const Export exports[] = {{"CharLowerBuffW", CharLowerBuffW}};
extern const ExportTable letterCaseExports{"user32.dll", exports};

}  // namespace win
