/*
 * Turns a player's actions into SDL input. Keys, mouse, focus and text become events that Push
 * addresses to the main window and puts at the end of SDL's queue, so they arrive in the order of
 * the calls. Pad takes another way: it attaches a virtual joystick and sets its state, and SDL
 * makes the events from that.
 */
#pragma once

#include <SDL.h>

#include <utility>

#include "QzSystem.h"
#include "QzWindow.h"
#include "testing.h"

// What a player does at the main window, as the desktop would tell it. It arrives with the next pump.
namespace player {

inline void Push(Uint32 type, SDL_Event event) {
    event.type = type;
    // Writing through `window` serves the other kinds of event too, because the ones sent here all
    // keep their window ID at the same place in the union.
    event.window.windowID = SDL_GetWindowID(win::testing::NativeWindow(qz::GetMainWindowHandle()));
    SDL_PushEvent(&event);
}

inline void SetKey(SDL_Scancode place, bool down, Uint16 modifiers = 0) {
    Push(down ? SDL_KEYDOWN : SDL_KEYUP,
         {.key = {.state = down, .keysym = {place, SDL_GetKeyFromScancode(place), modifiers}}});
}

// Both events are queued before anything is pumped, so one pump can bring the press and the
// release together.
inline void TapKey(SDL_Scancode place, Uint16 modifiers = 0) {
    SetKey(place, true, modifiers);
    SetKey(place, false, modifiers);
}

inline void SetMouseButton(Uint8 button, bool down, int x = 0, int y = 0) {
    Push(down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP, {.button = {.button = button, .state = down, .x = x, .y = y}});
}

inline void MoveMouse(int x, int y) { Push(SDL_MOUSEMOTION, {.motion = {.x = x, .y = y}}); }
// Positive notches turn the wheel away from the user, as SDL counts them.
inline void TurnWheel(int notches) { Push(SDL_MOUSEWHEEL, {.wheel = {.y = notches}}); }

inline void SetFocus(bool gained) {
    const Uint8 change = gained ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
    Push(SDL_WINDOWEVENT, {.window = {.event = change}});
}

// Up to 31 bytes.
inline void Type(const char* text) {
    SDL_Event event = {};
    SDL_strlcpy(event.text.text, text, sizeof event.text.text);
    Push(SDL_TEXTINPUT, event);
}

// What the input method shows: `converting` characters from the cursor on are being converted.
inline void Compose(const char* text, int cursor, int converting = 0) {
    SDL_Event event = {.edit = {.start = cursor, .length = converting}};
    // SDL_strlcpy returns the full length of the text, so a result below the buffer's size means
    // that nothing was cut: 31 bytes still fit into 32 with the final zero, 32 bytes take the
    // extended event.
    if (SDL_strlcpy(event.edit.text, text, sizeof event.edit.text) < sizeof event.edit.text) {
        return Push(SDL_TEXTEDITING, event);
    }
    // This event carries only a pointer, so the text needs a heap copy that outlives the call;
    // whoever takes the event frees it with SDL_free.
    Push(SDL_TEXTEDITING_EXT, {.editExt = {.text = SDL_strdup(text), .start = cursor, .length = converting}});
}

// A pad that is plugged in for as long as this lives: one of the usual shape, or a joystick that nobody knows.
class Pad {
public:
    enum Kind { controller, joystick };

    // SDL keeps `this` for the rumble callback, which writes `motors`. The pad must therefore stay
    // where it is, and copying is deleted.
    explicit Pad(Kind kind) {
        const SDL_VirtualJoystickDesc description = {
            .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
            .type =
                static_cast<Uint16>(kind == controller ? SDL_JOYSTICK_TYPE_GAMECONTROLLER : SDL_JOYSTICK_TYPE_WHEEL),
            .naxes = 6,
            .nbuttons = static_cast<Uint16>(kind == controller ? 15 : 32),
            .nhats = kind == joystick,
            .vendor_id = 0x12AB,
            .product_id = static_cast<Uint16>(0x34C0 + kind),
            .name = "Test pad",
            .userdata = this,
            .Rumble = [](void* pad, Uint16 slow, Uint16 fast) {
                static_cast<Pad*>(pad)->motors = {slow, fast};
                return 0;
            }};
        joystick_ = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description));
        if (kind == joystick) return;
        // A virtual axis starts at 0, which is halfway for a trigger. The lowest value is the
        // released one.
        SetAxis(SDL_CONTROLLER_AXIS_TRIGGERLEFT, INT16_MIN);
        SetAxis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, INT16_MIN);
    }
    ~Pad() {
        // Detaching wants a device index, and indices shift as devices come and go, so the index
        // is looked up anew from the instance ID, which stays the same.
        for (int device = 0; device < SDL_NumJoysticks(); ++device) {
            if (SDL_JoystickGetDeviceInstanceID(device) != SDL_JoystickInstanceID(joystick_)) continue;
            SDL_JoystickDetachVirtual(device);
            break;
        }
        SDL_JoystickClose(joystick_);
    }
    Pad(const Pad&) = delete;
    Pad& operator=(const Pad&) = delete;

    // The setters only store the new state; SDL reports it at its next update of the joysticks.
    void SetButton(int button, bool down) { SDL_JoystickSetVirtualButton(joystick_, button, down); }
    void SetAxis(int axis, int value) { SDL_JoystickSetVirtualAxis(joystick_, axis, static_cast<Sint16>(value)); }
    void SetHat(Uint8 direction) { SDL_JoystickSetVirtualHat(joystick_, 0, direction); }

    std::pair<int, int> motors;  // their speeds, the slow one first

private:
    SDL_Joystick* joystick_;
};

}  // namespace player
