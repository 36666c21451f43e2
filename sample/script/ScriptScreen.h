#pragma once

#include "ScriptFlow.h"

// Tone, flash and transitions:
//
//     Tone(-80, -60, 20, 30), Flash(255, 255, 255, 10), ChangeOver({ShowImage(...)})
namespace script {

inline Script Tone(int red, int green, int blue, int frames, bool wait = false) {
    return line::ScreenColor{0, red, green, blue, frames, wait};
}

inline Script Flash(int red, int green, int blue, int frames, bool wait = false) {
    return line::ScreenColor{1, red, green, blue, frames, wait};
}

// Hides what `changes` do to the screen behind the transition that is set, and waits for its end.
inline Script ChangeOver(const Script& changes) { return {line::PrepareTransition{}, changes, line::Transition{true}}; }

}  // namespace script
