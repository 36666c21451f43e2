#include <algorithm>
#include <cstring>
#include <utility>

#include "desktop.h"
#include "modules.h"
#include "presses.h"

// The desktop's keys as the virtual keys of Windows.
namespace win {

namespace {

// The keys whose place on the keyboard says what they are. Letters and digits go by what is printed on them.
constexpr std::pair<SDL_Scancode, int> keysByPlace[] = {
    {SDL_SCANCODE_BACKSPACE, VK_BACK},
    {SDL_SCANCODE_TAB, VK_TAB},
    {SDL_SCANCODE_RETURN, VK_RETURN},
    {SDL_SCANCODE_KP_ENTER, VK_RETURN},
    {SDL_SCANCODE_PAUSE, VK_PAUSE},
    {SDL_SCANCODE_CAPSLOCK, VK_CAPITAL},
    {SDL_SCANCODE_ESCAPE, VK_ESCAPE},
    {SDL_SCANCODE_INTERNATIONAL4, VK_CONVERT},
    {SDL_SCANCODE_INTERNATIONAL5, VK_NONCONVERT},
    {SDL_SCANCODE_SPACE, VK_SPACE},
    {SDL_SCANCODE_PAGEUP, VK_PRIOR},
    {SDL_SCANCODE_PAGEDOWN, VK_NEXT},
    {SDL_SCANCODE_END, VK_END},
    {SDL_SCANCODE_HOME, VK_HOME},
    {SDL_SCANCODE_LEFT, VK_LEFT},
    {SDL_SCANCODE_UP, VK_UP},
    {SDL_SCANCODE_RIGHT, VK_RIGHT},
    {SDL_SCANCODE_DOWN, VK_DOWN},
    {SDL_SCANCODE_PRINTSCREEN, VK_SNAPSHOT},
    {SDL_SCANCODE_INSERT, VK_INSERT},
    {SDL_SCANCODE_DELETE, VK_DELETE},
    {SDL_SCANCODE_LGUI, VK_LWIN},
    {SDL_SCANCODE_RGUI, VK_RWIN},
    {SDL_SCANCODE_APPLICATION, VK_APPS},
    {SDL_SCANCODE_KP_0, VK_NUMPAD0},
    {SDL_SCANCODE_KP_MULTIPLY, VK_MULTIPLY},
    {SDL_SCANCODE_KP_PLUS, VK_ADD},
    {SDL_SCANCODE_KP_MINUS, VK_SUBTRACT},
    {SDL_SCANCODE_KP_PERIOD, VK_DECIMAL},
    {SDL_SCANCODE_KP_DIVIDE, VK_DIVIDE},
    {SDL_SCANCODE_NUMLOCKCLEAR, VK_NUMLOCK},
    {SDL_SCANCODE_SCROLLLOCK, VK_SCROLL},
    {SDL_SCANCODE_LSHIFT, VK_LSHIFT},
    {SDL_SCANCODE_RSHIFT, VK_RSHIFT},
    {SDL_SCANCODE_LCTRL, VK_LCONTROL},
    {SDL_SCANCODE_RCTRL, VK_RCONTROL},
    {SDL_SCANCODE_LALT, VK_LMENU},
    {SDL_SCANCODE_RALT, VK_RMENU},
    {SDL_SCANCODE_SEMICOLON, VK_OEM_1},
    {SDL_SCANCODE_EQUALS, VK_OEM_PLUS},
    {SDL_SCANCODE_COMMA, VK_OEM_COMMA},
    {SDL_SCANCODE_MINUS, VK_OEM_MINUS},
    {SDL_SCANCODE_PERIOD, VK_OEM_PERIOD},
    {SDL_SCANCODE_SLASH, VK_OEM_2},
    {SDL_SCANCODE_GRAVE, VK_OEM_3},
    {SDL_SCANCODE_LEFTBRACKET, VK_OEM_4},
    {SDL_SCANCODE_BACKSLASH, VK_OEM_5},
    {SDL_SCANCODE_RIGHTBRACKET, VK_OEM_6},
    {SDL_SCANCODE_APOSTROPHE, VK_OEM_7},
    {SDL_SCANCODE_NONUSBACKSLASH, VK_OEM_102},
};

PressReader keyStateReader;

// The capital that a key stands for; 0 for none. Where its symbol is no Latin letter its place decides, unless the
// layout has that letter elsewhere.
int LetterOf(SDL_Scancode place, SDL_Keycode symbol) {
    if (symbol >= SDLK_a && symbol <= SDLK_z) return 'A' + (symbol - SDLK_a);
    if (place < SDL_SCANCODE_A || place > SDL_SCANCODE_Z) return 0;
    const SDL_Scancode own = SDL_GetScancodeFromKey(SDLK_a + (place - SDL_SCANCODE_A));
    return own == SDL_SCANCODE_UNKNOWN || own == place ? 'A' + (place - SDL_SCANCODE_A) : 0;
}

bool HasControlAlone(const SDL_Keysym& key) { return key.mod & KMOD_CTRL && !(key.mod & (KMOD_ALT | KMOD_MODE)); }

// The right one may be AltGr, which types.
bool HasLeftAltAlone(const SDL_Keysym& key) {
    return key.mod & KMOD_LALT && !(key.mod & (KMOD_CTRL | KMOD_RALT | KMOD_MODE));
}

int VirtualKey(SDL_Scancode place) {
    if (const int letter = LetterOf(place, SDL_GetKeyFromScancode(place))) return letter;
    if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_9) return '1' + (place - SDL_SCANCODE_1);
    if (place == SDL_SCANCODE_0) return '0';
    if (place >= SDL_SCANCODE_KP_1 && place <= SDL_SCANCODE_KP_9) return VK_NUMPAD1 + (place - SDL_SCANCODE_KP_1);
    if (place >= SDL_SCANCODE_F1 && place <= SDL_SCANCODE_F12) return VK_F1 + (place - SDL_SCANCODE_F1);
    const auto found = std::ranges::find(keysByPlace, place, &std::pair<SDL_Scancode, int>::first);
    return found == std::end(keysByPlace) ? 0 : found->second;
}

// The characters that don't come as text; 0 for none.
int ControlCharacter(const SDL_Keysym& key) {
    switch (key.sym) {
        case SDLK_BACKSPACE:
        case SDLK_TAB:
        case SDLK_RETURN:
        case SDLK_ESCAPE:
            return key.sym;
        case SDLK_KP_ENTER:
            return SDLK_RETURN;
        default:
            const int letter = HasControlAlone(key) ? LetterOf(key.scancode, key.sym) : 0;
            return letter ? letter - 'A' + 1 : 0;
    }
}

}  // namespace

