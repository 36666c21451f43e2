#include <algorithm>

#include "QzChar.h"
#include "QzFontWin.h"

// The names of the installed families.
namespace qz {

namespace {

struct FontNameEnumContext {
    bool japaneseOnly = false;
    size_t maximum = 0;  // 0: all
    std::vector<std::u16string> names;
};

bool IsJapaneseOutlineFont(const win::ENUMLOGFONTEXW& font, win::DWORD type) {
    const std::u16string_view script = font.elfScript;
    return type & win::TRUETYPE_FONTTYPE && (script == u"日本語" || script == u"日文");
}

// Leaves out the faces for vertical text. Gives 0 when it has enough.
int FontFamilyListProc(const win::ENUMLOGFONTEXW* font, const win::TEXTMETRICW*, win::DWORD type,
                       win::LPARAM parameter) {
    auto& list = *reinterpret_cast<FontNameEnumContext*>(parameter);
    const std::u16string_view name = font->elfFullName;
    if (name.starts_with(u'@') || (list.japaneseOnly && !IsJapaneseOutlineFont(*font, type))) return 1;
    if (std::ranges::find(list.names, name) == list.names.end()) list.names.emplace_back(name);
    return list.names.size() != list.maximum;
}

std::vector<std::u16string> EnumPlatformFontFamilies(FontNameEnumContext list, std::u16string_view face, int charSet) {
    win::LOGFONTW filter{.lfCharSet = WindowsCharSetOf(charSet)};
    face.copy(filter.lfFaceName, win::LF_FACESIZE - 1);
    const win::HDC screen = WinApi().GetDC(nullptr);
    WinEnumFontFamiliesEx(screen, &filter, FontFamilyListProc, reinterpret_cast<win::LPARAM>(&list), 0);
    WinApi().ReleaseDC(nullptr, screen);
    return std::move(list.names);
}

}  // namespace

std::vector<std::u16string> EnumFontNamesOfFace(std::u16string_view face, int charSet) {
    return EnumPlatformFontFamilies({}, face, charSet);
}

std::vector<std::string> EnumFontName(const FontNameFilter& filter) {
    const FontNameEnumContext list{filter.japaneseOnly, static_cast<size_t>(std::max(filter.maximum, 0))};
    std::vector<std::string> names;
    for (const std::u16string& name : EnumPlatformFontFamilies(list, NarrowToWide(filter.face), filter.charSet)) {
        names.push_back(WideToNarrow(name));
    }
    return names;
}

bool CheckFontNameInstalled(const char* name, int charSet) {
    return !EnumFontName({.face = name ? name : "", .charSet = charSet, .maximum = 1}).empty();
}

}  // namespace qz
