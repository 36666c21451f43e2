#pragma once

#include <SDL.h>

#include <map>
#include <memory>
#include <vector>

#include "types.h"

// The pads that are plugged in, for all three interfaces that read them.
namespace win {

enum class PadPart { Button, Hat, Axis, ControllerButton, ControllerAxis };

// The buttons, hats and sticks that left their rest since the program last asked. A tap that was over before then still
// counts once. A button or hat that was let go and pressed anew is at rest for once, so that the program sees both
// presses.
struct PadTaps {
    struct Part {
        int now = 0, tapped = 0;  // 0 is at rest
        int told = 0;             // what the program saw when it last asked; 0 for a stick, which may waver
        bool IsAnew() const { return tapped && tapped == told; }
    };
    std::map<std::pair<PadPart, int>, Part> parts;
    bool seen = false;  // the program has asked

    void Note(PadPart part, int number, int value);
    int See(PadPart part, int number, int now = 0);  // what counts for one that is there now
    void ForgetSeen();
};

struct Pad {
    SDL_JoystickID id = -1;
    SDL_Joystick* joystick = nullptr;          // null once it is pulled out
    SDL_GameController* controller = nullptr;  // of a pad whose buttons are known
    int user = -1;                             // its XInput user index, if it has one
    PadTaps taps;

    int Axis(int number);      // -32768 to 32767; 0 for one that it lacks
    int HatAngle(int number);  // in hundredths of a degree; -1 when centred or missing
    uint32_t Buttons();        // the first 32
    bool ControllerButton(SDL_GameControllerButton button);
    int16_t ControllerAxis(SDL_GameControllerAxis axis);
};

// In the order of their arrival. A program without a screen sees only virtual ones.
const std::vector<std::shared_ptr<Pad>>& Pads();
bool LookForPads();  // after one came or went; whether the list changed

void NotePadTap(const SDL_Event& event);  // does nothing with other events
void ForgetSeenTaps();                    // before new events are taken
void ForgetAllTaps();                     // those made while the program wasn't active

}  // namespace win
