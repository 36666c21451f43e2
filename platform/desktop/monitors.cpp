#include <algorithm>
#include <cmath>
#include <ranges>
#include <tuple>
#include <utility>

#include "com.h"
#include "desktop.h"
#include "failures.h"
#include "kernel.h"
#include "modules.h"
#include "real_place.h"
#include "testing.h"

// The monitors, their display modes and the system's metrics.
namespace win {

namespace {

std::vector<std::unique_ptr<Monitor>> monitors;
std::vector<testing::TestMonitor> testMonitors;
uint64_t blanksWaitedFor = 0;

constexpr DWORD allModeFields = DM_PELSWIDTH | DM_PELSHEIGHT | DM_BITSPERPEL | DM_DISPLAYFREQUENCY;

DEVMODEW Mode(int width, int height, int frequency, int bits = 32) {
    return {.dmFields = allModeFields,
            .dmBitsPerPel = static_cast<DWORD>(bits),
            .dmPelsWidth = static_cast<DWORD>(width),
            .dmPelsHeight = static_cast<DWORD>(height),
            .dmDisplayFrequency = static_cast<DWORD>(frequency > 0 ? frequency : 60)};
}

auto Order(const DEVMODEW& mode) {
    return std::tuple(mode.dmPelsWidth, mode.dmPelsHeight, mode.dmBitsPerPel, mode.dmDisplayFrequency);
}

// No mode reaches the hardware, so every monitor has the sizes that games ask for.
std::vector<DEVMODEW> UsualModes(const DEVMODEW& ownMode) {
    const int ownWidth = static_cast<int>(ownMode.dmPelsWidth), ownHeight = static_cast<int>(ownMode.dmPelsHeight);
    std::vector<DEVMODEW> modes;
    for (const SIZE size : {SIZE{640, 480}, {800, 600}, {1024, 768}, {1280, 720}, {1280, 960}, {ownWidth, ownHeight}}) {
        if (size.cx > ownWidth || size.cy > ownHeight) continue;
        for (const int bits : {16, 32}) {
            for (const int frequency : {60, static_cast<int>(ownMode.dmDisplayFrequency)}) {
                modes.push_back(Mode(size.cx, size.cy, frequency, bits));
            }
        }
    }
    std::ranges::sort(modes, {}, Order);
    const auto repeated = std::ranges::unique(modes, {}, Order);
    modes.erase(repeated.begin(), repeated.end());
    return modes;
}

// Desktops scale in steps of a quarter. Any other value is the measured density of the panel, which doesn't say what
// its user wants.
int DesktopDpi(int display) {
    float measured = 0;
    if (SDL_GetDisplayDPI(display, &measured, nullptr, nullptr) != 0) return 96;
    return measured >= 96 && std::fmod(measured, 24.0F) == 0 ? static_cast<int>(measured) : 96;
}

RECT ToRect(const SDL_Rect& rect) { return {rect.x, rect.y, rect.x + rect.w, rect.y + rect.h}; }

void AddMonitor(const RECT& area, const RECT& workArea, int dpi, int frequency, std::vector<DEVMODEW> modes = {}) {
    auto monitor = std::make_unique<Monitor>();
    monitor->name = u"\\\\.\\DISPLAY";
    monitor->name += static_cast<char16_t>(u'1' + monitors.size());
    monitor->area = area;
    monitor->workArea = workArea;
    monitor->dpi = dpi;
    monitor->ownMode = Mode(area.right - area.left, area.bottom - area.top, frequency);
    monitor->modes = modes.empty() ? UsualModes(monitor->ownMode) : std::move(modes);
    monitors.push_back(std::move(monitor));
}

std::vector<MonitorPlace> FindPlaces() {
    const auto window = std::ranges::find_if(Windows(), [](const auto& each) { return each->native; });
    return MonitorPlaces(window == Windows().end() ? nullptr : (*window)->native);
}

// Monitors that stay keep their handles, which programs hold. Their free room may change: panels come and go, and the
// window manager tells of a new monitor's only a moment later.
void FollowMonitors() {
    if (!testMonitors.empty()) return;
    const std::vector<MonitorPlace> places = FindPlaces();
    const auto isThere = [](const MonitorPlace& place, const auto& monitor) {
        return ToRect(place.area) == monitor->area;
    };
    if (!std::ranges::equal(places, monitors, isThere)) return LookForMonitors();
    for (size_t i = 0; i < places.size(); ++i) monitors[i]->workArea = ToRect(places[i].free);
}

void FindMonitors() {
    for (const testing::TestMonitor& test : testMonitors) {
        AddMonitor(test.area, test.workArea.value_or(test.area), test.dpi, test.frequency, test.modes);
    }
    if (!testMonitors.empty() || !StartDesktop()) return;
    for (const auto& [area, free] : FindPlaces()) {
        const SDL_Point corner = {area.x, area.y};
        const int display = std::max(SDL_GetPointDisplayIndex(&corner), 0);
        SDL_DisplayMode mode;
        if (SDL_GetDesktopDisplayMode(display, &mode) == 0) {
            AddMonitor(ToRect(area), ToRect(free), DesktopDpi(display), mode.refresh_rate);
        }
    }
}

template <size_t size>
void CopyText(char16_t (&target)[size], std::u16string_view text) {
    target[text.copy(target, size - 1)] = 0;
}

}  // namespace

RECT Monitor::ModeArea() const {
    return {area.left, area.top, area.left + static_cast<LONG>(Mode().dmPelsWidth),
            area.top + static_cast<LONG>(Mode().dmPelsHeight)};
}

const std::vector<std::unique_ptr<Monitor>>& Monitors() {
    if (monitors.empty()) FindMonitors();
    return monitors;
}

Monitor* MonitorByName(const char16_t* name) {
    const auto found = std::ranges::find_if(Monitors(), [&](auto& each) { return !name || each->name == name; });
    return found == Monitors().end() ? nullptr : found->get();
}

Monitor* NearestMonitor(const RECT& area) {
    // The one that holds most of it, or else the one with the narrowest gap to it.
    const auto nearness = [&](const auto& monitor) {
        const RECT own = monitor->ModeArea();
        const int64_t width = int64_t{std::min(area.right, own.right)} - std::max(area.left, own.left);
        const int64_t height = int64_t{std::min(area.bottom, own.bottom)} - std::max(area.top, own.top);
        return width > 0 && height > 0 ? width * height : std::min<int64_t>(width, 0) + std::min<int64_t>(height, 0);
    };
    return Monitors().empty() ? nullptr : std::ranges::max_element(Monitors(), {}, nearness)->get();
}

bool IsKnownMonitor(HMONITOR monitor) {
    return std::ranges::any_of(monitors, [&](auto& each) { return each.get() == monitor; });
}

void WaitForBlank(const Monitor* monitor) {
    const int64_t interval = 1'000'000'000 / (monitor ? monitor->Mode().dmDisplayFrequency : 60);
    SleepFor(interval - ClockNow() % interval);
    ++blanksWaitedFor;
}

uint64_t CountBlanksWaitedFor() { return blanksWaitedFor; }

void LookForMonitors() {
    const auto before = std::exchange(monitors, {});
    for (const auto& former : before) {
        Monitor* monitor = MonitorByName(former->name.c_str());
        if (monitor) monitor->chosenMode = former->chosenMode;
    }
}

BOOL EnumDisplayMonitors(HDC, const RECT*, MONITORENUMPROC procedure, LPARAM data) {
    FollowMonitors();
    for (const auto& monitor : Monitors()) {
        RECT area = monitor->ModeArea();
        if (!procedure(monitor.get(), nullptr, &area, data)) return false;
    }
    return true;
}

BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info) {
    if (!IsKnownMonitor(monitor) || MustFail("GetMonitorInfoW")) return false;
    info->rcMonitor = monitor->ModeArea();
    info->rcWork = monitor->chosenMode ? info->rcMonitor : monitor->workArea;
    info->dwFlags = monitor == Monitors().front().get() ? MONITORINFOF_PRIMARY : 0;
    if (info->cbSize >= sizeof(MONITORINFOEXW)) {
        CopyText(static_cast<MONITORINFOEXW*>(info)->szDevice, monitor->name);
    }
    return true;
}

