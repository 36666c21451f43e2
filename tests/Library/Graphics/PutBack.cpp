#include <gtest/gtest.h>

#include <cstdlib>

#include "QzGraph.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzLogSystem.h"
#include "QzSystem.h"
#include "QzWindowState.h"
#include "testing.h"
#include "testing_desktop.h"

// The tests here store what they need straight into the state of the graphics. This takes it back after each of them,
// so that the program can also be run whole, as one does in a debugger.
namespace {

using namespace qz;

class PutBack : public testing::EmptyTestEventListener {
    // What the library begins with is known only once the program runs.
    void OnTestProgramStart(const testing::UnitTest&) override { graphSettings_ = newGraphSettings; }

    void OnTestStart(const testing::TestInfo&) override { setenv("SDL_VIDEODRIVER", "dummy", true); }

    void OnTestEnd(const testing::TestInfo&) override {
        EndGraphicsSystem();
        UnregisterSoftImageType();
        SetUseAsyncLoadFlag(false);
        CloseLogFile();
        SetLogOutputEnabled(true);
        graphicsSystem = {};
        screenSettings = {};
        fullScreenSettings = {};
        windowSettings = {};
        newGraphSettings = graphSettings_;
        win::testing::Reset();
        win::testing::SetMonitors({});
        win::testing::CloseDesktop();
    }

    GraphCreateSettings graphSettings_;
};

const bool listens = (testing::UnitTest::GetInstance()->listeners().Append(new PutBack), true);

}  // namespace
