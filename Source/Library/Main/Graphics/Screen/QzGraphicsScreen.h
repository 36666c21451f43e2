#pragma once

#include <optional>

#include "QzGraphicsTypes.h"

// The start and end of the graphics, screen modes and displays, as the rest of the library sees them. Each function
// that returns an int returns 0, or -1 on failure, unless it says otherwise.
namespace qz {

void RefreshDeviceAbilities();  // asks the back end, whose device is a new one
int InitGraphicsSystem();       // 0 also when it runs already
int EndGraphicsSystem();

// Whether the system must be able to draw into the window while a device has it.
int SetUseGdiWithDevice(bool use);
bool GetUseGdiWithDevice();

// Ends and starts the graphics with other values; those that aren't given stay. `force`: also when nothing changes.
struct ScreenChange {
    std::optional<SIZE> size;
    std::optional<int> colorBits;
    std::optional<int> refreshRate;
    bool force = false;
};
int ChangeScreenMode(const ScreenChange& change);
DisplayMode ReadScreenMode();
void StoreScreenMode(const DisplayMode& mode);  // only stores: for a back end that is about to make its screen
void CompleteScreenSettings();                  // fills in the default size and depth where none was asked for
void ForgetRefreshRate();                       // after the display has refused it
SIZE GetScreenSizeSetting();                    // 640 x 480 while none is set

int CollectDisplayInfo();  // looks for the displays anew
void ForgetDisplays();     // they are looked for again when somebody asks
// The chosen display, or else the primary one. Without a list of displays it describes the desktop, with no modes.
const DisplayInfo& GetTargetDisplay();
int FindDisplay(POINT position);  // the index of the display that shows it; -1 when none does

FullScreenFit GetFullScreenFitModeInUse();
bool IsFittedFullScreen();
void UseRequestedFullScreenFit();   // until the next choice of a display mode
int ChooseFullScreenDisplayMode();  // into `fullScreenSettings`
RECT ComputeFullScreenViewRect();   // where full screen shows the picture in its window
int SetDisplayModeForFullScreen();
int RestoreDesktopMode();

int PresentBackScreen();      // for repaints too, as after the window was covered
int PresentBackScreenCore();  // does nothing when called during a present
int FlipScreen();             // presents without any check, so also before the library has started
int ShowInLayeredWindow();    // the present of a window that lets the desktop through at the transparent colour
int StartRefreshTimer();      // presents again and again while the front screen is the draw target

// While it lives, frames are shown at once instead of at the next vertical blank.
class VSyncPause {
public:
    VSyncPause();
    ~VSyncPause();
    VSyncPause(const VSyncPause&) = delete;
    VSyncPause& operator=(const VSyncPause&) = delete;

private:
    const bool waited_;
};

}  // namespace qz