HRESULT GetDpiForMonitor(HMONITOR monitor, int, UINT* x, UINT* y) {
    if (!IsKnownMonitor(monitor)) return E_FAIL;
    *x = *y = monitor->dpi;
    return 0;
}

BOOL EnumDisplayDevicesW(const char16_t*, DWORD index, DISPLAY_DEVICEW* info, DWORD) {
    if (index >= Monitors().size()) return false;
    CopyText(info->DeviceName, Monitors()[index]->name);
    return true;
}

BOOL EnumDisplaySettingsW(const char16_t* device, DWORD index, DEVMODEW* mode) {
    const Monitor* monitor = MonitorByName(device);
    if (!monitor || (index != ENUM_CURRENT_SETTINGS && index >= monitor->modes.size())) return false;
    *mode = index == ENUM_CURRENT_SETTINGS ? monitor->Mode() : monitor->modes[index];
    return true;
}

LONG ChangeDisplaySettingsW(const DEVMODEW* mode, DWORD flags) {
    if (MustFail("ChangeDisplaySettingsW")) return DISP_CHANGE_FAILED;
    return ChangeDisplaySettingsExW(nullptr, mode, nullptr, flags, nullptr);
}

LONG ChangeDisplaySettingsExW(const char16_t* device, const DEVMODEW* wanted, HWND, DWORD, void*) {
    Monitor* monitor = MonitorByName(device);
    if (!monitor || MustFail("ChangeDisplaySettingsExW")) return DISP_CHANGE_FAILED;

    const DEVMODEW before = monitor->Mode();
    if (wanted) {
        const DWORD bits = wanted->dmFields & DM_BITSPERPEL ? wanted->dmBitsPerPel : before.dmBitsPerPel;
        const auto mode = std::ranges::find_if(monitor->modes, [&](const DEVMODEW& each) {
            return each.dmPelsWidth == wanted->dmPelsWidth && each.dmPelsHeight == wanted->dmPelsHeight &&
                   each.dmBitsPerPel == bits &&
                   (!(wanted->dmFields & DM_DISPLAYFREQUENCY) || each.dmDisplayFrequency == wanted->dmDisplayFrequency);
        });
        if (mode == monitor->modes.end()) return DISP_CHANGE_BADMODE;
        monitor->chosenMode = *mode;
    } else {
        for (const auto& each : Monitors()) each->chosenMode.reset();
    }
    for (const auto& window : Windows()) {
        if (window->native) Arrange(*window);
    }
    if (Order(monitor->Mode()) != Order(before)) TellDisplayChange();
    return DISP_CHANGE_SUCCESSFUL;
}

int GetSystemMetrics(int index) {
    if (Monitors().empty()) return 0;
    const DEVMODEW& mode = Monitors().front()->Mode();
    return static_cast<int>(index == SM_CXSCREEN ? mode.dmPelsWidth : index == SM_CYSCREEN ? mode.dmPelsHeight : 0);
}

void testing::SetMonitors(std::vector<TestMonitor> wanted) {
    testMonitors = std::move(wanted);
    monitors.clear();
}

static const Export user32[] = {
    {"ChangeDisplaySettingsExW", ChangeDisplaySettingsExW},
    {"ChangeDisplaySettingsW", ChangeDisplaySettingsW},
    {"EnumDisplayDevicesW", EnumDisplayDevicesW},
    {"EnumDisplayMonitors", EnumDisplayMonitors},
    {"EnumDisplaySettingsW", EnumDisplaySettingsW},
    {"GetMonitorInfoW", GetMonitorInfoW},
    {"GetSystemMetrics", GetSystemMetrics},
};
extern const ExportTable monitorExports{"user32.dll", user32};

static const Export shcore[] = {{"GetDpiForMonitor", GetDpiForMonitor}};
extern const ExportTable monitorDpiExports{"shcore.dll", shcore};

}  // namespace win
