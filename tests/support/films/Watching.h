#pragma once

#include "Films.h"
#include "Hearing.h"
#include "QzSoundSystem.h"
#include "kernel.h"
#include "testing.h"

// A sound card that plays as the test's clock goes, and what a listener makes of a film's sound.
namespace films {

// Before the library starts.
inline void UseTestClockForSound() {
    win::testing::SetSoundCard({});
    win::testing::SetProcessorCount(1);  // sounds are then refilled only by Wait
}

// Lets time pass, and gives what was heard meanwhile.
inline hearing::Frames Wait(int milliseconds) {
    hearing::Frames heard;
    for (int step; milliseconds > 0; milliseconds -= step) {
        step = std::min(milliseconds, 10);
        win::Sleep(step);
        const auto block = win::testing::HearSoundCard(step * hearing::cardRate / 1000);
        heard.insert(heard.end(), block.begin(), block.end());
        qz::RunSoundThreadSteps();
    }
    return heard;
}

// These let 200 ms pass, in which the output plays what it had. The key is -1 for silence.
inline float HearPeak() {
    Wait(160);
    return hearing::Peak(Wait(40));
}
inline int HearKey() {
    Wait(160);
    const auto heard = Wait(40);
    return hearing::Peak(heard) < 0.01 ? -1 : hearing::StrongestKey(heard);
}

}  // namespace films
