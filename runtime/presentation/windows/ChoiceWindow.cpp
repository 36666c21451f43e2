#include "ChoiceWindow.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "ChoiceLayout.h"
#include "ErrorReport.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "InputState.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "QzWindow.h"
#include "ScreenMetrics.h"
#include "SoundManager.h"

Game_ChoiceWindow choiceWindow;

namespace {

constexpr int delayWithoutMessage = 4;
constexpr int opaque = 255, fadeInStep = 64, fadeOutStep = 60;
constexpr int blinkPeriod = 140, blinkStep = 3, faintestBlink = 185;

WindowState::Choice& Choice() { return screenState.windows.choice; }
int ChoiceCount() { return std::max(Choice().count, 1); }

bool IsSelectable(int index) {
    const auto& lines = choiceWindow.text.lines;
    return HasIndex(lines, index) && !lines[index].blank && lines[index].height != 0;
}

// The first line from this one on, in the direction of `step` and around the ends, on which the cursor can stand.
int SelectableLine(int index, int step) {
    for (int tries = 0; tries < ChoiceCount() && !IsSelectable(FloorRemainder(index, ChoiceCount())); ++tries) {
        index += step;
    }
    return FloorRemainder(index, ChoiceCount());
}

void Decide(int result, int sound) {
    choiceWindow.cursorIndex = result;
    CloseChoiceWindow();
    PlaySystemSound(sound);
}

// Of the program's window; 0 in full screen.
double WindowScale() { return qz::IsWindowedMode() ? qz::GetWindowScale() : 0; }

void OpenChoiceWindow() {
    WindowState& state = screenState.windows;
    choiceWindow.open = state.windowBusy = inputState.repeatsWait = true;
    choiceWindow.openingDelay = state.choiceFollows ? gameSystem.messages.openingDelay : delayWithoutMessage;
    choiceWindow.mouseX = inputState.mouseX;
    choiceWindow.mouseY = inputState.mouseY;
    choiceWindow.windowScale = WindowScale();
    choiceWindow.windowSettles = 0;
    if (gameSystem.choices.frameMode <= 1) choiceWindow.fadesIn = gameSystem.choices.frameMode == 1;

    choiceWindow.text.instant = true;
    choiceWindow.text.SetText(Choice().text);
    choiceWindow.layout = LayOutChoices(choiceWindow.text);
    choiceWindow.start = std::clamp(std::exchange(gameSystem.choices.nextStart, 0), 0, ChoiceCount() - 1);
    choiceWindow.cursorIndex = SelectableLine(choiceWindow.start, 1);
    if (IsSelectable(choiceWindow.cursorIndex)) return;

    Choice().currentIndex = choiceWindow.cursorIndex = Choice().cancelIndex;
    CloseChoiceWindow();
}

// A mouse that lies still leaves the cursor to the keys, also while the program's window changes its size under it.
// Some desktops take a while for that.
void FollowMouse() {
    constexpr int longestChange = 60;  // in frames
    const int x = inputState.mouseX, y = inputState.mouseY;
    const double windowScale = WindowScale();
    const bool changes = std::exchange(choiceWindow.windowScale, windowScale) != windowScale;
    choiceWindow.windowSettles = changes ? longestChange : std::max(choiceWindow.windowSettles - 1, 0);
    if (x == choiceWindow.mouseX && y == choiceWindow.mouseY && !inputState.leftClick) return;
    choiceWindow.mouseX = x;
    choiceWindow.mouseY = y;
    if (choiceWindow.windowSettles > 0 && !inputState.leftClick) return;
    for (int index = 0, scale = ScreenScale(); index < ChoiceCount(); ++index) {
        if (!IsSelectable(index)) continue;
        const WindowBox box = choiceWindow.layout.CursorBox(choiceWindow.text.lines[index]);
        if (x > box.left * scale && x < box.right * scale && y > box.top * scale && y < box.bottom * scale) {
            choiceWindow.cursorIndex = index;
            return;
        }
    }
}

void ReadInput() {
    int& index = choiceWindow.cursorIndex;
    if (const int step = inputState.down.repeated - inputState.up.repeated) {
        index = SelectableLine(index + step, step);
        PlaySystemSound(gameSystem.choices.cursorSound);
    }
    const bool byMouse = gameSystem.mouseOperation == 1;
    if (byMouse) FollowMouse();

    if (inputState.confirm.pressed || (byMouse && inputState.leftClick)) {
        Decide(index, gameSystem.choices.decisionSound);
    } else if ((inputState.cancel.pressed || (byMouse && inputState.rightClick)) && Choice().cancelIndex != -1) {
        Decide(Choice().cancelIndex, gameSystem.choices.cancelSound);
    } else if (Choice().leftCloses && inputState.left.pressed) {
        Decide(choiceByLeftKey, gameSystem.choices.cancelSound);
    } else if (Choice().rightCloses && inputState.right.pressed) {
        Decide(choiceByRightKey, gameSystem.choices.cancelSound);
    }
}

void UpdateOpenWindow() {
    if (!choiceWindow.text.IsFullyShown()) return;
    if (!Choice().forcedClose) {
        if (!screenState.transition.fadesToBlack) ReadInput();  // else the window isn't drawn
        Choice().currentIndex = choiceWindow.cursorIndex;
        return;
    }
    if (Choice().forcedCloseHasBranch) choiceWindow.cursorIndex = choiceByForcedClose;
    CloseChoiceWindow();
}

}  // namespace

