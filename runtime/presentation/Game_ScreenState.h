#pragma once

#include <array>
#include <string>

struct Game_Interpreter;

// What the scene loop does next.
enum class SceneIndex : int { Quit = -1, Title = 0, Game = 1 };

// What the message command and the message window tell each other.
struct MessageState {
    std::string pendingText;  // empty: there is no message
    int waitType = -1;        // 1: waitingInterpreter waits for the window to close
    Game_Interpreter* waitingInterpreter = nullptr;
    int openingDelay = 0;     // system variable 10 as it was when the command ran
    bool isOpen = false;      // system variable 12
    bool fullyShown = false;  // in this frame
    bool choiceFollows = false;
    bool closeAfterChoice = false;
    bool forcedClose = false;
};

// What the choice command and the choice window tell each other.
struct ChoiceState {
    static constexpr int leftKeyEnds = 1, rightKeyEnds = 2, forcedCloseEnds = 4;  // bits of `options`

    std::string pendingText;  // a choice a line; empty: there is none to make
    int count = 0;
    int cancelIndex = 0;  // -1: can't be cancelled
    int options = 0;
    int branchSlot = -1;  // where waitingInterpreter takes the result; -1: nobody waits
    Game_Interpreter* waitingInterpreter = nullptr;
    int currentIndex = -1;  // system variable 20; -1 while no choice is open
    bool forcedClose = false;
};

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

    // Windows.
    MessageState message;
    ChoiceState choice;
    std::array<std::string, 10> choiceTexts;  // of the last choice command, for string system variables
    bool windowBusy = false;                  // a message or a choice is on the screen

    // The map.
    PendingTransfer pendingTransfer;
    bool tilesFromFile = false;           // the save that was loaded holds no tiles: the frame calls SetCurrentMap
    bool restoringSave = false;           // events keep their saved looks when their pages are chosen
    bool tilesetReloadRequested = false;  // the frame calls LoadTileset
    bool spriteFlag = false;              // a character's graphic was changed in this frame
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

    // Sound, where arrays by music, background sound and effect.
    std::array<int, 3> regularRowCount{};  // the rows before the ten spare ones
    std::array<int, 3> spareRowCursor{};
    int bgmRowVolume = 0, bgsRowVolume = 0;  // percent
    int fileSoundVolume = 0;                 // of the last sound that was played by its file's name
    bool midiPaused = false;                 // because the music's volume is 0

    // The mouse cursor is kept inside the window while both are set.
    bool cursorLock = true;
    bool cursorLockAllowed = false;

    // The player doesn't walk and waiting events don't go on.
    bool IsHeldByTransition() const { return transitionActive && transitionHoldFlag; }
};

extern Game_ScreenState screenState;

// Sets cursorLock to `lock` unless that is -1, and confines the mouse cursor or frees it.
void ClipCursorToWindow(int lock);
