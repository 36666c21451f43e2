#include <algorithm>
#include <iterator>

#include "QzIme.h"
#include "QzInputString.h"
#include "QzInputSystem.h"
#include "QzLog.h"
#include "QzMask.h"
#include "QzMenuBar.h"
#include "QzMovieSystem.h"
#include "QzNetwork.h"
#include "QzRect.h"
#include "QzSoundSystem.h"
#include "QzSystemInfo.h"
#include "QzToolbar.h"
#include "QzWindowShape.h"
#include "QzWindowState.h"

// What the library does with the messages of its window.
namespace qz {

namespace {

// What earlier messages have left for later ones.
struct Remembered {
    MouseWheel wheel;
    bool inModalLoop = false;  // the player moves the window or uses its menu
    int lastCharacter = 0, lastCharacterTime = 0;
};
Remembered remembered;

constexpr win::WPARAM systemCommandBits = 0xFFF0;  // the others are for the system itself

// The keys that move about in a text field reach it as control characters.
struct EditKey {
    int key;
    char16_t character;
};
constexpr EditKey editKeys[] = {
    {win::VK_DELETE, editCode::del}, {win::VK_LEFT, editCode::left},    {win::VK_RIGHT, editCode::right},
    {win::VK_UP, editCode::up},      {win::VK_DOWN, editCode::down},    {win::VK_HOME, editCode::home},
    {win::VK_END, editCode::end},    {win::VK_PRIOR, editCode::pageUp}, {win::VK_NEXT, editCode::pageDown},
};
constexpr char16_t textFieldControls[] = {editCode::selectAll, editCode::copy,  editCode::backspace,
                                          editCode::tab,       editCode::enter, editCode::del,
                                          editCode::paste,     editCode::cut,   editCode::escape};

// Newer systems send some characters twice within these milliseconds; the second one is dropped. So is every other
// repeat of a held key on a desktop that repeats it faster.
constexpr int keyEcho = 40, characterEcho = 39;

bool IsRepeated(int character, int milliseconds) {
    const int now = GetMillisecondCount();
    if (GetOsVersionCode() >= osVersion::windows10 && character == remembered.lastCharacter &&
        MillisecondsBetween(remembered.lastCharacterTime, now) <= milliseconds) {
        return true;
    }
    remembered.lastCharacter = character;
    remembered.lastCharacterTime = now;
    return false;
}

void TurnWheel(int& turned, win::WPARAM wParam) {
    const int delta = static_cast<int16_t>(win::HIWORD(wParam));
    const bool turnsBack = (delta < 0 && turned > 0) || (delta > 0 && turned < 0);
    turned = turnsBack ? delta : turned + delta;
}

void LogMouseButton(win::UINT message, win::LPARAM inClient) {
    const RECT& client = GetClientArea().onScreen;
    const auto [x, y] = ScreenToDrawCoordinates({client.left + static_cast<int16_t>(win::LOWORD(inClient)),
                                                 client.top + static_cast<int16_t>(win::HIWORD(inClient))});
    const int button = message <= win::WM_LBUTTONUP   ? mouseButton::left
                       : message <= win::WM_RBUTTONUP ? mouseButton::right
                                                      : mouseButton::middle;
    const bool down =
        message == win::WM_LBUTTONDOWN || message == win::WM_RBUTTONDOWN || message == win::WM_MBUTTONDOWN;
    if (down) LogMouseButtonDown(button, x, y);
    LogMouseButtonEvent(button, x, y, down ? MouseEventKind::Press : MouseEventKind::Release);
}

void HandleDisplayChange(int colorBits) {
    if (IsFittedFullScreen() || GetClientArea().changingMode) return;
    ForgetDisplays();
    if (colorBits == GetScreenColorBits()) return;
    // Software and devices both go on with 16 and 32 bits; nothing draws with others.
    if (colorBits != 24 && colorBits != 8 && HasGraphRestoreHandler()) {
        ResumeSuspendedMovies();
        return;
    }
    AddLogTextUtf16(
        u"復元関数が登録されていないためか画面が24ビットカラー、又は8ビットカラーに変更されたため終了します\n");
    PostWindowClose();
}

void HandleTouch(win::UINT count, win::HTOUCHINPUT report) {
    constexpr int unitsPerPixel = 100;
    if (!WinApi().GetTouchInputInfo) return;
    std::vector<win::TOUCHINPUT> points(count);
    if (count && WinApi().GetTouchInputInfo(report, count, points.data(), sizeof(win::TOUCHINPUT))) {
        std::vector<TouchPoint> touching;
        for (const auto& point : points) {
            if (point.dwFlags & win::TOUCHEVENTF_UP) continue;
            const POINT position = ScreenToDrawCoordinates({point.x / unitsPerPixel, point.y / unitsPerPixel});
            touching.push_back({static_cast<int>(point.dwID), position.x, position.y});
        }
        StoreTouchFrame(int64_t{points[0].dwTime} * 1000, touching);
    }
    WinApi().CloseTouchInputHandle(report);
}

void HandlePaint(win::HWND window) {
    win::PAINTSTRUCT paint;
    const win::HDC context = WinApi().BeginPaint(window, &paint);
    OnWindowPaint(context, paint.rcPaint, false);
    WinApi().EndPaint(window, &paint);
}

int FindWindowDisplay() {
    const RECT& client = GetClientArea().onScreen;
    return FindDisplay({client.left + Width(client) / 2, client.top + Height(client) / 2});
}

void OnWindowMoved() {
    const int displayBefore = FindWindowDisplay();
    ReadClientArea();
    // The player wants the game on the display that the window has been moved to: there it grows, and fills the screen.
    const int display = windowSettings.windowed ? FindWindowDisplay() : -1;
    if (display >= 0 && display != displayBefore) SelectDisplayIndex(display);
    // The mask of the front screen follows the window when it is switched on anew.
    if (GetDrawTarget() == frontScreen && GetUseMaskScreenFlag()) {
        EnableMaskScreen(false);
        EnableMaskScreen(true);
    }
}

// A device's full screen has no frame, so its first rows stand for the menu bar.
bool IsOverHiddenMenuBar(win::LPARAM position) {
    constexpr int rows = 8;
    return IsFittedFullScreen() && IsHardwareDrawing() && win::HIWORD(position) < rows;
}

// While the player moves the window or uses its menu, the program stands still as if it were inactive.
void EnterModalLoop() {
    if (remembered.inModalLoop || IsFittedFullScreen()) return;
    remembered.inModalLoop = true;
    HandleActivation(0, true);
}

void LeaveModalLoop() {
    if (!remembered.inModalLoop) return;
    remembered.inModalLoop = false;
    StockActivationMessage(win::WA_ACTIVE);
}

}  // namespace

void ResetWindowProc() { remembered = {}; }
MouseWheel GetWindowMouseWheel() { return remembered.wheel; }
void ConsumeWindowMouseWheel(int vertical) { remembered.wheel.vertical -= vertical; }

std::optional<char16_t> GetTypedCharacter(win::UINT message, win::WPARAM code) {
    const bool isNewSystem = GetOsVersionCode() >= osVersion::windows10;
    if (isNewSystem && IsImeComposing()) return std::nullopt;
    if (message == win::WM_KEYDOWN) {
        const auto* edit = std::ranges::find(editKeys, static_cast<int>(code), &EditKey::key);
        if (edit == std::end(editKeys) || IsRepeated(edit->character, keyEcho)) return std::nullopt;
        return edit->character;
    }
    const auto character = static_cast<char16_t>(code);
    if ((isNewSystem && !IsEditKeyCode(character) && IsImeOpen()) || IsRepeated(character, characterEcho))
        return std::nullopt;
    if (character == u'\n') return u'\r';
    if (IsEditKeyCode(character) && !std::ranges::count(textFieldControls, character)) return std::nullopt;
    return character;
}

win::LRESULT MainWindowProc(win::HWND window, win::UINT message, win::WPARAM wParam, win::LPARAM lParam) {
    if (windowSettings.hook) {
        if (const auto result = windowSettings.hook(window, message, wParam, lParam)) return *result;
    }
    if (message == win::WM_CREATE) ApplyWindowRegion(window);
    // The first messages come before the window is known here.
    if (!mainWindow.handle) return WinDefWindowProc(window, message, wParam, lParam);

    switch (message) {
        case win::WM_DESTROY:
            HandleDestroyMessage();
            break;
        case win::WM_MOVE:
            if (!IsFittedFullScreen() && !GetClientArea().changingMode) OnWindowMoved();
            break;
        case win::WM_SIZE:
            HandleSizeMessage(wParam);
            break;
        case win::WM_SIZING:
            HandleSizingMessage(wParam, *reinterpret_cast<RECT*>(lParam));
            break;
        case win::WM_ACTIVATE:
            StockActivationMessage(wParam);
            break;
        case win::WM_ACTIVATEAPP:
            if (!wParam) StockActivationMessage(0);
            break;
        case win::WM_PAINT:
            HandlePaint(window);
            break;
        case win::WM_CLOSE:
            HandleCloseMessage(window);
            return 0;
        case win::WM_DISPLAYCHANGE:
            HandleDisplayChange(static_cast<int>(wParam));
            break;
        case win::WM_MOVING:
            if (IsFittedFullScreen()) WinApi().GetWindowRect(window, reinterpret_cast<RECT*>(lParam));
            break;
        case win::WM_NCHITTEST:
            if (IsOverHiddenMenuBar(lParam)) return win::HTMENU;
            break;
        case win::WM_NCRBUTTONDOWN:
        case win::WM_ENTERMENULOOP:
        case win::WM_ENTERSIZEMOVE:
            EnterModalLoop();
            break;
        case win::WM_EXITMENULOOP:
        case win::WM_EXITSIZEMOVE:
            LeaveModalLoop();
            break;
        case win::WM_SETCURSOR:
            LeaveModalLoop();
            FollowCursorOverMenuBar(win::LOWORD(lParam));
            [[fallthrough]];
        case win::WM_MOUSEMOVE:
            ApplyCursorRule();
            break;
        case win::WM_LBUTTONDOWN:
        case win::WM_LBUTTONUP:
        case win::WM_RBUTTONDOWN:
        case win::WM_RBUTTONUP:
        case win::WM_MBUTTONDOWN:
        case win::WM_MBUTTONUP:
            LogMouseButton(message, lParam);
            ApplyCursorRule();
            break;
        case win::WM_MOUSEWHEEL:
            TurnWheel(remembered.wheel.vertical, wParam);
            break;
        case win::WM_MOUSEHWHEEL:
            TurnWheel(remembered.wheel.horizontal, wParam);
            break;
        case win::WM_KEYDOWN:
        case win::WM_CHAR:
            if (const auto character = GetTypedCharacter(message, wParam)) PushInputCharacter(*character);
            break;
        case win::WM_IME_STARTCOMPOSITION:
        case win::WM_IME_ENDCOMPOSITION:
        case win::WM_IME_COMPOSITION:
        case win::WM_IME_SETCONTEXT:
        case win::WM_IME_NOTIFY:
        case win::WM_IME_REQUEST:
            return HandleImeMessage(window, message, wParam, lParam);
        case inputFlagAMessage:
            SetInputFlagA(wParam == 1);
            break;
        case inputFlagBMessage:
            SetInputFlagB(wParam == 1);
            break;
        case win::WM_COMMAND:
            NoteToolbarCommand(win::LOWORD(wParam));
            NoteMenuCommand(win::LOWORD(wParam));
            break;
        case win::WM_DROPFILES:
            TakeDroppedFiles(reinterpret_cast<win::HDROP>(wParam));
            break;
        case socketMessage:
            return OnSocketEvent(window, message, wParam, lParam);
        case win::WM_SYSCHAR:
            return 0;  // the system would beep at Alt with a letter
        case win::WM_SYSCOMMAND:
            switch (wParam & systemCommandBits) {
                case win::SC_MOVE:
                    EnterModalLoop();
                    break;
                case win::SC_MONITORPOWER:
                case win::SC_SCREENSAVE:
                    return 1;  // not while a game runs
            }
            break;
        case win::WM_DEVICECHANGE:
            if (wParam == win::DBT_DEVNODES_CHANGED) SetupJoypads();
            break;
        case win::WM_TOUCH:
            HandleTouch(win::LOWORD(wParam), reinterpret_cast<win::HTOUCHINPUT>(lParam));
            break;
        case win::MM_MCINOTIFY:
            MidiNotifyProcess();
            break;
    }
    return WinDefWindowProc(window, message, wParam, lParam);
}

}  // namespace qz
