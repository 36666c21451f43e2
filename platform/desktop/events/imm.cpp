#include "imm.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <utility>

#include "desktop.h"
#include "modules.h"
#include "presses.h"
#include "typing.h"
#include "unicode.h"

namespace win {

namespace {

struct Composition {
    std::u16string text;
    DWORD cursor = 0, targetEnd = 0;  // what lies between them is being converted
    std::u16string result;
};

}  // namespace

// The program has one.
struct InputContext {
    bool enabled = true, associated = true, open = false;
    HWND window = nullptr;  // where text was typed last
    Composition composition;
    std::deque<Composition> steps;

    bool IsInUse() const { return enabled && associated; }
};

namespace {

InputContext ime;
HWND caretWindow = nullptr;
std::optional<POINT> caretPlace;

void QueueStep(HWND window, Composition step) {
    ime.steps.push_back(std::move(step));
    PostMessageW(window, WM_KEYDOWN, VK_PROCESSKEY, 0);
}

void CancelComposition() {
    ime.steps.clear();
    if (std::exchange(ime.composition, {}).text.empty()) return;
    SDL_ClearComposition();
    Send(ime.window, WM_IME_ENDCOMPOSITION);
}

DWORD UnitsOfCharacters(std::u16string_view text, int64_t characters) {
    size_t units = 0;
    for (; characters > 0 && units < text.size(); --characters) units += (text[units] & 0xFC00) == 0xD800 ? 2 : 1;
    return static_cast<DWORD>(std::min(units, text.size()));
}

template <class Range>
LONG CopyOut(const Range& values, void* buffer, DWORD size) {
    const size_t bytes = values.size() * sizeof values[0];
    if (!buffer || bytes == 0) return static_cast<LONG>(bytes);
    const size_t copied = std::min<size_t>(bytes, size);
    std::memcpy(buffer, values.data(), copied);
    return static_cast<LONG>(copied);
}

}  // namespace

// What a composition ended as, when a key that types has ended it, as with Korean. SDL tells of the key's own character
// first, and some input methods send the text a moment later.
static std::u16string TakeFinishedText() {
    constexpr int longestWait = 30;  // in milliseconds
    for (int waited = 0; waited < longestWait; ++waited) {
        SDL_Event next;
        SDL_PumpEvents();
        const bool any = SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_TEXTINPUT, SDL_TEXTINPUT) == 1;
        if (any && !(next.text.text[0] & 0x80)) break;
        if (any && SDL_PeepEvents(&next, 1, SDL_GETEVENT, SDL_TEXTINPUT, SDL_TEXTINPUT) == 1) {
            return Utf8ToUtf16(next.text.text);
        }
        SDL_Delay(1);
    }
    return {};
}

void TakeText(HWND window, const char* text) {
    const std::u16string units = Utf8ToUtf16(text);
    if (ime.IsInUse()) {
        const bool composing = !(ime.steps.empty() ? ime.composition : ime.steps.back()).text.empty();
        const bool isPlainKey = units.size() == 1 && units[0] < 0x80;
        if (composing && isPlainKey) {
            if (const std::u16string finished = TakeFinishedText(); !finished.empty()) {
                QueueStep(window, {.result = finished});
            }
        }
        return QueueStep(window, {.result = units});
    }
    for (const char16_t unit : units) PostMessageW(window, WM_CHAR, unit, 0);
}

void TakeComposition(HWND window, const char* text, int start, int length) {
    if (!ime.IsInUse()) return;
    Composition step{.text = Utf8ToUtf16(text)};
    const int64_t cursor = start < 0 ? INT32_MAX : start;
    step.cursor = UnitsOfCharacters(step.text, cursor);
    step.targetEnd = UnitsOfCharacters(step.text, cursor + std::max(length, 0));
    ime.window = window;
    // While it composes, an input method may swallow the release of a key.
    const Composition& before = ime.steps.empty() ? ime.composition : ime.steps.back();
    if (before.text.empty() && !step.text.empty()) ReleaseAllPresses();
    // The desktop doesn't say when its input method opens, but one that composes is open.
    if (!step.text.empty()) ImmSetOpenStatus(&ime, true);
    QueueStep(window, std::move(step));
}

void RunCompositionStep(HWND window) {
    if (ime.steps.empty()) return;
    const bool wasComposing = !ime.composition.text.empty();
    ime.composition = std::move(ime.steps.front());
    ime.steps.pop_front();
    const bool composing = !ime.composition.text.empty();
    const DWORD result = ime.composition.result.empty() ? 0 : GCS_RESULTSTR;
    if (composing && !wasComposing) Send(window, WM_IME_STARTCOMPOSITION);
    Send(window, WM_IME_COMPOSITION, 0, GCS_COMPSTR | GCS_COMPATTR | GCS_COMPCLAUSE | GCS_CURSORPOS | result);
    if (wasComposing && !composing) Send(window, WM_IME_ENDCOMPOSITION);
}

