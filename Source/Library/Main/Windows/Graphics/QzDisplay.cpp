/*
 * Keeps a list of the displays with their sizes, DPI and modes, and switches one of them to a
 * full-screen mode and back. The list is filled by the first query that finds it empty: the
 * queries go through GetDisplayCount, which calls CollectDisplayInfo. Other code picks a display
 * with SelectDisplayIndex, and GetTargetDisplay turns that choice into an entry, which mode
 * changes then use. SetDisplayModeForFullScreen notes a successful change in displayModeChanged,
 * and RestoreDesktopMode undoes the change only then.
 */
#include <algorithm>

#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

// The monitors and their modes.
namespace qz {

namespace {

constexpr int unsupportedDepthError = 0x1020003, modeChangeError = 0x1020004;
constexpr int lowestRefreshRate = 20;  // drivers report 0 or 1 for a rate that they don't know

std::vector<DisplayInfo> displays;  // empty until they were looked for
int primaryDisplay = 0;
int chosenDisplay = -1;  // -1: the primary one
bool displayModeChanged = false;

// The callback captures nothing, as Windows takes a plain function pointer, so the vector travels
// through the LPARAM. Returning true asks for the next monitor.
std::vector<win::HMONITOR> FindMonitors() {
    std::vector<win::HMONITOR> monitors;
    const auto add = [](win::HMONITOR monitor, win::HDC, RECT*, win::LPARAM list) -> win::BOOL {
        reinterpret_cast<std::vector<win::HMONITOR>*>(list)->push_back(monitor);
        return true;
    };
    WinApi().EnumDisplayMonitors(nullptr, nullptr, add, reinterpret_cast<win::LPARAM>(&monitors));
    return monitors;
}

// Overwrites the size, so callers set a fallback first. The refresh rate is stored as the driver
// reports it, even if that is 0 or 1. Color bits are bits per plane times planes: 32 * 1 gives 32.
void ReadMode(win::HDC context, DisplayInfo& display) {
    const auto get = [&](int what) { return WinApi().GetDeviceCaps(context, what); };
    display.width = get(win::HORZRES);
    display.height = get(win::VERTRES);
    display.colorBits = get(win::BITSPIXEL) * get(win::PLANES);
    display.refreshRate = get(win::VREFRESH);
}

// The desktop as one display, for when there is no word of monitors.
DisplayInfo DescribeDesktop() {
    DisplayInfo display;
    display.isPrimary = true;
    display.deviceName = u"DISPLAY";
    display.width = WinApi().GetSystemMetrics(win::SM_CXSCREEN);
    display.height = WinApi().GetSystemMetrics(win::SM_CYSCREEN);
    // Without a context the sizes from the system metrics remain, and the depth, rate and DPI keep
    // their defaults.
    if (const win::HDC context = WinApi().GetDC(nullptr)) {
        ReadMode(context, display);
        display.dpiX = WinApi().GetDeviceCaps(context, win::LOGPIXELSX);
        display.dpiY = WinApi().GetDeviceCaps(context, win::LOGPIXELSY);
        WinApi().ReleaseDC(nullptr, context);
    }
    display.desktopWidth = display.desktop.right = display.width;
    display.desktopHeight = display.desktop.bottom = display.height;
    display.free = display.desktop;
    return display;
}

// Describes the last entry of the list, so the entry must be added and filled in before the call.
// The number in the log is its zero-based index.
void LogNewDisplay(bool withDpi) {
    const DisplayInfo& display = displays.back();
    std::u16string line = u"No.%d  モニター名：%s　%dx%d　%dbit　%dHz";
    if (withDpi) line += u"  %dx%ddpi";
    AddLogFormatUtf16(line.c_str(), static_cast<int>(displays.size()) - 1, display.deviceName.c_str(),
                      display.desktopWidth, display.desktopHeight, display.colorBits, display.refreshRate, display.dpiX,
                      display.dpiY);
}

void AddMonitor(win::HMONITOR monitor) {
    win::MONITORINFOEXW info;
    // Leaves before an entry is made, so a monitor that can't be described takes no index, and the
    // list may be shorter than the logged count of monitors.
    if (!WinGetMonitorInfo(monitor, &info)) return;
    // Taken before the entry is added, so it is the index of the new one. The reference below
    // holds only until the list grows again.
    const int index = static_cast<int>(displays.size());
    DisplayInfo& display = displays.emplace_back();
    display.monitor = monitor;
    display.isPrimary = info.dwFlags & win::MONITORINFOF_PRIMARY;
    if (display.isPrimary) primaryDisplay = index;
    display.desktop = info.rcMonitor;
    display.free = info.rcWork;
    display.deviceName = info.szDevice;
    display.width = Width(info.rcMonitor);
    display.height = Height(info.rcMonitor);
    if (const win::HDC context = WinCreateDC(info.szDevice, info.szDevice, nullptr, nullptr)) {
        ReadMode(context, display);
        // For a process that isn't DPI-aware, HORZRES may be scaled while DESKTOPHORZRES counts
        // real pixels: at 200% a 3840 pixel wide monitor can give 1920 and 3840.
        display.desktopWidth = WinApi().GetDeviceCaps(context, win::DESKTOPHORZRES);
        display.desktopHeight = WinApi().GetDeviceCaps(context, win::DESKTOPVERTRES);
        WinApi().DeleteDC(context);
    }
    if (display.desktopWidth < 1) display.desktopWidth = display.width;
    if (display.desktopHeight < 1) display.desktopHeight = display.height;

    win::UINT dpiX = 0, dpiY = 0;
    // GetDpiForMonitor is missing before Windows 8.1, so its pointer is tested before the call.
    // Without an answer the entry keeps its default DPI, and the log line leaves the DPI out.
    const bool knowsDpi = WinApi().GetDpiForMonitor &&
                          !win::FAILED(WinApi().GetDpiForMonitor(monitor, win::MDT_EFFECTIVE_DPI, &dpiX, &dpiY));
    if (knowsDpi) {
        display.dpiX = static_cast<int>(dpiX);
        display.dpiY = static_cast<int>(dpiY);
    }
    LogNewDisplay(knowsDpi);
}

// Early systems know of no monitors. The system is asked, because displays may be listed before the library starts.
bool KnowsMonitors() {
    constexpr win::DWORD presentFamily = 2;
    win::OSVERSIONINFOW version;
    WinGetVersionEx(&version);
    return version.dwPlatformId >= presentFamily && version.dwMajorVersion >= 5;
}

// Asks for mode 0, 1, 2 and so on until the call fails. Modes below 16 bits are dropped, and so
// are repeats, because Windows can list modes that differ only in fields not kept here. An entry
// without a monitor handle has a made-up device name, so null asks for the default display
// instead.
void CollectModes(DisplayInfo& display) {
    win::DEVMODEW found;
    for (win::DWORD i = 0; WinEnumDisplaySettings(display.monitor ? display.deviceName.c_str() : nullptr, i, &found);
         ++i) {
        const DisplayMode mode = {static_cast<int>(found.dmPelsWidth), static_cast<int>(found.dmPelsHeight),
                                  static_cast<int>(found.dmBitsPerPel), static_cast<int>(found.dmDisplayFrequency)};
        if (mode.colorBits >= 16 && !std::ranges::count(display.modes, mode)) display.modes.push_back(mode);
    }
}

// Counts adapters, not monitors, and includes those that aren't part of the desktop, so the two
// numbers in the log may differ.
int CountDisplayDevices() {
    int count = 0;
    for (win::DISPLAY_DEVICEW device; WinEnumDisplayDevices(nullptr, count, &device, 0);) ++count;
    return count;
}

bool RequestDisplayMode(const DisplayMode& mode, bool fullScreen) {
    win::DEVMODEW wanted;
    // Windows heeds only the fields that are flagged here. A rate of 0 stays unflagged, which
    // leaves the choice of the rate to the system.
    wanted.dmFields = win::DM_PELSWIDTH | win::DM_PELSHEIGHT | win::DM_BITSPERPEL;
    wanted.dmPelsWidth = static_cast<win::DWORD>(mode.width);
    wanted.dmPelsHeight = static_cast<win::DWORD>(mode.height);
    wanted.dmBitsPerPel = static_cast<win::DWORD>(mode.colorBits);
    if (mode.refreshRate > 0) {
        wanted.dmFields |= win::DM_DISPLAYFREQUENCY;
        wanted.dmDisplayFrequency = static_cast<win::DWORD>(mode.refreshRate);
    }
    const DisplayInfo& display = GetTargetDisplay();
    // CDS_FULLSCREEN marks the change as temporary. Neither flag value writes the mode to the
    // registry, which RestoreDesktopMode relies on. Any result but plain success counts as
    // failure, also a demand for a restart.
    return WinChangeDisplaySettingsEx(display.monitor ? display.deviceName.c_str() : nullptr, &wanted, nullptr,
                                      fullScreen ? win::CDS_FULLSCREEN : 0, nullptr) == win::DISP_CHANGE_SUCCESSFUL;
}

}  // namespace

int CollectDisplayInfo() {
    AddLogTextUtf16(u"ディスプレイ情報のセットアップ開始\n");
    {
        const LogIndent indent;
        // Starts afresh, so indices and references from an earlier list no longer hold. The chosen
        // index is kept, and GetTargetDisplay checks it against the new list.
        displays.clear();
        primaryDisplay = 0;
        const bool listsMonitors = KnowsMonitors();
        const std::vector<win::HMONITOR> monitors = listsMonitors ? FindMonitors() : std::vector<win::HMONITOR>();
        AddLogFormatUtf16(u"モニターの数：%d  ディスプレイデバイスの数：%d",
                          listsMonitors ? static_cast<int>(monitors.size()) : 1,
                          listsMonitors ? CountDisplayDevices() : 1);
        for (const win::HMONITOR monitor : monitors) AddMonitor(monitor);
        if (!listsMonitors) {
            displays.push_back(DescribeDesktop());
            LogNewDisplay(false);
        }
        for (DisplayInfo& display : displays) CollectModes(display);
    }
    AddLogTextUtf16(u"ディスプレイ情報のセットアップ完了\n");
    return displays.empty() ? -1 : 0;
}

// The next query collects the displays again. The choice of a display outlives this.
void ForgetDisplays() { displays.clear(); }

// The reference points into the list, or to a static entry that is rewritten when no display can
// be listed, so it shouldn't be kept. A choice beyond the list falls back to the primary display:
// with index 1 chosen and one display left, 1 < 1 fails.
const DisplayInfo& GetTargetDisplay() {
    static DisplayInfo unlisted;
    if (GetDisplayCount() < 1) return unlisted = DescribeDesktop();
    const bool isThere = chosenDisplay >= 0 && chosenDisplay < std::ssize(displays);
    return displays[static_cast<size_t>(isThere ? chosenDisplay : primaryDisplay)];
}

// Gives -1 and not 0 when nothing is found. A failed search isn't remembered, so the next call
// searches again.
int GetDisplayCount() {
    if (displays.empty() && CollectDisplayInfo() != 0) return -1;
    return static_cast<int>(displays.size());
}

int GetDisplayModeCount(int display) {
    // The call also fills the list, which makes the access below valid. If it gives -1, each index
    // is refused.
    if (display < 0 || display >= GetDisplayCount()) return -1;
    return static_cast<int>(displays[display].modes.size());
}

DisplayMode GetDisplayModeEntry(int index, int display) {
    // A bad display makes the mode count -1, so no index passes, and an empty mode is returned.
    return index >= 0 && index < GetDisplayModeCount(display) ? displays[display].modes[index] : DisplayMode{};
}

int FindDisplay(POINT position) {
    // Called only to fill the list. If that fails, the search runs over an empty list and gives
    // -1, as it does for a point outside all displays.
    GetDisplayCount();
    const auto found =
        std::ranges::find_if(displays, [&](const DisplayInfo& display) { return IsWithin(position, display.desktop); });
    return found == displays.end() ? -1 : static_cast<int>(found - displays.begin());
}

int SelectDisplayIndex(int index) {
    // A negative index means the display under the cursor. On failure the earlier choice stays.
    if (index < 0) {
        POINT cursor;
        WinApi().GetCursorPos(&cursor);
        index = FindDisplay(cursor);
    }
    if (index < 0 || index >= GetDisplayCount()) return -1;
    chosenDisplay = index;
    return 0;
}

int GetDisplayRefreshRate() {
    const win::HDC context = WinApi().GetDC(GetMainWindowHandle());
    if (!context) return -1;
    const int rate = WinApi().GetDeviceCaps(context, win::VREFRESH);
    WinApi().ReleaseDC(GetMainWindowHandle(), context);
    // A rate of 60 is passed on, while 0 or 1 becomes -1.
    return rate < lowestRefreshRate ? -1 : rate;
}

int SetDisplayModeForFullScreen() {
    AddLogFormatUtf16(u"画面モードの変更処理を開始します %u x %u  %u bit ", screenSettings.width, screenSettings.height,
                      screenSettings.colorBits);
    const LogIndent indent;
    // Has to run before the mode is read below.
    ChooseFullScreenDisplayMode();
    const DisplayMode& chosen = fullScreenSettings.mode;
    if (chosen.colorBits != 16 && chosen.colorBits != 32) {
        AddLogTextUtf16(u"失敗しました\n");
        return AddLogTextUtf16WithError(unsupportedDepthError,
                                        u"QZライブラリが対応していない画面カラーモードが指定されました\n");
    }
    AddLogTextUtf16(u"画面解像度を変更します... ");
    DisplayMode mode = {chosen.width, chosen.height, GetScreenColorBits(), screenSettings.refreshRate};
    bool changed = RequestDisplayMode(mode, true);
    // Two weaker requests follow a refusal. The first gives up the refresh rate, as 0 leaves it
    // out of the request, and the temporary flag. The second, for the software renderer only, asks
    // for 32 bits: its picture reaches the window through StretchDIBits, which converts colors, so
    // the depth of the display needn't match.
    if (!changed) {
        ForgetRefreshRate();
        mode.refreshRate = 0;
        changed = RequestDisplayMode(mode, false);
    }
    if (!changed && graphicsSystem.softwareRequested) {
        mode.colorBits = 32;
        changed = RequestDisplayMode(mode, false);
    }
    if (!changed) return AddLogTextUtf16WithError(modeChangeError, u"画面モードの変更に失敗しました\n");
    displayModeChanged = true;
    AddLogTextUtf16(u"成功しました\n");
    return 0;
}

int RestoreDesktopMode() {
    // A null mode with no flags brings back the mode in the registry. Clearing the flag makes a
    // second call do nothing.
    if (displayModeChanged) WinChangeDisplaySettings(nullptr, 0);
    displayModeChanged = false;
    return 0;
}

}  // namespace qz
