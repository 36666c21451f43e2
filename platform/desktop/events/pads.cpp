#include "pads.h"

#include <algorithm>

#include "desktop.h"
#include "xinput.h"

namespace win {

namespace {

std::vector<std::shared_ptr<Pad>> pads;
bool started = false;

bool HasPadWith(int Pad::*field, int value) {
    return std::ranges::any_of(pads, [&](const auto& pad) { return (*pad).*field == value; });
}

int FindFreeUser() {
    for (int user = 0; user < static_cast<int>(XUSER_MAX_COUNT); ++user) {
        if (!HasPadWith(&Pad::user, user)) return user;
    }
    return -1;
}

bool Open(int device) {
    const SDL_JoystickID id = SDL_JoystickGetDeviceInstanceID(device);
    if (HasPadWith(&Pad::id, id) || !(HasScreen() || SDL_JoystickIsVirtual(device))) return false;
    Pad pad{.id = id, .joystick = SDL_JoystickOpen(device)};
    if (!pad.joystick) return false;
    if (SDL_IsGameController(device)) pad.controller = SDL_GameControllerOpen(device);
    if (pad.controller) pad.user = FindFreeUser();
    pads.push_back(std::make_shared<Pad>(pad));
    return true;
}

bool CloseIfGone(const std::shared_ptr<Pad>& pad) {
    if (SDL_JoystickGetAttached(pad->joystick)) return false;
    if (pad->controller) SDL_GameControllerClose(pad->controller);
    SDL_JoystickClose(pad->joystick);
    *pad = {};
    return true;
}

}  // namespace

int Pad::Axis(int number) const {
    return number < SDL_JoystickNumAxes(joystick) ? SDL_JoystickGetAxis(joystick, number) : 0;
}

int Pad::HatAngle(int number) const {
    constexpr Uint8 clockwise[] = {SDL_HAT_UP,   SDL_HAT_RIGHTUP,  SDL_HAT_RIGHT, SDL_HAT_RIGHTDOWN,
                                   SDL_HAT_DOWN, SDL_HAT_LEFTDOWN, SDL_HAT_LEFT,  SDL_HAT_LEFTUP};
    constexpr int eighth = 4500;
    if (number >= SDL_JoystickNumHats(joystick)) return -1;
    const Uint8* found = std::ranges::find(clockwise, SDL_JoystickGetHat(joystick, number));
    return found == std::end(clockwise) ? -1 : static_cast<int>(found - clockwise) * eighth;
}

uint32_t Pad::Buttons() const {
    uint32_t bits = 0;
    const int count = std::min(SDL_JoystickNumButtons(joystick), 32);
    for (int button = 0; button < count; ++button) bits |= uint32_t{SDL_JoystickGetButton(joystick, button)} << button;
    return bits;
}

const std::vector<std::shared_ptr<Pad>>& Pads() {
    if (!started) {
        // Whether an inactive program may read a pad is for the interfaces to say.
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        started = true;
        if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0) LookForPads();
    }
    return pads;
}

bool LookForPads() {
    bool changed = std::erase_if(pads, CloseIfGone) > 0;
    for (int device = 0; device < SDL_NumJoysticks(); ++device) changed |= Open(device);
    return changed;
}

}  // namespace win
