#pragma once

#include "QzTextField.h"

// The text fields, as the library and the input method's files call them. Functions give 0 unless they say otherwise.
namespace qz {

int StartKeyInputModule();
int EndKeyInputModule();

// Typed characters and edit codes wait in a queue until the message pump hands them to the active field.
int PushInputCharacter(char16_t unit);  // -1 when 1024 wait already
int FlushInputCharacters();             // also those that the system still has, and what is being composed
int ProcessKeyInputPass();

KeyInputRecord* FindKeyInput(int handle);  // null when it is not valid
KeyInputRecord* ActiveKeyInput();          // null when there is none

struct CursorBlink {
    bool enabled = false;
    int interval = 500;  // milliseconds
    int lastToggle = 0;
    bool visible = true;
};
extern CursorBlink cursorBlink;  // written by QzInputString.cpp

int RestartCursorBlink();
void UpdateCursorBlink();  // before a field is drawn

}  // namespace qz
