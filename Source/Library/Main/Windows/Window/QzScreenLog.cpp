#include "QzScreenLog.h"

#include "QzFont.h"
#include "QzVerticalBlank.h"
#include "QzWindowState.h"

namespace qz {

ScreenLog screenLog;

bool IsLogOutputReady() {
    return mainWindow.handle && (graphicsSystem.api == GraphicsApi::Direct3D11 || GetDirectDrawObject());
}

int InitializeScreenLog() {
    if (!IsLogOutputReady()) return -1;
    screenLog = {.active = true};
    return 0;
}

int TerminateScreenLog() {
    if (IsValidFontHandle(screenLog.font)) DeleteGraphHandle(screenLog.font);
    screenLog = {};
    return 0;
}

bool IsScreenLogShown() { return screenLog.active && screenLog.shown; }

int DrawScreenLog() {
    if (!screenLog.active) return -1;
    if (!IsValidFontHandle(screenLog.font)) screenLog.font = CreateFontToHandle(nullptr, screenLog.fontSize, -1);
    return DrawTextByFontW(0, 0, screenLog.lines.c_str(), -1, PackScreenColor(255, 255, 255), screenLog.font);
}

}  // namespace qz
