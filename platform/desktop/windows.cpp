#include <algorithm>
#include <csignal>
#include <list>
#include <string_view>
#include <utility>

#include "desktop.h"
#include "failures.h"
#include "kernel.h"
#include "modules.h"
#include "opengl_window.h"
#include "presses.h"
#include "testing.h"
#include "testing_desktop.h"
#include "unicode.h"
#include "x_library.h"

// Window classes, and windows from their creation to their end.
namespace win {

namespace {

DWORD desktopThread = 0;
std::list<WindowClass> classes;
// Those that are left at the end of the process stay open: their graphics driver may have ended before them.
auto& windows = *new std::vector<std::unique_ptr<Window>>;

auto FindClass(std::u16string_view name) { return std::ranges::find(classes, name, &WindowClass::name); }

bool OpenRealWindow(Window& window, const char16_t* title) {
    const RECT client = window.Client();
    const SIZE size = {client.right - client.left, client.bottom - client.top};
    window.toldPlace = {{client.left, client.top}, size};
    const std::string name = Utf16ToUtf8(title);
    const SDL_Rect area = {client.left, client.top, std::max(size.cx, 1), std::max(size.cy, 1)};
    // A plain window can't take a context later on.
    if (MayLoadOpenGl()) window.native = CreateOpenGlWindow(name.c_str(), area);
    if (!window.native)
        window.native = SDL_CreateWindow(name.c_str(), area.x, area.y, area.w, area.h, SDL_WINDOW_HIDDEN);
    if (!window.native) return false;
    window.canvas = MakeCanvas(window.native);
    ShowTitle(window.native, name);
    // Nobody sees the windows of a program without a screen, so other programs don't find them either.
    if (HasScreen()) window.sharedName = std::make_unique<SharedName>(window.className);
    Arrange(window);
    window.seenSize = size;
    ShowIcon(window);
    return true;
}

// SDL closes the window when the program is asked to end, but not when its terminal goes.
void EndWithTerminal() {
    struct sigaction hangup;
    sigaction(SIGHUP, nullptr, &hangup);
    if (hangup.sa_handler == SIG_DFL) std::signal(SIGHUP, [](int) { std::raise(SIGTERM); });
}

}  // namespace

Window::~Window() {
    canvas.reset();
    if (native) DestroyNative(native);
}

Canvas& Window::ClientCanvas() {
    const RECT client = Client();
    canvas->client = {client.right - client.left, client.bottom - client.top};
    return *canvas;
}

bool StartDesktop() {
    if (desktopThread) return true;
    SDL_SetHint(SDL_HINT_APP_NAME, program_invocation_short_name);  // by which the desktop lists what keeps it awake
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
    // Unasked, SDL would go on without a screen. Wayland can't run without this folder, and complains aloud.
    const char* drivers = SDL_getenv("XDG_RUNTIME_DIR") ? "x11,wayland,KMSDRM" : "x11,KMSDRM";
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, drivers, SDL_HINT_DEFAULT);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    EndWithTerminal();
    PassOverXErrors();
    SDL_EventState(SDL_DROPFILE, SDL_DISABLE);
    SDL_StopTextInput();  // until a window has a caret
    desktopThread = GetCurrentThreadId();
    return true;
}

void testing::CloseDesktop() {
    if (!windows.empty() || !std::exchange(desktopThread, 0)) return;
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    SetMonitors({});
}

bool HasScreen() {
    const char* driver = SDL_GetCurrentVideoDriver();
    return driver && std::string_view(driver) != "dummy" && std::string_view(driver) != "offscreen";
}

bool IsDesktopThread() { return desktopThread == GetCurrentThreadId(); }

const std::vector<std::unique_ptr<Window>>& Windows() { return windows; }

bool IsAlive(HWND window) {
    return std::ranges::any_of(windows, [&](const auto& each) { return each.get() == window; });
}

BOOL IsWindow(HWND window) { return IsAlive(window); }

bool IsOwn(HWND window) { return IsAlive(window) && window->native; }

std::vector<HWND> ChildrenOf(HWND window) {
    std::vector<HWND> children;
    for (const auto& each : windows) {
        if (each->parent == window) children.push_back(each.get());
    }
    return children;
}

WORD RegisterClassExW(const WNDCLASSEXW* wanted) {
    if (MustFail("RegisterClassExW") || FindClass(wanted->lpszClassName) != classes.end()) return 0;
    classes.push_back({wanted->lpszClassName, wanted->lpfnWndProc, wanted->hIcon, wanted->hCursor});
    return 1;
}

BOOL UnregisterClassW(const char16_t* name, HMODULE) {
    const auto found = FindClass(name);
    const auto isOf = [&](const auto& window) { return window->windowClass == &*found; };
    if (found == classes.end() || std::ranges::any_of(windows, isOf)) return false;
    classes.erase(found);
    return true;
}

uintptr_t SetClassLongW(HWND window, int, LPARAM icon) {
    if (!IsOwn(window)) return 0;
    const HICON before = std::exchange(window->windowClass->icon, reinterpret_cast<HICON>(icon));
    ShowIcon(*window);
    return reinterpret_cast<uintptr_t>(before);
}

HWND CreateWindowExW(DWORD extendedStyle, const char16_t* className, const char16_t* title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HMENU, HMODULE, void* data) {
    const auto windowClass = FindClass(className);
    if (MustFail("CreateWindowExW") || windowClass == classes.end() || !StartDesktop()) return nullptr;

    auto created = std::make_unique<Window>();
    created->windowClass = &*windowClass;
    created->className = className;
    created->style = style;
    created->extendedStyle = extendedStyle;
    created->outer = {x, y, x + width, y + height};
    if (style & WS_CHILD) {
        if (!IsOwn(parent)) return nullptr;
        created->parent = parent;
        created->active = false;
    } else if (!OpenRealWindow(*created, title)) {
        return nullptr;
    }

    const HWND window = windows.emplace_back(std::move(created)).get();
    ForgetMessages(window);  // those to an earlier window that stood at the same address
    Send(window, WM_CREATE, 0, reinterpret_cast<LPARAM>(data));
    return IsAlive(window) ? window : nullptr;
}

