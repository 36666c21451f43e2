#pragma once

#include "ChoiceLayout.h"
#include "Game_TextObject.h"
#include "GraphicCache.h"
#include "WindowImages.h"

// The results that a choice can have besides the index of a line.
inline constexpr int choiceByLeftKey = 98, choiceByRightKey = 99, choiceByForcedClose = 100;

// The interpreter's branch state holds the index plus this.
inline constexpr int choiceBranchOffset = 2;

// Shows the pending choice of screenState.windows, moves its cursor by keys and mouse, and hands the result to the
// interpreter that waits for it.
struct Game_ChoiceWindow {
    Game_TextObject text;
    bool open = false;
    int openingDelay = 0;
    int cursorIndex = 0;
    int start = 0;                 // where the cursor began
    int mouseX = -1, mouseY = -1;  // where the mouse was when the choice began, or when it last moved the cursor
    double windowScale = 0;        // of the program's window
    int windowSettles = 0;         // frames in which that may still move under the mouse
    ChoiceLayout layout;

    NineSlice frame, cursor;
    bool fadesIn = false;
    int opacity = 0;  // of the frame
    int blinkPhase = 0;
    WindowAnimation cursorAnimation;
};
extern Game_ChoiceWindow choiceWindow;

// Loads the images of the frame and the cursor, or loads them again.
void LoadChoiceCursor(GraphicsReload reason = GraphicsReload::DeviceLost);
void ReleaseChoiceWindowImages();

void UpdateChoiceWindow();  // once a frame, before the message window
void DrawChoiceWindow();    // after the message window

// Ends the choice, shown or pending, with the cursor's index as its result, and lets its interpreter go on.
void CloseChoiceWindow();
