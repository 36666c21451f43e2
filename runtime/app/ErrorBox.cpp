#include "ErrorBox.h"

#include <map>

#include "DebugWindow.h"
#include "FramePacer.h"
#include "FunctionKeys.h"
#include "GameFolder.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "InputPolling.h"
#include "InputState.h"
#include "QzGraphics.h"
#include "QzInput.h"
#include "QzMask.h"
#include "QzSystem.h"
#include "RunState.h"
#include "SaveGame.h"
#include "ScreenMetrics.h"
#include "Strings.h"
#include "TextPanel.h"

namespace {

constexpr std::string_view logFile = "Game_ErrorLog.txt";
constexpr std::string_view separator = "----------------------------------------";
constexpr int bandOpacity = 230;

// An error in a loop or a parallel event comes again and again, and must neither stop the play nor fill the disk.
constexpr int mostShown = 3, mostLogged = 100;
constexpr int ticksThatEndARow = 5 * 60;
constexpr size_t mostKinds = 1000;
struct Repeats {
    int count = 0, lastFrame = 0;
};
std::map<size_t, Repeats> repeats;  // by the hash of the text

// An error may come in the middle of a frame's drawing. This lends the back screen out, and gives it back as it was.
class BorrowedScreen {
public:
    BorrowedScreen() {
        qz::GetDrawClipRect(&clip_);
        qz::GetBlendModeState(&blend_, &blendParameter_);
        qz::GetBrightColor(&red_, &green_, &blue_);
        qz::EnableMaskScreen(false);
        qz::SelectDrawTarget(qz::backScreen);
        qz::CaptureDrawTargetToGraph(0, 0, ScreenWidth(), ScreenHeight(), picture_);
    }
    ~BorrowedScreen() {
        DrawPicture();
        // Before a transition no further frame would take the box off the screen.
        if (screenState.transition.prepared) qz::PresentBackScreenDirect();
        qz::DeleteGraphHandle(picture_);
        qz::SelectDrawTarget(target_);
        qz::SetDrawClipRect(clip_.left, clip_.top, clip_.right, clip_.bottom);
        qz::ChangeDrawBlendMode(blend_, blendParameter_);
        qz::SetBrightColor(red_, green_, blue_);
        qz::EnableMaskScreen(masked_);
    }
    BorrowedScreen(const BorrowedScreen&) = delete;
    BorrowedScreen& operator=(const BorrowedScreen&) = delete;

    void DrawPicture() const {
        qz::ChangeDrawBlendMode(qz::BlendMode::None, 0);
        qz::SetBrightColor(255, 255, 255);
        qz::DrawGraphAt(0, 0, picture_, false);
    }

private:
    const int picture_ = qz::MakeEmptyGraph(ScreenWidth(), ScreenHeight());
    const int target_ = qz::GetDrawTarget();
    const bool masked_ = qz::GetUseMaskScreenFlag();
    qz::RECT clip_{};
    qz::BlendMode blend_{};
    int blendParameter_ = 0, red_ = 0, green_ = 0, blue_ = 0;
};

// The keys that take a screenshot of the box, or lead to another window, leave it standing.
bool IsDismissed() {
    auto keys = inputState.keysPressed;
    for (const int code :
         {qz::key::printScreen, qz::key::leftAlt, qz::key::rightAlt, qz::key::tab, qz::key::leftWindows}) {
        keys.reset(code);
    }
    return keys.any() || inputState.padPressed != 0 || inputState.leftClick || inputState.rightClick;
}

void ShowUntilDismissed(const std::string& text) {
    const BorrowedScreen screen;
    for (FramePacer pacer; qz::PumpWindowMessages() == 0; pacer.WaitForFrame(1, 1)) {
        screen.DrawPicture();
        DrawTextPanel(text, qz::PackScreenColor(0, 88, 40), bandOpacity);
        qz::PresentBackScreenDirect();
        PollInput();
        HandleResetKey();
        if (IsDismissed() || IsGameOver()) return SwallowPresses();
    }
    RequestStop(0);  // the window was closed
}

// How often this error has come in a row, this time included. Errors that differ only in their numbers are the same.
int CountRepeats(std::string text) {
    std::erase_if(text, [](char letter) { return (letter >= '0' && letter <= '9') || letter == '-'; });
    if (repeats.size() >= mostKinds) repeats.clear();
    auto& [count, lastFrame] = repeats[std::hash<std::string>()(text)];
    if (std::abs(int64_t{gameSystem.frameCount} - lastFrame) * FrameUnit() > ticksThatEndARow) count = 0;
    lastFrame = gameSystem.frameCount;
    return count = std::min(count, mostLogged) + 1;
}

void HandleError(const ErrorReport& report) {
    const std::string text = ReplaceAll(report.Text(), "\r", "");
    const int count = CountRepeats(text);
    if (count > mostLogged) return;
    WritePendingSaves();
    AppendToGameFile(logFile, ReplaceAll(text + "\n" + std::string(separator) + "\n", "\n", "\r\n"));
    AddDebugText(text);

    // While the box stands, a lost device may load its graphics again. An error there must not open a second box.
    static bool shown = false;
    if (shown || count > mostShown || IsGameOver()) return;
    shown = true;
    ShowUntilDismissed(text);
    shown = false;
}

}  // namespace

void InstallErrorBox() {
    DeleteGameFile(logFile);
    repeats.clear();
    SetErrorHandler(HandleError);
}