void LoadChoiceCursor(GraphicsReload reason) {
    if (reason != GraphicsReload::ModeChanged) ReleaseChoiceWindowImages();
    choiceWindow.text.paletteDirty = true;
    choiceWindow.cursorAnimation = WindowAnimation(WindowImage::ChoiceCursor);
    choiceWindow.frame = NineSlice::Load(WindowImage::ChoiceFrame, 1);
    choiceWindow.cursor = NineSlice::Load(WindowImage::ChoiceCursor, choiceWindow.cursorAnimation.FrameCount());
    if (choiceWindow.cursor.graphs.empty() || choiceWindow.cursor.cellHeight != 0) return;
    ShowErrorBox(GetBuiltinText(text::choiceCursorRow), GetBuiltinText(text::choiceCursorHasTooManyFrames),
                 GetBuiltinText(text::useFewerCursorFrames));
}

void ReleaseChoiceWindowImages() {
    choiceWindow.frame.Release();
    choiceWindow.cursor.Release();
}

void UpdateChoiceWindow() {
    choiceWindow.blinkPhase = (choiceWindow.blinkPhase + blinkStep) % blinkPeriod;
    choiceWindow.cursorAnimation.Step();
    if (choiceWindow.open && choiceWindow.text.HasOldLayout()) choiceWindow.layout = LayOutChoices(choiceWindow.text);
    if (screenState.windows.choiceFollows != screenState.windows.message.fullyShown) {
        Choice().currentIndex = -1;
        return;
    }
    if (choiceWindow.openingDelay > 0) {
        choiceWindow.openingDelay -= choiceWindow.opacity == opaque ? 3 : 1;
        inputState.repeatsWait = true;
        return;
    }

    choiceWindow.text.Reveal();
    const int fade = choiceWindow.open && choiceWindow.fadesIn ? fadeInStep : -fadeOutStep;
    choiceWindow.opacity = std::clamp(choiceWindow.opacity + fade, 0, opaque);
    if (choiceWindow.open) {
        UpdateOpenWindow();
    } else if (!Choice().text.empty()) {
        OpenChoiceWindow();
    } else {
        Choice().currentIndex = -1;
    }
}

void DrawChoiceWindow() {
    using qz::BlendMode;
    const Game_ChoiceWindow& window = choiceWindow;
    if (!window.open) return;
    if (window.opacity != 0) {
        qz::ChangeDrawBlendMode(window.opacity == opaque ? BlendMode::None : BlendMode::Alpha, window.opacity);
        window.frame.Draw(window.layout.frame, 0);
    }
    if ((!window.fadesIn || window.opacity == opaque) && IsSelectable(window.cursorIndex)) {
        const int blink = faintestBlink + std::abs(window.blinkPhase - blinkPeriod / 2);
        qz::ChangeDrawBlendMode(static_cast<BlendMode>(ClampToInt(gameSystem.choices.cursorBlend + int64_t{1})), blink);
        window.cursor.Draw(window.layout.CursorBox(window.text.lines[window.cursorIndex]),
                           window.cursorAnimation.Frame());
    }
    qz::ChangeDrawBlendMode(BlendMode::None, opaque);
    if (window.openingDelay <= 0) RenderText(choiceWindow.text, TextPass::Draw);
}

void CloseChoiceWindow() {
    choiceWindow.open = false;
    choiceWindow.opacity = choiceWindow.openingDelay = 0;
    choiceWindow.text.SetText({});

    WindowState& state = screenState.windows;
    state.choice.waitingInterpreter.Release(choiceWindow.cursorIndex + choiceBranchOffset);
    state.choice.text.clear();
    state.windowBusy = state.choice.forcedClose = state.message.forcedClose = false;
    state.closeAfterChoice = state.choiceFollows;
}
