/*
 * Checks that the picture on screen comes back unchanged after its graphs lose their pixels or the
 * window changes its mode. SetUp plays an opening that leaves images, effects, a mask, text and a
 * waiting choice on screen. Each test then takes a picture, makes its changes and compares
 * exactly, with a fresh frame drawn first unless the kept frame itself is under test. Loss is
 * imitated by overwriting pixels while the handles stay, so the restore handler has to refill the
 * same graphs.
 */
#include "GameReset.h"

#include "CommandsClients.h"
#include "GameFrame.h"
#include "GameWindow.h"
#include "Game_ScreenState.h"
#include "MessageWindow.h"
#include "ProgramTest.h"
#include "QzGraph.h"
#include "QzMask.h"
#include "QzWindow.h"
#include "ScreenTone.h"
#include "ScriptFlow.h"
#include "ScriptMessage.h"
#include "ScriptPicture.h"
#include "ScriptScreen.h"
#include "Transition.h"
#include "user.h"

namespace {

using namespace script;

// Black and coloured bands alternate with the squared distance from the centre: at the centre 0 /
// 200 is even and gives colour, 15 pixels away 225 / 200 = 1 gives black. Red grows from left to
// right, so in a width of 60 column 30 has 30 * 255 / 60 = 127, or 0xFF7FFFFF.
TestPicture Rings(int width, int height) {
    return PaintPicture(width, height, [&](int x, int y) {
        const int across = x - width / 2, down = y - height / 2;
        return (across * across + down * down) / 200 % 2 ? 0xFF000000 : 0xFF00FFFF | x * 255 / width << 16;
    });
}

// A screen with something of everything that holds a graph.
class GraphicsReloadTest : public ProgramTest {
protected:
    void SetUp() override {
        WritePicture("Data/Rings.png", Rings(60, 60));
        WritePicture("Data/Rule.png", Rings(640, 480));
        WritePicture("Data/BasicData/icon001.png", Rings(20, 20));
        for (int row = 0; row < 3; ++row) game.AddSystemRow(systemType::windowImages, {"Rings.png"});
        game.AddSystemRow(systemType::transitions, {"Rule.png"});
        AddOpening({line::SetTransition{0, 20}, Wait(2),  //
                    ShowImage(1, "Rings.png", {.x = 10}), ShowImage(2, "Rings.png", {.x = 80}),
                    Effect(2, PictureEffectKind::Invert), ShowImage(3, "<SCREENSHOT>", {.x = 150, .zoomX = 20}),
                    ShowImage(4, "<MAP_SCREENSHOT>", {.x = 300, .zoomX = 20}),
                    ShowShape(5, "<SQUARE>", 60, 60, {.x = 450}), Effect(5, PictureEffectKind::MaskOn),
                    Effect(MaskEffectKind::ProtectAll), Effect(MaskEffectKind::PutImage, "Rings.png", 450, 0),
                    ShowText(6, "\\i[1] and \\img[Rings.png]", {.y = 100}), line::ColorFilter{.hue = 40},
                    Message("Which \\i[1]?"), Choice({"This", "That"}, {})});
        WriteAndStart();
        // Sixty frames let the message finish and the choice open; the tests rely on that state.
        ASSERT_TRUE(Frames(60));
    }

    static void LoseAllPixels() {
        std::vector<int> graphs;
        // The handles are collected first and filled afterwards, so no graph is changed while the
        // list of handles is being walked.
        qz::ForEachHandle<qz::GraphRecord>([&](qz::GraphRecord& graph) { graphs.push_back(graph.handle); });
        // Opaque magenta stands out against the rings, so a graph that isn't refilled spoils the
        // comparison.
        for (const int graph : graphs) qz::FillGraphColor(graph, 255, 0, 255, 255);
        qz::ClearMaskScreen(false);
    }

    // The message waits for the pump at the end of the change.
    static void ChangeModeAndLoseTheDevice() {
        constexpr unsigned ownMessage = 0x8000;
        static int restores = 0;
        // The lambda captures nothing and reaches both locals because one is constexpr and the
        // other static. Returning an empty optional for each message leaves the answer to the
        // usual handling.
        qz::SetWindowMessageHook([](win::HWND, unsigned message, win::WPARAM, win::LPARAM) {
            if (message == ownMessage) ++restores, qz::RunGraphRestoreHandler();
            return std::optional<win::LRESULT>();
        });
        // The message is posted, not sent, so it stays in the queue until ToggleFullScreen pumps
        // messages, and the restore handler runs in the middle of the change.
        win::PostMessageW(qz::GetMainWindowHandle(), ownMessage, 0, 0);
        ToggleFullScreen();
        EXPECT_EQ(restores, 1);
    }
};

TEST_F(GraphicsReloadTest, BringsEverythingBackInBothModes) {
    const TestPicture before = TakePicture();
    const int graphs = qz::GetGraphHandleCount();
    EXPECT_TRUE(LooksLike(before, TEST_DATA "/everything.png", 40, 200));
    // Each change starts in the mode that the one before left, so the order matters: the window,
    // borderless, full screen and back to the window, then a loss during one more toggle.
    const std::pair<const char*, void (*)()> changes[] = {
        {"the device is lost", [] { LoseAllPixels(), qz::RunGraphRestoreHandler(); }},
        {"full screen", [] { SetWindowMode(WindowMode::Borderless); }},
        {"another display mode", [] { SetWindowMode(WindowMode::FullScreen); }},
        {"the window again", [] { SetWindowMode(WindowMode::Window); }},
        {"the device is lost during a change of mode", ChangeModeAndLoseTheDevice},
    };
    for (const auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        change();
        ASSERT_TRUE(DrawGameFrame());
        // The pictures must be equal to the pixel; the comparison with the file only words the
        // failure message.
        EXPECT_TRUE(TakePicture() == before) << LooksLike(TakePicture(), TEST_DATA "/everything.png").message();
        // Equal counts show that restoring neither leaked handles nor dropped them.
        EXPECT_EQ(qz::GetGraphHandleCount(), graphs);
        EXPECT_TRUE(qz::IsGraphHandleValid(screenState.transition.loadedRuleImage));
        EXPECT_TRUE(messageWindow.open && messageWindow.text.IsFinished());
    }
}

// Scripts may copy it before the next one is drawn, which a prepared transition puts off.
TEST_F(GraphicsReloadTest, KeepsTheLastFrameThroughAChangeOfMode) {
    const TestPicture before = TakePicture();
    for (const WindowMode mode : {WindowMode::Borderless, WindowMode::FullScreen, WindowMode::Window}) {
        SetWindowMode(mode);
        // No frame is drawn between the change and this picture, so it can only show what the
        // change of mode kept.
        EXPECT_TRUE(TakePicture() == before) << static_cast<int>(mode);
    }
}

TEST_F(GraphicsReloadTest, KeepsAFrozenScreenAndARunningTransition) {
    FreezeScreen();
    StartTransition();
    StartScreenFlash({255, 0, 0}, 100);
    // Eight frames bring the transition and the flash partway. The comparisons below also need
    // DrawGameFrame to draw without moving either of them on.
    ASSERT_TRUE(Frames(8));
    const TestPicture before = TakePicture();
    // The plus turns the lambda into a plain function pointer, so that both entries of the list
    // have one type.
    for (const auto change : {+[] { LoseAllPixels(), qz::RunGraphRestoreHandler(); }, ToggleFullScreen}) {
        change();
        ASSERT_TRUE(DrawGameFrame());
        EXPECT_TRUE(TakePicture() == before);
    }
}

}  // namespace
