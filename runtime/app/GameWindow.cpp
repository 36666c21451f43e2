#include "GameWindow.h"

#include <algorithm>
#include <cmath>

#include "BasicGameData.h"
#include "CommandsClients.h"
#include "GameReset.h"
#include "Game_System.h"
#include "IniSettings.h"
#include "QzGraphics.h"
#include "QzWindow.h"
#include "ScreenCapture.h"
#include "ScreenMetrics.h"

namespace {

constexpr int iconResource = 100;
constexpr unsigned styleWithMaximizeBox = 7;
constexpr int direct3D9 = 1;
constexpr int smallestScalePercent = 25, largestScalePercent = 800;

// The kind of full screen that is used whenever the game isn't in a window.
WindowMode fullScreenMode = WindowMode::Borderless;

// The library pumps messages during a change of mode, and may restore its device then. The game's handles are gone at
// that time, and everything is loaded when the change is over.
bool modeIsChanging = false;

int RestoreLostGraphics() {
    if (!modeIsChanging) ReloadGraphicsAfterReset();
    return 0;
}

double ScaleOf(int windowSize) {
    constexpr double steps[Game_IniSettings::windowSizes] = {1, 1.5, 2};
    return basicGameData.zoom * steps[windowSize - 1];
}

// The first size is there for every display, which may make it smaller.
bool FitsDisplay(int windowSize) { return windowSize == 1 || ScaleOf(windowSize) <= qz::GetLargestWindowScale(); }

void ApplyWindowSize() { qz::SetWindowScale(std::min(ScaleOf(iniSettings.windowSize), qz::GetLargestWindowScale())); }

void ApplyWindowMode() {
    qz::SetFullScreenFitMode(fullScreenMode == WindowMode::Borderless ? qz::FullScreenFit::None
                                                                      : qz::FullScreenFit::Exact);
    qz::ChangeWindowMode(iniSettings.windowed);
}

}  // namespace

void PrepareGameWindow() {
    const bool doubled = basicGameData.screenWidth == 320 && basicGameData.screenHeight == 240;
    screenMetrics.scale = doubled ? 2 : 1;
    screenMetrics.width = basicGameData.screenWidth * screenMetrics.scale;
    screenMetrics.height = basicGameData.screenHeight * screenMetrics.scale;
    qz::RequestScreenMode(ScreenWidth(), ScreenHeight(), basicGameData.colorBits, 60);

    qz::SetWindowIconResource(iconResource);
    qz::SelectWindowStyleMode(styleWithMaximizeBox);
    qz::SetWindowResizable(true, true);
    qz::SetRunInBackgroundFlag(true);
    qz::SelectDisplayIndex(iniSettings.display);
    ApplyWindowMode();
    while (!FitsDisplay(iniSettings.windowSize)) --iniSettings.windowSize;
    ApplyWindowSize();

    qz::EnableHardwareAcceleration(true);
    if (iniSettings.oldDirectX) qz::SelectGraphicsApi(direct3D9);
    if (iniSettings.softMode) qz::EnableHardwareAcceleration(false);
}

void InstallRestoreHandler() { qz::InstallGraphRestoreHandler(RestoreLostGraphics); }

WindowMode GetWindowMode() { return iniSettings.windowed ? WindowMode::Window : fullScreenMode; }

void SetWindowMode(WindowMode mode) {
    if (mode == GetWindowMode()) return;
    // Until the next frame is drawn, scripts may copy the screen, and a prepared transition goes on showing it.
    KeptScreen lastFrame;
    lastFrame.Create(ScreenWidth(), ScreenHeight());
    lastFrame.Capture();
    modeIsChanging = true;
    // The library changes the kind of full screen only while entering it, so the game goes back to a window first.
    if (mode != WindowMode::Window && !iniSettings.windowed) qz::ChangeWindowMode(true);
    iniSettings.windowed = mode == WindowMode::Window;
    if (!iniSettings.windowed) fullScreenMode = mode;
    ApplyWindowMode();
    iniSettings.windowed = qz::IsWindowedMode();
    modeIsChanging = false;
    qz::SetCursorVisible(gameSystem.cursorVisible);  // the library hides it in full screen
    RestoreGraphicsCallback();
    lastFrame.Reload(GraphicsReload::ModeChanged);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawGraphAt(0, 0, lastFrame.Graph(), false);
    qz::PresentBackScreenDirect();
    lastFrame.Delete();
}

void ToggleFullScreen() { SetWindowMode(iniSettings.windowed ? fullScreenMode : WindowMode::Window); }

void ChooseNextWindowSize() {
    if (!iniSettings.windowed) return SetWindowMode(WindowMode::Window);
    const int next = iniSettings.windowSize % Game_IniSettings::windowSizes + 1;
    iniSettings.windowSize = FitsDisplay(next) ? next : 1;
    const double before = qz::GetWindowScale();
    ApplyWindowSize();
    // Where only one size fits, the window is still centred: the desktop may have shrunk and left it half outside.
    if (qz::GetWindowScale() == before) qz::SelectWindowStyleMode(styleWithMaximizeBox);
}

int GetWindowScalePercent() { return static_cast<int>(std::lround(qz::GetWindowScale() * 100)); }

void SetWindowScalePercent(int percent) {
    qz::SetWindowScale(std::clamp(percent, smallestScalePercent, largestScalePercent) / 100.0);
}
