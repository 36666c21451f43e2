#include "pads.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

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

PadTaps* TapsOf(SDL_JoystickID id) {
    const auto found = std::ranges::find_if(pads, [&](const auto& pad) { return pad->id == id; });
    return found == pads.end() ? nullptr : &(*found)->taps;
}

// A stick, or a cross that reports as one, is tapped when it goes more than half of the way.
int AwayFromRest(int axis) { return std::abs(axis) > INT16_MAX / 2 ? axis : 0; }

int16_t AxisWithTap(int16_t now, int tapped) {
    return static_cast<int16_t>(tapped && !AwayFromRest(now) ? tapped : now);
}

}  // namespace

void PadTaps::Note(PadPart part, int number, int value) {
    Part& there = parts[{part, number}];
    if (there.now == 0 && value != 0) there.tapped = value;
    there.now = value;
}

int PadTaps::See(PadPart part, int number, int now) {
    seen = true;
    const auto found = parts.find({part, number});
    if (found == parts.end()) return now;
    if (found->second.IsAnew()) return 0;
    return now ? now : found->second.tapped;
}

void PadTaps::ForgetSeen() {
    if (!std::exchange(seen, false)) return;
    for (auto& [name, part] : parts) {
        const bool isStick = name.first == PadPart::Axis || name.first == PadPart::ControllerAxis;
        if (part.IsAnew()) {
            part.told = 0;
        } else {
            part.told = isStick ? 0 : part.now ? part.now : part.tapped;
            part.tapped = 0;
        }
    }
}

int Pad::Axis(int number) {
    if (number >= SDL_JoystickNumAxes(joystick)) return 0;
    return AxisWithTap(SDL_JoystickGetAxis(joystick, number), taps.See(PadPart::Axis, number));
}

int Pad::HatAngle(int number) {
    constexpr int clockwise[] = {SDL_HAT_UP,   SDL_HAT_RIGHTUP,  SDL_HAT_RIGHT, SDL_HAT_RIGHTDOWN,
                                 SDL_HAT_DOWN, SDL_HAT_LEFTDOWN, SDL_HAT_LEFT,  SDL_HAT_LEFTUP};
    constexpr int eighth = 4500;
    if (number >= SDL_JoystickNumHats(joystick)) return -1;
    const int* found =
        std::ranges::find(clockwise, taps.See(PadPart::Hat, number, SDL_JoystickGetHat(joystick, number)));
    return found == std::end(clockwise) ? -1 : static_cast<int>(found - clockwise) * eighth;
}

uint32_t Pad::Buttons() {
    uint32_t bits = 0;
    const int count = std::min(SDL_JoystickNumButtons(joystick), 32);
    for (int button = 0; button < count; ++button) {
        const bool down = taps.See(PadPart::Button, button, SDL_JoystickGetButton(joystick, button));
        bits |= uint32_t{down} << button;
    }
    return bits;
}

bool Pad::ControllerButton(SDL_GameControllerButton button) {
    return taps.See(PadPart::ControllerButton, button, SDL_GameControllerGetButton(controller, button));
}

int16_t Pad::ControllerAxis(SDL_GameControllerAxis axis) {
    return AxisWithTap(SDL_GameControllerGetAxis(controller, axis), taps.See(PadPart::ControllerAxis, axis));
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

void NotePadTap(const SDL_Event& event) {
    const auto note = [](SDL_JoystickID id, PadPart part, int number, int value) {
        if (PadTaps* taps = TapsOf(id)) taps->Note(part, number, value);
    };
    switch (event.type) {
        case SDL_JOYBUTTONDOWN:
        case SDL_JOYBUTTONUP:
            return note(event.jbutton.which, PadPart::Button, event.jbutton.button, event.jbutton.state);
        case SDL_JOYHATMOTION:
            return note(event.jhat.which, PadPart::Hat, event.jhat.hat, event.jhat.value);
        case SDL_JOYAXISMOTION:
            return note(event.jaxis.which, PadPart::Axis, event.jaxis.axis, AwayFromRest(event.jaxis.value));
        case SDL_CONTROLLERBUTTONDOWN:
        case SDL_CONTROLLERBUTTONUP:
            return note(event.cbutton.which, PadPart::ControllerButton, event.cbutton.button, event.cbutton.state);
        case SDL_CONTROLLERAXISMOTION:
            return note(event.caxis.which, PadPart::ControllerAxis, event.caxis.axis, AwayFromRest(event.caxis.value));
    }
}

void ForgetSeenTaps() {
    for (const auto& pad : pads) pad->taps.ForgetSeen();
}

void ForgetAllTaps() {
    for (const auto& pad : pads) pad->taps = {};
}

}  // namespace win
