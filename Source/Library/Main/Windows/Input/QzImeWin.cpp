#include <utility>

#include "QzIme.h"
#include "QzImeContext.h"
#include "QzKeyInput.h"
#include "QzWindowSystem.h"

// Switches the input method on and off, and tells it what it must know.
namespace qz {

namespace {

struct ImeSwitch {
    bool callerWish = false, fieldWish = false;  // either one enables it
    bool enabled = false;
    bool restartPending = false;
} imeSwitch;

win::HIMC detachedContext = nullptr;

void ApplyImeEnable(bool force = false) {
    const bool wished = imeSwitch.callerWish || imeSwitch.fieldWish;
    const win::HWND window = GetMainWindowHandle();
    if ((std::exchange(imeSwitch.enabled, wished) == wished && !force) || !window) return;
    if (WinApi().WINNLSEnableIME) WinApi().WINNLSEnableIME(window, wished);
    if (const auto associate = WinApi().ImmAssociateContext) {
        if (wished && detachedContext) associate(window, detachedContext);
        if (const win::HIMC context = wished ? nullptr : associate(window, nullptr)) detachedContext = context;
    }
    if (!wished) AbandonImeComposing();
}

}  // namespace

int SetImeRequested(bool on) {
    imeSwitch.callerWish = on;
    ApplyImeEnable();
    return 0;
}

void WishImeForField(bool wish) {
    imeSwitch.fieldWish = wish;
    ApplyImeEnable();
}

void StartIme() {
    imeSwitch = {.callerWish = imeSwitch.callerWish};
    ResetImeState();
    ApplyImeEnable(true);  // the window is new
    StartTextServices();
}

bool IsImeOpen() { return imeSwitch.enabled && imeState.open; }

void CancelImeComposition() {
    if (!GetMainWindowHandle() || !IsImeOpen()) return;
    ForgetImeComposition();
    if (const ImeContext context; context) context.CancelComposition();
}

void RequestImeRestart() { imeSwitch.restartPending = IsImeOpen(); }

void RunPendingImeRestart() {
    if (!std::exchange(imeSwitch.restartPending, false)) return;
    const ImeContext context;
    if (!context) return;
    ForgetImeComposition();
    std::u16string text = context.ReadText(win::GCS_COMPSTR);
    context.CancelComposition();
    WinApi().ImmSetOpenStatus(context, false);
    WinApi().ImmSetOpenStatus(context, true);
    WinApi().ImmSetCompositionStringW(context, win::SCS_SETSTR, text.data(), text.size() * sizeof text[0], nullptr, 0);
}

void TakeTypedText(bool take) {
    if (take) {
        WinApi().CreateCaret(GetMainWindowHandle(), nullptr, 0, 0);
    } else {
        WinApi().DestroyCaret();
    }
}

void TellImeCursor(POINT top, int height) {
    const POINT foot = DrawToScreenCoordinates({top.x, top.y + height});
    const RECT& client = GetClientArea().onScreen;
    WinApi().SetCaretPos(foot.x - client.left, foot.y - client.top);
}

void TellImeCandidatePage(int start, int rows) {
    const ImeContext context;
    if (!context) return;
    WinApi().ImmNotifyIME(context, win::NI_SETCANDIDATE_PAGESIZE, 0, rows);
    WinApi().ImmNotifyIME(context, win::NI_SETCANDIDATE_PAGESTART, 0, start);
}

}  // namespace qz
