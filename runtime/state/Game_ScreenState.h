#pragma once

#include <string>

#include "EventPosition.h"
#include "Game_System.h"
#include "ScriptWatch.h"
#include "WindowState.h"

// What the scene loop does next.
enum class SceneIndex : int { Quit = -1, Title = 0, Game = 1 };

// A move of the player to another map, which the frame carries out after the events have run.
struct PendingTransfer {
    bool requested = false;
    int mapId = 0;
    int x = 0, y = 0;   // in half tiles
    int direction = 0;  // 0 keeps it
    EventPosition asker = {};
};

// The transition and the frozen screen. Only Transition.cpp writes it. Graphs are 0 where there is none.
struct TransitionState {
    // How the next transition looks.
    std::string ruleImageFileName;
    int loadedRuleImage = 0;
    bool loadedPlainFade = true;
    int loadedLength = 20;
    bool holds = false;  // the player and the events stand still while a transition runs

    // The transition that runs.
    bool prepared = false;  // the old screen is captured, and nothing is drawn until the start
    ScriptWatch preparedBy;
    bool active = false;
    bool fadesToBlack = false;  // the first half of a transition through black, in which nothing else is drawn
    int activeRuleImage = 0;
    bool activePlainFade = true;
    int activeLength = -1;
    int framesLeft = 20;
    int counter = -1;

    bool frozen = false;       // the frozen screen is shown in place of the map
    ScreenColor frozenTone{};  // the tone that it was captured with
};

// The state of a running game that is not saved.
struct Game_ScreenState {
    SceneIndex sceneIndex = SceneIndex::Title;
    // A game was loaded or reset: the next frame closes the windows and loads their images.
    bool windowsNeedReset = false;

    WindowState windows;

    // The map.
    PendingTransfer pendingTransfer;
    bool playerArrives = false;                                // a transfer is being carried out
    bool characterGraphicChanged = false;                      // a character's graphic was changed in this frame
    bool panoramaTextChanged = false, fogTextChanged = false;  // a script has written the layer's text

    TransitionState transition;

    // The mouse cursor is kept inside the window while both are set.
    bool cursorLock = true;
    bool cursorLockAllowed = false;

    // The player doesn't walk and waiting events don't go on.
    bool IsHeldByTransition() const { return transition.active && transition.holds; }
};

inline Game_ScreenState screenState;
