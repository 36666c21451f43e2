/*
 * Exchanges UTF-16 text with the Windows clipboard, which a scoped object holds open during each
 * transfer. Reading copies the text out before the clipboard closes; writing hands over a memory
 * block.
 */
#include <algorithm>

#include "QzSystem.h"
#include "QzWinAPI.h"
#include "QzWindow.h"

// Text to and from the clipboard.
namespace qz {

namespace {

// The clipboard, for as long as it lives.
class OpenClipboard {
public:
    OpenClipboard() : isOpen_(WinApi().OpenClipboard(GetMainWindowHandle())) {}
    ~OpenClipboard() {
        if (isOpen_) WinApi().CloseClipboard();
    }
    OpenClipboard(const OpenClipboard&) = delete;
    OpenClipboard& operator=(const OpenClipboard&) = delete;
    explicit operator bool() const { return isOpen_; }

private:
    const bool isOpen_;
};

}  // namespace

std::optional<std::u16string> GetClipboardText() {
    const OpenClipboard clipboard;
    if (!clipboard || !WinApi().IsClipboardFormatAvailable(win::CF_UNICODETEXT)) return std::nullopt;
    const win::HANDLE block = WinApi().GetClipboardData(win::CF_UNICODETEXT);
    const auto* units = block ? static_cast<const char16_t*>(WinApi().GlobalLock(block)) : nullptr;
    if (!units) return std::nullopt;
    // Another program's text may lack its terminator.
    std::u16string text(units, WinApi().GlobalSize(block) / sizeof(char16_t));
    WinApi().GlobalUnlock(block);
    // Cuts at the first terminator. Without one, find gives npos and the minimum keeps the full
    // size.
    text.resize(std::min(text.find(u'\0'), text.size()));
    return text;
}

int SetClipboardText(std::u16string_view text) {
    // Fixed memory needs no locking, as its handle is the pointer itself. The extra unit is for
    // the terminator.
    const win::HGLOBAL block = WinApi().GlobalAlloc(win::GMEM_FIXED, (text.size() + 1) * sizeof(char16_t));
    if (!block) return -1;
    auto* units = static_cast<char16_t*>(block);
    units[text.copy(units, text.size())] = u'\0';

    const OpenClipboard clipboard;
    // After success the block belongs to the system and must not be freed here; after a failure it
    // is still ours.
    if (clipboard && WinApi().EmptyClipboard() && WinApi().SetClipboardData(win::CF_UNICODETEXT, block)) return 0;
    WinApi().GlobalFree(block);
    return -1;
}

}  // namespace qz
