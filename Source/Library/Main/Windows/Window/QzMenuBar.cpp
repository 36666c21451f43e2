/*
 * Keeps the window's menu bar, the list of its items and the commands chosen from it. Whether the
 * bar is attached follows from the menu, the hidden setting, the screen mode and the cursor, and
 * ShowMenuBar brings the window into line with that. In a fitted full screen the cursor pulls the
 * bar down, by its height on the screen with software drawing and by hit-test codes with hardware
 * drawing.
 */
#include "QzMenuBar.h"

#include <algorithm>

#include "QzChar.h"
#include "QzGraphicsBackEnd.h"
#include "QzInput.h"
#include "QzWindowState.h"

namespace qz {

MenuBarState menuBar;

namespace {

constexpr size_t mostItems = 128, mostChosenCommands = 64;
constexpr int textRoom = 128;
constexpr int nearTop = 60;  // pixels of the screen
constexpr int mostPulls = 5;

}  // namespace

int EnableMenuBar(bool enable) {
    menuBar.items.clear();
    menuBar.chosenCommands.clear();
    if (enable && !menuBar.menu) menuBar.menu = WinApi().CreateMenu();
    if (enable && !menuBar.menu) return -1;
    ShowMenuBar(enable);
    // Follows ShowMenuBar, which takes the bar off and adapts the window's style while the menu
    // still exists.
    if (!enable) ReleaseMenuBar();
    return 0;
}

int ShowMenuBar(bool show) {
    if (!menuBar.menu) return 0;
    menuBar.hidden = !show;
    // Nothing is redrawn when the bar is already as it should be, so AutoShowMenuBar can ask again
    // on every run of the pump.
    if (ShouldShowMenuBar() == menuBar.attached) return 0;
    AttachMenuBar(!menuBar.attached);
    if (!IsFittedFullScreen()) ApplyWindowStyle(false);
    WinApi().UpdateWindow(mainWindow.handle);
    return 0;
}

bool ShouldShowMenuBar() {
    return mainWindow.handle && menuBar.menu && !menuBar.hidden && (!IsFittedFullScreen() || menuBar.pulledDown > 0);
}

int AutoShowMenuBar() {
    if (!IsFittedFullScreen()) return 0;
    int y = 0;
    GetMousePosition(nullptr, &y);
    if (IsHardwareDrawing()) {
        AttachMenuBar(true);
        return y > nearTop ? SetCursorVisible(-1) : 0;
    }
    // Becomes 1 or 0 here: a cursor at y = 59 pulls the bar down, one at y = 60 lets it go.
    menuBar.pulledDown = y < nearTop;
    SetUseGdiWithDevice(GetUseGdiWithDevice());
    SetCursorVisible(-1);
    return ShowMenuBar(!menuBar.hidden);
}

void AttachMenuBar(bool attach) {
    if (!menuBar.menu || attach == menuBar.attached) return;
    menuBar.attached = attach;
    WinApi().SetMenu(mainWindow.handle, attach ? menuBar.menu : nullptr);
}

// A device paints over the menu unless it is told to leave room for the system's own drawing.
void FollowCursorOverMenuBar(int hit) {
    if (!menuBar.menu || !IsFittedFullScreen() || !IsHardwareDrawing()) return;
    if (hit == win::HTMENU || hit == win::HTCAPTION) {
        // WM_SETCURSOR comes with each movement of the mouse, so the bar is redrawn for the first
        // 5 only. Leaving the bar sets the count back to 0.
        if (menuBar.pulledDown >= mostPulls) return;
        backEnd->SetDeviceDialogBoxMode(true);
        WinApi().DrawMenuBar(mainWindow.handle);
        ++menuBar.pulledDown;
        SetCursorVisible(-1);
    } else if (hit != win::HTNOWHERE && menuBar.pulledDown > 0) {
        backEnd->SetDeviceDialogBoxMode(false);
        menuBar.pulledDown = 0;
    }
}

int ReadMenuItemText(win::HMENU menu, int position, win::MENUITEMINFOW& info, std::u16string& text) {
    char16_t buffer[textRoom] = {};
    info = {.fMask = win::MIIM_STATE | win::MIIM_ID | win::MIIM_SUBMENU | win::MIIM_TYPE,
            .dwTypeData = buffer,
            .cch = textRoom};
    const bool found = WinGetMenuItemInfo(menu, position, true, &info);
    // The buffer ends with this function, so the caller must not get a pointer to it.
    info.dwTypeData = nullptr;
    text = buffer;
    return !found ? -1 : (info.fType & win::MFT_SEPARATOR) != 0;
}

int CollectMenuItems(win::HMENU menu) {
    const int count = WinApi().GetMenuItemCount(menu);
    // A submenu's items follow the item that opens it. Separators are left out but still count as
    // positions: an item, a separator and an item are listed with positions 0 and 2. A full list
    // ends the loop without an error.
    for (int position = 0; position < count && menuBar.items.size() < mostItems; ++position) {
        win::MENUITEMINFOW info;
        std::u16string text;
        const int result = ReadMenuItemText(menu, position, info, text);
        if (result < 0) return -1;
        if (result > 0) continue;
        menuBar.items.push_back({menu, position, win::LOWORD(info.wID), text});
        if (info.hSubMenu && CollectMenuItems(info.hSubMenu) != 0) return -1;
    }
    return count < 0 ? -1 : 0;
}

int LookUpMenuItemText(int command, std::string& text) {
    const auto found = std::ranges::find(menuBar.items, command, &MenuItem::command);
    if (found == menuBar.items.end()) return -1;
    text = WideToNarrow(found->text);
    return 0;
}

void NoteMenuCommand(int command) {
    std::vector<int>& chosen = menuBar.chosenCommands;
    // A repeated command and a 65th different one are dropped; the others keep the order of their
    // first choice.
    if (menuBar.menu && chosen.size() < mostChosenCommands && !std::ranges::count(chosen, command)) {
        chosen.push_back(command);
    }
}

void ReleaseMenuBar() {
    if (!menuBar.menu) return;
    // Windows destroys an attached menu together with its window, so the menu is detached before
    // it is destroyed here.
    AttachMenuBar(false);
    WinApi().DestroyMenu(menuBar.menu);
    menuBar = {};
}

}  // namespace qz
