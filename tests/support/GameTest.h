#pragma once

#include <functional>
#include <string>
#include <vector>

#include "StoredPicture.h"
#include "TemporaryFolder.h"

// An empty game folder that is the current one. The program speaks English, and error boxes and system messages are
// kept instead of shown: one that the test doesn't take fails it. The system database has its types, and no rows but
// the spare ones of the sound lists. The clock goes on only as the program waits.
class GameTest : public TemporaryFolder {
protected:
    GameTest();
    void TearDown() override;

    // Starts the library as the program does, with a black back screen of this size as the draw target.
    static void OpenScreen(int width = 640, int height = 480);

    // The texts of all boxes since the last call.
    static std::vector<std::string> TakeErrors();
    static void KeepErrors();  // again, after somebody else has installed a handler

    // Runs frames until the condition holds. Fails if it doesn't after 600 of them, or if `runFrame` gives false.
    static testing::AssertionResult FramesUntil(const std::function<bool()>& condition,
                                                const std::function<bool()>& runFrame);
};
