/*
 * Opens the main window, prepares what depends on it and takes both down again. CreateMainWindow
 * clears the state of an earlier window, looks for another copy of the program, registers the
 * class, then opens and shows the window before the loading threads start. DestroyMainWindow posts
 * WM_CLOSE and runs the message pump, and the close and destroy handlers note in mainWindow how
 * far the end has come. The pump goes by the same record, so the order in which its fields change
 * matters.
 */
#include "QzASyncLoad.h"
#include "QzChar.h"
#include "QzClock.h"
#include "QzGraphics.h"
#include "QzKeyInput.h"
#include "QzLog.h"
#include "QzMenuBar.h"
#include "QzRect.h"
#include "QzStream.h"
#include "QzSystem.h"
#include "QzSystemInfo.h"
#include "QzSystemState.h"
#include "QzToolbar.h"
#include "QzWindowShape.h"
#include "QzWindowState.h"
#include "graphics_card.h"

// The window's opening and its end.
namespace qz {

MainWindow mainWindow;

namespace {

int SetScreenSaver(bool active) {
    WinSystemParametersInfo(win::SPI_SETSCREENSAVEACTIVE, active, nullptr, win::SPIF_SENDCHANGE);
    return 0;
}

// A process can start the library again after ending it. Flags left over from the last window,
// such as closePosted or destroyed, would make the next one skip its own closing.
void ForgetLastWindow() {
    mainWindow = {};
    ResetWindowPlace();
    ResetActivation();
    ResetCursor();
    ResetMessagePump();
    ResetWindowProc();
    ResetDelayedRepaint();
    ClearDroppedFiles();
}

void LogMemory() {
    constexpr double megabyte = 1048576;
    uint64_t total = 0, available = 0;
    win::MEMORYSTATUSEX status{.dwLength = sizeof status, .ullTotalPhys = 0, .ullAvailPhys = 0};
    if (GetOsVersionCode() >= osVersion::windows2000 && WinApi().GlobalMemoryStatusEx &&
        WinApi().GlobalMemoryStatusEx(&status)) {
        total = status.ullTotalPhys;
        available = status.ullAvailPhys;
    }
    // A total of 0 means that the newer call is missing or has failed, so the older one fills in
    // both numbers. They are logged in units of 1048576 bytes: 2147483648 bytes appear as
    // 2048.00MB.
    if (!total) {
        win::MEMORYSTATUS oldStatus{};
        WinApi().GlobalMemoryStatus(&oldStatus);
        total = oldStatus.dwTotalPhys;
        available = oldStatus.dwAvailPhys;
        WinOutputDebugString(WCharFormat(u"%.2fMB\n", static_cast<double>(available) / megabyte).c_str());
    }
    AddLogFormatUtf16(u"メモリ総量:%.2fMB  空きメモリ領域:%.2fMB ", static_cast<double>(total) / megabyte,
                      static_cast<double>(available) / megabyte);
}

// Two copies of a program find each other by their window class.
bool IsOtherCopyRunning() {
    // Must run before this program opens its own window, which has the same class name and would
    // be found here.
    AddLogTextUtf16(u"ソフトの二重起動検査... ");
    if (WinFindWindow(windowSettings.className.c_str(), nullptr)) {
        AddLogTextUtf16WithError(otherCopyError, u"二重起動されています、ソフトを終了します\n");
        return true;
    }
    AddLogTextUtf16(u"二重起動はされていませんでした\n");
    return false;
}

void RegisterWindowClass() {
    AddLogTextUtf16(u"ウインドウクラスを登録します... ");
    const win::HMODULE program = WinGetModuleHandle(nullptr);
    win::WNDCLASSEXW windowClass;
    windowClass.style = win::CS_HREDRAW | win::CS_VREDRAW;
    windowClass.lpfnWndProc = MainWindowProc;
    windowClass.hInstance = program;
    windowClass.hIcon = LoadWindowIcon();
    windowClass.hCursor = WinLoadCursor(nullptr, win::IDC_ARROW);
    // With an empty brush Windows doesn't fill the client area before a repaint, which would show
    // as flicker between frames.
    windowClass.hbrBackground = WinApi().GetStockObject(win::NULL_BRUSH);
    windowClass.lpszClassName = windowSettings.className.c_str();
    // Without its class the window can't be made, and that is reported.
    if (WinRegisterClassEx(&windowClass)) AddLogTextUtf16(u"登録に成功しました\n");
}

// A display with finer pixels gets a larger window, unless the program chose a scale itself.
void TakeDisplayScale() {
    constexpr double usualDpi = 96;
    const DisplayInfo& display = GetTargetDisplay();
    if (windowSettings.scaleChosen || (display.dpiX == usualDpi && display.dpiY == usualDpi)) return;
    // 96 dots per inch count as a scale of 1, so a display with 144 gives 144 / 96 = 1.5 in that
    // direction.
    StoreWindowScale(display.dpiX / usualDpi, display.dpiY / usualDpi);
}

win::HWND OpenWindow(const RECT& outer) {
    const FrameStyle frame = GetFrameStyle(windowSettings.windowed);
    win::WantGraphicsCard(IsHardwareDrawing());
    return WinCreateWindowEx(frame.extended, windowSettings.className.c_str(), windowSettings.caption->c_str(),
                             frame.style, outer.left, outer.top, Width(outer), Height(outer), nullptr, nullptr,
                             WinGetModuleHandle(nullptr), nullptr);
}

win::HWND OpenFramedWindow() {
    AddLogTextUtf16(u"ウインドウモード起動用のウインドウを作成します\n");
    TakeDisplayScale();
    const DisplayInfo& display = GetTargetDisplay();
    const RECT outer = AddFrame(GetScaledWindowSize(), GetFrameStyle(true));
    const int width = Width(outer), height = Height(outer);
    const int left = display.desktop.left + (display.width - width) / 2 + outer.left;
    const int top = display.desktop.top + (display.height - height) / 2 + outer.top;
    AddLogFormatUtf16(u"ウインドウ矩形 ( %d, %d )-( %d, %d )", left, top, left + width, top + height);
    // A position that the program chose replaces only the corner; the width and height still come
    // from the scaled size with its frame.
    const POINT corner = windowSettings.position.value_or(POINT{left, top});
    return OpenWindow({corner.x, corner.y, corner.x + width, corner.y + height});
}

win::HWND OpenFullScreenWindow() {
    AddLogTextUtf16(u"フルスクリーンモード用のウインドウを作成します\n");
    TakeDisplayScale();
    return OpenWindow(GetFullScreenWindowArea());
}

void ShowNewWindow() {
    AddLogTextUtf16(u"ウインドウを表示します\n");
    WinApi().ShowWindow(mainWindow.handle, GetShowCommand());
    WinApi().UpdateWindow(mainWindow.handle);
    // This entry and WINNLSEnableIME below can be null where Windows doesn't offer the function,
    // and the window then goes without that step.
    if (WinApi().RegisterTouchWindow) WinApi().RegisterTouchWindow(mainWindow.handle, 0);
    AssumeWindowActive(true);
    if (IsFittedFullScreen()) {
        AddLogTextUtf16(u"カーソルを不可視にしました\n");
        WinApi().SetCursor(nullptr);
    }
    AddLogTextUtf16(u"ＩＭＥを無効にしました\n");
    if (WinApi().WINNLSEnableIME) WinApi().WINNLSEnableIME(mainWindow.handle, false);
    ReadClientArea();
    SetCursorVisible(-1);
    WinApi().BringWindowToTop(mainWindow.handle);
    OnWindowSized();
    // Until here StockActivationMessage handles a change of activation at once. From now on, one
    // that arrives while the pump runs waits until the messages at hand are done.
    mainWindow.creating = false;
    if (menuBar.menu) {
        CollectMenuItems(menuBar.menu);
        // A menu enabled before the window existed could not be attached for want of a handle.
        // Passing the present hidden state back leaves that setting alone and attaches the menu if
        // it should show.
        ShowMenuBar(!menuBar.hidden);
    }
    ForgetWindowPosition();
    ApplyDragAcceptFiles();
}

// The library's start clears up what was begun.
int GiveUp() {
    RequestLibraryEnd();
    return -1;
}

}  // namespace

int CreateMainWindow() {
    ForgetLastWindow();
    // Comes after ForgetLastWindow, which empties the whole record. The pump compares later
    // callers with this thread, and lets only this one loop until the queue is empty.
    mainWindow.thread = WinApi().GetCurrentThreadId();
    SetupAsyncLoad(mainWindow.thread, PumpWindowMessagesUnlocked);
    InitializeFileHandles();
    SetDefaultWindowClassName();
    LogMemory();
    ChooseClock();
    // Checked before the screen saver is switched off, so that giving up here has no system
    // setting to put back.
    if (IsOtherCopyRunning()) return GiveUp();

    SetScreenSaver(false);
    mainWindow.creating = true;
    RegisterWindowClass();
    SetDefaultWindowCaption();
    ResetCursor(windowSettings.windowed);
    mainWindow.handle = windowSettings.windowed ? OpenFramedWindow() : OpenFullScreenWindow();
    if (!mainWindow.handle) {
        AddLogTextUtf16WithError(noWindowError, u"ウインドウの作成に失敗しました\n");
        // The class and the screen saver are put back here, because DestroyMainWindow skips both
        // when the handle is null.
        WinUnregisterClass(windowSettings.className.c_str(), WinGetModuleHandle(nullptr));
        SetScreenSaver(true);
        return GiveUp();
    }
    AddLogTextUtf16(u"ウインドウの作成に成功しました\n");
    ShowNewWindow();

    if (StartAsyncLoadThreads(GetProcessorCount()) != 0) {
        AddLogTextUtf16WithError(noLoadThreadsError, u"非同期読み込み処理を行うスレッドの立ち上げに失敗しました\n");
        // The window exists by now, so its handle makes DestroyMainWindow go through the full
        // closing.
        return GiveUp();
    }
    return 0;
}

int DestroyMainWindow() {
    // Without a handle the window's part is left out, but the loading threads and file handles
    // below are ended all the same, since they are set up before the window is.
    if (mainWindow.handle) {
        AddLogTextUtf16(u"ウィンドウ関連の終了処理... ");
        SetScreenSaver(true);
        if (WinApi().WINNLSEnableIME) WinApi().WINNLSEnableIME(mainWindow.handle, true);
        SetCursorVisible(1);
        ReleaseWindowShape();
        ReleaseMenuBar();
        ReleaseToolbar();
        // The window is closed by its own message: the pump delivers WM_CLOSE, HandleCloseMessage
        // destroys the window, and HandleDestroyMessage sets destroyed and posts WM_QUIT, which
        // closes the pump.
        PostWindowClose();
        PumpWindowMessagesUnlocked();
        if (!mainWindow.destroyed) {
            // The program's own message hook kept the window open.
            WinApi().DestroyWindow(mainWindow.handle);
            PumpWindowMessagesUnlocked();
        }
        // Windows refuses to unregister a class that still has a window, so this has to follow the
        // destruction.
        WinUnregisterClass(windowSettings.className.c_str(), WinGetModuleHandle(nullptr));
        ReleaseAllKeyInputHandles();
        ClearDroppedFiles();
    }
    StopAsyncLoadThreads();
    TerminateFileHandles();
    TerminateAsyncLoad();
    if (WinApi().timeEndPeriod) {
        win::TIMECAPS period;
        WinApi().timeGetDevCaps(&period, sizeof period);
        WinApi().timeEndPeriod(period.wPeriodMin);
    }
    if (mainWindow.handle) AddLogTextUtf16(u"完了\n");
    // Cleared only now, because the pump does nothing without a handle and the log line above
    // tests it too.
    mainWindow.handle = nullptr;
    return 0;
}

int PostWindowClose() {
    // At most one WM_CLOSE is posted for each window. The flag also stops the pump from standing
    // still for an inactive window and from handling further delayed activations.
    if (!mainWindow.closePosted) {
        mainWindow.closePosted = true;
        WinPostMessage(mainWindow.handle, win::WM_CLOSE, 0, 0);
    }
    return 0;
}

void HandleCloseMessage(win::HWND window) {
    AddLogTextUtf16(u"ウインドウを閉じようとしています\n");
    // A close during the library's own end isn't a request from outside, so it isn't noted as one.
    if (!IsLibraryEnding()) mainWindow.closeRequested = true;
    WinApi().DestroyWindow(window);
}

void HandleDestroyMessage() {
    AddLogTextUtf16(u"ウインドウが破棄されようとしています\n");
    mainWindow.destroyed = true;
    // Puts WM_QUIT in the queue, which is how the pump learns that the window is gone.
    WinApi().PostQuitMessage(0);
    RequestLibraryEnd();
    AddLogTextUtf16(u"ソフトを終了する準備が整いました\n");
}

// Windows may refuse the foreground to a program in the background. Joining the input of this
// window's thread to that of the foreground window makes it more willing, so the request is made
// between attaching and detaching.
void ForceForegroundWindow(win::HWND window, bool makeTopmost) {
    const uint32_t own = WinApi().GetWindowThreadProcessId(window, nullptr);
    const uint32_t foreground = WinApi().GetWindowThreadProcessId(WinApi().GetForegroundWindow(), nullptr);
    win::UINT timeout = 0;
    WinApi().AttachThreadInput(own, foreground, true);
    WinSystemParametersInfo(win::SPI_GETFOREGROUNDLOCKTIMEOUT, 0, &timeout, 0);
    WinSystemParametersInfo(win::SPI_SETFOREGROUNDLOCKTIMEOUT, 0, nullptr, 0);
    WinApi().SetForegroundWindow(window);
    WinSystemParametersInfo(win::SPI_SETFOREGROUNDLOCKTIMEOUT, timeout, nullptr, 0);
    WinApi().AttachThreadInput(own, foreground, false);
    if (makeTopmost) {
        WinApi().SetWindowPos(mainWindow.handle, win::HWND_TOPMOST, 0, 0, 0, 0,
                              win::SWP_NOMOVE | win::SWP_NOSIZE | win::SWP_NOREDRAW);
    }
}

}  // namespace qz