BOOL DestroyWindow(HWND window) {
    if (!IsAlive(window) || !window->windowClass || std::exchange(window->ending, true)) return false;
    Send(window, WM_DESTROY);
    for (const HWND child : ChildrenOf(window)) DestroyWindow(child);
    ForgetMessages(window);
    ReleaseAllPresses();
    std::erase_if(windows, [&](const auto& each) { return each.get() == window; });
    return true;
}

HWND FindWindowW(const char16_t* className, const char16_t*) {
    for (const auto& window : windows) {
        if (window->className == className) return window.get();
    }
    static Window elsewhere;
    return StartDesktop() && HasScreen() && SharedName::IsHeld(className) ? &elsewhere : nullptr;
}

BOOL ShowWindow(HWND window, int command) {
    if (!IsOwn(window)) return false;
    if (command == SW_MINIMIZE) {
        SDL_MinimizeWindow(window->native);
        window->state = window->eventState = SIZE_MINIMIZED;
    } else {
        ShowNative(window->native);
        window->style |= WS_VISIBLE;
        window->needsPaint = true;
        if (command == SW_SHOW) return true;  // a frame that was changed before counts once the window is placed
    }
    if (command == SW_SHOWMAXIMIZED) {
        SDL_MaximizeWindow(window->native);
        window->state = window->eventState = SIZE_MAXIMIZED;
    }
    TellPlace(window);
    return true;
}

BOOL BringWindowToTop(HWND window) {
    if (!IsOwn(window)) return false;
    SDL_RaiseWindow(window->native);
    return true;
}

BOOL SetForegroundWindow(HWND window) { return BringWindowToTop(window); }

HWND GetDesktopWindow() {
    static char desktop;
    return reinterpret_cast<HWND>(&desktop);
}

HWND GetForegroundWindow() {
    const auto active = std::ranges::find_if(windows, [](const auto& window) { return window->active; });
    return active == windows.end() ? nullptr : active->get();
}

HWND SetActiveWindow(HWND window) {
    const HWND before = GetForegroundWindow();
    BringWindowToTop(window);
    return before;
}

DWORD GetWindowThreadProcessId(HWND, DWORD*) { return desktopThread; }

BOOL AttachThreadInput(DWORD, DWORD, BOOL) { return true; }

static DWORD& StyleOf(HWND window, int index) { return index == GWL_EXSTYLE ? window->extendedStyle : window->style; }

LONG GetWindowLongW(HWND window, int index) { return IsAlive(window) ? static_cast<LONG>(StyleOf(window, index)) : 0; }

LONG SetWindowLongW(HWND window, int index, LONG value) {
    if (!IsOwn(window)) return 0;
    const auto style = static_cast<DWORD>(value);
    if (index == GWL_STYLE && window->state == SIZE_MAXIMIZED && !(style & WS_MAXIMIZE)) {
        SDL_MaximizeWindow(window->native);  // SDL may have missed it, and restores only what it knows as maximised
        SDL_RestoreWindow(window->native);
        window->state = window->eventState = SIZE_RESTORED;
    }
    return static_cast<LONG>(std::exchange(StyleOf(window, index), style));
}

BOOL SetWindowTextW(HWND window, const char16_t* title) {
    if (!IsOwn(window)) return false;
    ShowTitle(window->native, Utf16ToUtf8(title));
    return true;
}

BOOL SystemParametersInfoW(UINT action, UINT value, void* pointer, UINT) {
    switch (action) {
        case SPI_SETSCREENSAVEACTIVE:
            if (!StartDesktop()) return false;
            value ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver();
            return true;
        case SPI_GETFOREGROUNDLOCKTIMEOUT:
            *static_cast<DWORD*>(pointer) = 0;
            return true;
        default:
            return action == SPI_SETFOREGROUNDLOCKTIMEOUT;
    }
}

void testing::AddForeignWindow(std::u16string_view className, const RECT& outer) {
    std::erase_if(windows, [&](const auto& each) { return !each->windowClass && each->className == className; });
    auto window = std::make_unique<Window>();
    window->className = className;
    window->outer = outer;
    window->active = false;
    windows.push_back(std::move(window));
}

SDL_Window* testing::NativeWindow(HWND window) { return window->native; }

static const Export exports[] = {
    {"AttachThreadInput", AttachThreadInput},
    {"BringWindowToTop", BringWindowToTop},
    {"CreateWindowExW", CreateWindowExW},
    {"DestroyWindow", DestroyWindow},
    {"FindWindowW", FindWindowW},
    {"GetDesktopWindow", GetDesktopWindow},
    {"GetForegroundWindow", GetForegroundWindow},
    {"GetWindowLongW", GetWindowLongW},
    {"GetWindowThreadProcessId", GetWindowThreadProcessId},
    {"IsWindow", IsWindow},
    {"RegisterClassExW", RegisterClassExW},
    {"SetActiveWindow", SetActiveWindow},
    {"SetClassLongW", SetClassLongW},
    {"SetForegroundWindow", SetForegroundWindow},
    {"SetWindowLongW", SetWindowLongW},
    {"SetWindowTextW", SetWindowTextW},
    {"ShowWindow", ShowWindow},
    {"SystemParametersInfoW", SystemParametersInfoW},
    {"UnregisterClassW", UnregisterClassW},
};
extern const ExportTable windowExports{"user32.dll", exports};

}  // namespace win
