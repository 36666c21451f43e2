#pragma once

#include <array>
#include <string>

#include "WaitingInterpreter.h"

inline constexpr int maxChoices = 10;

// What the message and choice commands and their two windows tell each other. It is never saved.
struct WindowState {
    struct Message {
        std::string text;  // expanded; empty while none is pending or shown
        WaitingInterpreter waitingInterpreter;
        int openingDelay = 0;  // system variable 10 as the command found it
        bool forcedClose = false;
        bool open = false;        // system variable 12
        bool fullyShown = false;  // in this frame
    } message;

    struct Choice {
        std::string text;  // expanded, a line for each choice; empty while none is pending or shown
        int count = 0;
        int cancelIndex = -1;  // what cancelling gives; -1: it does nothing
        bool leftCloses = false, rightCloses = false, forcedCloseHasBranch = false;
        WaitingInterpreter waitingInterpreter;
        bool forcedClose = false;
        int currentIndex = -1;  // system variable 20
    } choice;

    std::array<std::string, maxChoices> choiceTexts;  // of the last choice command, for the string system variables
    bool windowBusy = false;                          // one of the windows is on the screen
    bool choiceFollows = false;                       // the message stays while its choice is made
    bool closeAfterChoice = false;                    // that choice has been made
};
