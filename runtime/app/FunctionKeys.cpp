#include "FunctionKeys.h"

#include <ranges>

#include "BuiltinText.h"
#include "Caption.h"
#include "CommandsClients.h"
#include "CursorLock.h"
#include "DebugWindow.h"
#include "ErrorReport.h"
#include "Escapes.h"
#include "GameFolder.h"
#include "GameReset.h"
#include "GameWindow.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "IniSettings.h"
#include "InputState.h"
#include "Numbers.h"
#include "PictureInfo.h"
#include "PictureList.h"
#include "QzInput.h"
#include "QzSystem.h"
#include "RunState.h"
#include "TextConvert.h"

namespace {

namespace key = qz::key;

constexpr int frameSkipLevels = 3;

// The choice under the cursor, or else the topmost text picture that can be seen under the mouse, or else the message.
std::string SelectedText() {
    const WindowState& windows = screenState.windows;
    if (HasIndex(windows.choiceTexts, windows.choice.currentIndex)) {
        return windows.choiceTexts[windows.choice.currentIndex];
    }
    for (const auto& picture : pictureList.pictureRecords | std::views::reverse) {
        if (picture->isString && picture->lastAlpha > 0 && GetPictureInfo(*picture, PictureInfoKind::UnderMouse) == 1) {
            return GetPictureSourceText(picture->pictureNumber);
        }
    }
    return windows.message.text;
}

void CopySelectedText() {
    if (!iniSettings.useClipboard || !iniSettings.copySelectedText) return;
    const std::string text = SelectedText();
    if (!text.empty()) qz::SetClipboardText(Utf8ToWide(PlainTextOf(text)));
}

void SaveDebugLog() {
    constexpr const char* name = "DebugLog.txt";
    if (!TestPlayMode() || !IsDebugWindowOpen()) return;
    if (WriteGameFile(name, GetDebugText()) == WriteResult::Done) {
        AddDebugText(GetBuiltinText(text::debugLogSaved));
    } else {
        ShowErrorBox(FormatBuiltinText(text::cannotWriteFile, name));
    }
}

void ToggleCursorLock() {
    if (screenState.cursorLockAllowed) SetCursorLock(!screenState.cursorLock);
}

void ToggleFullScreenOrReloadData() {
    const bool shift = inputState.keysHeld[key::leftShift] || inputState.keysHeld[key::rightShift];
    if (!TestPlayMode() || shift) return ToggleFullScreen();
    ReloadGameData();
    for (const char16_t* line :
         {text::reloadedMaps, text::reloadedTilesets, text::reloadedDatabases, text::reloadedCommonEvents,
          text::reloadedFilesAbove, text::changeableDatabaseNotReloaded, text::fullScreenKeyInTestPlay}) {
        AddDebugText(GetBuiltinText(line));
    }
}

void ReturnToTitle() {
    if (!iniSettings.resetKey) return;
    screenState.sceneIndex = SceneIndex::Title;
    RequestReset(ResetReason::Key);
}

void ChooseNextFrameSkip() {
    iniSettings.frameSkip = (gameSystem.frameSkip + 1) % frameSkipLevels;
    SetFrameSkip(iniSettings.frameSkip);
}

void TakeScreenshot() {
    if (iniSettings.screenshotKey) SaveScreenshot();
}

constexpr struct {
    int key;
    void (*action)();
} functionKeys[] = {
    {key::f2, CopySelectedText},
    {key::f3, SaveDebugLog},
    {key::f4, ChooseNextWindowSize},
    {key::f5, ChooseNextFrameSkip},
    {key::f8, ShowNextInfo},
    {key::f9, ToggleCursorLock},
    {key::f11, ToggleFullScreenOrReloadData},
    {key::f12, ReturnToTitle},
    {key::printScreen, TakeScreenshot},
};

}  // namespace

void HandleFunctionKeys() {
    // Together with Alt, the function keys belong to the desktop.
    if (IsGameOver() || inputState.keysHeld[key::leftAlt]) return;
    for (const auto& [code, action] : functionKeys) {
        if (inputState.keysPressed[code]) action();
    }
}

void HandleResetKey() {
    if (qz::IsKeyDown(key::f12)) ReturnToTitle();
}
