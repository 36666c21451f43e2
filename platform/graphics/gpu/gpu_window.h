#pragma once

#include <memory>

#include "gpu_texture.h"
#include "types.h"

namespace win::gpu {

// What a swap chain has of its window. While it lives the card paints the window, also what GDI draws there. It may
// outlive the window, and then does nothing.
class Presenter : LiveObject {
public:
    // Null for a window that has a presenter, and for one that was made while no graphics card was wanted.
    static std::unique_ptr<Presenter> Create(HWND window);
    ~Presenter();  // leaves full screen

    // Stretches an area of the surface onto an area of the window's client area, and shows the window. What gets larger
    // keeps sharp texels, and the rest of the client area what it had.
    void Present(const Surface& source, const RECT& from, const RECT& to, bool waitForBlank);
    RECT ClientArea() const;  // from (0, 0); empty when the window is gone

    // The monitor that is nearest to the window. Null without monitors.
    HMONITOR Monitor() const;
    // Gives the monitor its mode that is nearest to this size and frequency (0: any), and covers it with the window.
    // Without a monitor it is the window's. False when that fails.
    bool EnterFullScreen(SIZE size, int frequency, HMONITOR monitor = nullptr);
    // Gives the monitor its own mode back.
    void LeaveFullScreen();

private:
    explicit Presenter(HWND window) : window_(window) {}
    class CardCanvas* OwnCanvas() const;

    const HWND window_;
    bool fullScreen_ = false;
};

// With 1, each present waits until the card has finished the one before. With more, the driver decides.
void SetFrameLatency(int frames);

}  // namespace win::gpu
