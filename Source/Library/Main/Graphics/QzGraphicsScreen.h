#pragma once

#include <optional>

#include "QzGraphicsTypes.h"

// The start and end of the graphics, screen modes and displays, as the rest of the library sees them. Each function
// that returns an int returns 0, or -1 on failure, unless it says otherwise.
namespace qz {

int InitGraphicsSystem();  // 0 also when it runs already
int EndGraphicsSystem();

// Ends and starts the graphics with other values; nothing is what they are now. `force`: also when nothing changes.
struct ScreenChange {
    std::optional<SIZE> size;
    std::optional<int> colorBits;
    std::optional<int> refreshRate;
    bool force = false;
};
int ChangeScreenMode(const ScreenChange& change);
int StoreScreenSize(int width, int height);  // for the next start
SIZE GetScreenSizeSetting();                 // 640 x 480 while none is set

int CollectDisplayInfo();               // looks for the displays anew
const DisplayInfo* GetTargetDisplay();  // the chosen one, or the primary one; null when there is none

FullScreenFit GetFullScreenFitModeInUse();
bool IsFittedFullScreen();
int ChooseFullScreenDisplayMode();  // into the screen settings
int ComputeFullScreenViewRect();
int SetDisplayModeForFullScreen();
int RestoreDesktopMode();

// Between the client area of the window and the screen, in full screen. -1 while there is no picture to find it on.
int WindowToScreenPos(int x, int y, int* screenX, int* screenY);
int ScreenToWindowPos(int x, int y, int* windowX, int* windowY);

int PresentBackScreen();      // also after the window was covered
int PresentBackScreenCore();  // nothing when it is called from within
int FlipScreen();             // also before the library has started
int StartRefreshTimer();      // presents again and again while the front screen is the draw target

int SetUseGdiWithDevice(bool use);
bool GetUseGdiWithDevice();

}  // namespace qz
