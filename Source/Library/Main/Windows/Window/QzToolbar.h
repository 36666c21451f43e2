#pragma once

#include <vector>

#include "QzWinAPI.h"

// A bar of buttons along the top of the main window. The picture lies below it.
namespace qz {

inline constexpr int firstToolbarCommand = 1280;  // what the button with the id 0 sends

struct ToolbarButton {
    enum Kind { Plain = 0, Separator = 3 };
    int id = 0;
    Kind kind = Plain;
    bool clicked = false;
};

struct ToolbarState {
    win::HWND window = nullptr;  // null: there is no toolbar
    win::HBITMAP bitmap = nullptr;
    win::HMODULE resourceModule = nullptr;  // null: the program
    std::vector<ToolbarButton> buttons;
};
extern ToolbarState toolbar;  // written by QzToolbar.cpp

// Makes the toolbar, or gives it other pictures: `buttonCount` of them side by side in a file or, without a name, in a
// bitmap resource. Without either it is removed. Its buttons go in each case. Nothing happens in a fitted full screen.
// 0 or -1.
int BuildToolbar(const char* fileName, int buttonCount, int resourceId = -1);
int BuildToolbarW(const char16_t* fileName, int buttonCount, int resourceId = -1);

int RemoveToolbarButtons();     // -1 without a toolbar
int FindToolbarButton(int id);  // its index, or -1
int GetToolbarWindowHeight();   // 0 without a toolbar

// For the window's own files.
void FitToolbar();  // to the window's width
void NoteToolbarCommand(int command);
void ReleaseToolbar();

}  // namespace qz
