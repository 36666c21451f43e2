#include "QzGraphicsScreen.h"
#include "QzMath.h"
#include "QzWindow.h"

// The size and depth of the screen.
namespace qz {

int StoreScreenSize(int width, int height) {
    screenSettings.width = width;
    screenSettings.height = height;
    const SIZE size = GetScreenSizeSetting();
    SetMathScreenSize(size.cx, size.cy);
    return 0;
}

SIZE GetScreenSizeSetting() {
    return {screenSettings.width > 0 ? screenSettings.width : 640,
            screenSettings.height > 0 ? screenSettings.height : 480};
}

int GetScreenMode(int* width, int* height, int* colorBits) {
    if (width) *width = screenSettings.width;
    if (height) *height = screenSettings.height;
    if (colorBits) *colorBits = screenSettings.colorBits;
    return 0;
}

int GetScreenColorBits() { return screenSettings.colorBits > 0 ? screenSettings.colorBits : 16; }

FullScreenFit GetFullScreenFitModeInUse() { return screenSettings.fit; }
bool IsFittedFullScreen() { return screenSettings.fit != FullScreenFit::None && !IsWindowedMode(); }

}  // namespace qz
