#include <algorithm>
#include <deque>
#include <mutex>
#include <optional>

#include "desktop.h"
#include "gdi.h"
#include "kernel.h"
#include "modules.h"
#include "typing.h"
#include "winsock.h"

namespace win {

namespace {

struct Timer {
    HWND window;
    uintptr_t id;
    DWORD period;
    DWORD due;
    TIMERPROC procedure;
};

std::mutex queueLock;
std::deque<MSG> queue;
std::optional<int> exitCode;
std::vector<Timer> timers;

struct Filter {
    HWND window;
    UINT first, last;

    bool Passes(const MSG& message) const {
        const bool ofWindow = !window || message.hwnd == (window == threadMessagesOnly ? nullptr : window);
        return ofWindow && (last == 0 || (message.message >= first && message.message <= last));
    }
};

bool TakePosted(const Filter& filter, bool remove, MSG& message) {
    const std::lock_guard guard(queueLock);
    const auto found = std::ranges::find_if(queue, [&](const MSG& each) { return filter.Passes(each); });
    if (found == queue.end()) return false;
    message = *found;
    if (remove) queue.erase(found);
    return true;
}

// Messages that stand for a state, and come when nothing else does.
bool TakeQuit(const Filter& filter, bool remove, MSG& message) {
    if (!exitCode) return false;
    message = {nullptr, WM_QUIT, static_cast<WPARAM>(*exitCode), 0};
    if (!filter.Passes(message)) return false;
    if (remove) exitCode.reset();
    return true;
}

bool TakePaint(const Filter& filter, MSG& message) {
    for (const auto& window : Windows()) {
        message = {window.get(), WM_PAINT, 0, 0};
        if (window->needsPaint && filter.Passes(message)) return true;
    }
    return false;
}

bool TakeTimer(const Filter& filter, bool remove, MSG& message) {
    const DWORD now = timeGetTime();
    for (Timer& timer : timers) {
        message = {timer.window, WM_TIMER, timer.id, reinterpret_cast<LPARAM>(timer.procedure)};
        if (static_cast<int32_t>(now - timer.due) < 0 || !filter.Passes(message)) continue;
        if (remove) timer.due = now + timer.period;
        return true;
    }
    return false;
}

}  // namespace

LRESULT Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return IsAlive(window) && window->windowClass ? window->windowClass->procedure(window, message, wParam, lParam) : 0;
}

void ForgetMessages(HWND window) {
    const std::lock_guard guard(queueLock);
    std::erase_if(queue, [&](const MSG& message) { return message.hwnd == window; });
    std::erase_if(timers, [&](const Timer& timer) { return timer.window == window; });
}

LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return Send(window, message, wParam, lParam);
}

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const std::lock_guard guard(queueLock);
    queue.push_back({window, message, wParam, lParam});
    return true;
}

void PostQuitMessage(int code) { exitCode = code; }

BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT flags) {
    if (!IsDesktopThread()) return false;
    const Filter filter{window, first, last};
    const bool remove = flags & PM_REMOVE;
    if (TakePosted(filter, remove, *message)) return true;
    TakeDesktopEvents();
    PostSocketEvents();
    return TakePosted(filter, remove, *message) || TakeQuit(filter, remove, *message) || TakePaint(filter, *message) ||
           TakeTimer(filter, remove, *message);
}

// The characters are in the queue already, each behind its key.
BOOL TranslateMessage(const MSG* message) {
    if (message->message == WM_KEYDOWN && message->wParam == VK_PROCESSKEY) RunCompositionStep(message->hwnd);
    return message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN;
}

LRESULT DispatchMessageW(const MSG* message) {
    if (message->message == WM_TIMER && message->lParam) {
        const auto procedure = reinterpret_cast<TIMERPROC>(message->lParam);
        procedure(message->hwnd, WM_TIMER, message->wParam, timeGetTime());
        return 0;
    }
    return Send(message->hwnd, message->message, message->wParam, message->lParam);
}

BOOL IsDialogMessageW(HWND dialog, MSG* message) {
    if (message->hwnd != dialog) return false;
    DispatchMessageW(message);
    return true;
}

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM, LPARAM lParam) {
    if (!IsOwn(window)) return 0;
    switch (message) {
        case WM_CLOSE:
            DestroyWindow(window);
            return 0;
        case WM_PAINT:
            window->needsPaint = false;
            return 0;
        case WM_NCHITTEST:
            return HTCLIENT;
        case WM_SETCURSOR:
            if (LOWORD(lParam) != HTCLIENT) {
                SetCursor(LoadCursorW(nullptr, IDC_ARROW));
            } else if (window->windowClass->cursor) {
                SetCursor(window->windowClass->cursor);
            }
            return 0;
        default:
            return 0;
    }
}

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TIMERPROC procedure) {
    if (!IsOwn(window)) return 0;
    KillTimer(window, id);
    timers.push_back({window, id, milliseconds, timeGetTime() + milliseconds, procedure});
    return id;
}

BOOL KillTimer(HWND window, uintptr_t id) {
    return std::erase_if(timers, [&](const Timer& timer) { return timer.window == window && timer.id == id; }) > 0;
}

BOOL UpdateWindow(HWND window) {
    if (IsOwn(window) && window->needsPaint) Send(window, WM_PAINT);
    return true;
}

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    *paint = {};
    if (!IsOwn(window)) return nullptr;
    window->needsPaint = false;
    window->canvas->Expose();
    GetClientRect(window, &paint->rcPaint);
    return paint->hdc = GetDC(window);
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint) { return ReleaseDC(window, paint->hdc); }

static const Export exports[] = {
    {"BeginPaint", BeginPaint},
    {"DefWindowProcW", DefWindowProcW},
    {"DispatchMessageW", DispatchMessageW},
    {"EndPaint", EndPaint},
    {"IsDialogMessageW", IsDialogMessageW},
    {"KillTimer", KillTimer},
    {"PeekMessageW", PeekMessageW},
    {"PostMessageW", PostMessageW},
    {"PostQuitMessage", PostQuitMessage},
    {"SendMessageW", SendMessageW},
    {"SetTimer", SetTimer},
    {"TranslateMessage", TranslateMessage},
    {"UpdateWindow", UpdateWindow},
};
extern const ExportTable messageExports{"user32.dll", exports};

}  // namespace win
