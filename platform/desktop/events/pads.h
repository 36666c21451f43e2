#pragma once

#include <SDL.h>

#include <memory>
#include <vector>

#include "types.h"

// The pads that are plugged in, for all three interfaces that read them.
namespace win {

struct Pad {
    SDL_JoystickID id = -1;
    SDL_Joystick* joystick = nullptr;          // null once it is pulled out
    SDL_GameController* controller = nullptr;  // of a pad whose buttons are known
    int user = -1;                             // its XInput user index, if it has one

    int Axis(int number) const;      // -32768 to 32767; 0 for one that it lacks
    int HatAngle(int number) const;  // in hundredths of a degree; -1 when centred or missing
    uint32_t Buttons() const;        // the first 32
};

// In the order of their arrival. A program without a screen sees only virtual ones.
const std::vector<std::shared_ptr<Pad>>& Pads();
bool LookForPads();  // after one came or went; whether the list changed

}  // namespace win
