#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "QzWinAPI.h"
#include "QzWindow.h"

namespace qz {

// The input context of the main window, for as long as this lives. Null when the window or the system has none.
class ImeContext {
public:
    ImeContext() : context_(WinApi().ImmGetContext ? WinApi().ImmGetContext(GetMainWindowHandle()) : nullptr) {}
    ~ImeContext() {
        if (context_) WinApi().ImmReleaseContext(GetMainWindowHandle(), context_);
    }
    ImeContext(const ImeContext&) = delete;
    ImeContext& operator=(const ImeContext&) = delete;

    operator win::HIMC() const { return context_; }

    // A part of the composition, by its GCS flag.
    template <class Element>
    std::vector<Element> Read(win::DWORD what, size_t most) const {
        std::vector<Element> values(most);
        const win::LONG bytes =
            WinApi().ImmGetCompositionStringW(context_, what, values.data(), most * sizeof(Element));
        values.resize(std::min(std::max(bytes, 0) / sizeof(Element), most));
        return values;
    }

    std::u16string ReadText(win::DWORD what) const {
        constexpr size_t longestText = 512;
        const std::vector<char16_t> units = Read<char16_t>(what, longestText);
        return {units.begin(), std::ranges::find(units, 0)};
    }

    void CancelComposition() const { WinApi().ImmNotifyIME(context_, win::NI_COMPOSITIONSTR, win::CPS_CANCEL, 0); }

private:
    const win::HIMC context_;
};

}  // namespace qz
