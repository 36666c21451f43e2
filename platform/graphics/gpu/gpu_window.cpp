/*
 * Joins a window to the canvas through which the card paints it, and sets the monitor's mode for
 * full screen. Create swaps in a CardCanvas that belongs to the presenter, and the destructor
 * leaves full screen before it gives the canvas back. In between, OwnCanvas is asked anew at each
 * use, because the window may be gone; then Present does nothing and EnterFullScreen fails.
 */
#include "gpu_window.h"

#include <cstdlib>
#include <tuple>
#include <utility>

#include "card_canvas.h"
#include "desktop.h"
#include "gpu_area.h"

namespace win::gpu {

namespace {

const DEVMODEW& NearestMode(const win::Monitor& monitor, SIZE size, int frequency) {
    const auto distance = [&](const DEVMODEW& mode) {
        const auto from = [](DWORD value, int wanted) { return std::abs(int64_t{value} - wanted); };
        // Tuples compare from the left: size first, then closeness to 32 bits, then frequency. For
        // 800 by 600 the mode 640 by 480 is 160 + 120 = 280 away and beats 1024 by 768 at 392.
        // `modes` must not be empty, as the result is a reference into it.
        return std::tuple(
            from(mode.dmPelsWidth, size.cx) + from(mode.dmPelsHeight, size.cy), from(mode.dmBitsPerPel, 32),
            from(mode.dmDisplayFrequency, frequency > 0 ? frequency : monitor.ownMode.dmDisplayFrequency));
    };
    return *std::ranges::min_element(monitor.modes, {}, distance);
}

}  // namespace

std::unique_ptr<Presenter> Presenter::Create(HWND window) {
    if (!IsOwn(window) || !(SDL_GetWindowFlags(window->native) & SDL_WINDOW_OPENGL) ||
        dynamic_cast<CardCanvas*>(window->canvas.get())) {
        return nullptr;
    }
    std::unique_ptr<Presenter> presenter(new Presenter(window));
    return CardCanvas::TakeOver(*window, presenter.get()) ? std::move(presenter) : nullptr;
}

Presenter::~Presenter() {
    LeaveFullScreen();
    if (CardCanvas* canvas = OwnCanvas()) canvas->GiveBack();
}

CardCanvas* Presenter::OwnCanvas() const {
    // The X server may end while the window closes. That ends the process in the middle of it, without a canvas.
    const bool hasCanvas = IsOwn(window_) && window_->canvas;
    auto* canvas = hasCanvas ? dynamic_cast<CardCanvas*>(&window_->ClientCanvas()) : nullptr;
    return canvas && canvas->owner == this ? canvas : nullptr;
}

void Presenter::Present(const Surface& source, const RECT& from, const RECT& to, bool waitForBlank) {
    if (CardCanvas* canvas = OwnCanvas()) canvas->ShowFrame(source, from, to, waitForBlank);
}

RECT Presenter::ClientArea() const { return OwnCanvas() ? MovedTo(window_->Client(), {}) : RECT{}; }

HMONITOR Presenter::Monitor() const { return OwnCanvas() ? NearestMonitor(window_->Client()) : MonitorByName(nullptr); }

bool Presenter::EnterFullScreen(SIZE size, int frequency, HMONITOR monitor) {
    if (!IsKnownMonitor(monitor)) monitor = Monitor();
    if (!OwnCanvas() || !monitor) return false;
    const std::u16string name = monitor->name;
    const DEVMODEW mode = NearestMode(*monitor, size, frequency);
    const POINT corner = {monitor->area.left, monitor->area.top};
    if (ChangeDisplaySettingsExW(name.c_str(), &mode, nullptr, CDS_FULLSCREEN, nullptr) != DISP_CHANGE_SUCCESSFUL) {
        return false;
    }
    // Set before the move, so that the mode is given back even when MoveWindow fails.
    fullScreen_ = true;
    return MoveWindow(window_, corner.x, corner.y, static_cast<int>(mode.dmPelsWidth),
                      static_cast<int>(mode.dmPelsHeight), false);
}

void Presenter::LeaveFullScreen() {
    // The exchange lets a second call do nothing, as when the destructor follows an explicit one.
    if (std::exchange(fullScreen_, false)) ChangeDisplaySettingsExW(nullptr, nullptr, nullptr, 0, nullptr);
}

}  // namespace win::gpu
