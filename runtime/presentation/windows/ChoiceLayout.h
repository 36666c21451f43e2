#pragma once

#include "Game_TextObject.h"
#include "WindowImages.h"

// Where the parts of the choice window stand.
struct ChoiceLayout {
    WindowBox frame;
    WindowBox cursor;  // for a line without height at the top of the text

    // It is also where the mouse selects the line.
    WindowBox CursorBox(const Game_TextObject::Line& line) const {
        return {cursor.left, cursor.top + line.top, cursor.right, cursor.bottom + line.top + line.height};
    }
};

// Lays the text out, and puts it and the window where the system variables say.
ChoiceLayout LayOutChoices(Game_TextObject& text);
