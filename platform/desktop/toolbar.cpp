#include <algorithm>
#include <map>

#include "controls.h"
#include "desktop.h"
#include "modules.h"

// The window class of toolbars.
namespace win {

namespace {

constexpr SIZE aroundPicture = {7, 13};  // what a button is wider, and the bar higher
constexpr int separatorWidth = 8;

struct Toolbar {
    HBITMAP bitmap = nullptr;
    SIZE picture = {16, 15};
    bool takesButtons = false;
    std::vector<TBBUTTON> buttons;
};
std::map<HWND, Toolbar> toolbars;

void FitToParent(HWND window, const Toolbar& bar) {
    const RECT room = window->parent->Client();
    window->outer = {room.left, room.top, room.right, room.top + bar.picture.cy + aroundPicture.cy};
}

const TBBUTTON* ButtonAt(const Toolbar& bar, int x) {
    for (const TBBUTTON& button : bar.buttons) {
        const bool separates = button.fsStyle & TBSTYLE_SEP;
        x -= separates ? separatorWidth : bar.picture.cx + aroundPicture.cx;
        if (x < 0) return separates ? nullptr : &button;
    }
    return nullptr;
}

LRESULT ToolbarProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (!window->parent) return 0;
    Toolbar& bar = toolbars[window];
    switch (message) {
        case WM_CLOSE:
            return DestroyWindow(window);
        case WM_DESTROY:
            return static_cast<LRESULT>(toolbars.erase(window));
        case TB_SETBITMAPSIZE:
            bar.picture = {LOWORD(lParam), HIWORD(lParam)};
            [[fallthrough]];
        case WM_CREATE:
        case WM_SIZE:
            FitToParent(window, bar);
            return true;
        case TB_BUTTONSTRUCTSIZE:
            return bar.takesButtons = wParam == sizeof(TBBUTTON);
        case TB_ADDBITMAP:
            bar.bitmap = reinterpret_cast<const TBADDBITMAP*>(lParam)->nID;
            return 0;
        case TB_REPLACEBITMAP: {
            const auto* change = reinterpret_cast<const TBREPLACEBITMAP*>(lParam);
            if (change->nIDOld != bar.bitmap) return false;
            bar.bitmap = change->nIDNew;
            return true;
        }
        case TB_ADDBUTTONSW: {
            const auto* first = reinterpret_cast<const TBBUTTON*>(lParam);
            if (bar.takesButtons) bar.buttons.insert(bar.buttons.end(), first, first + wParam);
            return bar.takesButtons;
        }
        case TB_DELETEBUTTON:
            if (wParam >= bar.buttons.size()) return false;
            bar.buttons.erase(bar.buttons.begin() + static_cast<ptrdiff_t>(wParam));
            return true;
        case TB_BUTTONCOUNT:
            return std::ssize(bar.buttons);
        case WM_LBUTTONUP:
            if (const TBBUTTON* button = ButtonAt(bar, LOWORD(lParam))) {
                Send(window->parent, WM_COMMAND, LOWORD(button->idCommand), reinterpret_cast<LPARAM>(window));
            }
            return 0;
        default:
            return 0;
    }
}

}  // namespace

void InitCommonControls() {
    const WNDCLASSEXW windowClass = {.lpfnWndProc = ToolbarProc, .lpszClassName = TOOLBARCLASSNAMEW};
    RegisterClassExW(&windowClass);
}

static const Export exports[] = {{"InitCommonControls", InitCommonControls}};
extern const ExportTable toolbarExports{"comctl32.dll", exports};

}  // namespace win
