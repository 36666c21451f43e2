#include <SDL.h>

#include <optional>

#include "CursorLock.h"
#include "GameTest.h"
#include "Game_ScreenState.h"
#include "IniSettings.h"

namespace {

using CursorLockTest = GameTest;

TEST_F(CursorLockTest, TheCursorIsConfinedOnlyInAWindowAndWhenThatIsAllowed) {
    OpenScreen(320, 200);
    const auto confinedWidth = [](std::optional<bool> lock) {
        lock ? SetCursorLock(*lock) : ClipCursorToWindow();
        for (Uint32 id = 1; id < 10; ++id) {
            SDL_Window* window = SDL_GetWindowFromID(id);
            if (const SDL_Rect* area = window ? SDL_GetWindowMouseRect(window) : nullptr) return area->w;
        }
        return 0;
    };
    EXPECT_EQ(confinedWidth(true), 0);
    screenState.cursorLockAllowed = true;
    EXPECT_EQ(confinedWidth(std::nullopt), 320);
    EXPECT_EQ(confinedWidth(false), 0);
    EXPECT_EQ(confinedWidth(std::nullopt), 0);
    iniSettings.windowed = false;
    EXPECT_EQ(confinedWidth(true), 0);
}

}  // namespace
