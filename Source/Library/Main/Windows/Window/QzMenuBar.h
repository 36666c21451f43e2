#pragma once

#include <string>
#include <vector>

#include "QzWinAPI.h"

// The menu bar of the main window. A function that returns an int gives 0 unless it says otherwise.
namespace qz {

struct MenuItem {
    win::HMENU menu;
    int position;
    int command;
    std::u16string text;  // at most 127 units
};

struct MenuBarState {
    win::HMENU menu = nullptr;  // null while none is in use
    bool hidden = false;
    bool attached = false;
    int pulledDown = 0;  // how often the cursor has made it appear in a fitted full screen
    std::vector<MenuItem> items;
    std::vector<int> chosenCommands;  // each once, the first 64
};
extern MenuBarState menuBar;  // written by QzMenuBar.cpp

int EnableMenuBar(bool enable);  // -1 when no menu can be made
int ShowMenuBar(bool show);
bool ShouldShowMenuBar();

// Adds the items of a menu and of its submenus to the list, until that has 128. -1 when the menu can't be read.
int CollectMenuItems(win::HMENU menu);
int LookUpMenuItemText(int command, std::string& text);  // in the narrow code; -1 when no listed item has the command
// 1 for a separator, -1 when there is no such item.
int ReadMenuItemText(win::HMENU menu, int position, win::MENUITEMINFOW& info, std::u16string& text);

// For the window's own files.
int AutoShowMenuBar();  // a fitted full screen shows it while the cursor is near the top
void AttachMenuBar(bool attach);
void FollowCursorOverMenuBar(int hit);  // with the hit-test code of WM_SETCURSOR
void NoteMenuCommand(int command);
void ReleaseMenuBar();

}  // namespace qz
