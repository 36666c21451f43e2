#pragma once

#include "Game_TextObject.h"
#include "GraphicCache.h"
#include "WindowImages.h"

// Shows the pending message of screenState.windows character by character, waits for a key and releases the
// interpreter that waits for it. The game draws the backdrop itself, with pictures.
struct Game_MessageWindow {
    Game_TextObject text;
    bool open = false;
    bool placed = false;   // a message has been on the screen, and windowBusy may still be set for it
    int openingDelay = 0;  // frames in which the text is neither revealed nor drawn
    bool drawn = false;    // since the last update

    bool cursorShown = false;  // the window waits for a key
    int cursorGraph = -1;
    WindowAnimation cursorAnimation;
};
extern Game_MessageWindow messageWindow;

// Loads the key-wait cursor, or loads it again. A message that is open goes on.
void LoadMessageWindowImage(GraphicsReload reason = GraphicsReload::DeviceLost);
void ReleaseMessageWindowImage();

void UpdateMessageWindow();  // once a frame, after the choice window
void DrawMessageWindow();    // before the choice window

// Ends the message, shown or pending, and lets its interpreter go on.
void CloseMessageWindow();
