#pragma once

#include <string>

#include "WindowState.h"

// What the scene loop does next.
enum class SceneIndex : int { Quit = -1, Title = 0, Game = 1 };

// A move of the player to another map, which the frame carries out after the events have run.
struct PendingTransfer {
    bool requested = false;
    int mapId = 0;
    int x = 0, y = 0;   // in half tiles
    int direction = 0;  // 0 keeps it
};

// The state of a running game that is not saved.
struct Game_ScreenState {
    SceneIndex sceneIndex = SceneIndex::Title;
    bool resetFlag = false;  // a game was loaded or reset: the next frame closes the windows and loads their images

    WindowState windows;

    // The map.
    PendingTransfer pendingTransfer;
    bool tilesetReloadRequested = false;                       // the frame calls LoadTileset
    bool spriteFlag = false;                                   // a character's graphic was changed in this frame
    bool panoramaTextChanged = false, fogTextChanged = false;  // panoramaFogBytes

    // The transition that is set for the future. Graphs are 0 where there is none.
    std::string ruleImageFileName;
    int loadedRuleImage = 0;
    bool loadedPlainFade = true;
    int loadedTransitionLength = 20;
    bool transitionHoldFlag = false;

    // The transition that runs.
    bool transitionPrepared = false;  // the old screen is captured, and nothing is drawn until the start
    bool transitionActive = false;
    bool twoPhasePending = false;  // the old screen fades to black first, and nothing else is drawn meanwhile
    int activeRuleImage = 0;
    bool activePlainFade = true;
    int activeTransitionLength = -1;
    int transitionFramesLeft = 20;
    int transitionCounter = -1;

    int transitionScreen = 0, frozenScreen = 0;  // graphs of the screen's size

    // The mouse cursor is kept inside the window while both are set.
    bool cursorLock = true;
    bool cursorLockAllowed = false;

    // The player doesn't walk and waiting events don't go on.
    bool IsHeldByTransition() const { return transitionActive && transitionHoldFlag; }
};

inline Game_ScreenState screenState;

// Sets cursorLock to `lock` unless that is -1, and confines the mouse cursor or frees it.
void ClipCursorToWindow(int lock);
