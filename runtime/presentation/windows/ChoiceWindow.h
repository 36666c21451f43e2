#pragma once

#include <vector>

#include "Game_TextObject.h"

// What a choice gives besides the index of a line.
inline constexpr int choiceByLeftKey = 98, choiceByRightKey = 99, choiceByForcedClose = 100;

// The interpreter's branch state holds the index plus this.
inline constexpr int choiceBranchOffset = 2;

// Shows the pending choice of screenState.windows, moves its cursor by keys and mouse, and hands the result to the
// interpreter that waits for it.
struct Game_ChoiceWindow {
    // An image that is stretched over a box and keeps its corners, in one or more animation frames.
    struct NineSlice {
        std::vector<int> graphs;  // the whole image, then nine cells for each frame; empty without an image
        int cellWidth = 0, cellHeight = 0;
        int frames = 1;
    };

    Game_TextObject text;
    bool open = false;
    int openingDelay = 0;
    int cursorIndex = 0;
    int x = 0, y = 0, contentWidth = 0, contentHeight = 0;  // in the game's pixels

    NineSlice frame, cursor;
    bool fadesIn = false;
    int opacity = 0;  // of the frame
    int blinkPhase = 0;
    int animationCounter = 0;
};
extern Game_ChoiceWindow choiceWindow;

// Loads the images of the frame and the cursor, or loads them again.
void LoadChoiceCursor();
void ReleaseChoiceWindowImages();

void UpdateChoiceWindow();  // once a frame, before the message window
void DrawChoiceWindow();    // after the message window

// Ends the choice, shown or pending, with the cursor's index as its result, and lets its interpreter go on.
void CloseChoiceWindow();
