#pragma once

#include "gdi.h"
#include "user.h"

// Toolbars, menus and shortcut keys. They are records that take their room and send their commands as WM_COMMAND, with
// the command's id in wParam. Nothing draws them.
namespace win {

// A toolbar is a child window of this class, along the top of its parent. A click on a button sends its command.

void InitCommonControls();
inline constexpr char16_t TOOLBARCLASSNAMEW[] = u"ToolbarWindow32";

struct TBBUTTON {
    int iBitmap = 0, idCommand = 0;
    BYTE fsState = 0, fsStyle = 0;
    DWORD dwData = 0;
    int iString = 0;
};
constexpr BYTE TBSTYLE_SEP = 1;
struct TBADDBITMAP {
    HBITMAP nID;
};
struct TBREPLACEBITMAP {
    HBITMAP nIDOld, nIDNew;
    int nButtons;
};
constexpr UINT TB_ADDBITMAP = 0x413;         // wParam: the pictures in it, lParam: a TBADDBITMAP
constexpr UINT TB_DELETEBUTTON = 0x416;      // wParam: its index
constexpr UINT TB_BUTTONCOUNT = 0x418;       // gives it
constexpr UINT TB_BUTTONSTRUCTSIZE = 0x41E;  // wParam: the size of a TBBUTTON; no button can be added before
constexpr UINT TB_SETBITMAPSIZE = 0x420;     // lParam: the size of one picture
constexpr UINT TB_REPLACEBITMAP = 0x42E;     // lParam: a TBREPLACEBITMAP
constexpr UINT TB_ADDBUTTONSW = 0x444;       // wParam: their count, lParam: the TBBUTTONs

// Menus. A bar takes its room in the frame of a window that has a caption. Items are named by their position.

struct MENUITEMINFOW {
    UINT fMask = 0;  // what is asked for, or given
    UINT fType = 0;
    UINT fState = 0;
    UINT wID = 0;
    HMENU hSubMenu = nullptr;
    char16_t* dwTypeData = nullptr;  // the text, which belongs to MIIM_TYPE
    UINT cch = 0;                    // the room for it; afterwards its length
};
constexpr UINT MIIM_STATE = 1, MIIM_ID = 2, MIIM_SUBMENU = 4, MIIM_TYPE = 0x10;
constexpr UINT MFT_SEPARATOR = 0x800;

HMENU CreateMenu();
BOOL DestroyMenu(HMENU menu);  // and its submenus
BOOL InsertMenuItemW(HMENU menu, UINT position, BOOL byPosition, const MENUITEMINFOW* item);
int GetMenuItemCount(HMENU menu);  // -1 for what is no menu
BOOL GetMenuItemInfoW(HMENU menu, UINT position, BOOL byPosition, MENUITEMINFOW* item);
BOOL SetMenu(HWND window, HMENU bar);  // null takes it away; the window keeps its outer size
BOOL DrawMenuBar(HWND window);

// Shortcut keys.

using HACCEL = struct AcceleratorTable*;
struct ACCEL {
    BYTE fVirt;  // FVIRTKEY: `key` is a key and no character
    WORD key, cmd;
};
constexpr BYTE FVIRTKEY = 1;
HACCEL CreateAcceleratorTableW(const ACCEL* keys, int count);
BOOL DestroyAcceleratorTable(HACCEL table);
int TranslateAcceleratorW(HWND window, HACCEL table, MSG* message);  // 1 when it sent the command of the message's key

}  // namespace win