BOOL CreateCaret(HWND window, HGDIOBJ, int, int) {
    if (!IsOwn(window)) return false;
    caretPlace.reset();
    if (std::exchange(caretWindow, window) != window) SDL_StartTextInput();
    return true;
}

BOOL SetCaretPos(int x, int y) {
    if (!IsOwn(caretWindow)) return false;
    if (std::exchange(caretPlace, POINT{x, y}) == POINT{x, y}) return true;
    const RECT client = caretWindow->Client();
    const POINT caret = InRealWindow(*caretWindow, {client.left + x, client.top + y});
    SDL_Rect place = {caret.x, caret.y, 1, 1};
    SDL_SetTextInputRect(&place);
    return true;
}

BOOL DestroyCaret() {
    if (!std::exchange(caretWindow, nullptr)) return false;
    CancelComposition();
    SDL_StopTextInput();
    return true;
}

BOOL WINNLSEnableIME(HWND, BOOL enable) {
    if (!enable) {
        CancelComposition();
        ime.open = false;
    }
    return std::exchange(ime.enabled, enable);
}

HIMC ImmAssociateContext(HWND window, HIMC context) {
    const HIMC before = ImmGetContext(window);
    if (!context) CancelComposition();
    ime.associated = context != nullptr;
    return before;
}

HIMC ImmGetContext(HWND) { return ime.associated ? &ime : nullptr; }
BOOL ImmReleaseContext(HWND, HIMC) { return true; }
BOOL ImmGetOpenStatus(HIMC context) { return context && context->open; }

BOOL ImmSetOpenStatus(HIMC context, BOOL open) {
    if (!context) return false;
    if (std::exchange(context->open, open) != static_cast<bool>(open)) {
        PostMessageW(context->window, WM_IME_NOTIFY, IMN_SETOPENSTATUS, 0);
    }
    return true;
}

LONG ImmGetCompositionStringW(HIMC context, DWORD what, void* buffer, DWORD size) {
    if (!context) return -1;
    const auto& [text, cursor, targetEnd, result] = context->composition;
    switch (what) {
        case GCS_COMPSTR:
            return CopyOut(text, buffer, size);
        case GCS_RESULTSTR:
            return CopyOut(result, buffer, size);
        case GCS_CURSORPOS:
            return static_cast<LONG>(cursor);
        case GCS_COMPATTR: {
            std::vector<BYTE> attributes(text.size(), ATTR_INPUT);
            std::fill(attributes.begin() + cursor, attributes.begin() + targetEnd, ATTR_TARGET_CONVERTED);
            return CopyOut(attributes, buffer, size);
        }
        case GCS_COMPCLAUSE: {
            std::vector<DWORD> borders = {0, static_cast<DWORD>(text.size())};
            if (targetEnd > cursor) borders.insert(borders.begin() + 1, {cursor, targetEnd});
            borders.erase(std::unique(borders.begin(), borders.end()), borders.end());
            return CopyOut(borders, buffer, size);
        }
        default:
            return -1;
    }
}

BOOL ImmSetCompositionStringW(HIMC, DWORD, void*, DWORD, void*, DWORD) { return false; }
DWORD ImmGetCandidateListW(HIMC, DWORD, CANDIDATELIST*, DWORD) { return 0; }

BOOL ImmNotifyIME(HIMC context, DWORD action, DWORD index, DWORD) {
    if (!context || action != NI_COMPOSITIONSTR || index != CPS_CANCEL) return false;
    CancelComposition();
    return true;
}

static const Export user32[] = {
    {"CreateCaret", CreateCaret},
    {"DestroyCaret", DestroyCaret},
    {"SetCaretPos", SetCaretPos},
    {"WINNLSEnableIME", WINNLSEnableIME},
};
extern const ExportTable caretExports{"user32.dll", user32};

static const Export imm32[] = {
    {"ImmAssociateContext", ImmAssociateContext},
    {"ImmGetCandidateListW", ImmGetCandidateListW},
    {"ImmGetCompositionStringW", ImmGetCompositionStringW},
    {"ImmGetContext", ImmGetContext},
    {"ImmGetOpenStatus", ImmGetOpenStatus},
    {"ImmNotifyIME", ImmNotifyIME},
    {"ImmReleaseContext", ImmReleaseContext},
    {"ImmSetCompositionStringW", ImmSetCompositionStringW},
    {"ImmSetOpenStatus", ImmSetOpenStatus},
};
extern const ExportTable immExports{"imm32.dll", imm32};

}  // namespace win
