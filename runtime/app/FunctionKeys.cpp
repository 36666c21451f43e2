#include "FunctionKeys.h"

#include "BuiltinText.h"
#include "Caption.h"
#include "CommandsClients.h"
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
#include "QzInput.h"
#include "QzSystem.h"
#include "RunState.h"
#include "TextConvert.h"

namespace {

namespace key = qz::key;

constexpr int frameSkipLevels = 3;

// The choice under the cursor, or else the message.
void CopySelectedText() {
    if (!iniSettings.useClipboard || !iniSettings.copySelectedText) return;
    const WindowState& windows = screenState.windows;
    const int choice = windows.choice.currentIndex;
    const std::string& text =
        HasIndex(windows.choiceTexts, choice) ? windows.choiceTexts[choice] : windows.message.text;
    if (!text.empty()) qz::SetClipboardText(Utf8ToWide(PlainTextOf(text)));
}

void SaveDebugLog() {
    constexpr const char* name = "DebugLog.txt";
    if (!TestPlayMode() || !IsDebugWindowOpen()) return;
    if (WriteGameFile(name, GetDebugText()) == WriteResult::Done) {
        AddDebugText(GetBuiltinText(u"デバッグウィンドウの内容をDebugLog.txtにセーブしました"));
    } else {
        ShowErrorBox(FormatBuiltinText(u"%sに書き込めませんでした。\r\nアクセス権限などをご確認下さい。", name));
    }
}

void ToggleCursorLock() {
    if (screenState.cursorLockAllowed) ClipCursorToWindow(!screenState.cursorLock);
}

void ToggleFullScreenOrReloadData() {
    const bool shift = inputState.keysHeld[key::leftShift] || inputState.keysHeld[key::rightShift];
    if (!TestPlayMode() || shift) return ToggleFullScreen();
    ReloadGameData();
    for (const char16_t* line :
         {u"・マップファイル", u"・タイルセット設定", u"・ユーザデータベース・システムデータベース",
          u"・コモンイベント", u"以上のファイルを最新版に更新しています。",
          u"※可変データベースは更新されませんのでご注意下さい。",
          u"【注意】テストプレイ時はShiftを押しながらF11で全画面化になります（【非テストプレイ時】ならF11だけで全画面化"
          u"です！）"}) {
        AddDebugText(GetBuiltinText(line));
    }
}

void ReturnToTitle() {
    if (!iniSettings.resetKey) return;
    runState.lastReset = ResetReason::Key;
    screenState.sceneIndex = SceneIndex::Title;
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
    {key::f5, [] { SetFrameSkip((gameSystem.frameSkip + 1) % frameSkipLevels); }},
    {key::f8, ShowNextInfo},
    {key::f9, ToggleCursorLock},
    {key::f11, ToggleFullScreenOrReloadData},
    {key::f12, ReturnToTitle},
    {key::printScreen, TakeScreenshot},
};

}  // namespace

void HandleFunctionKeys() {
    // With Alt they are the desktop's.
    if (screenState.sceneIndex != SceneIndex::Game || inputState.keysHeld[key::leftAlt]) return;
    for (const auto& [code, action] : functionKeys) {
        if (inputState.keysPressed[code]) action();
    }
}
