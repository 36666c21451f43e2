/*
 * Prepares the state that a game test starts from, and turns errors into test failures. The error
 * handler's reports and the kept message boxes end up in one list, which TakeErrors empties.
 * TearDown takes what the test has left there and fails on it before it stops the library.
 */
#include "GameTest.h"

#include <utility>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "GameData.h"
#include "QzChar.h"
#include "QzGraphics.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "ScreenMetrics.h"
#include "TextConvert.h"
#include "testing.h"
#include "user.h"

namespace {

// Outside the class, where the handler reaches it without a capture. The tests of a process share
// it, so TearDown has to empty it.
std::vector<std::string> errors;

}  // namespace

GameTest::GameTest() {
    qz::SetCharCode(qz::charCode::utf8);
    qz::SetLogOutputEnabled(false);
    win::testing::SetClock(1000);
    win::testing::AnswerMessageBoxes(win::IDOK);
    KeepErrors();
    uiLanguage = basicGameData.uiLanguage = UiLanguage::English;
    systemDatabase = GameData().system;
    for (const int type : {systemType::bgm, systemType::bgs, systemType::se}) {
        ResizeDbType(systemDatabase, type, spareSoundRows);
    }
}

void GameTest::TearDown() {
    for (const std::string& error : TakeErrors()) ADD_FAILURE() << "An error was shown: " << error;
    qz::TerminateLibrary();
}

void GameTest::OpenScreen(int width, int height) {
    screenMetrics.width = width;
    screenMetrics.height = height;
    qz::ChangeWindowMode(true);
    qz::RequestScreenMode(width, height, 32, 60);
    qz::EnableColorKeyTransparency(false);
    // The mode has to be asked for before this. A failure leaves only OpenScreen, and the calling
    // test goes on.
    ASSERT_EQ(qz::InitializeLibrary(), 0);
    qz::EnablePaletteGraphs(false);
    qz::SelectDrawTarget(qz::backScreen);
    qz::ClearDrawTarget();
}

void GameTest::KeepErrors() {
    SetErrorHandler([](const ErrorReport& report) { errors.push_back(report.Text()); });
}

std::vector<std::string> GameTest::TakeErrors() {
    // The boxes come after the handler's errors, whatever their true order was.
    for (const std::u16string& text : win::testing::TakeMessageBoxes()) errors.push_back(WideToUtf8(text));
    return std::exchange(errors, {});
}

testing::AssertionResult GameTest::FramesUntil(const std::function<bool()>& condition,
                                               const std::function<bool()>& runFrame) {
    constexpr int patience = 600;
    for (int frame = 0; frame < patience; ++frame) {
        // Asked before each frame, so a condition that holds already costs none.
        if (condition()) return testing::AssertionSuccess();
        if (!runFrame()) return testing::AssertionFailure() << "The program ended after " << frame << " frames";
    }
    return testing::AssertionFailure() << "It hadn't come after " << patience << " frames";
}