void TakeKey(const SDL_KeyboardEvent& event) {
    const HWND window = WindowById(event.windowID);
    const bool down = event.state == SDL_PRESSED;
    NoteKey(event.keysym.scancode, down);
    const bool withAlt = event.keysym.mod & KMOD_ALT && !(event.keysym.mod & KMOD_CTRL);
    const UINT message = withAlt ? (down ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (down ? WM_KEYDOWN : WM_KEYUP);
    PostMessageW(window, message, VirtualKey(event.keysym.scancode), 0);
    const int character = down ? ControlCharacter(event.keysym) : 0;
    // Enter or Escape may still be held from the message before a text field, and would end that at once.
    const bool staysFromBefore = event.repeat && (character == SDLK_RETURN || character == SDLK_ESCAPE);
    if (character && !staysFromBefore) PostMessageW(window, withAlt ? WM_SYSCHAR : WM_CHAR, character, 0);
}

bool IsShortcut(const SDL_Event& event) {
    return event.type == SDL_KEYDOWN && (HasControlAlone(event.key.keysym) || HasLeftAltAlone(event.key.keysym));
}

BOOL GetKeyboardState(BYTE* keys) {
    constexpr int keyCount = 256;
    const Presses presses = keyStateReader.Read();
    std::memset(keys, 0, keyCount);
    for (int place = 0; place < firstMouseButton; ++place) {
        if (presses[place]) keys[VirtualKey(static_cast<SDL_Scancode>(place))] = pressedByte;
    }
    keys[0] = 0;
    keys[VK_SHIFT] = keys[VK_LSHIFT] | keys[VK_RSHIFT];
    keys[VK_CONTROL] = keys[VK_LCONTROL] | keys[VK_RCONTROL];
    keys[VK_MENU] = keys[VK_LMENU] | keys[VK_RMENU];

    int button = firstMouseButton;
    for (const int key : {VK_LBUTTON, VK_RBUTTON, VK_MBUTTON, VK_XBUTTON1, VK_XBUTTON2}) {
        if (presses[button++]) keys[key] = pressedByte;
    }
    return true;
}

static const Export exports[] = {
    {"GetKeyboardState", GetKeyboardState},
};
extern const ExportTable keyboardExports{"user32.dll", exports};

}  // namespace win
