#include "joystick.h"

#include "failures.h"
#include "modules.h"
#include "pads.h"

namespace win {

UINT joyGetDevCapsW(UINT id, JOYCAPSW* capabilities, UINT) {
    if (id >= Pads().size()) return JOYERR_UNPLUGGED;
    SDL_Joystick* joystick = Pads()[id]->joystick;
    *capabilities = {.wNumButtons = static_cast<UINT>(SDL_JoystickNumButtons(joystick))};
    int axis = 2;
    for (const UINT has : {JOYCAPS_HASZ, JOYCAPS_HASR, JOYCAPS_HASU, JOYCAPS_HASV}) {
        if (axis++ < SDL_JoystickNumAxes(joystick)) capabilities->wCaps |= has;
    }
    if (SDL_JoystickNumHats(joystick) > 0) capabilities->wCaps |= JOYCAPS_HASPOV;
    return JOYERR_NOERROR;
}

UINT joyGetPosEx(UINT id, JOYINFOEX* position) {
    if (id >= Pads().size() || MustFail("joyGetPosEx")) return JOYERR_UNPLUGGED;
    Pad& pad = *Pads()[id];
    int axis = 0;
    for (DWORD* value : {&position->dwXpos, &position->dwYpos, &position->dwZpos, &position->dwRpos, &position->dwUpos,
                         &position->dwVpos}) {
        *value = pad.Axis(axis++) - INT16_MIN;
    }
    position->dwButtons = pad.Buttons();
    position->dwPOV = pad.HatAngle(0) < 0 ? JOY_POVCENTERED : pad.HatAngle(0);
    return JOYERR_NOERROR;
}

static const Export exports[] = {
    {"joyGetDevCapsW", joyGetDevCapsW},
    {"joyGetPosEx", joyGetPosEx},
};
extern const ExportTable joystickExports{"winmm.dll", exports};

}  // namespace win
