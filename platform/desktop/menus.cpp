#include <algorithm>
#include <list>

#include "controls.h"
#include "desktop.h"
#include "failures.h"
#include "modules.h"
#include "testing.h"

// Menus and shortcut keys.
namespace win {

struct Menu {
    struct Item {
        MENUITEMINFOW info;
        std::u16string text;
    };
    std::vector<Item> items;
};

struct AcceleratorTable {
    std::vector<ACCEL> keys;
};

namespace {

std::list<Menu> menus;

bool IsMenu(HMENU menu) {
    return std::ranges::any_of(menus, [&](const Menu& each) { return &each == menu; });
}

const Menu::Item* FindItem(HMENU menu, UINT position) {
    return IsMenu(menu) && position < menu->items.size() ? &menu->items[position] : nullptr;
}

}  // namespace

HMENU CreateMenu() { return MustFail("CreateMenu") ? nullptr : &menus.emplace_back(); }

BOOL DestroyMenu(HMENU menu) {
    if (!IsMenu(menu)) return false;
    const std::vector<Menu::Item> items = std::move(menu->items);
    menus.remove_if([&](const Menu& each) { return &each == menu; });
    for (const Menu::Item& item : items) DestroyMenu(item.info.hSubMenu);
    return true;
}

BOOL InsertMenuItemW(HMENU menu, UINT position, BOOL byPosition, const MENUITEMINFOW* item) {
    if (!IsMenu(menu) || !byPosition) return false;
    const auto place = menu->items.begin() + std::min<ptrdiff_t>(position, std::ssize(menu->items));
    menu->items.insert(place, {*item, item->dwTypeData ? item->dwTypeData : u""});
    return true;
}

int GetMenuItemCount(HMENU menu) { return IsMenu(menu) ? static_cast<int>(menu->items.size()) : -1; }

BOOL GetMenuItemInfoW(HMENU menu, UINT position, BOOL byPosition, MENUITEMINFOW* out) {
    const Menu::Item* item = FindItem(menu, position);
    if (!item || !byPosition || MustFail("GetMenuItemInfoW")) return false;
    if (out->fMask & MIIM_STATE) out->fState = item->info.fState;
    if (out->fMask & MIIM_ID) out->wID = item->info.wID;
    if (out->fMask & MIIM_SUBMENU) out->hSubMenu = item->info.hSubMenu;
    if (out->fMask & MIIM_TYPE) {
        out->fType = item->info.fType;
        const bool copies = out->dwTypeData && out->cch > 0;
        out->cch = static_cast<UINT>(copies ? item->text.copy(out->dwTypeData, out->cch - 1) : item->text.size());
        if (copies) out->dwTypeData[out->cch] = 0;
    }
    return true;
}

BOOL SetMenu(HWND window, HMENU bar) {
    if (!IsOwn(window) || (bar && !IsMenu(bar))) return false;
    window->menu = bar;
    Arrange(*window);
    TellPlace(window);
    return true;
}

BOOL DrawMenuBar(HWND window) { return IsOwn(window) && window->menu; }

bool testing::ChooseMenuItem(HWND window, const std::vector<unsigned>& positions) {
    const Menu::Item* item = nullptr;
    for (const unsigned position : positions) {
        item = FindItem(item ? item->info.hSubMenu : window->menu, position);
        if (!item) return false;
    }
    return item && PostMessageW(window, WM_COMMAND, LOWORD(item->info.wID), 0);
}

HACCEL CreateAcceleratorTableW(const ACCEL* keys, int count) {
    return count > 0 ? new AcceleratorTable{{keys, keys + count}} : nullptr;
}

BOOL DestroyAcceleratorTable(HACCEL table) {
    delete table;
    return table != nullptr;
}

int TranslateAcceleratorW(HWND window, HACCEL table, MSG* message) {
    if (!table) return 0;
    const auto found = std::ranges::find_if(table->keys, [&](const ACCEL& key) {
        return message->message == (key.fVirt & FVIRTKEY ? WM_KEYDOWN : WM_CHAR) && message->wParam == key.key;
    });
    if (found == table->keys.end()) return 0;
    constexpr int byKey = 1;
    Send(window, WM_COMMAND, MAKELPARAM(found->cmd, byKey));
    return 1;
}

static const Export exports[] = {
    {"CreateMenu", CreateMenu},
    {"DestroyMenu", DestroyMenu},
    {"DrawMenuBar", DrawMenuBar},
    {"GetMenuItemCount", GetMenuItemCount},
    {"GetMenuItemInfoW", GetMenuItemInfoW},
    {"SetMenu", SetMenu},
    {"TranslateAcceleratorW", TranslateAcceleratorW},
};
extern const ExportTable menuExports{"user32.dll", exports};

}  // namespace win
