#include <cstring>
#include <string_view>
#include <utility>

#include "desktop.h"
#include "failures.h"
#include "kernel.h"
#include "modules.h"
#include "unicode.h"

// The desktop's clipboard, for text.
namespace win {

namespace {

bool isOpen = false;
HGLOBAL data = nullptr;  // what was given or taken since the clipboard was opened

void KeepData(HGLOBAL block) {
    GlobalFree(data);
    data = block;
}

}  // namespace

BOOL OpenClipboard(HWND) {
    if (isOpen || MustFail("OpenClipboard") || !StartDesktop()) return false;
    return isOpen = true;
}

BOOL CloseClipboard() {
    KeepData(nullptr);
    return std::exchange(isOpen, false);
}

BOOL EmptyClipboard() { return isOpen && SDL_SetClipboardText("") == 0; }

BOOL IsClipboardFormatAvailable(UINT format) { return format == CF_UNICODETEXT && SDL_HasClipboardText(); }

HANDLE GetClipboardData(UINT format) {
    if (!isOpen || !IsClipboardFormatAvailable(format)) return nullptr;
    char* utf8 = SDL_GetClipboardText();
    const std::u16string text = Utf8ToUtf16(utf8);
    SDL_free(utf8);
    const size_t size = (text.size() + 1) * sizeof(char16_t);
    KeepData(GlobalAlloc(0, size));
    if (data) std::memcpy(data, text.c_str(), size);
    return data;
}

HANDLE SetClipboardData(UINT format, HANDLE block) {
    if (!isOpen || format != CF_UNICODETEXT || MustFail("SetClipboardData")) return nullptr;
    const std::u16string_view whole(static_cast<const char16_t*>(block), GlobalSize(block) / sizeof(char16_t));
    if (SDL_SetClipboardText(Utf16ToUtf8(whole.substr(0, whole.find(u'\0'))).c_str()) != 0) return nullptr;
    KeepData(block);
    return block;
}

static const Export exports[] = {
    {"CloseClipboard", CloseClipboard},     {"EmptyClipboard", EmptyClipboard},
    {"GetClipboardData", GetClipboardData}, {"IsClipboardFormatAvailable", IsClipboardFormatAvailable},
    {"OpenClipboard", OpenClipboard},       {"SetClipboardData", SetClipboardData},
};
extern const ExportTable clipboardExports{"user32.dll", exports};

}  // namespace win
