#include "MessageWindow.h"

#include <algorithm>
#include <utility>

#include "DataVersions.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "InputState.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

Game_MessageWindow messageWindow;

namespace {

// The default places, on a screen that is thought of as 15 rows.
constexpr double textRow = 9.5, cursorRow = 14.2, lowestCursorRow = 14.5;
int ScreenRow(double row) { return static_cast<int>(ScreenHeight() * row / 15); }
int DefaultLeftMargin() { return ScreenWidth() / 2 / 20; }

void Place() {
    const auto place = [](int setting, int byDefault) {
        return setting == automaticPosition ? static_cast<float>(byDefault)
                                            : static_cast<float>(setting) * static_cast<float>(ScreenScale());
    };
    messageWindow.text.originX = place(gameSystem.messages.x, DefaultLeftMargin());
    messageWindow.text.originY = place(gameSystem.messages.y, ScreenRow(textRow));
    messageWindow.placed = true;
}

void Open() {
    WindowState& state = screenState.windows;
    // A game that shows its backdrop by system variable 12 must see no gap between one message and the next.
    messageWindow.open = state.message.open = state.windowBusy = true;
    messageWindow.openingDelay =
        GameDataHas(dataVersion::delayOfCommand) ? state.message.openingDelay : gameSystem.messages.openingDelay;
    messageWindow.text.speed = std::max(gameSystem.messages.speed, 1);
    messageWindow.text.SetText(state.message.text);
    RenderText(messageWindow.text, TextPass::Layout);
    Place();
}

bool PlayerGoesOn() {
    if (screenState.transition.fadesToBlack) return false;  // the window isn't drawn, and nobody answers it unseen
    return inputState.confirm.pressed || inputState.cancel.pressed ||
           (gameSystem.mouseOperation == 1 && inputState.leftClick);
}

void UpdateOpenWindow() {
    WindowState& state = screenState.windows;
    Game_TextObject& text = messageWindow.text;
    if (!state.choiceFollows && state.message.forcedClose) return CloseMessageWindow();
    if (text.keyWait) {
        messageWindow.cursorShown = text.keyWait = !PlayerGoesOn();
    } else if (text.IsFinished()) {
        state.message.fullyShown = true;
        messageWindow.cursorShown = !state.choiceFollows;
        if (state.choiceFollows ? state.closeAfterChoice : PlayerGoesOn() || text.autoClose) CloseMessageWindow();
    }
}

// In pixels of the screen.
int CursorTop() {
    if (gameSystem.messages.y == automaticPosition) return ScreenRow(cursorRow);
    const int64_t wanted = (int64_t{gameSystem.messages.y} + gameSystem.messages.keyWaitCursorY) * ScreenScale();
    return static_cast<int>(std::clamp<int64_t>(wanted, 0, ScreenRow(lowestCursorRow)));
}

void DrawCursor() {
    int width = 0, height = 0;
    qz::QueryGraphSize(messageWindow.cursorGraph, &width, &height);
    height /= messageWindow.cursorAnimation.FrameCount();
    if (height == 0) return;

    const bool onDevice = qz::IsHardwareDrawing();
    qz::ChangeDrawBlendMode(onDevice ? qz::BlendMode::None : qz::BlendMode::Alpha, onDevice ? 255 : 254);
    const int scale = ScreenScale(), sourceY = messageWindow.cursorAnimation.Frame() * height;
    const int left = (gameSystem.messages.keyWaitCursorX - width / 2) * scale, top = CursorTop();
    if (scale == 1) {
        qz::DrawGraphPart(left, top, 0, sourceY, width, height, messageWindow.cursorGraph, true);
        return;
    }
    const int frame = qz::CreateDerivedGraph(0, sourceY, width, height, messageWindow.cursorGraph);
    qz::DrawGraphStretched(left, top, left + width * scale, top + height * scale, frame, true);
    qz::DeleteGraphHandle(frame);
}

}  // namespace

void LoadMessageWindowImage(GraphicsReload reason) {
    if (reason != GraphicsReload::ModeChanged) ReleaseMessageWindowImage();
    messageWindow.text.paletteDirty = true;
    messageWindow.cursorAnimation = WindowAnimation(WindowImage::KeyWaitCursor);
    messageWindow.cursorGraph = LoadDividedGraphic(FileOf(WindowImage::KeyWaitCursor));
}

void ReleaseMessageWindowImage() {
    if (messageWindow.cursorGraph != -1) qz::DeleteGraphHandle(messageWindow.cursorGraph);
    messageWindow.cursorGraph = -1;
}

void UpdateMessageWindow() {
    WindowState& state = screenState.windows;
    const bool wasDrawn = std::exchange(messageWindow.drawn, false);
    state.message.fullyShown = false;
    state.message.open = messageWindow.open;
    messageWindow.cursorAnimation.Step();
    if (messageWindow.openingDelay > 0) {
        if (--messageWindow.openingDelay == 0) Place();
        return;
    }

    // Codes that wait take effect when the text is drawn. After a skipped frame they do so here, or the message would
    // run past them.
    if (!wasDrawn) RenderText(messageWindow.text, TextPass::Skip);
    messageWindow.text.Reveal();
    if (messageWindow.open) {
        UpdateOpenWindow();
    } else if (!state.message.text.empty()) {
        Open();
    } else if (messageWindow.placed) {
        messageWindow.placed = false;
        state.windowBusy = !state.choice.text.empty();  // which another line has opened meanwhile
    }
}

void DrawMessageWindow() {
    if (messageWindow.cursorShown && messageWindow.cursorGraph != -1) DrawCursor();
    if (messageWindow.openingDelay > 0) return;
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    RenderText(messageWindow.text, TextPass::Draw);
    messageWindow.drawn = true;
}

void CloseMessageWindow() {
    messageWindow.open = messageWindow.cursorShown = false;
    messageWindow.openingDelay = 0;
    messageWindow.text.SetText({});

    WindowState& state = screenState.windows;
    state.message.waitingInterpreter.Release();
    state.message.text.clear();
    state.message.fullyShown = false;  // or the choice of the next message would open before that is shown
    state.message.forcedClose = state.windowBusy = state.choiceFollows = state.closeAfterChoice = false;
}
